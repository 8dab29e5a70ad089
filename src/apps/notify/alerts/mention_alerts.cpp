/*
 * Fills alert records for mentions and passes them to the spool. A builder sets key, item id and
 * acting user; posting then takes the acting user off the recipients unless the key's kind
 * notifies him. A withdrawal uses the same key and item id under the opposite event, so that the
 * two meet. The history of mentioned users is kept apart from this.
 */
#include "apps/notify/alerts/mention_alerts.h"

#include <ranges>

#include "apps/notify/notifications/kinds.h"
#include "apps/notify/notifications/registry.h"
#include "foundation/values/vector.h"
#include "objectdb/model/value_list.h"
#include "server/named_objects.h"
#include "system/general_system.h"
#include "system/login_user.h"

void InitMentionAlert(HInternalAlertData& alert, const HString& item_key, uint32_t item_id) {
  alert.app_name = "Mention";
  alert.db_key = item_key;
  alert.SetItemID(item_id);
  alert.StampWithActingUser();
}

// Event 12 with kFollowed and a follow whose "No" is 3 gives the key "s-12-f-3"; without a follow
// it is "s-12-f".
void InitScheduleMentionAlert(HInternalAlertData& alert, ScheduleChange change, uint32_t event_id,
                              uint32_t item_id, HObject* follow) {
  HString key = HString::Formatted("s-%lu-", event_id) + static_cast<char>(change);
  if (follow) key.AppendFormat("-%lu", follow->GetProperty("No").GetDWord());
  InitMentionAlert(alert, key, item_id);
}

void InitPhoneMemoMentionAlert(HInternalAlertData& alert, HObject& memo, const HString& title,
                               const HString& text) {
  InitMentionAlert(alert, HString::Formatted("t-%lu-a", memo.GetOID()), 0);
  alert.subject = title;
  alert.data = notify::MakeExcerpt(text);
}

void PostMentionAlerts(const HInternalAlertData& alert, std::span<const uint32_t> users) {
  std::vector<uint32_t> recipients(users.begin(), users.end());
  // The key's first letter finds the kind. For a letter without a kind the sender is left out too.
  const notify::Kind* kind = notify::FindKind(alert.db_key.GetString().GetFirstChar());
  if (!kind || !kind->notifies_sender) std::erase(recipients, FindLoginId());
  WriteAlertSpoolFile(AlertEvent::kMentionAdded, AlertSubtype::kNone, alert, recipients);
}

void PostMentionDeleteAlerts(const HString& item_key, uint32_t item_id,
                             std::span<const uint32_t> users) {
  HInternalAlertData alert;
  // Without a time the withdrawal of a job that acts for nobody would be thrown away.
  alert.creation_time = GetCurrentSystem().GetRequestTime();
  InitMentionAlert(alert, item_key, item_id);
  WriteAlertSpoolFile(AlertEvent::kMentionRemoved, AlertSubtype::kNone, alert, users);
}

void AddMentionInputHistory(std::span<const uint32_t> users) {
  constexpr int32_t kLimit = 50;
  HCollection& existing = *AsCollection(GetUsersObject());
  HVector& history = *AsVector(GetOrCreateObject(&GetMentionObject(), "InputHistory",
                                                 HInterfaceKind::kVector, HValues::kClassName));
  // Each user goes in at the front, so the walk runs backwards: 7, 9 then stand as 7, 9 and not as
  // 9, 7.
  for (const uint32_t user : users | std::views::reverse) {
    if (!existing.ContainsOID(user)) continue;
    // Taken out first, he stands in the list once, and a full list loses its last entry only to a
    // user it did not have.
    history.Remove(user);
    if (history.GetCount() >= kLimit) history.RemoveAt(history.GetCount() - 1);
    history.InsertAt(0, user);
  }
}

void notify::AddCommentLines(HInternalAlertData& alert) {
  constexpr char kCommentCondition[] = "10";
  alert.lines.push_back(GetNow().GetString());
  alert.lines.push_back(kCommentCondition);
}
