#include "apps/mail/mailbox/deletion_log.h"

#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "foundation/logs/operation_log.h"
#include "foundation/request_context.h"
#include "server/resources.h"

using namespace mail;

namespace {

// The moment that the log tells of each type of element.
struct LoggedDate {
  const char* label;
  const char* key;
};
constexpr Named<LoggedDate> kLoggedDates[] = {
    {kReceivedMail.name, {"RecvDate", kRTime}},
    {kSentMail.name, {"SentDate", kTimeStamp}},
    {kNote.name, {"CreateDate", kCTime}},
};

HString Label(const char* key) { return key ? GetResourceText("Logger.Mail.Delete.%s", key) : ""; }

HString FormatMoment(const HValue& value) {
  const HDateTime moment = value.GetDateTime();
  if (!moment.IsValid()) return HString();
  const auto& [date, time] = moment;
  return HString::Formatted("%04d-%02d-%02d %02d:%02d:%02d", date.year, date.month, date.day,
                            time.hour, time.minute, time.second);
}

}  // namespace

void mail::LogDeletion(const char* operation, const HString& details) {
  if (!GetRequestContext().IsOperationLogEnabled()) return;
  HOperationLogger::GetInstance().WriteWithSubNames(kOperationNotify, "Mail", "", "Delete",
                                                    operation, details);
}

namespace HMailLogic {

HString DescribeFolderForLog(HMyFolder& folder, Reach reach) {
  const bool is_special = IsSpecialFolder(folder);
  HString details =
      HString::Formatted("(%s)%ld(%s)%s", Label("FID"), folder.GetOID(), Label("FolderName"),
                         is_special ? Label(GetSpecialLabel(folder)) : folder.GetName());
  if (is_special) return details;
  const bool is_recursive = reach == Reach::kWithSubfolders && !folder.GetChildIds().empty();
  details.AppendFormat("(%s)%d", Label("Recursive"), int{is_recursive});
  return details;
}

void AppendRemainToLog(HString& details, bool remains) {
  details.AppendFormat("(%s)%d", Label("Remain"), int{remains});
}

HString DescribeElementForLog(HObject& element) {
  const LoggedDate* date = FindNamed(kLoggedDates, GetText(element, kElementType));
  return HString::Formatted("(%s)%ld(%s)%s(%s)%s", Label("EID"), element.GetOID(), Label("Subject"),
                            GetText(element, kSubject), Label(date ? date->label : nullptr),
                            date ? FormatMoment(element.GetProperty(date->key)) : HString());
}

HString DescribeDeleteDateForLog(const HDate& date) {
  return HString::Formatted("(%s)%d/%d/%d", Label("DelDate"), date.year, date.month, date.day);
}

}  // namespace HMailLogic
