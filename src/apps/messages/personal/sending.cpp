/*
 * Creates personal messages from a form, edits them and announces changes. Both ways of sending
 * prepare the files first, build the message in their own store and meet in Dispatch, which adds
 * the receivers and files the sender's copy. Editing is split in two: EditMessageContents changes
 * the message silently, and EditMessage adds the announcement. AnnounceChange picks the channel by
 * the message's address.
 */
#include "apps/messages/personal/sending.h"

#include "apps/comments/enquete.h"
#include "apps/comments/message_database.h"
#include "apps/messages/folders/folders.h"
#include "apps/messages/message.h"
#include "apps/messages/personal/change_notices.h"
#include "apps/messages/personal/copies.h"
#include "apps/messages/personal/message_alerts.h"
#include "apps/messages/personal/participants.h"
#include "apps/messages/personal/receivers.h"
#include "apps/messages/stored.h"
#include "apps/messages/threads.h"
#include "apps/messages/writing.h"
#include "system/login_user.h"

using namespace messages;

namespace {

// It opens the sender's folders and, with files, their store: both come before the message database
// in the order of the stores. The receivers get their rights to the files as they are added.
FileTarget PrepareSending(const MessageForm& form) {
  RequireLoginUser();
  GetPersonalCabinet();
  // Zero stands for a form without files, and the attachment folder is then not opened at all.
  return {form.HasFiles() ? GetMessageAttachmentFolder().GetOID() : 0};
}

// Receivers come first: if none of them counts, AddMessageReceivers throws and no copy is filed
// for the sender.
MessageAddress Dispatch(HTarget& message, std::span<const uint32_t> receiver_ids) {
  AddMessageReceivers(message, receiver_ids);
  CreateSenderFolderElement(message);
  return MessageAddress::OfMessage(message);
}

}  // namespace

MessageAddress CreatePrivateMessage(const MessageForm& form,
                                    std::span<const uint32_t> receiver_ids) {
  const FileTarget files = PrepareSending(form);
  // Checked before a database is chosen and the message made, so a full installation gets no new
  // object.
  CheckMessageCountLimit();
  uint32_t database = 0;
  HTreeSet& messages = GetWritablePrivateMessages(database);
  HTarget& message = NewPrivateMessageObject(messages, database, form, files);
  GetMessageFollowNumbers(message);
  AddEnqueteOptions(message, form.GetFields());
  return Dispatch(message, receiver_ids);
}

MessageAddress SendStoredMessage(const MessageForm& form, std::span<const uint32_t> receiver_ids) {
  // Without an entry of his own the sender would hear of no change.
  GetMessageUserEntry(RequireLoginUserId(), MessageKind::kPersonal);
  const FileTarget files = PrepareSending(form);
  HTreeSet& messages = GetMessageTreeSet(MessageKind::kPersonal);
  return Dispatch(CreateMessageFromForm(messages, form, MessageKind::kPersonal, files),
                  receiver_ids);
}

// The right is checked before the first change. The stamp comes last, after texts, attachments and
// enquete have been taken over.
void EditMessageContents(HTarget& message, const MessageForm& form) {
  if (!CanEditMessage(message, RequireLoginUserId())) throw HQXException(kErrorMayNotEditMessage);
  form.CopyTextsTo(message, {key::kSubject, key::kData, key::kHtmlData});
  // An unset field turns the setting off, so a form from an editing receiver must not reach this
  // line.
  if (IsSender(message, RequireLoginUserId())) {
    message.SetProperty(key::kEditable, form.IsSet(key::kEditable));
  }
  ApplySimpleReplyConfig(message, form.GetFields(), ItemAge::kExisting);
  RemoveAttachmentsFromForm(message, MessageKind::kPersonal, form, FileRights::kSkipped);
  // Where files belong is looked up only when there are drafts to attach.
  if (!form.GetDraftIds().empty()) AttachDrafts(message, form, GetFileTargetOf(message));
  ApplyEnqueteConfig(message, form.GetFields());
  StampEdit(message, form.GetText(key::kCreatorGroup));
}

namespace messages {

void EditMessage(const MessageAddress& address, const MessageForm& form) {
  HTarget& message = GetMessageFor(address);
  EditMessageContents(message, form);
  AnnounceChange(message, MessageChange::kEdit);
}

// For a message that is not distributed the kind of change makes no difference: notices go out and
// nothing else happens. Otherwise the message is touched before the alerts are posted, as kModify
// for an edit and kFollow for the rest.
void AnnounceChange(HTarget& message, MessageChange change) {
  if (!MessageAddress::OfMessage(message).IsDistributed()) return PostMessageChangeNotices(message);
  Touch(message);
  PostMessageAlerts(change == MessageChange::kEdit ? MessageEvent::kModify : MessageEvent::kFollow,
                    message);
}

}  // namespace messages
