/*
 * Checks how a project is filled from rows of comma-separated fields. ImportLine splits a line and
 * hands it to ImportRow with the project's id and a flag, and ImportRow answers 0 or an error
 * code. The fixture imports a good set of rows before each test, and DescribeProject turns the
 * stored tree into one string, so a test can compare the state before and after further rows. The
 * last tests change items, links and milestones directly, on a project without imported rows.
 */
#include "apps/projects/import.h"

#include "apps/projects/extras.h"
#include "objectdb/search/detailed_search.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/time_maps.h"
#include "project_site.h"
#include "server/stored.h"

namespace {

// The order matters: paths begin with the name that the Project row gives, and a parent's row
// stands before those of its children. Blanks around a name or URL, a kind in small letters and an
// empty row must all be accepted.
constexpr const char* kRows[] = {
    "Project, Move ,2024/4/1,2024/6/30,1,,A memo,hanako,,2,hanako,,jiro,",
    "Item,Effort,String,10",
    "Link,Plan, https://example.com/plan ,1",
    "Milestone,2024/6/1,Keys",
    "Theme,2024,Move,2024/4/1,2024/5/31,jiro,,First half",
    "theme,Packing,Move\\2024,2024/4/1,2024/4/30,hanako",
    "Task,Boxes,Move\\2024\\Packing,2024/4/1,2024/4/9,2024/4/2,2024/4/3,,3,1,hanako,",
    "Task,Budget,Move,2024/4/1,2024/6/30",
    "",
};

class ProjectImport : public ProjectSite {
 protected:
  ProjectImport() {
    project = site.Post("taro", NewProject);
    Import(kRows, "New");
  }

  // Within a request. The flag is "New" or "Off".
  int32_t ImportLine(std::string_view line, const char* flag = "New") const {
    HDetailedSearchQuery parameters;
    parameters.SetProperty("PID", project);
    parameters.SetProperty(flag, 1);
    std::vector<HString> row;
    // The last field ends the loop: find answers npos, substr takes the rest, and npos + 1 wraps
    // to 0, so remove_prefix does nothing. A comma at the end gives one more empty field, and an
    // empty line gives a single empty field.
    for (size_t end = 0; end != line.npos; line.remove_prefix(end + 1)) {
      row.emplace_back(line.substr(0, end = line.find(',')));
    }
    return ImportRow(row, &parameters);
  }
  void Import(std::span<const char* const> lines, const char* flag) const {
    site.Post("taro", [&] {
      for (const char* line : lines) EXPECT_EQ(ImportLine(line, flag), 0) << line;
    });
  }

  static std::string Describe(HObject& node) {
    std::string text;
    for (const char* key : {"Name", "Leader", "Members", "Memo", "Private", "EndDate", "Finish"}) {
      if (HasValue(node, key)) text += TextOf(node, key) + " ";
    }
    // Values of the project's own items follow without their names. For Boxes this is the 3 at the
    // end, its Effort.
    for (const HValueItem& item : AsRecord(&node)->GetValues())
      text += item.value.GetString().GetText();
    for (const char* relation : {kThemes, kTasks}) {
      for (HObject* child : ListRelated(node, relation)) text += "(" + Describe(*child) + ")";
    }
    return text;
  }
  std::string DescribeProject() const {
    return site.Get("taro", [&] {
      HProject& stored = GetProject(project);
      std::string text = Describe(stored);
      for (const char* child : {"Items", "Links", "Milestone", "ThemeSet", "TaskSet"}) {
        HObject* list = stored.GetObject(child);
        // A map tells its size in Count, while for other lists the ids are counted.
        text += " " + (AsMap(list) ? TextOf(*list, "Count") : std::to_string(IdsOf(list).size()));
      }
      return text;
    });
  }
};

TEST_F(ProjectImport, TheSameRowsTwiceGiveTheSameTree) {
  const std::string once = DescribeProject();
  // The last five numbers count items, links, milestones, themes and tasks. Both themes and both
  // tasks are counted, although Packing and Boxes lie deeper in the tree.
  EXPECT_EQ(
      once,
      "Move hanako A memo 1 da.2024.6.30 (2024 jiro First half da.2024.5.31 (Packing hanako "
      "da.2024.4.30 (Boxes hanako da.2024.4.9 da.2024.4.3 3)))(Budget da.2024.6.30 ) 1 1 1 2 2");
  Import(kRows, "Off");
  EXPECT_EQ(DescribeProject(), once);
}

// Many rows pair a good change, such as the name Other, the leader ken or the memo Changed, with
// one bad field. A row that was applied up to its error would therefore show in the description.
TEST_F(ProjectImport, ARefusedRowChangesNothing) {
  const std::pair<const char*, int32_t> refused[] = {
      {"Chapter,One", 16209},
      {"Project,Other,2024/4/1", 10204},
      {"Project,Other,2024/4/31,2024/6/30", 10401},
      {"Project,Other,2024/7/1,2024/6/30,,,,ken,", 10401},
      {"Project,Other,2024/4/1,2024/6/30,,soon,,ken,", 10401},
      {"Project,Other,2024/4/1,2024/6/30,,,,ken,,1,nobody,", 16211},
      {"Theme,New,Launch,2024/4/1,2024/4/2,jiro", 16212},
      {"Theme,New,Move,2024/4/1,2024/4/2,ken", 16211},
      {"Theme,New,Move,2024/3/1,2024/4/2,jiro", 16203},
      {"Theme,2024,Move,2024/3/1,2024/4/2,hanako,,Changed", 16203},
      {"Task,New,Move,2024/3/1,2024/4/2", 16203},
      {"Task,New,Move,2024/4/1,2024/4/2,,2024/4/2", 16203},
      {"Task,New,Move,2024/4/1,2024/4/2,2024/5/11", 10401},
      {"Task,New,Move,2024/4/1,2024/4/2,,,,,1,ken,", 16211},
      {"Task,Budget,Move,2024/4/1,2024/4/2,,2024/4/2,Changed", 16202},
      {"Item,Size,Text", 10204},
      {"Item,,Text,1", 10204},
      {"Link,Trap, javascript:alert(1)", 14005},
      {"Milestone,2024/6/31,Keys", 10401},
      {"Milestone,2024/6/1,　", 10204},
  };
  const std::string before = DescribeProject();
  site.Post("taro", [&] {
    for (const auto& [line, code] : refused) EXPECT_EQ(ImportLine(line), code) << line;
    // An empty row answers -1 even with a null query.
    EXPECT_EQ(ImportRow({}, nullptr), -1);
    // Without Access on the root even the first good row is refused. This stands last, because the
    // earlier cases need the right.
    GetRoot().RemoveProperty("Access");
    EXPECT_EQ(ImportLine(kRows[0]), 16213);
  });
  EXPECT_EQ(DescribeProject(), before);
}

TEST_F(ProjectImport, OffSilencesTheWholeRow) {
  // The first row makes a task that is already started and finished, the second starts an existing
  // one and adds a member. Neither may tell jiro.
  const char* const rows[] = {"Task,New,Move\\2024,2024/4/1,2024/4/9,2024/4/2,2024/4/3,,,1,jiro,",
                              "Task,Budget,Move,2024/4/1,2024/6/30,2024/4/2,,,,1,jiro,"};
  Import(rows, "Off");
  EXPECT_FALSE(IsFlagged(jiro));
  // The one task is Boxes, which the fixture imported with the flag New.
  EXPECT_EQ(ListNew("hanako", "TaskNotified").size(), 1u);
}

TEST_F(ProjectImport, AUserIsFoundByHisIdBeforeHisName) {
  site.Get("taro", [&] {
    const HString id = HValue(ken).GetString();
    // Each call takes two fields, a name and an id. ken's id wins over the name jiro, while 99999,
    // which no user has, and an id with a letter behind it fall back to the name.
    const HString row[] = {"jiro", id, "jiro", "99999", "jiro", id + "x"};
    RowFields fields(row);
    EXPECT_EQ(ParseUserField(fields), ken);
    EXPECT_EQ(ParseUserField(fields), jiro);
    EXPECT_EQ(ParseUserField(fields), jiro);
  });
}

using ProjectExtras = ProjectSite;

TEST_F(ProjectExtras, ItemsAndLinksAreChangedAndDeleted) {
  site.Post("taro", [&] {
    const uint32_t item = AddItem(project, {"Notes", "text", 0, 5});
    HObject& definition = *GetItemDefinitions(project).GetHead();
    // A width of 0 is stored as no value, hence nothing before the x. As a Number the item keeps
    // its width of 8 and drops the height.
    EXPECT_EQ(TextOf(definition, "Cols") + "x" + TextOf(definition, "Rows"), "x5");
    ModifyItem(project, item, {"Notes", "Number", 8, 5});
    EXPECT_EQ(TextOf(definition, "Cols") + "x" + TextOf(definition, "Rows"), "8x");
    DeleteItem(project, item);
    EXPECT_EQ(ErrorOf([&] { ModifyItem(project, item, {"Notes"}); }), 501);

    const uint32_t link = AddLink(project, {"Plan", "plan.html"});
    ModifyLink(project, link, {"Plan", " mailto:a@example.com "});
    EXPECT_EQ(TextOf(*ListElements(GetProject(project).GetObject("Links")).at(0), "URL"),
              "mailto:a@example.com");
    DeleteLink(project, link);
    EXPECT_EQ(ErrorOf([&] { ModifyLink(project, link, {"Plan"}); }), 501);
  });
}

TEST_F(ProjectExtras, MilestonesOfOneDayStayApart) {
  site.Post("taro", [&] {
    const uint32_t moved = AddMilestone(project, {Day(5), "Moved"});
    const uint32_t kept = AddMilestone(project, {Day(5), "Kept"});
    const uint32_t deleted = AddMilestone(project, {Day(5), "Deleted"});
    // A milestone is found by its day together with its id. After the move the old day no longer
    // leads to it, so the same call fails with 501.
    ModifyMilestone(project, moved, Day(5), {Day(9), "Moved"});
    EXPECT_EQ(ErrorOf([&] { ModifyMilestone(project, moved, Day(5), {Day(9), "Moved"}); }), 501);
    DeleteMilestone(project, deleted, Day(5));
    // The day is wrong, so this deletes nothing and raises no error.
    DeleteMilestone(project, kept, Day(6));

    HMapWalk walk(dynamic_cast<HDateMap*>(GetProject(project).GetObject("Milestone")));
    // The walk meets the later day first.
    EXPECT_EQ(walk.Next()->GetProperty("Date"), HValue(Day(9)));
    EXPECT_EQ(walk.Next()->GetOID(), kept);
    EXPECT_FALSE(walk.Next());
  });
}

}  // namespace
