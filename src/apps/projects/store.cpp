/*
 * Finds, makes and links the stored objects of projects. Project objects hang in a map below the
 * store's root, while the elements that relate users to projects lie in a list of the main store;
 * both are looked up by the same project id. A theme, task or document is held twice: in a set of
 * its project, which finds it by id, and in a relation of its parent, which gives its place in the
 * tree. Nodes should therefore be made and moved through AddNode and MoveNode, which keep the two
 * in step.
 */
#include "apps/projects/store.h"

#include <algorithm>

#include "apps/users/membership.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/personal_logic.h"
#include "system/stamps.h"

using namespace projects;

namespace {

// The map of that name below an object that may be missing.
HDWordMap* FindMap(HObject* parent, const char* name) {
  return parent ? FindChild<HDWordMap>(*parent, name) : nullptr;
}

void Attach(HObject& node, const NodeKind& kind, HObject& parent) {
  // The relation is made from the parent's side with kParent as its opposite, which is the name
  // FindParent follows upwards.
  HObject* children =
      GetOrCreateRelation(&parent, kind.relation, kOneToMany, kParent, HRelationList::kClassName);
  if (!AsCollection(children)->Add(&node)) throw HServerException(kErrorCannotMakeObject);
}

}  // namespace

namespace HProjectLogic {

HProject& GetProject(uint32_t project_id, IfMissing if_missing) {
  if (HProject* project = FindProject(project_id)) return *project;
  if (if_missing == IfMissing::kFail) throw HServerException(kErrorObjectMissing);
  HProject& project = AddEntry<HProject>(GetProjectMap(), project_id);
  // The map key is the project id, not the object's own id, so the project has to carry it as a
  // property for GetProjectId and the rights.
  project.SetPropertyDWord(kProjectId, project_id);
  return project;
}

HContainerList& GetProjectList() {
  return RequireClass<HContainerList>(
      GetOrCreateObject(&GetCurrentSystem(), kProjects, kAnyView, HProjectList::kClassName));
}

HProject* GetOwnerProject(HObject& node) {
  HObject* above = &node;
  while (above && !dynamic_cast<HProject*>(above)) above = FindParent(*above);
  // The loop ends at null or at an object that the dynamic_cast has recognised, so the static cast
  // needs no second test. A node whose parents lead to no project gives null.
  return static_cast<HProject*>(above);
}

HObject& GetMemberRecord(HProject& project, uint32_t user_id) {
  // An existing record is returned without looking up the user, so it can still be read once his
  // account is gone.
  if (HObject* record = FindMemberRecord(project, user_id)) return *record;
  // Read before the entry is added, so an unknown user id throws without leaving a nameless record
  // behind.
  const HString name = GetText(GetUser(user_id), kName);
  HObject& record = AddEntry(GetOrCreateChild<HDWordMap>(project, kUsers), user_id);
  record.SetPropertyDWord(kUserId, user_id);
  record.SetProperty(kName, name);
  return record;
}

HObject& GetUserRecord(uint32_t user_id) {
  return GetOrCreateEntry(GetOrCreateChild<HDWordMap>(GetRoot(), kUsers), user_id);
}

HObject* FindUserRecord(uint32_t user_id) { return FindEntry(FindUserRecords(), user_id); }

HObject& GetPersonalProjectRoot() {
  return GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), kStore);
}

HObject& GetPersonalProjectRecord(uint32_t project_id) {
  return GetOrCreateEntry(GetOrCreateChild<HDWordMap>(GetPersonalProjectRoot(), kProjects),
                          project_id);
}

HObject* FindByProperty(HObject* collection, const char* key, const HValue& value) {
  for (HListWalk walk(AsCollection(collection)); HObject* member = walk.Next();) {
    if (member->GetProperty(key) == value) return member;
  }
  return nullptr;
}

HObject* FindUser(uint32_t user_id, const HString& name) {
  HObject* user = users::FindUser(user_id);
  // The name counts when the id finds nobody. If several users share it, the first in the
  // collection is taken.
  return user ? user : FindByProperty(GetUsersObject(), kName, name);
}

}  // namespace HProjectLogic

namespace projects {

HObject& GetRoot() { return *GetOrCreateObject(&GetCurrentSystem(), kStore, kAnyView); }

HDWordMap& GetProjectMap() { return GetOrCreateChild<HDWordMap>(GetRoot(), kProjects); }

HDWordMap* FindProjectMap() { return FindMap(&GetRoot(), kProjects); }

HDWordMap* FindUserRecords() { return FindMap(&GetRoot(), kUsers); }

HProject* FindProject(uint32_t project_id) {
  return FindEntry<HProject>(FindProjectMap(), project_id);
}

HObject* FindListElement(uint32_t project_id) {
  // This is the list in the main store, not the map of the same name that GetProjectMap returns.
  return FindMember(GetCurrentSystem().GetObject(kProjects), project_id);
}

HObject& GetListElement(uint32_t project_id) { return Require(FindListElement(project_id)); }

HDWordMap* FindMemberRecords(HProject& project) { return FindMap(&project, kUsers); }

HObject* FindMemberRecord(HProject& project, uint32_t user_id) {
  return FindEntry(FindMemberRecords(project), user_id);
}

HObject* FindPersonalRecord(uint32_t project_id) {
  return FindEntry(FindMap(HPersonalLogic::GetPersonalRoot().GetObject(kStore), kProjects),
                   project_id);
}

HObject& GetUser(uint32_t user_id) { return users::GetUser(user_id); }

HTreeSet* FindSet(HProject& project, const NodeKind& kind) {
  return FindChild<HTreeSet>(project, kind.set);
}

HObject* FindNode(HProject& project, const NodeKind& kind, uint32_t id) {
  return FindMember(FindSet(project, kind), id);
}

HObject& GetNode(HProject& project, const NodeKind& kind, uint32_t id) {
  return Require(FindNode(project, kind, id));
}

HObject& AddNode(HProject& project, const NodeKind& kind, HObject& parent) {
  // The set is made with the first node of its kind. The node enters it before it is attached,
  // because the set owns it and the parent's relation just lists it.
  auto& set =
      RequireClass<HTreeSet>(GetOrCreateObject(&project, kind.set, kAnyView, kind.set_class));
  HPersist* node = NewObjectLike(kind.class_name, &project);
  if (!set.Add(node)) throw HServerException(kErrorCannotMakeObject);
  Attach(*node, kind, parent);
  return *node;
}

void MoveNode(HObject& node, const NodeKind& kind, HObject& parent) {
  // Returning early keeps the node's place among its siblings; attaching it again would put it
  // last.
  if (FindParent(node) == &parent) return;
  // A node has one parent, so the old link goes before the new one is made. The set is not
  // touched, and FindNode still finds the node by the same id.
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
  auto* stored = dynamic_cast<HContainerList*>(list);
  std::vector<HObject*> elements = ListMembers(stored);
  // A list turned by a page is walked backwards, so reversing the result restores the stored
  // order. The vector is a copy: callers may remove members from the relation while they loop over
  // it.
  if (stored && stored->IsReverse()) std::ranges::reverse(elements);
  return elements;
}

std::vector<HObject*> ListRelated(HObject& owner, const char* name) {
  return ListElements(FindRelation(owner, name));
}

// Makes the list if it is missing, for callers that change it. ListReaders looks without making
// one.
HVector& GetReaders(HObject& document) { return GetOrCreateChild<HValues>(document, kNotify); }

std::vector<uint32_t> ListReaders(HObject& document) {
  return ListIds(document.GetObject(kNotify));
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
  // A period of one day, with both dates equal, passes.
  if (!period.first.IsValid() || !period.last.IsValid() || period.first > period.last) {
    throw HServerException(kErrorBadDate);
  }
}

void SetLeader(HObject& node, HObject& user) {
  // The id is what the rights compare. The name is stored beside it as it is at this moment.
  node.SetPropertyDWord(kLeaderId, user.GetOID());
  node.SetProperty(kLeader, GetText(user, kName));
}

HString RequireText(const HProperties& form, const char* name) {
  const HString text = form.GetValue(name).GetString();
  if (text.IsEmpty()) throw HServerException(kErrorBlankText);
  return text;
}

}  // namespace projects
