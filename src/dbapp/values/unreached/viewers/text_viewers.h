// The viewers of texts and choices.
#pragma once

#include <cstdint>

#include "dbapp/values/unreached/viewers/value_viewer.h"

class HDBField;

// The text, escaped.
class HDBStringValueViewer : public dbapp::FilledValueViewer {
 public:
  using FilledValueViewer::FilledValueViewer;

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;
};

// A check mark; in the plain form "1" or "0".
class HDBBooleanValueViewer : public dbapp::FilledValueViewer {
 public:
  using FilledValueViewer::FilledValueViewer;
  void WritePlainValue(HRecord& record) override;

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;
};

// The chosen names, each on its own line when the field has "VerticalDirection".
class HDBCheckBoxListValueViewer : public dbapp::FilledValueViewer {
 public:
  HDBCheckBoxListValueViewer(HDBValueGetter& getter, HDBField& field)
      : FilledValueViewer(getter), field_(field) {}

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;

 private:
  HDBField& field_;
};

// A text with its line breaks, cut to the "Chop" of the column's format. Where that format enables
// rich text and the installation allows it, a formatted text is shown as such, and none is cut.
class HDBLinesValueViewer : public dbapp::FilledValueViewer {
 public:
  // The format may be null.
  HDBLinesValueViewer(HDBValueGetter& getter, HObject* format);

  void WriteValue(HRecord& record) override;
  // From then on this viewer shows no rich text at all.
  void WritePlainValue(HRecord& record) override;

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;

 private:
  int32_t chop_ = 0;
  bool is_rich_ = false;
  bool is_plain_ = false;
};
