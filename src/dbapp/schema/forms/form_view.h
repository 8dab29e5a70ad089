// The stored layouts of a record's page: which fields it shows, in which order and style, and with
// which dividers between them.
#pragma once

#include <cstdint>
#include <optional>

#include "dbapp/core/design_part.h"
#include "dbapp/core/text/keywords.h"

class HDBConditionFormats;
class HDBField;
class HDBFormViews;
class HDWordMap;

// A divider is a plain object. "DividerType" 0 is a line; any other has "Memo" and perhaps
// "MemoHtml".
class HDBDividers : public dbapp::PartList<HTarget> {
 public:
  static constexpr char kClassName[] = "DBDividers";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }
  HTarget& AddDivider() { return AddNew(); }
};

void SetDividerFields(HObject& divider, uint32_t type, const HString& memo,
                      const HString& memo_html);

// How an item looks. It is stored in a plain object that tells of the value's cell, with the
// children "FieldName" for the label and "Comment" for the help text.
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

class HDBFormView : public dbapp::DesignPart {
 public:
  static constexpr char kClassName[] = "DBFormView";
  // The built-in items in the order of their codes. Each is shown when its name is a flag here.
  static constexpr const char* kBuiltinItems[] = {"RNumber", "CTime", "Creator", "MTime",
                                                  "Modifier"};

  using DesignPart::DesignPart;
  const char* GetClassName() const override { return kClassName; }

  // Unless its list grants the visitor all four rights.
  bool IsAccessDenied();
  bool HasField(HDBField& field);

  void SetName(const HString& name) { SetPropertyString(dbapp::kPartName, name); }
  // kErrorBlankText for a name that is not UTF-8; one that another member has throws
  // kErrorFormViewNameTaken.
  void Rename(const HString& name, HDBFormViews& views);

  // 0 is the plain layout. Choosing another keeps the label of every field on one line; one that is
  // not plain is only replaced by the plain one.
  uint32_t GetLayout() { return ReadId(kLayout); }
  void SetLayout(uint32_t layout);

  // These four are made when they are missing: the ids of its fields and dividers in order, those
  // of the fields that stand beside the one before them, the dividers, and the styles by field.
  HValues& GetFieldIDs() { return GetValueList(dbapp::kFieldIdsKey); }
  HValues& GetApposeFieldIDs() { return GetValueList("ApposeFIDs"); }
  HDBDividers& GetDividers() { return GetOrCreateChild<HDBDividers>(*this, "Dividers"); }
  HDWordMap& GetFormats();

  // The style of a built-in item. For a code that is none there is no style, and making one is
  // kErrorCannotMakeObject.
  HTarget* GetBuiltinFormat(HDBRecordInfo::Code item);
  HTarget& GetOrCreateBuiltinFormat(HDBRecordInfo::Code item);
  void RemoveBuiltinFormat(HDBRecordInfo::Code item);
  void SetBuiltinStyle(HDBRecordInfo::Code item, const CellStyle& style);
  HDBConditionFormats* GetBuiltinConditions(HDBRecordInfo::Code item);
  HDBConditionFormats& GetOrCreateBuiltinConditions(HDBRecordInfo::Code item);

  HTarget* GetFieldFormat(HDBField& field);
  HTarget& GetOrCreateFieldFormat(HDBField& field);
  void RemoveFieldFormat(HDBField& field);
  void SetFieldStyle(HDBField& field, const CellStyle& style);
  HDBConditionFormats* GetFieldConditions(HDBField& field);
  HDBConditionFormats& GetOrCreateFieldConditions(HDBField& field);

  // The target gets the style with its conditional formats, or loses its own where there is none.
  void CopyBuiltinFormat(HDBFormView& target, HDBRecordInfo::Code item);
  void CopyFieldFormat(HDBFormView& target, HDBField& field);
  void CopyFormats(HDBFormView& target);
  // Everything; the target gets dividers of its own. The second gives it a name that no member of
  // the list has.
  void CopyTo(HDBFormView& target);
  void Duplicate(HDBFormView& target, HDBFormViews& views);

 private:
  static constexpr char kLayout[] = "Layout";

  void CopyDividers(HDBFormView& target);
};

class HDBFormViews : public dbapp::PartList<HDBFormView> {
 public:
  static constexpr char kClassName[] = "DBFormViews";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }
  HDBFormView* FindFormView(uint32_t id) { return FindPart(id); }
  HDBFormView& AddFormView() { return AddNew(); }
};

namespace dbapp {
// Of the root: the id of the default form view.
inline constexpr char kDefaultFormViewKey[] = "FVID";
}  // namespace dbapp

// "FormViews" of the root.
HDBFormViews* GetFormViewsOf(HTarget& root);
HDBFormViews* GetLibraryFormViews(uint32_t library);
HDBFormViews& GetOrCreateFormViewsOf(HTarget& root);
HDBFormViews& GetOrCreateLibraryFormViews(uint32_t library);
// kErrorObjectMissing when there is no such form view.
HDBFormView& GetLibraryFormView(HTarget& root, uint32_t form_view);

// Whether the form view exists and is not denied to the visitor.
bool IsFormViewUsable(uint32_t library, uint32_t form_view, OnMissingPart on_missing);
