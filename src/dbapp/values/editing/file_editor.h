#pragma once

#include <cstdint>
#include <vector>

#include "dbapp/values/editing/value_editor.h"

// The files of a File field; its value is their names, one on each line. New ones are draft files
// of the visitor, which move to the record when the request commits. With the argument "BatchEntry"
// they are copied, so that further records can have them too.
//
// kErrorExtensionNotAllowed for an extension that the field does not allow; kErrorObjectMissing for
// an unknown draft file, kErrorFileMissing for one that is used up, and kErrorBlankText when a
// required field has no file.
class HDBRecordFileValueEditor : public HDBRecordValueEditor {
 public:
  using HDBRecordValueEditor::HDBRecordValueEditor;
  // The files go too.
  void RemoveFromIndex(HDBRecord& record) override;

 protected:
  virtual std::vector<uint32_t> CollectRequestFileIds() = 0;
  // Whether the input asks to delete this one of the record's files.
  virtual bool IsMarkedForDeletion(uint32_t item) = 0;

  void ApplyOnAdd(HDBRecord& record) override;
  void ApplyOnEdit(HDBRecord& record) override;
  void ApplyOnAddFrom(HDBRecord& record, HDBRecord&) override { ApplyOnAdd(record); }
  void ApplyRequestValue(HDBRecord&) override {}
  void CopyValueFrom(HDBRecord& record, HDBRecord& source) override;
  void SetDefaultValue(HDBRecord&) override {}
  // A new file is a change even where it replaces one of the same name.
  bool IsChanged(HDBRecord& record) override;

 private:
  // These answer whether there were any.
  bool AttachDraftFiles(HDBRecord& record);
  bool RemoveMarkedFiles(HDBRecord& record);
  void AttachDraftFile(HDBRecord& record, uint32_t draft_id);
  void RebuildFileFieldText(HDBRecord& record);
};
