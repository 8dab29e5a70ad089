/*
 * Turns one row of text into one operation on a project. ImportRow reads the kind from the first
 * field and hands the remaining fields to the function for that kind, which takes them strictly
 * from left to right. The project, theme and task rows are gathered into a form like one that a
 * page sends, and then go through the ordinary operations. Refusals travel as exceptions up to
 * CatchCode, which makes them the row's answer, so one bad row need not end an import.
 */
#include "apps/projects/import.h"

#include <functional>

#include "apps/projects/errors.h"
#include "apps/projects/extras.h"
#include "apps/projects/life_cycle.h"
#include "apps/projects/rights.h"
#include "apps/projects/tree/themes.h"
#include "apps/projects/tree/tree.h"
#include "foundation/error_codes.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/flag.h"
#include "server/input.h"
#include "server/stored.h"

using namespace projects;
using namespace HProjectLogic;

namespace {

// Only HToolsException and what derives from it become an answer; any other exception goes on to
// the caller.
int32_t CatchCode(const std::function<void()>& work) {
  try {
    work();
    return 0;
  } catch (const HToolsException& error) {
    return error.GetCode();
  }
}

int32_t ToNumber(const HString& text) { return HValue(text).GetLong(); }

HDate ToDay(const HString& text) {
  HDate day;
  if (!ParseSlashDate(text.View(), day)) throw HServerException(kErrorBadDate);
  return day;
}

HDate TakeOptionalDay(RowFields& fields) {
  const HString text = fields.Take();
  return text.IsEmpty() ? HDate() : ToDay(text);
}

// The first day is taken in a statement of its own, so that the two fields are read in their
// order.
Period TakePeriod(RowFields& fields) {
  const HDate first = ToDay(fields.Require());
  return {first, ToDay(fields.Require())};
}

// With project 0 any existing user will do; with a real project he must be a member of it.
uint32_t TakeUser(RowFields& fields, uint32_t project_id = 0) {
  const uint32_t user_id = ParseUserField(fields, project_id);
  if (user_id == 0) throw HQXException(kErrorImportUser);
  return user_id;
}

// The count comes first, then two fields for each user: "2", "Ann", "5", "Bob", "7" gives the ids
// 5 and 7 if both are found. A count of zero or less takes no users, and the first pair that names
// nobody refuses the row.
std::vector<uint32_t> TakeUsers(RowFields& fields, uint32_t project_id = 0) {
  std::vector<uint32_t> users;
  for (int32_t count = ToNumber(fields.Take()); count > 0; --count) {
    users.push_back(TakeUser(fields, project_id));
  }
  return users;
}

// The fields with which the rows of themes and of tasks begin.
struct Place {
  HString name;
  uint32_t parent_id;
  Period period;
};

// Resolves the path to an id and puts name and parent into the form, where the operations look for
// them. The caller gets them as well, to search for an entry of the same name.
Place TakePlace(RowFields& fields, uint32_t project_id, HProperties& form) {
  const HString name = fields.Require();
  const uint32_t parent_id = ResolveThemePath(project_id, fields.Require());
  if (parent_id == 0) throw HQXException(kErrorImportPath);
  form.SetValue(kName, name);
  form.SetValue(kParentField, parent_id);
  return {name, parent_id, TakePeriod(fields)};
}

// The whole row is read before ModifyProject, so a bad field near its end leaves the project
// untouched. An empty memo or finish keeps what the project has.
void ApplyProjectRow(RowFields& fields, uint32_t project_id) {
  HProperties form;
  form.SetValue(kName, fields.Require());
  const Period period = TakePeriod(fields);
  // Any text makes the project private, even "0" or "no"; only an empty or missing field does not.
  const bool is_private = !fields.Take().IsEmpty();
  if (is_private && !IsPrivateAccessEnabled()) throw HQXException(kErrorImportPrivate);
  form.SetValue(kPrivate, TrueOrEmpty(is_private));
  const HDate finish = TakeOptionalDay(fields);
  const HString memo = fields.Take();
  // Leader and members are looked up without the project, since this row is what decides who
  // belongs to it.
  form.SetValue(kUserId, TakeUser(fields));
  // ModifyProject takes members from fields whose names are numbers and whose values are not
  // empty, so user 12 becomes the field "12" with the value 1.
  for (const uint32_t id : TakeUsers(fields)) form.SetValue(HString::Formatted("%lu", id), 1);

  ModifyProject(project_id, form, period);
  if (!memo.IsEmpty()) SetMemo(project_id, memo);
  if (finish.IsValid()) FinishProject(project_id, finish);
}

void ApplyThemeRow(RowFields& fields, uint32_t project_id) {
  HProperties form;
  const Place place = TakePlace(fields, project_id, form);
  form.SetValue(kLeaderId, TakeUser(fields, project_id));
  form.SetValue(kMemo, fields.Take());

  if (const HObject* theme = FindThemeByName(project_id, place.parent_id, place.name)) {
    return ModifyTheme(project_id, theme->GetOID(), form, place.period);
  }
  EntryTheme(project_id, form, place.period);
}

// How many fields the row needs depends on the items that the project has at this moment. With two
// items, the memo is followed by two values, and only then by the count of members; item rows must
// therefore come before the task rows that use them.
void ApplyTaskRow(RowFields& fields, uint32_t project_id, Notices notices) {
  HProperties form;
  const Place place = TakePlace(fields, project_id, form);
  // The braces matter: they guarantee evaluation from left to right, so start is taken before
  // finish.
  const Progress progress{TakeOptionalDay(fields), TakeOptionalDay(fields)};
  form.SetValue(kMemo, fields.Take());
  for (const HObject* item : ListElements(GetProject(project_id).GetObject(kItems))) {
    form.SetValue(GetItemField(item->GetOID()), fields.Take());
  }
  // Each member gets a field of his own, all under the same name.
  for (const uint32_t id : TakeUsers(fields, project_id)) form.Add(kMembers)->value = id;

  if (const HObject* task = FindTaskByName(project_id, place.parent_id, place.name)) {
    return ModifyTask(project_id, task->GetOID(), form, place.period, progress, notices);
  }
  // Tested before EntryTask, because the task is made first and started and finished afterwards; a
  // wrong pair of days would otherwise be noticed with the task already in the project.
  CheckProgress(progress, kErrorNotStarted);
  const uint32_t task_id = EntryTask(project_id, form, place.period, notices);
  StartTask(project_id, task_id, progress.start, notices);
  FinishTask(project_id, task_id, progress.finish, notices);
}

}  // namespace

// The span only refers to the caller's strings, which must outlive this object.
HString RowFields::Take() {
  if (!HasMore()) return {};
  const HString field(TrimmedView(rest_.front().View()));
  rest_ = rest_.subspan(1);
  return field;
}

// Refuses a field that is missing, not one that is there but empty; an empty one is left to the
// checks of whoever uses it.
HString RowFields::Require() {
  if (!HasMore()) throw HServerException(kErrorBlankText);
  return Take();
}

namespace HProjectLogic {

// Answers 0 also for a row without a kind and for one that is passed over, so 0 does not prove
// that something was written. "Task" stands outside the table because its function needs the
// notices too.
int32_t ImportRow(std::span<const HString> row, HObject* parameters) {
  struct Kind {
    int32_t (*import)(RowFields& fields, uint32_t project_id);
    bool needs_new_project;
  };
  static constexpr Named<Kind> kKinds[] = {{"Project", {ImportProjectRow, false}},
                                           {"Theme", {ImportThemeRow, false}},
                                           {"Item", {ImportItemRow, true}},
                                           {"Link", {ImportLinkRow, true}},
                                           {"Milestone", {ImportMilestoneRow, true}}};
  if (!parameters || !HasValue(*parameters, kProjectId)) return kErrorImportNoProject;
  const uint32_t project_id = GetId(*parameters, kProjectId);
  RowFields fields(row);
  const HString name = fields.Take();
  if (name.IsEmpty()) return 0;
  if (IsSameName(name.View(), "Task")) {
    return ImportTaskRow(fields, project_id,
                         HasValue(*parameters, "Off") ? Notices::kOff : Notices::kOn);
  }
  const Kind* kind = FindNamed(kKinds, name.View());
  if (!kind) return kErrorImportRowKind;
  if (kind->needs_new_project && !HasValue(*parameters, "New")) return 0;
  return kind->import(fields, project_id);
}

int32_t ImportProjectRow(RowFields& fields, uint32_t project_id) {
  return CatchCode([&] { ApplyProjectRow(fields, project_id); });
}

int32_t ImportThemeRow(RowFields& fields, uint32_t project_id) {
  return CatchCode([&] { ApplyThemeRow(fields, project_id); });
}

int32_t ImportTaskRow(RowFields& fields, uint32_t project_id, Notices notices) {
  return CatchCode([&] { ApplyTaskRow(fields, project_id, notices); });
}

// Without a fourth field the rows are 1, which SetItemDefinition keeps only for the type "Text".
// Braces ensure that the fields are taken in the order written.
int32_t ImportItemRow(RowFields& fields, uint32_t project_id) {
  return CatchCode([&] {
    AddItem(project_id, {.name = fields.Require(),
                         .type = fields.Require(),
                         .columns = ToNumber(fields.Require()),
                         .rows = fields.HasMore() ? ToNumber(fields.Take()) : 1});
  });
}

int32_t ImportLinkRow(RowFields& fields, uint32_t project_id) {
  return CatchCode([&] {
    AddLink(project_id, {.name = fields.Require(),
                         .url = fields.Require(),
                         .opens_new_window = !fields.Take().IsEmpty()});
  });
}

int32_t ImportMilestoneRow(RowFields& fields, uint32_t project_id) {
  return CatchCode([&] {
    AddMilestone(
        project_id,
        {.date = ToDay(fields.Require()), .name = fields.Require(), .memo = fields.Take()});
  });
}

// Uses up both fields even when no user is found, so the fields after them stay in step. "Ann",
// "12" searches with id 12 and the name; "Ann", "x12" searches with id 0, which leaves the name to
// decide.
uint32_t ParseUserField(RowFields& fields, uint32_t project_id) {
  const HString name = fields.Take();
  const HString id = fields.Take();
  const HObject* user = FindUser(IsDigits(id.View()) ? HValue(id).GetDWord() : 0, name);
  if (!user || (project_id != 0 && !IsProjectMember(project_id, user->GetOID()))) return 0;
  return user->GetOID();
}

}  // namespace HProjectLogic
