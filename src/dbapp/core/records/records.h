// The records of a library by their numbers, and what is noted on each of them. They are made and
// changed by a RecordUpdate (record_update.h), which keeps the indexes in step.
#pragma once

#include <cstdint>

#include "dbapp/core/records/library_row_set.h"
#include "dbapp/core/records/record.h"
#include "objectdb/trees/number_maps.h"

extern template class HDBBaseRowSet<HDWordItem>;

class HDBRowSet : public HDBBaseRowSet<HDWordItem> {
 public:
  using HDBBaseRowSet::HDBBaseRowSet;
};

// "Records" of the root, which owns them. Its "RowSet" is one object for all who list it:
// BuildRecordRowSet prepares that, and record_walk.h leaves it alone.
class HDBRecords : public HDWordMap {
 public:
  static constexpr char kClassName[] = "DBRecords";

  using HDWordMap::HDWordMap;
  const char* GetClassName() const override { return kClassName; }

 protected:
  HObject* NewCollection() override { return &row_set_; }

 private:
  HDBRowSet row_set_{*this};
};

// A creator's copy of it.
class HDBRecordsRelation : public HRelationMap<HDBRecords> {
 public:
  static constexpr char kClassName[] = "RecordsRelation";

  using HRelationMap::HRelationMap;
  const char* GetClassName() const override { return kClassName; }
};

namespace dbapp {

// Of the root: the highest record number given out so far.
inline constexpr char kLastNumberKey[] = "LastNumber";
// A child of the root, and its switch.
inline constexpr char kCommentSettingsKey[] = "RecordCommentConfig";
inline constexpr char kCommentsAreOn[] = "IsValid";
// For records and for running numbers.
inline constexpr int32_t kHighestNumber = 999'999'999;

HDBRecords* FindRecords(HTarget& root);
HDBRecords& GetOrCreateRecords(HTarget& root);
// kErrorObjectMissing when there is no such record.
HDBRecord& GetRecord(HTarget& root, uint32_t number);

}  // namespace dbapp

HDBRecord* FindLibraryRecord(HTarget& root, uint32_t number);

// kErrorTooManyRecords when a library may not hold one more.
void CheckRecordCountLimit(HDBRecords& records);
// An empty record that is in no index yet, with the given number or the next one; those are never
// used twice. kErrorOutOfRecordNumbers beyond 999,999,999, kErrorInternal for one that is taken.
HDBRecord& CreateLibraryRecord(HTarget& root, HDBRecords& records, uint32_t number = 0);
HDBRecord& AddLibraryRecord(HTarget& root, uint32_t number = 0);

// Notes that the visitor has made or changed the record now. Sort definitions may go by that, so
// this belongs into a RecordUpdate.
void TouchRecordModified(HTarget& root, HDBRecord& record);

// Give a record that is in all its indexes another creator, or none with 0, and keep the indexes in
// step. kErrorObjectMissing for an unknown user or record. A name that no user has, ASCII case
// aside, is noted as it is.
void SetRecordCreator(HTarget& root, HDBRecord& record, uint32_t user);
void SetRecordCreatorByName(HTarget& root, HDBRecord& record, const HString& name);
void SetLibraryRecordCreator(uint32_t library, uint32_t number, uint32_t user);
// Gives whoever made it and changed it last other ids, or none with 0, under the same names.
void SetRecordUserIds(HTarget& root, HDBRecord& record, uint32_t creator, uint32_t modifier);

// Whether the library takes comments on its records.
bool IsRecordCommentEnabled(HTarget& root);
// A comment by its key, which is its object id; null without it, or without the record.
HTarget* FindRecordComment(HTarget& root, uint32_t number, uint32_t key);
