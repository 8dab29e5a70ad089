#include "apps/workflow/works/notices.h"

#include "apps/mailer/system_mail.h"
#include "apps/notify/alerts/mention_alerts.h"
#include "apps/notify/history/histories.h"
#include "apps/schedule/calendar/days.h"
#include "apps/users/membership.h"
#include "apps/workflow/store.h"
#include "apps/workflow/works/boxes.h"
#include "apps/workflow/works/route.h"
#include "apps/workflow/works/work.h"
#include "foundation/error_codes.h"
#include "foundation/values/by_enum.h"
#include "objectdb/model/property_text.h"
#include "server/arguments.h"
#include "server/server.h"
#include "server/stored.h"
#include "system/login_user.h"
#include "system/system_logic.h"

using namespace workflow;

namespace {

constexpr int32_t kLongestAddress = 100;

HString FormatSendingTime(HObject& work) {
  const auto [date, time] = work.GetProperty("TimeStamp").GetDateTime();
  return HString::Formatted("%04ld/%02ld/%02ld(%s) %02ld:%02ld", date.year, date.month, date.day,
                            schedule::GetWeekDayName(date.GetWeekDay()), time.hour, time.minute);
}

bool QueueReminder(HObject& work, uint32_t user_id) {
  HObject* user = users::FindUser(user_id);
  if (!user || HasFlag(*user, "Suspend")) return false;
  HObject& config = *HSystemLogic::GetMailConfig();
  if (HasValue(config, "AvailableWorkFlowMail") && !HasFlag(config, "AvailableWorkFlowMail")) {
    return false;
  }
  HObject& settings = WorkFlowGetUserSettings(user_id);
  if (!HasFlag(settings, mailer::kNotifyForward.enabled) || !HMailLogic::IsSystemMailConfigured()) {
    return false;
  }
  const auto [address, is_phone] =
      HMailLogic::ResolveNotifyAddress(settings, *user, mailer::kNotifyForward);
  const auto [subject, body] = WorkFlowComposeReminderMail(
      work, user_id, is_phone ? WorkFlowReader::kOnPhone : WorkFlowReader::kAtDesk);
  if (subject.IsEmpty()) return false;
  if (const auto server = HMailLogic::PrepareSystemSmtpServer()) {
    HMailLogic::SendSystemMail(
        *server,
        {.from = mailer::GetSystemSender(), .to = address, .subject = subject, .body = body});
  }
  return true;
}

}  // namespace

void InitWorkflowMentionAlert(HInternalAlertData& alert, HObject& work, uint32_t user_id) {
  const HObject* step = WorkFlowFindPendingStep(WorkFlowGetTitles(work), user_id);
  InitMentionAlert(alert, HString::Formatted("w-%lu-%lu", work.GetOID(), step ? step->GetOID() : 0),
                   0);
  alert.subject = GetText(work, "Name");
  alert.data = GetText(work, "Subject");
  alert.SetCreator(work, "UID", "User", "TimeStamp");
  alert.lines.push_back(
      HString::Formatted("%ld", static_cast<int32_t>(WorkFlowGetCurrentType(work, user_id))));
}

void WorkFlowPostAlert(HObject& work, uint32_t user_id) {
  HInternalAlertData alert;
  InitWorkflowMentionAlert(alert, work, user_id);
  PostMentionAlerts(alert, {&user_id, 1});
}

bool WorkFlowForwardMail(HObject& work, uint32_t user_id) {
  try {
    return QueueReminder(work, user_id);
  } catch (const HException&) {
    return false;
  }
}

WorkFlowMail WorkFlowComposeReminderMail(HObject& work, uint32_t user_id, WorkFlowReader reader) {
  static constexpr ByEnum<Handling, const char*> kLabels({
      {Handling::kApprove, "承認"},
      {Handling::kDecide, "決裁"},
      {Handling::kConfirm, "確認"},
      {Handling::kCorrect, "差戻"},
  });
  const char* const* label = kLabels.Find(WorkFlowGetCurrentType(work, user_id));
  if (!label) return {};
  const HString subject = GetText(work, "Subject");
  const HString links =
      WorkFlowGetAccessUrlText(work.GetOID(), reader == WorkFlowReader::kOnPhone ? user_id : 0);
  return {HString::Formatted("[未処理：%s] %s", *label, subject),
          HString::Formatted("次の申請が未処理です。\r\n確認してください。\r\n\r\n"
                             "標題：%s\r\n申請者：%s\r\n申請日：%s\r\n\r\n%s\r\n",
                             subject, GetText(work, "User"), FormatSendingTime(work), links)};
}

HString WorkFlowGetAccessUrlText(uint32_t work_id, uint32_t phone_user_id) {
  const HString& program = GetCurrentServer().GetProgramName();
  if (phone_user_id) {
    return HMailLogic::BuildAccessUrl(
        HString::Formatted("%s?p=wfHN&wid=%lu&md=hn", program, work_id), mailer::Access::kInside,
        phone_user_id);
  }
  const HString page = HString::Formatted("%s?page=WorkFlowHandle&wid=%lu&cp=ww", program, work_id);
  const HString inside = HMailLogic::BuildAccessUrl(page, mailer::Access::kInside);
  const HString outside = HMailLogic::BuildAccessUrl(page, mailer::Access::kOutside);
  if (inside.IsEmpty() || outside.IsEmpty()) return inside + outside;
  return HString::Formatted("アクセスURL\r\n%s\r\nアクセスURL（外部）\r\n%s\r\n", inside, outside);
}

uint32_t WorkFlowSetForwardSettings(bool forward, const HValue& type, const HString& address) {
  if (address.GetLength() > kLongestAddress) throw HServerException(kErrorBadValue);
  HObject& settings = WorkFlowGetUserSettings(RequireLoginUserId());
  settings.SetPropertyLong(mailer::kNotifyForward.enabled, forward);
  settings.SetProperty(mailer::kNotifyForward.type, type.GetString());
  settings.SetProperty(mailer::kNotifyForward.address, address);
  return settings.GetOID();
}

bool IsWorkflowNotificationValid(HObject& notification) {
  return WorkFlowIsInHandleBox(notification.GetProperty("WID").GetDWord());
}

// A notification is only read by an action, which has noted its result there.
HNoticeHistory* AddWorkflowNotificationHistory(HObject& notification) {
  const uint32_t work_id = notification.GetProperty("WID").GetDWord();
  HistoryRecord record =
      notify::DescribeNotification(notification, HistoryDataType::kWorkFlow, work_id);
  record.event_time = notify::GetNow();
  record.modifier = notify::GetActingPerson();
  HNoticeHistory& entry = GetMentionHistoryList().AddHistory(record);
  entry.SetProperty("WID", work_id);

  const HString result = GetText(notification, kResult);
  entry.SetProperty(kResult, result.IsEmpty() ? HString(kApproves) : result);
  if (HasText(entry, kResult, kApproves)) {
    entry.SetProperty(kDecision, WorkFlowGetWork(work_id).GetProperty(kDecision));
  }
  return &entry;
}

HNoticeHistory* AddWorkFlowHistory(HNoticeHistoryList& list, const notify::OpenedItem& item) {
  HObject* work = WorkFlowGetCollection().GetByOID(item.id);
  if (!work) return nullptr;
  return &list.AddHistory({.type = HistoryDataType::kWorkFlow,
                           .oid = item.id,
                           .subject = GetText(*work, "Name"),
                           .data = GetText(*work, "Subject"),
                           .event_time = item.time,
                           .creation_time = work->GetProperty("TimeStamp"),
                           .creator = notify::GetPerson(*work, "UID", "User"),
                           .modifier = notify::GetActingPerson(),
                           .operation = HistoryOperation::kChanged});
}
