#include "dbapp/core/indexes/time_indexes.h"

#include "dbapp/core/indexes/creator_index.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record_walk.h"
#include "dbapp/core/records/records.h"
#include "objectdb/trees/map_walk.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

constexpr struct {
  const char* index;
  const char* time;
} kTimeIndexes[] = {
    {kChangeTimeIndexKey, HDBRecord::kChangeTime},
    {kCreationTimeIndexKey, HDBRecord::kCreationTime},
    {kCommentTimeIndexKey, HDBRecord::kCommentTime},
};

HDBIndexMap* FindCreationTimeIndex(HTarget& root) {
  return FindChild<HDBIndexMap>(root, kCreationTimeIndexKey);
}

}  // namespace

void dbapp::RemoveFromTimeIndexes(HTarget& root, HDBRecord& record) {
  for (const auto& [name, time] : kTimeIndexes) {
    auto* index = FindChild<HDBIndexMap>(root, name);
    if (index) index->Remove(record.GetProperty(time), record.GetOID());
  }
}

void dbapp::ClearTimeIndexes(HTarget& root) {
  GetOrCreateChild<HDBIndexMap>(root, kChangeTimeIndexKey);
  for (const auto& each : kTimeIndexes) {
    if (auto* index = FindChild<HDBIndexMap>(root, each.index)) index->RemoveAll();
  }
}

void UpdateModifyTimeIndex(HTarget& root, HDBRecord& record, const HValue& old_time) {
  const HValue time = record.GetProperty(HDBRecord::kChangeTime);
  const bool is_new = old_time.IsEmpty();
  PutIntoIndex(GetOrCreateChild<HDBIndexMap>(root, kChangeTimeIndexKey), record,
               is_new ? OldIndexKey(kNewEntry) : old_time, time);
  // The copies hold records that were never changed under the time of their creation.
  UpdateCreatorSubIndex(root, record, kChangeTimeCopy,
                        is_new ? record.GetProperty(HDBRecord::kCreationTime) : old_time, time);
}

bool HasCreateTimeIndex(HTarget& root) { return root.GetObject(kCreationTimeIndexKey); }

void UpdateCreateTimeIndex(HTarget& root, HDBRecord& record, const OldIndexKey& old_time) {
  const HValue time = record.GetProperty(HDBRecord::kCreationTime);
  PutIntoIndex(Require(FindCreationTimeIndex(root)), record, old_time, time);
  UpdateCreatorSubIndex(root, record, kCreationTimeCopy, old_time, time);
}

bool IsCreateTimeIndexValid(HTarget& root) {
  HDBIndexMap* index = FindCreationTimeIndex(root);
  const HDBRecords* records = FindRecords(root);
  if (!index || !records) return true;
  if (index->GetEntryCount() != records->GetEntryCount()) return false;
  return index->GetEntryCount() == 0 ||
         dynamic_cast<HDBRecord*>(HMapWalk<HDBIndexItem>(index).Next());
}

void RebuildCreateTimeIndex(uint32_t library) {
  GetOrCreateChild<HDBIndexMap>(GetLibraryRoot(library), kCreationTimeIndexKey).RemoveAll();
  RemoveCreatorCreateTimeIndexes(library);
  for (uint32_t position = 0; RebuildCreateTimeIndexBatch(library, position);) {
  }
}

bool RebuildCreateTimeIndexBatch(uint32_t library, uint32_t& position) {
  HTarget& root = GetLibraryRoot(library);
  return VisitRecordBatch(library, position, GetIndexBatchSize(), [&](HDBRecord& record) {
    UpdateCreateTimeIndex(root, record, kNewEntry);
  });
}
