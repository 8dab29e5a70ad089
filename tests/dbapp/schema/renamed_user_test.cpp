/*
 * Checks what happens to the libraries when a user gets a new name. Records, queries, rules and
 * task steps hold the name as text, so RenameUserInLibraries has to find and replace it in each
 * library, but only where it stands for a person. The fixture makes two task libraries, Rename()
 * carries out the change as a job, and the tests compare what is stored before and after. The
 * second library has taro only as plain text until a test adds more.
 */
#include "dbapp/schema/records/renamed_user.h"

#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/schema/tasks/task_counts.h"
#include "dbapp/schema/tasks/task_root.h"
#include "dbapp/schema/tasks/task_settings.h"
#include "objectdb/stores/database_manager.h"
#include "system/data_system.h"
#include "test_library.h"

using namespace dbapp;
using namespace test_library;

namespace {

constexpr char kNewName[] = "taro tanaka";

// Two libraries of tasks, of which the second does not know taro.
class RenamedUser : public testing::Test {
 protected:
  RenamedUser() {
    site_.Post("hanako", [&] {
      for (uint32_t& library : libraries_) library = MakeTaskLibrary();
      // Record 1 is hanako's task, and 2 and 3 are taro's. The subject is "taro" throughout, as a
      // trap for a replacement that does not look at the field's type.
      for (const char* worker : {"hanako", "taro", "taro"}) Add(libraries_[0], worker, "taro");
      Add(libraries_[1], "hanako", "taro");
    });
  }

  uint32_t MakeTaskLibrary() {
    const uint32_t library = MakeLibrary();
    const auto add = [&](const char* type, const char* name) {
      return CreateField(library, Form("Type=%s&Name=%s&Sort=1", type, name));
    };
    // Values in braces are worked out from left to right, so the fields are made in the same order
    // in each library and get the same ids.
    fields_ = {add("User", "Worker"), add("Select", "Status"), add("String", "Subject")};
    ConfigureTask(library, fields_);
    SetTaskStatuses(library, "new", "done");
    return library;
  }

  // Both libraries have the same fields under the same ids.
  void Add(uint32_t library, const char* worker, const char* subject) const {
    AddRecord(library,
              {{fields_.worker, worker}, {fields_.status, "new"}, {fields_.subject, subject}});
  }

  // The stores are opened for writing first. Then the user himself gets the new name, and only
  // after that are the libraries searched for the old one.
  void Rename() {
    site_.Job([&] {
      HQXDataSystem& system = HQXDataSystem::GetInstance();
      system.SetStoreMode("Plexon", HDatabaseEntry::kWrite);
      system.SetAllStoresMode(HDatabaseEntry::kWrite);
      Require(FindUser(taro_)).SetPropertyText("Name", kNewName);
      RenameUserInLibraries(taro_, "taro", kNewName);
    });
  }

  // Asks by taro's id, so the count is only right if the id still leads to the tasks under his new
  // name.
  int32_t CountTasks(uint32_t library) {
    return site_.Get("taro", [&] {
      return HDBTaskCounter::GetInstance().GetTaskCount(library, taro_,
                                                        HDBTaskCounter::Which::kAll);
    });
  }

  // Returns the whole stored file, so that comparing two readings shows whether a library was
  // written.
  std::string ReadFile(uint32_t library) const {
    return site_.Read("xn5/data/db/" + std::to_string(library) + ".lmbx");
  }

  Installation site_{ListUsers({"taro", "hanako"})};
  const uint32_t taro_ = site_.GetUserId("taro");
  uint32_t libraries_[2] = {};
  TaskFields fields_;
};

TEST_F(RenamedUser, KeepsHisTasksAndRecordsAndNoLibraryIsWrittenForNothing) {
  const std::string untouched = ReadFile(libraries_[1]);
  // An edit without values makes taro the modifier of record 1, while hanako remains its creator
  // and worker.
  site_.Post("taro", [&] { EditRecord(libraries_[0], 1, {}); });
  Rename();
  // Records 2 and 3, as before the change.
  EXPECT_EQ(CountTasks(libraries_[0]), 2);
  EXPECT_EQ(ReadFile(libraries_[1]), untouched);
  site_.Get("hanako", [&] {
    EXPECT_EQ(GetValue(libraries_[0], 1, fields_.worker), "hanako");
    EXPECT_EQ(GetValue(libraries_[0], 2, fields_.worker), kNewName);
    EXPECT_EQ(GetValue(libraries_[0], 2, fields_.subject), "taro") << "no field for people";
    HDBRecord& record = GetRecord(GetLibraryRoot(libraries_[0]), 1);
    EXPECT_EQ(record.GetProperty(HDBRecord::kCreatorName), "hanako");
    EXPECT_EQ(record.GetProperty(HDBRecord::kModifierName), kNewName);
  });
}

// One that is passed over keeps the old name for good.
TEST_F(RenamedUser, OnlyLibrariesThatCannotBeOpenedArePassedOver) {
  site_.Get("taro", [&] {
    // The visitor itself throws for each library. The error for a store that cannot be opened is
    // caught and the library's id returned, so both ids come back. The busy error has to get
    // through to the caller instead.
    const auto visit = [](int32_t error) {
      return VisitAllLibraries([=](HDBDatabase&, HTarget&) { throw HServerException(error); });
    };
    EXPECT_THAT(visit(kErrorCannotOpenStore), testing::ElementsAreArray(libraries_));
    EXPECT_EQ(ErrorOf([&] { visit(kErrorBusy); }), kErrorBusy);
  });
}

TEST_F(RenamedUser, IsFoundByWhatIsStoredAboutHim) {
  const uint32_t library = libraries_[1];
  site_.Post("hanako", [&] {
    HTarget& root = GetLibraryRoot(library);
    // Makes three queries for the same text: on the worker, on the subject and, by changing FID,
    // on the creator. Only the subject is no field for people.
    for (const uint32_t field : {fields_.worker, fields_.subject}) AddQuery(library, field, "taro");
    AddQuery(library, 0, "taro").GetConditionList(1)->GetHead()->SetProperty("FID", "Creater");
    for (auto* rules : {&GetOrCreateLibraryNotificationConditions(root),
                        &GetOrCreateLibraryReminderConditions(root)}) {
      HDBNotificationCondition& rule = rules->AddNew();
      rule.SetFieldId(HValue(fields_.worker).GetString());
      rule.SetValue("taro");
      // The first query is the one on the worker, so its text has to be replaced in the rule's
      // copy too.
      CopyQueryConditions(*GetLibraryQueriesOf(root)->ListParts().front(), rule.CreateQuery());
    }
    const uint32_t inputs[] = {fields_.worker, fields_.status};
    SetTaskStatusFlow(library, "new", {.next_worker = "taro", .input_fields = inputs});
  });
  Rename();
  site_.Get("hanako", [&] {
    HTarget& root = GetLibraryRoot(library);
    const auto get_text = [](HDBQuery& query) {
      return query.GetConditionList(1)->GetHead()->GetProperty("Text").GetString();
    };
    std::vector<HString> names;
    // The names are gathered in a fixed order: three from the queries, then value and query text
    // for each of the two rules, then the next worker, which makes eight.
    for (HDBQuery* query : GetLibraryQueriesOf(root)->ListParts())
      names.push_back(get_text(*query));
    for (auto* rules :
         {GetLibraryNotificationConditions(root), GetLibraryReminderConditions(root)}) {
      HDBNotificationCondition& rule = *rules->ListParts().front();
      names.push_back(rule.GetValue().GetString());
      names.push_back(get_text(*rule.GetQuery()));
    }
    for (HTarget* status : ListTaskStatuses(GetTaskRoot(root))) {
      // Only the working status was given a next worker, so it adds the one name.
      if (HasFlag(*status, kStatusIsWorking)) {
        names.push_back(status->GetProperty(kNextWorker).GetString());
      }
    }
    const HString name = kNewName;
    // The second entry is the query on the subject and keeps the old text.
    EXPECT_THAT(names,
                testing::ElementsAre(name, HString("taro"), name, name, name, name, name, name));
  });
}

}  // namespace
