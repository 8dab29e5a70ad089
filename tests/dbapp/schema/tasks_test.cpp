/*
 * Takes a task library through its life: it is built, counted, shown on a phone page, reconfigured
 * and taken apart. The fixture makes one library as taro before each test; the tests then change
 * it in Post and look at it in Get under the names of different visitors. Only ids pass between
 * these requests, in library_ and fields_. The clock stands at 10 May 2024, and the expected
 * counts depend on that day.
 */
#include "dbapp/schema/records/record_removal.h"
#include "dbapp/schema/tasks/task_activities.h"
#include "dbapp/schema/tasks/task_counts.h"
#include "dbapp/schema/tasks/task_root.h"
#include "dbapp/schema/tasks/task_settings.h"
#include "support/phone.h"
#include "test_library.h"

using namespace dbapp;
using namespace test_library;

namespace {

class Tasks : public testing::Test {
 protected:
  Tasks() {
    site_.SetTime({2024, 5, 10, 9, 0});
    site_.Post("taro", [&] { library_ = MakeTaskLibrary(); });
  }

  // Overwrites fields_, which therefore belongs to the library made last, while library_ changes
  // only where a caller stores the result. After making a second library, a test can no longer
  // reach the fields of the first through fields_.
  uint32_t MakeTaskLibraryWithoutStatuses() {
    const uint32_t library = MakeLibrary();
    const auto add = [&](const char* type, const char* name) {
      return CreateField(library, Form("Type=%s&Name=%s&Sort=1", type, name));
    };
    // The order has to be that of the members of TaskFields: worker, status, subject, starting,
    // deadline.
    fields_ = {add("User", "Worker"), add("Select", "Status"), add("String", "Subject"),
               add("Date", "Start"), add("Date", "Due")};
    ConfigureTask(library, fields_);
    return library;
  }

  uint32_t MakeTaskLibrary() {
    const uint32_t library = MakeTaskLibraryWithoutStatuses();
    SetTaskStatuses(library, "new\nbusy", "done");
    // taro is a worker twice, by himself and through Sales; hanako is one through the group, and
    // jiro is none.
    SetTaskWorkers(library, Numbers{site_.GetUserId("taro"), site_.GetGroupId("Sales")});
    return library;
  }

  size_t CountLibrariesOf(const char* user) {
    return site_.Get(
        user, [] { return ListMembers<HDBDatabase>(&HDBTaskDatabases::GetInstance()).size(); });
  }

  Installation site_{ListUsers({"taro Sales", "hanako Sales", "jiro"})};
  uint32_t library_ = 0;
  TaskFields fields_;
};

TEST_F(Tasks, CountsGoByWorkerStatusAndDates) {
  site_.Post("taro", [&] {
    const auto add = [&](const char* worker, const char* status, int32_t start, int32_t due) {
      const auto day = [](int32_t of_may) {
        return of_may ? HValue(HDate(2024, 5, of_may)) : HValue();
      };
      AddRecord(library_, {{fields_.worker, worker},
                           {fields_.status, status},
                           {fields_.starting, day(start)},
                           {fields_.deadline, day(due)}});
    };
    add("taro", "new", 0, 9);
    add("taro", "unheard of", 10, 10);
    add("taro", "busy", 11, 12);
    add("taro", "busy", 0, 0);
    add("taro", "done", 1, 10);
    add("hanako", "new", 1, 10);
  });
  site_.Get("taro", [&] {
    HDBTaskCounter& counter = HDBTaskCounter::GetInstance();
    const uint32_t taro = site_.GetUserId("taro");
    // Of taro's five records the one that is done drops out, which leaves 4. One of these starts
    // on 11 May, after the day of the clock, so 3 have started. A status that is not in the list
    // counts as open, and an empty start as started.
    EXPECT_EQ(counter.GetTaskCount(library_, taro, HDBTaskCounter::Which::kAll), 4);
    EXPECT_EQ(counter.GetTaskCount(library_, taro, HDBTaskCounter::Which::kStarted), 3);
    // Day 10 gives 2 although a single open task of taro's is due then, so the current day takes
    // in more than its own deadlines. Day 11, on which a task merely starts, gives 0; that task
    // counts on day 12, when it is due.
    for (const auto& [day, count] : {std::pair{9, 1}, {10, 2}, {11, 0}, {12, 1}}) {
      EXPECT_EQ(counter.GetTaskCountByDate(library_, taro, {2024, 5, day}), count) << day;
    }
  });
}

TEST_F(Tasks, NothingCountsBeforeThereAreStatuses) {
  site_.Post("taro", [&] {
    library_ = MakeTaskLibraryWithoutStatuses();
    AddRecord(library_, {{fields_.worker, "taro"}});
  });
  site_.Get("taro", [&] {
    EXPECT_EQ(HDBTaskCounter::GetInstance().GetTaskCount(library_, site_.GetUserId("taro"),
                                                         HDBTaskCounter::Which::kAll),
              0);
  });
}

TEST_F(Tasks, WorkersSeeAnUnfinishedLibraryOnceAndOnlySoMany) {
  EXPECT_EQ(CountLibrariesOf("taro"), 1u);
  EXPECT_EQ(CountLibrariesOf("hanako"), 1u);
  EXPECT_EQ(CountLibrariesOf("jiro"), 0u);
  site_.Configure("UpperLimit", "DivuzizodTaskDatabaseCount", 1);
  // library_ alone reaches the limit of 1. The refused library leaves no trace in the lists:
  // hanako's count falls to 0 once library_ is finished, and a finished library makes room for a
  // new one.
  EXPECT_EQ(ErrorOf([&] { site_.Post("taro", [&] { MakeTaskLibrary(); }); }), 13995);
  site_.Post("taro", [&] { SetTaskFinished(library_, true); });
  EXPECT_EQ(CountLibrariesOf("hanako"), 0u);
  site_.Post("taro", [&] { MakeTaskLibrary(); });
  EXPECT_EQ(CountLibrariesOf("hanako"), 1u);
}

TEST_F(Tasks, TheirPageLeadsOnlyToLibrariesThatTheWorkerMayOpen) {
  site_.Write("xn5/module/Library", "");
  // hanako is a worker here too, through Sales, but the access names taro alone. So it is the
  // access that keeps the link from her page.
  const uint32_t closed = site_.Post("taro", [&] {
    const uint32_t library = MakeTaskLibrary();
    SetAccessFromValues(GetOrCreateDBAccess(GetLibraryRoot(library)),
                        Form("%lu=15", site_.GetUserId("taro")));
    return library;
  });
  const auto leads = [&](const char* account, uint32_t library) {
    Phone phone(site_);
    phone.LogIn(account);
    return phone.Get("p=db/tasks").Shows("db/task_list&amp;DID=" + std::to_string(library));
  };
  EXPECT_TRUE(leads("taro", library_) && leads("taro", closed) && leads("hanako", library_));
  EXPECT_FALSE(leads("hanako", closed));
  site_.Post("", [&] { GetOrCreateValues(GetDBStore(), kBrokenLibrariesKey).Add(library_); });
  EXPECT_FALSE(leads("hanako", library_));
}

TEST_F(Tasks, AStatusThatGoesIsNoLongerSuggested) {
  site_.Post("taro", [&] {
    const Numbers inputs = {fields_.deadline, fields_.worker, fields_.status};
    EXPECT_EQ(ErrorOf([&] {
                // The span takes the first two inputs, deadline and worker, and so lacks the
                // status field. The next call passes all three.
                SetTaskStatusFlow(library_, "new", {"busy", "", {inputs.data(), 2}});
              }),
              13950);
    SetTaskStatusFlow(library_, "new", {"busy", "hanako", inputs});
    SetTaskDefaultStatus(library_, "busy");
    EXPECT_EQ(ErrorOf([&] { SetTaskStatuses(library_, "new", " \n"); }), 10204);
    // Drops busy, which is both the next status of new and the default of the status field. Both
    // mentions are emptied, while new keeps its input fields and its next worker.
    SetTaskStatuses(library_, "new", "done");

    HTarget& status = *FindTaskStatus(*FindTaskStatuses(library_), "new");
    EXPECT_EQ(GetStatusInputFields(status).GetHead()->GetOID(), fields_.deadline);
    EXPECT_EQ(status.GetProperty(kNextStatus), HValue());
    EXPECT_EQ(status.GetProperty(kNextWorker), HValue("hanako"));
    EXPECT_EQ(GetField(GetLibraryRoot(library_), fields_.status).GetProperty("Default"), HValue());
    // Sales goes from the list and hanako with it, so she cannot stay the next worker.
    SetTaskWorkers(library_, Numbers{site_.GetUserId("jiro")});
    EXPECT_EQ(status.GetProperty(kNextWorker), HValue());

    // Raises nothing but leaves the field in place while the task uses it. After RemoveTask the
    // same call deletes it.
    DeleteField(library_, fields_.status);
    EXPECT_TRUE(FindLibraryField(GetLibraryRoot(library_), fields_.status));
  });
}

TEST_F(Tasks, FieldsAreReplacedOnlyOnRequestAndFreedWithTheProcess) {
  site_.Post("taro", [&] {
    TaskFields changed = fields_;
    std::swap(changed.starting, changed.deadline);
    changed.subject = AddTaskField(library_, "String", "Subject");
    EXPECT_EQ(ErrorOf([&] { AddTaskField(library_, "Colour", "Other"); }), 13702);

    HTarget& task_root = GetTaskRoot(GetLibraryRoot(library_));
    // Without kReconfigure an existing task stays as it is, and no error tells the caller so.
    ConfigureTask(library_, changed);
    EXPECT_EQ(GetTaskSubjectField(task_root).GetOID(), fields_.subject);
    ConfigureTask(library_, changed, ExistingTask::kReconfigure);
    EXPECT_EQ(GetTaskSubjectField(task_root).GetProperty("Name"), HValue("Subject - 1"));
    EXPECT_EQ(Require(GetTaskStartingField(task_root)).GetOID(), fields_.deadline);
    EXPECT_EQ(Require(GetTaskDeadlineField(task_root)).GetOID(), fields_.starting);
  });
  // First no worker field at all, then a field that exists but is a Select instead of a User.
  for (const auto& [worker, error] : {std::pair{0u, 10204}, {fields_.status, 501}}) {
    TaskFields wrong = fields_;
    wrong.worker = worker;
    const auto configure = [&] { ConfigureTask(library_, wrong, ExistingTask::kReconfigure); };
    EXPECT_EQ(ErrorOf([&] { site_.Post("taro", configure); }), error);
  }

  site_.Post("taro", [&] { RemoveTask(library_); });
  EXPECT_EQ(CountLibrariesOf("hanako"), 0u);
  site_.Post("taro", [&] {
    EXPECT_EQ(GetLibrary(library_).GetProperty("Task"), HValue());
    DeleteField(library_, fields_.status);
    EXPECT_FALSE(FindLibraryField(GetLibraryRoot(library_), fields_.status));
  });
}

TEST_F(Tasks, ActivitiesGoWithTheirRecord) {
  site_.Post("taro", [&] {
    for (int i = 0; i < 2; ++i) {
      const uint32_t record = AddRecord(library_, {});
      AddTaskActivity(library_, record, {.type = "task", .status = i ? "busy" : "new"});
      AddTaskActivity(library_, record, {.type = "Comment"});
    }
  });
  site_.Post("taro", [&] {
    RemoveRecord(GetLibraryRoot(library_), GetRecord(GetLibraryRoot(library_), 2));
    HDBActivityRowSet* list = GetActivityRowSet(library_);
    // A page of 10 has room for all four activities, so the 2 below come from the removal and not
    // from the page size.
    list->SetProperty("Rows", 10);
    const std::vector<HTarget*> activities = ListMembers<HTarget>(list);
    ASSERT_EQ(activities.size(), 2u);
    // The newest activity comes first: the comment on record 1 is at 0, and the status entry added
    // before it at 1.
    EXPECT_EQ(activities[1]->GetProperty("CurrStatus"), HValue("new"));
    EXPECT_EQ(activities[1]->GetRelation("TaskActivityRecord")->GetProperty("RNumber"), HValue(1));
  });
}

}  // namespace
