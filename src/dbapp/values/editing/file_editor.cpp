/*
 * Keeps a file field's items, the files behind them and the field's text in step. Adding a record
 * attaches the drafts that the request names; editing removes the marked files first and then
 * attaches. When either has changed the items, RebuildFileFieldText writes the names anew. The
 * steps on the files themselves are handed to the system's file transaction.
 */
#include "dbapp/values/editing/file_editor.h"

#include <set>

#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/attachments.h"
#include "dbapp/core/records/record.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/personal_logic.h"

using namespace dbapp;

void HDBRecordFileValueEditor::RemoveFromIndex(HDBRecord& record) {
  RemoveRecordFiles(record, GetFieldId());
  HDBRecordValueEditor::RemoveFromIndex(record);
}

void HDBRecordFileValueEditor::ApplyOnAdd(HDBRecord& record) {
  if (!AttachDraftFiles(record)) return CheckNotNecessary();
  RebuildFileFieldText(record);
}

void HDBRecordFileValueEditor::ApplyOnEdit(HDBRecord& record) {
  const bool has_lost_files = RemoveMarkedFiles(record);
  // AttachDraftFiles must stay on the left of the "or". The other way round, a request that both
  // deletes and adds files would stop at has_lost_files and leave its drafts unattached.
  if (AttachDraftFiles(record) || has_lost_files) RebuildFileFieldText(record);
  // Looks at the text after it was rebuilt, so deleting the last file without adding one is caught
  // as well.
  if (GetValue(record).IsEmpty()) CheckNotNecessary();
}

void HDBRecordFileValueEditor::CopyValueFrom(HDBRecord& record, HDBRecord& source) {
  CopyRecordFiles(record, source, GetFieldId());
  HDBRecordValueEditor::CopyValueFrom(record, source);
}

bool HDBRecordFileValueEditor::IsChanged(HDBRecord& record) {
  return HDBRecordValueEditor::IsChanged(record) || !CollectRequestFileIds().empty();
}

bool HDBRecordFileValueEditor::AttachDraftFiles(HDBRecord& record) {
  // A file that a form names twice could not be moved the second time.
  std::set<uint32_t> attached;
  for (const uint32_t id : CollectRequestFileIds()) {
    // With the ids 4, 4 and 9 the second insert of 4 fails, and only 4 and 9 are attached.
    if (attached.insert(id).second) AttachDraftFile(record, id);
  }
  return !attached.empty();
}

bool HDBRecordFileValueEditor::RemoveMarkedFiles(HDBRecord& record) {
  HContainerList* items = GetRecordFileItems(record, GetFieldId());
  bool has_removed = false;
  for (HObject* item : ListMembers<HObject>(items)) {
    if (!IsMarkedForDeletion(item->GetOID())) continue;
    // The path is worked out from the item, so this comes before the item leaves the list.
    GetCurrentSystem().GetFileTransaction().AddRemove(GetFileItemPath(record, GetFieldId(), *item));
    items->RemoveByOID(item->GetOID());
    has_removed = true;
  }
  return has_removed;
}

void HDBRecordFileValueEditor::AttachDraftFile(HDBRecord& record, uint32_t draft_id) {
  HTarget& draft = HPersonalLogic::GetDraftFile(draft_id);
  const HValue name = draft.GetProperty(kFileItemName);
  // Checked before AddFileItem, so that a refused extension leaves no item on the record.
  GetField().CheckExtension(name.GetString());

  HTarget& item = AddFileItem(record, GetFieldId(), name);
  const HValue size = draft.GetProperty(kFileItemSize);
  const bool has_size = size.GetType() == HValue::kLong;
  if (has_size) item.SetProperty(kFileItemSize, size);
  if (HasFlag(draft, kFileItemOrientation)) {
    item.SetProperty(kFileItemOrientation, draft.GetProperty(kFileItemOrientation));
  }

  const HString source = HPersonalLogic::GetDraftFilePath(draft_id);
  // A draft with neither size nor file becomes an item without a file step. One with a size goes
  // on even if its file is gone, so the loss is not passed over here.
  if (!has_size && !IsFile(source)) return;
  const HString target = GetFileItemPath(record, GetFieldId(), item);
  HFileTransaction& steps = GetCurrentSystem().GetFileTransaction();
  if (IsBatchEntry()) {
    steps.AddCopy(source, target);
  } else {
    steps.AddMove(source, target);
    // Only a moved draft is forgotten. In a batch it stays known, because the next record asks for
    // it by the same id.
    HPersonalLogic::ForgetDraftFile(draft_id);
  }
}

void HDBRecordFileValueEditor::RebuildFileFieldText(HDBRecord& record) {
  HString names;
  for (HObject* item : ListMembers<HObject>(GetRecordFileItems(record, GetFieldId()))) {
    if (!names.IsEmpty()) names += "\r\n";
    names += item->GetProperty(kFileItemName).GetString();
  }
  SetValue(record, names);
}
