#include "apps/projects/store.h"

#include <algorithm>

#include "apps/users/membership.h"
#include "server/named_objects.h"
#include "server/system.h"
#include "system/personal_logic.h"
#include "system/stamps.h"

using namespace projects;

namespace {

HDWordMap* FindMap(HObject* parent, const char* name) {
  return parent ? dynamic_cast<HDWordMap*>(parent->GetObject(name)) : nullptr;
}

HDWordMap& GetMap(HObject& parent, const char* name) {
  return RequireClass<HDWordMap>(&GetChild(parent, name, HDWordMap::kClassName));
}

HObject* FindEntry(HDWordMap* map, uint32_t key) { return map ? map->Seek(key) : nullptr; }

HObject& AddEntry(HDWordMap& map, uint32_t key, const char* class_name = HTarget::kClassName) {
  HPersist* entry = NewObjectLike(class_name, &map);
  if (!map.Add(key, entry)) throw HServerException(kErrorCannotMakeObject);
  return *entry;
}

void Attach(HObject& node, const NodeKind& kind, HObject& parent) {
  HObject* children =
      GetOrCreateRelation(&parent, kind.relation, kOneToMany, kParent, HRelationList::kClassName);
  if (!AsCollection(children)->Add(&node)) throw HServerException(kErrorCannotMakeObject);
}

}  // namespace

namespace HProjectLogic {

HProject& GetProject(uint32_t project_id, IfMissing if_missing) {
  if (HProject* project = FindProject(project_id)) return *project;
  if (if_missing == IfMissing::kFail) throw HServerException(kErrorObjectMissing);
  HObject& project = AddEntry(GetProjectMap(), project_id, HProject::kClassName);
  project.SetPropertyDWord(kProjectId, project_id);
  return RequireClass<HProject>(&project);
}

HContainerList& GetProjectList() {
  return RequireClass<HContainerList>(
      &GetChild(GetCurrentSystem(), kProjects, HProjectList::kClassName));
}

HProject* GetOwnerProject(HObject& node) {
  HObject* above = &node;
  while (above && !dynamic_cast<HProject*>(above)) above = FindParent(*above);
  return static_cast<HProject*>(above);
}

HObject& GetMemberRecord(HProject& project, uint32_t user_id) {
  if (HObject* record = FindMemberRecord(project, user_id)) return *record;
  const HString name = GetText(GetUser(user_id), kName);
  HObject& record = AddEntry(GetMap(project, kUsers), user_id);
  record.SetPropertyDWord(kUserId, user_id);
  record.SetProperty(kName, name);
  return record;
}

HObject& GetUserRecord(uint32_t user_id) {
  HObject* record = FindUserRecord(user_id);
  return record ? *record : AddEntry(GetMap(GetRoot(), kUsers), user_id);
}

HObject* FindUserRecord(uint32_t user_id) { return FindEntry(FindUserRecords(), user_id); }

HObject& GetPersonalProjectRoot() { return GetChild(HPersonalLogic::GetPersonalRoot(), kStore); }

HObject& GetPersonalProjectRecord(uint32_t project_id) {
  HObject* record = FindPersonalRecord(project_id);
  return record ? *record : AddEntry(GetMap(GetPersonalProjectRoot(), kProjects), project_id);
}

HObject* FindByProperty(HObject* collection, const char* key, const HValue& value) {
  for (HListWalk walk(AsCollection(collection)); HObject* member = walk.Next();) {
    if (member->GetProperty(key) == value) return member;
  }
  return nullptr;
}

HObject* FindUser(uint32_t user_id, const HString& name) {
  HObject* user = users::FindUser(user_id);
  return user ? user : FindByProperty(GetUsersObject(), kName, name);
}

}  // namespace HProjectLogic

namespace projects {

HObject& GetRoot() { return *GetOrCreateObject(&GetCurrentSystem(), kStore, kAnyView); }

HDWordMap& GetProjectMap() { return GetMap(GetRoot(), kProjects); }

HDWordMap* FindUserRecords() { return FindMap(&GetRoot(), kUsers); }

HProject* FindProject(uint32_t project_id) {
  return dynamic_cast<HProject*>(FindEntry(FindMap(&GetRoot(), kProjects), project_id));
}

HObject* FindListElement(uint32_t project_id) {
  HCollection* list = AsCollection(GetCurrentSystem().GetObject(kProjects));
  return list ? list->GetByOID(project_id) : nullptr;
}

HObject& GetListElement(uint32_t project_id) {
  return RequireClass<HObject>(FindListElement(project_id));
}

HDWordMap* FindMemberRecords(HProject& project) { return FindMap(&project, kUsers); }

HObject* FindMemberRecord(HProject& project, uint32_t user_id) {
  return FindEntry(FindMemberRecords(project), user_id);
}

HObject* FindPersonalRecord(uint32_t project_id) {
  return FindEntry(FindMap(HPersonalLogic::GetPersonalRoot().GetObject(kStore), kProjects),
                   project_id);
}

HObject& GetUser(uint32_t user_id) { return RequireClass<HObject>(users::FindUser(user_id)); }

uint32_t GetLoginId() {
  const HTarget* user = GetCurrentLoginUser();
  return user ? user->GetOID() : 0;
}

HTreeSet* FindSet(HProject& project, const NodeKind& kind) {
  return dynamic_cast<HTreeSet*>(project.GetObject(kind.set));
}

HObject* FindNode(HProject& project, const NodeKind& kind, uint32_t id) {
  HTreeSet* set = FindSet(project, kind);
  return set ? set->GetByOID(id) : nullptr;
}

HObject& GetNode(HProject& project, const NodeKind& kind, uint32_t id) {
  return RequireClass<HObject>(FindNode(project, kind, id));
}

HObject& AddNode(HProject& project, const NodeKind& kind, HObject& parent) {
  auto& set = RequireClass<HTreeSet>(&GetChild(project, kind.set, kind.set_class));
  HPersist* node = NewObjectLike(kind.class_name, &project);
  if (!set.Add(node)) throw HServerException(kErrorCannotMakeObject);
  Attach(*node, kind, parent);
  return *node;
}

void MoveNode(HObject& node, const NodeKind& kind, HObject& parent) {
  if (FindParent(node) == &parent) return;
  AsTarget(&node)->RemoveRelation(kParent);
  Attach(node, kind, parent);
}

HObject* FindParent(HObject& node) {
  HTarget* target = AsTarget(&node);
  return target ? target->GetRelation(kParent) : nullptr;
}

HContainerList* FindRelation(HObject& owner, const char* name) {
  HTarget* target = AsTarget(&owner);
  return target ? dynamic_cast<HContainerList*>(target->GetRelation(name)) : nullptr;
}

std::vector<HObject*> ListElements(HObject* list) {
  std::vector<HObject*> elements;
  auto* stored = dynamic_cast<HContainerList*>(list);
  for (HListWalk walk(stored); HObject* element = walk.Next();) elements.push_back(element);
  if (stored && stored->IsReverse()) std::ranges::reverse(elements);
  return elements;
}

std::vector<HObject*> ListRelated(HObject& owner, const char* name) {
  return ListElements(FindRelation(owner, name));
}

HObject& GetChild(HObject& parent, const char* name, const char* class_name) {
  return *GetOrCreateObject(&parent, name, kAnyView, class_name);
}

HVector& GetReaders(HObject& document) {
  return RequireClass<HValues>(&GetChild(document, kNotify, HValues::kClassName));
}

std::vector<uint32_t> ListReaders(HObject& document) {
  return ListIds(document.GetObject(kNotify));
}

uint32_t GetId(HObject& object, const char* key) { return object.GetProperty(key).GetDWord(); }

bool IsSet(HObject& object, const char* key) { return !object.GetProperty(key).IsEmpty(); }

bool Has(std::span<const uint32_t> ids, uint32_t id) {
  return std::ranges::find(ids, id) != ids.end();
}

void StampNew(HObject& object) {
  StampCreator(object);
  StampModifier(object);
}

Period GetPeriod(HObject& node) {
  return {node.GetProperty(kFirstDay).GetDate(), node.GetProperty(kLastDay).GetDate()};
}

void SetPeriod(HObject& node, const Period& period) {
  node.SetPropertyDate(kFirstDay, period.first);
  node.SetPropertyDate(kLastDay, period.last);
}

void CheckPeriod(const Period& period) {
  if (!period.first.IsValid() || !period.last.IsValid() || period.first > period.last) {
    throw HServerException(kErrorBadDate);
  }
}

void SetLeader(HObject& node, HObject& user) {
  node.SetPropertyDWord(kLeaderId, user.GetOID());
  node.SetProperty(kLeader, GetText(user, kName));
}

HString RequireText(const HProperties& form, const char* name) {
  const HString text = form.GetValue(name).GetString();
  if (text.IsEmpty()) throw HServerException(kErrorBlankText);
  return text;
}

}  // namespace projects
