/*
 * Keeps a project's items, links and milestones, each kind in a container of its own under the
 * project, which is made on first use. Adding fills a fresh entry, puts it into its container and
 * answers its id; changing finds the entry again by that id. Values are checked before the first
 * property is written, so a refused change leaves an entry as it was. UpdateProject follows each
 * change that went through.
 */
#include "apps/projects/extras.h"

#include "apps/projects/errors.h"
#include "apps/projects/store.h"
#include "apps/projects/unread.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/flag.h"
#include "objectdb/trees/time_maps.h"
#include "server/named_objects.h"
#include "server/stored.h"
#include "system/stamps.h"
#include "system/system_logic.h"

using namespace projects;
using namespace HProjectLogic;

namespace {

constexpr char kLinks[] = "Links";

HContainerList& GetList(uint32_t project_id, const char* name) {
  return GetOrCreateChild<HContainerList>(GetProject(project_id), name);
}

// Milestones lie in a map keyed by date, not in a plain list, so finding, moving or removing one
// takes its date as well as its id.
HMap& GetMilestones(uint32_t project_id) {
  return GetOrCreateChild<HDateMap>(GetProject(project_id), "Milestone");
}

// It is filled before it is added, so that a refusal leaves nothing in the store.
HObject& NewEntry() { return *NewObjectLike(HTarget::kClassName, &GetRoot()); }

// The entry must be filled by now. When the list does not take it, the throw comes before
// UpdateProject, so the project does not count as changed.
uint32_t Append(uint32_t project_id, const char* list, HObject& entry) {
  if (!GetList(project_id, list).Add(&entry)) throw HServerException(kErrorCannotMakeObject);
  UpdateProject(project_id);
  return entry.GetOID();
}

HObject& GetEntry(uint32_t project_id, const char* list, uint32_t id) {
  return Require(GetList(project_id, list).GetByOID(id));
}

// Zero and negative numbers become an empty value, so a stored size is either positive or empty:
// 40 stays 40, while 0 and -3 are both kept as empty.
HValue KeepPositive(int32_t number) { return number > 0 ? HValue(number) : HValue(); }

void CheckMilestone(const Milestone& milestone) {
  if (!milestone.date.IsValid()) throw HServerException(kErrorBadDate);
  if (IsBlankText(milestone.name.View())) throw HServerException(kErrorBlankText);
}

void FillMilestone(HObject& entry, const Milestone& milestone) {
  entry.SetPropertyDate("Date", milestone.date);
  entry.SetProperty(kName, milestone.name);
  entry.SetProperty(kMemo, milestone.memo);
  StampModifier(entry);
}

}  // namespace

namespace HProjectLogic {

uint32_t AddItem(uint32_t project_id, const ItemDefinition& definition) {
  HObject& item = NewEntry();
  SetItemDefinition(item, definition);
  return Append(project_id, kItems, item);
}

// An unknown id or an empty name throws before UpdateProject is reached.
void ModifyItem(uint32_t project_id, uint32_t item_id, const ItemDefinition& definition) {
  SetItemDefinition(GetEntry(project_id, kItems, item_id), definition);
  UpdateProject(project_id);
}

void DeleteItem(uint32_t project_id, uint32_t item_id) {
  GetItemDefinitions(project_id).RemoveByOID(item_id);
  UpdateProject(project_id);
}

// The name is tested before anything is written, because ModifyItem passes an entry that is
// already in the store. Rows count for the type "Text" alone: 5 rows are kept with "Text", but
// with another type they turn into 0 and so into an empty value. Changing the type away from
// "Text" therefore also clears the rows of before.
void SetItemDefinition(HObject& item, const ItemDefinition& definition) {
  if (definition.name.IsEmpty()) throw HServerException(kErrorBlankText);
  item.SetProperty(kName, definition.name);
  item.SetProperty("Type", definition.type);
  item.SetProperty("Cols", KeepPositive(definition.columns));
  item.SetProperty("Rows",
                   KeepPositive(IsSameName(definition.type.View(), "Text") ? definition.rows : 0));
}

HContainerList& GetItemDefinitions(uint32_t project_id) { return GetList(project_id, kItems); }

uint32_t AddLink(uint32_t project_id, const LinkValues& values) {
  HObject& link = NewEntry();
  SetLinkValues(link, values);
  StampNew(link);
  return Append(project_id, kLinks, link);
}

void ModifyLink(uint32_t project_id, uint32_t link_id, const LinkValues& values) {
  HObject& link = GetEntry(project_id, kLinks, link_id);
  SetLinkValues(link, values);
  StampModifier(link);
  UpdateProject(project_id);
}

void DeleteLink(uint32_t project_id, uint32_t link_id) {
  GetList(project_id, kLinks).RemoveByOID(link_id);
  UpdateProject(project_id);
}

// Both checks stand before the first write, since ModifyLink works on the stored link itself. Only
// a name without characters is refused here; white space passes, unlike in a milestone's name.
void SetLinkValues(HObject& link, const LinkValues& values) {
  if (values.name.IsEmpty()) throw HServerException(kErrorBlankText);
  if (!HSystemLogic::IsAllowedURLScheme(values.url, /*use_extra_list=*/false)) {
    throw HQXException(kErrorLinkScheme);
  }
  link.SetProperty(kName, values.name);
  link.SetProperty("URL", TrimmedView(values.url.View()));
  link.SetProperty("Blank", TrueOrEmpty(values.opens_new_window));
}

// The date is checked first because it becomes the key in the map.
uint32_t AddMilestone(uint32_t project_id, const Milestone& milestone) {
  CheckMilestone(milestone);
  HObject& entry = NewEntry();
  FillMilestone(entry, milestone);
  StampCreator(entry);
  if (!GetMilestones(project_id).Add(milestone.date, &entry)) {
    throw HServerException(kErrorCannotMakeObject);
  }
  UpdateProject(project_id);
  return entry.GetOID();
}

void ModifyMilestone(uint32_t project_id, uint32_t milestone_id, const HDate& old_date,
                     const Milestone& milestone) {
  CheckMilestone(milestone);
  HMap& milestones = GetMilestones(project_id);
  HObject& entry = Require(milestones.GetObject(old_date, milestone_id));
  // The date is held twice, as the key and as the property "Date", and both must agree. Moving
  // from 2024/5/1 to 2024/5/8 changes the key here, and FillMilestone then writes the property.
  // The entry has to be looked up under the old date, before the key changes.
  if (milestone.date != old_date) milestones.ChangeKey(old_date, milestone_id, milestone.date);
  FillMilestone(entry, milestone);
  UpdateProject(project_id);
}

void DeleteMilestone(uint32_t project_id, uint32_t milestone_id, const HDate& date) {
  GetMilestones(project_id).Remove(date, milestone_id);
  UpdateProject(project_id);
}

}  // namespace HProjectLogic
