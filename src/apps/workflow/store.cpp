#include "apps/workflow/store.h"

#include "apps/workflow/works/work.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"
#include "objectdb/model/value_list.h"
#include "objectdb/stores/database.h"
#include "server/arguments.h"
#include "server/children.h"
#include "server/named_objects.h"
#include "system/data_system.h"
#include "system/login_user.h"
#include "system/personal_logic.h"

using namespace workflow;

namespace {

constexpr char kWorkBoxes[] = "WorkBoxes";

HObject& GetEntryOfUser(const char* map_name, uint32_t user_id) {
  HObject* map =
      GetOrCreateObject(&WorkFlowGetRoot(), map_name, HInterfaceKind::kMap, HDWordMap::kClassName);
  if (HObject* entry = AsMap(map)->Seek(user_id)) return *entry;
  HPersist* entry = NewObjectLike(HTarget::kClassName, map);
  if (!AsMap(map)->Add(user_id, entry)) throw HServerException(kErrorCannotMakeObject);
  return *entry;
}

}  // namespace

HObject& WorkFlowGetRoot() { return GetChildObject(GetCurrentSystem(), "WorkFlow"); }

HCollection& WorkFlowGetCollection() {
  return *AsCollection(GetOrCreateObject(&WorkFlowGetRoot(), "Collection",
                                         HInterfaceKind::kCollection,
                                         HWorkFlowCollection::kClassName));
}

HCollection* WorkFlowFindCollection() {
  return AsCollection(WorkFlowGetRoot().GetObject("Collection"));
}

HObject& WorkFlowGetWork(uint32_t work_id) {
  return RequireMember(WorkFlowGetCollection(), work_id);
}

HCollection& WorkFlowGetForms() { return GetChildList(WorkFlowGetRoot(), "Forms"); }

HCollection* WorkFlowFindForms() { return AsCollection(WorkFlowGetRoot().GetObject("Forms")); }

HObject& WorkFlowGetForm(uint32_t form_id) { return RequireMember(WorkFlowGetForms(), form_id); }

HCollection& WorkFlowGetFolders() { return GetChildList(WorkFlowGetRoot(), "Folders"); }

HObject& WorkFlowGetFolder(uint32_t folder_id) {
  return RequireMember(WorkFlowGetFolders(), folder_id);
}

HVector& WorkFlowGetTitleNames() { return GetChildValues(WorkFlowGetRoot(), "Titles"); }

HVector& WorkFlowGetManagers() { return GetChildValues(WorkFlowGetRoot(), "Managers"); }

bool WorkFlowIsRouteChangeAllowed() { return IsSet(WorkFlowGetRoot(), "AllowChangeRoute"); }

HObject& WorkFlowGetWorkBox(uint32_t user_id) { return GetEntryOfUser(kWorkBoxes, user_id); }

HObject* WorkFlowFindWorkBox(uint32_t user_id) {
  HMap* boxes = AsMap(WorkFlowGetRoot().GetObject(kWorkBoxes));
  return boxes ? boxes->Seek(user_id) : nullptr;
}

HObject& WorkFlowGetUserSettings(uint32_t user_id) {
  HObject& settings = GetEntryOfUser("Users", user_id);
  if (IsBlank(settings, "UID")) settings.SetPropertyDWord("UID", user_id);
  return settings;
}

HCollection& WorkFlowGetTitles(HObject& holder, const char* class_name) {
  return *AsCollection(GetOrCreateObject(&holder, kRoute, HInterfaceKind::kCollection, class_name));
}

HObject& WorkFlowGetPersonal() {
  RequireLoginUser();
  return GetChildObject(HPersonalLogic::GetPersonalRoot(), "WorkFlow");
}

HCollection& WorkFlowGetDraftWorks() {
  return *AsCollection(GetOrCreateObject(&WorkFlowGetPersonal(), "DraftWorks",
                                         HInterfaceKind::kCollection, HTreeSet::kClassName));
}

void WorkFlowPrepareListSearch() { GetChildObject(WorkFlowGetPersonal(), "ListSearch"); }

HObject& WorkFlowGetDraft() {
  HObject* draft = WorkFlowFindDraft();
  if (!draft) throw HServerException(kErrorObjectMissing);
  return *draft;
}

HObject* WorkFlowFindDraft() {
  HTarget* form = HQXDataSystem::GetInstance().GetRequestDraft();
  return form ? &GetChildObject(*form, "Draft") : nullptr;
}

HObject& WorkFlowGetDraftWork() { return GetChildObject(WorkFlowGetDraft(), "Work"); }

HObject& WorkFlowGetDraftTitle() { return GetChildObject(WorkFlowGetDraft(), "Title"); }

bool WorkFlowHasDraftWork() {
  HObject* draft = WorkFlowFindDraft();
  return draft && draft->GetObject("Work");
}

HObject* WorkFlowFindByValueBefore(HCollection* collection, const char* key, const HValue& value,
                                   uint32_t stop_id) {
  for (HListWalk walk(collection); HObject* member = walk.Next();) {
    if (stop_id != 0 && member->GetOID() == stop_id) break;
    if (member->GetProperty(key) == value) return member;
  }
  return nullptr;
}

HObject* WorkFlowFindByValue(HCollection* collection, const char* key, const HValue& value) {
  return WorkFlowFindByValueBefore(collection, key, value, 0);
}

const HProperty* WorkFlowFindNamedValue(std::string_view name, const HValue& value,
                                        const HProperties& list) {
  for (const HProperty& entry : list) {
    if (IsSameName(entry.name.View(), name) && entry.value == value) return &entry;
  }
  return nullptr;
}

namespace workflow {

std::vector<HObject*> ListMembers(HCollection* list) {
  std::vector<HObject*> members;
  for (HListWalk walk(list); HObject* member = walk.Next();) members.push_back(member);
  return members;
}

std::vector<HObject*> ListChildren(HObject& parent, const char* name) {
  return ListMembers(AsCollection(parent.GetObject(name)));
}

HObject& RequireMember(HCollection& list, uint32_t id) {
  HObject* member = list.GetByOID(id);
  if (!member) throw HServerException(kErrorObjectMissing);
  return *member;
}

HObject& AppendTo(HObject& parent, const char* name) {
  HCollection& list = GetChildList(parent, name);
  HPersist* member = NewObjectLike(HTarget::kClassName, &parent);
  if (!list.Add(member)) throw HServerException(kErrorCannotMakeObject);
  return *member;
}

bool IsSet(HObject& object, const char* flag) { return object.GetProperty(flag).GetLong() != 0; }

bool IsBlank(HObject& object, const char* key) { return object.GetProperty(key).IsEmpty(); }

bool HasText(HObject& object, const char* key, std::string_view text) {
  const HValue value = object.GetProperty(key);
  return IsSameName(value.View(), text);
}

void VisitWorks(HObject* set, Order order, const std::function<bool(HObject& work)>& visit) {
  auto* works = dynamic_cast<HTreeSet*>(set);
  if (!works) return;
  const bool backward = order == Order::kNewestFirst;
  HTreeSet::Cursor cursor(*works);
  for (cursor.SeekStart(backward); const HDWordItem* item = cursor.Get(); cursor.Move(backward)) {
    bool newly_loaded = false;
    HPersist* work = works->GetDatabase()->GetObject(item->oid, &newly_loaded);
    if (!work) continue;
    const bool goes_on = visit(*work);
    if (newly_loaded) work->Unload();
    if (!goes_on) return;
  }
}

}  // namespace workflow
