#include <algorithm>
#include <set>

#include "dbapp/core/fields/numbering.h"
#include "dbapp/core/indexes/field_index.h"
#include "dbapp/schema/paging.h"
#include "dbapp/schema/records/record_removal.h"
#include "support/processes.h"
#include "support/random_steps.h"

using namespace dbapp;
using namespace test_library;
using testing::ElementsAre;

namespace {

// A library and a plain model of it. In the model every value is a number, -1 for none.
class IndexesAgainstModel : public testing::Test {
 protected:
  struct Record {
    std::string creator;
    std::string modifier;
    int32_t created;
    int32_t changed;
    int32_t code = -1;
    int32_t price = -1;
    int32_t running = -1;
  };
  // Ascends as the list does.
  using Rank = std::function<std::vector<int32_t>(uint32_t number, const Record&)>;

  IndexesAgainstModel() {
    site_.Configure("Limit", "MAKE_INDEX_UNIT", 7);
    site_.SetTime({2024, 5, 1, 9, 0});
    site_.Post("boss", [&] {
      library_ = MakeLibrary();
      code_ = CreateField(library_, Form("Type=String&Name=Code&Sort=1"));
      running_ = CreateField(library_, Form("Type=Numbering&Name=No&Start=1&ZeroSuppress=6"));
      AddPrice();
      by_people_ = CreateSortDefinition(
          library_, Form("Name=People&Count=3&FID1=Creater&FID2=Modifier&Rev2=1&FID3=%lu", code_));
      by_number_ =
          CreateSortDefinition(library_, Form("Name=No&Count=2&FID1=%lu&FID2=MTime", running_));
      SetLibraryAccessEntry(library_, "All", 0);
    });
  }

  // "Twice" has an index, though nobody asked to sort by it.
  void AddPrice() {
    price_ = CreateField(library_, Form("Type=Number&Name=Price&Sort=1"));
    const HProperties twice = Form(
        "Type=Calc&Name=Twice&CalcType=Operation&Operand1=%lu&Operator=Multi&Number2=2", price_);
    if (twice_ != 0) DeleteField(library_, twice_);
    twice_ = CreateField(library_, twice);
    RebuildFieldIndex(library_, twice_);
  }

  Values ChooseValues(Record& record) {
    record.code = chance_.Between(-1, 2);
    Values values{{code_, record.code < 0     ? HValue()
                          : is_code_a_number_ ? HValue(record.code * 1.0)
                                              : HValue(HValue(record.code).GetString())}};
    if (price_ == 0) return values;
    record.price = chance_.Between(-1, 2);
    values[price_] = record.price < 0 ? HValue() : HValue(record.price * 1.0);
    values[twice_] = std::max(record.price, 0) * 2.0;
    return values;
  }

  int32_t RankCode(const Record& record) const {
    return is_code_a_number_ ? -record.code : record.code;
  }

  std::vector<std::pair<HValue, Rank>> ListOrders() const {
    using Ranks = std::vector<int32_t>;
    return {
        {HValue(), [](uint32_t number, auto&) { return Ranks{-static_cast<int32_t>(number)}; }},
        {"c", [](uint32_t, auto& r) { return Ranks{-r.created}; }},
        {"M", [](uint32_t, auto& r) { return Ranks{-r.changed}; }},
        {code_, [this](uint32_t, auto& r) { return Ranks{RankCode(r)}; }},
        {running_, [](uint32_t, auto& r) { return Ranks{r.running}; }},
        {twice_, [this](uint32_t, auto& r) { return Ranks{price_ ? -std::max(r.price, 0) : 0}; }},
        {by_people_,
         [this](uint32_t, auto& r) {
           return Ranks{r.creator[0], -r.modifier[0], RankCode(r)};
         }},
        {by_number_,
         [](uint32_t, auto& r) {
           return Ranks{r.running, -r.changed};
         }},
    };
  }

  void Compare(const std::string& user) {
    std::multiset<uint32_t> visible;
    for (const auto& [number, record] : model_) {
      if (user == "boss" || (creators_read_ && record.creator == user)) visible.insert(number);
    }
    for (const auto& [key, rank] : ListOrders()) {
      SCOPED_TRACE(user + " by " + key.GetString().GetText());
      const bool ascending = chance_.OneIn(2);
      Numbers listed = PageThrough(library_, {.order = {key, ascending}});
      ASSERT_EQ(std::multiset(listed.begin(), listed.end()), visible);
      if (ascending) std::ranges::reverse(listed);
      EXPECT_TRUE(
          std::ranges::is_sorted(listed, {}, [&](uint32_t n) { return rank(n, model_[n]); }));
    }
    EXPECT_TRUE(AreFieldIndexesComplete(GetLibraryRoot(library_)));
    EXPECT_TRUE(CheckCreatorIndexForFields(GetLibraryRoot(library_)));
  }

  Chance chance_;
  const std::vector<std::string> users_ = {"ann", "boss", "carl"};
  Installation site_{ListUsers(users_)};
  std::map<uint32_t, Record> model_;
  uint32_t library_ = 0, code_ = 0, running_ = 0, price_ = 0, twice_ = 0;
  uint32_t by_people_ = 0, by_number_ = 0;
  int32_t next_running_ = 1;
  bool is_code_a_number_ = false;
  bool creators_read_ = false;
};

TEST_F(IndexesAgainstModel, EveryOrderShowsEachRecordOnceInItsPlace) {
  std::string user;
  const auto step = [&](const char* name, int32_t weight, std::function<void()> work) {
    return Chance::Step{name, weight, [&, work] {
                          site_.PassTime(chance_.Below(2));
                          site_.Post(user = chance_.Pick(users_), work);
                        }};
  };
  const auto on_record = [&](std::function<void(uint32_t, Record&)> work) {
    return [&, work] {
      if (model_.empty()) return;
      auto& [number, record] = chance_.Pick(model_);
      work(number, record);
    };
  };
  const auto add = [&] {
    Record record{user, user, site_.GetTimeStamp(), site_.GetTimeStamp()};
    const uint32_t number = AddRecord(library_, ChooseValues(record));
    model_[number] = record;
  };
  const auto edit = [&](uint32_t number, Record& record) {
    record.modifier = user;
    record.changed = site_.GetTimeStamp();
    EditRecord(library_, number, ChooseValues(record));
  };
  const auto remove = [&](uint32_t number, Record&) {
    RemoveRecord(GetLibraryRoot(library_), GetRecord(GetLibraryRoot(library_), number));
    model_.erase(number);
  };
  const auto hand_over = [&](uint32_t number, Record& record) {
    HTarget& root = GetLibraryRoot(library_);
    record.creator = chance_.OneIn(4) ? "zed" : chance_.Pick(users_);
    SetRecordCreatorByName(root, GetRecord(root, number), record.creator);
  };
  const auto change_type = [&] {
    is_code_a_number_ = !is_code_a_number_;
    ChangeField(library_, code_,
                Form("Type=%s&Name=Code&Sort=1", is_code_a_number_ ? "Number" : "String"));
  };
  const auto delete_or_add_field = [&] {
    for (auto& [number, record] : model_) record.price = -1;
    price_ != 0 ? DeleteField(library_, std::exchange(price_, 0)) : AddPrice();
  };
  const auto renumber = [&] {
    RenumberRecords(library_, running_, Renumbering::kNewNumbers);
    for (auto& [number, record] : model_) {
      record.running = next_running_++;
      record.modifier = user;
      record.changed = site_.GetTimeStamp();
    }
  };
  const auto toggle_rights = [&] {
    creators_read_ = !creators_read_;
    SetLibraryAccessEntry(library_, "Creator", creators_read_ ? HDBRights::kRead : 0);
  };
  chance_.TakeSteps(
      160,
      {step("add", 12, add), step("edit", 6, on_record(edit)), step("delete", 2, on_record(remove)),
       step("change the creator", 4, on_record(hand_over)), step("change a type", 2, change_type),
       step("delete or add a field", 2, delete_or_add_field), step("renumber", 1, renumber),
       step("creator rights", 2, toggle_rights),
       step("copies of one field", 1,
            [&] {
              if (creators_read_) RebuildCreatorIndex(library_, code_);
            })},
      [&] {
        for (const std::string& each : users_) site_.Get(each, [&] { Compare(each); });
      });
  EXPECT_GT(model_.size(), 21u);  // more than three batches
}

class Indexes : public testing::Test {
 protected:
  Indexes() {
    site_.Configure("Limit", "MAKE_INDEX_UNIT", 7);
    site_.Post("taro", [&] {
      library_ = MakeLibrary();
      code_ = CreateField(library_, Form("Type=String&Name=Code&Sort=1&NotDuplicate=1"));
    });
  }

  std::string ReadStore() const {
    return site_.Read("xn5/data/db/" + std::to_string(library_) + ".lmbx");
  }

  Installation site_{ListUsers({"taro"})};
  uint32_t library_ = 0, code_ = 0;
};

TEST_F(Indexes, AChangeThatFailsOrIsKilledAfterSomeBatchesLeavesTheLibraryAsItWas) {
  site_.Post("taro", [&] {
    for (int i = 0; i < 2100; ++i) AddRecord(library_, {{code_, HString::Formatted("%ld", i)}});
    AddRecord(library_, {{code_, "7.0"}});
  });
  const std::string stored = ReadStore();
  ASSERT_FALSE(stored.empty());
  const auto make_number = [&](const char* more) {
    site_.Post("taro",
               [&] { ChangeField(library_, code_, Form("Type=Number&Name=Code%s", more)); });
  };
  EXPECT_EQ(ErrorOf([&] { make_number("&NotDuplicate=1"); }), 13951);
  EXPECT_TRUE(ReadStore() == stored);

  ASSERT_TRUE(RunAndKill(KillPoint::kBeforeCommit, 1, [&] { make_number(""); }));
  site_.Post("taro", [&] {
    EXPECT_EQ(GetValue(library_, 1, code_), HValue("0"));
    EXPECT_TRUE(AreFieldIndexesComplete(GetLibraryRoot(library_)));
  });
  // No batch commits on its own.
  EXPECT_FALSE(RunAndKill(KillPoint::kBeforeCommit, 2, [&] { make_number(""); }));
  site_.Get("taro", [&] { EXPECT_EQ(GetValue(library_, 2101, code_), HValue(7.0)); });
}

TEST_F(Indexes, AProcessKilledBetweenTheBatchesOfARebuildLeavesTheLibraryAsItWas) {
  site_.Post("taro", [&] {
    for (int i = 0; i < 60; ++i) AddRecord(library_, {{code_, HString::Formatted("%ld", i)}});
  });
  const std::function<void()> rebuilds[] = {
      [&] { SetLibraryAccessEntry(library_, "Creator", HDBRights::kRead); },
      [&] { CreateSortDefinition(library_, Form("Name=S&Count=1&FID1=%lu", code_)); },
      [&] { ChangeField(library_, code_, Form("Type=Number&Name=Code&Sort=1")); },
      [&] { RebuildCreateTimeIndex(library_); },
  };
  for (const auto& rebuild : rebuilds) {
    SCOPED_TRACE(&rebuild - rebuilds);
    const std::string stored = ReadStore();
    int half_written = 0;
    for (int nth = 1;
         RunAndKill(KillPoint::kWhileWriting, nth, [&] { site_.Post("taro", rebuild); });
         nth += 1 + nth / 3) {
      half_written += ReadStore() != stored;
      // The next request puts the file right, though it only reads.
      site_.Get("taro", [&] { EXPECT_EQ(PageThrough(library_, {.order = {code_}}).size(), 60u); });
      ASSERT_TRUE(ReadStore() == stored) << "killed at row " << nth;
    }
    EXPECT_GT(half_written, 3);
    EXPECT_FALSE(ReadStore() == stored);
  }
}

TEST_F(Indexes, ADuplicateNamesItsFieldAndEmptyValuesAreNone) {
  site_.Post("taro", [&] {
    const auto check = [&](const char* code) {
      HDBRecord& record = GetRecord(GetLibraryRoot(library_), AddRecord(library_, {{code_, code}}));
      return ErrorOf([&] { GetField(GetLibraryRoot(library_), code_).CheckNotDuplicate(record); });
    };
    for (const char* code : {"", "", "a", "A", "b"}) EXPECT_EQ(check(code), 0) << code;
    EXPECT_EQ(check("a"), 13952);
    EXPECT_EQ(HCGIArgs::GetInstance().GetValue("DuplicateField"), HValue("Code"));
  });
}

TEST_F(Indexes, AnIndexSearchIsPagedAndLeavesWhatItCannotAnswerToTheWalk) {
  site_.Post("taro", [&] {
    const uint32_t price = CreateField(library_, Form("Type=Number&Name=Price&Sort=1"));
    const uint32_t time = CreateField(library_, Form("Type=DateTime&Name=At&Sort=1&Second=1"));
    for (int i = 0; i < 12; ++i)
      AddRecord(library_, {{code_, i % 4 ? "12" : "x"}, {price, i % 2 * 1.0}});
    HTarget& query = AddQuery(library_, code_, "12");
    EXPECT_THAT(PageThrough(library_, {.order = {price}, .query = &query}),
                ElementsAre(12, 10, 8, 6, 4, 2, 11, 7, 3));
    EXPECT_THAT(PageThrough(library_, {.order = {.ascending = true}, .query = &query}),
                ElementsAre(2, 3, 4, 6, 7, 8, 10, 11, 12));

    const auto uses_index = [&](HObject& tried) {
      return IsIndexSearchableQuery(library_, tried, NumberingSearch::kWalk);
    };
    EXPECT_TRUE(uses_index(AddQuery(library_, time, "2024/5/1 9:00:00")));
    EXPECT_FALSE(uses_index(AddQuery(library_, time, "2024/5/1 9:00")));
    EXPECT_FALSE(uses_index(AddQuery(library_, time, "Today")));
    EXPECT_FALSE(uses_index(AddQuery(library_, price, "abc")));
    AsCollection(query.GetObject("Conditions"))->GetHead()->SetProperty("Login", 1);
    EXPECT_FALSE(uses_index(query));
  });
}

TEST_F(Indexes, ADefaultOrderThatNamesNoIndexIsThatOfTheRecordNumber) {
  const auto add = [&](const char* code) {
    site_.PassTime(60);
    site_.Post("taro", [&] { AddRecord(library_, {{code_, code}}); });
  };
  for (const char* code : {"a", "b", "c"}) add(code);
  site_.PassTime(60);
  const HString deleted_field = site_.Post("taro", [&] {
    EditRecord(library_, 1, {{code_, "d"}});
    const uint32_t field = CreateField(library_, Form("Type=Number&Name=Price&Sort=1"));
    DeleteField(library_, field);
    return HValue(field).GetString();
  });
  const HString field_without_index = site_.Post("taro", [&] {
    return HValue(CreateField(library_, Form("Type=Number&Name=Price"))).GetString();
  });
  site_.Get("taro", [&] {
    for (const char* word :
         {"", "r", "x", "c", "CTime", deleted_field.GetText(), field_without_index.GetText()}) {
      EXPECT_THAT(ListPage(BuildRecordRowSet(library_, {.order = {word}})), ElementsAre(3, 2, 1))
          << word;
    }
    for (const char* word : {"m", "MTime"}) {
      EXPECT_THAT(ListPage(BuildRecordRowSet(library_, {.order = {word}})), ElementsAre(1, 3, 2))
          << word;
    }
  });
}

TEST_F(Indexes, APageWhoseHeadRecordHasGoneMeanwhileIsTheFirst) {
  site_.Post("taro", [&] {
    const uint32_t price = CreateField(library_, Form("Type=Number&Name=Price&Sort=1"));
    for (const double each : {1.0, 3.0, 2.0}) AddRecord(library_, {{price, each}});
    HDBRecord& gone = GetRecord(GetLibraryRoot(library_), 3);
    const uint32_t id = gone.GetOID();
    RemoveRecord(GetLibraryRoot(library_), gone);
    EXPECT_THAT(ListPage(BuildRecordRowSet(library_, {.order = {price}, .head = 3, .head_id = id})),
                ElementsAre(2, 1));
  });
}

TEST_F(Indexes, ALimitedSearchGoesOnWhereItHasStoppedAlsoWhenThatRecordHasGoneOrMoved) {
  uint32_t price = 0, pair = 0;
  site_.Post("taro", [&] {
    price = CreateField(library_, Form("Type=Number&Name=Price&Sort=1"));
    pair = CreateSortDefinition(library_, Form("Name=S&Count=2&FID1=%lu&FID2=%lu", code_, price));
  });
  for (const RecordOrder& order : {RecordOrder{}, {"m"}, {code_}, {price}, {pair}}) {
    for (const bool is_deleted : {true, false}) {
      SCOPED_TRACE(order.key.GetString() + (is_deleted ? " deleted" : " changed"));
      Numbers expected;
      site_.Post("taro", [&] {
        for (const uint32_t number : ListPage(BuildRecordRowSet(library_, {})))
          RemoveRecord(GetLibraryRoot(library_), GetRecord(GetLibraryRoot(library_), number));
      });
      for (const int32_t each : {3, 1, 4, 2, 5}) {
        site_.PassTime(60);
        site_.Post("taro", [&] {
          AddRecord(library_, {{code_, HString::Formatted("x%ld", each)}, {price, double(each)}});
        });
      }
      const auto search = [&](const HValue& head, const HValue& head_id) {
        HObject* list = BuildRecordRowSet(
            library_,
            {.order = order, .head = head.GetDWord(), .head_id = head_id, .search_text = "x"});
        list->SetProperty("SearchNum", 2);
        return list;
      };
      HValue rest, rest_id;
      site_.Get("taro", [&] {
        expected = ListPage(BuildRecordRowSet(library_, {.order = order}));
        HObject* list = search({}, {});
        EXPECT_EQ(ListPage(list), Numbers(expected.begin(), expected.begin() + 2));
        rest = list->GetProperty("Rest"), rest_id = list->GetProperty("RestID");
      });
      site_.PassTime(60);
      site_.Post("taro", [&] {
        if (!is_deleted) return EditRecord(library_, expected[2], {{code_, "x9"}, {price, 9.0}});
        RemoveRecord(GetLibraryRoot(library_), GetRecord(GetLibraryRoot(library_), expected[2]));
      });
      site_.Get("taro", [&] {
        const Numbers found = ListPage(search(rest, rest_id));
        if (is_deleted || !order.IsByNumber()) {
          EXPECT_EQ(found, Numbers(expected.begin() + 3, expected.end()));
        }
      });
    }
  }
}

TEST_F(Indexes, OnlyAPlaceThatWasSealedForThisLibraryIsOne) {
  uint32_t other = 0;
  std::vector<HValue> heads;
  site_.Post("taro", [&] {
    other = MakeLibrary();
    ASSERT_EQ(CreateField(other, Form("Type=String&Name=Code&Sort=1")), code_);
    for (const uint32_t library : {library_, other})
      for (const char* code : {"x1", "x2", "x3"}) AddRecord(library, {{code_, code}});
    for (int i = 0; i < 2; ++i) {
      const uint32_t id = GetRecord(GetLibraryRoot(other), AddRecord(other, {})).GetOID();
      heads.emplace_back(HString::Formatted("%lux", id));
    }
  });
  site_.Get("taro", [&] {
    const auto list = [&](uint32_t library, const HValue& head_id) {
      return BuildRecordRowSet(library, {.order = {code_, true}, .head_id = head_id});
    };
    HObject* search = BuildRecordRowSet(library_, {.order = {code_, true}, .search_text = "x"});
    search->SetProperty("SearchNum", 1);
    heads.push_back(search->GetProperty("RestID"));
    EXPECT_THAT(ListPage(list(library_, heads.back())), ElementsAre(2, 1));
    const Numbers whole = ListPage(list(other, {}));
    for (const HValue& head : heads)
      EXPECT_EQ(ListPage(list(other, head)), whole) << head.GetString();
  });
}

TEST_F(Indexes, AQueryFindsTheSameRecordsWithAnIndexAsWithout) {
  const struct {
    const char* settings;
    HValue value;
    const char* text;
  } kCases[] = {
      {"String", "12", "12"},
      {"Number&Decimal=2", 1.5, "1.50"},
      {"Date", HDate(2024, 5, 1), "2024/5/1"},
      {"Time&Second=1", HTime(9, 0, 30), "9:00:30"},
      {"Time&Second=1", HTime(9, 0, 30), "9:00"},
      {"DateTime&Second=1", HDateTime(2024, 5, 1, 9, 0), "2024/5/1 9:00:00"},
      {"DateTime&Second=1", HDateTime(2024, 5, 1, 9, 0), "2024/5/1"},
      {"CountButton", 3, "3"},
      {"URL", "http://a.example/", "http://a.example/"},
      {"URL&Alias=1", "http://a.example/", "Home"},
      {"CheckBoxList&Options=a\nb", "a", "a"},
      {"CheckBoxList&Options=a\nb", "a,b", "b,a"},
  };
  site_.Post("taro", [&] {
    for (const auto& [settings, value, text] : kCases) {
      const uint32_t field = CreateField(library_, Form("Name=F&Type=%s", settings));
      const uint32_t number = AddRecord(library_, {{field, value}});
      SetHiddenFieldValue(GetRecord(GetLibraryRoot(library_), number), field, "Home");
      const auto find = [&] {
        return ListPage(BuildRecordRowSet(library_, {.query = &AddQuery(library_, field, text)}));
      };
      EXPECT_THAT(find(), ElementsAre(number)) << settings << " " << text;
      BuildSortIndex(library_, field);
      EXPECT_THAT(find(), ElementsAre(number)) << settings << " " << text << " by the index";
      DeleteField(library_, field);
    }
  });
}

TEST_F(Indexes, AnIndexSearchFindsATextInWhateverCase) {
  site_.Post("taro", [&] {
    for (const char* code : {"Ab 1", "aB 1", "ab 1", "Ab 10", "ab", "b 1", "", "AB 1", "ac 1"}) {
      AddRecord(library_, {{code_, code}});
    }
    const auto find = [&](const char* text) {
      return ListPage(BuildRecordRowSet(library_, {.query = &AddQuery(library_, code_, text)}));
    };
    EXPECT_THAT(find("aB 1"), ElementsAre(8, 3, 2, 1));
    EXPECT_THAT(find("aB 2"), ElementsAre());
  });
}

std::string GetBody(const HPersist& object) {
  HDatabaseBuffer buffer;
  object.WriteBody(buffer);
  return std::string(buffer.GetWritten());
}

std::string Words(std::initializer_list<uint32_t> words) {
  std::string bytes;
  for (const uint32_t word : words) {
    for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(word >> shift);
  }
  return bytes;
}

TEST_F(Indexes, TheHeadersOfBothMapsHaveTheirStoredFormAndAnOlderOneIsSortedAnew) {
  site_.Post("taro", [&] {
    const uint32_t id = CreateSortDefinition(library_, Form("Name=S&Count=1&FID1=%lu", code_));
    HTarget& root = GetLibraryRoot(library_);
    HTarget& definition = *FindSortDefinition(root, id);
    EXPECT_EQ(GetBody(*AsPersist(definition.GetObject("Index"))),
              Words({0xFFFE0001, 0, 0, 0x00020001, definition.GetObject("FIDs")->GetOID(),
                     definition.GetObject("Revs")->GetOID()}));

    for (const char* code : {"b", "c", "a"}) AddRecord(library_, {{code_, code}});
    HDBIndexMap& index = *GetField(root, code_).FindIndex();
    uint32_t node_id = root.GetDatabase()->GetLastOID();
    HDBIndexNode* node = nullptr;
    while (!(node = dynamic_cast<HDBIndexNode*>(root.GetDatabase()->GetObject(node_id))) ||
           node->items[0].key != HValue("c")) {
      --node_id;
    }
    EXPECT_EQ(GetBody(index), Words({0xFFFE0001, node_id, 3, 0x00020001}));

    std::ranges::reverse(node->items);
    HDatabaseBuffer older;
    older.LoadFrom(Words({3, node_id}).data(), 8);
    index.ReadBody(older);
    EXPECT_THAT(PageThrough(library_, {.order = {code_}}), ElementsAre(3, 1, 2));
  });
}

}  // namespace
