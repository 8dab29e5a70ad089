// The value editors that take their input from a record of another library.
#pragma once

#include <memory>

#include "dbapp/core/fields/value_converter.h"
#include "dbapp/values/editing/value_editor.h"

class HDBRecordCopier;

// Fills one field of a new record with the value that the source record has in the paired field,
// converted to its type. It only adds: every other change does nothing.
class HDBCopierRecordValueEditor : public HDBRecordValueEditor {
 public:
  HDBCopierRecordValueEditor(HDBRecordCopier& copier, HDBField& field, HDBField& source_field);

  // The editor for the field's type; HToolsException 2 for a type into which nothing is copied.
  //
  // Dates and times that are not valid, and links whose scheme is not allowed, are left out. A text
  // for a Number field must be a number with no more decimals than that has, or adding it raises
  // kErrorInvalidNumber. Files are copied when the request commits, and counted by the copier.
  static std::unique_ptr<HDBCopierRecordValueEditor> Create(HDBRecordCopier& copier,
                                                            HDBField& field,
                                                            HDBField& source_field);
  // For a field that has no partner: it is calculated or numbered as in any new record, or empty.
  static std::unique_ptr<HDBRecordValueEditor> CreateWithoutSource(HDBField& field);

  void SetSourceRecord(HDBRecord* record) { source_record_ = record; }

  void AddValue(HDBRecord& record, FieldPart part) override;
  bool EditValue(HDBRecord&, FieldPart) override { return false; }
  void AddValueFrom(HDBRecord&, HDBRecord&, FieldPart) override {}
  void RemoveFromIndex(HDBRecord&) override {}

 protected:
  void SetDefaultValue(HDBRecord&) override {}

  HDBRecordCopier& GetCopier() const { return copier_; }
  HDBField& GetSourceField() const { return source_field_; }
  HDBRecord* GetSourceRecord() const { return source_record_; }

  // These three are empty without a source record.
  HValue GetSourceValue() const { return converter_->Convert(GetUnconvertedValue()); }
  HValue GetUnconvertedValue() const;
  HValue GetSourceHiddenValue() const;

 private:
  HDBRecordCopier& copier_;
  HDBField& source_field_;
  HDBRecord* source_record_ = nullptr;
  std::unique_ptr<HDBValueConverter> converter_;
};
