/*
 * Builds three projects: one imported row by row with dates in the past, one public and one
 * private. Team holds what the latter two need: members, privacy, project id and planning day.
 * Found must run first, since the other methods use the id and day that it sets; the ids that it
 * and AddTheme return then place themes, tasks and documents in the tree. Steps run through Act as
 * a given person on a given day, so calls need not follow the calendar: planning on day -30 may
 * come after work on day -24.
 */
#include <optional>
#include <stdexcept>
#include <vector>

#include "apps/projects/documents/discussion.h"
#include "apps/projects/documents/documents.h"
#include "apps/projects/documents/draft.h"
#include "apps/projects/extras.h"
#include "apps/projects/import.h"
#include "apps/projects/life_cycle.h"
#include "apps/projects/store.h"
#include "apps/projects/tree/themes.h"
#include "apps/projects/unread.h"
#include "foundation/values/flag.h"
#include "sample/pictures.h"
#include "sample/sample.h"
#include "server/arguments.h"
#include "server/named_objects.h"
#include "server/uploads.h"

namespace sample {

namespace {

using namespace HProjectLogic;
using Accounts = std::vector<const char*>;

// All days are counted from today.
struct Task {
  const char* name;
  int32_t first;
  int32_t last;
  // The first member is the one who starts and finishes the task, so the list must not be empty if
  // either day is set.
  Accounts members;
  // Empty means that the task has not been started. A plain number could not say so, because 0 is
  // today.
  std::optional<int32_t> started{};
  std::optional<int32_t> finished{};
  const char* memo = "";
};

struct Document {
  const char* writer;
  int32_t day;
  const char* name;
  // Used twice: as the body of the document and, if there is a file name, as the content of the
  // attached file.
  const char* contents;
  const char* file_name = nullptr;
};

// One project, as its leader plans it and its members work in it.
class Team {
 public:
  enum class Privacy { kPublic, kPrivate };

  // The leader is the first of the members.
  Team(const Company& company, Privacy privacy, Accounts members)
      : company_(company), privacy_(privacy), members_(std::move(members)) {}

  uint32_t GetId() const { return id_; }
  HString Text(std::string_view text) const {
    // An empty text, such as a task without a memo, stays empty and does not reach the Company
    // object.
    if (text.empty()) return {};
    return privacy_ == Privacy::kPrivate ? company_.Secret(text) : company_.Text(text);
  }
  // What the leader does on the day on which he plans the project.
  void Plan(const std::function<void()>& work) const {
    // Reads the planning day at the time of the call, so Found has to set it before its own call
    // to Plan.
    company_.Act(members_.front(), {planning_day_}, work);
  }

  // These answer the id by which it is a parent.
  uint32_t Found(const char* name, int32_t first, int32_t last, const char* memo);
  uint32_t AddTheme(uint32_t parent, const char* name, int32_t first, int32_t last,
                    const char* leader) const;
  uint32_t AddTask(uint32_t parent, const Task& task) const;
  uint32_t AddDocument(uint32_t parent, const Document& document) const;
  uint32_t Comment(const char* writer, const When& when, uint32_t document, const char* text,
                   const char* mentioned = nullptr) const;

 private:
  void AddMemberArguments(const Accounts& accounts) const {
    // Repeats the same argument name for each account, so the list grows by one entry per member.
    for (const char* account : accounts) AddArguments({{"Members", company_.User(account)}});
  }

  // Only a reference, so the Company must outlive the Team.
  const Company& company_;
  Privacy privacy_;
  Accounts members_;
  uint32_t id_ = 0;
  int32_t planning_day_ = 0;
};

HCGIArgs& GetForm() { return HCGIArgs::GetInstance(); }

// The field name is fixed, and callers upload one file per Act. The pointer is looked up in the
// shared HMultiPart instance and is not the caller's to delete.
HFileItem* Upload(const char* name, std::string_view bytes) {
  AddUpload("File", name, bytes);
  return HMultiPart::GetInstance().Find("File");
}

uint32_t Team::Found(const char* name, int32_t first, int32_t last, const char* memo) {
  // The project's first day is also the day of all later planning: -30 for the exhibition, -10 for
  // the price revision.
  planning_day_ = first;
  uint32_t root = 0;
  Plan([&] {
    AddArguments({{"Name", Text(name)},
                  {"Memo", Text(memo)},
                  {"UID", company_.User(members_.front())},
                  {"Private", TrueOrEmpty(privacy_ == Privacy::kPrivate)}});
    AddMemberArguments(members_);
    id_ = EntryProjectWithLogo(GetForm(), {company_.Day(first), company_.Day(last)}, nullptr);
    // The project has two ids: id_ names it in calls such as EntryTask, while this one serves as
    // the parent of its top themes, tasks and documents.
    root = GetProject(id_).GetOID();
  });
  return root;
}

uint32_t Team::AddTheme(uint32_t parent, const char* name, int32_t first, int32_t last,
                        const char* leader) const {
  uint32_t id = 0;
  Plan([&] {
    AddArguments({{"Pos", parent}, {"Name", Text(name)}, {"LID", company_.User(leader)}});
    id = EntryTheme(id_, GetForm(), {company_.Day(first), company_.Day(last)});
  });
  return id;
}

uint32_t Team::AddTask(uint32_t parent, const Task& task) const {
  uint32_t id = 0;
  Plan([&] {
    AddArguments({{"Pos", parent}, {"Name", Text(task.name)}, {"Memo", Text(task.memo)}});
    AddMemberArguments(task.members);
    // Takes the first item defined for the project as the effort and sets half the planned days,
    // rounded toward zero: days -12 to 8 give 10, days -20 to -3 give 8. A project without items
    // skips this. The effort item must therefore be added before the tasks and ahead of other
    // items.
    if (const HObject* effort = GetItemDefinitions(id_).GetHead()) {
      AddArguments({{projects::GetItemField(effort->GetOID()), (task.last - task.first) / 2}});
    }
    id = EntryTask(id_, GetForm(), {company_.Day(task.first), company_.Day(task.last)});
  });
  // Runs one step as the task's first member at 17:00 of the given day. The step functions take no
  // date, so the day comes from Act. It needs the id that EntryTask has returned.
  const auto work = [&](int32_t day, void (*step)(uint32_t, uint32_t)) {
    company_.Act(task.members.front(), {day, 17}, [&] {
      SetReadTime(id_, id);
      step(id_, id);
    });
  };
  if (task.started) work(*task.started, StartTaskToday);
  if (task.finished) work(*task.finished, FinishTaskToday);
  return id;
}

uint32_t Team::AddDocument(uint32_t parent, const Document& document) const {
  uint32_t id = 0;
  company_.Act(document.writer, {document.day, 11}, [&] {
    AddArguments("SimpleReplyConfig=1&SimpleReplyEnable=1");
    AddArguments({{"SimpleReplyNameSelect", "確認しました"}});
    AddMemberArguments(members_);
    // Kept in a variable because the draft takes the text and the upload takes a view of its
    // bytes.
    const HString contents = Text(document.contents);
    SaveDraft(
        {.name = Text(document.name),
         .contents = contents,
         .upload = document.file_name ? Upload(document.file_name, contents.View()) : nullptr},
        GetForm());
    // The draft, its notified members and the entry build on one another, so this order must stay.
    // The members come from the arguments added above.
    SetDraftNotifyMembers(GetForm());
    id = EntryDocument(id_, parent, "");
  });
  return id;
}

uint32_t Team::Comment(const char* writer, const When& when, uint32_t document, const char* text,
                       const char* mentioned) const {
  comments::NewComment comment{.contents = Text(text)};
  if (mentioned) comment.mentions.push_back(company_.User(mentioned));
  uint32_t id = 0;
  company_.Act(writer, when, [&] {
    // The writer is noted as having read the document before commenting on it.
    SetReadTime(id_, document);
    id = AddComment(id_, document, comment);
  });
  return id;
}

// Plays a discussion from day -6 to day -1. The id of the document, and later that of taro's
// answer, feed the steps that follow, so the calls cannot be reordered freely.
void DiscussBooth(const Company& company, const Team& team, uint32_t task) {
  const uint32_t layout =
      team.AddDocument(task, {"taro", -6, "ブースのレイアウト案",
                              "入口側にデモ機を2台、奥に商談席を置きます。\nご意見をください。",
                              "レイアウト案.txt"});
  company.Act("jiro", {-5, 10},
              [&] { SimpleReply(team.GetId(), layout, 0, "ok", ReplyAction::kGive); });
  const uint32_t answer = team.Comment("taro", {-4, 14}, layout, "商談席を2つに増やしました。");
  company.Act("misaki", {-1, 9}, [&] {
    SimpleReply(team.GetId(), layout, answer, "good", ReplyAction::kGive);
    Upload("電源の位置.txt", team.Text("電源は北側の柱に2口あります。").View());
    // The command works on the file just uploaded, and its result becomes the argument that goes
    // with the comment. All three steps must share one Act.
    AddArguments({{"File", CallCommand("Util", "Upload")}});
    AddComment(team.GetId(), layout, {.contents = team.Text("会場から電源の図が届きました。")});
  });
  team.Comment("jiro", {-1, 15, 30}, layout, "デモ機の台数を金曜までに確定してください。", "taro");
}

void AddExhibition(const Company& company) {
  Team team(company, Team::Privacy::kPublic, {"jiro", "taro", "misaki", "hanako"});
  const uint32_t root =
      team.Found("産業展示会への出展", -30, 45, "新製品を初めて公開します。目標は名刺300枚です。");
  // Comes before the first AddTask, which looks for the effort among the project's items.
  team.Plan([&] {
    const uint32_t id = team.GetId();
    SetLogo(id, Upload("logo.png", DrawPortrait(0xD99A1E)));
    SetMemberMemo(id, company.User("hanako"), team.Text("経費と備品の窓口"));
    // Must stay the first item, or AddTask would write its number of days into another field.
    AddItem(id, {team.Text("工数（人日）"), "String", 10});
    AddItem(id, {team.Text("成果物"), "Text", 40, 3});
    AddLink(id, {team.Text("展示会の公式サイト"), "https://expo.example/"});
    AddMilestone(id, {company.Day(10), team.Text("図面の提出期限")});
    AddMilestone(id, {company.Day(40), team.Text("開催初日"), team.Text("8時に現地集合")});
  });

  const uint32_t booth = team.AddTheme(root, "ブースの準備", -30, 38, "taro");
  team.AddTask(booth, {"出展を申し込む", -30, -22, {"taro"}, -29, -24});
  // The empty braces leave the task unfinished and only hold the place, so that the memo can
  // follow.
  const uint32_t layout = team.AddTask(
      booth, {"レイアウトを決める", -12, 8, {"taro", "misaki"}, -10, {}, "間口6m、奥行き3m。"});
  const uint32_t demo = team.AddTheme(booth, "デモ環境", -5, 35, "taro");
  // Starts today by plan, but has no started day, so nobody has begun it.
  team.AddTask(demo, {"デモ機を手配する", 0, 14, {"taro"}});
  team.AddTask(demo, {"デモの台本を作る", 15, 35, {"misaki"}});
  const uint32_t visitors = team.AddTheme(root, "集客", -20, 39, "misaki");
  team.AddTask(visitors, {"招待客のリストを作る", -20, -3, {"misaki", "taro"}, -15});
  team.AddTask(visitors, {"案内状を発送する", 5, 20, {"hanako"}});
  team.AddTask(root, {"予算を管理する", -30, 45, {"hanako"}, -28});

  team.AddDocument(root, {"jiro", -28, "出展の方針", "説明よりも体験を中心にします。"});
  DiscussBooth(company, team, layout);
}

void AddPriceRevision(const Company& company) {
  // Being private, this project passes its names, memos and texts through company.Secret. It
  // defines no items, so its tasks get no effort.
  Team team(company, Team::Privacy::kPrivate, {"yuko", "taro", "ken"});
  const uint32_t root = team.Found("来期の価格改定", -10, 60, "発表までは部外秘です。");
  const uint32_t survey = team.AddTheme(root, "調査", -10, 20, "yuko");
  team.AddTask(survey, {"原価を洗い出す", -10, 5, {"ken"}, -8});
  team.AddTask(survey, {"他社の価格を調べる", 1, 20, {"taro"}});
  const uint32_t draft =
      team.AddDocument(survey, {"yuko", -3, "改定案", "標準版を5%上げる案です。", "試算.txt"});
  team.Comment("ken", {-2, 16}, draft, "保守費は据え置きでよいと思います。");
}

void ImportOfficeMove(const Company& company) {
  // Gives the date as year/month/day text, the form in which the rows carry it.
  const auto day = [&](int32_t days) {
    const HDate date = company.Day(days);
    return HString::Formatted("%ld/%ld/%ld", date.year, date.month, date.day);
  };
  const HString hanako = HString::Formatted("%lu", company.User("hanako"));
  const HString taro = HString::Formatted("%lu", company.User("taro"));
  const HString name = company.Text("本社のレイアウト変更");
  const HString theme = company.Text("引っ越し");
  // The first cell tells the kind of row, and the others count by position, so empty cells hold
  // their places. Parents are given by name: the project alone, or project and theme joined by a
  // backslash. Rows therefore go from the project down, and the names come from shared variables
  // so that they match exactly.
  const std::vector<HString> rows[] = {
      {"Project", name, day(-120), day(-70), "", day(-68), "", "", hanako, "2", "", hanako, "",
       taro},
      {"Theme", theme, name, day(-100), day(-70), "", hanako},
      {"Task", company.Text("座席表を作る"), name, day(-120), day(-101), day(-118), day(-103), "",
       "1", "", hanako},
      {"Task", company.Text("荷物を移す"), name + "\\" + theme, day(-75), day(-70), day(-75),
       day(-69), "", "2", "", hanako, "", taro},
      {"Milestone", day(-70), company.Text("新しい席で業務開始")},
  };
  // Lies after the latest date in the rows, day -68, so the import records only what has already
  // happened.
  company.Act("hanako", {-60}, [&] {
    // One object serves all rows, so that they share the one new project id; making it inside the
    // loop would give each row a project of its own.
    HObject* parameters = NewObjectLike(HTarget::kClassName, &projects::GetRoot());
    parameters->SetProperty("PID", NewProject());
    parameters->SetProperty("New", 1);
    parameters->SetProperty("Off", 1);
    for (const auto& row : rows) {
      // Any result but 0 counts as a refusal and stops the work at once, since later rows refer to
      // earlier ones.
      if (ImportRow(row, parameters) != 0) throw std::runtime_error("a project's row was refused");
    }
  });
}

}  // namespace

void AddProjects(const Company& company) {
  // None of the three uses ids from another. They stand in the order of their first acts: days
  // -60, -30 and -10.
  ImportOfficeMove(company);
  AddExhibition(company);
  AddPriceRevision(company);
}

}  // namespace sample
