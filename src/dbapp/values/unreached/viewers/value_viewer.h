// A viewer writes one value of a record into the page, as markup and without the cell around it.
// It reads the value through a getter, which it does not own. viewer_factory.h chooses the viewer
// of a column, and tag_viewer.h writes the cells.
//
// Viewers point into a library's store: they must not be used once that is saved or closed.
#pragma once

#include "dbapp/values/getters/value_getter.h"
#include "foundation/values/vector.h"

class HRecord;

class HDBRecordValueViewer {
 public:
  explicit HDBRecordValueViewer(HDBValueGetter& getter) : getter_(getter) {}
  virtual ~HDBRecordValueViewer() = default;
  HDBRecordValueViewer(const HDBRecordValueViewer&) = delete;
  HDBRecordValueViewer& operator=(const HDBRecordValueViewer&) = delete;

  // An empty value is "<br>" unless a viewer says otherwise.
  virtual void WriteValue(HRecord& record) = 0;
  // The form without pictures and rich text; for most viewers that is the same.
  virtual void WritePlainValue(HRecord& record) { WriteValue(record); }
  // Takes an option from a page. Most viewers have none.
  virtual HValue SetOption(const HArgs&) { return {}; }

  // A compact viewer leaves rich text out, and sets images in the middle of the line.
  void SetCompact(bool compact) { is_compact_ = compact; }
  HDBValueGetter& GetGetter() const { return getter_; }

 protected:
  bool IsCompact() const { return is_compact_; }
  HValue GetValue(HRecord& record) const { return getter_.GetValue(&record); }

 private:
  HDBValueGetter& getter_;
  bool is_compact_ = false;
};

namespace dbapp {

// The usual viewer, which has something to say only about values that are not empty.
class FilledValueViewer : public HDBRecordValueViewer {
 public:
  using HDBRecordValueViewer::HDBRecordValueViewer;
  void WriteValue(HRecord& record) override;

 protected:
  virtual void WriteFilled(const HValue& value, HRecord& record) = 0;
};

}  // namespace dbapp

// Stands in for a field that is gone or may not be read.
class HDBEmptyValueViewer : public HDBRecordValueViewer {
 public:
  class HDBEmptyValueGetter : public HDBValueGetter {
   public:
    HValue GetValue(HRecord*) override { return {}; }
    HValue GetSecondaryValue(HRecord*) override { return {}; }
  };

  HDBEmptyValueViewer();
  void WriteValue(HRecord& record) override;
};
