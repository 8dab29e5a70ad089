/*
 * Tests what hanako is told about letters and board entries, and when a notification ends.
 * Messages are made with the helpers of the base class, she opens them over a phone session, and
 * the outcome is read back as a list of unread news, as the history rows that reading leaves, or
 * as a count of notifications. ListNews and CountNotifications deliver to her first; ListHistory
 * does not, so it shows what earlier deliveries and visits brought about.
 */
#include "apps/messages/board/subscriptions.h"
#include "apps/messages/deletion.h"
#include "apps/messages/folders/element_flags.h"
#include "apps/messages/folders/trash.h"
#include "apps/messages/personal/receivers.h"
#include "apps/messages/unreached/message_notices.h"
#include "apps/notify/alerts/private_alerts.h"
#include "apps/notify/history/histories.h"
#include "apps/notify/notifications/reading.h"
#include "apps/notify/notifications/registry.h"
#include "apps/notify/storage.h"
#include "post_office.h"
#include "support/phone.h"

namespace {

class MessageNews : public PostOffice {
 protected:
  MessageNews() { phone.LogIn("hanako"); }

  Texts ListNews(const char* list) const {
    Deliver("hanako");
    return site.Get("hanako",
                    [&] { return Walk(CallCommand("Personal", list).GetObject(), "Subject"); });
  }

  // A board entry is found by its number alone, a letter needs its database too. The ten seconds
  // on either side keep the visit from sharing its second with what was sent before or comes
  // after.
  void Open(const MessageAddress& address) {
    const std::string id = std::to_string(address.id);
    site.PassTime(10);
    const Answer page = phone.Get(
        address.IsEntry()
            ? "p=board/view&BID=" + id
            : "page=MyFolderMessageView&mDBID=" + std::to_string(address.database) + "&mDID=" + id);
    EXPECT_EQ(page.error, 0);
    site.PassTime(10);
  }

  // Subject, text and operation of each entry of one of her histories.
  Texts ListHistory(const char* name) const {
    return site.Get("hanako", [&] {
      Texts rows;
      for (HObject* entry : notify::ListEntries(notify::FindPersonal({name, "Histories"}))) {
        rows.push_back(Text(entry, "HistorySubject") + "/" + Text(entry, "HistoryData") + "/" +
                       Text(entry, "HistoryOperation"));
      }
      return rows;
    });
  }

  // Takes the unchecked count first, in a reading request, then the checked one in a posting
  // request, and expects them to agree. A stale notification thus shows up as a difference between
  // the two.
  int32_t CountNotifications() const {
    Deliver("hanako");
    const auto count = [](int32_t validate) {
      return CallCommand("Alert", "Count", {validate, 0}).GetLong();
    };
    const int32_t unchecked = site.Get("hanako", [&] { return count(0); });  // the start page's
    EXPECT_EQ(site.Post("hanako", [&] { return count(1); }), unchecked);
    return unchecked;
  }

  Phone phone{site};
};

TEST_F(MessageNews, AMessageIsNewsUntilItIsOpenedAndAgainWhenOthersAnswer) {
  for (const Store kind : {Store::kMember, Store::kOlder}) {
    store = kind;
    const MessageAddress address = Send("taro", {hanako}, "Subject=plan&Data=text");
    EXPECT_TRUE(phone.Get("p=i").Shows("plan"));
    Open(address);
    EXPECT_THAT(ListNews("GetPrivateMessages"), IsEmpty());
    EXPECT_EQ(ListHistory("Notice").back(), "plan/text/0");

    // Her own answer is no news to her, and opening a letter that she wrote to taro adds no row,
    // so the last row is still that of the first notice.
    Follow("hanako", address, "own");
    EXPECT_THAT(ListNews("GetPrivateMessages"), IsEmpty());
    Open(address);
    Open(Send("hanako", {taro}, "Subject=hers"));
    EXPECT_EQ(ListHistory("Notice").back(), "plan/text/0");
    site.PassTime(1);
    Follow("taro", address, "answer");
    EXPECT_THAT(ListNews("GetPrivateMessages"), ElementsAre("plan"));
    Open(address);
    EXPECT_EQ(ListHistory("Notice").back(), "plan/answer/1");

    // Unsubscribing silences plain answers, but an answer that names her gets through and lands in
    // Mention instead of Notice.
    site.Post("hanako", [&] { UnsubscribeFolderElement(CopyOf(address).GetOID()); });
    Follow("taro", address, "unwanted");
    EXPECT_THAT(ListNews("GetPrivateMessages"), IsEmpty());
    Follow("taro", address, "for+you", {hanako});
    EXPECT_THAT(ListNews("GetPrivateMessages"), ElementsAre("plan"));
    Open(address);
    EXPECT_EQ(ListHistory("Mention").back(), "plan/for you/4");
    EXPECT_EQ(CountNotifications(), 0);
  }
}

TEST_F(MessageNews, MessagesThatWereReadHideNoOlderNews) {
  std::vector<MessageAddress> sent;
  for (int i = 0; i < 4; ++i, site.PassTime(1)) {
    sent.push_back(Send("taro", {hanako}, "Subject=m" + std::to_string(i)));
  }
  Deliver("hanako");
  for (int i = 1; i < 4; ++i) Open(sent[i]);
  // The three newer letters are read, so the list has to look past them to find m0. The answer
  // then brings m2 back, ahead of m0.
  EXPECT_THAT(ListNews("GetPrivateMessages"), ElementsAre("m0"));
  Follow("taro", sent[2], "answer");
  EXPECT_THAT(ListNews("GetPrivateMessages"), ElementsAre("m2", "m0"));
  Open(sent[0]);
  EXPECT_THAT(ListNews("GetPrivateMessages"), ElementsAre("m2"));
}

TEST_F(MessageNews, TheListGivesTheNewestTenAndEachMessageOnce) {
  for (int i = 0; i < 11; ++i, site.PassTime(1)) {
    Send("taro", {hanako}, "Subject=m" + std::to_string(i));
  }
  const MessageAddress own = Send("hanako", {hanako, taro}, "Subject=own");
  site.PassTime(1);
  Follow("taro", own, "answer");
  // Twelve letters exist and ten are listed, so m1 and m0 fall out. Her own letter, sent to
  // herself and then answered by taro, still takes one place.
  EXPECT_THAT(ListNews("GetPrivateMessages"),
              ElementsAre("own", "m10", "m9", "m8", "m7", "m6", "m5", "m4", "m3", "m2"));
}

TEST_F(MessageNews, ANotificationEndsWithItsFollowItsMessageOrItsCopy) {
  const MessageAddress entry = Post("taro", "CanFollow=1");
  const uint32_t follow = Follow("taro", entry, "look", {hanako});
  const MessageAddress withdrawn = Send("taro", {hanako}, "");
  const MessageAddress trashed = Send("taro", {hanako}, "");
  const MessageAddress left = Send("taro", {hanako, jiro}, "");
  // One mention and three letters make four; the entry itself adds nothing. The steps below take
  // them away one by one: dropped as a receiver, follow deleted, letter withdrawn, copy deleted.
  EXPECT_EQ(CountNotifications(), 4);
  site.Post("taro", [&] { ApplyDraftReceivers(CopyOf(left).GetOID(), left, Ids{jiro}); });
  EXPECT_EQ(CountNotifications(), 3);
  // jiro is no receiver of this letter, so naming him fails.
  EXPECT_EQ(ErrorOf([&] { Follow("taro", trashed, "a stranger", {jiro}); }), 13983);

  site.Post("taro", [&] { messages::DeleteFollow(entry, follow); });
  EXPECT_EQ(CountNotifications(), 2);
  site.Post("taro", [&] { messages::WithdrawMessage(withdrawn); });
  EXPECT_EQ(CountNotifications(), 1);
  site.Post("hanako", [&] { DeleteFolderElement(CopyOf(trashed).GetOID()); });
  EXPECT_EQ(CountNotifications(), 0);
}

TEST_F(MessageNews, AnEntryIsNewsForTheMembersOfItsBoxAndForWhoeverIsMentioned) {
  const MessageAddress sales =
      Post("taro", "Subject=sales&Data=text&CanFollow=1", site.GetGroupId("Sales"));
  const MessageAddress works = Post("jiro", "Subject=works&CanFollow=1", site.GetGroupId("Works"));
  const MessageAddress own = Post("hanako", "Subject=own");
  Post("taro",
       "Subject=waiting&SetPublish=1&PublishDate.Year=2025&PublishDate.Month=1&"
       "PublishDate.Day=1");
  // Nobody has named her in works yet, own is by herself, and the publishing date of waiting lies
  // ahead of the test's clock.
  EXPECT_THAT(ListNews("GetPublicMessages"), ElementsAre("sales"));
  Open(sales);
  Open(own);
  EXPECT_THAT(ListHistory("Notice"), ElementsAre("sales/text/0"));

  Follow("taro", sales, "more");
  site.PassTime(1);
  Follow("jiro", works, "help", {hanako});
  EXPECT_THAT(ListNews("GetPublicMessages"), ElementsAre("works", "sales"));
  Open(sales);
  Open(works);
  EXPECT_THAT(ListNews("GetPublicMessages"), IsEmpty());
  // Opening sales again replaced its row instead of adding one. The mention made works news too,
  // so it also has a row in Notice, with an empty text because it was posted without Data.
  EXPECT_THAT(ListHistory("Notice"), ElementsAre("sales/more/1", "works//0"));
  EXPECT_THAT(ListHistory("Mention"), ElementsAre("works/help/1"));
}

TEST_F(MessageNews, AMentionInAnEntryThatHasEndedKeepsTheTitleThatItTold) {
  const std::string term = "&SetFinish=1&FinishDate.Year=2024&FinishDate.Month=5&FinishDate.Day=2";
  const MessageAddress entry = Post("taro", "Subject=told&CanFollow=1" + term);
  Follow("taro", entry, "look", {hanako});
  EXPECT_EQ(CountNotifications(), 1);
  Follow("taro", entry, "again", {hanako});
  Deliver("hanako");
  // The term ends on 2 May, so the entry is over now. Its title changes after the delivery, and
  // the history still shows the title from before.
  site.SetTime({2024, 5, 3, 9, 0});
  site.Post("taro", [&] { GetMessageFor(entry).SetProperty("Subject", "later"); });
  site.Post("hanako", [&] { ReadMentionNotifications("Forum", entry.id); });
  EXPECT_THAT(ListHistory("Mention"), ElementsAre("told/look/1", "told/again/1"));

  // The clock goes back so that the follow falls within the term; once it is delivered, the term
  // runs out again.
  site.SetTime({2024, 5, 2, 9, 0});
  Follow("taro", entry, "more", {hanako});
  Deliver("hanako");
  site.SetTime({2024, 5, 3, 9, 0});
  // Asks for the checked count directly, since CountNotifications would also expect the unchecked
  // one to be equal.
  EXPECT_EQ(site.Post("hanako", [] { return CallCommand("Alert", "Count", {1, 0}); }), HValue(0));
}

TEST_F(MessageNews, ASimpleReplyTellsTheAuthorWhereItWasGiven) {
  const uint32_t sales = site.GetGroupId("Sales");
  const MessageAddress entry =
      Post("hanako", "Subject=news&CanFollow=1&SimpleReplyConfig=1&SimpleReplyEnable=1", sales);
  // Gives or withdraws taro's reply, then returns the links of the notifications that hanako has
  // for it. An error ends it before the delivery.
  const auto reply = [&](const MessageAddress& address, ReplyAction action) {
    site.Post("taro", [&] { messages::SetSimpleReply(address, {0, "ok", action}); });
    Deliver("hanako");
    return site.Get("hanako", [] {
      return Walk(notify::FindPersonal({"PrivateAlert", "SimpleReply", "Notifications"}), "URL");
    });
  };
  EXPECT_THAT(reply(entry, ReplyAction::kGive),
              ElementsAre("&GID=" + std::to_string(sales) + "&CID=0"));
  EXPECT_THAT(reply(entry, ReplyAction::kWithdraw), IsEmpty());
  EXPECT_EQ(ErrorOf([&] { reply(Send("hanako", {taro}, ""), ReplyAction::kGive); }), 10103);
}

TEST_F(MessageNews, TheLinkOfAKnownMessageLeadsToItsFollows) {
  const MessageAddress address = Send("taro", {hanako}, "Subject=plan");
  Deliver("hanako");
  const auto get_link = [&] {
    return site.Post("hanako", [&] {
      EXPECT_TRUE(BuildStoredMessageNotice(CopyOf(address)));
      HObject* notice = FindPrivateAlert("Message", address.database, address.id);
      return Text(notice, "URL") + Text(notice, "Suffix");
    });
  };
  const std::string link = get_link();
  // The number after mEID is left open here; the second link is compared with the whole of the
  // first instead.
  EXPECT_THAT(link, testing::StartsWith("&mDBID=" + std::to_string(address.database) +
                                        "&mDID=" + std::to_string(address.id) + "&mEID="));
  Open(address);
  // Once she has opened the letter, a rebuilt notice has the same link with an ending that points
  // to the follows.
  EXPECT_EQ(get_link(), link + "&dummy=1#Follow");
}

}  // namespace
