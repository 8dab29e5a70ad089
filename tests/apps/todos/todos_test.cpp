/*
 * Drives to-dos through server requests and checks lists, forms, finishing and upgrading. The
 * random test keeps a plain map of what ought to be stored: a step changes the server and the map
 * alike, then both are asked the same random questions and their answers compared. The other tests
 * fix single rules with chosen values. The installation's clock is set by hand, so the day on
 * which a to-do is finished is known beforehand.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <tuple>

#include "apps/todos/categories.h"
#include "apps/todos/finished_list.h"
#include "apps/todos/open_list.h"
#include "apps/todos/todo.h"
#include "objectdb/trees/number_maps.h"
#include "server/named_objects.h"
#include "support/installation.h"
#include "support/random_steps.h"

namespace {

using Ids = std::vector<uint32_t>;

class ToDos : public testing::Test {
 protected:
  ToDos() { site.SetTime({2024, 5, 10, 9, 0}); }

  // Days are those of May; 0 is none.
  static HDate Day(int32_t day) { return day ? HDate(2024, 5, day) : HDate(); }
  // Takes the ids in the order of the collection's own iterator, so the filters, order and page
  // set on a list show in the result.
  static Ids Walk(HObject& list) {
    Ids ids;
    for (HIterator* walk = AsCollection(&list)->GetIterator(); walk->HasNext();) {
      ids.push_back(walk->Next()->GetOID());
    }
    return ids;
  }
  HValue Send(const char* method, const std::string& form, const char* account = "taro") const {
    return site.Post(account, [&] {
      AddArguments(form);
      return CallCommand("ToDo", method);
    });
  }
  HValue Read(uint32_t id, const char* key) const {
    return site.Get("taro", [&] { return ToDoGetItem(id).GetProperty(key); });
  }

  Installation site{ListUsers({"taro", "hanako"})};
};

class RandomToDos : public ToDos {
 protected:
  // Days are numbers in May: due is 0 without a limit, and finished is 0 while the to-do is open.
  struct Item {
    std::string name, category;
    int32_t due, priority;
    int32_t finished = 0;
  };
  // An empty text, priority -1 and a day of 0 set no condition.
  struct Query {
    std::string category, text;
    int32_t priority, first_day, last_day;
  };

  Item MakeItem() {
    return {chance.Pick(kNames), chance.Pick(kCategories), chance.Below(5), chance.Below(3)};
  }
  static ToDoFields ToFields(const Item& item) {
    return {item.name, item.category, Day(item.due), item.priority};
  }
  // Also an id that is gone.
  uint32_t PickId() { return items.empty() || chance.OneIn(10) ? 9999 : chance.Pick(items).first; }

  void Enter() {
    const Item item = MakeItem();
    items[site.Post("taro", [&] { return ToDoEntry(ToFields(item)); })] = item;
  }
  // An id that is gone must give 501 and change nothing. Saving as open clears the day of
  // finishing, since the new item starts with 0; saving as finished keeps an earlier day.
  void Modify() {
    const uint32_t id = PickId();
    Item item = MakeItem();
    const ToDoState state = chance.OneIn(2) ? ToDoState::kFinished : ToDoState::kOpen;
    EXPECT_EQ(ErrorOf([&] { site.Post("taro", [&] { ToDoModify(id, ToFields(item), state); }); }),
              items.contains(id) ? 0 : 501);
    if (!items.contains(id)) return;
    if (state == ToDoState::kFinished)
      item.finished = items[id].finished ? items[id].finished : today;
    items[id] = item;
  }
  void Finish() {
    // The two ids may be equal or gone, and neither is an error. A to-do that was finished before
    // keeps its first day.
    const Ids ids{PickId(), PickId()};
    site.Post("taro", [&] { ToDoSetFinishList(ids, ToDoState::kFinished); });
    for (auto& [id, item] : items) {
      if (std::ranges::count(ids, id) && !item.finished) item.finished = today;
    }
  }
  void Delete() {
    const Ids ids{PickId(), PickId()};
    site.Post("taro", [&] { ToDoDeleteList(ids); });
    for (const uint32_t id : ids) items.erase(id);
  }

  Query MakeQuery() {
    // The second parameter takes the type of the first, so one lambda serves texts and numbers.
    const auto sometimes = [&](auto value, decltype(value) otherwise) {
      return chance.OneIn(3) ? value : otherwise;
    };
    return {sometimes(chance.Pick(kCategories), ""), sometimes(chance.Pick(kWords), ""),
            sometimes(chance.Below(3), -1), sometimes(chance.Between(1, 3), 0), chance.Below(5)};
  }
  static void Apply(const Query& query, HObject& list) {
    list.SetProperty("Category", HString(query.category));
    list.SetProperty("SearchText", HString(query.text));
    list.SetProperty("SearchPriority", query.priority);
    list.SetProperty("SearchSetDate", Day(query.first_day));
    list.SetProperty("SearchEndDate", Day(query.last_day));
    AsVector(list.GetObject("SearchItems"))->Add("Name");
  }
  Ids Select(const Query& query, bool finished) const {
    Ids ids;
    for (const auto& [id, item] : items) {
      const int32_t day = finished ? item.finished : item.due;
      if ((item.finished != 0) != finished || item.name.find(query.text) == std::string::npos)
        continue;
      if (!query.category.empty() && item.category != query.category) continue;
      if (query.priority != -1 && item.priority != query.priority) continue;
      // The range counts only when both days are given. A to-do without a limit has day 0 and
      // falls outside such a range, as the first day is then at least 1. A range that runs
      // backwards, such as 3 to 2, selects nothing.
      if (query.first_day && query.last_day && (day < query.first_day || day > query.last_day))
        continue;
      ids.push_back(id);
    }
    return ids;
  }

  // An open to-do has no day of finishing, so only its other key counts in the last three orders.
  std::tuple<int32_t, int32_t, int64_t> GetSortKey(std::string_view order, uint32_t id) const {
    const Item& item = items.at(id);
    const auto category =
        static_cast<int32_t>(std::ranges::find(kCategories, item.category) - kCategories);
    // 99 is later than any day used here, so to-dos without a limit come last.
    const int32_t due = item.due ? item.due : 99;
    // Higher priorities come first, hence the minus. Between equals the higher id comes first; it
    // is widened before the minus because an unsigned number would wrap.
    if (order == "limit") return {due, -item.priority, -int64_t{id}};
    if (order == "priority") return {-item.priority, due, -int64_t{id}};
    // Both "name" and "endname" sort by category; "enddate" and "endpriority" fall back to
    // priority.
    return {order.ends_with("name") ? category : -item.priority, 0, -int64_t{id}};
  }

  void CompareOpen(const Query& query) {
    const char* order = chance.Pick(kOrders);
    Ids expected = Select(query, false);
    std::ranges::sort(expected, {}, [&](uint32_t id) { return GetSortKey(order, id); });
    HToDoRelation& list = ToDoGetCurrentRelation();
    Apply(query, list);
    list.SetProperty("Sort", order);
    // An order that is not known must leave the former one in force.
    list.SetProperty("Sort", "unknown");
    EXPECT_EQ(list.GetProperty("GetCount").GetLong(), std::ssize(expected));

    Ids joined;
    list.SetProperty("Condition", 1);
    // A walk may run past the page, so at most three ids of it are kept. Seven to-dos are read at
    // 0, 3 and 6 as 3 + 3 + 1; six are read at the same positions, and the last walk must find
    // nothing.
    for (int32_t position = 0; position <= std::ssize(expected); position += 3) {
      list.SetProperty("Position", position);
      const Ids rest = Walk(list);
      joined.insert(joined.end(), rest.begin(), rest.begin() + std::min<size_t>(rest.size(), 3));
    }
    EXPECT_EQ(joined, expected) << order;
  }

  // Goes from page to page as a reader would: Next and NID of one page become Head and HID of the
  // following one, until NID is empty. Only the last page may be short.
  void CompareFinished(const Query& query) {
    HObject& rows = *ToDoGetHistoryRelation().GetObject("RowSet");
    Apply(query, rows);
    rows.SetProperty("Rows", 3);
    Ids joined;
    for (bool has_more = true; has_more;) {
      const Ids page = Walk(rows);
      joined.insert(joined.end(), page.begin(), page.end());
      const HValue next = rows.GetProperty("Next"), next_id = rows.GetProperty("NID");
      has_more = !next_id.IsEmpty();
      EXPECT_TRUE(!has_more || page.size() == 3);
      rows.SetProperty("Head", next);
      rows.SetProperty("HID", next_id);
    }
    // Within a day the order is left open, so only the days are compared, equal ones allowed. The
    // ids are then sorted because Select lists them in the rising order of the map; one lost or
    // repeated between pages breaks the equality.
    EXPECT_TRUE(std::ranges::is_sorted(joined, std::greater(),
                                       [&](uint32_t id) { return items.at(id).finished; }));
    std::ranges::sort(joined);
    EXPECT_EQ(joined, Select(query, true));
  }

  static constexpr const char* kNames[] = {"call Sato", "write report", "call about report"};
  static constexpr const char* kWords[] = {"call", "report", "nothing"};
  // In the order in which they are sorted, when the user's own are "B" and "A".
  static constexpr const char* kCategories[] = {"C", "D", "B", "A", ""};
  static constexpr const char* kOrders[] = {"name",    "limit",   "priority",
                                            "enddate", "endname", "endpriority"};

  Chance chance;
  std::map<uint32_t, Item> items;
  int32_t today = 10;
};

TEST_F(RandomToDos, EveryOrderAndFilterAgreesWithAPlainListOverAllPages) {
  site.Post("taro", [] { ToDoSetUserCategories("B\r\n\r\nA"); });
  const auto delete_finished = [&] {
    site.Post("taro", ToDoDeleteFinished);
    std::erase_if(items, [](const auto& item) { return item.second.finished != 0; });
  };
  chance.TakeSteps(600,
                   {{"enter", 40, [&] { Enter(); }},
                    {"modify", 20, [&] { Modify(); }},
                    {"finish", 15, [&] { Finish(); }},
                    {"delete", 5, [&] { Delete(); }},
                    {"delete the finished", 1, delete_finished},
                    {"another day", 15,
                     [&] {
                       // The clock and today change together, or the map would note the wrong day.
                       // The day may go backwards, so a later id can have an earlier day of
                       // finishing.
                       site.SetTime({2024, 5, today = chance.Between(1, 4), 9, 0});
                     }}},
                   [&] {
                     site.Get("taro", [&] {
                       EXPECT_EQ(ToDoGetElements().GetCount(), std::ssize(items));
                       CompareOpen(MakeQuery());
                       CompareFinished(MakeQuery());
                     });
                   });
}

TEST_F(ToDos, TheOrdersByTheDayOfFinishingPutTheLatestFirstAndNoneLast) {
  site.Post("taro", [] {
    std::vector<HObject*> items;
    for (const int32_t day : {3, 0, 5}) {
      HToDoItem& item = ToDoGetItem(ToDoEntry({.name = "a"}));
      if (day) ToDoItemSetFinishOn(item, ToDoState::kFinished, Day(day));
      items.push_back(&item);
    }
    for (const char* order : {"enddate", "endname", "endpriority"}) {
      std::vector<HObject*> sorted = items;
      // Days 3, none and 5 must become 5, 3 and none; the items are otherwise alike.
      todos::Sort(sorted, *todos::FindOrder(order));
      EXPECT_EQ(sorted, (std::vector{items[2], items[0], items[1]})) << order;
    }
  });
}

TEST_F(ToDos, TheRowLimitCutsBeforeSortingAndADayChoosesWhatIsDue) {
  site.Post("taro", [] {
    Ids ids;
    for (const int32_t day : {9, 8, 7}) ids.push_back(ToDoEntry({.name = "a", .limit = Day(day)}));
    HToDoRelation& list = ToDoGetCurrentRelation();
    list.SetProperty("Sort", "LIMIT");
    list.SetProperty("EnableRows", 1);
    list.SetProperty("Rows", 2);
    // The two rows are the first ones entered, due on 9 and 8, and are then sorted. Sorting first
    // would have given 7 and 8.
    EXPECT_EQ(Walk(list), (Ids{ids[1], ids[0]}));
    list.SetProperty("Reverse", 1);
    EXPECT_EQ(Walk(list), (Ids{ids[0], ids[1]}));
    // The day is applied before the cut, or the third to-do would be lost to the limit of two
    // rows.
    list.SetProperty("SetDate", Day(7));
    EXPECT_EQ(Walk(list), Ids{ids[2]});
  });
}

TEST_F(ToDos, AToDoIsLateFromTheDayAfterAndKeepsItsOriginAndItsFirstFinishing) {
  const uint32_t id =
      Send("Entry", "Name=a&LimitDate=da.2024.5.10&FromApp=Schedule&EID=7").GetDWord();
  const std::string which = "ID=" + std::to_string(id);
  EXPECT_EQ(Read(id, "Late"), HValue(0));
  site.PassTime(86400);
  EXPECT_EQ(Read(id, "BSet"), HValue("<b>"));

  Send("Modify", which + "&Name=b&NoLimit=1&Finished=1&EID=8");
  const int32_t finished_at = site.GetTimeStamp();
  // It was finished on May 11. Finishing it again on May 12 must not move the day or the time
  // stamp, and the EID of 8 sent with the change must not replace 7.
  site.PassTime(86400);
  Send("Finish", which);
  EXPECT_TRUE(Read(id, "Late").IsEmpty());
  EXPECT_EQ(Read(id, "EID"), HValue(7));
  EXPECT_EQ(Read(id, "SSet"), HValue("<s>"));
  EXPECT_EQ(Read(id, "EndDate"), HValue(Day(11)));
  EXPECT_EQ(Read(id, "TimeStamp"), HValue::TimeStamp(finished_at));

  Send("CancelFinished", which);
  EXPECT_TRUE(Read(id, "EndDate").IsEmpty());
}

TEST_F(ToDos, FormsAreRefusedWithoutANameADayOrAnOwner) {
  const std::string which = "ID=" + std::to_string(Send("Entry", "Name=a&NoLimit=1").GetDWord());
  // February 30 is no day and counts as none given. The to-do of another user is refused with 501,
  // the same error as for an id that is gone, and a visitor with 10102.
  const std::tuple<const char*, const char*, std::string, int32_t> kCases[] = {
      {"taro", "Entry", "NoLimit=1", 10204},
      {"taro", "Modify", which + "&NoLimit=1", 10204},
      {"taro", "Entry", "Name=a", 10401},
      {"taro", "Entry", "Name=a&LimitDate.Year=2024&LimitDate.Month=2&LimitDate.Day=30", 10401},
      {"hanako", "Modify", which + "&Name=b&NoLimit=1", 501},
      {"hanako", "CancelFinished", which, 501},
      {"", "Entry", "Name=a&NoLimit=1", 10102},
      {"", "SetUserCategory", "Category=a", 10102},
  };
  for (const auto& [account, method, form, error] : kCases) {
    EXPECT_EQ(ErrorOf([&] { Send(method, form, account); }), error) << method << " " << form;
  }
  // The byte is not valid UTF-8, so the name is refused like a missing one.
  EXPECT_EQ(ErrorOf([&] { site.Post("taro", [] { ToDoEntry({.name = "\xff"}); }); }), 10204);
}

TEST_F(ToDos, AnUpgradeFindsWhatEverybodyHadFinished) {
  for (const char* user : {"taro", "hanako"}) {
    site.Post(user, [] {
      HToDoItem& item = ToDoGetItem(ToDoEntry({.name = "a"}, ToDoState::kFinished));
      // Puts the to-do back as older data had it: finished, but listed by day under "History" of
      // the root and not in the present relation.
      item.RemoveRelation("ToDoHistories");
      HObject* older =
          GetOrCreateRelation(&ToDoGetRoot(), "History", kKeyed, "ToDoHistory", "DateRelation");
      AsMap(older)->Add(Day(10), &item);
    });
  }
  site.UpgradeFrom(9);
  for (const char* user : {"taro", "hanako"}) {
    site.Get(user, [] {
      HToDoHistoryRelation& finished = ToDoGetHistoryRelation();
      EXPECT_EQ(finished.GetEntryCount(), 1);
      EXPECT_EQ(ToDoGetRoot().GetRelation("History")->GetProperty("Count"), HValue(0));
    });
  }
}

TEST_F(ToDos, ChosenIdsStayUntilOthersAreGiven) {
  site.Post("taro", [] {
    ToDoSetDraftIDs(Ids{1, 2, 3});
    EXPECT_EQ(ToDoSetDraftIDs(Ids{5, 4}), 2);
    // An empty list is no choice, so 5 and 4 stay, in the order given.
    EXPECT_EQ(ToDoSetDraftIDs({}), 0);
    EXPECT_EQ(ListIds(ToDoGetRoot().GetObject("Draft")->GetObject("TIDs")), (Ids{5, 4}));
  });
}

}  // namespace
