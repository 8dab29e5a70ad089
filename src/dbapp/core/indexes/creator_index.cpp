/*
 * Finds, fills, moves and rebuilds each creator's copies of the library's indexes. Entering goes
 * through GetOrCreateCopy, which makes what is missing, while lookups go through FindEntry and
 * FindCopy, which make nothing. A record also refers back to the holder of each copy, which shows
 * membership and lets it leave a copy without its old key; composite copies need that key, built
 * from a FieldValueMap. A rebuild first drops the old copies and then enters the records in
 * batches.
 */
#include "dbapp/core/indexes/creator_index.h"

#include <algorithm>

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/indexes/field_index.h"
#include "dbapp/core/indexes/field_value_map.h"
#include "dbapp/core/indexes/sort_definitions.h"
#include "dbapp/core/indexes/time_indexes.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record_walk.h"
#include "dbapp/core/records/records.h"
#include "objectdb/trees/map_walk.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

constexpr char kCreatorIndex[] = "CreatorIndex";
constexpr char kIndex[] = "Index";

bool HasCreatorRights(HTarget& root) {
  HDBAccess* list = GetDBAccess(root);
  return list && list->HasCreatorRights();
}

// What a record calls its reference back to a copy.
HString GetBackReferenceName(const HString& copy) { return HString("Creator") + copy; }

// A creator of 0 has no entry, just as GetOrCreateCopy makes none for it.
HMap* FindEntry(HTarget& root, uint32_t creator) {
  auto* entries = FindChild<HDWordMap>(root, kCreatorIndex);
  return entries && creator != 0 ? AsMap(entries->Seek(creator)) : nullptr;
}

// The copy hangs on a holder by a relation, hence the two steps. A null entry is allowed, so the
// result of FindEntry can be passed on unchecked.
HObject* FindCopy(HMap* entry, const HString& key) {
  HTarget* holder = entry ? AsTarget(entry->Seek(key)) : nullptr;
  return holder ? holder->GetRelation(kIndex) : nullptr;
}

// Null when the record belongs into no copy.
template <class Copy>
Copy* GetOrCreateCopy(HTarget& root, HDBRecord& record, const HString& key) {
  if (!HasCreatorRights(root) || record.GetCreatorId() == 0) return nullptr;
  auto& entries = GetOrCreateChild<HDWordMap>(root, kCreatorIndex);
  auto& entry = GetOrCreateEntry<HUniqueStringMap>(entries, record.GetCreatorId());
  const HString back_reference = GetBackReferenceName(key);
  HObject* copy = GetOrCreateRelation(&GetOrCreateEntry<HTarget>(entry, key), kIndex, kKeyed,
                                      back_reference, Copy::kClassName);
  // An object of another class under this key must not pass as null, because callers take null to
  // mean that the record belongs into no copy.
  return &Require(dynamic_cast<Copy*>(copy));
}

void AddToFieldCopy(HTarget& root, HDBRecord& record, uint32_t field) {
  UpdateCreatorSubIndex(root, record, GetCopyKey(field), kNewEntry, record.GetValueAt(field));
}

// The record must not be in any of these copies yet, since everything is entered with kNewEntry.
void AddToAllCopies(HTarget& root, HDBRecord& record) {
  const HValue created = record.GetProperty(HDBRecord::kCreationTime);
  const HValue changed = record.GetProperty(HDBRecord::kChangeTime);
  AddToCreatorRecords(root, record);
  UpdateCreatorSubIndex(root, record, kChangeTimeCopy, kNewEntry,
                        changed.IsEmpty() ? created : changed);
  if (HasCreateTimeIndex(root)) {
    UpdateCreatorSubIndex(root, record, kCreationTimeCopy, kNewEntry, created);
  }
  for (HDBField* field : ListFields(root)) {
    if (DBGetSortIndex(*field)) AddToFieldCopy(root, record, field->GetOID());
  }
  HDBCompositeIndexItemWrap key;
  for (HTarget* definition : ListSortDefinitions(root)) {
    BuildSortKey(key, *definition, record);
    UpdateCreatorCompositeSubIndex(root, *definition, record, kNewEntry, key.AsKey());
  }
}

void RemoveFromAllCopies(HTarget& root, HDBRecord& record, const FieldValueMap& before) {
  // A reference back knows the record's key, unless that is a composite one.
  for (const char* copy : {kRecordsCopy, kChangeTimeCopy, kCreationTimeCopy}) {
    record.RemoveRelation(GetBackReferenceName(copy).GetText());
  }
  for (HDBField* field : ListFields(root)) {
    record.RemoveRelation(GetBackReferenceName(GetCopyKey(field->GetOID())).GetText());
  }
  // The record already has its new creator and values, so both the previous creator and the old
  // sort keys have to come from `before`. Without an entry for that creator, FindCopy gives null
  // and nothing is removed.
  HMap* entry = FindEntry(root, before.GetOldProperty(HDBRecord::kCreatorId).GetDWord());
  HDBCompositeIndexItemWrap key;
  for (HTarget* definition : ListSortDefinitions(root)) {
    BuildSortKey(key, *definition, record, &before);
    HMap* copy = AsMap(FindCopy(entry, GetCopyKey(definition->GetOID())));
    if (copy) copy->Remove(key.AsKey(), record.GetOID());
  }
}

void RemoveCopies(uint32_t library, const HString& key) {
  HMapWalk<HDWordItem> entries(FindChild<HDWordMap>(GetLibraryRoot(library), kCreatorIndex));
  while (HObject* entry = entries.Next()) {
    // Only the inner map changes, so the walk over the entries is not disturbed. An entry stays
    // even when its last copy is gone.
    if (HMap* copies = AsMap(entry)) copies->RemoveByKey(key);
  }
}

}  // namespace

bool dbapp::HasCreatorIndex(HTarget& root) { return root.GetObject(kCreatorIndex); }

HObject* dbapp::FindVisitorCopy(HTarget& root, const HString& key) {
  return FindCopy(GetLoginUserCreatorEntry(root), key);
}

HMap* GetLoginUserCreatorEntry(HTarget& root) { return FindEntry(root, GetVisitorId()); }

bool IsCreatorInLibrary(uint32_t library, uint32_t copy, WhichCreator which) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  const HString key = GetCopyKey(copy);
  if (which == WhichCreator::kVisitor) return FindVisitorCopy(root, key);
  HMapWalk<HDWordItem> entries(FindChild<HDWordMap>(root, kCreatorIndex));
  while (HObject* entry = entries.Next()) {
    if (HMap* copies = AsMap(entry); copies && copies->ContainsKey(key)) return true;
  }
  return false;
}

void AddToCreatorRecords(HTarget& root, HDBRecord& record) {
  auto* copy = GetOrCreateCopy<HDBRecordsRelation>(root, record, kRecordsCopy);
  if (copy) PutIntoIndex(*copy, record, kNewEntry, record.GetNumber());
}

void UpdateCreatorSubIndex(HTarget& root, HDBRecord& record, const HString& key,
                           const OldIndexKey& old_key, const HValue& new_key) {
  auto* copy = GetOrCreateCopy<HDBIndexRelation>(root, record, key);
  // With an old key of 5 and a new one of 7, a member is moved from 5 to 7, while a record that is
  // not in the copy is simply entered under 7.
  if (!copy) return;
  // The reference back spares looking for a record that is not there among many of the same key.
  const bool is_member = record.GetRelation(GetBackReferenceName(key).GetText());
  PutIntoIndex(*copy, record, is_member ? old_key : kNewEntry, new_key);
}

void UpdateCreatorCompositeSubIndex(HTarget& root, HTarget& definition, HDBRecord& record,
                                    const OldIndexKey& old_key, const HValue& new_key) {
  const HString key = GetCopyKey(definition.GetOID());
  auto* copy = GetOrCreateCopy<HDBCompositeIndexRelation>(root, record, key);
  if (!copy) return;
  // Binding comes before the first entry. A copy that has become empty is bound again.
  if (copy->GetEntryCount() == 0) BindToDefinition(*copy, definition);
  // Here the old key is passed on without a look at the reference back, so the caller must know
  // whether the record is in the copy.
  PutIntoIndex(*copy, record, old_key, new_key);
}

void MoveRecordCreatorIndexes(HTarget& root, HDBRecord& record, const FieldValueMap& before) {
  const uint32_t previous = before.GetOldProperty(HDBRecord::kCreatorId).GetDWord();
  if (!HasCreatorRights(root) || previous == record.GetCreatorId()) return;
  // Removal must come first: the names of the references back depend on the copy's key and not on
  // the creator, so afterwards it would take the record out of the new creator's copies. If the
  // new creator is 0, the record is only removed.
  RemoveFromAllCopies(root, record, before);
  AddToAllCopies(root, record);
}

void DropCreatorIndex(HTarget& root) { root.RemoveObject(kCreatorIndex); }

void RemoveCreatorSubIndexes(uint32_t library, uint32_t copy) {
  RemoveCopies(library, GetCopyKey(copy));
}

void RemoveCreatorCreateTimeIndexes(uint32_t library) { RemoveCopies(library, kCreationTimeCopy); }

void RebuildCreatorIndex(uint32_t library, uint32_t field) {
  auto& entries = GetOrCreateChild<HDWordMap>(GetLibraryRoot(library), kCreatorIndex);
  if (field != 0) {
    RemoveCreatorSubIndexes(library, field);
  } else {
    // The old copies have to go, because AddToAllCopies enters each record as a new one.
    entries.RemoveAll();
  }
  // Each call moves `position` on, and the loop ends when a batch returns false.
  for (uint32_t position = 0; RebuildCreatorIndexBatch(library, position, field);) {
  }
}

bool RebuildCreatorIndexBatch(uint32_t library, uint32_t& position, uint32_t id) {
  HTarget& root = GetLibraryRoot(library);
  Require(root.GetObject(kFieldsKey));
  // An id that is not that of a field with a sort index ends the rebuild before any record is
  // visited. With 0 there is no such condition.
  if (HDBField* field = FindLibraryField(root, id); id != 0 && !(field && DBGetSortIndex(*field))) {
    return false;
  }
  return VisitRecordBatch(library, position, GetIndexBatchSize(), [&](HDBRecord& record) {
    id != 0 ? AddToFieldCopy(root, record, id) : AddToAllCopies(root, record);
  });
}

bool IsRecordInCreatorFieldIndex(HDBField& field, HDBRecord& record) {
  // Without a creator the record belongs into no copy, so nothing can be missing.
  if (record.GetCreatorId() == 0) return true;
  const HString back_reference = GetBackReferenceName(GetCopyKey(field.GetOID()));
  HTarget* holder = AsTarget(record.GetRelation(back_reference));
  HMap* copy = holder ? AsMap(holder->GetRelation(kIndex)) : nullptr;
  // Being in the copy is not enough: the record must stand under its present value.
  return copy && copy->Contains(record.GetValueAt(field.GetOID()), record.GetOID());
}

bool CheckCreatorIndexForField(HTarget& root, HDBField& field) {
  if (!HasCreatorRights(root) || !DBGetSortIndex(field)) return true;
  bool is_complete = true;
  VisitAllRecords(root, [&](HDBRecord& record) {
    // The visit goes on after the first gap, but the lookups stop.
    is_complete = is_complete && IsRecordInCreatorFieldIndex(field, record);
  });
  return is_complete;
}

bool CheckCreatorIndexForFields(HTarget& root) {
  return std::ranges::all_of(
      ListFields(root), [&](HDBField* field) { return CheckCreatorIndexForField(root, *field); });
}

void RebuildCreatorIndexIfIncomplete(uint32_t library) {
  // Only the copies for fields are checked, yet a single gap in them rebuilds all copies,
  // including those by number, time and sort definition.
  if (!CheckCreatorIndexForFields(GetLibraryRoot(library))) RebuildCreatorIndex(library);
}
