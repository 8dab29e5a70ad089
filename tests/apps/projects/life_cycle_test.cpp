/*
 * Follows whole projects from the form that makes them to their deletion, by direct calls, by
 * commands and through the pages. A project stands in two stores, once as the project itself and
 * once in the list of projects, and members have lists of their own besides. The tests check that
 * these places agree, also after a request that is killed on its way, and that refused forms leave
 * them alone. Finishing, resuming, logos and the order of a user's own list are covered as well.
 */
#include "apps/projects/rights.h"
#include "project_site.h"
#include "support/phone.h"
#include "support/processes.h"

namespace {

using Projects = ProjectSite;

TEST_F(Projects, ARefusedFormMakesNothing) {
  const struct {
    HValue name, leader;
    Period period;
    int32_t error;
  } cases[] = {{"", taro, Days(1, 2), 10204},    {"A", {}, Days(1, 2), 10204},
               {"A", 99999, Days(1, 2), 501},    {"A", taro, Days(2, 1), 10401},
               {"A", taro, {Day(1), {}}, 10401}, {"A", taro, {{2024, 2, 30}, Day(1)}, 10401}};
  site.Post("taro", [&] {
    for (const auto& form : cases) {
      const HProperties fields = FormOf({{"Name", form.name}, {"UID", form.leader}});
      // Making and changing share the same rules, so both must refuse the form with the same
      // error. The checks below show that neither a project was added nor a member lost.
      EXPECT_EQ(ErrorOf([&] { EntryProject(fields, form.period); }), form.error);
      EXPECT_EQ(ErrorOf([&] { ModifyProject(project, fields, form.period); }), form.error);
    }
    EXPECT_THAT(GetProjectList().GetOIDs(), ElementsAre(project));
    EXPECT_TRUE(IsProjectMember(project, hanako));
  });
}

TEST_F(Projects, FieldsThatAreNamedByUsersMakeMembers) {
  site.Post("taro", [&] {
    // ken's field counts although its value is empty. An id with a letter behind it and the id of
    // no user are ignored, and the number 2024 is stored as a text.
    AddArguments({{"Name", 2024},
                  {"UID", jiro},
                  {"SetDate", Day(1)},
                  {"EndDate", Day(1)},
                  {HValue(ken).GetString(), ""},
                  {HValue(hanako).GetString() + "x", 1},
                  {"99999", 1}});
    const uint32_t made = CallCommand("Project", "Entry").GetDWord();
    EXPECT_THAT(IdsOf(FindRelation(GetListElement(made), "Users")), ElementsAre(ken));
    EXPECT_EQ(GetProject(made).GetProperty("Name"), HValue("2024"));
    EXPECT_EQ(TextOf(GetProject(made), "Leader"), "jiro");

    // A project cannot be left without a leader. The new leader hanako joins the users, whereas
    // jiro was named leader in the form and is not among them.
    EXPECT_EQ(ErrorOf([&] { ChangeLeader(made, 0); }), 16221);
    ChangeLeader(made, hanako);
    EXPECT_THAT(IdsOf(FindRelation(GetListElement(made), "Users")), ElementsAre(ken, hanako));
  });
}

TEST_F(Projects, WhatWasNewIsFlaggedAgainOnResuming) {
  const uint32_t task = site.Post("taro", [&] { return MakeTask(root, "Task", {hanako}); });
  // Finishing takes the flag away but keeps what is unread. Resuming flags hanako again for her
  // task, and not jiro, who had nothing new.
  site.Post("taro", [&] { FinishProjectToday(project); });
  EXPECT_FALSE(IsFlagged(hanako));

  site.Post("taro", [&] { ResumeProject(project); });
  EXPECT_TRUE(IsFlagged(hanako));
  EXPECT_FALSE(IsFlagged(jiro));
  EXPECT_THAT(ListNew("hanako", "TaskNotified"), ElementsAre(task));
}

TEST_F(Projects, ALogoIsAPictureAndReplacesTheOldOne) {
  const auto change = [&](const char* remove, HFileItem* logo) {
    ModifyProjectWithLogo(project, FormOf({{"Name", "Launch"}, {"UID", taro}, {"Remove", remove}}),
                          Days(1, 31), logo);
  };
  // Name and content must both be those of a picture: first the name is wrong, then the content.
  EXPECT_EQ(Refusal("taro", [&] { SetLogo(project, Upload("logo.html", kGif)); }), 14002);
  EXPECT_EQ(Refusal("taro", [&] { change("", Upload("logo.gif", "<html> and so on")); }), 14002);
  site.Post("taro", [&] { SetLogo(project, Upload("old.gif", kGif)); });
  site.Post("taro", [&] { change("", Upload("new.gif", "GIF89a, a new one")); });
  // Without an upload and without Remove the present logo stays.
  site.Post("taro", [&] { change("", nullptr); });
  ASSERT_EQ(ListFiles().size(), 1u);
  EXPECT_EQ(
      ReadFile(site.Get("taro", [&] { return GetProject(project).GetObject("Logo")->GetOID(); })),
      "GIF89a, a new one");

  site.Post("taro", [&] { change("1", nullptr); });
  EXPECT_THAT(ListFiles(), IsEmpty());
  // Get runs a request that may not write, so making a project in it fails with 502.
  EXPECT_EQ(ErrorOf([&] { site.Get("taro", [&] { MakeProject("Read only", {}); }); }), 502);
}

TEST_F(Projects, AUserOrdersHisOwnList) {
  site.Post("taro", [&] {
    const uint32_t second = MakeProject("Second", {taro}), third = MakeProject("Third", {taro});
    // Field names match in any case, and the unknown id and the field Other are skipped. The
    // result is that of moving third and then second to the front. The common list keeps its
    // order.
    AddArguments({{"top", third}, {"Top", 99999}, {"Other", project}, {"Top", second}});
    HContainerList& own = *FindRelation(GetUser(taro), "Projects");
    own.CallMethod("ChangeOrderAll", {"Top"});
    EXPECT_THAT(own.GetOIDs(), ElementsAre(second, third, project));
    EXPECT_THAT(GetProjectList().GetOIDs(), ElementsAre(project, second, third));
  });
}

TEST_F(Projects, AKilledRequestChangesBothStoresOrNeither) {
  const auto count_projects = [&] {
    return site.Get("taro", [&] {
      GetProjectMap().SetProperty("CanIterate", 1);
      Ids stored;
      for (HIterator* walk = GetProjectMap().GetIterator(); walk->HasNext();) {
        // The map is walked from the newest project to the oldest, so inserting at the front gives
        // the order of the lists.
        stored.insert(stored.begin(), GetId(*walk->Next(), "PID"));
      }
      EXPECT_EQ(GetProjectList().GetOIDs(), stored);
      EXPECT_EQ(IdsOf(FindRelation(GetUser(hanako), "Projects")), stored);
      return stored.size();
    });
  };
  const std::function<void()> enter = [&] { MakeProject("Second", {hanako}); };
  const std::function<void()> remove = [&] { DeleteProject(GetProjectList().GetOIDs().back()); };
  for (const auto& [work, change] : {std::pair{enter, 1}, {remove, -1}}) {
    const auto request = [&, work = work] { site.Post("taro", work); };
    const size_t before = count_projects();
    int nth = 1;
    // Kills the request before its first commit, then its second, and so on, until it ends without
    // being killed. A kill at any of these points must leave the old count.
    for (; RunAndKill(KillPoint::kBeforeCommit, nth, request); ++nth) {
      EXPECT_EQ(count_projects(), before);
    }
    EXPECT_GT(nth, 1);
    EXPECT_TRUE(RunAndKill(KillPoint::kBeforeFileSteps, 1, request));
    // Two requests have taken effect: the last one of the loop, which ran to its end, and the one
    // killed after its commit but before its file steps. Entering thus goes from 1 project to 3,
    // and removing from 3 back to 1.
    EXPECT_EQ(count_projects(), before + 2 * change);
  }
}

// A request may mark stores for reading; the forms must take that back.
TEST_F(Projects, ThePagesWriteBothStores) {
  Phone phone(site);
  phone.LogIn("taro");
  const std::string form =
      "p=projects/edit&Save=1&r=Plexon&r=Project&Name=Second&SetDate=da.2024.5.1"
      "&EndDate=da.2024.5.2&UID=" +
      std::to_string(hanako);
  EXPECT_TRUE(phone.Post(form).Shows("Second"));
  site.Get("hanako", [&] { EXPECT_TRUE(IsAccessModify(GetProjectList().GetOIDs().at(1))); });

  phone.Post("p=projects/state&Do=Delete&Sure=1&r=Plexon&PID=" + std::to_string(project));
  site.Get("taro", [&] { EXPECT_FALSE(FindProject(project) || FindListElement(project)); });
}

}  // namespace
