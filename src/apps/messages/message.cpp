#include "apps/messages/message.h"

#include "apps/comments/follows.h"
#include "apps/messages/board/terms.h"
#include "apps/messages/personal/confirmation.h"
#include "apps/messages/personal/participants.h"
#include "apps/messages/stored.h"
#include "foundation/values/flag.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/login_user.h"
#include "system/stamps.h"

using namespace messages;

namespace {

HValue HasOlderFiles(HMessage& message) {
  HCollection* files = AsCollection(message.GetObject(key::kOlderFiles));
  return TrueOrEmpty(files && !files->IsEmpty());
}

HValue IsMyWaiting(HMessage& message) {
  HTarget* user = GetCurrentLoginUser();
  return user && user->GetOID() == GetId(message, key::kCreatorId) && IsWaiting(message);
}

}  // namespace

HValue HMessage::GetProperty(const char* name) {
  static constexpr Named<HValue (*)(HMessage&)> kComputed[] = {
      {"FileAttached", HasOlderFiles},
      {"ReadTime", [](HMessage& m) { return GetMessageReadTime(m, RequireLoginUserId()); }},
      {"IsConfirmMessage", [](HMessage& m) { return HValue(HasReadTimes(m)); }},
      {"UserCount", [](HMessage& m) { return m.GetUserCount(); }},
      {"IsMyWaiting", IsMyWaiting},
      {"IsWaiting", [](HMessage& m) { return HValue(IsWaiting(m)); }},
      {"IsPublishing", [](HMessage& m) { return HValue(IsPublishing(m)); }},
      {"IsFinished", [](HMessage& m) { return HValue(IsFinished(m)); }},
      {"GetReaderCount", [](HMessage& m) { return HValue(GetMessageReaderCount(m)); }},
  };
  if (const auto* compute = FindNamed(kComputed, name)) return (*compute)(*this);
  if (const uint32_t* note = FindNote(name)) return *note;
  return HTarget::GetProperty(name);
}

void HMessage::SetProperty(const char* name, const HValue& value) {
  if (FindNote(name)) return PutProperty(name, value);
  HTarget::SetProperty(name, value);
}

void HMessage::PutProperty(const char* name, const HValue& value) {
  if (uint32_t* note = FindNote(name)) {
    *note = value.GetDWord();
  } else {
    HTarget::PutProperty(name, value);
  }
}

HObject* HMessage::GetObject(const char* name) {
  if (name && IsSameName(name, "LastFollow")) return FindNewestFollow(*this);
  return HTarget::GetObject(name);
}

uint32_t* HMessage::FindNote(const char* name) {
  static constexpr Named<uint32_t HMessage::*> kNotes[] = {
      {key::kGroupId, &HMessage::group_id_},
      {"FID", &HMessage::folder_id_},
  };
  const auto* note = FindNamed(kNotes, name);
  return note ? &(this->**note) : nullptr;
}

HValue HMessage::GetUserCount() {
  if (!user_count_) user_count_ = GetReceiverCount(*this);
  return *user_count_;
}

namespace messages {

void Touch(HObject& message) {
  message.SetProperty(key::kTimeStamp, GetNow());
  message.SetProperty(key::kVersion, GetNow());
}

void StampEdit(HObject& message, const HString& group) {
  message.RemoveProperty(key::kModifierGroup);  // that of an earlier writer
  StampModifier(message, group);
  Touch(message);
  message.SetProperty(key::kEdited, GetNow());
  message.SetProperty(key::kEditorId, RequireLoginUserId());
  message.SetProperty(key::kEditor, RequireLoginUser().GetProperty(key::kName));
  message.SetProperty(key::kEditorGroup, message.GetProperty(key::kModifierGroup));
}

bool WasLastEdited(HObject& message) {
  const HValue edited = message.GetProperty(key::kEdited);
  return !edited.IsEmpty() && edited == message.GetProperty(key::kModified);
}

bool WasEditedAfterFollows(HObject& message) {
  HTarget* newest = FindNewestFollow(message);
  return TimeOf(message, key::kEdited) > (newest ? TimeOf(*newest, key::kCreated) : 0);
}

}  // namespace messages
