#include "apps/mail/receiving/oversize_mails.h"

#include <algorithm>

#include "apps/mail/errors.h"
#include "apps/mail/layout.h"
#include "apps/mail/mime/received_mail.h"
#include "apps/mailer/errors.h"
#include "mailnet/pop3_client.h"
#include "objectdb/stores/database.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace mail;

namespace {

constexpr char kUid[] = "UID";

HCollection& GetEntries() { return GetOrCreateList(HMailLogic::GetPersonalMail(), "ErrMails"); }

HString GetKeyOf(HObject& entry) {
  return MakeOversizeKey(entry.GetProperty(kAccountId).GetDWord(), GetText(entry, kUid));
}

std::vector<HMailErrorInfo> ReadEntries(std::span<const uint32_t> ids) {
  std::vector<HMailErrorInfo> chosen;
  for (const uint32_t id : ids) {
    HObject* entry = GetEntries().GetByOID(id);
    if (!entry) continue;
    chosen.push_back({id, entry->GetProperty(kAccountId).GetDWord(), GetText(*entry, kUid),
                      entry->GetProperty(kSize).GetDWord()});
  }
  return chosen;
}

}  // namespace

HString mail::MakeOversizeKey(uint32_t account_id, const HString& uid) {
  return HString::Formatted("%lu-%s", account_id, uid);
}

std::set<HString> mail::ListOversizeKeys() {
  std::set<HString> keys;
  for (HListWalk entries(&GetEntries()); HObject* entry = entries.Next();) {
    keys.insert(GetKeyOf(*entry));
  }
  return keys;
}

void mail::AddOversizeEntry(uint32_t account_id, const HMailErrorData& message) {
  HMail* entry = HMailLogic::GetPersonalMail().GetDatabase()->NewObject<HMail>();
  GetEntries().Add(entry);
  entry->SetPropertyString(kUid, message.uid);
  entry->SetPropertyDWord(kSize, message.size);
  entry->SetPropertyDWord(kAccountId, account_id);
  if (message.date > 0) entry->SetPropertyTimeStamp(kTimeStamp, message.date);
  entry->SetProperty(kFrom, message.from);
  entry->SetProperty(kSubject, message.subject);
}

void mail::KeepOversizeEntries(const std::set<HString>& keys) {
  HCollection& entries = GetEntries();
  for (HListWalk walk(&entries); HObject* entry = walk.Next();) {
    if (!keys.contains(GetKeyOf(*entry))) entries.Remove(entry);
  }
}

namespace HMailLogic {

void ReadErrorMailHeaders(CPOP3Client& client, int32_t position, HMailErrorData& message) {
  CMIMEEntity header;
  if (!client.Top(position, header)) return;
  message.date = ReadDate(header).value_or(0);
  message.from = ReadHeaderText(header, "From");
  message.subject = ReadHeaderText(header, "Subject");
}

void DeleteErrorMails(std::span<const uint32_t> entry_ids) {
  RequireLoginId();
  RequireWrittenPersonal();
  const HFile lock = LockReceive(0);
  const std::vector<HQXAccountItem> accounts = LoadReceiveAccounts(mailer::Strictness::kStrict);
  std::vector<HMailErrorInfo> chosen = ReadEntries(entry_ids);
  CommitPersonalStore();

  int32_t total = 0;
  for (const HQXAccountItem& account : accounts) total += DeleteServerMails(account, chosen);

  std::erase_if(chosen, [](const HMailErrorInfo& each) { return !each.deleted; });
  if (total == 0) GetEntries().RemoveAll();
  for (const HMailErrorInfo& each : chosen) GetEntries().RemoveByOID(each.entry_id);
  if (total == 0 || !chosen.empty()) {
    GetPersonalMail().SetPropertyLong(kNewMails, total - static_cast<int32_t>(chosen.size()));
  }
}

int32_t DeleteServerMails(const HQXAccountItem& account, std::span<HMailErrorInfo> chosen) {
  if (chosen.empty()) return 0;
  CPOP3Client client;
  const int32_t count = OpenMailbox(client, account, mailer::kErrorServerDeleteFailed);
  if (count == 0) return 0;
  const std::vector<HString>* uids = client.GetUidList();
  const std::vector<uint32_t>* sizes = client.List();
  if (!uids || !sizes) throw HQXException(kErrorNoListing);
  for (HMailErrorInfo& each : chosen) {
    if (each.account_id != 0 && each.account_id != account.id) continue;
    for (int32_t position = 0; position < count; ++position) {
      if ((*sizes)[position] != each.size || ToStoredUid((*uids)[position]) != each.uid) continue;
      each.deleted = client.Delete({&position, 1});
    }
  }
  return count;
}

}  // namespace HMailLogic
