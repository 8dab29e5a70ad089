#include "apps/files/shared_folder.h"

#include <unordered_set>

#include "apps/files/cabinet.h"
#include "apps/files/file_list.h"
#include "apps/users/membership.h"
#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"
#include "objectdb/stores/database.h"
#include "server/stored.h"
#include "server/system.h"

HValue HSharedFolder::GetProperty(const char* name) {
  static constexpr Named<HValue (*)(HSharedFolder&)> kComputed[] = {
      {kName, [](HSharedFolder& f) { return f.GetDisplayName(); }},
      {"DenyRead", [](HSharedFolder& f) { return TrueOrEmpty(f.IsDenied(kReads)); }},
      {"DenyFull", [](HSharedFolder& f) { return TrueOrEmpty(f.IsDenied(kManages)); }},
  };
  const auto* compute = FindNamed(kComputed, name);
  return compute ? (*compute)(*this) : HFolder::GetProperty(name);
}

HValue HSharedFolder::GetDisplayName() {
  HValue name = HFolder::GetProperty(kName);
  const uint32_t group_id = GetGroupId();
  if (!name.IsEmpty()) return name;
  if (group_id == 0) return HValue();
  if (HObject* group = users::FindGroup(group_id)) return group->GetProperty("Name");
  HObject* deleted = cabinet::FindDeletedGroup(group_id);
  return deleted ? HString::Formatted("(%s)", deleted->GetProperty("Name").GetString()) : HValue();
}

void HSharedFolder::SetProperty(const char* name, const HValue& value) {
  if (!name || !IsSameName(name, "SearchText")) return HFolder::SetProperty(name, value);
  search_.SetSearchText(value.GetString());
  search_.ParseSearchText();
}

HObject* HSharedFolder::GetObject(const char* name) {
  if (name && IsSameName(name, "SearchItems")) return &search_.GetSearchItems();
  return HFolder::GetObject(name);
}

HValue HSharedFolder::CallMethod(const char* name, const HArgs& arguments) {
  if (!name || !IsSameName(name, "HitTest")) return HValue();
  HObject* object = arguments.IsEmpty() ? this : arguments[0].GetObject();
  return TrueOrEmpty(object && search_.Match(object));
}

HString HSharedFolder::GetPath() {
  std::vector<HFolder*> lineage = GetLineage();
  HFolder* top = lineage.back();
  if (top != this && !top->GetParent() && top->GetName().IsEmpty()) lineage.pop_back();
  return JoinNames(lineage);
}

HSharedFolder* HSharedFolder::GetTopLevel() {
  std::vector<HFolder*> lineage = GetLineage();
  HFolder* top = lineage.back();
  if (!top->GetParent() && top->GetProperty(kGroupId).GetDWord() == 0) lineage.pop_back();
  return lineage.empty() ? nullptr : dynamic_cast<HSharedFolder*>(lineage.back());
}

bool HSharedFolder::IsHidden() {
  HFolder* top = GetLineage().back();
  HTarget* store_root = AsTarget(top->GetRelationOfKind(cabinet::kStore, kOneToOne));
  return store_root && store_root->GetRelation(cabinet::kHiddenRoot) == top;
}

HAccess* HSharedFolder::GetAccess() {
  if (!IsHidden()) {
    HSharedFolder* top = GetTopLevel();
    return cabinet::FindOwnAccess(top ? *top : *this);
  }
  for (HFolder* folder : GetLineage()) {
    if (HAccess* access = cabinet::FindOwnAccess(*folder)) return access;
  }
  return nullptr;
}

bool HSharedFolder::IsDenied(AccessLevel level, uint32_t user_id) {
  HAccess* access = GetAccess();
  return access && access->IsDenied(level, user_id);
}

HFileList& HSharedFolder::GetFiles() {
  return RequireClass<HFileList>(
      GetOrCreateRelation(this, kFiles, kOneToMany, cabinet::kFolder, HFileList::kClassName));
}

std::vector<uint32_t> HSharedFolder::GetFileIds() {
  return GetRelation(kFiles) ? GetFiles().GetOIDs() : std::vector<uint32_t>();
}

bool HSharedFolder::HasContents() { return !GetChildIds().empty() || !GetFileIds().empty(); }

std::vector<uint32_t> HSharedFolder::GetDescendantIds() {
  std::vector<uint32_t> found;
  std::unordered_set<uint32_t> met{GetOID()};
  const auto add_children_of = [&](HFolder& folder) {
    for (const uint32_t child : folder.GetChildIds()) {
      if (met.insert(child).second) found.push_back(child);
    }
  };
  add_children_of(*this);
  for (size_t next = 0; next < found.size(); ++next) {
    auto* folder = dynamic_cast<HFolder*>(GetDatabase()->GetObject(found[next]));
    if (folder) add_children_of(*folder);
  }
  return found;
}

namespace cabinet {

HAccess* FindOwnAccess(HObject& object) {
  return dynamic_cast<HAccess*>(object.GetObject("Access"));
}

HObject* FindDeletedGroup(uint32_t group_id) {
  HObject* config = GetCurrentSystem().GetObject("Config");
  return config ? FindMember(config->GetObject("DeleteGroups"), group_id) : nullptr;
}

}  // namespace cabinet
