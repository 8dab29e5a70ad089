#pragma once

#include <cstdint>

#include "dbapp/values/unreached/viewers/value_viewer.h"

class HDBField;

// How many have pressed a count button, with a link to who they are and, for those who may write
// the field, the button. For print, and in the view ("VID") whose categories this field makes, it
// is the count alone. In the preview of a view nothing can be clicked.
class HDBCountButtonValueViewer : public HDBRecordValueViewer {
 public:
  HDBCountButtonValueViewer(HDBValueGetter& getter, HDBField& field);

  void WriteValue(HRecord& record) override;

 private:
  void WriteCount(uint32_t count, uint32_t number) const;
  void WriteButton(HRecord& record) const;
  HString GetElementId(const char* prefix, uint32_t number) const;

  HDBField& field_;
  uint32_t library_;
  bool is_category_;
};
