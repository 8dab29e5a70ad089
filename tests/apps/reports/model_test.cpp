/*
 * Takes random steps on reports and mirrors each of them in plain sets and maps, then compares the
 * two. A step picks a report and an actor who has the right to it, sends the command, and updates
 * the model by the rules the program is expected to follow. Compare reads back each person's
 * lists, the calendar and the links on company cards. The model leans on the site's clock, which
 * stands still between the steps that pass time, so its time stamps equal the stored ones.
 */
#include <map>
#include <set>

#include "apps/address/cards.h"
#include "apps/comments/comment_thread.h"
#include "apps/reports/delivery.h"
#include "apps/reports/life_cycle.h"
#include "apps/users/membership.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/time_maps.h"
#include "office.h"
#include "server/stored.h"
#include "support/random_steps.h"

namespace {

using People = std::set<std::string>;
using testing::UnorderedElementsAreArray;

const std::vector<std::string> kPeople = {"taro", "hanako", "jiro", "ken"};

struct PlainReport {
  std::string author;
  int32_t day = 0;
  bool is_private = false;
  // Subscribers are those who hear of changes. That is a set of its own: a member may unsubscribe,
  // and a reader who is neither member nor notified may subscribe.
  People members, notify, subscribers;
  std::set<uint32_t> companies;
  // Of its creation or its last edit.
  int32_t edited = 0;
  struct Comment {
    uint32_t id;
    std::string author;
    int32_t time;
  };
  // In the order of writing, so the last element is the newest.
  std::vector<Comment> comments;

  bool Concerns(const std::string& who) const {
    return who == author || members.contains(who) || notify.contains(who);
  }
  bool IsOpenTo(const std::string& who) const { return !is_private || Concerns(who); }
};

struct PlainUser {
  // Both lists have the newest first, and their order is compared too.
  std::vector<uint32_t> received, sent;
  // When somebody else's doing last brought the report to this person, and when this person last
  // read it.
  std::map<uint32_t, int32_t> told, read;

  // Reading in the same second counts as having read: told at 100 and read at 100 is not new, but
  // told again at 160 is.
  bool IsNew(uint32_t id) const {
    return told.contains(id) && (!read.contains(id) || read.at(id) < told.at(id));
  }
};

class ReportSteps : public ReportOffice {
 protected:
  // Chooses a report and somebody who has that right to it, and takes the step.
  template <class Right, class Step>
  std::function<void()> With(Right has_right, Step step) {
    // The right and the step are copied because the function outlives this call. The report is a
    // reference into the model, so steps change it in place. Without reports, or if the chosen
    // person lacks the right, the step does nothing.
    return [=, this] {
      if (plain.empty()) return;
      auto& [id, report] = chance.Pick(plain);
      actor = chance.Pick(kPeople);
      if (std::invoke(has_right, report, actor)) step(id, report);
    };
  }
  void Do(uint32_t id, const char* method, const std::string& more = "") {
    Send(actor, Field("RID", id) + more, {method});
  }

  void Deliver(uint32_t id, const std::string& who) {
    PlainUser& user = users[who];
    // Nobody is told of their own doing, but the report still moves to the front of their list.
    if (who != actor) user.told[id] = site.GetTimeStamp();
    std::erase(user.received, id);
    user.received.insert(user.received.begin(), id);
  }
  void DeliverToAll(uint32_t id) {
    for (const std::string& who : plain[id].subscribers) Deliver(id, who);
  }
  // Ends the subscription and takes the report out of the person's lists. The time of reading is
  // kept, and counts again if the report is delivered later.
  void Withdraw(uint32_t id, const std::string& who) {
    plain[id].subscribers.erase(who);
    users[who].told.erase(id);
    std::erase(users[who].received, id);
  }
  // Has an effect on private reports alone, since an open one is open to everyone.
  void ShutOut(uint32_t id) {
    for (const std::string& who : kPeople) {
      if (!plain[id].IsOpenTo(who)) Withdraw(id, who);
    }
  }

  // Fills the actor's draft by chance, in the steps that pages take. Answers the last form.
  std::string Compose(const std::string& source, PlainReport& report) {
    Send(actor, source, {"ClearDraft", "InitDraft"});
    // Both picks may be the same person, which leaves one member.
    const People members = {chance.Pick(kPeople), chance.Pick(kPeople)};
    const People notify = chance.OneIn(3) ? People() : People{chance.Pick(kPeople)};
    // The tuples hold copies, so the earlier members and notified people are still at hand while
    // the report is being changed.
    for (const auto& [method, chosen, before] :
         {std::tuple{"SetDraftMember", members, report.members},
          {"SetDraftNotify", notify, report.notify}}) {
      std::string form;
      // OUT names everybody and SUID the chosen, so each form replaces the earlier choice instead
      // of adding to it.
      for (const std::string& who : kPeople) form += User("OUT", who);
      for (const std::string& who : chosen) {
        form += User("SUID", who);
        // Only people newly named become subscribers. Someone who was already named and has
        // unsubscribed stays unsubscribed after an edit.
        if (!before.contains(who)) report.subscribers.insert(who);
      }
      Send(actor, form, {method});
    }
    report.members = members;
    report.notify = notify;

    std::string form;
    report.companies.clear();
    for (const uint32_t id : companies) {
      form += Field("OUT", id);
      if (chance.OneIn(2)) report.companies.insert(id), form += Field("SCID", id);
    }
    Send(actor, form, {"SetDraftCompany"});

    // Four days for all reports, so that several often share a day.
    report.day = chance.Between(1, 4);
    report.is_private = chance.OneIn(2);
    report.edited = site.GetTimeStamp();
    form = source + "&Subject=S&SetDate=da.2024.5." + std::to_string(report.day) +
           (report.is_private ? "&Private=1" : "");
    // Posted by hand because Send has no way to carry an upload.
    site.Post(actor, [&] {
      AddArguments("SSID=report&" + form);
      if (chance.OneIn(2)) AddUpload(std::to_string(file_item).c_str(), "a.txt", "bytes");
      CallCommand("Report", "SetDraft");
    });
    return form;
  }

  void Enter() {
    actor = chance.Pick(kPeople);
    PlainReport report;
    report.author = actor;
    report.subscribers = {actor};
    // Compose sends its own requests and fills in the report; the form it answers goes along with
    // Entry once more.
    const uint32_t id = Send(actor, Compose("", report), {"Entry"}).GetDWord();
    plain[id] = report;
    // Needs the report in the model, as it looks up the subscribers there.
    DeliverToAll(id);
    users[actor].sent.insert(users[actor].sent.begin(), id);
  }

  void Delete(uint32_t id) {
    Do(id, "Delete");
    // The withdrawals and the look at the author must come before the report is erased, since
    // indexing the map afterwards would put an empty report back.
    for (const std::string& who : kPeople) Withdraw(id, who);
    std::erase(users[plain[id].author].sent, id);
    plain.erase(id);
  }

  void CompareUser(const std::string& who) {
    const PlainUser& user = users[who];
    Ids readable, news;
    for (const auto& [id, report] : plain) {
      if (report.IsOpenTo(who)) readable.push_back(id);
      if (user.IsNew(id)) news.push_back(id);
    }
    // Raises the number of rows so that a single page shows the whole relation. A relation that
    // does not exist yet counts as empty.
    const auto list_all = [](HObject* relation) {
      if (!relation) return Ids();
      relation->GetObject("RowSet")->SetProperty("Rows", 1000);
      return ListRows(relation->GetObject("RowSet"));
    };
    site.Get(who, [&] {
      HTarget& entry = HReportLogic::GetReportUser(site.GetUserId(who));
      EXPECT_EQ(ListRows(entry.GetRelation("Received")), user.received) << who;
      EXPECT_EQ(list_all(entry.GetRelation("Sent")), user.sent) << who;
      // The calendar must show this person exactly the reports they may read, in whatever order.
      EXPECT_THAT(list_all(reports::GetRoot().GetRelation("Calendar")),
                  UnorderedElementsAreArray(readable));
      EXPECT_THAT(ListRows(CallCommand("Personal", "GetNotifiedReportIdMap").GetObject()),
                  UnorderedElementsAreArray(news))
          << who;
      // Checked in one direction: what is listed as unread must have been told, but a told report
      // missing from the list is not noticed here.
      for (const uint32_t id : reports::GetUnreadList(site.GetUserId(who)).GetIds()) {
        EXPECT_TRUE(user.told.contains(id)) << who;
      }
    });
  }

  void CompareLinks() {
    auto& calendar = dynamic_cast<HDateRelation&>(HReportLogic::GetReportCalendar());
    EXPECT_EQ(calendar.GetProperty("Count").GetLong(), std::ssize(plain));
    for (const auto& [id, report] : plain) {
      EXPECT_TRUE(calendar.Contains(HDate(2024, 5, report.day), id));
    }
    for (const uint32_t company : companies) {
      std::vector<std::pair<uint32_t, int32_t>> expected, links;
      for (const auto& [id, report] : plain) {
        if (report.companies.contains(company)) expected.emplace_back(id, report.day);
      }
      // The link on the card carries a date of its own, so comparing pairs also shows whether an
      // edited date has reached the card.
      for (HObject* link : ListMembers(AddressLogic::FindCard(company)->GetObject("Reports"))) {
        links.emplace_back(link->GetProperty("RID").GetDWord(),
                           link->GetProperty("SetDate").GetDate().day);
      }
      EXPECT_THAT(links, UnorderedElementsAreArray(expected));
    }
  }

  void Compare() {
    for (const std::string& who : kPeople) CompareUser(who);
    site.Get("taro", [&] { CompareLinks(); });
  }

  Chance chance;
  std::map<uint32_t, PlainReport> plain;
  std::map<std::string, PlainUser> users;
  std::string actor;
  const Ids companies = {AddCompany("Asahi"), AddCompany("Hokuto")};
  const uint32_t file_item = AddItem("Type=File");
};

TEST_F(ReportSteps, ListsAndLinksFollowEveryStep) {
  // With calls each right through std::invoke, so member functions and a lambda serve alike.
  const auto reader = &PlainReport::IsOpenTo;
  const auto participant = &PlainReport::Concerns;
  const auto author = [](PlainReport& report, const std::string& who) {
    return report.author == who;
  };
  // An edit can make the report private and drop people at once. Those who can no longer see it
  // are withdrawn, and the remaining subscribers get it anew.
  const auto edit = [&](uint32_t id, PlainReport& report) {
    Send(actor, Compose(Field("RID", id), report), {"Modify"});
    ShutOut(id);
    DeliverToAll(id);
  };
  const auto hide = [&](uint32_t id, PlainReport& report) {
    site.Post(actor, [&] { HReportLogic::MakePrivate(id); });
    // Hiding a report that is already private does not count as an edit, whereas publishing below
    // sets the time even if the report was already open.
    if (!std::exchange(report.is_private, true)) report.edited = site.GetTimeStamp();
    ShutOut(id);
  };
  const auto publish = [&](uint32_t id, PlainReport& report) {
    Do(id, "Public");
    // Those who were shut out do not come back by this; they have to subscribe or be named again.
    report.is_private = false;
    report.edited = site.GetTimeStamp();
  };
  const auto toggle_notify = [&](uint32_t id, PlainReport& report) {
    const std::string& who = chance.Pick(kPeople);
    const bool is_removed = report.notify.erase(who);
    Do(id, is_removed ? "RemoveNotify" : "AddNotify", User("Notify", who));
    // Someone who could see a private report just because of being notified loses it here.
    if (is_removed) return ShutOut(id);
    report.notify.insert(who);
    report.subscribers.insert(who);
    Deliver(id, who);
  };
  // Changes who hears of later steps; the lists of received reports stay as they are.
  const auto toggle_subscription = [&](uint32_t id, PlainReport& report) {
    const bool is_removed = report.subscribers.erase(actor);
    Do(id, is_removed ? "Unsubscribe" : "Subscribe");
    if (!is_removed) report.subscribers.insert(actor);
  };
  const auto comment = [&](uint32_t id, PlainReport& report) {
    Do(id, "AddComment", "&Comment=Well");
    // No other request comes between, so the newest comment is the one just added.
    const uint32_t comment_id = site.Get(
        actor, [&] { return comments::FindNewestComment(reports::GetReport(id))->GetOID(); });
    report.comments.push_back({comment_id, actor, site.GetTimeStamp()});
    DeliverToAll(id);
  };
  const auto take_back = [&](uint32_t id, PlainReport& report) {
    // Finds the actor's oldest comment that still stands, which need not be the newest of the
    // report.
    const auto own = std::ranges::find(report.comments, actor, &PlainReport::Comment::author);
    if (own == report.comments.end()) return;
    Do(id, "DeleteComment", Field("CommentID", own->id));
    report.comments.erase(own);
    // The report's time falls back to its last edit or its newest remaining comment, whichever is
    // later. Edited at 100 with comments at 160 and 220, it drops to 160 without the second and to
    // 100 without both.
    const int32_t last =
        std::max(report.edited, report.comments.empty() ? 0 : report.comments.back().time);
    EXPECT_EQ(Tell(id, "MTime"), HValue::TimeStamp(last));
    // A subscriber told at 220 who read at 180 is set back to 160 and has nothing new any more.
    // The minimum keeps an earlier time from rising, and people who have unsubscribed keep theirs.
    for (const std::string& who : report.subscribers) {
      auto& told = users[who].told;
      if (told.contains(id)) told[id] = std::min(told[id], last);
    }
  };
  const auto read = [&](uint32_t id, PlainReport&) {
    Do(id, "Read");
    users[actor].read[id] = site.GetTimeStamp();
  };
  // Of these steps just "wait" moves the clock, so several steps often fall on one time stamp and
  // try the ties in the comparisons.
  chance.TakeSteps(300,
                   {{"enter", 2, [&] { Enter(); }},
                    {"edit", 4, With(participant, edit)},
                    {"hide", 2, With(participant, hide)},
                    {"publish", 2, With(participant, publish)},
                    {"notify", 4, With(participant, toggle_notify)},
                    {"subscribe", 4, With(reader, toggle_subscription)},
                    {"comment", 4, With(reader, comment)},
                    {"take back", 5, With(reader, take_back)},
                    {"read", 7, With(reader, read)},
                    {"delete", 4, With(author, [&](uint32_t id, PlainReport&) { Delete(id); })},
                    {"wait", 7, [&] { site.PassTime(60); }}},
                   [&] { Compare(); });

  // Deletes what is left, each report by its author. The first element is looked up afresh every
  // time, as deleting erases it.
  while (!plain.empty()) {
    actor = plain.begin()->second.author;
    Delete(plain.begin()->first);
  }
  Compare();
  // With the reports gone no file may remain, including those that edits have replaced.
  EXPECT_THAT(site.ListFiles("xn5/file/Report"), testing::IsEmpty());
}

}  // namespace
