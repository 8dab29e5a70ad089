#pragma once

#include <cstdint>
#include <vector>

#include "apps/users/membership.h"
#include "objectdb/model/target.h"
#include "server/named_objects.h"

class HCollection;
class HObject;
class HVector;

// Who and what can take part in an event: the users, groups and facilities of the main store. They
// share one space of ids.
namespace schedule {

using Ids = std::vector<uint32_t>;

struct Members {
  Ids users = {};  // and groups
  Ids facilities = {};
};

using users::FindGroup;
using users::FindUser;
// Null for an id that names no facility, which is a plain object with a "Name".
HObject* FindFacility(uint32_t id);
bool IsUser(uint32_t id);
bool IsUserOrGroup(uint32_t id);
bool IsFacility(uint32_t id);
// False also when the first id is no group.
bool IsInGroup(uint32_t group_id, uint32_t user_id);

// The card of the company that the event is about; null without one.
HTarget* FindCompanyCard(HObject& event);

// Those of the first that are not among the second, in their order.
Ids Without(const Ids& ids, const Ids& others);

}  // namespace schedule

namespace CalendarLogic {

// The table of facilities; made when it is missing.
HCollection& GetFacilities();

}  // namespace CalendarLogic
