#pragma once

#include <cstdint>

#include "dbapp/values/unreached/viewers/file_links.h"
#include "dbapp/values/unreached/viewers/value_viewer.h"

class HDBField;

// A link to each file of a File field, or to those that a Relation field shows. Where there is no
// list of files, and in the plain form, it writes the value, which is their names.
class HDBFileValueViewer : public dbapp::FilledValueViewer {
 public:
  // `settings` is the File field itself; `format` is the column's, or null.
  HDBFileValueViewer(HDBFieldValueGetter& getter, HDBField& field, HDBField& settings,
                     HObject* format);

  void WritePlainValue(HRecord& record) override;
  // "RServer" and an address let the links lead to another server.
  HValue SetOption(const HArgs& args) override;

 protected:
  void WriteFilled(const HValue& value, HRecord& record) override;

 private:
  void WriteFile(const LinkedRecordFile& file) const;

  HDBFieldValueGetter& field_getter_;
  HDBField& field_;
  HDBField& settings_;
  dbapp::markup::ThumbnailSize size_;
  HString server_;
};
