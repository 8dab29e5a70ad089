#include "apps/objects/access.h"

#include <algorithm>

#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"
#include "objectdb/model/container_list.h"
#include "server/system.h"

namespace {

HCollection* GetTable(const char* name) { return AsCollection(GetCurrentSystem().GetObject(name)); }

HCollection* GetLinked(HObject* object, const char* relation) {
  HTarget* target = AsTarget(object);
  return target ? AsCollection(target->GetRelation(relation)) : nullptr;
}

}  // namespace

HValue HAccess::GetProperty(const char* name) {
  using Question = bool (*)(HAccess&);
  static constexpr Named<Question> kQuestions[] = {
      {"Deny", [](HAccess& access) { return access.IsDenied(kManages); }},
      {"DenyRead", [](HAccess& access) { return access.IsDenied(kReads); }},
      {"DenyWrite", [](HAccess& access) { return access.IsDenied(kWrites); }},
      {"DenyCreate", [](HAccess& access) { return access.IsDenied(kCreates); }},
      {"DenyFull", [](HAccess& access) { return access.IsDenied(kManages); }},
      {"LoginDeny", [](HAccess& access) { return access.IsLoginUserDenied(kManages); }},
      {"IsValid", [](HAccess& access) { return access.IsValid(); }},
  };
  const Question* question = FindNamed(kQuestions, name);
  if (!question) return HRecord::GetProperty(name);
  return TrueOrEmpty((*question)(*this));
}

HObject* HAccess::GetObject(const char* name) {
  return name && IsSameName(name, "IDs") ? &ids_ : HRecord::GetObject(name);
}

bool HAccess::IsDenied(int32_t level, uint32_t user_id) {
  if (GetProperty("All").GetLong() >= level) return false;
  if (user_id == 0 && !IsCurrentUserLoggedIn()) return GetProperty("Guest").GetLong() < level;
  return GetProperty("User").GetLong() < level && IsUserIdDenied(level, user_id);
}

bool HAccess::IsUserIdDenied(int32_t level, uint32_t user_id) {
  if (user_id == 0) return IsLoginUserDenied(level);
  HCollection* users = GetTable("Users");
  return !users || IsUserDenied(level, users->GetByOID(user_id));
}

bool HAccess::IsLoginUserDenied(int32_t level) {
  return IsUserDenied(level, GetCurrentLoginUser());
}

bool HAccess::IsUserDenied(int32_t level, HObject* user) {
  if (!user) return true;
  if (Gives(user->GetOID(), level)) return false;
  for (HListWalk groups(GetLinked(user, "Groups")); HObject* group = groups.Next();) {
    if (Gives(group->GetOID(), level)) return false;
  }
  return true;
}

bool HAccess::IsValid() {
  if (!is_valid_) is_valid_ = HasSomebody();
  return *is_valid_;
}

bool HAccess::HasSomebody() {
  for (const char* everybody : {"All", "Guest"}) {
    if (GetProperty(everybody).GetLong() != 0) return true;
  }
  HCollection* users = GetTable("Users");
  HCollection* groups = GetTable("Groups");
  if (!users || !groups || users->IsEmpty()) return false;
  if (GetProperty("User").GetLong() != 0) return true;
  return std::ranges::any_of(GetValues(), [&](const HValueItem& item) {
    if (users->ContainsOID(item.index)) return true;
    HCollection* members = GetLinked(groups->GetByOID(item.index), "Users");
    return members && !members->IsEmpty();
  });
}

HView HAccess::Ids::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kVector ? HView(static_cast<HVector*>(this))
                                         : HObject::GetInterface(kind);
}

int32_t HAccess::Ids::GetCount() const { return static_cast<int32_t>(access_.GetValues().size()); }

HValue HAccess::Ids::GetAt(int32_t index) const {
  if (index < 0 || index >= GetCount()) return HValue();
  return HValue(access_.GetValues()[static_cast<size_t>(index)].index);
}
