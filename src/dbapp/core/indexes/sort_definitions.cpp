/*
 * Creates, changes and deletes named sort definitions and keeps the composite index of each in
 * line with the records. Creating and editing both end in SaveSortDefinition, which stores the
 * lists, binds the index to them and rebuilds it batch by batch. Changes to a record come in
 * through UpdateCompositeIndexes, which compares the key from the present values with the one from
 * the FieldValueMap. Definitions are found by id in the list "Sorts" but walked through the
 * relation "CompositeIndexes", so they must stand in both.
 */
#include "dbapp/core/indexes/sort_definitions.h"

#include <algorithm>

#include "dbapp/core/access/rights.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/indexes/creator_index.h"
#include "dbapp/core/indexes/field_value_map.h"
#include "dbapp/core/indexes/index_map.h"
#include "dbapp/core/library.h"
#include "dbapp/core/names.h"
#include "dbapp/core/records/record.h"
#include "dbapp/core/records/record_walk.h"
#include "foundation/values/properties.h"
#include "server/input.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

constexpr char kSorts[] = "Sorts";
constexpr char kCompositeIndexes[] = "CompositeIndexes";
constexpr char kSwitches[] = "Revs";

HTarget& GetDefinition(HTarget& root, uint32_t definition) {
  return Require(FindSortDefinition(root, definition));
}

// Finds the index of a definition or makes it. A new one is bound at once, because its comparisons
// need the list of switches; a child of another class is kErrorInternal.
HDBCompositeIndexMap& GetIndex(HTarget& definition) {
  if (HObject* child = definition.GetObject(kSortIndexKey)) {
    auto* index = dynamic_cast<HDBCompositeIndexMap*>(child);
    if (!index) throw HServerException(kErrorInternal);
    return *index;
  }
  auto& index = GetOrCreateChild<HDBCompositeIndexMap>(definition, kSortIndexKey);
  BindToDefinition(index, definition);
  return index;
}

std::vector<uint32_t> ListSortFields(HTarget& definition) {
  std::vector<uint32_t> fields;
  for (const HValue& entry : ListValues(definition.GetObject(kSortEntriesKey))) {
    // Texts name properties of the record and are left out: the entries 12, "RNumber", 15 give 12
    // and 15.
    if (entry.GetType() != HValue::kString) fields.push_back(entry.GetDWord());
  }
  return fields;
}

void ReadEntries(HTarget& definition, const HProperties& arguments) {
  auto& entries = GetOrCreateChild<HValues>(definition, kSortEntriesKey);
  auto& switches = GetOrCreateChild<HValues>(definition, kSwitches);
  entries.RemoveAll();
  switches.RemoveAll();
  for (int32_t i = 1; i <= arguments.GetValue("Count").GetLong(); ++i) {
    const HValue entry = arguments.GetValue(HString::Formatted("FID%ld", i));
    // The first gap ends the list whatever "Count" says: with "Count" 3 and an empty "FID2" only
    // the first entry is kept.
    if (entry.IsEmpty()) break;
    if (entries.Contains(entry)) throw HQXException(kErrorSortFieldTwice);
    entries.Add(entry);
    // A list takes no empty value, and every entry needs its switch.
    switches.Add(arguments.GetValue(HString::Formatted("Rev%ld", i)).GetLong());
  }
}

void SaveSortDefinition(uint32_t library, HTarget& definition, const HProperties& arguments) {
  HTarget& root = GetLibraryRoot(library);
  const HString name = arguments.GetValue("Name").GetString();
  CheckUtf8Text(name);
  // The definition already stands in the list that is searched, so its own id goes along to keep
  // its present name from counting as taken.
  CheckUniqueName(*root.GetObject(kSorts), "Name", name, kErrorSortNameTaken, definition.GetOID());
  definition.SetPropertyString("Name", name);
  ReadEntries(definition, arguments);
  // GetIndex binds only an index that it has just made; this also covers one that existed before.
  BindToDefinition(GetIndex(definition), definition);
  SetDBTimeStamp(root);
  // Comes last because it saves the library, after which root and definition must not be used. It
  // is needed at every edit, as changed entries or switches make the old order of the index wrong.
  RebuildCompositeIndex(library, definition.GetOID());
}

}  // namespace

uint32_t CreateSortDefinition(uint32_t library, const HProperties& arguments) {
  HTarget& root = GetLibraryRoot(library);
  auto& definition = AddMember<HTarget>(GetOrCreateChild<HContainerList>(root, kSorts));
  // Read now, because the reference to the definition does not outlast the rebuild in
  // SaveSortDefinition.
  const uint32_t id = definition.GetOID();
  GetOrCreateRelation(&root, kCompositeIndexes, kOneToMany, "Database", HRelationList::kClassName);
  // Puts the definition into the relation that ListSortDefinitions walks. Without this link, later
  // changes to records would not reach its index.
  definition.CreateRelation("Database", &root, kCompositeIndexes, kMemberOfList);
  SaveSortDefinition(library, definition, arguments);
  return id;
}

void EditSortDefinition(uint32_t library, uint32_t definition, const HProperties& arguments) {
  SaveSortDefinition(library, GetDefinition(GetLibraryRoot(library), definition), arguments);
}

void DeleteSortDefinition(uint32_t library, uint32_t definition) {
  HTarget& root = GetLibraryRoot(library);
  // The copies of a field have keys of the same form, and must stay when the id is a field's.
  if (GetOrCreateChild<HContainerList>(root, kSorts).RemoveByOID(definition)) {
    RemoveCreatorSubIndexes(library, definition);
  }
  SetDBTimeStamp(root);
}

bool AreSortFieldsPresent(uint32_t library, uint32_t definition) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  // Entries that name a property are not checked, so a definition made of properties alone gives
  // true.
  return std::ranges::all_of(ListSortFields(GetDefinition(root, definition)),
                             [&](uint32_t id) { return FindLibraryField(root, id); });
}

bool AreSortFieldsReadable(HTarget& root, uint32_t definition) {
  return std::ranges::all_of(ListSortFields(GetDefinition(root, definition)), [&](uint32_t id) {
    HDBField* field = FindLibraryField(root, id);
    // A field that no longer exists counts as not readable.
    return field && IsReadPermitted(*field);
  });
}

bool AreSortFieldsReadableById(uint32_t library, uint32_t definition) {
  return AreSortFieldsReadable(GetLibraryRoot(library, LibraryMode::kAsOpen), definition);
}

void UpdateCompositeIndex(HTarget& root, HTarget& definition, HDBRecord& record,
                          const FieldValueMap* before) {
  // Both wraps must live until the end of the function, since the keys passed on below only refer
  // to them.
  HDBCompositeIndexItemWrap key;
  HDBCompositeIndexItemWrap old;
  BuildSortKey(key, definition, record);
  OldIndexKey old_key = kNewEntry;
  if (before) {
    BuildSortKey(old, definition, record, before);
    // A change to a field outside the definition ends here: with entries 12 and 15, a new value in
    // field 20 leaves both keys equal and the index untouched.
    if (old.values == key.values) return;
    old_key = old.AsKey();
  }
  PutIntoIndex(GetIndex(definition), record, old_key, key.AsKey());
  UpdateCreatorCompositeSubIndex(root, definition, record, old_key, key.AsKey());
}

void UpdateCompositeIndexes(HTarget& root, HDBRecord& record, const FieldValueMap* before) {
  for (HTarget* definition : ListSortDefinitions(root)) {
    UpdateCompositeIndex(root, *definition, record, before);
  }
}

void RemoveFromCompositeIndexes(HTarget& root, HDBRecord& record) {
  HDBCompositeIndexItemWrap key;
  for (HTarget* definition : ListSortDefinitions(root)) {
    BuildSortKey(key, *definition, record);
    // Works on the definition's own index only and leaves the creators' copies alone. One wrap
    // serves all definitions, as BuildSortKey clears it each time.
    GetIndex(*definition).Remove(key.AsKey(), record.GetOID());
  }
}

void ClearCompositeIndexes(HTarget& root) {
  for (HTarget* definition : ListSortDefinitions(root)) GetIndex(*definition).RemoveAll();
}

void RebuildCompositeIndex(uint32_t library, uint32_t definition) {
  // Must be empty before the batches run, because they file the records as new, without looking
  // for an entry that is already there.
  GetIndex(GetDefinition(GetLibraryRoot(library), definition)).RemoveAll();
  RemoveCreatorSubIndexes(library, definition);
  for (uint32_t position = 0; RebuildCompositeIndexBatch(library, definition, position);) {
  }
}

bool RebuildCompositeIndexBatch(uint32_t library, uint32_t id, uint32_t& position) {
  // Root and definition are looked up afresh for each batch and hold only within it; position is
  // what carries the progress from one call to the next.
  HTarget& root = GetLibraryRoot(library);
  HTarget& definition = GetDefinition(root, id);
  return VisitRecordBatch(library, position, GetIndexBatchSize(), [&](HDBRecord& record) {
    UpdateCompositeIndex(root, definition, record, nullptr);
  });
}

void RebuildCompositeIndexesForFields(uint32_t library, std::span<const uint32_t> fields) {
  // Ids are gathered before the first rebuild, which would end the pointers that the loop walks. A
  // definition over 12 and 15 is affected by fields 15 and 30, one over 20 is not.
  std::vector<uint32_t> affected;
  for (HTarget* definition : ListSortDefinitions(GetLibraryRoot(library))) {
    const std::vector<uint32_t> used = ListSortFields(*definition);
    if (std::ranges::find_first_of(used, fields) != used.end()) {
      affected.push_back(definition->GetOID());
    }
  }
  for (const uint32_t definition : affected) RebuildCompositeIndex(library, definition);
}

HTarget* dbapp::FindSortDefinition(HTarget& root, uint32_t definition) {
  return FindMember<HTarget>(root.GetObject(kSorts), definition);
}

std::vector<HTarget*> dbapp::ListSortDefinitions(HTarget& root) {
  return ListMembers<HTarget>(root.GetRelation(kCompositeIndexes));
}

void dbapp::BindToDefinition(HDBCompositeIndexMap& index, HTarget& definition) {
  // Creates a missing list, so an index can be bound before any entries were read.
  index.SetSortFieldList(GetOrCreateChild<HValues>(definition, kSortEntriesKey));
  index.SetSortReverseList(GetOrCreateChild<HValues>(definition, kSwitches));
}

void dbapp::BuildSortKey(HDBCompositeIndexItemWrap& key, HTarget& definition, HDBRecord& record,
                         const FieldValueMap* before) {
  HValues& entries = Require(FindChild<HValues>(definition, kSortEntriesKey));
  // Both ways must yield the same values in the same order for an unchanged record. If the old key
  // differed from the one filed, the index would not find the entry to move.
  if (!before) return key.BuildFromRecord(record, entries);
  key.values.clear();
  for (const HValue& entry : ListValues(&entries)) {
    key.values.push_back(entry.GetType() == HValue::kString
                             ? before->GetOldProperty(entry.View())
                             : before->GetOldValue(entry.GetDWord()));
  }
}
