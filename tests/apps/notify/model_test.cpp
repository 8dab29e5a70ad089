/*
 * Checks the stored notifications, simple replies and histories of taro against a plain model made
 * of standard containers. A random step sends real requests and changes the model in parallel.
 * What is posted waits in four containers, as it does in the spool, until the step that reads the
 * spool moves it to the lists of what taro has stored. After every step another request compares
 * both sides, so a change of behaviour needs the same change in the model.
 */
#include <algorithm>
#include <map>
#include <set>

#include "apps/notify/alerts/private_alerts.h"
#include "apps/notify/history/histories.h"
#include "apps/notify/notifications/counts.h"
#include "apps/notify/notifications/reading.h"
#include "apps/notify/notifications/simple_replies.h"
#include "apps/notify/office.h"
#include "foundation/page_state.h"
#include "server/stored.h"
#include "support/random_steps.h"

namespace {

using notify::Application;
using testing::UnorderedElementsAreArray;

struct Item {
  Application application;
  const char* name;
  std::string key;  // up to the comment's number
  uint32_t id;
  uint32_t sub_id = 0;
};

// Ids overlap between items, such as 1/1, 1/2 and 2/1 in the library, so a lookup that ignores one
// of them finds too much. The names forum and WORKFLOW must be found in spite of their case.
const Item kItems[] = {
    {Application::kForum, "Forum", "b-1", 1},
    {Application::kForum, "forum", "b-2", 2},
    {Application::kLibrary, "Library", "c-1-1", 1, 1},
    {Application::kLibrary, "Library", "c-1-2", 1, 2},
    {Application::kLibrary, "Library", "c-2-1", 2, 1},
    {Application::kMessage, "Message", "m-0-1", 0, 1},
    {Application::kMessage, "Message", "m-1-1", 1, 1},
    {Application::kProject, "Project", "p-1-2", 1, 2},
    {Application::kReport, "Report", "r-1", 1},
    {Application::kSchedule, "Schedule", "s-1-f", 1},
    {Application::kPhoneMemo, "PhoneMemo", "t-1", 1},
    {Application::kWorkFlow, "WORKFLOW", "w-1", 1},
};

// The key of the item that a validating request finds deleted.
struct Deleted {
  std::string key;
};

const notify::Row kRow = {
    .is_valid =
        [](HObject& entry) {
          // The hyphen ends the number, so b-1 covers b-1-0 but would not cover b-10-0.
          return !TextOf(&entry, "Key").starts_with(GetPageState<Deleted>().key + "-");
        },
    .add_notification_history =
        [](HObject& entry) {
          return &GetMentionHistoryList().AddHistory(
              notify::DescribeNotification(entry, HistoryDataType::kReport, 1));
        },
    .add_history =
        [](HNoticeHistoryList& list, const notify::OpenedItem& item) {
          return &list.AddHistory({.type = HistoryDataType::kMail, .oid = item.id});
        },
};

// Every step is a request of its own, so all is loaded anew each time.
class NotificationModel : public Office {
 protected:
  struct Notification {
    const Item* item;
    std::string key;
    std::string text;
    std::string creator;
    // The key alone decides, so a new mention of the same comment finds the older one though its
    // text or creator differs.
    bool operator==(const Notification& other) const { return key == other.key; }
  };
  struct Reply {
    std::string key;
    size_t count;
    int32_t time;
  };

  NotificationModel() {
    for (const Item& item : kItems) notify::GetRow(item.application) = kRow;
    // OpenItem also adds a mail history, and no item belongs to that application.
    notify::GetRow(Application::kMail) = kRow;
  }

  // Twelve items with three comments each leave 36 keys, few enough for mentions and withdrawals
  // to meet; the random text tells two versions of a mention apart.
  Notification PickMention() {
    const Item& item = chance.Pick(kItems);
    return {&item, item.key + "-" + std::to_string(chance.Below(3)),
            std::to_string(chance.Below(1'000'000)), chance.OneIn(2) ? "hanako" : "jiro"};
  }

  void PostMention() {
    const Notification mention = PickMention();
    site.Post(mention.creator, [&] { Mention(mention.key, 7, mention.text); });
    // A newer mention cancels a withdrawal that still waits. Withdraw need not erase the mention
    // in turn, because TakeMentions applies the withdrawals after the mentions.
    withdrawals.erase(mention.key);
    mentions.insert_or_assign(mention.key, std::pair(site.GetTimeStamp(), mention));
  }

  void Withdraw() {
    const std::string key = PickMention().key;
    site.Post("hanako", [&] { PostMentionDeleteAlerts(key, 7, std::vector{taro}); });
    withdrawals.insert(key);
  }

  void React() {
    const std::string key = chance.Pick(kItems).key;
    // Taro is listed one to five times, which varies the count without further users.
    const std::vector<uint32_t> users(static_cast<size_t>(chance.Between(1, 5)), taro);
    site.Post("ken",
              [&] { PostSimpleReplyAlert({.item_key = key, .users = users, .owner = taro}); });
    reactions.insert_or_assign(key, Reply{key, users.size(), site.GetTimeStamp()});
  }

  void TakeBack() {
    const std::string key = chance.Pick(kItems).key;
    site.Post("ken", [&] { PostSimpleReplyDeleteAlert(key, 0, taro); });
    // The other way round than with mentions: taking back drops a waiting reaction at once, while
    // a reaction posted later stands, as TakeReactions handles taken_back first.
    reactions.erase(key);
    taken_back.insert(key);
  }

  void Confirm() {
    site.Post("taro", ConfirmSimpleReplyNotifications);
    new_replies = 0;
    confirmed = site.GetTimeStamp();
  }

  void TakeMentions() {
    std::multimap<int32_t, Notification> by_time;
    // Sorts by time. Equal times keep the order of the keys, since a multimap puts equal elements
    // behind one another and the source is a map.
    for (const auto& [key, mention] : std::exchange(mentions, {})) by_time.insert(mention);
    for (auto [time, mention] : by_time) {
      if (const auto known = std::ranges::find(list, mention); known != list.end()) {
        // A repeated mention moves to the end with its new text but keeps the first creator.
        mention.creator = known->creator;
        list.erase(known);
      }
      list.push_back(mention);
    }
    // Taken before the withdrawals are applied, because a withdrawn mention has used an entry too,
    // and CompareRegistry counts the entries ever needed.
    most = std::max(most, list.size());
    std::erase_if(list, [&](const Notification& each) { return withdrawals.contains(each.key); });
    withdrawals.clear();
  }

  void TakeReactions() {
    for (const std::string& key : std::exchange(taken_back, {})) {
      const auto known = std::ranges::find(replies, key, &Reply::key);
      if (known == replies.end()) continue;
      // The time of posting decides: a reply from before the last confirmation does not lower the
      // number. The check against 0 is needed for one posted in the same second as the
      // confirmation, which has already reset the number.
      if (known->time >= confirmed && new_replies > 0) --new_replies;
      replies.erase(known);
    }
    std::multimap<int32_t, Reply> by_time;
    for (const auto& [key, reply] : std::exchange(reactions, {}))
      by_time.emplace(reply.time, reply);
    for (const auto& [time, reply] : by_time) {
      const auto known = std::ranges::find(replies, reply.key, &Reply::key);
      // A known reply counts as new again if it is older than the confirmation: confirmed at 100,
      // a known one of 90 adds 1, while one of 120 adds nothing.
      if (known == replies.end() || known->time < confirmed) ++new_replies;
      if (known != replies.end()) replies.erase(known);
      replies.insert(replies.begin(), reply);
    }
  }

  void OpenItem() {
    const Item& item = chance.Pick(kItems);
    const auto mail = static_cast<uint32_t>(chance.Between(1, 9));
    site.Post("taro", [&] {
      CallCommand("Alert", "ReadMention", {item.name, item.id, item.sub_id});
      CallCommand("History", "AddPersonalNoticeHistory", {"mail", mail});
    });
    for (const Notification& each : list) {
      // Items are told apart by address, so Pick has to return a reference into kItems.
      if (each.item == &item) mention_history.push_back(each.text);
    }
    std::erase_if(list, [&](const Notification& each) { return each.item == &item; });
    // A mail that is already listed moves to the end instead of appearing twice.
    std::erase(notice_history, std::to_string(mail));
    notice_history.push_back(std::to_string(mail));
  }

  void Validate() {
    const Item& item = chance.Pick(kItems);
    site.Post("taro", [&] {
      GetPageState<Deleted>().key = item.key;
      CallCommand("Alert", "Count", {1, 0});
    });
    // Notifications of a deleted item vanish without an entry in the mention history, unlike those
    // of an opened item.
    std::erase_if(list, [&](const Notification& each) { return each.item == &item; });
  }

  template <class Things, class Projection>
  static Texts Tell(const Things& things, Projection projection) {
    Texts texts;
    for (const auto& thing : things) texts.push_back(std::invoke(projection, thing));
    return texts;
  }

  void CompareRegistry() const {
    HContainerList& stored = GetNotificationList();
    EXPECT_EQ(Walk(&stored, "Key"), Tell(list, &Notification::key));
    EXPECT_EQ(Walk(&stored, "Data"), Tell(list, &Notification::text));
    EXPECT_EQ(Walk(&stored, "Creator"), Tell(list, &Notification::creator));

    HMap& key_map = GetNotificationKeyMap(GetMentionObject());
    EXPECT_EQ(TextOf(GetMentionObject().GetRelation("KeyMap"), "Count"),
              std::to_string(list.size()));
    std::set<const Item*> items;
    for (const Notification& each : list) {
      items.insert(each.item);
      // The 7 is the number that PostMention and Withdraw pass. The key map has it at the end of
      // the key, while the Key property compared above goes without.
      HTarget* entry = FindEntry(&key_map, HString(each.key + "-7"));
      ASSERT_TRUE(entry) << each.key;
      EXPECT_EQ(entry->GetRelation("Library") != nullptr, each.key.starts_with('c'));
      EXPECT_EQ(entry->GetProperty("BID").IsEmpty(), !each.key.starts_with('b'));
    }
    for (const Item& item : kItems) {
      EXPECT_EQ(std::ssize(FindNotifications(item.name, item.id, item.sub_id)),
                std::ranges::count(list, &item, &Notification::item));
    }
    // Counts items and not comments, so three mentions in one item make 1.
    EXPECT_EQ(CountNotifications(NotificationCheck::kNone, 0), std::ssize(items));

    const std::vector<HObject*> spare = notify::ListEntries(&GetOldNotificationList());
    // Entries are put aside and used again. Those in use and those put aside therefore add up to
    // the greatest length the list has had: after 5 at most and 2 now, 3 are spare.
    EXPECT_EQ(spare.size() + list.size(), most);
    for (HObject* entry : spare) EXPECT_TRUE(AsTarget(entry)->GetProperties().IsEmpty());
  }

  void CompareRepliesAndHistories() const {
    HObject* root = GetPrivateAlertRoot().GetObject("SimpleReply");
    HObject* stored = root ? root->GetObject("Notifications") : nullptr;
    EXPECT_EQ(Walk(stored, "Key"), Tell(replies, &Reply::key));
    EXPECT_EQ(Walk(stored, "Count"),
              Tell(replies, [](const Reply& reply) { return std::to_string(reply.count); }));
    // Before the first reply there may be no root, which stands for 0 new ones.
    EXPECT_EQ(root ? root->GetProperty("NumOfNew").GetLong() : 0, new_replies);

    // The mentions of one item go over together, so their order is left open here, while the
    // notices below have to match in order.
    EXPECT_THAT(Walk(&GetMentionHistoryList(), "HistoryData"),
                UnorderedElementsAreArray(mention_history));
    EXPECT_EQ(Walk(&GetHistoryList("Notice"), "HistoryOID"), notice_history);
  }

  Chance chance;
  // What waits in the spool.
  std::map<std::string, std::pair<int32_t, Notification>> mentions;
  std::set<std::string> withdrawals;
  std::map<std::string, Reply> reactions;
  std::set<std::string> taken_back;
  // What taro has stored.
  std::vector<Notification> list;
  size_t most = 0;
  std::vector<Reply> replies;
  int32_t new_replies = 0;
  int32_t confirmed = 0;
  Texts mention_history;
  Texts notice_history;
};

TEST_F(NotificationModel, AgreesAfterEveryStep) {
  chance.TakeSteps(
      700,
      {
          {"mention", 10, [&] { PostMention(); }},
          {"withdraw", 3, [&] { Withdraw(); }},
          {"react", 4, [&] { React(); }},
          {"take back", 2, [&] { TakeBack(); }},
          {"confirm", 1, [&] { Confirm(); }},
          {"read the spool", 4, [&] { ReadSpool(), TakeMentions(), TakeReactions(); }},
          {"open an item", 2, [&] { OpenItem(); }},
          {"validate", 1, [&] { Validate(); }},
          {"let time pass", 3, [&] { site.PassTime(chance.Between(1, 60)); }},
      },
      [&] { site.Get("taro", [&] { CompareRegistry(), CompareRepliesAndHistories(); }); });
}

}  // namespace
