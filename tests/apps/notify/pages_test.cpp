/*
 * Asks for the phone's pages as taro and looks for texts and links in the HTML that comes back.
 * Items are put in behind the pages' back, by requests of hanako or by storing a received
 * notification, and the pages themselves take in the spool. Some tests then send a form or open a
 * link and compare the next page, or the stored list, with the one before. Office has set up the
 * installation before the phone logs in to it.
 */
#include "apps/notify/history/histories.h"
#include "apps/notify/notifications/external.h"
#include "apps/notify/notifications/kinds.h"
#include "apps/notify/notifications/simple_replies.h"
#include "apps/notify/office.h"
#include "support/phone.h"

namespace {

using testing::HasSubstr;
using testing::Not;

// The real program serves these pages, with the rows of the real applications.
class NotifyPages : public Office {
 protected:
  NotifyPages() { phone.LogIn("taro"); }

  void React(const char* key) const {
    // The key is also the subject, so a test can find the reaction on a page by its key. hanako
    // posts it because the owner's own reaction would not be reported.
    site.Post("hanako", [&] {
      PostSimpleReplyAlert({.item_key = key,
                            .users = {site.GetUserId("ken"), site.GetUserId("hanako")},
                            .subject = key,
                            .owner = taro,
                            .label = "いいね！"});
    });
  }

  uint32_t Receive() const {
    return site.Post("taro", [] {
      return StoreExternalNotify({.app_name = "Shop",
                                  .url = "javascript:alert(1)",
                                  .subject = "新しい注文",
                                  .time = 1,
                                  .receive_time = 1});
    });
  }

  // Compares by name and content, so a file that was added, removed or rewritten shows up.
  std::map<std::string, std::string> ReadStores() const {
    std::map<std::string, std::string> stores;
    for (const std::string& name : site.ListFiles("xn5/data"))
      stores[name] = site.Read("xn5/data/" + name);
    return stores;
  }

  Phone phone{site};
};

TEST_F(NotifyPages, TheStartPageTakesInNewsAndChangesNothingAtTheSecondLook) {
  EXPECT_THAT(phone.Get("p=i").page, Not(HasSubstr("1件")));
  React("r-1");
  Receive();
  const Answer start = phone.Get("p=i");
  EXPECT_THAT(start.page, HasSubstr("1件"));
  EXPECT_THAT(start.page, HasSubstr("新しい注文"));
  EXPECT_THAT(ListSpool(), testing::IsEmpty());

  const auto stores = ReadStores();
  // A minute passes so that a page which stores the time of its visit would be caught. The maps
  // are compared inside EXPECT_TRUE, which keeps a failure from printing whole stores.
  site.PassTime(60);
  EXPECT_EQ(phone.Get("p=i").error, 0);
  EXPECT_TRUE(ReadStores() == stores);
}

TEST_F(NotifyPages, AReactionLeadsToItsItemAndIsNewUntilItIsConfirmed) {
  const std::pair<const char*, std::string> links[] = {
      {"b-5", "board/view"},           {"c-3-44-6", "db/record"},  {"m-2-19", "messages/view"},
      {"p-11-2", "projects/document"}, {"r-12-3", "reports/view"}, {"s-8", "schedule/event"},
  };
  for (const auto& link : links) React(link.first);
  const std::string page = phone.Get("p=notify/replies").page;
  // The & ends the page's name, so a longer name does not match; it also fits the &amp; of the
  // HTML.
  for (const auto& link : links) EXPECT_THAT(page, HasSubstr("p=" + link.second + "&"));
  EXPECT_THAT(page, HasSubstr("mDBID=2&amp;mDID=19&amp;Via=notify/replies\""));
  EXPECT_THAT(page, HasSubstr("いいね！ 2人 ・ hanako、ken"));

  site.PassTime(60);
  React("r-13");
  // r-13 is still in the spool when the confirmation arrives. The six earlier reactions are
  // confirmed, and the one 新着 left on the page stands before r-13.
  const std::string confirmed = phone.Post("p=notify/replies&Confirm=1").page;
  EXPECT_LT(confirmed.find("新着"), confirmed.find("r-13"));
  EXPECT_EQ(confirmed.find("新着"), confirmed.rfind("新着"));
}

TEST_F(NotifyPages, NameEachKindAndKnowThePageOfItsItems) {
  site.Write("xn5/page/mobile/kind.html",
             "% include \"_kit\"\n% Gate(\"Basic\")\n% include \"notify/_kit\"\n"
             "[{{ ApplicationText(Letter) }}][{{ ItemTarget(Letter, 5, 6) }}]");
  for (const notify::Kind& kind : notify::GetKinds()) {
    const std::string page = phone.Get(std::string("p=kind&Letter=") + kind.letter).page;
    // An empty name or target would give [], which the pattern does not accept.
    EXPECT_THAT(page, testing::ContainsRegex("\\[[^]]+\\]\\[[^]]+\\]")) << kind.name;
  }
}

TEST_F(NotifyPages, TheListIsPagedAndClearsWhatIsTickedButNoWorkflow) {
  for (int event = 1; event <= 16; ++event) {
    site.PassTime(1);
    site.Post("hanako", [&] { Mention(HString::Formatted("s-%d-d", event)); });
  }
  // A page holds fifteen, newest first: s-16-d down to s-2-d here, and s-1-d at offset 15.
  const std::string page = phone.Get("p=notify/list").page;
  EXPECT_LT(page.find("about s-16-d"), page.find("about s-2-d"));
  EXPECT_THAT(page, Not(testing::AnyOf(HasSubstr("about s-1-d"), HasSubstr("schedule/event"))));
  EXPECT_THAT(phone.Get("p=notify/list&Offset=15").page, HasSubstr("about s-1-d"));

  site.Post("hanako", [&] { Mention("w-1-0"); });
  ReadSpool();
  // Three of the seventeen are ticked, but w-1-0 has to stay, so fifteen are left: s-2-d at index
  // 0, s-15-d at 13 and w-1-0 at 14.
  phone.Send("POST", "p=notify/list&Clear=1&Item=s-16-d&Item=s-1-d&Item=w-1-0");
  const Texts left = ListNotified("Key");
  EXPECT_EQ(left.size(), 15u);
  EXPECT_EQ(left.front() + " " + left[13] + " " + left.back(), "s-2-d s-15-d w-1-0");
}

TEST_F(NotifyPages, EachItemStandsOnceWithItsNewestInWhateverOrderTheyCame) {
  // The clock runs back between posts, so arrival and time disagree. Item 5 is shown by s-5-d-2 of
  // minute 6, while item 10 keeps s-10-d of minute 10 although s-10-d-1 came later. By their
  // newest times the items stand 10, 7, 5.
  for (const auto& [minute, key] :
       {std::pair{5, "s-5-d"}, {10, "s-10-d"}, {7, "s-7-d"}, {6, "s-5-d-2"}, {6, "s-10-d-1"}}) {
    site.SetTime({2024, 5, 1, 9, minute});
    site.Post("hanako", [&] { Mention(key); });
    ReadSpool();
  }
  const std::string page = phone.Get("p=notify/list").page;
  EXPECT_LT(page.find("about s-10-d"), page.find("about s-7-d"));
  EXPECT_LT(page.find("about s-7-d"), page.find("about s-5-d-2"));
  // The shorter text is the beginning of the longer one, so equal positions mean that s-5-d has no
  // row further up.
  EXPECT_EQ(page.find("about s-5-d"), page.find("about s-5-d-2"));
  EXPECT_THAT(page, Not(HasSubstr("about s-10-d-1")));

  // Clearing the row removes the older s-5-d with it. What is left keeps the order of arrival.
  phone.Send("POST", "p=notify/list&Clear=1&Item=s-5-d-2");
  EXPECT_THAT(ListNotified("Key"), testing::ElementsAre("s-10-d", "s-7-d", "s-10-d-1"));
}

TEST_F(NotifyPages, OpeningAReceivedNotificationMovesItIntoTheHistory) {
  const std::string target = "p=notify/received&ID=" + std::to_string(Receive());
  EXPECT_THAT(phone.Get("p=notify/received").page, HasSubstr("新しい注文"));
  EXPECT_THAT(phone.Get("p=notify/history").page, Not(HasSubstr("新しい注文")));

  const std::string opened = phone.Get(target).page;
  // The address may be shown as text but must not become a link.
  EXPECT_THAT(opened, HasSubstr("javascript:"));
  EXPECT_THAT(opened, Not(HasSubstr("href=\"javascript:")));
  EXPECT_THAT(phone.Get("p=notify/received").page, Not(HasSubstr("新しい注文")));
  EXPECT_THAT(phone.Get("p=notify/history").page, HasSubstr("新しい注文"));

  // The number belongs to taro's own store, so another user gets an error for it.
  Phone other(site);
  other.LogIn("hanako");
  EXPECT_EQ(other.Get(target).error, 501);
}

TEST_F(NotifyPages, TheHistoryLeadsToEachKindOfItem) {
  using enum HistoryDataType;
  const std::tuple<HistoryDataType, const char*, std::string> cases[] = {
      {kCalendarMemo, "X", "schedule/memos"},
      {kWorkFlow, "X", "workflow/view"},
      {kMessage, "mDID", "messages/view"},
      {kMail, "X", "mail/read"},
      {kReport, "X", "reports/view"},
      {kForum, "X", "board/view"},
      {kFile, "X", "files/file"},
      {kCalendar, "X", "schedule/event"},
      {kProject, "DID", "projects/document"},
      {kProject, "TID", "projects/task"},
      {kLibrary, "X", "db/record"},
  };
  // These two types have no case. With the ten different types of the cases they must make up
  // kTypeCount, so a type added to the enumeration fails here until it gets a case. kProject has
  // two cases because DID leads to a document and TID to a task.
  std::set<HistoryDataType> types = {kAgent, kNotify};
  for (const auto& each : cases) types.insert(std::get<HistoryDataType>(each));
  ASSERT_EQ(types.size(), static_cast<size_t>(kTypeCount)) << "a case is missing";
  site.Post("taro", [&] {
    for (const auto& [type, parameter, page] : cases) {
      HNoticeHistory& entry =
          GetMentionHistoryList().AddHistory({.type = type, .oid = 5, .id1 = 6});
      entry.SetProperty(parameter, 6);
      if (type == kWorkFlow) entry.SetProperty("Result", "SentBack");
    }
  });
  const std::string history = phone.Get("p=notify/history&Kind=Mention&Sort=HistorySubject").page;
  for (const auto& [type, parameter, page] : cases)
    EXPECT_THAT(history, HasSubstr("p=" + page + "&"));
  EXPECT_THAT(history, HasSubstr("ワークフロー ・ 差し戻し"));
}

}  // namespace
