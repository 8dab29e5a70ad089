#include "apps/mail/receiving/mail_files.h"

#include <algorithm>

#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mail/mailbox/filters.h"
#include "apps/mail/mime/received_letter.h"
#include "apps/mail/mime/received_mail.h"
#include "apps/mailer/errors.h"
#include "apps/notify/stamps.h"
#include "foundation/error_codes.h"
#include "foundation/text/text_checks.h"
#include "mailnet/pop3_client.h"
#include "server/named_objects.h"
#include "server/system.h"
#include "system/login_user.h"

namespace mail {

namespace {

constexpr int32_t kMostOccurrences = 100;
constexpr size_t kPreviewSize = 512;

NotificationReaderMaker make_notification_reader = nullptr;

void QueueMove(const HString& from, const HString& to) {
  GetCurrentSystem().GetFileTransaction().AddMove(from, to);
}

// Where the source of a stored mail is by now; empty when it is lost.
HString FindSource(HMail& mail) {
  const HString place = GetStoredPath(mail.GetOID());
  if (IsFile(place)) return place;
  for (const HServerFileAction& step : GetCurrentSystem().GetFileTransaction().GetSteps()) {
    if (step.GetDestination() == place) return step.GetSource();
  }
  return HString();
}

// Anybody can write a mail with the time and the Message-Id of another, and it must not keep that
// one away. Two without a Message-Id are one only if all of them is the same.
bool HasTextOf(const HString& path, HMail& mail, bool has_id) {
  const HString source = FindSource(mail);
  if (source.IsEmpty()) return GetId(mail, kSize) == GetFileSizeUtf8(path);
  const auto read = [has_id](const HString& file) {
    std::string text = ReadFileBytes(file).value_or("");
    return has_id ? text.erase(0, text.find("\r\n\r\n")) : text;
  };
  return read(source) == read(path);
}

HMail* FindTwin(const HString& path, CMIMEEntity& header, int32_t time_stamp) {
  const HString id = ReadHeaderText(header, "Message-Id");
  HMyFolderMap& elements = GetElements();
  for (const HTimeStampItem& entry : elements.ListKey(HValue::TimeStamp(time_stamp))) {
    auto* mail = dynamic_cast<HMail*>(elements.GetItemObject(entry));
    if (mail && GetText(*mail, "MessageId") == id && HasTextOf(path, *mail, !id.IsEmpty())) {
      return mail;
    }
  }
  return nullptr;
}

// A run that was cut off between its commit and its file steps has left the twin's only source
// here.
void DisposeOfDuplicate(const HString& path, HMail& twin) {
  HFileTransaction& steps = GetCurrentSystem().GetFileTransaction();
  const HString place = GetStoredPath(twin.GetOID());
  if (IsFile(place) || steps.Contains(place)) {
    steps.AddRemove(path);
  } else {
    steps.AddMove(path, place);
  }
}

void KeepNotificationSource(const HString& path) {
  const int32_t slot = HMailLogic::GetNextNotifyMailID();
  HString place;
  MakeDataPath(place, "NotifyMail", RequireLoginId(), slot);
  QueueMove(path, place);
  HMailLogic::SetNotifyMailLastID(slot);
}

void StoreExtraField(HMail& mail, CMIMEEntity& header, const HString& name) {
  const auto is_it = [&name](std::string_view own) { return IsSameName(own, name); };
  if (name.IsEmpty() || std::ranges::any_of(kSystemKeys, is_it)) return;
  if (!IsRepeatedField(name)) return mail.SetProperty(name, ReadHeaderText(header, name));
  int32_t count = 0;
  for (size_t next = 0; count < kMostOccurrences; ++count) {
    const size_t position = next;
    const HString value = ReadHeaderText(header, name, &next);
    if (next == position) break;
    mail.SetProperty(GetOccurrenceKey(name, count).GetText(), value);
  }
  mail.SetPropertyLong(GetOccurrenceCountKey(name).GetText(), count);
}

// Only the parts of a multipart have to be looked at.
CMIMEEntity LoadForFiles(const HString& path, const CMIMEEntity& header) {
  if (FindNoCaseAscii(header.FindHeaderField("Content-Type").value_or(""), "multipart/") < 0) {
    return header;
  }
  CMIMEEntity whole;
  whole.Load(ReadFileBytes(path).value_or(""));
  return whole;
}

}  // namespace

void SetNotificationReaderMaker(NotificationReaderMaker make) { make_notification_reader = make; }

std::unique_ptr<NotificationReader> MakeNotificationReader() {
  return make_notification_reader ? make_notification_reader() : nullptr;
}

bool RetrieveMessageToFile(CPOP3Client& client, int32_t position, const HString& final_path,
                           const HString& temporary_path) {
  HFile file;
  // However this ends, also on a full disk, no part of a mail stays behind.
  if (!file.Open(temporary_path, kFileWrite | kFileCreate | kFileRemoveOnClose)) {
    throw HServerException(kErrorInternal);
  }
  if (!client.Retrieve(position, file)) {
    if (client.GetLastError() == kPop3Refused) return false;
    HMailLogic::SetReplyString(client.GetLastReply());
    throw HMailException(mailer::kErrorReceiveFailed);
  }
  // The mail goes from its server as soon as it is here.
  if (platform::Move(ToSystemPath(temporary_path.View()), ToSystemPath(final_path.View()),
                     platform::Existing::kReplace, platform::Durability::kOnDisk)) {
    throw HServerException(kErrorInternal);
  }
  return true;
}

void LoadHeaderAndPreview(HFile& file, CMIMEEntity& entity) {
  constexpr std::string_view kEmptyLine = "\r\n\r\n";
  std::string text;
  size_t end = text.npos;
  char block[8192];
  while (end == text.npos || text.size() < end + kEmptyLine.size() + kPreviewSize) {
    const int32_t size = file.Read(block, sizeof block);
    if (size == 0) break;
    const size_t searched = text.size() - std::min(text.size(), kEmptyLine.size());
    text.append(block, size);
    if (end == text.npos) end = text.find(kEmptyLine, searched);
  }
  if (end == text.npos) return entity.Load({});
  end += kEmptyLine.size();
  entity.Load(text.substr(0, end));
  entity.SetPreview(text.c_str() + end);
}

ImportResult ImportReceivedMail(const HString& path, std::span<const HString> extra_fields,
                                NotificationReader* reader) {
  HFile file;
  if (!file.Open(path, kFileRead)) throw HServerException(kErrorInternal);
  CMIMEEntity header;
  LoadHeaderAndPreview(file, header);
  const int32_t now = notify::GetNow().GetLong();
  const int32_t time_stamp = ReadDate(header).value_or(now);

  if (HMail* twin = FindTwin(path, header, time_stamp)) {
    DisposeOfDuplicate(path, *twin);
    return {ImportResult::kDuplicate};
  }
  if (reader && reader->Take(header.GetHeaderText(), header.GetPreview(), now)) {
    KeepNotificationSource(path);
    return {ImportResult::kNotification};
  }

  HMail& mail = RequireClass<HMail>(&HMailLogic::NewElement(kReceivedMail, time_stamp));
  QueueMove(path, GetStoredPath(mail.GetOID()));
  StoreHeaderValues(mail, header, time_stamp);
  for (const HString& name : extra_fields) StoreExtraField(mail, header, name);
  mail.SetPropertyDWord(kSize, static_cast<uint32_t>(file.GetLength()));
  mail.SetPropertyLong(kBringsFiles, BringsFiles(LoadForFiles(path, header)));
  mail.TakeCharsetInfo(header);
  mail.SetCharsetInfo(mail);
  return {ImportResult::kStored, &mail};
}

}  // namespace mail
