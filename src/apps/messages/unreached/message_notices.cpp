/*
 * Turns a folder element that is a copy of a message into an alert record, and stores that record
 * as a private alert. BuildStoredMessageNotice lets FillNoticeFromFolderElement fill the record,
 * which takes the details either from the copy alone or from the message itself and adds the link
 * last. The stored alert is then fetched back by its id, so that the folder, the element and the
 * link can be set on it.
 */
#include "apps/messages/unreached/message_notices.h"

#include "apps/comments/follows.h"
#include "apps/messages/attachments.h"
#include "apps/messages/folders/elements.h"
#include "apps/messages/message.h"
#include "apps/messages/personal/participants.h"
#include "apps/messages/stored.h"
#include "apps/notify/alerts/private_alerts.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace messages;

namespace {

// Works from the copy alone. An unread copy names the writer, a read one the modifier.
void FillFromCopy(HInternalAlertData& alert, HObject& copy) {
  alert.modifier.name = GetText(copy, IsUnreadMessage(copy) ? key::kCreator : key::kModifier);
  alert.modification_time = TimeOf(copy, key::kModified);
  alert.data = GetText(copy, key::kExcerpt);
  alert.file_count = copy.GetProperty(key::kFileCount).GetLong();
}

// Three cases meet here. After an edit, the message's editor and text are shown; while the copy is
// unread, its writer and text; otherwise those of the newest follow, or of the message when it has
// none. The time is the message's in each case.
void FillFromMessage(HInternalAlertData& alert, HObject& copy, HObject& message) {
  const bool was_edited = WasLastEdited(copy);
  HObject* follow = was_edited || IsUnreadMessage(copy) ? nullptr : FindNewestFollow(message);
  HObject& source = follow ? *follow : message;
  alert.modifier.name = GetText(source, was_edited ? key::kEditor : key::kCreator);
  alert.modification_time = TimeOf(message, key::kModified);
  alert.data = GetText(source, key::kData);
  // Only an edit counts files: 2 present ones and 3 older ones give 5. In the other cases the
  // count keeps the 0 that the caller's Clear left.
  if (!was_edited) return;
  HCollection* older = AsCollection(message.GetObject(key::kOlderFiles));
  alert.file_count = CountFileIds(message) + (older ? older->GetCount() : 0);
}

}  // namespace

std::optional<MessageLink> BuildMessageLinkSuffix(const HValue& database, uint32_t message_id,
                                                  uint32_t element_id, LinkedPart part) {
  if (message_id == 0 || element_id == 0) return std::nullopt;
  MessageLink link;
  if (!database.IsEmpty()) link.query.Format("&mDBID=%s", database.GetString());
  // Message 12 and element 40 in database 3 give "&mDBID=3&mDID=12&mEID=40".
  link.query.AppendFormat("&mDID=%lu&mEID=%lu", message_id, element_id);
  if (part == LinkedPart::kFollows) link.anchor = "&dummy=1#Follow";
  return link;
}

bool StripFolderViewPage(HString& address) {
  constexpr std::string_view kPage = "?page=MyFolderMessageView";
  const size_t at = address.View().find(kPage);
  if (at == std::string_view::npos) return false;
  address = HString(address.View().substr(at + kPage.size()));
  return true;
}

bool FillNoticeFromFolderElement(HInternalAlertData& alert, HObject& element) {
  // Checked before Clear, so that the record stays untouched for any other element. A later false
  // leaves it partly filled.
  if (!IsMessageElement(element)) return false;
  const MessageAddress address = MessageAddress::OfCopy(element);
  alert.Clear();
  alert.app_name = "Message";
  alert.SetItemID(address.id);
  alert.db_type = element.GetProperty(key::kDatabaseType);
  alert.db_key = element.GetProperty(key::kDatabaseId);
  alert.SetCreator(element, key::kCreatorId, key::kCreator, key::kCreated);
  alert.modifier.id = GetId(element, key::kModifierId);
  alert.subject = GetText(element, key::kSubject);
  if (address.IsDistributed() || IsFormerReceiver(address, RequireLoginUserId())) {
    FillFromCopy(alert, element);
  } else if (HTarget* message = FindMessageFor(address)) {
    FillFromMessage(alert, element, *message);
  } else {
    return false;
  }
  // An unread or newly edited text comes first: the link then leads to the message and not to its
  // follows.
  const bool knows_text = !IsUnreadMessage(element) && !WasLastEdited(element);
  const std::optional<MessageLink> link =
      BuildMessageLinkSuffix(alert.db_key, address.id, element.GetOID(),
                             knows_text ? LinkedPart::kFollows : LinkedPart::kMessage);
  if (!link) return false;
  alert.url = link->query;
  alert.suffix = link->anchor;
  return true;
}

bool BuildStoredMessageNotice(HTarget& element) {
  HInternalAlertData alert;
  if (!FillNoticeFromFolderElement(alert, element)) return false;
  HObject* notice = GetPrivateAlertByOID(GetPrivateAlertList(), StorePrivateAlert(alert));
  if (!notice) return false;
  if (HObject* folder = GetElementFolder(element)) notice->SetProperty("FID", folder->GetOID());
  notice->SetProperty("EID", element.GetOID());
  notice->SetProperty(key::kUrl, alert.url);
  notice->SetProperty("Suffix", alert.suffix);
  notice->SetProperty(key::kRead, !IsUnreadMessage(element));
  return true;
}
