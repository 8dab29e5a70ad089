#include "apps/schedule/people/phone_memos.h"

#include <algorithm>
#include <limits>
#include <string_view>

#include "apps/mailer/settings.h"
#include "apps/notify/alerts/mention_alerts.h"
#include "apps/schedule/calendar/days.h"
#include "foundation/text/text_keys.h"
#include "foundation/values/vector.h"
#include "objectdb/model/container_list.h"
#include "script/script.h"
#include "server/arguments.h"
#include "server/sent_arguments.h"
#include "server/stored.h"
#include "system/login_user.h"
#include "system/modules.h"
#include "system/system_logic.h"

using namespace schedule;

namespace {

constexpr char kMemos[] = "Memos";
constexpr char kUnreadCount[] = "UnreadMemos";
constexpr char kPrivateUsers[] = "PrivateMemoUIDs";
constexpr char kLineEnd[] = "\r\n";

HCollection* FindMemos(uint32_t user_id) {
  HObject* owner = CalendarLogic::FindUserObject(user_id);
  return owner ? AsCollection(owner->GetObject(kMemos)) : nullptr;
}

HValue GetCallTime(const HProperties& form) {
  const HDateTime moment(form.GetValue("MemoDate").GetDate(),
                         HScript::GetValue("MemoTime").GetTime());
  int32_t time_stamp = 0;
  const bool is_given = moment.IsValid() && HTimeStamp::SetDateTime(time_stamp, moment);
  return is_given ? HValue::TimeStamp(time_stamp) : GetNow();
}

void CountUnread(HObject& owner) {
  const int32_t count = owner.GetProperty(kUnreadCount).GetLong();
  const bool can_grow = count >= 0 && count < std::numeric_limits<int32_t>::max();
  owner.SetPropertyLong(kUnreadCount, can_grow ? count + 1 : 0);
}

HString FormatCallTime(const HDateTime& moment) {
  const auto& [day, time] = moment;
  return HString::Formatted("%d/%d（%s） %d:%02d", day.month, day.day,
                            GetWeekDayName(day.GetWeekDay()), time.hour, time.minute);
}

bool CanUseSystemMail() {
  return HSystemLogic::GetMailConfig()->GetProperty("AvailableRedizarForward").GetLong() != 0 &&
         HMailLogic::IsSystemMailConfigured();
}

// The user's first account, where users have accounts; or null.
HObject* FindOwnAccount(HObject& user) {
  if (!HQXModules::IsModuleAvailable("Mail")) return nullptr;
  return HListWalk(&HMailLogic::GetMailAccounts(user)).Next();
}

// Empty for a user who has said no.
HString GetForwardAddress(HObject& user) {
  const mailer::ForwardKeys& keys = mailer::kMemoForward;
  HTarget wish(nullptr);
  wish.SetPropertyLong(keys.enabled, 1);
  if (HObject* settings = CalendarLogic::FindUserObject(user.GetOID())) {
    settings->CopyPropertiesTo(&wish);
  }
  return HMailLogic::ResolveNotifyAddress(wish, user, keys).address;
}

constexpr std::string_view kTitles[] = {
    "様",     "さま",   "さん",   "氏",   "殿",   "御中", "先生", "教授",  "社長",   "会長",
    "部長",   "課長",   "係長",   "次長", "室長", "局長", "所長", "店長",  "院長",   "校長",
    "園長",   "館長",   "班長",   "専務", "常務", "主任", "理事", "顧問",  "理事長", "事務長",
    "工場長", "取締役", "監査役", "代表", "代理", "補佐", "担当", "担当者"};

}  // namespace

HObject* schedule::FindOwnMemo(uint32_t memo_id) {
  HCollection* memos = FindMemos(FindLoginId());
  return memos ? memos->GetByOID(memo_id) : nullptr;
}

namespace CalendarLogic {

uint32_t EntryMemo(uint32_t user_id, const HProperties& form) {
  const uint32_t writer_id = RequireLoginId();
  if (!IsUser(user_id)) return 0;
  HTarget& owner = GetUserObject(user_id);
  HTarget& memo = AddMember(GetOrCreateChild<HContainerList>(owner, kMemos));
  for (const char* key : {"Whom", "Request", "Tel", "Memo"}) {
    memo.SetProperty(key, form.GetValue(key));
  }
  memo.SetPropertyString("Writer", notify::GetActingPerson().name);
  memo.SetPropertyDWord("UID", writer_id);
  memo.SetProperty("CTime", GetCallTime(form));
  CountUnread(owner);
  PostMemoAlert(user_id, form, memo);
  ForwardMemo(user_id, form, memo);
  return memo.GetOID();
}

HString GetCallerTitle(const HString& name) {
  HString caller = name;
  TrimAllSpaces(caller, /*ideographic=*/true);
  const bool has_title = std::ranges::any_of(
      kTitles, [&](std::string_view title) { return caller.View().ends_with(title); });
  return has_title ? "" : " 様";
}

MailTexts FormatMemoTexts(const HProperties& labels, HObject& memo, MemoForm form) {
  const auto label = [&](const char* name) { return labels.GetValue(name).GetString(); };
  const auto text = [&](const char* key) { return memo.GetProperty(key).GetString(); };
  const auto labelled = [&](const char* name, const char* key, const char* line_end) {
    return text(key).IsEmpty() ? HString() : label(name) + " : " + text(key) + line_end;
  };

  const bool has_caller = !text("Whom").IsEmpty();
  const HString caller = has_caller ? text("Whom") + label("TitleWhom") : label("TitleNone");
  const HString message = text("Request") + labelled("TitleTel", "Tel", "") + kLineEnd +
                          labelled("TitleMemo", "Memo", kLineEnd);
  if (form == MemoForm::kShort) return {caller, message};

  HString body = label("TitleTime") + " : " +
                 FormatCallTime(memo.GetProperty("CTime").GetDateTime()) + kLineEnd + kLineEnd;
  if (has_caller) body += caller + kLineEnd;
  body += message;
  if (!text("Writer").IsEmpty()) body += kLineEnd + labelled("TitleWriter", "Writer", kLineEnd);
  return {label("Title") + " : " + caller, body};
}

void PostMemoAlert(uint32_t user_id, const HProperties& labels, HObject& memo) {
  const auto [subject, body] = FormatMemoTexts(labels, memo, MemoForm::kShort);
  HInternalAlertData alert;
  InitPhoneMemoMentionAlert(alert, memo, subject, body);
  PostMentionAlerts(alert, Ids{user_id});
}

bool ForwardMemo(uint32_t user_id, const HProperties& labels, HObject& memo) {
  try {
    HObject* user = FindUser(user_id);
    if (!user || user->GetProperty("Suspend").GetLong() != 0) return false;
    const HString address = GetForwardAddress(*user);
    const bool by_system = CanUseSystemMail();
    HObject* account = by_system ? nullptr : FindOwnAccount(*user);
    if (address.IsEmpty() || (!by_system && !account)) return false;

    const auto [subject, body] = FormatMemoTexts(labels, memo, MemoForm::kFull);
    const HString sender =
        by_system ? mailer::GetSystemSender() : account->GetProperty(mailer::kAddress).GetString();
    return SendMemoMail(*user, by_system ? MemoSender::kSystem : MemoSender::kAddressee,
                        {.from = sender, .to = address, .subject = subject, .body = body});
  } catch (const HException&) {
    return false;
  }
}

bool SendMemoMail(HObject& user, MemoSender sender, mailer::SystemMail mail) {
  const std::optional<mailer::SmtpServer> server = sender == MemoSender::kSystem
                                                       ? HMailLogic::PrepareSystemSmtpServer()
                                                       : HMailLogic::PrepareAccountSmtpServer(user);
  if (HObject* writer = FindUser(FindLoginId())) {
    mail.reply_to = writer->GetProperty("Mail").GetString();
  }
  return server && HMailLogic::SendSystemMail(*server, mail);
}

uint32_t SetMemoForwarding(const Forwarding& wish) {
  return StoreForwarding(mailer::kMemoForward, wish).GetOID();
}

bool CanForwardMemo(uint32_t user_id) {
  try {
    HObject* user = FindUser(user_id);
    if (!user || GetForwardAddress(*user).IsEmpty()) return false;
    if (CanUseSystemMail()) return true;
    HObject* account = FindOwnAccount(*user);
    return account && !HasFlag(*account, mailer::kSuspend);
  } catch (const HException&) {
    return false;
  }
}

HString GetMemoReadState(uint32_t user_id) {
  const uint32_t reader_id = FindLoginId();
  const bool sees_all = user_id == reader_id || !IsPrivateMemoUser(user_id);
  HString state = "None";
  for (HListWalk memos(FindMemos(user_id)); HObject* memo = memos.Next();) {
    if (!sees_all && memo->GetProperty("UID").GetDWord() != reader_id) continue;
    if (memo->GetProperty(kMemoIsRead).GetLong() == 0) return "Unread";
    state = "Read";
  }
  return state;
}

bool IsPrivateMemoUser(uint32_t user_id) {
  const HVector* ids = AsVector(GetCalendarRoot().GetObject(kPrivateUsers));
  return ids && ids->Contains(user_id);
}

void SetPrivateMemoUsers() {
  SetIds(GetOrCreateValues(GetCalendarRoot(), kPrivateUsers), GetSentIds("UID"));
}

}  // namespace CalendarLogic
