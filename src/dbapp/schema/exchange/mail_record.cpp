#include "dbapp/schema/exchange/mail_record.h"

#include <algorithm>
#include <limits>
#include <ranges>

#include "apps/mailer/blacklist.h"
#include "apps/mailer/errors.h"
#include "apps/mailer/servers.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/by_enum.h"
#include "mailnet/pop3_client.h"
#include "server/arguments.h"
#include "system/secrets.h"

using namespace dbapp;

namespace {

using Type = HDBFieldType;
using MailPart = HDBMailRecordConf::MailPart;

constexpr char kMailRecord[] = "MailRecord";
constexpr char kPop3Password[] = "_POP3Password";
constexpr char kSmtpPassword[] = "_SMTPPassword";
constexpr int32_t kStandardPort = 110;
constexpr int32_t kStandardSizeLimit = 3072;

struct MailField {
  const char* key = nullptr;
  FieldTypes types = {};
  int32_t error = 0;
};

constexpr ByEnum<MailPart, MailField, MailPart::kEnd> kMailFields({
    {MailPart::kFrom, {"FromFieldID", {Type::kString}, kErrorMailSenderField}},
    {MailPart::kSubject, {"SubjectFieldID", {Type::kString}, kErrorMailSubjectField}},
    {MailPart::kDate, {"DateFieldID", {Type::kString, Type::kDateTime}, kErrorMailDateField}},
    {MailPart::kContent, {"ContentFieldID", {Type::kText}, kErrorMailBodyField}},
    {MailPart::kFiles, {"FileFieldID", {Type::kFile}, kErrorMailFilesField}},
    {MailPart::kSource, {"MailSourceFieldID", {Type::kFile}, kErrorMailSourceField}},
});

constexpr Named<bool (HDBMailRecordConf::*)()> kTests[] = {
    {"NoField", &HDBMailRecordConf::HasNoField},
    {"IsValidAdmittedUser", &HDBMailRecordConf::IsCurrent},
};

void CheckFieldType(HTarget& root, uint32_t field, FieldTypes types, int32_t error) {
  if (!types.Has(GetField(root, field).GetTypeCode())) throw HQXException(error);
}

[[noreturn]] void ThrowLoginError(MailError error) {
  switch (error) {
    case kMailNetworkFailure:
      throw HMailException(mailer::kErrorPop3Check);
    case kMailUnknownHost:
      throw HMailException(mailer::kErrorCheckUnknownHost);
    case kPop3UserRefused:
    case kPop3PasswordRefused:
      throw HMailException(mailer::kErrorPop3LoginRefused);
    default:
      throw HQXException(kErrorMailboxUnusable);
  }
}

// Where the id stands in the sorted list, or would.
int32_t FindPlace(const HValues& ids, const HString& id) {
  const auto places = std::views::iota(0, ids.GetCount());
  const auto is_before = [&](int32_t place) { return ids.GetAt(place).GetString() < id; };
  return static_cast<int32_t>(std::ranges::partition_point(places, is_before) - places.begin());
}

}  // namespace

HValue HDBMailRecordConf::GetProperty(const char* name) {
  if (const auto* test = FindNamed(kTests, name)) return TrueOrEmpty((this->**test)());
  return HTarget::GetProperty(name);
}

void HDBMailRecordConf::Reset() {
  for (const char* key : {kIsValid, kApop, kOnlyAdmitted, kLeavesMails, kDeletesOthers}) {
    RemoveProperty(key);
  }
  for (const char* key : {kServer, kPort, kAccount, kPop3Password}) SetPropertyText(key, "");
  for (const auto& [part, field] : kMailFields) RemoveProperty(field.key);
  SetLimittedMailSize(kStandardSizeLimit);
  ClearFieldHeaders();
  ClearAdmitted();
  ClearNotDeletedMailUIDs();
}

void HDBMailRecordConf::CopyFrom(HDBMailRecordConf& other) {
  SetPOP3Port(other.GetPOP3Port());
  SetPOP3EncryptionType(other.GetPOP3EncryptionType());
  CopyCommonSettings(other, GoneFields::kRefuse);
}

void HDBMailRecordConf::CopyCommonSettings(HDBMailRecordConf& other, GoneFields gone) {
  if (&other == this) return;
  CopyProperties(*this, other,
                 {kIsValid, kServer, kAccount, kApop, kOnlyAdmitted, kSizeLimit, kLeavesMails,
                  kDeletesOthers});
  SetPOP3Password(other.GetPOP3Password());

  const auto is_taken = [&](uint32_t field) {
    return gone == GoneFields::kRefuse || FindLibraryField(GetOwnLibraryRoot(), field);
  };
  for (const auto& [part, field] : kMailFields) {
    const uint32_t id = other.GetFieldFor(part);
    SetFieldFor(part, is_taken(id) ? id : 0);
  }
  ClearFieldHeaders();
  for (HDBMailRecordFieldConf* header : other.GetFieldHeaders().ListParts()) {
    if (is_taken(header->GetFieldID())) AddFieldHeader(header->GetFieldID(), header->GetHeader());
  }

  ClearAdmitted();
  for (HObject* entry : ListMembers<HObject>(&other.GetAdmitted())) {
    if (const uint32_t user = entry->GetProperty("UID").GetDWord(); user == 0) {
      AddAdmittedAddress(entry->GetProperty("Address").GetString());
    } else if (other.IsCurrent()) {
      AddAdmittedUser(user);
    }
  }
}

HString HDBMailRecordConf::GetPOP3Password() { return OpenSecret(ReadText(kPop3Password)); }

void HDBMailRecordConf::SetPOP3Password(const HString& password) {
  SetPropertyString(kPop3Password, SealSecret(password));
}

HString HDBMailRecordConf::GetSMTPPassword() { return OpenSecret(ReadText(kSmtpPassword)); }

void HDBMailRecordConf::SetSMTPPassword(const HString& password) {
  SetPropertyString(kSmtpPassword, SealSecret(password));
}

void HDBMailRecordConf::TestPOP3Login() {
  const int32_t port = ReadNumber(kPort) != 0 ? ReadNumber(kPort) : kStandardPort;
  if (port < 0 || port > std::numeric_limits<uint16_t>::max()) ThrowLoginError(kMailBadSetting);
  const mailer::Pop3Mailbox mailbox{
      .host = GetPOP3Server(),
      .port = static_cast<uint16_t>(port),
      .encryption = static_cast<MailEncryption>(GetPOP3EncryptionType()),
      .apop = GetAPOP(),
      .user = GetPOP3Account(),
      .password = GetPOP3Password()};
  HMailLogic::AssertMailServerAllowed(mailbox.host, mailbox.port);
  CPOP3Client client;
  mailer::SetUpClient(client, mailbox);
  if (!client.CheckLogin(mailbox.apop)) ThrowLoginError(client.GetLastError());
}

uint32_t HDBMailRecordConf::GetFieldFor(MailPart part) { return ReadId(kMailFields[part].key); }

void HDBMailRecordConf::SetFieldFor(MailPart part, uint32_t id) {
  const MailField& field = kMailFields[part];
  if (id == 0) return RemoveProperty(field.key);
  CheckFieldType(GetOwnLibraryRoot(), id, field.types, field.error);
  SetPropertyDWord(field.key, id);
}

HDBMailRecordFieldConfList& HDBMailRecordConf::GetFieldHeaders() {
  return GetOrCreateChild<HDBMailRecordFieldConfList>(*this, "FieldHeaders");
}

HString HDBMailRecordConf::GetFieldHeader(uint32_t field) {
  for (HDBMailRecordFieldConf* header : GetFieldHeaders().ListParts()) {
    if (header->GetFieldID() == field) return header->GetHeader();
  }
  return {};
}

void HDBMailRecordConf::AddFieldHeader(uint32_t field, const HString& header) {
  if (field != 0 && !header.IsEmpty()) AppendFieldHeader(field, header);
}

void HDBMailRecordConf::AppendFieldHeader(uint32_t field, const HString& header) {
  if (field != 0) {
    CheckFieldType(GetOwnLibraryRoot(), field, {Type::kString, Type::kText}, kErrorMailHeaderField);
  }
  HDBMailRecordFieldConf& entry = GetFieldHeaders().AddNew();
  entry.SetPropertyDWord(entry.kField, field);
  entry.SetPropertyString(entry.kHeader, header);
}

bool HDBMailRecordConf::HasNoField() {
  std::vector<uint32_t> ids;
  for (const auto& [part, field] : kMailFields) ids.push_back(ReadId(field.key));
  for (auto* header : GetFieldHeaders().ListParts()) ids.push_back(header->GetFieldID());
  return std::ranges::none_of(
      ids, [&](uint32_t id) { return FindLibraryField(GetOwnLibraryRoot(), id); });
}

// Asked anew each time: the first change makes the list current, and the next must not drop the
// user whom that has admitted.
bool HDBMailRecordConf::IsCurrent() { return IsNewerThanConnectTime(this); }

HDBMailRecordAdmittedList& HDBMailRecordConf::GetAdmitted() {
  return GetOrCreateChild<HDBMailRecordAdmittedList>(*this, "Admitted");
}

HDBMailRecordAdmittedList& HDBMailRecordConf::GetCurrentAdmitted() {
  if (!IsCurrent()) GetAdmitted().RemoveUsers();
  return GetAdmitted();
}

bool HDBMailRecordConf::IsAdmitted(const HString& sender) {
  return GetAdmitted().AdmitsAnyAddress(sender,
                                        IsCurrent() ? AsCollection(GetUsersObject()) : nullptr);
}

void HDBMailRecordConf::AddAdmittedAddress(const HString& address) {
  HDBMailRecordAdmittedList& admitted = GetCurrentAdmitted();
  if (TrimmedView(address).empty()) return;
  admitted.AddAddress(address);
  SetDBTimeStamp(*this);
}

void HDBMailRecordConf::AddAdmittedUser(uint32_t id) {
  HDBMailRecordAdmittedList& admitted = GetCurrentAdmitted();
  HTarget* user = FindUser(id);
  if (!user || TrimmedView(user->GetProperty("Mail").GetString()).empty()) return;
  admitted.AddUser(id, AsCollection(GetUsersObject()));
  SetDBTimeStamp(*this);
}

void HDBMailRecordConf::RemoveAdmitted(uint32_t entry) {
  GetCurrentAdmitted().RemoveByOID(entry);
  SetDBTimeStamp(*this);
}

void HDBMailRecordConf::ClearAdmitted() {
  GetAdmitted().RemoveAll();
  SetDBTimeStamp(*this);
}

std::vector<HString> HDBMailRecordConf::GetNotDeletedMailUIDList() {
  std::vector<HString> ids;
  for (const HValue& id : ListValues(&GetNotDeletedMailUIDs())) ids.push_back(id.GetString());
  return ids;
}

void HDBMailRecordConf::AddNotDeletedMailUID(const HString& id) {
  HValues& ids = GetNotDeletedMailUIDs();
  const int32_t place = FindPlace(ids, id);
  if (place == ids.GetCount()) {
    ids.Add(id);
  } else if (ids.GetAt(place).GetString() != id) {
    ids.InsertAt(place, id);
  }
}

void HDBMailRecordConf::RemoveNotDeletedMailUID(const HString& id) {
  HValues& ids = GetNotDeletedMailUIDs();
  const int32_t place = FindPlace(ids, id);
  if (place < ids.GetCount() && ids.GetAt(place).GetString() == id) ids.RemoveAt(place);
}

void HDBMailRecordConfDraft::CopyFrom(HDBMailRecordConf& other) {
  CopyCommonSettings(other, GoneFields::kLeaveOut);
}

void HDBMailRecordConfDraft::AddFieldHeader(uint32_t field, const HString& header) {
  AppendFieldHeader(field, header);
}

HTarget& HDBMailRecordConfDraft::GetOwnLibraryRoot() {
  return GetLibraryRoot(HCGIArgs::GetInstance().GetValue("DID").GetDWord(), LibraryMode::kAsOpen);
}

HDBMailRecordConf* GetLibraryMailRecordConf(HTarget& root) {
  return FindChild<HDBMailRecordConf>(root, kMailRecord);
}

HDBMailRecordConf* GetLibraryMailRecordConfById(uint32_t library) {
  return GetLibraryMailRecordConf(GetLibraryRoot(library));
}

HDBMailRecordConf& GetOrCreateLibraryMailRecordConf(HTarget& root) {
  return GetOrCreateChild<HDBMailRecordConf>(root, kMailRecord);
}

HDBMailRecordConf& GetOrCreateLibraryMailRecordConfById(uint32_t library) {
  return GetOrCreateLibraryMailRecordConf(GetLibraryRoot(library));
}

void RemoveLibraryMailRecordConf(HTarget& root) { root.RemoveObject(kMailRecord); }

void RemoveLibraryMailRecordConfById(uint32_t library) {
  RemoveLibraryMailRecordConf(GetLibraryRoot(library));
}

HTarget& GetOrCreateMailReceivedInfo(HTarget& root) {
  return GetOrCreateChild<HTarget>(Require(root.GetObject(kMailRecord)), "ReceivedInfo");
}

HTarget& GetOrCreateMailReceivedInfoById(uint32_t library) {
  return GetOrCreateMailReceivedInfo(GetLibraryRoot(library));
}
