/*
 * Takes 300 random steps on a set of reports and compares the site with a plain model of what
 * should have come of them. A step picks an actor and a report, sends the command, and changes the
 * model only if the model's own rules allow the command; Does also checks that the site agrees.
 * Deliver, TakeAway and ShutOutStrangers hold the rules that the steps share for boxes and news.
 * Compare then checks, as each user in turn, his boxes, his news and the calendar he can read, and
 * once the links of the cards.
 */
#include <algorithm>
#include <map>

#include "objectdb/model/record.h"
#include "objectdb/trees/btree_map.h"
#include "report_desk.h"
#include "support/random_steps.h"

namespace {

class ReportModel : public ReportDesk {
 protected:
  struct Report {
    uint32_t author;
    Text text;
    // Kept apart from the participants: one of them may unsubscribe, and a stranger may subscribe
    // while the report is public.
    IdSet subscribers = {};

    bool HasParticipant(uint32_t user) const {
      return user == author || text.members.contains(user) || text.readers.contains(user);
    }
    bool IsReadableBy(uint32_t user) const { return !text.is_private || HasParticipant(user); }
  };

  struct Person {
    IdList received;
    IdList sent;
    std::map<uint32_t, int32_t> told;
    std::map<uint32_t, int32_t> read;
  };

  IdSet PickSome(const IdSet& all) {
    IdSet some;
    std::ranges::copy_if(all, std::inserter(some, some.end()),
                         [&](uint32_t) { return chance.OneIn(3); });
    return some;
  }

  Text MakeUp() {
    Text text = {PickSome(everybody),
                 PickSome(everybody),
                 PickSome(cards),
                 chance.OneIn(2),
                 {2024, 5, chance.Between(8, 10)}};
    // PickSome may return nothing, so one member is added to have no report without any.
    text.members.insert(chance.Pick(everybody));
    return text;
  }

  void Deliver(uint32_t id, uint32_t user) {
    Person& person = people[user];
    // A report already in the box moves to its front: 7 delivered to {3, 7} gives {7, 3}. The
    // actor gets it too, but his own step is no news to him.
    std::erase(person.received, id);
    person.received.insert(person.received.begin(), id);
    if (user != actor) person.told[id] = site.GetTimeStamp();
  }

  void DeliverToSubscribers(uint32_t id) {
    for (const uint32_t user : reports.at(id).subscribers) Deliver(id, user);
  }

  void TakeAway(uint32_t id, uint32_t user) {
    reports.at(id).subscribers.erase(user);
    std::erase(people[user].received, id);
    people[user].told.erase(id);
  }

  void ShutOutStrangers(uint32_t id) {
    for (const uint32_t user : everybody) {
      if (!reports.at(id).IsReadableBy(user)) TakeAway(id, user);
    }
  }

  void Enter() {
    actor = chance.Pick(everybody);
    const Text text = MakeUp();
    const uint32_t id = Write(actor, text);
    Report& report = reports[id] = {actor, text};
    for (const uint32_t user : everybody) {
      if (report.HasParticipant(user)) report.subscribers.insert(user);
    }
    people[actor].sent.insert(people[actor].sent.begin(), id);
    DeliverToSubscribers(id);
  }

  void Edit(uint32_t id, Report& report) {
    if (!report.HasParticipant(actor)) return;
    const Text text = MakeUp();
    Begin(actor, id);
    Fill(actor, id, text);
    Call(actor, id, "Modify");
    // Only those new to a list are subscribed, so whoever was on it and has unsubscribed stays so;
    // moving from members to readers counts as new. The old text is still needed here and is
    // replaced afterwards.
    for (const auto list : {&Text::members, &Text::readers}) {
      for (const uint32_t user : text.*list) {
        if (!(report.text.*list).contains(user)) report.subscribers.insert(user);
      }
    }
    report.text = text;
    // Those who lose the right to read have to be out of the subscribers before the delivery.
    ShutOutStrangers(id);
    DeliverToSubscribers(id);
  }

  // Makes the call, and answers whether it was to go through.
  bool Does(uint32_t id, const char* method, bool may,
            std::initializer_list<RequestArgument> arguments = {}) {
    // Any error counts as a refusal, whatever its number.
    EXPECT_EQ(ErrorOf([&] { Call(actor, id, method, arguments); }) == 0, may) << method;
    return may;
  }

  void AddReader(uint32_t id, Report& report) {
    const uint32_t user = chance.Pick(everybody);
    if (!Does(id, "AddNotify", report.HasParticipant(actor), {{"Notify", user}})) return;
    // Adding somebody who is a reader already passes, but neither subscribes him again nor
    // delivers anything.
    if (!report.text.readers.insert(user).second) return;
    report.subscribers.insert(user);
    Deliver(id, user);
  }

  void RemoveReader(uint32_t id, Report& report) {
    const uint32_t user = chance.Pick(everybody);
    if (!Does(id, "RemoveNotify", report.HasParticipant(actor), {{"Notify", user}})) return;
    report.text.readers.erase(user);
    // Nobody is unsubscribed for leaving the list as such; a member, or anybody while the report
    // is public, keeps it in his box.
    ShutOutStrangers(id);
  }

  void Delete(uint32_t id, Report& report) {
    if (!Does(id, "Delete", actor == report.author)) return;
    // TakeAway looks the report up, so it is erased last; the reference must not be used
    // afterwards.
    for (const uint32_t user : everybody) TakeAway(id, user);
    std::erase(people[actor].sent, id);
    reports.erase(id);
  }

  // A step of somebody on one of the reports.
  std::function<void()> OnReport(std::function<void(uint32_t, Report&)> take) {
    return [this, take] {
      if (reports.empty()) return;
      actor = chance.Pick(everybody);
      auto& [id, report] = chance.Pick(reports);
      take(id, report);
    };
  }

  static int32_t GetTime(HObject* owner, const char* name, uint32_t id) {
    HRecord* times = owner ? AsRecord(owner->GetObject(name)) : nullptr;
    return times ? times->GetValueAt(id).GetLong() : 0;
  }

  static IdList ListRelated(HObject* owner, const char* name) {
    return ListIds(owner ? AsTarget(owner)->GetRelation(name) : nullptr);
  }

  void CompareBoxes(uint32_t user) {
    HMap* users = AsMap(GetRoot().GetObject("Users"));
    HObject* entry = users ? users->Seek(user) : nullptr;
    HObject* personal = GetCurrentSystem().GetObject("Personal")->GetObject("Report");
    Person& person = people[user];
    EXPECT_EQ(ListRelated(entry, "Received"), person.received);
    EXPECT_EQ(ListRelated(entry, "Sent"), person.sent);
    // Deleted reports are looked at too, so that a time left behind for one would show up as news.
    for (const uint32_t id : all_ids) {
      // A report never read has 0 as its time of reading. The comparison is strict: one read at
      // the very time it was told of is not new.
      const bool is_new = person.told.contains(id) && person.told[id] > person.read[id];
      EXPECT_EQ(GetTime(entry, "NTS", id) > GetTime(personal, "Read", id), is_new) << id;
    }
  }

  void CompareIndex(uint32_t user) {
    std::vector<std::pair<HDate, uint32_t>> readable;
    for (const auto& [id, report] : reports) {
      if (report.IsReadableBy(user)) readable.emplace_back(report.text.day, id);
    }
    HObject* index = AsTarget(&GetRoot())->GetRelation("Calendar");
    if (!index) return;
    HObject* rows = index->GetObject("RowSet");
    // A page of 1000 holds every report, as 300 steps write at most 300.
    rows->SetProperty("Rows", 1000);
    std::vector<std::pair<HDate, uint32_t>> listed;
    for (const uint32_t id : ListIds(rows)) {
      listed.emplace_back(FindReport(id)->GetProperty("SetDate").GetDate(), id);
    }
    // The order is checked by day alone, since reports often share one of three days, and the
    // contents are then compared regardless of order.
    EXPECT_TRUE(
        std::ranges::is_sorted(listed, std::greater(), [](const auto& row) { return row.first; }));
    EXPECT_THAT(listed, testing::UnorderedElementsAreArray(readable));
  }

  void CompareCards() {
    for (const uint32_t card : cards) {
      std::multimap<uint32_t, HDate> links;
      for (const auto& [id, report] : reports) {
        if (report.text.companies.contains(card)) links.emplace(id, report.text.day);
      }
      EXPECT_EQ(ListLinks(card), links);
    }
  }

  void Compare() {
    for (const auto& [id, report] : reports) all_ids.insert(id);
    for (const uint32_t user : everybody) {
      site.Get(user, [&] {
        CompareBoxes(user);
        CompareIndex(user);
        if (user == taro) CompareCards();
      });
    }
  }

  Chance chance;
  std::map<uint32_t, Report> reports;
  std::map<uint32_t, Person> people;
  IdSet all_ids;  // the deleted ones too
  uint32_t actor = 0;
};

TEST_F(ReportModel, BoxesNewsAndIndexesFollowEveryStep) {
  const auto publish = [&](uint32_t id, Report& report) {
    if (Does(id, "Public", report.HasParticipant(actor))) report.text.is_private = false;
  };
  const auto subscribe = [&](uint32_t id, Report& report) {
    if (Does(id, "Subscribe", report.IsReadableBy(actor))) report.subscribers.insert(actor);
  };
  // Allowed to everybody, even without a subscription. The report stays in the box, and only later
  // deliveries stop.
  const auto unsubscribe = [&](uint32_t id, Report& report) {
    if (Does(id, "Unsubscribe", true)) report.subscribers.erase(actor);
  };
  const auto comment = [&](uint32_t id, Report& report) {
    if (Does(id, "AddComment", report.IsReadableBy(actor), {{"Comment", "Seen"}})) {
      DeliverToSubscribers(id);
    }
  };
  const auto read = [&](uint32_t id, Report& report) {
    if (Does(id, "Read", report.IsReadableBy(actor))) people[actor].read[id] = site.GetTimeStamp();
  };
  // Time has to pass between steps, or no news would be later than a reading.
  chance.TakeSteps(
      300,
      {{"time passes", 4, [&] { site.PassTime(chance.Between(1, 100)); }},
       {"write", 1, [&] { Enter(); }},
       {"edit", 5, OnReport([&](uint32_t id, Report& report) { Edit(id, report); })},
       {"publish", 2, OnReport(publish)},
       {"add a reader", 2, OnReport([&](uint32_t id, Report& report) { AddReader(id, report); })},
       {"remove a reader", 3,
        OnReport([&](uint32_t id, Report& report) { RemoveReader(id, report); })},
       {"subscribe", 3, OnReport(subscribe)},
       {"unsubscribe", 3, OnReport(unsubscribe)},
       {"comment", 3, OnReport(comment)},
       {"read", 5, OnReport(read)},
       {"delete", 4, OnReport([&](uint32_t id, Report& report) { Delete(id, report); })}},
      [&] { Compare(); });
}

}  // namespace
