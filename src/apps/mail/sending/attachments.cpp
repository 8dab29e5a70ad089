#include "apps/mail/sending/attachments.h"

#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mail/sending/drafts.h"
#include "apps/notify/stamps.h"
#include "foundation/error_codes.h"
#include "objectdb/stores/database.h"
#include "server/stored.h"
#include "system/personal_logic.h"

using namespace mail;

namespace {

constexpr char kCalendarFile[] = "schedule.ics";

uint32_t Save(HObject& entry, std::string_view bytes, const HString& name) {
  entry.SetProperty(kFileName, name);
  DescribeFile(entry, bytes);
  StoreBytes(entry.GetOID(), bytes);
  return entry.GetOID();
}

void RemoveAllWithBytes(HCollection& list) {
  for (HListWalk walk(&list); HObject* each = walk.Next();) RemoveStoredBytes(each->GetOID());
  list.RemoveAll();
}

HCollection& GetIncludedMails() {
  return GetOrCreateList(HPersonalLogic::GetPersonalDraft(), "IncludedMails");
}

HMail* FindReceivedMail(uint32_t id) {
  auto* mail = dynamic_cast<HMail*>(HMailLogic::GetElement(id));
  return mail && HMailLogic::IsMailElement(*mail) ? mail : nullptr;
}

}  // namespace

void mail::DescribeFile(HObject& entry, std::string_view bytes) {
  entry.SetProperty(kTimeStamp, notify::GetNow());
  entry.SetPropertyDWord(kSize, static_cast<uint32_t>(bytes.size()));
  if (const int32_t orientation = GetExifOrientation(bytes)) {
    entry.SetPropertyLong(kOrientation, orientation);
  }
}

HCollection& mail::GetUploads() {
  return GetOrCreateList(HPersonalLogic::GetPersonalDraft(), kFiles);
}

HCollection& mail::GetPreparedFiles() {
  return GetOrCreateList(HMailLogic::GetPersonalMail(), kFiles);
}

namespace HMailLogic {

uint32_t SaveUploadFile(std::string_view bytes, const HString& name) {
  return bytes.empty() ? 0 : Save(HPersonalLogic::GetFreeFileEntry(), bytes, name);
}

uint32_t SaveSentFile(HCollection& list, std::string_view bytes, const HString& name) {
  return bytes.empty() ? 0 : Save(AddMember(list), bytes, name);
}

int64_t StatUploadFile(uint32_t entry_id) {
  const int64_t size = GetFileSizeUtf8(GetStoredPath(entry_id));
  if (size < 0) throw HServerException(kErrorFileMissing);
  return size;
}

HVector* CollectForwardFiles(uint32_t element_id, bool skip_inline) {
  HMail* mail = FindReceivedMail(element_id);
  if (!mail) return nullptr;
  HVector& ids = GetOrCreateValues(GetPersonalMail(), "ForwardFileIDs");
  ids.RemoveAll();
  for (HMailCore* file : mail->ListFiles()) {
    if (skip_inline && file->IsInline()) continue;
    if (const uint32_t id = SaveUploadFile(file->GetBytes(), file->LoadFileName())) ids.Add(id);
  }
  return &ids;
}

bool PrepareScheduleForward(std::string_view calendar) {
  ClearPreparedFiles();
  if (!SaveSentFile(GetPreparedFiles(), calendar, kCalendarFile)) return false;
  GetOrCreateChild(GetPersonalMail(), "Draft").SetProperty(kSubject, "スケジュールの転送");
  return true;
}

void ClearPreparedFiles() {
  for (HObject* file : ListMembers(&GetPreparedFiles())) {
    const uint32_t id = file->GetOID();
    if (KeepsDraftFile(id)) continue;
    RemoveStoredBytes(id);
    GetPreparedFiles().RemoveByOID(id);
  }
}

uint32_t SaveCalendarUpload(std::string_view calendar) {
  return SaveUploadFile(calendar, kCalendarFile);
}

HMail* GetIncludedMail(uint32_t element_id, std::string_view path) {
  HMail* mail = FindReceivedMail(element_id);
  auto message = mail ? GetIncludedMessagePart(*mail, path) : std::nullopt;
  return message ? &IncludeMessage(*std::move(message)) : nullptr;
}

std::optional<CMIMEEntity> GetIncludedMessagePart(HMail& mail, std::string_view path) {
  HMailCore* part = mail.FindPartByPath(path);
  if (!part || !IsSameName(part->LoadContentHeaders().mime_type, "message/rfc822")) {
    return std::nullopt;
  }
  CMIMEEntity message;
  message.Load(part->GetBytes());
  return message;
}

HMail& IncludeMessage(CMIMEEntity message) {
  HMail& mail = *GetPersonalMail().GetDatabase()->NewObject<HMail>();
  if (!GetIncludedMails().Add(&mail)) throw HServerException(kErrorCannotMakeObject);
  if (IsPersonalWritten()) StoreBytes(mail.GetOID(), message.GetText());
  mail.SetPropertyText(kElementType, kReceivedMail.name);
  StoreHeaderValues(mail, message, ReadDate(message));
  mail.SetSource(std::move(message));
  return mail;
}

void ClearIncludedMails() { RemoveAllWithBytes(GetIncludedMails()); }

}  // namespace HMailLogic
