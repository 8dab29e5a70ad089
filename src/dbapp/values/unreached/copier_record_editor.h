#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "dbapp/values/editing/record_editor.h"

class HDBCopierRecordValueEditor;
class HDBRecordCopier;

// Adds records to a copier's destination with the values of records of its own library. A field
// without a partner is calculated or numbered as in any new record, or else stays empty. A copy
// keeps the creator of its source, and is made now and changed by the visitor. Nobody is told about
// it, and nothing is logged.
//
// It points to the fields of both libraries, so it must not be used after one of them was saved.
class HDBCopierRecordEditor : public HDBRecordEditor {
 public:
  // HToolsException 2 when the copier fills a field into which nothing can be copied.
  HDBCopierRecordEditor(uint32_t destination, HDBRecordCopier& copier);

  // Answers the new record's number. It fails as AddRecord and HDBCopierRecordValueEditor do.
  uint32_t CopyFrom(HDBRecord& source);
  // Another copy of the same source.
  uint32_t AddCopy() { return AddRecord(); }

  void EditRecordSimple(uint32_t) override {}
  void DeleteRecord(uint32_t) override {}

 protected:
  HDBRecordValueEditor& CreateValueEditor(HDBField& field) override;
  HDBFormView* GetFormView() override { return nullptr; }
  HString GetSessionId() override { return {}; }
  void SetCreator(HDBRecord& record) override;

  void NotifyAdded(const RecordChange&) override {}
  void NotifyEdited(const RecordChange&) override {}
  void NotifyDeleted(const RecordDeletion&) override {}
  void LogAdd(uint32_t) override {}
  void LogEdit(uint32_t) override {}
  void LogDelete(uint32_t) override {}

 private:
  HDBRecord* source_ = nullptr;
  // By the id of the field, and those of them that copy.
  std::map<uint32_t, std::unique_ptr<HDBRecordValueEditor>> editors_;
  std::vector<HDBCopierRecordValueEditor*> copying_editors_;
};
