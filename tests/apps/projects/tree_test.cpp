/*
 * The tree of themes and tasks is tested from planning to display. The first tests cover the rules
 * for periods, progress and status, then who is told of a finished task and how a member's own
 * tasks are ordered. The later ones cover what pages compute from the tree: spans of days, paths,
 * filter marks, view settings and sorted lists. Nearly all run inside a single request by taro, so
 * steps within a test build on each other, and expected refusals are caught by ErrorOf without
 * ending the request.
 */
#include "apps/projects/extras.h"
#include "apps/projects/tree/view.h"
#include "apps/projects/unreached/list_order.h"
#include "project_site.h"
#include "server/named_objects.h"
#include "server/server.h"
#include "server/stored.h"
#include "support/random_steps.h"

namespace {

using ProjectTree = ProjectSite;

TEST_F(ProjectTree, APlanLiesInsideItsParent) {
  site.Post("taro", [&] {
    const uint32_t theme = MakeTheme(root, "Theme", Days(5, 20));
    // Themes and tasks obey the same rules, so each case is tried with both. The parent runs from
    // day 5 to 20: a plan from 4 or until 21 sticks out by one day and gives 16203, a reversed one
    // gives 10401, and one that fills the parent exactly is accepted.
    const struct {
      uint32_t parent;
      const char* name;
      Period period;
      int32_t error;
    } cases[] = {{theme, "", Days(5, 20), 10204},  {99999, "A", Days(5, 20), 501},
                 {theme, "A", Days(6, 5), 10401},  {theme, "A", Days(4, 20), 16203},
                 {theme, "A", Days(5, 21), 16203}, {theme, "A", Days(5, 20), 0}};
    for (const auto& plan : cases) {
      EXPECT_EQ(ErrorOf([&] { MakeTheme(plan.parent, plan.name, plan.period); }), plan.error);
      EXPECT_EQ(ErrorOf([&] { MakeTask(plan.parent, plan.name, {}, plan.period); }), plan.error);
    }
    // A theme needs a leader who exists: none at all gives 10204, an unknown id 501.
    for (const auto& [leader, error] : {std::pair{HValue(), 10204}, {99999, 501}}) {
      const HProperties form = FormOf({{"Pos", root}, {"Name", "A"}, {"LID", leader}});
      EXPECT_EQ(ErrorOf([&] { EntryTheme(project, form, Days(1, 2)); }), error);
    }
    // Refused plans must leave nothing behind. What remains is the parent theme and the one
    // accepted plan of each kind.
    EXPECT_EQ(FindSet(GetProject(project), kTheme)->GetCount(), 2);
    EXPECT_EQ(FindSet(GetProject(project), kTask)->GetCount(), 1);
  });
}

// Each round copies the theme with all it contains into itself, so the tasks go 1, 2, 4, 8 and so
// on until a copy is refused with 16222. The loop stops at that first refusal. Its limit of 20
// rounds only keeps a missing check from growing the tree to a million tasks.
TEST_F(ProjectTree, AThemeCopiedIntoItselfStopsDoublingAtAThousand) {
  const int32_t error = site.Post("taro", [&] {
    const uint32_t theme = MakeTheme(root, "Theme");
    MakeTask(theme, "Task");
    const HProperties form =
        FormOf({{"Pos", theme}, {"Name", "Copy"}, {"LID", taro}, {"Child", 1}, {"AID", theme}});
    int32_t refusal = 0;
    for (int i = 0; i < 20 && refusal == 0; ++i) {
      refusal = ErrorOf([&] { EntryTheme(project, form, Days(1, 31)); });
    }
    // A wide range is enough here, as the exact count depends on whether the refused copy leaves a
    // part of itself behind.
    EXPECT_THAT(FindSet(GetProject(project), kTask)->GetCount(),
                testing::AllOf(testing::Gt(250), testing::Lt(1500)));
    return refusal;
  });
  EXPECT_EQ(error, 16222);
}

TEST_F(ProjectTree, WorkBeginsBeforeItEndsAndNeverInTheFuture) {
  site.Post("taro", [&] {
    const uint32_t task = MakeTask(root, "Task");
    const HProperties form = FormOf({{"Pos", root}, {"Name", "Task"}});
    // Today is day 10, so day 11 is the future. The 30th of February is refused as no real date,
    // and a finish without a start has an error of its own, 16202.
    const std::pair<Progress, int32_t> changes[] = {
        {{Day(11), {}}, 10401},    {{{2024, 2, 30}, {}}, 10401}, {{Day(5), Day(11)}, 10401},
        {{Day(5), Day(4)}, 10401}, {{{}, Day(5)}, 16202},        {{}, 0}};
    for (const auto& change : changes) {
      EXPECT_EQ(ErrorOf([&] { ModifyTask(project, task, form, Days(1, 31), change.first); }),
                change.second);
    }
    // The steps share one task and depend on their order. A start without a day is accepted but
    // does not start the task, as the refused finish after it shows. Later the task is finished on
    // day 6, so a start on day 7 is refused, while one on day 6 is fine: work may begin and end on
    // the same day.
    const struct {
      decltype(&StartTask) step;
      HDate day;
      int32_t error;
    } steps[] = {{StartTask, {}, 0},          {FinishTask, Day(5), 16203},
                 {StartTask, Day(11), 10401}, {StartTask, Day(5), 0},
                 {FinishTask, Day(4), 10401}, {FinishTask, Day(6), 0},
                 {StartTask, Day(7), 10401},  {StartTask, Day(6), 0}};
    for (const auto& step : steps) {
      EXPECT_EQ(ErrorOf([&] { step.step(project, task, step.day, Notices::kOn); }), step.error);
    }
  });
}

TEST_F(ProjectTree, ATaskTellsItsStatus) {
  site.Post("taro", [&] {
    // Today is day 10. A task is not late on the day it should begin or end, only from the day
    // after: planned for the 10th and not started it has no status, planned from the 9th it is
    // late. Finished work is never late, even when it ended long after its plan.
    const struct {
      Period period;
      Progress progress;
      const char* status;
    } cases[] = {{Days(10, 10), {}, ""},
                 {Days(9, 20), {}, "Late"},
                 {Days(1, 10), {Day(9)}, "OK"},
                 {Days(1, 9), {Day(9)}, "Late"},
                 {Days(1, 2), {Day(9), Day(10)}, "Finish"}};
    const uint32_t task = MakeTask(root, "Task", {taro, hanako});
    const HProperties form = FormOf({{"Pos", root}, {"Name", "Task"}}, {taro, hanako});
    for (const auto& [period, progress, status] : cases) {
      ModifyTask(project, task, form, period, progress);
      EXPECT_EQ(TextOf(Task(task), "Status"), status);
    }
    ModifyTask(project, task, form, Days(10, 20), {Day(10)});
    // The plan runs until day 20 and work began on time, so by its days this task would not be
    // late. A pace set by hand wins over them.
    SetTaskStatus(project, task, Pace::kLate);
    EXPECT_EQ(TextOf(Task(task), "Status"), "Late");
    // Taking the start away also drops the pace that was set by hand.
    ModifyTask(project, task, form, Days(10, 20), {});
    EXPECT_EQ(TextOf(Task(task), "Status"), "");

    // The members are shown by their present names, so renaming a user shows up in tasks that
    // already exist.
    GetUser(hanako).SetProperty("Name", "Mrs Sato");
    EXPECT_EQ(TextOf(Task(task), "Members"), "taro, Mrs Sato");
  });
}

TEST_F(ProjectTree, ReopeningATaskWithdrawsItsFinish) {
  // Hanako makes the task, so that it is new to jiro, and later taro can act as the one whose
  // changes are news to others.
  const uint32_t task = site.Post("hanako", [&] { return MakeTask(root, "Task", {hanako, jiro}); });
  const auto finish_and_reopen = [&](const char* user, const char* watcher) {
    // The first change finishes the task, the second keeps the start but has no finish, which
    // reopens it.
    for (const Progress& progress : {Progress{Day(2), Day(3)}, Progress{Day(2)}}) {
      // Time moves on before each change, so that no two of them share a moment.
      site.PassTime(60);
      site.Post(user, [&] {
        const HProperties form = FormOf({{"Pos", root}, {"Name", "Task"}}, {hanako, jiro});
        ModifyTask(project, task, form, Days(1, 31), progress);
      });
      if (progress.finish == Day(3)) {
        EXPECT_THAT(ListNew(watcher, "TaskNotified"), ElementsAre(task));
      }
    }
  };
  finish_and_reopen("hanako", "taro");
  // Taro had been told of the finish alone, so nothing may be left for him after the reopening.
  EXPECT_FALSE(IsFlagged(taro));
  // He has not seen the new task yet.
  EXPECT_THAT(ListNew("jiro", "TaskNotified"), ElementsAre(task));
  // Once jiro has read the task, whatever is listed for him in the next round can come only from
  // the finish.
  site.Post("jiro", [&] { SetReadTime(project, task); });
  finish_and_reopen("taro", "jiro");
  EXPECT_THAT(ListNew("jiro", "TaskNotified"), IsEmpty());
  EXPECT_FALSE(IsFlagged(hanako));
}

TEST_F(ProjectTree, TheCommandKeepsMembersWhoseTasksStandByTheirDays) {
  site.Post("taro", [&] {
    const uint32_t late = MakeTask(root, "Late", {hanako}, Days(9, 9));
    const uint32_t longer = MakeTask(root, "Longer", {hanako}, Days(5, 8));
    const uint32_t shorter = MakeTask(root, "Shorter", {hanako}, Days(5, 6));
    const uint32_t twin = MakeTask(root, "Twin", {hanako}, Days(5, 6));
    // Ordered by first day, then by last day: 5 to 6 comes before 5 to 8, and 9 comes last. Tasks
    // with equal days stay in the order in which they were made.
    HObject* own = FindRelation(GetMemberRecord(GetProject(project), hanako), "Tasks");
    EXPECT_THAT(IdsOf(own), ElementsAre(shorter, twin, longer, late));

    const uint32_t item = AddItem(project, {"Effort"});
    // The form names only jiro, yet hanako must remain a member. The new days, 1 to 2, move the
    // task from the end of her list to its front.
    AddArguments({{"PID", project},
                  {"TID", late},
                  {"Pos", root},
                  {"Name", "Early"},
                  {"Members", jiro},
                  {"SetDate", Day(1)},
                  {"EndDate", Day(2)},
                  {GetItemField(item), 3}});
    CallCommand("Project", "ModifyTask");
    EXPECT_THAT(IdsOf(own), ElementsAre(late, shorter, twin, longer));
    EXPECT_EQ(TextOf(Task(late), "Members"), "hanako, jiro");
    // The value of an item is stored in the task under the id of that item.
    EXPECT_EQ(AsRecord(&Task(late))->GetValueAt(item), HValue(3));
  });
}

// Random plans and views are compared with a count made day by day, which is slow but plainly
// right. For a view of May and a plan from day 5 to 20 it finds 4 days before, 16 in and 11
// behind.
TEST_F(ProjectTree, SpansAreTheDaysOfTheViewBeforeInAndBehindAPeriod) {
  Chance chance;
  site.Post("taro", [&] {
    HObject& task = Task(MakeTask(root, "Task"));
    for (int round = 0; round < 500; ++round) {
      const int32_t first = chance.Between(-170, 9), months = chance.Between(0, 4);
      // Day 10 is today, and as the end of work it stands for a task that is still unfinished.
      const int32_t last = chance.Between(first, 60), end_of_work = chance.Between(first, 10);
      const HDate shown = Day(chance.Between(-200, 70));
      const bool is_started = !chance.OneIn(5);
      SetPeriod(task, Days(first, last));
      task.SetProperty("Start", is_started ? Day(first) : HValue());
      // Without a finish, work is expected to last through today, which is why the count below can
      // use end_of_work in both cases.
      task.SetProperty("Finish", end_of_work < 10 ? Day(end_of_work) : HValue());
      task.SetProperty("ViewDate", shown);
      task.SetProperty("ViewMonth", months);

      std::map<std::string, int32_t> days;
      const auto place = [](const HDate& day, const Period& period) {
        return day < period.first ? "PreSpan" : day > period.last ? "PostSpan" : "Span";
      };
      // A view starts with the first day of the month shown, whichever day of it was asked for.
      HDate day(shown.year, shown.month, 1);
      // A month is used up when the next day is a first. Zero months count as one.
      for (int32_t left = std::max(months, 1); left > 0; left -= day.day == 1) {
        ++days[place(day, Days(first, last))];
        // While work has not started, every day of the view lies before it.
        ++days[std::string("R") + (is_started ? place(day, Days(first, end_of_work)) : "PreSpan")];
        day.NextDay();
      }
      for (const char* span : {"PreSpan", "Span", "PostSpan", "RPreSpan", "RSpan", "RPostSpan"}) {
        // A span without days is an empty value, not a zero.
        ASSERT_EQ(task.GetProperty(span), days[span] ? days[span] : HValue()) << span << round;
      }
    }
  });
}

TEST_F(ProjectTree, PathsNameTheWayDown) {
  site.Post("taro", [&] {
    const uint32_t outer = MakeTheme(root, "A"), inner = MakeTheme(outer, "B");
    HObject& task = Task(MakeTask(inner, "C"));
    EXPECT_EQ(TextOf(task, "PathString"), "Launch\\A\\B\\C");
    EXPECT_EQ(TextOf(task, "PathWay"), "A > B > C");
    EXPECT_EQ(GetPathText(task, PathStart::kProject), "Launch > A > B > C");
    EXPECT_EQ(GetPathText(GetProject(project), PathStart::kProject), "Launch");
    EXPECT_EQ(GetPathText(GetProject(project), PathStart::kBelowProject), "");

    // Spaces before a separator are ignored, but one at the very end is not. The path has to begin
    // with the name of the project and keep the order of the themes, and whatever does not resolve
    // gives 0.
    const std::pair<const char*, uint32_t> paths[] = {{"Launch", root},
                                                      {"Launch \\A \\B", inner},
                                                      {"Launch\\A ", 0},
                                                      {"Other\\A", 0},
                                                      {"Launch\\B\\A", 0}};
    for (const auto& [path, id] : paths) EXPECT_EQ(ResolveThemePath(project, path), id) << path;
  });
}

TEST_F(ProjectTree, PathsAsMarkupEscapeNamesAndArguments) {
  site.Post("taro", [&] {
    const uint32_t theme = MakeTheme(root, "<A>");
    HObject& task = Task(MakeTask(theme, "B&C"));
    // The request has no arguments yet, and asking for a path as markup then ends in an error.
    EXPECT_EQ(ErrorOf([&] { Theme(theme).GetProperty("Path"); }), 501);

    // Quotes and angle brackets are put into the arguments on purpose, since these end up in the
    // markup just as the names do.
    AddArguments({{"IMG_PATH", "i\""}, {"TASK_IMAGE_FILE", "<t>"}, {"pPID", 7}});
    EXPECT_EQ(TextOf(task, "Path"),
              R"( &gt; <img src="i&quot;/theme16.png" align="absmiddle">&lt;A&gt;)"
              R"( &gt; <img src="i&quot;/&lt;t&gt;" align="absmiddle">B&amp;C)");
    // Drops the alignment from the images. The number given as pPID above comes back as ppid in
    // each link.
    AddArguments({{"NO_ABSMIDDLE", 1}});
    const HString& program = GetCurrentServer().GetProgramName();
    EXPECT_EQ(GetText(task, "LinkPath"),
              HString::Formatted(
                  R"( &gt; <a href="%s?page=ProjectThemeView&ppid=7&pos=%lu&ptid=%lu&cp=plv&sp=">)"
                  R"(<img src="i&quot;/theme16.png" border="0">&lt;A&gt;</a>)"
                  R"( &gt; <a href="%s?page=ProjectTaskView&ppid=7&pkid=%lu&cp=plv&sp=">)"
                  R"(<img src="i&quot;/&lt;t&gt;" border="0">B&amp;C</a>)",
                  program, theme, theme, program, task.GetOID()));
  });
}

TEST_F(ProjectTree, TheFilterMarksWhatIsShown) {
  Ids themes, tasks;
  site.Post("taro", [&] {
    // Past holds no task, so only its own days, which are over by now, decide where it appears.
    themes = {MakeTheme(root, "Busy"), MakeTheme(root, "Past", Days(1, 9))};
    tasks = {MakeTask(themes[0], "Late", {hanako}), MakeTask(themes[0], "Done")};
    StartTask(project, tasks[1], Day(1));
    FinishTask(project, tasks[1], Day(2));
  });
  // A theme is shown for the sake of a shown task within it: Busy stays as long as Late or Done
  // does. Past has no tasks, but with its plan over it is listed among the finished. User 0 means
  // no restriction to one person.
  const struct {
    uint32_t user;
    TaskFilter filter;
    // A comma follows what has a shown sibling behind it.
    const char* shown;
  } cases[] = {
      {0, TaskFilter::kAll, "Busy,PastLate,Done"}, {0, TaskFilter::kLate, "BusyLate"},
      {0, TaskFilter::kUnfinished, "BusyLate"},    {0, TaskFilter::kFinished, "Busy,PastDone"},
      {hanako, TaskFilter::kAll, "BusyLate"},      {jiro, TaskFilter::kAll, ""}};
  for (const auto& view : cases) {
    site.Post("taro", [&] {
      // The result tells whether anything at all is shown, as for jiro, who has no task.
      EXPECT_EQ(FilterProjectTree(project, view.user, view.filter), *view.shown != 0);
      std::string shown;
      for (HObject* node :
           {&Theme(themes[0]), &Theme(themes[1]), &Task(tasks[0]), &Task(tasks[1])}) {
        if (HasValue(*node, "Enable"))
          shown += TextOf(*node, "Name") + (HasValue(*node, "Next") ? "," : "");
      }
      EXPECT_EQ(shown, view.shown);
    });
  }
}

TEST_F(ProjectTree, AUserKeepsHisOwnView) {
  site.Post("taro", [&] {
    SetViewSettings(project, {.view = 2, .date = Day(3), .tab = 1});
    // Only the tab is given, so view and date must survive. The tab is 0, which has to be stored
    // and not be taken for a missing setting.
    SetViewSettings(project, {.tab = 0});
    HObject& own = GetPersonalProjectRecord(project);
    EXPECT_EQ(TextOf(own, "View") + TextOf(own, "Tab") + TextOf(own, "vDate"), "20da.2024.5.3");

    // Closing all folders replaces what was kept for single ones, so the entry for the root must
    // be gone afterwards.
    CloseFolder(project, root);
    CloseAllFolders(project);
    // Made after everything was closed, to see what a folder that is new since then gets.
    const uint32_t theme = MakeTheme(root, "Theme");
    MakeTask(theme, "Task");
    EXPECT_TRUE(HasValue(own, "Close"));
    EXPECT_EQ(AsRecord(own.GetObject("Folder"))->GetValueAt(theme), HValue(1));
    EXPECT_FALSE(AsRecord(own.GetObject("Folder"))->HasValueAt(root));
  });
}

TEST_F(ProjectTree, ListsAreGroupedAndOrderedForPages) {
  site.Post("taro", [&] {
    HContainerList& list = GetItemDefinitions(project);
    Ids ids;
    for (const int32_t group : {5, 0, 9, 5}) {
      ids.push_back(AddItem(project, {"Item"}));
      list.GetTail()->SetProperty("SubID", group);
      // The count serves as user id, so the four items belong to users 1 to 4.
      list.GetTail()->SetProperty("UID", list.GetCount());
    }
    const auto make_list = [&] {
      // Each list needs an owner, for which a spare item is added. The spares join the definitions
      // as well, but have no SubID and so no group.
      return &GetOrCreateChild<HValues>(*list.GetByOID(AddItem(project, {"Spare"})), "List");
    };
    HObject *sorted = make_list(), *groups = make_list(), *run = make_list();
    SortBySubID({sorted, &list, groups});
    // Group 0 is left out, and 5 is named once though two items have it.
    EXPECT_THAT(ListIds(groups), ElementsAre(9, 5));
    // The run starts at position 1, behind the single item of group 9. Its two items take
    // positions 1 and 2, so 3 is where the next run would begin.
    EXPECT_EQ(CollectSubIDRun({run, sorted, &list, 5, 1}), 3);
    EXPECT_THAT(ListIds(run), testing::UnorderedElementsAre(ids[0], ids[3]));

    // Users 3 and 1 own the third and the first item. These go to the end in the order of the
    // form, which leaves the second item in front.
    MoveListedUsersToEnd(list, FormOf({}, {3, 1}), "members");
    EXPECT_EQ(list.GetOIDs().front(), ids[1]);
    EXPECT_EQ(list.GetOIDs().back(), ids[0]);

    // Flagging 9 twice must not list it twice.
    for (const uint32_t id : {5, 9, 7, 9}) FlagProjectForUser(id, ken);
    EXPECT_THAT(ListFlaggedProjects(ken), ElementsAre(9, 7, 5));
  });
}

}  // namespace
