/*
 * Turns each mention alert into a notification entry or removes that entry again. Both handlers
 * find the entry through a key made of the alert's item key and item id, so the two alerts must
 * agree in both. A new entry is put into the list and the key map, then registered with its
 * application; a known one just moves to the tail. After that the latest alert's values overwrite
 * the old ones, and the application's kind adds its own details.
 */
#include "apps/notify/notifications/intake.h"

#include <span>

#include "apps/notify/alerts/alert_data.h"
#include "apps/notify/notifications/item_key.h"
#include "apps/notify/notifications/kinds.h"
#include "apps/notify/notifications/registry.h"
#include "apps/notify/storage.h"
#include "server/stored.h"

using namespace notify;

namespace {

// An alert for "r-12-3" with item id 7 gives "r-12-3-7".
HString MakeEntryKey(const HInternalAlertData& alert) {
  return HString::Formatted("%s-%lu", alert.db_key.GetString(), alert.GetItemID());
}

HTarget* FindEntryOf(const HInternalAlertData& alert) {
  return FindEntry(&GetNotificationKeyMap(GetMentionObject()), MakeEntryKey(alert));
}

// Null when the alert is of no application. Its entry then stays bare.
HTarget* FileNewEntry(const HInternalAlertData& alert, const Kind* kind) {
  HTarget& entry = TakeNotificationEntry(GetNotificationList());
  // The entry enters the key map even without a kind, so a repeated alert finds it again instead
  // of making another.
  GetNotificationKeyMap(GetMentionObject()).Add(MakeEntryKey(alert), &entry);
  if (!kind) return nullptr;
  // The change time is set before the registration, since the registry keeps some kinds in that
  // order.
  entry.SetPropertyTimeStamp("MTime", alert.modification_time);
  if (!RegisterNotificationWithApplication(kind->registry_name, entry)) return nullptr;
  // Creator and creation time are set here alone, which is why later alerts leave them as they
  // are.
  entry.SetProperty("Creator", alert.creator.name);
  entry.SetProperty("CreatorID", alert.creator.id);
  entry.SetPropertyTimeStamp("CTime", alert.creation_time);
  return &entry;
}

// Every number of the key must be there, but for that of a schedule's follow.
bool IsComplete(const ItemKey& key, const Kind& kind) {
  // Starts at 1 for the letter. A schedule has two named numbers and so needs 3 parts: "s-5-a"
  // passes, and its missing "FNUM" becomes 0.
  int32_t parts = 1;
  for (const char* name : kind.key_numbers) parts += name ? 1 : 0;
  return key.GetCount() >= parts;
}

void SetItemProperties(const HInternalAlertData& alert, const ItemKey& key, const Kind& kind,
                       HObject& entry) {
  int32_t part = 1;
  for (const char* name : kind.key_numbers) {
    if (name) entry.SetProperty(name, key.GetNumber(part));
    // An unnamed part is counted too, so the later names keep their places. For "s-5-f-2", "EID"
    // is 5, the "f" is passed over and "FNUM" is 2.
    ++part;
  }
  if (kind.set_details) kind.set_details(alert, key, entry);
}

}  // namespace

void SetMentionAlertHandlers(SpoolHandlers& handlers) {
  handlers.create = AddNotificationFromAlert;
  handlers.remove = RemoveNotificationFromAlert;
}

bool AddNotificationFromAlert(const HInternalAlertData& alert, HProperties&) {
  const ItemKey key(alert.db_key);
  const Kind* kind = FindKind(key.GetLetter());
  HTarget* entry = FindEntryOf(alert);
  if (entry) {
    GetNotificationList().MoveToTail(entry->GetOID());
  } else {
    entry = FileNewEntry(alert, kind);
  }
  // Ends here for an entry without a kind and for one whose registration failed; neither gets the
  // alert's contents.
  if (!entry || !kind) return true;
  CopyLatestAlert(alert, *entry);
  entry->SetProperty("FID", alert.item_id);
  // The details come after CopyLatestAlert, which sets "Type" to the bare letter, so that they can
  // replace it with a name. With an incomplete key the letter stays.
  if (IsComplete(key, *kind)) SetItemProperties(alert, key, *kind, *entry);
  return true;
}

bool RemoveNotificationFromAlert(const HInternalAlertData& alert, HProperties&) {
  if (HTarget* entry = FindEntryOf(alert))
    RemoveNotification(GetNotificationList(), entry->GetOID());
  return true;
}

void SetScheduleNotificationProperties(const HInternalAlertData& alert, char kind, HObject& entry) {
  const auto line = [&alert](int32_t index) {
    return HValue::FromText(GetApplicationLine(alert, index));
  };
  const HValue date = line(0);
  // An empty line is stored as an empty value and is not converted to a date.
  entry.SetProperty("Date", date.IsEmpty() ? HValue() : HValue(date.GetDate()));
  entry.SetProperty("SetTime", line(1));
  entry.SetProperty("EndTime", line(2));
  entry.SetProperty("Regular", line(3).GetLong());
  entry.SetProperty("Banner", line(4).GetLong());
  entry.SetProperty("Temporary", line(5).GetLong());
  entry.SetPropertyTimeStamp("TimeStamp", ToSeconds(line(6)));
  static constexpr LetterName kTypes[] = {
      {'a', "event_entry"}, {'d', "event_delete"}, {'f', "event_follow"}, {'m', "event_modify"}};
  SetNotificationType(entry, kTypes, kind);
}

HString notify::GetApplicationLine(const HInternalAlertData& alert, int32_t index) {
  return alert.GetLine(HInternalAlertData::kFirstApplicationLine + index);
}

void notify::SetNotificationType(HObject& entry, std::span<const LetterName> types, char letter) {
  // A letter outside the table changes nothing, so the "Type" set earlier remains.
  for (const LetterName& type : types) {
    if (type.letter == letter) entry.SetProperty("Type", type.name);
  }
}
