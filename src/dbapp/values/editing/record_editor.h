#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "dbapp/values/editing/value_editor.h"
#include "dbapp/values/record_events.h"
#include "dbapp/values/tasks/task_changes.h"

class HDBFormView;
class HTarget;

namespace dbapp {
class RecordUpdate;
}

// What an edit is about, and what comes with it.
struct RecordEdit {
  // Whether the visitor must have locked the record, and releases it. What no form enters, such as
  // a press of a count button, is no matter between him and who edits.
  enum class Lock { kNeeded, kLeftAlone };

  // The ids of the fields that take part. Without a list they are those of the form view, or all.
  std::optional<std::vector<uint32_t>> fields = std::nullopt;
  TaskHandler handler = TaskHandler::kOther;
  // The key of a comment that was written for this edit, or 0.
  uint32_t comment = 0;
  Lock lock = Lock::kNeeded;
};

// Adds, edits and deletes the records of a library: their stamps, their values field by field,
// every index, the comment that comes along, the task's history, the notice and the log line. A
// subclass tells where the values come from.
//
// It asks for no right to the library or the record; that is the caller's. It undoes nothing
// either: a request in which it fails must not commit. The first field that refuses its value
// decides the error, which for a value that must be unique is kErrorDuplicateValue.
class HDBRecordEditor {
 public:
  explicit HDBRecordEditor(uint32_t library) : library_(library) {}
  virtual ~HDBRecordEditor() = default;

  // Answers the new record's number. It gets a comment when there is a text, or when the request
  // has files for one. kErrorTooManyRecords and kErrorOutOfRecordNumbers when the library is full.
  uint32_t AddRecord(const HString& comment = HString());
  // The same, but fields that take no input have the values of that record, if it exists.
  uint32_t AddRecordFrom(uint32_t source, const HString& comment = HString());

  // The visitor must have locked the record (kErrorLockedByAnother and kErrorLockNotHeld), and this
  // releases it. kErrorObjectMissing for an unknown record.
  void EditRecord(uint32_t number, const RecordEdit& edit);
  void EditRecordWithComment(uint32_t number, const HString& comment);
  virtual void EditRecordSimple(uint32_t number) { EditRecord(number, {}); }

  // With its files and its history. kErrorLockedByAnother while another holds its lock,
  // kErrorObjectMissing for an unknown record.
  virtual void DeleteRecord(uint32_t number);

 protected:
  // The subclass owns the editor, and keeps it at least until the change is done.
  virtual HDBRecordValueEditor& CreateValueEditor(HDBField& field) = 0;
  // The form view that tells which fields take part, or null for all.
  virtual HDBFormView* GetFormView() = 0;
  // The text by which a guest holds his locks.
  virtual HString GetSessionId() = 0;
  virtual bool ChecksDuplicates() { return true; }

  virtual void NotifyAdded(const RecordChange& change);
  virtual void NotifyEdited(const RecordChange& change);
  virtual void NotifyDeleted(const RecordDeletion& deletion);
  virtual void LogAdd(uint32_t number);
  virtual void LogEdit(uint32_t number);
  virtual void LogDelete(uint32_t number);

  // Note the visitor, as the creator of a new record and as who changes one.
  virtual void SetCreator(HDBRecord& record);
  virtual void SetModifier(HDBRecord& record);

  uint32_t GetLibraryId() const { return library_; }
  HTarget& GetRoot() const;

 private:
  uint32_t Add(HDBRecord* source, const HString& comment);
  // Answers the number.
  uint32_t AddValues(HDBRecord* source);
  // Answers the ids of the fields that have changed.
  std::vector<uint32_t> EditValues(HDBRecord& record, const RecordEdit& edit);
  void CheckDuplicates(dbapp::RecordUpdate& update, HDBField& field);
  uint32_t GetFormViewId();

  uint32_t library_;
};
