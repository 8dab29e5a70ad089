#include "commands/project_command.h"

#include <unordered_set>

#include "apps/projects/documents/discussion.h"
#include "apps/projects/documents/documents.h"
#include "apps/projects/life_cycle.h"
#include "apps/projects/listing.h"
#include "apps/projects/rights.h"
#include "apps/projects/store.h"
#include "apps/projects/tree/tasks.h"
#include "apps/projects/tree/themes.h"
#include "apps/projects/unread.h"
#include "commands/value_vector.h"
#include "foundation/values/flag.h"
#include "script/script.h"
#include "server/sent_arguments.h"

using namespace projects;
using namespace HProjectLogic;

namespace {

constexpr char kThemeField[] = "AID";
constexpr char kTaskField[] = "TID";
constexpr char kDocumentField[] = "DID";

HCGIArgs& GetForm() { return HCGIArgs::GetInstance(); }
HDate GetSentDate(const char* name) { return HScript::GetValue(name).GetDate(); }
Period GetSentPeriod() { return {GetSentDate(kFirstDay), GetSentDate(kLastDay)}; }

// The id of the request's project, once the user's right to it is sure.
uint32_t Open(Right right) {
  const uint32_t project_id = GetSentId(kProjectId);
  RequireRight(project_id, right);
  return project_id;
}

template <Right kRight, auto kOperation>
HValue Do(const HArgs&) {
  kOperation(Open(kRight));
  return HValue();
}

// The same for an operation on the theme or the task that a field names.
template <Right kRight, auto kOperation, const char* kField>
HValue DoWith(const HArgs&) {
  kOperation(Open(kRight), GetSentId(kField));
  return HValue();
}

template <auto kQuestion>
HValue Ask(const HArgs&) {
  return TrueOrEmpty(kQuestion(GetSentId(kProjectId)));
}

HValue EnterProject(const HArgs&) { return EntryProject(GetForm(), GetSentPeriod()); }

void ChangeProject(uint32_t project_id) { ModifyProject(project_id, GetForm(), GetSentPeriod()); }

HValue EnterTheme(const HArgs&) {
  return EntryTheme(Open(Right::kModify), GetForm(), GetSentPeriod());
}

void ChangeTheme(uint32_t project_id, uint32_t theme_id) {
  ModifyTheme(project_id, theme_id, GetForm(), GetSentPeriod());
}

HValue EnterTask(const HArgs&) {
  return EntryTask(Open(Right::kModify), GetForm(), GetSentPeriod());
}

void ChangeTask(uint32_t project_id, uint32_t task_id) {
  for (HObject* member : ListRelated(GetNode(GetProject(project_id), kTask, task_id), kMembers)) {
    GetForm().AddValue(kMembers, GetId(*member, kUserId));
  }
  ModifyTask(project_id, task_id, GetForm(), GetSentPeriod(),
             {GetSentDate(kStart), GetSentDate(kFinish)});
}

void SetPace(uint32_t project_id, uint32_t task_id) {
  SetTaskStatus(project_id, task_id,
                GetForm().GetValue(kLate).IsEmpty() ? Pace::kOnTime : Pace::kLate);
}

HValue EnterComment(const HArgs&) {
  return AddComment(Open(Right::kModify), GetSentId(kDocumentField),
                    {.contents = GetForm().GetValue("Comment").GetString(),
                     .group = GetForm().GetValue("Group").GetString()});
}

void DeleteOwnComment(uint32_t project_id, uint32_t document_id) {
  const uint32_t comment_id = GetSentId("CID");
  comments::RequireOwnComment(GetDocument(project_id, document_id), comment_id);
  DeleteComment(project_id, document_id, comment_id);
}

HValue Read(const HArgs& arguments) {
  if (!arguments.IsEmpty()) SetReadTime(Open(Right::kRead), arguments[0].GetDWord());
  return HValue();
}

HValue IsModifiedContents(const HArgs& arguments) {
  if (arguments.GetCount() < 2) return HValue();
  RequireRight(arguments[0].GetDWord(), Right::kRead);
  return TrueOrEmpty(IsDocumentContentsNotify(arguments[0].GetDWord(), arguments[1].GetDWord()));
}

HValue GetReadableIds(const HArgs& arguments) {
  const auto* list = dynamic_cast<HContainerList*>(arguments[0].GetObject());
  const auto* except = dynamic_cast<HContainerList*>(arguments[2].GetObject());
  const std::vector<uint32_t> excepted = except ? except->GetOIDs() : std::vector<uint32_t>();
  const std::unordered_set<uint32_t> left_out(excepted.begin(), excepted.end());
  const Stage stage = arguments[1].GetLong() != 0 ? Stage::kFinished : Stage::kRunning;
  HValueVector& ids = NewPageList();
  for (const uint32_t id : ListReadableProjects(list, stage)) {
    if (!left_out.contains(id)) ids.Add(id);
  }
  return &ids;
}

constexpr Named<HCommandBase::Method> kMethods[] = {
    {"Update", Do<Right::kModify, UpdateProject>},
    {"Entry", EnterProject},
    {"Modify", Do<Right::kManage, ChangeProject>},
    {"Delete", Do<Right::kManage, DeleteProject>},
    {"Finish", Do<Right::kManage, FinishProjectToday>},
    {"Resume", Do<Right::kManage, ResumeProject>},
    {"EntryTheme", EnterTheme},
    {"ModifyTheme", DoWith<Right::kModify, ChangeTheme, kThemeField>},
    {"DeleteTheme", DoWith<Right::kModify, DeleteTheme, kThemeField>},
    {"EntryTask", EnterTask},
    {"ModifyTask", DoWith<Right::kModify, ChangeTask, kTaskField>},
    {"DeleteTask", DoWith<Right::kModify, DeleteTask, kTaskField>},
    {"StartTask", DoWith<Right::kRead, StartTaskToday, kTaskField>},
    {"FinishTask", DoWith<Right::kRead, FinishTaskToday, kTaskField>},
    {"SetTaskStatus", DoWith<Right::kRead, SetPace, kTaskField>},
    {"AddComment", EnterComment},
    {"DeleteComment", DoWith<Right::kModify, DeleteOwnComment, kDocumentField>},
    {"Read", Read},
    {"GetReadableIds", GetReadableIds},
    {"IsAccessRead", Ask<IsAccessRead>},
    {"IsAccessModify", Ask<IsAccessModify>},
    {"IsAccessManage", Ask<IsAccessManage>},
    {"IsModifiedContents", IsModifiedContents},
};

}  // namespace

HProjectCommand::HProjectCommand() : HCommandBase(kMethods) {}
