/*
 * Measures the first pages of the Inbox and the board, sending and posting, and the list of a
 * message's readers. Prepare fills taro's Inbox and has hanako write every entry of the board;
 * both fillings draw on one falling time stamp, so no two items share a second. PrepareReaders
 * makes one message with many receivers instead, and marks it as read for each of them. The items
 * are built with the application's own functions inside a request, whose arguments stand in for
 * the submitted form.
 */
#include "apps/comments/message_database.h"
#include "apps/messages/board/boxes.h"
#include "apps/messages/board/whats_new.h"
#include "apps/messages/personal/copies.h"
#include "apps/messages/personal/read_status.h"
#include "apps/messages/personal/sending.h"
#include "apps/messages/writing.h"
#include "apps/users/user_logic.h"
#include "growth.h"
#include "objectdb/model/relation.h"
#include "server/relations.h"

namespace {

constexpr int32_t kMembers = 10;

// Each item gets a second of its own in the past.
HValue TakeEarlierTime(int32_t& time_stamp) { return HValue::TimeStamp(--time_stamp); }

// Taro's copies are filed at once, without the way through his spool.
void FillInbox(int32_t count, int32_t& time_stamp) {
  // Set once for the request; MessageForm::OfRequest reads the same subject and text again for
  // each message.
  AddArguments("Subject=message&Data=text");
  uint32_t database = 0;
  HTreeSet& messages = GetWritablePrivateMessages(database);
  for (int32_t i = 0; i < count; ++i) {
    HTarget& message = NewPrivateMessageObject(messages, database, MessageForm::OfRequest(), {});
    const HValue created = TakeEarlierTime(time_stamp);
    // The times are replaced before the copy is filed, so that it is filed with its final ones.
    message.SetProperty("CTime", created);
    message.SetProperty("MTime", created);
    // The local variable messages does not hide the namespace here: a name before "::" is looked
    // up among namespaces and types only.
    messages::FileReceivedCopy(message);
  }
}

void FillBoard(int32_t count, int32_t& time_stamp) {
  AddArguments("Subject=entry&Data=text");
  // All entries go into this one user's Sent list, which makes hanako the writer with the long
  // list in the figures below.
  HTarget& writer = GetMessageUserEntry(RequireLoginUserId(), MessageKind::kBulletin);
  for (int32_t i = 0; i < count; ++i) {
    HTarget& entry = CreateMessageFromForm(GetMessageTreeSet(MessageKind::kBulletin),
                                           MessageForm::OfRequest(), MessageKind::kBulletin, {});
    const HValue created = TakeEarlierTime(time_stamp);
    entry.SetProperty("CTime", created);
    // The box takes the time as an argument of its own, so it must be the value that was just
    // stored as CTime.
    messages::kBoxEntries.File(GetOrCreateBulletinBox(0, 0), entry, created);
    StampBulletinUpdate(entry);
    StampBulletinChange(entry, created.GetLong());
    GetOrCreateListRelation(writer, "Sent", "User").Add(&entry);
  }
}

std::vector<Figure> Prepare(Installation& site, int32_t count) {
  int32_t time_stamp = CurrentTimeStamp();
  // Splits the filling into ten requests, all by taro: 100,000 messages make 10,000 in each. A
  // count that is no multiple of ten would lose the remainder.
  for (int32_t member = 0; member < kMembers; ++member) {
    site.Post("taro", [&] { FillInbox(count / kMembers, time_stamp); });
  }
  site.Post("hanako", [&] { FillBoard(count, time_stamp); });

  const std::string post = "p=board/post&r=Plexon&Send=1&Subject=entry";
  // The last two figures send the same form and differ in the writer: jiro has no entries yet,
  // hanako has them all. Hers must stay last, since back() marks it as linear.
  std::vector<Figure> figures{
      GetPage(site, "taro", "the Inbox's first page", "p=folders/list", "message"),
      GetPage(site, "taro", "the board's first page", "p=board/list", "entry"),
      PostForm(site, "taro", "a send without files",
               "p=messages/write&r=Plexon&Send=1&Subject=new&UID=" +
                   std::to_string(site.GetUserId("jiro"))),
      PostForm(site, "jiro", "a post by a new writer", post),
      PostForm(site, "hanako", "a post by the writer of all", post)};
  figures.back().is_linear = true;
  return figures;
}

// So many receivers, who have all confirmed by a marker.
std::vector<Figure> PrepareReaders(Installation& site, int32_t count) {
  const MessageAddress address = site.Post("taro", [&] {
    std::vector<uint32_t> receivers;
    for (int32_t i = 0; i < count; ++i) {
      const HString name = HString::Formatted("reader%d", i);
      // The users are real ones with accounts, made in the same request as the message that is
      // sent to them.
      receivers.push_back(UserLogic::AddUser({.profile = {.name = name,
                                                          .account = name,
                                                          .password = "demo-reader",
                                                          .retype = "demo-reader"}}));
    }
    AddArguments("UseConfirm=1");
    const MessageAddress sent = CreatePrivateMessage(MessageForm::OfRequest(), receivers);
    // The message must exist first, as each mark is made under its address.
    for (const uint32_t id : receivers) {
      HMessageStatusFileManager::GetInstance().MarkRead(HDataObjectInfo(sent), id);
    }
    return sent;
  });
  Figure readers = GetPage(site, "taro", "the list of readers",
                           "p=messages/readers&mDBID=" + std::to_string(address.database) +
                               "&mDID=" + std::to_string(address.id),
                           "reader0");
  // The page covers all receivers of the message, so it is expected to grow with them.
  readers.is_linear = true;
  return {readers};
}

const bool kAdded = AddGrowth({"messages", 200, 100000, Prepare}) &&
                    AddGrowth({"readers", 50, 500, PrepareReaders});

}  // namespace
