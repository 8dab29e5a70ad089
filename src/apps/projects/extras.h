#pragma once

#include <cstdint>

#include "foundation/values/value.h"

class HContainerList;

// What a project has beside its tree: items, links and milestones. Adding answers the new id.
// Changing what is not there is kErrorObjectMissing, deleting it no error. An empty name is
// kErrorBlankText. What is refused changes nothing.
namespace HProjectLogic {

// A field of the project's own. Its tasks keep their values under its id, also once it is deleted.
struct ItemDefinition {
  HString name{};
  HString type{};
  int32_t columns = 0;
  // Only the type "Text" has them.
  int32_t rows = 0;
};
uint32_t AddItem(uint32_t project_id, const ItemDefinition& definition);
void ModifyItem(uint32_t project_id, uint32_t item_id, const ItemDefinition& definition);
void DeleteItem(uint32_t project_id, uint32_t item_id);
void SetItemDefinition(HObject& item, const ItemDefinition& definition);
HContainerList& GetItemDefinitions(uint32_t project_id);

// kErrorLinkScheme for an address with a scheme that links may not have.
struct LinkValues {
  HString name{};
  HString url{};
  bool opens_new_window = false;
};
uint32_t AddLink(uint32_t project_id, const LinkValues& values);
void ModifyLink(uint32_t project_id, uint32_t link_id, const LinkValues& values);
void DeleteLink(uint32_t project_id, uint32_t link_id);
void SetLinkValues(HObject& link, const LinkValues& values);

// A milestone is found by its date and its id. kErrorBadDate for a date that is none; a name of
// white space counts as empty.
struct Milestone {
  HDate date{};
  HString name{};
  HString memo{};
};
uint32_t AddMilestone(uint32_t project_id, const Milestone& milestone);
void ModifyMilestone(uint32_t project_id, uint32_t milestone_id, const HDate& old_date,
                     const Milestone& milestone);
void DeleteMilestone(uint32_t project_id, uint32_t milestone_id, const HDate& date);

}  // namespace HProjectLogic
