/*
 * Sets a library up as a task list and moves its records from worker to worker and status to
 * status. A step locks the record and hands the form to ProcessTaskRecord, which picks the fields
 * it accepts by the status the record had before. The outcome is read from several sides: the
 * recorded events, the history of the record, the count of open tasks and the list of records that
 * a user has handled. The events belong to the latest request, whereas history and handled records
 * build up over the steps of a test.
 */
#include "dbapp/values/tasks/task_steps.h"

#include "dbapp/schema/tasks/task_root.h"
#include "dbapp/schema/tasks/task_settings.h"
#include "dbapp/values/comments/comment_editor.h"
#include "dbapp/values/comments/comment_settings.h"
#include "objectdb/trees/map_walk.h"
#include "record_forms.h"

using namespace dbapp;
using testing::ElementsAre;

namespace {

class TaskSteps : public RecordForms {
 protected:
  // The body can use `fields_` because member initializers, which make the three fields, run
  // before it.
  TaskSteps() {
    Edit([&] {
      ConfigureTask(library_, fields_);
      SetTaskStatuses(library_, "new\nbusy", "done");
      SetTaskWorkers(library_, Numbers{site_.GetGroupId("Board")});
      const Numbers usual = {fields_.worker, fields_.status};
      const Numbers with_subject = {fields_.worker, fields_.status, fields_.subject};
      // A record that is "new" takes worker and status, and the subject is open for input once it
      // is "busy". The status "unknown" of some tests gets no such rule.
      SetTaskStatusFlow(library_, "new", {.input_fields = usual});
      SetTaskStatusFlow(library_, "busy", {.input_fields = with_subject});
      ToggleRecordComments(library_);
    });
  }

  // Sends a subject in any case, even an empty one, so a step has to ignore it where the status
  // does not allow it.
  std::string Task(const char* worker, const char* status, const char* subject = "") const {
    return Format("%lu=%s&%lu=%s&%lu=%s", fields_.worker, worker, fields_.status, status,
                  fields_.subject, subject);
  }
  // The counterpart of Change for tasks: same lock, but the record goes through the rules of its
  // status.
  void Step(const char* user, uint32_t record, const std::string& form, const char* comment = "") {
    Send(user, form, [&] {
      Record(record).AcquireEditLock("");
      ProcessTaskRecord(library_, record, comment);
    });
  }
  bool WasAssigned() const {
    // The namespace is needed, as plain Value would be the method of the fixture. Looks at the
    // latest request only.
    return testing::Value(events_, testing::Contains(testing::HasSubstr("assigned")));
  }

  // The oldest first.
  std::vector<std::string> ListHistory(uint32_t record) {
    return Read([&] {
      std::vector<std::string> lines;
      HMapWalk<HDWordItem> walk(
          dynamic_cast<HDWordMap*>(Record(record).GetRelation("ActivitiesSubset")));
      while (HObject* activity = walk.Next()) {
        const auto get = [&](const char* key) { return activity->GetProperty(key).GetString(); };
        // A step reads "taro/new > hanako/busy". An addition has nothing before the arrow and
        // reads "/ > taro/new".
        lines.push_back(get("Type") == "Comment"
                            ? "comment"
                            : Format("%s/%s > %s/%s", get("PrevUser"), get("PrevStatus"),
                                     get("CurrUser"), get("CurrStatus")));
      }
      // The walk meets the newest activity first.
      std::ranges::reverse(lines);
      return lines;
    });
  }
  Numbers ListHandled(uint32_t user) {
    return Read([&] {
      // A user who has no entry yet gives the same empty list as one who has handled nothing.
      HTarget* entry = AsTarget(GetTaskUsers(GetTaskRoot(Root())).Seek(user));
      return entry ? test_library::ListPage(entry->GetRelation("HandleRecords")) : Numbers();
    });
  }

  const TaskFields fields_ = {MakeField("Type=User&Sort=1"), MakeField("Type=Select&Sort=1"),
                              MakeField("Type=String")};
};

TEST_F(TaskSteps, ATaskGoesFromWorkerToWorkerWithTheFieldsOfEachStatus) {
  const auto count = [&](const char* user) {
    return site_.Get(user, [&] {
      return GetUserTaskCount(library_, GetVisitorId(), HDBTaskCounter::Which::kAll);
    });
  };
  const uint32_t record = Add(Task("taro", "new", "Order"), "boss");
  EXPECT_TRUE(WasAssigned());
  EXPECT_EQ(count("taro"), 1);

  // The record is still "new" when this arrives, so the subject "ignored" is dropped although the
  // form moves it to "busy".
  Step("taro", record, Task("hanako", "busy", "ignored"), "Yours");
  EXPECT_THAT(events_,
              ElementsAre("log comment 1", "notify edit 1 assigned commented", "log edit 1"));
  EXPECT_EQ(Value(record, fields_.subject), "Order");
  EXPECT_EQ(count("taro"), 0);
  EXPECT_EQ(count("hanako"), 1);

  // Worker and status stay the same, so the history gets a mere comment and hanako is not counted
  // as having handled the record. The subject is taken, as the record is "busy" now.
  Step("hanako", record, Task("hanako", "busy", "Large order"), "Still at it");
  Step("boss", record, Task("taro", "done", "Large order"));
  // "done" is no working status, so the new worker taro is not told.
  EXPECT_FALSE(WasAssigned());
  EXPECT_EQ(Value(record, fields_.subject), "Large order");
  EXPECT_THAT(ListHistory(record),
              ElementsAre("/ > taro/new", "taro/new > hanako/busy", "comment", "/ > taro/done"));
  EXPECT_THAT(ListHandled(taro_), ElementsAre(record));
  EXPECT_THAT(ListHandled(hanako_), ElementsAre());
}

// Each case starts from a record of its own with taro and "new", whose addition is the first line
// of the history. A second line appears when worker or status really changes; the empty input of
// the last case changes neither.
TEST_F(TaskSteps, OnlyANewWorkerWhomTheFieldOffersIsToldOfAWorkingStatus) {
  const struct {
    const char* worker;
    const char* status;
    bool is_told;
    size_t history;
  } cases[] = {
      {"hanako", "new", true, 2},      {"taro", "busy", false, 2}, {"jiro", "new", false, 2},
      {"hanako", "unknown", false, 2}, {"taro", "new", false, 1},  {"", "", false, 1},
  };
  for (const auto& [worker, status, is_told, history] : cases) {
    const uint32_t record = Add(Task("taro", "new"));
    Step("taro", record, Task(worker, status));
    EXPECT_EQ(WasAssigned(), is_told) << worker << ' ' << status;
    EXPECT_EQ(ListHistory(record).size(), history) << worker << ' ' << status;
  }
}

TEST_F(TaskSteps, AnUnknownStatusTakesOnlyStatusAndWorker) {
  const uint32_t record = Add(Task("taro", "unknown", "Order"));
  Step("taro", record, Task("hanako", "new", "ignored"));
  EXPECT_THAT(changed_fields_, ElementsAre(fields_.worker, fields_.status));
}

// "with a step" is part of the line of its step, while "alone" has a line of its own. Deleting
// both comments therefore removes one line.
TEST_F(TaskSteps, ADeletedCommentTakesItsOwnLineOfTheHistoryButNoStep) {
  const uint32_t record = Add(Task("taro", "new"));
  Step("taro", record, Task("taro", "busy"), "with a step");
  Send("taro", "", [&] { AddRecordComment(library_, record, {"alone"}); });
  EXPECT_THAT(ListHistory(record), ElementsAre("/ > taro/new", "taro/new > taro/busy", "comment"));
  Send("taro", "", [&] {
    // Asks for the head again each time, because the deletion takes it out of the collection; the
    // loop ends when none is left.
    while (HObject* comment = AsCollection(Record(record).GetObject("Comments"))->GetHead()) {
      DeleteRecordComment(library_, record, comment->GetOID());
    }
  });
  EXPECT_THAT(ListHistory(record), ElementsAre("/ > taro/new", "taro/new > taro/busy"));
}

TEST_F(TaskSteps, AWorkerKeepsTheHundredRecordsThatHeHandledLast) {
  // One request serves all 101 steps: its form says "busy", while the records are stored directly
  // as "new", so each step is a real change.
  Send("taro", Task("taro", "busy"), [&] {
    for (int i = 0; i < 101; ++i) {
      const uint32_t record =
          test_library::AddRecord(library_, {{fields_.worker, "taro"}, {fields_.status, "new"}});
      Record(record).AcquireEditLock("");
      ProcessTaskRecord(library_, record, "");
    }
  });
  // Record 1 has already dropped out as the oldest. Handling 50 again moves it to the front
  // without a second entry: 50, 101, 100 and so on down to 2, which makes 100.
  Step("taro", 50, Task("taro", "done"));
  const Numbers handled = ListHandled(taro_);
  ASSERT_EQ(handled.size(), 100u);
  EXPECT_EQ(handled[0], 50u);
  EXPECT_EQ(handled[1], 101u);
  EXPECT_EQ(handled.back(), 2u);

  // A deleted record also leaves the list of its worker, and record 1 does not come back to fill
  // the gap.
  Send("taro", "", [&] { Editor().DeleteRecord(50); });
  EXPECT_EQ(ListHandled(taro_).size(), 99u);
}

}  // namespace
