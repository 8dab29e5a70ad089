/*
 * Checks ListReadableProjects, which picks from the project list what the current user may read
 * and what is at the wanted stage. The answer can come from the root's Finished and Private
 * without loading a project, and from the projects themselves where these two are absent. Projects
 * are made, finished, resumed and deleted as taro, then listed as one user or the other.
 */
#include "apps/projects/listing.h"

#include "apps/projects/rights.h"
#include "project_site.h"

namespace {

class ProjectListing : public testing::Test {
 protected:
  // The user becomes leader and single member, so a private project is closed to the other user.
  uint32_t Make(const char* user, bool is_private) const {
    return site.Post(user, [&] {
      const uint32_t id = site.GetUserId(user);
      HProperties form = FormOf({{"Name", "p"}, {"UID", id}}, {id});
      if (is_private) form.SetValue("Private", 1);
      return EntryProjectWithLogo(form, Days(1, 9), nullptr);
    });
  }
  Ids ListFor(const char* user, Stage stage) const {
    return site.Get(user, [&] { return ListReadableProjects(&GetProjectList(), stage); });
  }
  void Work(const std::function<void()>& work) const { site.Post("taro", work); }

  const Installation site{ListUsers({"taro", "hanako"})};
};

TEST_F(ProjectListing, TellsWhatMayBeReadWithoutLoadingIt) {
  Work([] { GetRoot().SetProperty("Access", 1); });
  const uint32_t open = Make("taro", false), closed = Make("taro", true),
                 done = Make("taro", false);
  Work([&] { FinishProject(done, Day(2)); });
  EXPECT_EQ(ListFor("hanako", Stage::kRunning), Ids{open});
  EXPECT_EQ(ListFor("hanako", Stage::kFinished), Ids{done});
  EXPECT_EQ(ListFor("taro", Stage::kRunning), (Ids{open, closed}));
  site.Get("taro", [&] {
    HDatabase& store = *AsPersist(&GetRoot())->GetDatabase();
    const uint32_t id = GetProject(open).GetOID();
    // The project has to be unloaded first, or finding it in memory would prove nothing about the
    // listing.
    GetProject(open).Unload();
    ListReadableProjects(&GetProjectList(), Stage::kRunning);
    EXPECT_FALSE(store.FindLoaded(id));
  });

  Work([&] { ResumeProject(done); });
  Work([&] { DeleteProject(open); });
  EXPECT_EQ(ListFor("hanako", Stage::kRunning), Ids{done});
  EXPECT_EQ(ListFor("hanako", Stage::kFinished), Ids());
}

TEST_F(ProjectListing, AsksTheProjectsOfAnOlderStoreUntilOneChanges) {
  const uint32_t running = Make("taro", false), done = Make("taro", false);
  Work([&] {
    FinishProject(done, Day(2));
    // Leaves the root as in a store that has not recorded these states yet.
    for (const char* name : {"Finished", "Private"}) GetRoot().RemoveObject(name);
  });
  EXPECT_EQ(ListFor("taro", Stage::kFinished), Ids{done});
  // A change of one project must not hide the state of the others: done would turn up as running
  // if just the changed project were recorded.
  Work([&] { UpdateProject(running); });
  EXPECT_EQ(ListFor("taro", Stage::kFinished), Ids{done});
  EXPECT_EQ(ListFor("taro", Stage::kRunning), Ids{running});
}

}  // namespace
