#include "apps/mail/mailbox/mbox_files.h"

#include "apps/mail/errors.h"
#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mail/mailbox/mbox.h"
#include "apps/mail/mime/received_mail.h"
#include "apps/mail/receiving/receive_context.h"
#include "apps/notify/stamps.h"
#include "foundation/page_restart.h"
#include "objectdb/trees/map_walk.h"
#include "server/named_objects.h"
#include "server/system.h"
#include "system/login_user.h"

using namespace mail;

namespace {

std::string WithMailLineEnds(std::string_view text) {
  std::string result;
  result.reserve(text.size());
  for (const char byte : text) {
    if (byte == '\n' && !result.ends_with('\r')) result += '\r';
    result += byte;
  }
  return result;
}

}  // namespace

HString mail::GetMboxImportPath() {
  return HString::Formatted("%s/Mail/%lu.mbox", GetFileDirectory(), RequireLoginId());
}

namespace HMailLogic {

void ImportMbox(uint32_t account_id, HMyFolder& folder) {
  const HFile lock = LockReceive(0);
  const HString path = GetMboxImportPath();
  HMbox mailbox(path);
  mailbox.GetIterator();
  ForbidRestart();
  RemoveFile(path);  // it stays readable while it is open
  if (!mailbox.HasNext()) throw HMailException(kErrorEmptyMailbox);
  do {
    CheckElementLimit();
    ImportMboxMessage(account_id, folder, mailbox.Next()->GetText());
  } while (mailbox.HasNext());
}

uint32_t ImportMboxMessage(uint32_t account_id, HMyFolder& folder, std::string_view text) {
  CMIMEEntity message;
  message.Load(WithMailLineEnds(text));
  const int32_t time_stamp = ReadDate(message).value_or(notify::GetNow().GetLong());
  HMail& mail = RequireClass<HMail>(&NewElement(kReceivedMail, time_stamp));
  WriteNewBytes(mail.GetOID(), message.GetText());
  StoreHeaderValues(mail, message, time_stamp);
  mail.SetPropertyDWord(kAccountId, account_id);
  mail.SetProperty(kRTime, notify::GetNow());
  mail.SetPropertyDWord(kSize, static_cast<uint32_t>(message.GetText().size()));
  mail.SetPropertyLong(kRead, 1);
  FileNewElement(mail, folder);
  CheckUserLimit(GetMailUserLimit(RequireLoginId()));
  return mail.GetOID();
}

void ExportMbox(HMyFolder& folder) {
  struct Message {
    HString path;
    HString sender;
    int32_t time_stamp;
  };
  std::vector<Message> messages;
  for (HMapWalk elements(FindListing(folder, kByCreation), HWalkOrder::kOldestFirst);
       HObject* element = elements.Next();) {
    if (!IsMailElement(*element)) continue;
    messages.push_back({GetStoredPath(element->GetOID()), GetText(*element, kFrom),
                        element->GetProperty(kTimeStamp).GetLong()});
    AsPersist(element)->Unload();
  }
  CommitPersonalStore();
  for (const auto& [path, sender, time_stamp] : messages)
    WriteMboxMessage(path, sender, time_stamp);
}

}  // namespace HMailLogic
