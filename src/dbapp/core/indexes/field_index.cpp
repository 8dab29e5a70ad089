/*
 * Keeps the indexes of single fields in step with the records and rebuilds them whole. A rebuild
 * empties the index, drops the creators' copies and files the records batch by batch through
 * UpdateFieldIndex. Because a batch may save the library, root and field are looked up again by id
 * for each batch and before a flag is set afterwards.
 */
#include "dbapp/core/indexes/field_index.h"

#include <algorithm>

#include "dbapp/core/fields/field.h"
#include "dbapp/core/indexes/creator_index.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record_walk.h"
#include "dbapp/core/records/records.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

HDBField& FetchField(uint32_t library, uint32_t field) {
  return GetField(GetLibraryRoot(library), field);
}

// Gives ids and not pointers, because the caller rebuilds one field after another and the first
// rebuild ends the pointers.
std::vector<uint32_t> ListIncompleteFields(HTarget& root) {
  std::vector<uint32_t> ids;
  for (HDBField* field : ListFields(root)) {
    if (!IsFieldIndexComplete(root, *field)) ids.push_back(field->GetOID());
  }
  return ids;
}

}  // namespace

bool DBGetSortIndex(HDBField& field) {
  return HasFlag(field, HDBField::kSort) || HasFlag(field, HDBField::kValidIndex);
}

void UpdateFieldIndex(HTarget& root, HDBField& field, HDBRecord& record,
                      const OldIndexKey& old_value) {
  const HValue value = record.GetValueAt(field.GetOID());
  PutIntoIndex(Require(field.FindIndex()), record, old_value, value);
  UpdateCreatorSubIndex(root, record, GetCopyKey(field.GetOID()), old_value, value);
}

void RebuildFieldIndex(uint32_t library, uint32_t field) {
  GetOrCreateChild<HDBIndexMap>(FetchField(library, field), HDBField::kIndex).RemoveAll();
  RemoveCreatorSubIndexes(library, field);
  for (uint32_t position = 0; RebuildFieldIndexBatch(library, field, position);) {
  }
  // Set only after the last batch, so a field that had neither flag does not count as indexed
  // while its index is still partly filled.
  SetFlag(FetchField(library, field), HDBField::kValidIndex, true);
}

bool RebuildFieldIndexBatch(uint32_t library, uint32_t id, uint32_t& position) {
  HTarget& root = GetLibraryRoot(library);
  HDBField& field = GetField(root, id);
  // RebuildFieldIndex has emptied the index before the first batch, so the records have no old key
  // and are simply added.
  return VisitRecordBatch(library, position, GetIndexBatchSize(), [&](HDBRecord& record) {
    UpdateFieldIndex(root, field, record, kNewEntry);
  });
}

void BuildSortIndex(uint32_t library, uint32_t field) {
  RebuildFieldIndex(library, field);
  SetFlag(FetchField(library, field), HDBField::kSort, true);
}

void ApplyFieldSortSetting(uint32_t library, uint32_t id, bool sorts, HDBFieldType previous_type) {
  HDBField& field = FetchField(library, id);
  const HDBFieldType type = field.GetTypeCode();
  // Keys filed under another type no longer fit the order, so a kept index is rebuilt even when
  // sorts is false. Otherwise a rebuild follows when sorts is newly on; a kCalc field with sorts
  // on is rebuilt at every call.
  const bool is_stale = type != previous_type && DBGetSortIndex(field);
  const bool is_wanted = sorts && (!HasFlag(field, HDBField::kSort) || type == HDBFieldType::kCalc);
  if (is_stale || is_wanted) RebuildFieldIndex(library, id);
  SetFlag(FetchField(library, id), HDBField::kSort, sorts);
}

void RebuildSortedFields(uint32_t library, std::span<const uint32_t> fields) {
  for (const uint32_t field : fields) {
    if (DBGetSortIndex(FetchField(library, field))) RebuildFieldIndex(library, field);
  }
}

void ApplySortToFields(uint32_t library, std::span<const uint32_t> fields, bool first_sorts) {
  if (fields.empty()) return;
  // Has to precede the rebuild, which skips fields without an index: with first_sorts the first
  // field passes that test even if it had none.
  SetFlag(FetchField(library, fields.front()), HDBField::kSort, first_sorts);
  RebuildSortedFields(library, fields);
}

bool IsFieldIndexComplete(HTarget& root, HDBField& field) {
  const HDBRecords* records = FindRecords(root);
  // Compares counts, not keys: 98 entries for 100 records means incomplete.
  return !records || !DBGetSortIndex(field) ||
         Require(field.FindIndex()).GetEntryCount() == records->GetEntryCount();
}

bool AreFieldIndexesComplete(HTarget& root) { return ListIncompleteFields(root).empty(); }

void RebuildIncompleteFieldIndexes(uint32_t library) {
  RebuildSortedFields(library, ListIncompleteFields(GetLibraryRoot(library)));
}

bool IsSortableFieldType(HDBField& field) { return IsSortableType(field.GetTypeCode()); }

bool IsFieldSortable(uint32_t library, uint32_t id) {
  HDBField* field = FindLibraryField(GetLibraryRoot(library, LibraryMode::kAsOpen), id);
  return field && IsSortableFieldType(*field);
}

bool HasSortableField(uint32_t library) {
  return std::ranges::any_of(ListFields(GetLibraryRoot(library, LibraryMode::kAsOpen)),
                             [](HDBField* field) { return IsSortableFieldType(*field); });
}
