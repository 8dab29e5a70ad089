// Every way to change records, in random order, in a library that has an index wherever one can be.
#include <set>

#include "apps/address/cards.h"
#include "apps/files/folders.h"
#include "apps/files/new_files.h"
#include "bulk_library.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/indexes/field_index.h"
#include "dbapp/core/indexes/sort_order.h"
#include "dbapp/core/records/attachments.h"
#include "dbapp/core/records/search_result.h"
#include "dbapp/schema/exchange/record_copier.h"
#include "dbapp/schema/paging.h"
#include "dbapp/schema/reactions/record_comments.h"
#include "dbapp/schema/records/record_removal.h"
#include "dbapp/search/unreached/bulk_deletion.h"
#include "dbapp/search/unreached/copy_run.h"
#include "dbapp/search/unreached/relookup.h"
#include "dbapp/values/comments/comment_editor.h"
#include "dbapp/values/comments/comment_settings.h"
#include "dbapp/values/editing/form_record_editor.h"
#include "dbapp/values/relations/relation_changes.h"
#include "server/uploads.h"
#include "support/random_steps.h"
#include "system/personal_logic.h"

using namespace dbapp;
using namespace test_library;

namespace {

// A field that takes input: its settings, and two inputs with the values that they stand for. "%lu"
// is the field's id.
struct Column {
  const char* settings;
  std::pair<const char*, HValue> inputs[2];
};

const Column kColumns[] = {
    {"String", {{"%lu=a", "a"}, {"%lu=b", "b"}}},
    {"Number", {{"%lu=1", 1.0}, {"%lu=2", 2.0}}},
    {"Date", {{"Text%lu=2024/1/1", HDate(2024, 1, 1)}, {"Text%lu=2024/2/1", HDate(2024, 2, 1)}}},
    {"Time", {{"Text%lu=tm.9.0.0", HTime(9, 0)}, {"Text%lu=tm.10.30.0", HTime(10, 30)}}},
    {"DateTime",
     {{"Text%lu=2024/1/1 9:00", HDateTime(2024, 1, 1, 9, 0)},
      {"Text%lu=2024/1/1 10:00", HDateTime(2024, 1, 1, 10, 0)}}},
    {"TimeSpan&Unit=d", {{"%lu_Day=1", 86400}, {"%lu_Day=2", 172800}}},
    {"Text", {{"%lu=x", "x"}, {"%lu=y", "y"}}},
    {"URL", {{"%lu=http://x/", "http://x/"}, {"%lu=http://y/", "http://y/"}}},
    {"Image", {{"%lu=http://x/", "http://x/"}, {"%lu=http://y/", "http://y/"}}},
    {"Boolean", {{"%lu=1", 1}, {"%lu=1", 1}}},
    {"Radio&Options=x\ny", {{"%lu=x", "x"}, {"%lu=y", "y"}}},
    {"Select&Options=x\ny", {{"%lu=x", "x"}, {"%lu=y", "y"}}},
    {"User", {{"%lu=taro", "taro"}, {"%lu=jiro", "jiro"}}},
    {"CheckBoxList&Options=x\ny", {{"%lu-1=x", "x"}, {"%lu-2=y", "y"}}},
};
// The key of the relation, and the field that it fills.
constexpr size_t kCode = 0;
constexpr size_t kPrice = 1;
constexpr size_t kDay = 2;

// A form stores an empty text where a copy stores nothing.
HValue OrNothing(const HValue& value) { return value.IsEmpty() ? HValue() : value; }

class ChangesAgainstModel : public BulkLibrary {
 protected:
  using Row = std::array<HValue, std::size(kColumns)>;
  using Fields = std::array<uint32_t, std::size(kColumns)>;
  struct Record {
    Row row;
    std::string creator;
    // What no copier fills: by the field's id, a company and a shared file.
    Values links = {};
    std::vector<std::string> files = {};
    std::set<std::string> pressed = {};
    // Their keys, the latest last.
    std::vector<uint32_t> comments = {};
  };

  ChangesAgainstModel() {
    Edit([&] {
      inbox_ = MakeLibrary("Inbox");
      fields_ = AddColumns(library_);
      inbox_fields_ = AddColumns(inbox_);
      HDBRecordCopier& copier = GetOrCreateRecordCopiersById(inbox_).AddNew();
      copier.SetDestination(library_);
      for (size_t i = 0; i < fields_.size(); ++i) copier.AddFieldPair(inbox_fields_[i], fields_[i]);
      RelateToArticles();
      AddLinksFilesAndButton();
      AddFieldsWithoutInput();
      ToggleRecordComments(library_);
      SetLibraryAccessEntry(library_, "All", HDBRights::kCreate);
      SetLibraryAccessEntry(library_, "Creator", HDBRights::kFull);
      SetLibraryAccessEntry(library_, boss_, HDBRights::kFull);
    });
  }

  uint32_t Create(uint32_t library, const HString& settings) {
    return CreateField(library, Form("Name=%d&Sort=1&Type=%s", ++field_count_, settings));
  }
  Fields AddColumns(uint32_t library) {
    Fields fields;
    for (size_t i = 0; i < fields.size(); ++i) fields[i] = Create(library, kColumns[i].settings);
    return fields;
  }
  // Only "a" is an article.
  void RelateToArticles() {
    const uint32_t articles = MakeLibrary("Articles");
    const uint32_t code = Create(articles, "String"), price = Create(articles, "Number");
    AddRecord(articles, {{code, "a"}, {price, 2.0}});
    relation_ = AddFieldRelation(library_, {"Article", fields_[kCode], articles, code});
    SetFieldLookupById(library_, fields_[kPrice], relation_, price);
    Create(library_, HString::Formatted("Relation&RLID=%lu&RFID=%lu", relation_, price));
  }
  void AddLinksFilesAndButton() {
    const uint32_t company = Create(library_, "AppAddress"), shared = Create(library_, "AppFile");
    const uint32_t folder = CabinetAddFolder("Plans", "", 0);
    auto& cards = dynamic_cast<HObject&>(AddressLogic::GetCards());
    for (const char* name : {"a.txt", "b.txt"}) {
      link_targets_[company].push_back(AddMember<HRecord>(cards).GetOID());
      link_targets_[shared].push_back(CabinetAddUploadedFile({}, Upload(name), folder));
    }
    files_ = Create(library_, "File");
    button_ = Create(library_, "CountButton");
  }
  static HFileItem& Upload(const char* name) {
    AddUpload(name, name, "bytes");
    return HMultiPart::GetInstance().Require(name);
  }
  void AddFieldsWithoutInput() {
    Create(library_, "Numbering&Start=1");
    const auto calculate = [&](const char* type, size_t operand, const char* rest) {
      return Create(library_,
                    HString::Formatted("%s&CalcType=Operation&Operand1=%lu&OperandItem1=%lu&%s",
                                       type, fields_[operand], fields_[operand], rest));
    };
    twice_ = calculate("Calc", kPrice, "Operator=Multi&Number2=2");
    calculate("TimeCalc", kDay, "Operator=Minus&Operand2=date&Const2=da.2020.1.1&Unit=d");
    calculate("CurTimeCalc", kDay, "CurPattern=2&Operator=Minus&Unit=d");
    sort_ = CreateSortDefinition(
        library_, Form("Name=S&Count=3&FID1=%lu&FID2=Modifier&FID3=LatestCommentTime", twice_));
  }

  // Fills the request's form.
  Row Enter(const Fields& fields) {
    Row row;
    HString form = HString::Formatted("DID=%lu", library_);
    for (size_t i = 0; i < row.size(); ++i) {
      if (chance_.OneIn(3)) continue;
      const auto& [input, value] = chance_.Pick(kColumns[i].inputs);
      form += HString("&") + HString::Formatted(input, fields[i]);
      row[i] = value;
    }
    HCGIArgs::GetInstance().Assign(Form(form.View()));
    return row;
  }

  // Adds to that form what changes the rest of the record. `stored` is null for a new one.
  void EnterRest(Record& record, HDBRecord* stored, const std::string& user) {
    HCGIArgs& form = HCGIArgs::GetInstance();
    for (const auto& [field, targets] : link_targets_) {
      if (chance_.OneIn(3)) continue;
      record.links[field] = chance_.OneIn(3) ? HValue() : HValue(chance_.Pick(targets));
      form.SetValue(HValue(field).GetString(), record.links[field]);
    }
    if (!record.files.empty() && chance_.OneIn(2)) {
      const uint32_t first = GetRecordFileItems(*stored, files_)->GetHead()->GetOID();
      form.SetValue(HString::Formatted("%lu_Delete_%lu", files_, first), 1);
      record.files.erase(record.files.begin());
    }
    if (chance_.OneIn(3)) {
      const char* name = chance_.OneIn(2) ? "a.txt" : "b.txt";
      form.SetValue(HString::Formatted("File%lu", files_),
                    HPersonalLogic::StoreUploadedFile(Upload(name).file, "", name));
      record.files.push_back(name);
    }
    const bool presses = chance_.OneIn(2);
    form.SetValue(HValue(button_).GetString(), presses ? "on" : "off");
    record.pressed.erase(user);
    if (presses) record.pressed.insert(user);
  }

  bool IsOpenTo(const std::string& user, const Record& record) const {
    return user == "boss" || record.creator == user;
  }
  // The records that he sees, and with a code only those that have it.
  std::multiset<uint32_t> Select(const std::string& user, const HValue& code = {}) const {
    std::multiset<uint32_t> numbers;
    for (const auto& [number, record] : model_) {
      if (IsOpenTo(user, record) && (code.IsEmpty() || record.row[kCode] == code)) {
        numbers.insert(number);
      }
    }
    return numbers;
  }

  std::vector<HValue> ListOrders() const {
    std::vector<HValue> orders = {HValue(), "c", "m", sort_};
    for (HDBField* field : ListFields(Root())) {
      if (field->HasSortIndex()) orders.emplace_back(field->GetOID());
    }
    return orders;
  }

  void CompareValues() const {
    for (const auto& [number, record] : model_) {
      for (size_t i = 0; i < fields_.size(); ++i) {
        EXPECT_EQ(OrNothing(GetValue(library_, number, fields_[i])), record.row[i])
            << kColumns[i].settings;
      }
      EXPECT_EQ(GetValue(library_, number, twice_), HValue(record.row[kPrice].GetDouble() * 2));
      CompareRest(number, record);
    }
  }
  void CompareRest(uint32_t number, const Record& record) const {
    for (const auto& [field, targets] : link_targets_) {
      const HValue link = record.links.contains(field) ? record.links.at(field) : HValue();
      EXPECT_EQ(GetValue(library_, number, field), link);
    }
    HString names;
    for (const std::string& name : record.files) names += (names.IsEmpty() ? "" : "\r\n") + name;
    EXPECT_EQ(GetValue(library_, number, files_).GetString(), names);
    EXPECT_EQ(GetValue(library_, number, button_).GetDWord(), record.pressed.size());
  }

  void CompareStoredFiles() const {
    size_t count = 0;
    for (const auto& [number, record] : model_) count += record.files.size();
    const HString folder = HString::Formatted("xn5/file/DB/%lu/%lu", library_, files_);
    EXPECT_EQ(site_.ListFiles(folder.GetText()).size(), count);
  }

  // Nothing rebuilds this index: it must have each commented record under its latest comment.
  void CompareCommentTimes() const {
    auto* index = FindChild<HDBIndexMap>(Root(), kCommentTimeIndexKey);
    int32_t commented = 0;
    for (const auto& [number, record] : model_) {
      if (record.comments.empty()) continue;
      ++commented;
      HTarget& latest = Require(FindRecordComment(Root(), number, record.comments.back()));
      EXPECT_THAT(Require(index).ListKey(latest.GetProperty("CTime")),
                  testing::Contains(
                      testing::Field(&HDBIndexItem::oid, GetRecord(Root(), number).GetOID())));
    }
    EXPECT_EQ(index ? index->GetEntryCount() : 0, commented);
  }

  bool IsInOrder(const Numbers& numbers, const RecordOrder& order) const {
    return std::ranges::is_sorted(numbers, [&](uint32_t a, uint32_t b) {
      const int sign = CompareSortValues(order.GetSortValue(GetRecord(Root(), a)),
                                         order.GetSortValue(GetRecord(Root(), b)));
      return order.ascending ? sign < 0 : sign > 0;
    });
  }

  // A search for one code is answered from its index.
  void CompareLists(const std::string& user) {
    HDBSearchDraft code_a;
    code_a.AddTextCondition(1, fields_[kCode], "a", "EQ");
    for (const HValue& key : ListOrders()) {
      SCOPED_TRACE(user + " by " + key.GetString().GetText());
      const RecordOrder order{key, chance_.OneIn(2)};
      const Numbers all = PageThrough(library_, {.order = order});
      EXPECT_EQ(std::multiset(all.begin(), all.end()), Select(user));
      const Numbers found = PageThrough(library_, {.order = order, .query = &code_a});
      EXPECT_EQ(std::multiset(found.begin(), found.end()), Select(user, "a"));
      if (key == HValue(sort_)) continue;
      EXPECT_TRUE(IsInOrder(all, order) && IsInOrder(found, order));
      EXPECT_TRUE(dynamic_cast<HDBSearchResultCollection*>(
          BuildRecordRowSet(library_, {.order = order, .query = &code_a})));
    }
  }

  // Records of equal keys may change places, so this tells the keys.
  std::vector<HValue> ListKeys(const HValue& order) const {
    std::vector<HValue> keys;
    for (const uint32_t number : PageThrough(library_, {.order = {order}})) {
      HDBRecord& record = GetRecord(Root(), number);
      const bool is_composite = order == HValue(sort_);
      keys.push_back(OrNothing(record.GetValueAt(is_composite ? twice_ : order.GetDWord())));
      if (!is_composite) continue;
      for (const char* key : {"Modifier", "LatestCommentTime"})
        keys.push_back(record.GetProperty(key));
    }
    return keys;
  }
  // For anybody but the boss these are his own copies of the indexes.
  void CompareWithRebuiltIndexes() const {
    for (const HValue& order : ListOrders()) {
      const uint32_t id = order.GetDWord();
      if (id == 0) continue;
      const std::vector<HValue> kept = ListKeys(order);
      id == sort_ ? RebuildCompositeIndex(library_, id) : RebuildFieldIndex(library_, id);
      EXPECT_EQ(kept, ListKeys(order)) << "order " << id;
    }
  }

  Chance chance_;
  std::map<uint32_t, Record> model_;
  Fields fields_ = {}, inbox_fields_ = {};
  // By the id of a field that links to another application: the ids that it may hold.
  std::map<uint32_t, std::vector<uint32_t>> link_targets_;
  uint32_t inbox_ = 0, relation_ = 0, files_ = 0, button_ = 0, twice_ = 0, sort_ = 0;
  int32_t field_count_ = 0;
};

TEST_F(ChangesAgainstModel, KeepEveryValueAndEveryIndex) {
  const std::vector<std::string> users = {"boss", "taro", "jiro"};
  std::string user;
  const auto step = [&](const char* name, int32_t weight, std::function<void()> work) {
    return Chance::Step{name, weight, [&, work] {
                          site_.PassTime(chance_.Below(2));
                          site_.Post(user = chance_.Pick(users), work);
                        }};
  };
  const auto on_record = [&](std::function<void(uint32_t)> work) {
    return [&, work] {
      const std::multiset<uint32_t> numbers = Select(user);
      if (!numbers.empty()) work(chance_.Pick(numbers));
    };
  };

  const auto add = [&] {
    Record record = {Enter(fields_), user};
    EnterRest(record, nullptr, user);
    const bool has_comment = chance_.OneIn(3);
    const uint32_t number = HDBZeltoRecordEditor(library_).AddRecord(has_comment ? "new" : "");
    if (has_comment) {
      record.comments = {GetRecordCommentsById(library_, number)->GetLatestComment()->GetOID()};
    }
    model_[number] = record;
  };
  const auto edit = [&](uint32_t number) {
    model_[number].row = Enter(fields_);
    EnterRest(model_[number], &GetRecord(Root(), number), user);
    GetRecord(Root(), number).AcquireEditLock("");
    HDBZeltoRecordEditor(library_).EditRecord(number, {});
  };
  const auto comment = [&](uint32_t number) {
    model_[number].comments.push_back(AddRecordComment(library_, number, {.text = "seen"}));
  };
  const auto remove_comment = [&] {
    for (auto& [number, record] : model_) {
      if (record.comments.empty() || chance_.OneIn(2)) continue;
      const uint32_t key = chance_.Pick(record.comments);
      HDBRecordCommentEditor(library_, number).DeleteComment(key);
      std::erase(record.comments, key);
    }
  };
  const auto remove = [&](uint32_t number) {
    HDBZeltoRecordEditor(library_).DeleteRecord(number);
    model_.erase(number);
  };
  const auto remove_many = [&] {
    DeleteRecords(library_, "", kDraftKey, {});
    for (const uint32_t number : Select(user, "b")) model_.erase(number);
  };
  const auto look_up = [&] {
    ReLookup(library_, relation_);
    for (const uint32_t number : Select(user)) {
      Row& row = model_[number].row;
      row[kPrice] = row[kCode] == "a" ? HValue(2.0) : HValue();
    }
  };
  const auto copy = [&] {
    const Row row = site_.Post(user = chance_.Pick(users), [&] {
      const Row entered = Enter(inbox_fields_);
      HDBZeltoRecordEditor(inbox_).AddRecord();
      return entered;
    });
    Edit([&] {
      RecordCopyRun(*GetRecordCopiersById(inbox_)->ListParts().at(0)).CopyAllRecords({});
      ClearLibraryRecordsById(inbox_, RunningNumbers::kGoOn);
      model_[Root().GetProperty(kLastNumberKey).GetDWord()] = {row, user};
    });
  };
  const auto compare = [&] {
    site_.Get(user, [&] { CompareValues(), CompareCommentTimes(), CompareLists(user); });
    CompareStoredFiles();
    // What is rebuilt is thrown away, or it would mend the kept indexes.
    EXPECT_EQ(ErrorOf([&] {
                site_.Post(user, [&] {
                  CompareWithRebuiltIndexes();
                  throw HServerException(kErrorInternal);
                });
              }),
              kErrorInternal);
  };

  SaveDraft(fields_[kCode], "b");
  chance_.TakeSteps(80,
                    {step("add", 7, add),
                     step("edit", 5, on_record(edit)),
                     step("comment", 3, on_record(comment)),
                     step("delete comments", 1, remove_comment),
                     step("delete", 1, on_record(remove)),
                     step("delete many", 1, remove_many),
                     step("look up", 2, look_up),
                     {"copy", 3, copy}},
                    compare);
  EXPECT_FALSE(model_.empty());
}

}  // namespace
