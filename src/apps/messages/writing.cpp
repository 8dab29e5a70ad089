/*
 * Builds new messages and board entries from a form, and keeps unfinished forms for later. Both
 * creating functions start from NewMessage, add what is particular to their store, and attach the
 * files last. Both keeping functions go through KeepForm, which writes the fields that a saved
 * form and a memo have in common.
 */
#include "apps/messages/writing.h"

#include "apps/comments/enquete.h"
#include "apps/comments/follows.h"
#include "apps/comments/simple_replies.h"
#include "apps/messages/board/terms.h"
#include "apps/messages/folders/elements.h"
#include "apps/messages/folders/folders.h"
#include "apps/messages/folders/memos.h"
#include "apps/messages/message.h"
#include "apps/messages/stored.h"
#include "server/stored.h"
#include "system/login_user.h"
#include "system/personal_logic.h"
#include "system/stamps.h"

using namespace messages;

namespace {

constexpr char kIsEntryForm[] = "BC";
constexpr char kCanFollow[] = "CanFollow";

// The object joins the set before its fields are filled, and a refused Add ends the call with an
// exception. Only a bulletin reads "CanFollow", and only the other kinds read "UseConfirm".
HTarget& NewMessage(HTreeSet& messages, const MessageForm& form, MessageKind kind) {
  HTarget& message = *messages.GetDatabase()->NewObject<HMessage>();
  if (!messages.Add(&message)) throw HServerException(kErrorCannotMakeObject);
  form.CopyTextsTo(message, {key::kSubject, key::kData, key::kHtmlData, key::kUrl});
  message.SetPropertyLong(kMaxFollowNumber, 0);
  StampCreator(message, form.GetText(key::kCreatorGroup));
  message.SetProperty(key::kModified, GetNow());
  Touch(message);
  message.SetProperty(key::kEditable, form.IsSet(key::kEditable));
  if (kind == MessageKind::kBulletin) {
    // The form says what is allowed, the message what is forbidden: without "CanFollow", follows
    // are disabled.
    message.SetProperty(key::kDisableFollow, !form.IsSet(kCanFollow));
  } else if (form.IsSet(key::kUseConfirm)) {
    GetRecord(message, key::kReadTimes);
  }
  return message;
}

// What a saved form and a memo made of one have alike.
void KeepForm(HTarget& kept, const MessageForm& form) {
  form.CopyTo(kept, {kIsEntryForm, key::kSubject, key::kData, key::kHtmlData, key::kCreatorGroup});
  if (form.IsSet(kIsEntryForm)) {
    form.CopyTo(kept, {key::kGroupId, key::kCategoryId});
    kept.SetProperty(key::kDisableFollow, !form.IsSet(kCanFollow));
    SetBulletinTerm(kept, form, TermCheck::kAlways);
    // An entry has no receivers, but the list is set all the same, so that none stay from before.
    SetIds(GetOrCreateValues(kept, key::kReceiverIds), {});
  } else {
    kept.SetPropertyLong(key::kUseConfirm, form.Get(key::kUseConfirm).GetLong());
    kept.SetPropertyLong(key::kEditable, form.Get(key::kEditable).GetLong());
    SetIds(GetOrCreateValues(kept, key::kReceiverIds), form.GetIds("UID"));
  }
}

}  // namespace

HTarget& CreateMessageFromForm(HTreeSet& messages, const MessageForm& form, MessageKind kind,
                               const FileTarget& files) {
  // Read before NewMessage adds anything, since a refused term must not leave a half-made message
  // behind.
  const BulletinTerm term = ReadBulletinTerm(form, TermCheck::kAlways);
  HTarget& message = NewMessage(messages, form, kind);
  if (kind == MessageKind::kBulletin) {
    ApplySimpleReplyConfig(message, form.GetFields(), ItemAge::kNew);
  }
  StoreBulletinTerm(message, term);
  AttachFiles(message, form, files);
  return message;
}

// Passing kPersonal makes NewMessage look at "UseConfirm" and not at "CanFollow". The message then
// carries the id of its database and the distributed type.
HTarget& NewPrivateMessageObject(HTreeSet& messages, uint32_t database, const MessageForm& form,
                                 const FileTarget& files) {
  HTarget& message = NewMessage(messages, form, MessageKind::kPersonal);
  message.SetProperty(key::kDatabaseId, database);
  message.SetProperty(key::kDatabaseType, kDistributedType);
  ApplySimpleReplyConfig(message, form.GetFields(), ItemAge::kNew);
  AttachFiles(message, form, files);
  return message;
}

void SaveMessageForm(const MessageForm& form) {
  RequireLoginUser();
  HTarget& saved =
      GetOrCreateChild(GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), "Message"), "SaveData");
  // The same object serves each time. Without this, a field that KeepForm writes for one kind of
  // form only, such as an earlier entry's category, would survive in a saved message.
  saved.RemoveAllProperties();
  KeepForm(saved, form);
  ApplySimpleReplyConfig(saved, form.GetFields(), ItemAge::kNew);
  // Done for both kinds of form; only a message's options are added again below.
  RemoveEnquete(saved);
  if (form.IsSet(kIsEntryForm)) {
    for (const char* flag : {kSetPublish, kSetFinish}) {
      saved.SetPropertyLong(flag, form.Get(flag).GetLong());
    }
  } else {
    AddEnqueteOptions(saved, form.GetFields());
  }
  SetIds(GetOrCreateValues(saved, key::kFileIds), form.GetDraftIds());
}

uint32_t SaveMessageAsMemo(const MessageForm& form) {
  RequireLoginUser();
  const HValue chosen = form.Get("MemoFID");
  HFolder* folder = chosen.IsEmpty() ? nullptr : ResolvePersonalFolder(chosen);
  // Reached with an empty "MemoFID", and also with one that leads to no folder.
  if (!folder) folder = &GetPersonalFixedFolder(FixedFolder::kUnsent);
  HTarget& memo = GetFolderElement(AddMemoFromRequest(form, folder->GetOID()));
  memo.SetProperty("DataType", "Message");
  form.CopyTo(memo, {kDisableSimpleReply, kSimpleReplyName});
  // Comes after AddMemoFromRequest has made the memo, so that the values written here are the ones
  // that stand.
  KeepForm(memo, form);
  return memo.GetOID();
}
