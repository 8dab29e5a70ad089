/*
 * Finds the groupware's counterparts of the older product's users and groups, and rewrites ids
 * accordingly. Match fills a table in the catalogue's "Convert", from old id to new id, and the
 * mapping functions read it there, so that later requests can go on with it. The lines for people
 * without a counterpart are kept in the page state instead. Matching must come first: until then
 * an old id yields 0, and the mapping functions would drop entries and blank writers.
 */
#include "dbapp/search/conversion/id_mapping.h"

#include <algorithm>

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/records/record_walk.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/catalogue/upkeep.h"
#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/schema/reactions/record_comments.h"
#include "dbapp/schema/views/defaults.h"
#include "dbapp/search/conversion/results.h"
#include "dbapp/search/conversion/user_store.h"
#include "foundation/page_state.h"
#include "objectdb/stores/sqlite_database.h"
#include "objectdb/trees/number_maps.h"
#include "server/system.h"

using namespace dbapp;

namespace {

struct Matching {
  const char* noun;
  const char* list;       // in both user stores
  const char* key;        // what must be equal
  const char* matched;    // in "Convert": the new ids under the old ones
  const char* unmatched;  // and the other old ids
};
constexpr Matching kUsers = {"user", "Users", "Account", "ConvertValidUsers",
                             "ConvertInvalidUsers"};
constexpr Matching kGroups = {"group", "Groups", "Name", "ConvertValidGroups",
                              "ConvertInvalidGroups"};

struct Unmatched {
  std::vector<HString> lines;
};

void Match(const Matching& matching, HDatabase& older_store) {
  HCollection* present = AsCollection(GetCurrentSystem().GetObject(matching.list));
  auto& matched = GetOrCreateChild<HRecord>(GetOrCreateConvertResults(), matching.matched);
  auto& unmatched = GetOrCreateChild<HValues>(GetOrCreateConvertResults(), matching.unmatched);
  for (HObject* older : ListMembers<HObject>(older_store.GetNamedObject(matching.list))) {
    const HString text = older->GetProperty(matching.key).GetString();
    // An empty account or name matches nobody; otherwise it could be paired with another empty
    // one.
    const HObject* counterpart =
        text.IsEmpty() ? nullptr : FindCollectionItemByName(present, text, matching.key);
    if (counterpart) {
      // Old id 7 with the account of new id 12 puts 12 at index 7. Two older groups of one name
      // get the same new id, which the mapping functions have to cope with.
      matched.SetValueAt(older->GetOID(), counterpart->GetOID());
      continue;
    }
    AddOnce(unmatched, older->GetOID());
    GetPageState<Unmatched>().lines.push_back(HString::Formatted(
        "%s %lu (%s)", matching.noun, older->GetOID(), older->GetProperty("Name").GetString()));
  }
}

HRecord* FindMatched(const Matching& matching) {
  HTarget* results = FindConvertResults();
  return results ? AsRecord(results->GetObject(matching.matched)) : nullptr;
}

uint32_t MapOldId(const Matching& matching, uint32_t old_id) {
  HRecord* matched = FindMatched(matching);
  return matched ? matched->GetValueAt(old_id).GetDWord() : 0;
}

uint32_t MapOldUserOrGroupId(uint32_t old_id) {
  // Users go first, so an id that is in both tables counts as the user's.
  const uint32_t user = MapOldUserId(old_id);
  return user != 0 ? user : MapOldGroupId(old_id);
}

void MapIdList(HObject* list, uint32_t (*map)(uint32_t)) {
  HVector* ids = AsVector(list);
  if (!ids) return;
  // The old ids are copied out before the list is refilled. With 3 to 7 and 7 to 12, the list 3, 7
  // becomes 7, 12; exchanged in place, the 3 could end up as 12. AddOnce leaves a single entry
  // where two old ids share a counterpart.
  const std::vector<uint32_t> old_ids = ListIds(list);
  ids->RemoveAll();
  for (const uint32_t old_id : old_ids) {
    if (const uint32_t id = map(old_id)) AddOnce(*ids, id);
  }
}

std::vector<HDWordItem> ListEntries(HDWordMap& map) {
  std::vector<HDWordItem> entries;
  HDWordMap::Cursor cursor(map);
  for (cursor.SeekStart(false); cursor.Get(); cursor.Move(false)) entries.push_back(*cursor.Get());
  return entries;
}

void MapDefaults(HDBDefault& defaults) {
  auto* map = FindChild<HDWordMap>(defaults, "Map");
  if (!map) return;
  std::vector<std::pair<uint32_t, HPersist*>> entries;
  // Everything is detached before anything is linked again, because a new id may equal an old key
  // that is still taken, as when 3 becomes 7 while 7 waits to become 12.
  for (const HDWordItem& item : ListEntries(*map)) {
    HPersist& entry = Require(AsPersist(map->GetItemObject(item)));
    map->Detach(item.key, &entry);
    entries.emplace_back(MapOldUserOrGroupId(item.key), &entry);
  }
  for (const auto& [id, entry] : entries) {
    // A detached entry belongs to no map, so it is removed here when nobody is to have it, or when
    // an earlier entry already has the new id.
    if (id == 0 || !map->AddLink(id, entry)) entry->Remove();
  }
}

// An entry without a user admits an address, and stays.
void MapAdmittedSenders(HObject* senders) {
  constexpr char kUser[] = "UID";
  for (HObject* sender : ListMembers<HObject>(senders)) {
    const uint32_t old_id = sender->GetProperty(kUser).GetDWord();
    if (old_id == 0) continue;
    if (const uint32_t id = MapOldUserId(old_id)) {
      sender->SetPropertyDWord(kUser, id);
    } else {
      AsCollection(senders)->Remove(sender);
    }
  }
}

}  // namespace

uint32_t MapOldUserId(uint32_t old_id) { return MapOldId(kUsers, old_id); }

uint32_t MapOldGroupId(uint32_t old_id) { return MapOldId(kGroups, old_id); }

void dbapp::MatchOlderUsersAndGroups() {
  HSQLiteDatabase store;
  // Without the store, "Convert" gets no tables, and unless an earlier run has left some,
  // MapOldUserId answers 0 for everybody.
  if (!OpenStoreToRead(store, GetOlderUserStorePath())) {
    GetPageState<Unmatched>().lines.push_back("everybody, since the older user store is missing");
    return;
  }
  Match(kUsers, store);
  Match(kGroups, store);
}

const std::vector<HString>& dbapp::GetUnmatchedUsersAndGroups() {
  return GetPageState<Unmatched>().lines;
}

uint32_t dbapp::FindOldUserId(uint32_t user) {
  const HRecord* matched = FindMatched(kUsers);
  if (!matched) return user;
  // The table is keyed by old id, so the new one is sought among the values: with 12 at index 7,
  // user 12 gives 7.
  const auto found = std::ranges::find(matched->GetValues(), HValue(user), &HValueItem::value);
  return found != matched->GetValues().end() ? found->index : 0;
}

void dbapp::MapAccessList(HDBBaseAccess& list) {
  const std::vector<HValueItem> entries = list.GetValues();
  list.RemoveAllValues();
  for (const HValueItem& entry : entries) {
    // If two old ids lead to one new id, the later value replaces the earlier.
    if (const uint32_t id = MapOldUserOrGroupId(entry.index)) list.SetValueAt(id, entry.value);
  }
}

void dbapp::MapLibrarySettings(HTarget& root) {
  if (HDBDefault* defaults = GetDefaultOf(root)) MapDefaults(*defaults);
  for (auto* rules : {GetLibraryNotificationConditions(root), GetLibraryReminderConditions(root)}) {
    for (HObject* rule : ListMembers<HObject>(rules)) {
      MapIdList(rule->GetObject("UIDs"), MapOldUserId);
    }
  }
  if (HObject* mail = root.GetObject("MailRecord")) MapAdmittedSenders(mail->GetObject("Admitted"));
  // Unlike the recipients above, the choices of a field may be groups too.
  for (HDBField* field : ListFields(root, {HDBFieldType::kUser})) {
    MapIdList(field->GetObject(HDBField::kUsers), MapOldUserOrGroupId);
  }
}

void dbapp::MapRecordWriters(HTarget& root) {
  VisitAllRecords(root, [&root](HDBRecord& record) {
    SetRecordUserIds(root, record, MapOldUserId(record.GetCreatorId()),
                     MapOldUserId(GetId(record, HDBRecord::kModifierId)));
    for (HObject* comment : ListMembers<HObject>(GetRecordComments(record))) {
      const uint32_t writer = MapOldUserId(GetId(*comment, HDBRecordComment::kWriterId));
      // A writer without a counterpart is stored as an empty value, not as the number 0.
      comment->SetProperty(HDBRecordComment::kWriterId, writer != 0 ? HValue(writer) : HValue());
    }
  });
}
