// How an item of a form view looks. Its style is a plain object that tells of the value's cell,
// with the children "FieldName" for the label and "Comment" for the help text.
#pragma once

#include <cstdint>
#include <optional>

#include "foundation/text/string.h"

class HObject;
class HTarget;

struct CellStyle {
  struct Cell {
    HString align = {};
    HString vertical_align = {};
    bool no_wrap = false;
    uint32_t size = 0;
    HString color = {};
    HString background = {};
  };
  struct Comment {
    HString vertical_align = {};
    uint32_t size = 0;
    HString color = {};
  };
  struct Image {
    bool thumbnail = false;
    int32_t width = 0;
    int32_t height = 0;
  };

  Cell label = {};
  Cell value = {};
  bool bold = false;
  bool italic = false;
  bool underline = false;
  // Without these two, what is stored of them stays.
  std::optional<Image> image = {};
  std::optional<HString> date_time_type = {};
  Comment comment = {};
};

// Made when they are missing.
HTarget& GetFieldNameStyle(HObject& style);
HTarget& GetCommentStyle(HObject& style);

void SetCellStyle(HObject& style, const CellStyle& settings);
// Conditional formats are no part of it.
void CopyCellStyle(HObject& target, HObject& source);

namespace dbapp {

// Keeps the label on one line.
void KeepLabelUnwrapped(HObject& style);

}  // namespace dbapp
