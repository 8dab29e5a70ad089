#include "apps/notify/notifications/simple_replies.h"

#include "apps/notify/alerts/private_alerts.h"
#include "apps/notify/alerts/spool.h"
#include "apps/notify/notifications/item_key.h"
#include "apps/notify/notifications/kinds.h"
#include "apps/notify/storage.h"
#include "objectdb/trees/string_maps.h"
#include "server/relations.h"
#include "server/stored.h"

using namespace notify;

namespace {

constexpr char kRoot[] = "SimpleReply";
constexpr char kNotifications[] = "Notifications";
constexpr char kNewCount[] = "NumOfNew";
constexpr char kConfirmTime[] = "ConfirmTime";
// The alert's lines are the count, these three and the label.
constexpr const char* kLatestUsers[] = {"UID1", "UID2", "UID3"};

HTarget& GetRoot() { return GetOrCreateChild(GetPrivateAlertRoot(), kRoot); }
HContainerList& GetList() { return GetOrCreateChild<HContainerList>(GetRoot(), kNotifications); }
HMap& GetKeyMap() {
  return GetOrCreateMapRelation(GetRoot(), "KeyMap", kRoot, HUniqueStringRelation::kClassName);
}

bool IsUnseen(HObject& notification) {
  return GetSeconds(notification, "MTime") >= GetSeconds(GetRoot(), kConfirmTime);
}

void AddToNewCount(int32_t difference) {
  const int32_t count = GetRoot().GetProperty(kNewCount).GetLong() + difference;
  if (count >= 0) GetRoot().SetProperty(kNewCount, count);
}

void RemoveNotification(HObject& notification) {
  if (IsUnseen(notification)) AddToNewCount(-1);
  GetList().Remove(&notification);
}

HInternalAlertData MakeAlert(const HString& item_key, uint32_t item_id) {
  HInternalAlertData alert;
  alert.app_name = kRoot;
  alert.db_key = item_key;
  alert.SetItemID(item_id);
  alert.StampWithActingUser();
  return alert;
}

HObject& AddNotification(const HInternalAlertData& alert) {
  HObject& notification = *NewObjectLike(HTarget::kClassName, &GetList());
  GetList().AddHead(&notification);
  GetKeyMap().Add(alert.GetKey(), &notification);
  notification.SetProperty("Creator", alert.creator.name);
  notification.SetProperty("CreateorID", alert.creator.id);  // so the stored format spells it
  notification.SetPropertyTimeStamp("CTime", alert.creation_time);
  return notification;
}

void SetItemFields(const ItemKey& key, HObject& notification) {
  const Kind* kind = FindKind(key.GetLetter());
  if (!kind || !kind->reply.application || key.GetCount() < kind->reply.parts) return;
  notification.SetProperty("Application", kind->reply.application);
  int32_t part = 0;
  for (const auto& [name, is_text] : kind->reply.fields) {
    if (++part == key.GetCount() || !name) break;
    notification.SetProperty(name, is_text ? HValue(key.GetText(part)) : key.GetNumber(part));
  }
}

void SetReactions(const HInternalAlertData& alert, HObject& notification) {
  int32_t line = HInternalAlertData::kFirstApplicationLine;
  notification.SetProperty("Count", HValue(alert.GetLine(line++)).GetLong());
  for (const char* user : kLatestUsers) {
    notification.SetProperty(user, HValue(alert.GetLine(line++)).GetLong());
  }
  notification.SetProperty("SimpleReplyName", alert.GetLine(line));
}

}  // namespace

void PostSimpleReplyAlert(const SimpleReplyAlert& reply) {
  HInternalAlertData alert = MakeAlert(reply.item_key, reply.item_id);
  if (alert.creator.id == reply.owner) return;
  alert.subject = reply.subject;
  alert.data = MakeExcerpt(reply.text);
  alert.url = reply.url;
  const size_t count = reply.users.size();
  alert.lines.push_back(HValue(static_cast<int32_t>(count)).GetString());
  for (size_t back = 1; back <= std::size(kLatestUsers); ++back) {
    alert.lines.push_back(back <= count ? HValue(reply.users[count - back]).GetString() : "");
  }
  alert.lines.push_back(reply.label);
  WriteAlertSpoolFile(AlertEvent::kSimpleReplyAdded, AlertSubtype::kNone, alert, {&reply.owner, 1});
}

void PostSimpleReplyDeleteAlert(const HString& item_key, uint32_t item_id, uint32_t owner) {
  WriteAlertSpoolFile(AlertEvent::kSimpleReplyRemoved, AlertSubtype::kNone,
                      MakeAlert(item_key, item_id), {&owner, 1});
}

void ConfirmSimpleReplyNotifications() {
  GetRoot().SetProperty(kNewCount, 0);
  GetRoot().SetProperty(kConfirmTime, GetNow());
}

bool OnSimpleReplyAdded(const HInternalAlertData& alert, HProperties&) {
  HObject* notification = FindEntry(&GetKeyMap(), alert.GetKey());
  if (!notification || !IsUnseen(*notification)) AddToNewCount(1);
  if (notification) {
    GetList().MoveToHead(notification->GetOID());
  } else {
    notification = &AddNotification(alert);
  }
  CopyLatestAlert(alert, *notification);
  notification->SetProperty("FID", alert.GetItemID());
  SetItemFields(ItemKey(alert.db_key), *notification);
  SetReactions(alert, *notification);
  return true;
}

bool OnSimpleReplyRemoved(const HInternalAlertData& alert, HProperties&) {
  if (HObject* notification = FindEntry(&GetKeyMap(), alert.GetKey())) {
    RemoveNotification(*notification);
  }
  return true;
}

void TrimSimpleReplyNotifications() {
  constexpr int32_t kKept = 99;
  HCollection* list = AsCollection(FindPersonal({"PrivateAlert", kRoot, kNotifications}));
  while (list && list->GetCount() > kKept) {
    HObject* oldest = list->GetTail();
    if (!oldest || GetAge(*oldest, "MTime") < kSecondsPerDay) return;
    RemoveNotification(*oldest);
  }
}
