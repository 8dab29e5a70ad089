#include "apps/mail/receiving/pending_mails.h"

#include "apps/mail/errors.h"
#include "apps/mail/layout.h"
#include "apps/mail/mailbox/filters.h"
#include "apps/mail/mime/received_mail.h"
#include "apps/notify/stamps.h"
#include "foundation/error_codes.h"
#include "foundation/files/directory.h"
#include "server/system.h"

using namespace mail;

namespace {

HString GetPendingDirectory() {
  const HString directory = GetWorkPath("mail");
  if (!CreateDirectoryPath(directory)) throw HQXException(kErrorCannotCreateFolder);
  return directory;
}

HStringList ListPendingFiles() {
  HStringList paths;
  if (!ListDirectory(GetPendingDirectory(), paths, kVisitFiles)) {
    throw HServerException(kErrorInternal);
  }
  return paths;
}

uint32_t GetAccountIdOf(const HString& path) {
  HString name;
  GetFileName(path, name);
  return name.FindChar('-') < 0 ? 0 : HValue(name.SpanExcluding("-")).GetDWord();
}

}  // namespace

HString mail::GetPendingPath(uint32_t account_id, int32_t position) {
  return HString::Formatted("%s/%lu-%lu", GetPendingDirectory(), account_id, position);
}

namespace HMailLogic {

void StoreReceivedMail(HMailReceiveContext& context, HMailReceiveTotals& totals,
                       const HString& path) {
  if (GetFileSizeUtf8(path) <= 0) {
    GetCurrentSystem().GetFileTransaction().AddRemove(path);
    return;
  }
  std::vector<HString> spam_fields;
  for (const filters::Condition& each : context.system_spam_filter.conditions) {
    spam_fields.push_back(each.field);
  }
  const auto [kind, mail] =
      ImportReceivedMail(path, spam_fields, context.notification_reader.get());
  if (kind == ImportResult::kNotification) ++totals.notifications;
  if (!mail) return;
  mail->SetPropertyDWord(kAccountId, GetAccountIdOf(path));
  mail->SetProperty(kRTime, notify::GetNow());
  if (CheckSpam(*mail, context.system_spam_filter)) return;
  FileIncomingMail(*mail);
  totals.filed.push_back(mail->GetOID());
}

bool StorePendingMails(HMailReceiveContext& context, HMailReceiveTotals& totals) {
  for (const HString& path : ListPendingFiles()) {
    if (totals.fetched < kMostMailsInRun) {
      StoreReceivedMail(context, totals, path);
      ++totals.fetched;
    } else {
      ++totals.waiting;
    }
  }
  return totals.waiting == 0;
}

int32_t CountPendingMails() { return ListPendingFiles().GetCount(); }

}  // namespace HMailLogic
