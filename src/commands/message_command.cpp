#include "commands/message_command.h"

#include "apps/comments/message_database.h"
#include "apps/messages/board/categories.h"
#include "apps/messages/board/entries.h"
#include "apps/messages/board/subscriptions.h"
#include "apps/messages/board/whats_new.h"
#include "apps/messages/deletion.h"
#include "apps/messages/folders/element_flags.h"
#include "apps/messages/folders/elements.h"
#include "apps/messages/message_search.h"
#include "apps/messages/personal/change_notices.h"
#include "apps/messages/personal/confirmation.h"
#include "apps/messages/personal/draft.h"
#include "apps/messages/personal/participants.h"
#include "apps/messages/personal/read_status.h"
#include "apps/messages/personal/receivers.h"
#include "apps/messages/personal/sending.h"
#include "apps/messages/threads.h"
#include "foundation/values/flag.h"
#include "objectdb/stores/database_manager.h"
#include "server/arguments.h"
#include "server/stored.h"
#include "system/login_user.h"

namespace {

MessageForm Sent() { return MessageForm::OfRequest(); }

// What a phone writes into a member database is plain text, whatever else its request holds.
MessageForm SentAsPlainText() {
  for (const char* name : {messages::key::kHtmlData, messages::key::kUrl}) {
    HCGIArgs::GetInstance().SetValue(name, HValue());
  }
  return Sent();
}

bool IsAboutBoard() { return Sent().IsSet("BC"); }

MessageAddress GetSentMessage() {
  return MessageAddress::Personal(Sent().GetId("DBID"), Sent().GetId("MID"));
}

MessageAddress GetSentAddress() {
  return IsAboutBoard() ? MessageAddress::Entry(Sent().GetId("MID")) : GetSentMessage();
}

// For the methods that need nothing from the page and answer nothing.
template <void (*kAction)()>
HValue Do(const HArgs&) {
  kAction();
  return HValue();
}

HValue GetMessageTop(const HArgs& arguments) {
  const uint32_t database = arguments[0].GetDWord();
  HObject* root = database == 0 ? &GetMessageStoreRoot(MessageKind::kPersonal)
                                : FindMessageDatabaseRoot(database);
  return root ? HValue(root) : HValue();
}

HValue Send(const HArgs&) {
  if (IsAboutBoard()) return messages::PostToChosenBox(Sent());
  return CreatePrivateMessage(SentAsPlainText(), messages::GetDraftReceivers()).id;
}

void AddReceiver() {
  RequireLoginUserId();
  const std::vector<uint32_t> users = Sent().GetIds("UID");
  if (!users.empty()) messages::AddFurtherReceivers(Sent().GetId("EID"), GetSentMessage(), users);
}

void Delete() { messages::WithdrawMessage(GetSentAddress()); }

void Follow() {
  const MessageAddress address = GetSentAddress();
  messages::AddFollow(address, address.IsDistributed() ? SentAsPlainText() : Sent());
}

void DeleteFollow() {
  const MessageAddress address = GetSentAddress();
  if (!messages::DeleteFollow(address, Sent().GetId("FRID")) && address.IsDistributed()) {
    throw HServerException(kErrorObjectMissing);
  }
}

void Receive() { ReceiveStoredMessages(); }

HValue Read(const HArgs& arguments) {
  const auto address = MessageAddress::Personal(arguments[1].GetDWord(), arguments[0].GetDWord());
  if (address.IsDistributed()) {
    MarkMessageElementRead(address, arguments[2]);
  } else if (!arguments.IsEmpty()) {
    MarkStoredMessageElementRead(address.id);
  }
  return HValue();
}

HValue GetFirstReceiver(const HArgs& arguments) {
  if (arguments.IsEmpty()) return HValue();
  const bool is_distributed = DatabaseTypeFromName(arguments[1].GetString().GetText()) != 0;
  return GetFirstReceiverName(MessageAddress::Personal(is_distributed ? arguments[2].GetDWord() : 0,
                                                       arguments[0].GetDWord()));
}

template <void (*kOfCopy)(uint32_t), void (*kOfEntry)(uint32_t)>
void ChangeSubscription() {
  const uint32_t id = Sent().GetId(IsAboutBoard() ? "MID" : "EID");
  if (id != 0) (IsAboutBoard() ? kOfEntry : kOfCopy)(id);
}

void UpdateAccessTime() { MarkBulletinEntryAccessed(Sent().GetId("MID")); }

void ModifyMessage() {
  RequireLoginUserId();
  messages::EditMessage(GetSentMessage(), Sent());
}

HValue Draft(const HArgs& arguments) {
  if (arguments[0].GetLong() != 0) messages::ClearDraft();
  messages::UpdateDraft(Sent());
  return HValue();
}

// Only the user's own copy tells which message he confirms.
void Confirm() {
  RequireLoginUserId();
  ConfirmMessage(GetFolderElement(Sent().GetId("EID")));
}

HValue ReadStatus(const HArgs& arguments) {
  RequireLoginUserId();
  if (arguments.IsEmpty()) return HValue();
  return &GetMessageReadStatus(
      MessageAddress::Personal(arguments[1].GetDWord(), arguments[0].GetDWord()));
}

HValue IsOutReceiver(const HArgs& arguments) {
  const auto address = MessageAddress::Personal(arguments[0].GetDWord(), arguments[1].GetDWord());
  return arguments.GetCount() >= 3 && IsFormerReceiver(address, arguments[2].GetDWord());
}

HValue SeekFollow(const HArgs& arguments) {
  RequireLoginUserId();
  HCollection* follows = AsCollection(arguments[0].GetObject());
  return follows ? HValue(SeekFollowAtOrBefore(*follows, arguments[1].GetDWord())) : HValue();
}

HValue IsCategoryMember(const HArgs& arguments) {
  return TrueOrEmpty(BulletinCanAccessCategory(arguments[0].GetDWord(), RequireLoginUserId()));
}

HValue GetSearch(const HArgs&) { return &GetPageState<HMessageSearch>(); }

HValue GetBulletinList(const HArgs& arguments) {
  return &HBulletinList::Open(arguments[0].GetObject());
}

constexpr Named<HCommandBase::Method> kMethods[] = {
    {"GetMessageTop", GetMessageTop},
    {"Send", Send},
    {"AddReceiver", Do<AddReceiver>},
    {"Delete", Do<Delete>},
    {"Follow", Do<Follow>},
    {"DeleteFollow", Do<DeleteFollow>},
    {"Receive", Do<Receive>},
    {"Read", Read},
    {"ClearUserProfile", Do<ClearUserMessageProfile>},
    {"GetFirstReceiver", GetFirstReceiver},
    {"Subscribe", Do<ChangeSubscription<SubscribeFolderElement, SubscribeBulletinEntry>>},
    {"Unsubscribe", Do<ChangeSubscription<UnsubscribeFolderElement, UnsubscribeBulletinEntry>>},
    {"UpdateAccessTime", Do<UpdateAccessTime>},
    {"ModifyMessage", Do<ModifyMessage>},
    {"Draft", Draft},
    {"GetSearch", GetSearch},
    {"Confirm", Do<Confirm>},
    {"ReadStatus", ReadStatus},
    {"IsOutReceiver", IsOutReceiver},
    {"SeekFollow", SeekFollow},
    {"IsCategoryMember", IsCategoryMember},
    {"GetBulletinList", GetBulletinList},
};

}  // namespace

HMessageCommand::HMessageCommand() : HCommandBase(kMethods) {}
