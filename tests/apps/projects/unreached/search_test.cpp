/*
 * The project search is compared with simpler means of finding the same nodes. For paging, random
 * trees are grown, a plain recursive walk lists every hit, and the search is then followed page by
 * page from one head position to the next until both lists agree. Other tests fix the scope of a
 * search for one user, check that it releases the nodes it has visited, and try the keys that look
 * beyond a name. Find runs a search within the current request and gathers its rows and positions
 * into a Page.
 */
#include <map>

#include "apps/projects/extras.h"
#include "apps/projects/project_site.h"
#include "apps/projects/unreached/search/collection.h"
#include "objectdb/stores/database.h"
#include "server/named_objects.h"
#include "server/stored.h"
#include "support/random_steps.h"

namespace {

using Settings = std::vector<RequestArgument>;

// A position holds one id for each level, and one with nothing but zeros means that there is no
// such page.
struct Page {
  Ids ids;
  Position previous, next, last;
};

class ProjectSearch : public ProjectSite {
 protected:
  // Within a request: a search for "hit" in names.
  static Page Find(const Settings& settings, const Position& head = {}) {
    // In the order of the levels in Position. With H in front these names are the head that goes
    // in, with P, N and L the positions that come out.
    const std::string kIds[] = {"PID", "TID", "KID", "BID"};
    HProjectCollection search;
    for (const char* kind : {"SearchProject", "SearchTheme", "SearchTask", "SearchDoc"}) {
      AsVector(search.GetObject(kind)->GetObject("SearchItems"))->Add("Name");
    }
    search.SetProperty("SearchText", "hit");
    // Set after the default text, so a test can replace that by passing its own SearchText.
    for (const auto& [name, value] : settings) search.SetProperty(name, value);
    for (size_t i = 0; i < kLevels; ++i) search.SetProperty(("H" + kIds[i]).c_str(), head[i]);
    const auto read = [&](const char* letter) {
      Position position;
      for (size_t i = 0; i < kLevels; ++i) position[i] = GetId(search, (letter + kIds[i]).c_str());
      return position;
    };
    // Braces are evaluated from left to right, so the rows are walked before the positions are
    // read.
    return {IdsOf(&search), read("P"), read("N"), read("L")};
  }

  static uint32_t GetNamedId(const Position& position) {
    uint32_t deepest = 0;
    // The last id that is not zero wins, because deeper levels come later: {4, 0, 9, 0} names 9.
    for (const uint32_t id : position) deepest = id ? id : deepest;
    return deepest;
  }

  void GrowTree(Chance& chance) {
    const auto name = [&] { return chance.OneIn(3) ? "miss" : "hit"; };
    project = MakeProject(name(), {taro, hanako});
    // Themes and tasks can go below branches, which are the project and its themes. Documents can
    // go below tasks too, so parents holds all of these.
    Ids branches{GetProject(project).GetOID()}, parents = branches;
    for (int count = chance.Between(0, 25); count > 0; --count) {
      const uint32_t branch = chance.Pick(branches);
      if (chance.OneIn(3)) {
        MakeDocument(chance.Pick(parents), name());
      } else if (chance.OneIn(3)) {
        branches.push_back(parents.emplace_back(MakeTheme(branch, name())));
      } else {
        // The first days differ because the tasks of a member are ordered by them, and the search
        // for one user follows that order.
        const Period period = Days(chance.Between(1, 20), 31);
        parents.push_back(MakeTask(branch, name(), {chance.OneIn(2) ? taro : hanako}, period));
      }
    }
  }

  // The plain walk, which lists everything.
  static void ListBelow(HObject& node, const char* relation, bool reverse,
                        std::vector<HObject*>& all) {
    std::vector<HObject*> children = ListRelated(node, relation);
    // Reversing turns the children within one relation around. The order of the relations
    // themselves stays as it is in ListTree.
    if (reverse) std::ranges::reverse(children);
    for (HObject* child : children) ListTree(*child, reverse, all);
  }
  static void ListTree(HObject& node, bool reverse, std::vector<HObject*>& all) {
    // A node comes before everything below it, in either direction.
    all.push_back(&node);
    for (const char* relation : {kDocuments, kTasks, kThemes})
      ListBelow(node, relation, reverse, all);
  }
  static Ids ListHits(bool reverse, uint32_t user, std::string_view disabled_class) {
    Ids project_ids = GetProjectList().GetOIDs();
    // The newest project comes first unless the search is reversed.
    if (!reverse) std::ranges::reverse(project_ids);
    std::vector<HObject*> all;
    for (const uint32_t id : project_ids) {
      HObject* member = FindMemberRecord(GetProject(id), user);
      if (!user) ListTree(GetProject(id), reverse, all);
      // For one user, a project counts only if he has tasks in it. Then come the project itself
      // and his tasks with what lies below them, but no themes.
      if (!member || ListRelated(*member, kTasks).empty()) continue;
      all.push_back(&GetProject(id));
      ListBelow(*member, kTasks, reverse, all);
    }
    Ids hits;
    for (HObject* node : all) {
      // Filtered only after the walk, so that a hit below a miss or below a disabled class is
      // still found.
      if (TextOf(*node, "Name") == "hit" && TextOf(*node, "Class") != disabled_class) {
        hits.push_back(node->GetOID());
      }
    }
    return hits;
  }

  // Pages forward through all hits and checks the links of every page. With 10 hits and 3 rows the
  // pages start at 0, 3, 6 and 9. The last position names hit 7, because it is counted back from
  // the end to give a full page.
  static void ComparePages(const Ids& hits, size_t rows, Settings settings) {
    settings.push_back({"Rows", static_cast<int32_t>(rows)});
    Position head{};
    for (size_t start = 0; start < hits.size(); start += rows) {
      const Page page = Find(settings, head);
      const size_t end = std::min(start + rows, hits.size());
      ASSERT_EQ(page.ids, Ids(hits.begin() + start, hits.begin() + end));
      EXPECT_EQ(GetNamedId(page.previous), start ? hits[start - rows] : 0);
      EXPECT_EQ(GetNamedId(page.last), end < hits.size() ? hits[hits.size() - rows] : 0);
      if (start) {
        // Going back one page and then forward again must lead to the same head.
        EXPECT_EQ(Find(settings, page.previous).next, head);
      }
      head = page.next;
    }
    // The final page has no next one, so the loop must end with an empty position.
    EXPECT_EQ(head, Position{});
  }
};

TEST_F(ProjectSearch, ThePagesJoinedAreThePlainWalk) {
  constexpr std::pair<const char*, const char*> kDisabled[] = {{"EnableNothing", ""},
                                                               {"EnableProject", "Project"},
                                                               {"EnableTheme", "ProjectTheme"},
                                                               {"EnableTask", "ProjectTask"},
                                                               {"EnableDoc", "ProjectDoc"}};
  Chance chance;
  site.Post("taro", [&] {
    for (int i = 0; i < 8; ++i) GrowTree(chance);
  });
  for (const bool reverse : {false, true}) {
    for (const uint32_t user : {0u, hanako}) {
      for (const auto& disabled : kDisabled) {
        SCOPED_TRACE(testing::Message() << reverse << " " << user << " " << disabled.first);
        const Ids hits = site.Get("taro", [&] { return ListHits(reverse, user, disabled.second); });
        // Without hits ComparePages would have nothing to compare and would pass.
        ASSERT_FALSE(hits.empty());
        site.Get("taro", [&] {
          ComparePages(hits, chance.Between(1, 7),
                       {{"Reverse", reverse}, {"UID", user}, {disabled.first, 0}});
        });
      }
    }
  }
}

TEST_F(ProjectSearch, ItsScopeLeavesOutProjectsAndTasks) {
  std::map<uint32_t, std::string> names;
  site.Post("taro", [&] {
    const auto add = [&](const char* label, const Ids& members, const HValue& privacy) {
      project = MakeProject("hit", members, privacy);
      // MakeTask and FinishTask work on the fixture's project and root, so both are moved to the
      // project added last.
      names[root = GetProject(project).GetOID()] = label;
    };
    add("private ", {}, 1);
    add("finished ", {}, {});
    FinishProjectToday(project);
    add("own ", {ken}, 1);
    names[MakeTask(root, "hit", {}, Days(1, 2))] = "late ";
    const uint32_t done = MakeTask(root, "hit");
    names[done] = "done ";
    StartTask(project, done, Day(1));
    FinishTask(project, done, Day(1));
  });
  // Seen by ken, who is no member of the private project, so its label must not turn up in any
  // case. Projects last from day 1 to 31: a search from 31 to 40 still touches them, one from 32
  // on or up to day 0 does not.
  const std::pair<Settings, const char*> cases[] = {
      {{}, "own late done finished "},
      {{{"Rows", 0}}, ""},
      {{{"UID", 99999}}, ""},
      {{{"ProjectStatus", 2}}, "finished "},
      {{{"ProjectStatus", 1}, {"TaskStatus", 1}}, "own late "},
      {{{"MemberProject", 1}, {"TaskStatus", 3}}, "own done "},
      {{{"SearchSetDate", Day(31)}, {"SearchEndDate", Day(40)}, {"EnableTask", 0}},
       "own finished "},
      {{{"SearchSetDate", Day(32)}, {"SearchEndDate", Day(40)}}, ""},
      {{{"SearchSetDate", Day(-9)}, {"SearchEndDate", Day(0)}}, ""},
  };
  site.Get("ken", [&] {
    for (auto [settings, expected] : cases) {
      // Put in front, so that a case with its own number of rows is applied later and wins.
      settings.insert(settings.begin(), {"Rows", 10});
      std::string found;
      for (const uint32_t id : Find(settings).ids) found += names.at(id);
      EXPECT_EQ(found, expected);
    }
    // The head names a task that does not exist, which gives an empty page and not an error.
    EXPECT_THAT(Find({{"Rows", 10}}, {root, 0, 99999}).ids, IsEmpty());
  });
}

TEST_F(ProjectSearch, ItKeepsNothingOfTheTreeInMemory) {
  Chance chance;
  site.Post("taro", [&] {
    for (int i = 0; i < 8; ++i) GrowTree(chance);
  });
  site.Get("taro", [&] {
    // A text that no node has makes the search go through all of them.
    EXPECT_THAT(Find({{"Rows", 10}, {"SearchText", "nowhere"}}).ids, IsEmpty());
    // Newest first, because a child is younger than its parent and loads nothing else.
    HDatabase& store = *AsPersist(&GetRoot())->GetDatabase();
    int nodes = 0;
    for (uint32_t id = store.GetLastOID(); id > 0; --id) {
      bool newly_loaded = false;
      HPersist* object = store.GetObject(id, &newly_loaded);
      // Ids without an object, and objects that are no nodes of the tree, say nothing about the
      // search.
      if (!object || !HasValue(*object, "Class")) continue;
      EXPECT_TRUE(newly_loaded) << object->GetClassName();
      ++nodes;
    }
    // Guards against passing because hardly any nodes were looked at.
    EXPECT_GT(nodes, 50);
  });
}

TEST_F(ProjectSearch, ItKnowsCommentsPeopleItemsAndStatus) {
  site.Post("taro", [&] {
    const HString item = GetItemField(AddItem(project, {"Tool"}));
    // Planned for days 1 to 2 and never started, so the task is late on day 10.
    HObject& task = Task(EntryTask(
        project, FormOf({{"Pos", root}, {"Name", "T"}, {item, "Hammer"}}, {jiro}), Days(1, 2)));
    const uint32_t id = MakeDocument(root, "D", {hanako});
    const uint32_t oldest = AddComment(project, id, {"Needle"});
    AddComment(project, id, {"Hay"});
    HObject& document = GetDocument(project, id);

    // Status is matched by the word shown to users, not by the stored "Late", and names are
    // matched without regard to case. The comment with the needle has to be the last case, as the
    // checks after the loop read what it left behind.
    const struct {
      HObject& node;
      const char *key, *word;
      bool matches;
    } cases[] = {{task, "Status", "遅れ", true},         {task, "Status", "Late", false},
                 {task, "Members", "JIRO", true},        {task, "Members", "taro", false},
                 {task, "Items", "hammer", true},        {document, "Items", "hammer", false},
                 {document, "Notify", "hanako", true},   {document, "Notify", "jiro", false},
                 {document, "Comments", "straw", false}, {document, "Comments", "needle", true}};
    HProjectListSearch by_condition;
    for (const auto& [node, key, word, matches] : cases) {
      // New for each case, since search items add up, whereas by_condition is shared to keep its
      // last hit.
      HProjectMapSearch by_word;
      by_word.GetSearchItems().Add(key);
      by_word.SetProperty("SearchText", word);
      EXPECT_EQ(by_word.Match(&node), matches) << key << " " << word;

      HDetailedSearchCondition condition;
      ASSERT_TRUE(condition.Set(key, word, HSearchCondition::kContains));
      EXPECT_EQ(by_condition.JudgeCondition(&node, condition), matches) << key << " " << word;
    }
    EXPECT_EQ(by_condition.GetProperty("HitPos"), HValue(1));
    EXPECT_EQ(by_condition.GetProperty("FID"), HValue(oldest));
  });
}

}  // namespace
