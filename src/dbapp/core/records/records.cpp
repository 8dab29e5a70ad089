/*
 * Creates, numbers and finds the records of a library and changes their creators and time stamps.
 * The root holds the highest number given so far, which never falls here, so the number of a
 * deleted record is not handed out again unless a caller asks for it. Functions that change an
 * indexed property note the old values first, then write the new ones and then let the indexes
 * move, which need both.
 */
#include "dbapp/core/records/records.h"

#include <algorithm>

#include "dbapp/core/errors.h"
#include "dbapp/core/indexes/creator_index.h"
#include "dbapp/core/indexes/field_value_map.h"
#include "dbapp/core/indexes/sort_definitions.h"
#include "dbapp/core/indexes/time_indexes.h"
#include "dbapp/core/library.h"
#include "dbapp/core/user_table.h"
#include "server/server.h"
#include "server/stored.h"

template class HDBBaseRowSet<HDWordItem>;

using namespace dbapp;

namespace {

constexpr char kRecords[] = "Records";

// After a last number of 7, a wanted 0 gives 8 and stores 8, a wanted 12 gives 12 and stores 12,
// and a wanted 3 gives 3 and leaves 7.
uint32_t TakeRecordNumber(HTarget& root, uint32_t wanted) {
  const int32_t stored = root.GetProperty(kLastNumberKey).GetLong();
  // Tested before the cast, which would turn a negative number into a huge one.
  if (stored < 0) throw HServerException(kErrorInternal);
  const auto last = static_cast<uint32_t>(stored);
  const uint32_t number = wanted != 0 ? wanted : last + 1;
  if (number > kHighestNumber) throw HQXException(kErrorOutOfRecordNumbers);
  root.SetProperty(kLastNumberKey, std::max(last, number));
  return number;
}

// An id of 0 is written as an empty value and not as a number.
void SetIdOrNone(HDBRecord& record, const char* key, uint32_t id) {
  record.SetProperty(key, id != 0 ? HValue(id) : HValue());
}

// A creator without an id is known by his name alone, or not at all.
void ChangeCreator(HTarget& root, HDBRecord& record, uint32_t id, const HValue& name) {
  // Must be taken before the properties change, as both index calls below need the old creator.
  const FieldValueMap before(record);
  // The root is stamped only if the record had a creator's id or now gets one; replacing one bare
  // name by another leaves its time alone.
  if (id != 0 || record.GetCreatorId() != 0) SetDBTimeStamp(root);
  SetIdOrNone(record, HDBRecord::kCreatorId, id);
  record.SetProperty(HDBRecord::kCreatorName, name);
  MoveRecordCreatorIndexes(root, record, before);
  UpdateCompositeIndexes(root, record, &before);
}

}  // namespace

HDBRecords* dbapp::FindRecords(HTarget& root) { return FindChild<HDBRecords>(root, kRecords); }

HDBRecords& dbapp::GetOrCreateRecords(HTarget& root) {
  return GetOrCreateChild<HDBRecords>(root, kRecords);
}

HDBRecord& dbapp::GetRecord(HTarget& root, uint32_t number) {
  return Require(FindLibraryRecord(root, number));
}

// A missing map, a missing number and an object of another class all give null.
HDBRecord* FindLibraryRecord(HTarget& root, uint32_t number) {
  HMap* records = AsMap(root.GetObject(kRecords));
  return records ? dynamic_cast<HDBRecord*>(records->Seek(number)) : nullptr;
}

void CheckRecordCountLimit(HDBRecords& records) {
  // A limit of 1000 lets the 1000th record in and refuses the next.
  if (records.GetEntryCount() >= GetCurrentGeneralServer().GetLimit("DivuzizodRecordCount")) {
    throw HQXException(kErrorTooManyRecords);
  }
}

HDBRecord& CreateLibraryRecord(HTarget& root, HDBRecords& records, uint32_t number) {
  // Comes before the number is taken, so a full library does not use one up.
  CheckRecordCountLimit(records);
  number = TakeRecordNumber(root, number);
  HDBRecord& record = *records.GetDatabase()->NewObject<HDBRecord>();
  if (!records.Add(number, &record)) throw HServerException(kErrorInternal);
  // The record carries its number itself, so GetNumber needs no look into the map.
  record.SetProperty(HDBRecord::kNumber, number);
  return record;
}

// A number of 0 asks for the next free one after the last.
HDBRecord& AddLibraryRecord(HTarget& root, uint32_t number) {
  return CreateLibraryRecord(root, GetOrCreateRecords(root), number);
}

void TouchRecordModified(HTarget& root, HDBRecord& record) {
  // Read before the stamp overwrites it, since the index is told the old time.
  const HValue old_time = record.GetProperty(HDBRecord::kChangeTime);
  SetDBTimeStamp(record, HDBRecord::kChangeTime);
  SetDBUserStamp(record, HDBRecord::kModifierId, HDBRecord::kModifierName);
  UpdateModifyTimeIndex(root, record, old_time);
}

void SetRecordCreator(HTarget& root, HDBRecord& record, uint32_t user) {
  // User 0 leaves the record without a creator, by id and by name.
  const HValue name = user != 0 ? Require(FindUser(user)).GetProperty("Name") : HValue();
  ChangeCreator(root, record, user, name);
}

void SetRecordCreatorByName(HTarget& root, HDBRecord& record, const HString& name) {
  // A name that belongs to a user is stored with his id; any other is kept as a bare name with no
  // id.
  if (const HTarget* user = HDBUserTable::FindUserByName(name)) {
    return SetRecordCreator(root, record, user->GetOID());
  }
  ChangeCreator(root, record, 0, name);
}

void SetLibraryRecordCreator(uint32_t library, uint32_t number, uint32_t user) {
  HTarget& root = GetLibraryRoot(library);
  SetRecordCreator(root, GetRecord(root, number), user);
}

// Changes the ids alone: the stored names and the time of the last change stay as they are.
void SetRecordUserIds(HTarget& root, HDBRecord& record, uint32_t creator, uint32_t modifier) {
  const FieldValueMap before(record);
  SetIdOrNone(record, HDBRecord::kCreatorId, creator);
  SetIdOrNone(record, HDBRecord::kModifierId, modifier);
  MoveRecordCreatorIndexes(root, record, before);
}

bool IsRecordCommentEnabled(HTarget& root) {
  HObject* settings = root.GetObject(kCommentSettingsKey);
  // Without settings, comments count as switched off.
  return settings && HasFlag(*settings, kCommentsAreOn);
}

HTarget* FindRecordComment(HTarget& root, uint32_t number, uint32_t key) {
  HDBRecord* record = FindLibraryRecord(root, number);
  return record ? FindMember<HTarget>(record->GetObject(HDBRecord::kComments), key) : nullptr;
}
