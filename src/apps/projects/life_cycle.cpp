/*
 * Makes, changes, finishes, resumes and deletes projects. A project is two objects with the same
 * id: an element of the project list, which carries the name and the relation to its users, and an
 * HProject, which holds the rest, such as leader, period, memo and logo. Forms are first read and
 * checked into Settings, and only then written by Apply, so a refused form neither makes nor
 * alters a project. Membership is a relation between element and user, while a member's notices
 * and flags are kept apart from it and have to be cleared as well.
 */
#include "apps/projects/life_cycle.h"

#include "apps/notify/stamps.h"
#include "apps/projects/errors.h"
#include "apps/projects/listing.h"
#include "apps/projects/store.h"
#include "apps/projects/tree/tree.h"
#include "apps/projects/unread.h"
#include "apps/users/membership.h"
#include "foundation/files/image_file.h"
#include "foundation/text/text_checks.h"
#include "objectdb/stores/sqlite_database.h"
#include "objectdb/trees/map_walk.h"
#include "server/named_objects.h"
#include "server/stored.h"
#include "server/system.h"
#include "server/uploads.h"
#include "system/stamps.h"

using namespace projects;
using namespace HProjectLogic;

namespace {

constexpr char kLogo[] = "Logo";

// A project's form, once it has passed its checks.
struct Settings {
  HString name;
  HObject& leader;
  Period period;
  HValue privacy;
  std::vector<uint32_t> members;
};

// Collects all that can be refused in a form. Callers run it before NewProject or Apply, neither
// of which repeats these checks.
Settings ReadSettings(const HProperties& form, const Period& period,
                      std::vector<uint32_t> members) {
  const HString name = RequireText(form, kName);
  HObject& leader = GetUser(HValue(RequireText(form, kUserId)).GetDWord());
  CheckPeriod(period);
  return {name, leader, period, form.GetValue(kPrivate), std::move(members)};
}

enum class EmptyField { kCounts, kIsPassedOver };

// Members come as fields named by user id. With "12" empty and "15" set to 1, kCounts gives 12 and
// 15, but kIsPassedOver only 15. Names that are not all digits, such as "Name", are left out in
// both cases.
std::vector<uint32_t> ListNumberedFields(const HProperties& form, EmptyField empty) {
  std::vector<uint32_t> ids;
  for (const auto& [name, value] : form) {
    if (IsDigits(name.View()) && (empty == EmptyField::kCounts || !value.IsEmpty())) {
      ids.push_back(HValue(name).GetDWord());
    }
  }
  return ids;
}

HCollection& GetMembers(HObject& element) {
  return *AsCollection(
      GetOrCreateRelation(&element, kUsers, kManyToMany, kProjects, HRelationList::kClassName));
}

// Does nothing for a user who is in already, so callers need not test. The link is added from the
// user's side, which makes his own list of projects an HProjectRelationList if he has none yet.
void AddMember(HObject& element, HObject& user) {
  if (GetMembers(element).Contains(&user)) return;
  HObject* own =
      GetOrCreateRelation(&user, kProjects, kManyToMany, kUsers, HProjectRelationList::kClassName);
  if (!AsCollection(own)->Add(&element)) throw HServerException(kErrorCannotMakeObject);
}

// Makes the members exactly those given. With members 3 and 5 and the ids 5 and 8, user 3 is
// cleared out of the project and then unlinked, 5 stays as he is, and 8 is added. Ids without a
// user are skipped.
void SetMembers(HProject& project, HObject& element, std::span<const uint32_t> user_ids) {
  for (HObject* user : ListRelated(element, kUsers)) {
    if (HasId(user_ids, user->GetOID())) continue;
    RemoveMember(project, user->GetOID());
    GetMembers(element).Remove(user);
  }
  for (const uint32_t id : user_ids) {
    if (HObject* user = users::FindUser(id)) AddMember(element, *user);
  }
}

// Both objects are looked up before the first write. FitChildPeriods receives just the project, so
// the new period has to be set on it beforehand.
HProject& Apply(uint32_t project_id, const Settings& settings) {
  HObject& element = GetListElement(project_id);
  HProject& project = GetProject(project_id);
  element.SetProperty(kName, settings.name);
  SetMembers(project, element, settings.members);
  SetLeader(project, settings.leader);
  SetPeriod(project, settings.period);
  FitChildPeriods(project);
  project.SetProperty(kPrivate, settings.privacy);
  StampModifier(project);
  TouchProject(project);
  return project;
}

// Tests the name as well as the content of the upload. It must run before ReplaceLogo, which
// removes the old picture without looking at the new one. No upload passes.
void CheckLogo(HFileItem* upload) {
  if (!upload) return;
  RequireImageFileName(upload->GetFileName());
  RequireImageFile(upload->file.GetTempPath());
}

// The file is stored under the id of the logo object, so the old file must go while that object
// still exists to tell its id. Null only removes.
void ReplaceLogo(HProject& project, HFileItem* upload) {
  HFileTransaction& files = GetCurrentSystem().GetFileTransaction();
  if (const HObject* old = project.GetObject(kLogo)) {
    files.RemoveStoredFile(kFileArea, old->GetOID());
    project.RemoveObject(kLogo);
  }
  if (!upload) return;
  HObject& logo = GetOrCreateChild(project, kLogo);
  logo.SetProperty(kFileName, upload->GetFileName());
  logo.SetProperty("TimeStamp", notify::GetNow());
  files.AddStoredFile(&upload->file, kFileArea, logo.GetOID());
}

// Writes the memo too, which EntryProject and ModifyProject leave alone. The logo stays unless
// there is an upload or "Remove" has a value; an upload replaces it in either case.
void ApplyWithLogo(uint32_t project_id, const Settings& settings, const HProperties& form,
                   HFileItem* logo) {
  HProject& project = Apply(project_id, settings);
  project.SetProperty(kMemo, form.GetValue(kMemo).GetString());
  if (logo || !form.GetValue("Remove").IsEmpty()) ReplaceLogo(project, logo);
}

// Expects the object to lie in an SQLite database; the cast to a reference throws std::bad_cast
// for another kind.
bool IsWritable(HObject& object) {
  return dynamic_cast<HSQLiteDatabase&>(*AsPersist(&object)->GetDatabase()).IsWritable();
}

}  // namespace

namespace HProjectLogic {

uint32_t EntryProject(const HProperties& form, const Period& period) {
  const Settings settings =
      ReadSettings(form, period, ListNumberedFields(form, EmptyField::kCounts));
  return Apply(NewProject(), settings).GetProjectId();
}

void ModifyProject(uint32_t project_id, const HProperties& form, const Period& period) {
  Apply(project_id,
        ReadSettings(form, period, ListNumberedFields(form, EmptyField::kIsPassedOver)));
}

// A new project writes to the list and to the project store, so both are tested before either is
// touched. The logo is checked ahead of NewProject for the same reason: a refused picture leaves
// no empty project behind.
uint32_t EntryProjectWithLogo(const HProperties& form, const Period& period, HFileItem* logo) {
  if (!IsWritable(GetProjectList()) || !IsWritable(GetRoot())) {
    throw HServerException(kErrorCannotMakeObject);
  }
  const Settings settings = ReadSettings(form, period, ListFormIds(form, kMembers));
  CheckLogo(logo);
  const uint32_t project_id = NewProject();
  ApplyWithLogo(project_id, settings, form, logo);
  return project_id;
}

void ModifyProjectWithLogo(uint32_t project_id, const HProperties& form, const Period& period,
                           HFileItem* logo) {
  const Settings settings = ReadSettings(form, period, ListFormIds(form, kMembers));
  CheckLogo(logo);
  ApplyWithLogo(project_id, settings, form, logo);
}

// The element is added first, because its id is the one under which the HProject is then created.
// The result has no name, leader or period yet; the caller has to supply them.
uint32_t NewProject() {
  HContainerList& list = GetProjectList();
  HPersist* element = NewObjectLike(HTarget::kClassName, &list);
  if (!list.Add(element)) throw HServerException(kErrorCannotMakeObject);
  // Called for its effect: it creates the relation to the users, still empty.
  GetMembers(*element);
  StampNew(GetProject(element->GetOID(), IfMissing::kCreate));
  return element->GetOID();
}

// The new leader also becomes a member if he was none. The former leader is not taken out of the
// members here.
void ChangeLeader(uint32_t project_id, uint32_t user_id) {
  if (user_id == 0) throw HQXException(kErrorNoLeader);
  HObject& element = GetListElement(project_id);
  HObject& leader = GetUser(user_id);
  HProject& project = GetProject(project_id);
  SetLeader(project, leader);
  AddMember(element, leader);
  StampModifier(project);
  TouchProject(project);
}

// Clears the user's flag, his unread lists and his place among the readers of documents, but does
// not unlink him from the project; SetMembers does that right after.
void RemoveMember(HProject& project, uint32_t user_id) {
  UnflagProjectForUser(project.GetProjectId(), user_id);
  GetUnreadList(project, user_id, kUnreadTasks).Delete();
  GetUnreadList(project, user_id, kUnreadDocuments).Delete();
  for (HMapWalk walk(FindSet(project, kDocument)); HObject* document = walk.Next();) {
    // Asking first means that documents he does not read are left unwritten.
    if (HasId(ListReaders(*document), user_id)) GetReaders(*document).Remove(user_id);
  }
}

void FinishProject(uint32_t project_id, const HDate& date) {
  HProject& project = GetProject(project_id);
  project.SetPropertyDate(kFinish, date);
  UnflagProjectForAll(project_id);
  TouchProject(project);
}

void FinishProjectToday(uint32_t project_id) {
  FinishProject(project_id, GetCurrentSystem().GetRequestDate());
}

// FinishProject took the flag from everyone, so it is set again here, but only for members who
// still exist as users and have notices in this project.
void ResumeProject(uint32_t project_id) {
  HProject& project = GetProject(project_id);
  project.RemoveProperty(kFinish);
  for (HMapWalk walk(FindMemberRecords(project)); HObject* member = walk.Next();) {
    const uint32_t user_id = GetId(*member, kUserId);
    if (users::FindUser(user_id) && HasNotices(project, user_id)) {
      FlagProjectForUser(project_id, user_id);
    }
  }
  TouchProject(project);
}

// The list element goes even when there is no HProject to it. Otherwise the tree, the logo and the
// flags are cleared while the project can still be used, and its removal from the map comes after
// them, since the reference is of no use from then on.
void DeleteProject(uint32_t project_id) {
  GetProjectList().RemoveByOID(project_id);
  HProject* project = FindProject(project_id);
  if (!project) return;
  RemoveSubtree(*project, *project);
  ReplaceLogo(*project, nullptr);
  UnflagProjectForAll(project_id);
  GetProjectMap().RemoveByKey(project_id);
  ForgetListedState(project_id);
}

void SetMemo(uint32_t project_id, const HString& text) {
  HProject& project = GetProject(project_id);
  project.SetProperty(kMemo, text);
  TouchProject(project);
}

// The memo belongs to the member's record in this project, so a user can have a different one in
// each project.
void SetMemberMemo(uint32_t project_id, uint32_t user_id, const HString& text) {
  HProject& project = GetProject(project_id);
  GetMemberRecord(project, user_id).SetProperty(kMemo, text);
  TouchProject(project);
}

// Null removes the logo, and in that case the project is not touched.
void SetLogo(uint32_t project_id, HFileItem* logo) {
  HProject& project = GetProject(project_id);
  CheckLogo(logo);
  ReplaceLogo(project, logo);
  if (logo) TouchProject(project);
}

}  // namespace HProjectLogic
