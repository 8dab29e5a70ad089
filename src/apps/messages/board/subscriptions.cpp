/*
 * Reads and writes what the login user has set for the board, all of it under one object in his
 * personal store. Functions that write create that object and its lists on demand; the plain
 * queries only look for it and take its absence as nothing set. IsBulletinSubscriber joins
 * membership, the followed boxes and the stopped entries into one answer, and IsEntryNew compares
 * the time of reading with that of the latest change.
 */
#include "apps/messages/board/subscriptions.h"

#include "apps/messages/board/boxes.h"
#include "apps/messages/board/categories.h"
#include "objectdb/trees/large_record.h"
#include "server/stored.h"
#include "system/login_user.h"
#include "system/personal_logic.h"

using namespace messages;

namespace {

// These names are the keys of stored data; under a changed name, existing settings would no longer
// be found.
constexpr char kSettings[] = "Forum";
constexpr char kStopped[] = "Unsubscribe";
constexpr char kGroups[] = "SubscribeGroups";
constexpr char kCategories[] = "SubscribeCategories";

HTarget& GetSettings() { return GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), kSettings); }

// Null until something has been stored. Queries use this one so that merely looking creates
// nothing.
HObject* FindSettings() { return HPersonalLogic::GetPersonalRoot().GetObject(kSettings); }

bool Follows(const char* list, uint32_t id) {
  HObject* settings = FindSettings();
  return settings && ListHolds(*settings, list, id);
}

HValue GetEntrySetting(const char* record, uint32_t entry_id) {
  HObject* settings = FindSettings();
  return settings ? RecordValue(*settings, record, entry_id) : HValue();
}

bool IsBoxSubscriber(uint32_t group_id, uint32_t category_id, HObject& user) {
  // A group decides alone, and the category is then not looked at: with group 12 and category 5
  // only group 12 counts. A box with neither is open to everybody.
  if (group_id != 0) {
    return BelongsToGroup(user, group_id) ||
           (Follows(kGroups, group_id) && IsExistingGroup(group_id));
  }
  if (category_id == 0) return true;
  return BulletinCanAccessCategory(category_id, user.GetOID()) ||
         (Follows(kCategories, category_id) && IsListedBulletinCategory(category_id));
}

}  // namespace

// News are on by default and the record holds only the exceptions, so subscribing means removing
// one. It does not make the user follow the entry's box.
void SubscribeBulletinEntry(uint32_t entry_id) {
  RemoveFromRecord(GetSettings(), kStopped, entry_id);
}

void UnsubscribeBulletinEntry(uint32_t entry_id) {
  GetRecord(GetSettings(), kStopped, HBTreeRecord::kClassName).SetValueAt(entry_id, true);
}

// Takes the id unchecked; IsBoxSubscriber asks for the group's existence when it reads the list.
void AddSubscribedGroup(const HValue& group_id) {
  AddOnce(GetOrCreateValues(GetSettings(), kGroups), group_id);
}

void RemoveSubscribedGroup(const HValue& group_id) {
  RemoveFromList(GetSettings(), kGroups, group_id);
}

void SetSubscribedGroups(const std::vector<uint32_t>& group_ids) {
  SetIds(GetOrCreateValues(GetSettings(), kGroups), group_ids);
}

// As with groups, whether the category is still listed is asked only on reading.
void AddSubscribedCategory(const HValue& category_id) {
  AddOnce(GetOrCreateValues(GetSettings(), kCategories), category_id);
}

void RemoveSubscribedCategory(const HValue& category_id) {
  RemoveFromList(GetSettings(), kCategories, category_id);
}

void SetSubscribedCategories(const std::vector<uint32_t>& category_ids) {
  SetIds(GetOrCreateValues(GetSettings(), kCategories), category_ids);
}

bool IsBulletinSubscriber(uint32_t entry_id, uint32_t group_id, uint32_t category_id,
                          uint32_t user_id) {
  HTarget* user = FindUser(user_id);
  return user && IsBoxSubscriber(group_id, category_id, *user) &&
         GetEntrySetting(kStopped, entry_id).IsEmpty();
}

// Creates the record if there is none. FindEntryReadTimes is the one for looking without writing.
HRecord& GetBulletinReadRecord() {
  return GetRecord(GetSettings(), key::kRead, HBTreeRecord::kClassName);
}

void MarkBulletinEntryAccessed(uint32_t entry_id) {
  GetBulletinReadRecord().SetValueAt(entry_id, GetNow());
}

namespace messages {

HValue GetEntryReadTime(uint32_t entry_id) { return GetEntrySetting(key::kRead, entry_id); }

HRecord* FindEntryReadTimes() {
  HObject* settings = FindSettings();
  return settings ? dynamic_cast<HRecord*>(settings->GetObject(key::kRead)) : nullptr;
}

bool IsEntryNew(HObject& entry) {
  // The latest to change the entry counts, and its writer only if no modifier is recorded. Written
  // by user 7 and changed by user 9, it can be new to 7 but not to 9.
  const uint32_t modifier_id = GetId(entry, key::kModifierId);
  if ((modifier_id != 0 ? modifier_id : GetId(entry, key::kCreatorId)) == RequireLoginUserId())
    return false;
  // Equal times count as read: read at 1000, an entry changed at 1000 is not new, one changed at
  // 1001 is.
  return GetEntryReadTime(entry.GetOID()).GetLong() < TimeOf(entry, key::kModified);
}

bool IsEntrySubscribed(HObject& entry) {
  HTarget& box = GetEntryBox(entry);
  return IsBulletinSubscriber(entry.GetOID(), GetId(box, key::kGroupId),
                              GetId(box, key::kCategoryId), RequireLoginUserId());
}

}  // namespace messages
