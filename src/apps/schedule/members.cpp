#include "apps/schedule/members.h"

#include <algorithm>

#include "apps/address/cards.h"
#include "apps/users/membership.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/record.h"
#include "objectdb/model/value_list.h"
#include "server/arguments.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/general_system.h"
#include "system/login_user.h"

namespace schedule {
namespace {

constexpr char kUsers[] = "Users";
constexpr char kGroups[] = "Groups";
constexpr char kFacilities[] = "Facilities";

bool IsIn(const char* table, uint32_t id) {
  HCollection* members = AsCollection(GetCurrentSystem().GetObject(table));
  return members && members->ContainsOID(id);
}

}  // namespace

HObject* FindFacility(uint32_t id) {
  return FindMember(GetCurrentSystem().GetObject(kFacilities), id);
}
bool IsUser(uint32_t id) { return IsIn(kUsers, id); }
bool IsUserOrGroup(uint32_t id) { return IsUser(id) || IsIn(kGroups, id); }
bool IsFacility(uint32_t id) { return IsIn(kFacilities, id); }

bool IsInGroup(uint32_t group_id, uint32_t user_id) {
  HCollection* members = FindRelated<HCollection>(FindGroup(group_id), kUsers);
  return members && members->ContainsOID(user_id);
}

HTarget* FindCompanyCard(HObject& event) {
  const uint32_t id = event.GetProperty("CompanyID").GetDWord();
  return id != 0 ? AddressLogic::FindCard(id) : nullptr;
}

Ids Without(const Ids& ids, const Ids& others) {
  Ids rest = ids;
  std::erase_if(rest, [&](uint32_t id) { return HasId(others, id); });
  return rest;
}

}  // namespace schedule

HCollection& CalendarLogic::GetFacilities() {
  return GetOrCreateList(GetCurrentSystem(), schedule::kFacilities);
}
