// Named orders over several fields. A definition is a plain object in the root's list "Sorts" and
// in its relation "CompositeIndexes", with "Name" and three children: "FIDs" lists ids of fields
// and names of the records' own properties, "Revs" a switch for each that reverses its order, and
// "Index" is the composite index.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

class FieldValueMap;
class HDBCompositeIndexItemWrap;
class HDBCompositeIndexMap;
class HDBRecord;
class HProperties;
class HTarget;

// From the arguments "Name", "Count", and "FID1", "Rev1" and so on; an empty entry ends the list.
// They build the index, which saves the library on the way. A name that is taken throws
// kErrorSortNameTaken, an entry that comes twice is kErrorSortFieldTwice, an unknown definition
// kErrorObjectMissing.
uint32_t CreateSortDefinition(uint32_t library, const HProperties& arguments);
void EditSortDefinition(uint32_t library, uint32_t definition, const HProperties& arguments);
void DeleteSortDefinition(uint32_t library, uint32_t definition);

// Whether all its fields still exist, and whether the visitor may also read them.
bool AreSortFieldsPresent(uint32_t library, uint32_t definition);
bool AreSortFieldsReadable(HTarget& root, uint32_t definition);
bool AreSortFieldsReadableById(uint32_t library, uint32_t definition);

// Files the record under its present values, also in its creator's copy. `before` tells what it was
// until now, and is null for a new record.
void UpdateCompositeIndex(HTarget& root, HTarget& definition, HDBRecord& record,
                          const FieldValueMap* before);
void UpdateCompositeIndexes(HTarget& root, HDBRecord& record, const FieldValueMap* before);
// While the record still has its values.
void RemoveFromCompositeIndexes(HTarget& root, HDBRecord& record);
void ClearCompositeIndexes(HTarget& root);

// These save the library on the way.
void RebuildCompositeIndex(uint32_t library, uint32_t definition);
bool RebuildCompositeIndexBatch(uint32_t library, uint32_t definition, uint32_t& position);
void RebuildCompositeIndexesForFields(uint32_t library, std::span<const uint32_t> fields);

namespace dbapp {

// Children of a definition.
inline constexpr char kSortEntriesKey[] = "FIDs";
inline constexpr char kSortIndexKey[] = "Index";

HTarget* FindSortDefinition(HTarget& root, uint32_t definition);
std::vector<HTarget*> ListSortDefinitions(HTarget& root);

// Lets an index, or a copy of it, go by the definition's lists.
void BindToDefinition(HDBCompositeIndexMap& index, HTarget& definition);
// The record's key in the definition's index: as it is, or as it was before a change.
void BuildSortKey(HDBCompositeIndexItemWrap& key, HTarget& definition, HDBRecord& record,
                  const FieldValueMap* before = nullptr);

}  // namespace dbapp
