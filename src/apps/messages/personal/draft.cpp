#include "apps/messages/personal/draft.h"

#include "apps/messages/folders/elements.h"
#include "apps/messages/personal/frozen_copies.h"
#include "apps/messages/personal/participants.h"
#include "apps/messages/stored.h"
#include "server/stored.h"
#include "system/login_user.h"
#include "system/personal_logic.h"

namespace messages {

namespace {

constexpr char kReceivers[] = "Users";
constexpr char kFilesTakenOff[] = "OutFiles";
constexpr char kTakenOff[] = "out";
constexpr std::initializer_list<const char*> kFields = {
    "Group", "Subject", "Data", "UseConfirm", "DBID", "MID", "EID", "ETS", "R", "RM"};

HTarget& GetDraft() {
  return GetOrCreateChild(GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), "Message"), "Temp");
}

void ChangeReceivers(HTarget& draft, const MessageForm& form) {
  for (const uint32_t id : form.GetIds(kTakenOff)) RemoveFromList(draft, kReceivers, id);
  for (const uint32_t id : form.GetIds("UID")) AddOnce(GetOrCreateValues(draft, kReceivers), id);
}

void KeepContents(HTarget& draft, const MessageForm& form) {
  form.CopyTo(draft, kFields);
  for (const uint32_t id : form.GetIds(kTakenOff))
    AddOnce(GetOrCreateValues(draft, kFilesTakenOff), id);
  for (const uint32_t id : form.GetDraftIds()) RemoveFromList(draft, kFilesTakenOff, id);
}

void AddressReceiversOf(HTarget& draft, const MessageAddress& address) {
  HTarget* message = FindVisibleMessage(address, RequireLoginUserId());
  // A frozen copy still has him among its receivers.
  if (!message || !IsSenderOrReceiver(*message, RequireLoginUserId())) {
    throw HServerException(kErrorNoRight);
  }
  SetIds(GetOrCreateValues(draft, kReceivers), ListIds(message->GetObject(key::kReceiverIds)));
}

}  // namespace

void ClearDraft() {
  HTarget& draft = GetDraft();
  for (const char* name : kFields) draft.RemoveProperty(name);
  draft.RemoveProperty("CanFollow");
  for (const char* list : {kReceivers, kFilesTakenOff, key::kFileIds})
    SetIds(GetOrCreateValues(draft, list), {});
}

void UpdateDraft(const MessageForm& form) {
  HTarget& draft = GetDraft();
  if (form.IsSet("MM")) {
    ChangeReceivers(draft, form);
  } else if (form.IsSet("CT")) {
    KeepContents(draft, form);
  } else if (form.IsSet("R")) {
    AddressReceiversOf(draft, MessageAddress::Personal(form.GetId("DBID"), form.GetId("MID")));
  } else if (form.IsSet("RM")) {
    AddressReceiversOf(draft, MessageAddress::OfCopy(GetFolderElement(form.GetId("EID"))));
  }
}

std::vector<uint32_t> GetDraftReceivers() { return ListIds(GetDraft().GetObject(kReceivers)); }

}  // namespace messages
