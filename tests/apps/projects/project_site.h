/*
 * A fixture and the small helpers around it set up one project on a test installation and let
 * tests act on it as different users. The constructor makes the project inside a request by taro
 * and keeps its two ids, which the Make functions then use. Those functions, like Theme and Task,
 * expect a request to be running already, while Refusal, ListNew and IsFlagged open one themselves
 * for the user they are given. Dates are written as day numbers and forms as short lists of
 * fields, so that a test shows only what matters to it.
 */
#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "apps/projects/documents/discussion.h"
#include "apps/projects/documents/documents.h"
#include "apps/projects/documents/draft.h"
#include "apps/projects/life_cycle.h"
#include "apps/projects/tree/tasks.h"
#include "apps/projects/tree/themes.h"
#include "apps/projects/tree/tree.h"
#include "apps/projects/unread.h"
#include "server/stored.h"
#include "server/uploads.h"
#include "support/installation.h"

using namespace projects;
using namespace HProjectLogic;
using testing::ElementsAre;
using testing::IsEmpty;
using Ids = std::vector<uint32_t>;

// Counted from the first of May 2024, which is day 1.
inline HDate Day(int32_t number) {
  // Stepping day by day crosses month ends in both directions: Day(32) is the first of June,
  // Day(0) the 30th of April.
  HDate day(2024, 5, 1);
  for (; number > 1; --number) day.NextDay();
  for (; number < 1; ++number) day.PrevDay();
  return day;
}
// Both ends belong to the period, so Days(10, 10) is one whole day.
inline Period Days(int32_t first, int32_t last) { return {Day(first), Day(last)}; }

inline HProperties FormOf(std::initializer_list<RequestArgument> fields, const Ids& members = {}) {
  HProperties form;
  for (const auto& [name, value] : fields) form.Add(name)->value = value;
  // Each id is added as a further field of the same name, which is how a form carries several
  // members.
  for (const uint32_t id : members) form.Add("Members")->value = id;
  return form;
}

inline std::string TextOf(HObject& object, const char* key) {
  return GetText(object, key).GetText();
}

// In the order in which a page walks them.
inline Ids IdsOf(HObject* list) {
  Ids ids;
  for (HListWalk walk(AsCollection(list)); HObject* object = walk.Next();) {
    ids.push_back(object->GetOID());
  }
  return ids;
}

inline HFileItem* Upload(const char* name, std::string_view bytes) {
  AddUpload("File", name, bytes);
  return HMultiPart::GetInstance().Find("File");
}

inline constexpr std::string_view kGif = "GIF89a and so on";

// On the 10th of May, taro leads "Launch", which lasts the month; hanako and jiro are members too,
// and ken is not. Projects can be private.
class ProjectSite : public testing::Test {
 protected:
  ProjectSite() {
    site.SetTime({2024, 5, 10, 9, 0});
    // The ids of the users are ready here, because member initializers run before the body of the
    // constructor.
    site.Post("taro", [&] {
      GetRoot().SetProperty("Access", 1);
      project = MakeProject("Launch", {taro, hanako, jiro});
      root = GetProject(project).GetOID();
    });
  }

  // These work within a request.
  uint32_t MakeProject(const char* name, const Ids& members, const HValue& privacy = {}) const {
    return EntryProjectWithLogo(
        FormOf({{"Name", name}, {"UID", taro}, {"Private", privacy}}, members), Days(1, 31),
        nullptr);
  }
  uint32_t MakeTheme(uint32_t parent, const char* name, const Period& period = Days(1, 31)) const {
    return EntryTheme(project, FormOf({{"Pos", parent}, {"Name", name}, {"LID", taro}}), period);
  }
  uint32_t MakeTask(uint32_t parent, const char* name, const Ids& members = {},
                    const Period& period = Days(1, 31)) const {
    return EntryTask(project, FormOf({{"Pos", parent}, {"Name", name}}, members), period);
  }
  uint32_t MakeDocument(uint32_t parent, const char* name, const Ids& readers = {},
                        HFileItem* file = nullptr) const {
    // EntryDocument is given no name, text or readers. They come from the draft, so the draft and
    // its readers have to be saved first.
    SaveDraft({.name = name, .contents = "text", .upload = file},
              FormOf({{"SimpleReplyConfig", 1}, {"SimpleReplyEnable", 1}}));
    SetDraftNotifyMembers(FormOf({}, readers));
    return EntryDocument(project, parent, "Sales");
  }
  HObject& Theme(uint32_t id) const { return GetNode(GetProject(project), kTheme, id); }
  HObject& Task(uint32_t id) const { return GetNode(GetProject(project), kTask, id); }

  // These are requests.
  template <class Work>
  int32_t Refusal(const UserName& user, Work work) const {
    // Gives 0 when the work goes through, and then the request has really taken place. A test that
    // must leave no trace has to throw at the end of its work.
    return ErrorOf([&] { site.Post(user, work); });
  }
  Ids ListNew(const UserName& user, const char* list) const {
    return site.Get(user, [&] { return IdsOf(GetProject(project).GetObject(list)); });
  }
  bool IsFlagged(uint32_t user) const {
    return site.Get(user, [&] { return HasId(ListFlaggedProjects(user), project); });
  }
  std::set<std::string> ListFiles() const { return site.ListFiles("xn5/file/Project"); }
  std::string ReadFile(uint32_t id) const {
    return site.Read("xn5/file/Project/" + std::to_string(id));
  }

  // Must stay above the ids, which are looked up in it while the members are initialized in this
  // order.
  Installation site{ListUsers({"taro", "hanako", "jiro", "ken"})};
  const uint32_t taro = site.GetUserId("taro");
  const uint32_t hanako = site.GetUserId("hanako");
  const uint32_t jiro = site.GetUserId("jiro");
  const uint32_t ken = site.GetUserId("ken");
  // Its PID, and its id as a parent.
  uint32_t project = 0;
  uint32_t root = 0;
};
