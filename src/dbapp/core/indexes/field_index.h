// The index of a field: one entry for every record, also for those without a value. It orders
// lists, answers searches for one value and finds duplicates.
//
// Whatever builds an index saves the library on the way (record_walk.h), which ends every pointer
// into it. So these operations take ids.
#pragma once

#include <cstdint>
#include <span>

#include "dbapp/core/fields/field_type.h"
#include "dbapp/core/indexes/index_map.h"

class HDBField;
class HDBRecord;

// Whether the field keeps an index: it has "Sort", or one was built for it. It keeps it for good.
bool DBGetSortIndex(HDBField& field);

// Files the record under its present value, in the field's index and in its creator's copy of it.
// kErrorObjectMissing when the field has no index.
void UpdateFieldIndex(HTarget& root, HDBField& field, HDBRecord& record,
                      const OldIndexKey& old_value);

// Builds the index and the creators' copies anew. kErrorObjectMissing for an unknown field.
void RebuildFieldIndex(uint32_t library, uint32_t field);
// One batch of that; true while records remain.
bool RebuildFieldIndexBatch(uint32_t library, uint32_t field, uint32_t& position);
// Builds it and lets users sort by it.
void BuildSortIndex(uint32_t library, uint32_t field);

// Brings index and "Sort" of a field in line with its changed definition.
void ApplyFieldSortSetting(uint32_t library, uint32_t field, bool sorts,
                           HDBFieldType previous_type);
// After the values of these fields were rewritten: rebuilds every index that one of them keeps.
void RebuildSortedFields(uint32_t library, std::span<const uint32_t> fields);
// The same, and the first of them gets or loses "Sort".
void ApplySortToFields(uint32_t library, std::span<const uint32_t> fields, bool first_sorts);

// Whether the index, if the field keeps one, has as many entries as there are records.
bool IsFieldIndexComplete(HTarget& root, HDBField& field);
bool AreFieldIndexesComplete(HTarget& root);
void RebuildIncompleteFieldIndexes(uint32_t library);

// By its type alone, whether or not it has an index.
bool IsSortableFieldType(HDBField& field);
bool IsFieldSortable(uint32_t library, uint32_t field);
bool HasSortableField(uint32_t library);
