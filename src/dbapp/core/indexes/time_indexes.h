// The records of a library by the time of their last change, of their creation and of their latest
// comment. Older libraries may lack the second index, and those without comments lack the third.
#pragma once

#include <cstdint>

#include "dbapp/core/indexes/index_map.h"

class HDBRecord;

namespace dbapp {

// Children of the root.
inline constexpr char kChangeTimeIndexKey[] = "WhatsNew";
inline constexpr char kCreationTimeIndexKey[] = "CreateTimeIndex";
inline constexpr char kCommentTimeIndexKey[] = "CommentTimeIndex";

// Takes the record out of all three, and all records.
void RemoveFromTimeIndexes(HTarget& root, HDBRecord& record);
void ClearTimeIndexes(HTarget& root);

}  // namespace dbapp

// Files the record under its "MTime", also in its creator's copy. An empty old time means that it
// is new.
void UpdateModifyTimeIndex(HTarget& root, HDBRecord& record, const HValue& old_time);

bool HasCreateTimeIndex(HTarget& root);
// The same under its "CTime"; kErrorObjectMissing without that index.
void UpdateCreateTimeIndex(HTarget& root, HDBRecord& record, const OldIndexKey& old_time);
// Whether the index, if there is one, has as many entries as there are records, and leads to one.
bool IsCreateTimeIndexValid(HTarget& root);
// Builds it anew, with the creators' copies, and saves the library on the way.
void RebuildCreateTimeIndex(uint32_t library);
bool RebuildCreateTimeIndexBatch(uint32_t library, uint32_t& position);
