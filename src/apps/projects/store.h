#pragma once

#include <cstdint>
#include <vector>

#include "apps/objects/form_ids.h"
#include "apps/projects/keys.h"
#include "apps/projects/objects/nodes.h"
#include "objectdb/model/property_text.h"
#include "server/stored.h"
#include "system/login_user.h"

// The ways to the stored objects. "Find" makes nothing and answers null for what is missing. "Get"
// makes what is missing on its way, but an id that names nothing is kErrorObjectMissing.
namespace HProjectLogic {

enum class IfMissing { kFail, kCreate };
HProject& GetProject(uint32_t project_id, IfMissing if_missing = IfMissing::kFail);
HContainerList& GetProjectList();
// The project in whose tree a theme, task or document lies; a project's is itself.
HProject* GetOwnerProject(HObject& node);

// What a project keeps about a user. It outlives his membership, and his account.
HObject& GetMemberRecord(HProject& project, uint32_t user_id);
// What the store keeps about him.
HObject& GetUserRecord(uint32_t user_id);
HObject* FindUserRecord(uint32_t user_id);
// What the login user keeps for himself.
HObject& GetPersonalProjectRoot();
HObject& GetPersonalProjectRecord(uint32_t project_id);

// The first member of a collection with that value.
HObject* FindByProperty(HObject* collection, const char* key, const HValue& value);
// The user with that id, else the first with that name.
HObject* FindUser(uint32_t user_id, const HString& name);

}  // namespace HProjectLogic

namespace projects {

// The root of the store, and its two maps.
HObject& GetRoot();
HDWordMap& GetProjectMap();
HDWordMap* FindProjectMap();
HDWordMap* FindUserRecords();

HProject* FindProject(uint32_t project_id);
HObject* FindListElement(uint32_t project_id);
HObject& GetListElement(uint32_t project_id);
HDWordMap* FindMemberRecords(HProject& project);
HObject* FindMemberRecord(HProject& project, uint32_t user_id);
HObject* FindPersonalRecord(uint32_t project_id);

HObject& GetUser(uint32_t user_id);

// Each kind of thing in a project's tree is owned by a set of the project, and listed in a relation
// of its parent.
struct NodeKind {
  const char* class_name;
  const char* set;
  const char* set_class;
  const char* relation;
};
inline constexpr NodeKind kTheme{HProjectTheme::kClassName, "ThemeSet",
                                 HProjectThemeSet::kClassName, kThemes};
inline constexpr NodeKind kTask{HProjectTask::kClassName, "TaskSet", HProjectTaskSet::kClassName,
                                kTasks};
inline constexpr NodeKind kDocument{HProjectDoc::kClassName, "DocSet", HProjectDocSet::kClassName,
                                    kDocuments};

HTreeSet* FindSet(HProject& project, const NodeKind& kind);
HObject* FindNode(HProject& project, const NodeKind& kind, uint32_t id);
HObject& GetNode(HProject& project, const NodeKind& kind, uint32_t id);
// A new, empty one as the last of its kind under the parent.
HObject& AddNode(HProject& project, const NodeKind& kind, HObject& parent);
// Makes it the last of its kind under that parent, unless it lies there already.
void MoveNode(HObject& node, const NodeKind& kind, HObject& parent);
HObject* FindParent(HObject& node);
enum class PathStart { kProject, kBelowProject };

HContainerList* FindRelation(HObject& owner, const char* name);
// In stored order, whichever way a page has turned the list; none for a missing one.
std::vector<HObject*> ListElements(HObject* list);
std::vector<HObject*> ListRelated(HObject& owner, const char* name);
// The ids of the users who are told of a document, or of a draft.
HVector& GetReaders(HObject& document);
std::vector<uint32_t> ListReaders(HObject& document);

// Makes the login user its creator and its last modifier.
void StampNew(HObject& object);

Period GetPeriod(HObject& node);
void SetPeriod(HObject& node, const Period& period);
// kErrorBadDate unless both are dates, in their order.
void CheckPeriod(const Period& period);
void SetLeader(HObject& node, HObject& user);

// The field as text, whatever type it has come with. kErrorBlankText when it is empty.
HString RequireText(const HProperties& form, const char* name);

}  // namespace projects
