#include "dbapp/values/editing/record_editor.h"

#include <algorithm>

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record_update.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/forms/form_view.h"
#include "dbapp/schema/records/record_removal.h"
#include "dbapp/schema/tasks/task_root.h"
#include "dbapp/values/comments/comment_editor.h"
#include "server/refused_field.h"

using namespace dbapp;

namespace {

FieldPart GetPart(HDBField& field, HDBFormView* form_view) {
  return !form_view || form_view->HasField(field) ? FieldPart::kTakesPart : FieldPart::kLeftOut;
}

FieldPart GetPart(HDBField& field, const std::vector<uint32_t>& ids) {
  return std::ranges::count(ids, field.GetOID()) > 0 ? FieldPart::kTakesPart : FieldPart::kLeftOut;
}

// Whoever is refused a value is told of which field.
template <typename Work>
void WorkOnField(const HDBField& field, Work work) {
  try {
    work();
  } catch (const HException&) {
    NameRefusedField(HValue(field.GetOID()).GetString());
    throw;
  }
}

}  // namespace

uint32_t HDBRecordEditor::AddRecord(const HString& comment) { return Add(nullptr, comment); }

uint32_t HDBRecordEditor::AddRecordFrom(uint32_t source, const HString& comment) {
  return Add(FindLibraryRecord(GetRoot(), source), comment);
}

void HDBRecordEditor::EditRecord(uint32_t number, const RecordEdit& edit) {
  HDBRecord& record = GetRecord(GetRoot(), number);
  const bool uses_lock = edit.lock == RecordEdit::Lock::kNeeded;
  if (uses_lock) record.CheckEditLock(GetSessionId());
  const TaskValues task = SaveTaskValues(library_, record);
  SetDBTimeStamp(GetRoot());
  const std::vector<uint32_t> changed_fields = EditValues(record, edit);
  if (uses_lock) record.ReleaseEditLock(GetSessionId());

  const bool is_assigned = RecordTaskChange(library_, number, edit.handler, edit.comment, &task);
  NotifyEdited({.library = library_,
                .record = number,
                .changed_fields = changed_fields,
                .is_worker_assigned = is_assigned,
                .comment = edit.comment});
  LogEdit(number);
}

void HDBRecordEditor::EditRecordWithComment(uint32_t number, const HString& comment) {
  EditRecord(number, {.comment = AddCommentOfChange(library_, number, comment)});
}

void HDBRecordEditor::DeleteRecord(uint32_t number) {
  HTarget& root = GetRoot();
  HDBRecord& record = GetRecord(root, number);
  if (record.IsEditLocked() && !record.IsLockedBy(GetSessionId())) {
    throw HQXException(kErrorLockedByAnother);
  }
  const RecordDeletion deletion = {
      .library = library_,
      .record = number,
      .creator = record.GetCreatorId(),
      .creator_name = record.GetProperty(HDBRecord::kCreatorName).GetString(),
      .creation_time = record.GetProperty(HDBRecord::kCreationTime),
      .worker = FindTaskWorkerId(root, record)};

  RemoveRecord(root, record);
  SetDBTimeStamp(root);
  NotifyDeleted(deletion);
  LogDelete(number);
}

void HDBRecordEditor::NotifyAdded(const RecordChange& change) {
  RecordNotifier::Get().OnAdded(change);
}

void HDBRecordEditor::NotifyEdited(const RecordChange& change) {
  RecordNotifier::Get().OnEdited(change);
}

void HDBRecordEditor::NotifyDeleted(const RecordDeletion& deletion) {
  RecordNotifier::Get().OnDeleted(deletion);
}

void HDBRecordEditor::LogAdd(uint32_t number) {
  RecordLog::Get().OnAdded(library_, number, GetFormViewId());
}

void HDBRecordEditor::LogEdit(uint32_t number) {
  RecordLog::Get().OnEdited(library_, number, GetFormViewId());
}

void HDBRecordEditor::LogDelete(uint32_t number) { RecordLog::Get().OnDeleted(library_, number); }

void HDBRecordEditor::SetCreator(HDBRecord& record) { RecordUpdate::NoteVisitorAsCreator(record); }

void HDBRecordEditor::SetModifier(HDBRecord& record) { TouchRecordModified(GetRoot(), record); }

HTarget& HDBRecordEditor::GetRoot() const { return GetLibraryRoot(library_); }

uint32_t HDBRecordEditor::Add(HDBRecord* source, const HString& comment_text) {
  SetDBTimeStamp(GetRoot());
  const uint32_t number = AddValues(source);
  const uint32_t comment = AddCommentOfChange(library_, number, comment_text);
  NotifyAdded({.library = library_,
               .record = number,
               .is_worker_assigned = RecordTaskAdded(library_, number, comment),
               .comment = comment});
  LogAdd(number);
  return number;
}

uint32_t HDBRecordEditor::AddValues(HDBRecord* source) {
  HTarget& root = GetRoot();
  RecordUpdate update(root, [this](HDBRecord& record) { SetCreator(record); });
  HDBRecord& record = update.GetRecord();
  HDBFormView* form_view = GetFormView();
  for (HDBField* field : ListFields(root)) {
    WorkOnField(*field, [&] {
      HDBRecordValueEditor& editor = CreateValueEditor(*field);
      if (source) {
        editor.AddValueFrom(record, *source, GetPart(*field, form_view));
      } else {
        editor.AddValue(record, GetPart(*field, form_view));
      }
      CheckDuplicates(update, *field);
    });
  }
  return record.GetNumber();
}

std::vector<uint32_t> HDBRecordEditor::EditValues(HDBRecord& record, const RecordEdit& edit) {
  HTarget& root = GetRoot();
  RecordUpdate update(root, record);
  SetModifier(record);
  HDBFormView* form_view = GetFormView();
  std::vector<uint32_t> changed;
  for (HDBField* field : ListFields(root)) {
    const FieldPart part = edit.fields ? GetPart(*field, *edit.fields) : GetPart(*field, form_view);
    WorkOnField(*field, [&] {
      if (CreateValueEditor(*field).EditValue(record, part)) changed.push_back(field->GetOID());
      CheckDuplicates(update, *field);
    });
  }
  return changed;
}

void HDBRecordEditor::CheckDuplicates(RecordUpdate& update, HDBField& field) {
  if (!ChecksDuplicates() || !field.IsNotDuplicate()) return;
  update.FollowValue(field);
  field.CheckNotDuplicate(update.GetRecord());
}

uint32_t HDBRecordEditor::GetFormViewId() {
  HDBFormView* form_view = GetFormView();
  return form_view ? form_view->GetOID() : 0;
}
