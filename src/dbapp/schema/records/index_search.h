// Finding the records that have one value through the field's index, instead of testing them all.
// `rights` is what the visitor wants to do with the records, as for dbapp::GetRecordScope.
#pragma once

#include <cstdint>

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/fields/field_type.h"
#include "dbapp/core/records/search_result.h"

class HDBField;
class HDBIndexMap;

// Whether a running number may be looked up by its whole text.
enum class NumberingSearch { kWalk, kUseIndex };

// Whether a stored query or a draft is one exact "EQ" on a field with an index, and an index would
// find all that a walk finds. Never for a visitor who is limited to queries.
bool IsIndexSearchableQuery(uint32_t library, HObject& query, NumberingSearch numbering,
                            int32_t rights = HDBRights::kRead);

// The field's index, or the visitor's copy of it when he has the right to his own records only.
// Null when there is none, or none that he may use.
HDBIndexMap* GetSearchIndex(HTarget& root, HDBField& field, int32_t rights);

// The key that a typed text stands for; empty when it is no date, time or span as wanted.
HValue ConvertSearchValue(HDBFieldType type, const HValue& text);
HValue ConvertFieldSearchValue(HTarget& root, HDBField& field, const HValue& text);

// The result is empty without a usable index, and lives until the page ends. kErrorObjectMissing
// for an unknown field and for a query without a condition.
HDBSearchResultCollection& IndexSearch(HTarget& root, HDBField& field, const HValue& text,
                                       const RecordOrder& order, int32_t rights);
HDBSearchResultCollection& IndexSearchByField(HTarget& root, uint32_t field, const HValue& text,
                                              const RecordOrder& order, int32_t rights);
HDBSearchResultCollection& IndexSearchByConditions(HTarget& root, HObject& query,
                                                   const RecordOrder& order, int32_t rights);
