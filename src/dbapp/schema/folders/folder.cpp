#include "dbapp/schema/folders/folder.h"

#include <algorithm>
#include <ranges>
#include <string>
#include <utility>

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/folders/open_folders.h"
#include "foundation/values/named_table.h"
#include "objectdb/model/relation.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

constexpr char kRank[] = "Rank";
constexpr char kIsOpen[] = "IsOpen";
constexpr int32_t kDeepestExpandedRank = 10;

constexpr Named<HValue (*)(HDBFolder&)> kProperties[] = {
    {kIsOpen, [](HDBFolder& folder) { return HValue(folder.IsOpenFor()); }},
    {"Path", [](HDBFolder& folder) { return HValue(folder.GetPath()); }},
    {"Indent", [](HDBFolder& folder) { return HValue(folder.GetIndent()); }},
    {"DenyRead", [](HDBFolder& folder) { return HValue(!folder.IsVisible()); }},
};

}  // namespace

HView HDBFolder::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kCollection) return static_cast<HCollection*>(this);
  return HTarget::GetInterface(kind);
}

HValue HDBFolder::GetProperty(const char* name) {
  if (name && IsSameName(name, kRank)) return rank_;
  if (const auto* get = FindNamed(kProperties, name)) return (*get)(*this);
  return HTarget::GetProperty(name);
}

void HDBFolder::SetProperty(const char* name, const HValue& value) {
  if (name && IsSameName(name, kRank)) {
    rank_ = std::max(value.GetLong(), 0);
  } else if (name && IsSameName(name, kIsOpen)) {
    SetOpen(value.GetLong() != 0);
  } else {
    HTarget::SetProperty(name, value);
  }
}

HDBFolder* HDBFolder::GetParent() { return dynamic_cast<HDBFolder*>(GetRelation(kParent)); }

std::vector<HDBFolder*> HDBFolder::ListSubfolders() {
  return ListMembers<HDBFolder>(GetRelation(kFolders));
}

std::vector<HDBDatabase*> HDBFolder::ListLibraries() {
  return ListMembers<HDBDatabase>(GetRelation(kLibrariesKey));
}

bool HDBFolder::IsVisible() { return !GetParent() || IsFolderFullyOpen(*this); }

bool HDBFolder::IsOpenFor() {
  if (is_open_) return *is_open_;
  return IsVisible() && HasVisitorOpened(GetOID());
}

HString HDBFolder::GetPath() {
  HString path = HTarget::GetProperty("Name").GetString();
  for (HDBFolder* above = GetParent(); above && above->GetParent(); above = above->GetParent()) {
    path = above->GetProperty("Name").GetString() + " > " + path;
  }
  return path;
}

HString HDBFolder::GetIndent() const { return std::string(static_cast<size_t>(rank_), ' '); }

HIterator* HDBFolder::GetIterator() {
  pending_.clear();
  unexpanded_ = 0;
  Expand(*this);
  return this;
}

bool HDBFolder::HasNext() {
  auto* latest = FindMember<HDBFolder>(&GetAllFolders(), std::exchange(unexpanded_, 0));
  if (latest && latest->rank_ <= kDeepestExpandedRank && latest->IsOpenFor()) Expand(*latest);
  return !pending_.empty();
}

HObject* HDBFolder::Next() {
  if (!HasNext()) throw HServerException(kErrorObjectMissing);
  const Pending next = pending_.back();
  pending_.pop_back();
  HDBFolder& folder = GetFolder(next.id);
  folder.rank_ = next.rank;
  unexpanded_ = next.id;
  return &folder;
}

void HDBFolder::Expand(HDBFolder& folder) {
  const std::vector<HDBFolder*> children = folder.ListSubfolders();
  for (const HDBFolder* child : std::views::reverse(children)) {
    pending_.push_back({child->GetOID(), folder.rank_ + 1});
  }
}

HDBFolder* HDBFolderIterator::Next() {
  if (!HasNext()) throw HServerException(kErrorObjectMissing);
  return &GetFolder(ids_[position_++]);
}

void HDBFolderIterator::Collect(HDBFolder& folder) {
  if (!IsPartReadable(folder)) return;
  ids_.push_back(folder.GetOID());
  for (HDBFolder* child : folder.ListSubfolders()) Collect(*child);
}

HDBFolder& GetRootFolder() {
  constexpr char kRoot[] = "Root";
  HTarget& store = GetDBStore();
  if (auto* root = dynamic_cast<HDBFolder*>(store.GetRelation(kRoot))) return *root;
  auto& root = AddMember<HDBFolder>(GetAllFolders());
  if (!store.CreateRelation(kRoot, &root, "DB", kOneToOne)) {
    throw HServerException(kErrorCannotMakeObject);
  }
  return root;
}

HDBFolder& GetFolder(uint32_t folder) {
  return Require(FindMember<HDBFolder>(&GetAllFolders(), folder));
}

bool HasLiveLibrary(HDBFolder& folder) {
  return std::ranges::any_of(folder.ListLibraries(),
                             [](HDBDatabase* entry) { return !IsLibraryDeleted(*entry); });
}

bool IsInFolderTree(uint32_t id, HDBFolder& folder) {
  const auto holds_it = [id](HDBFolder* child) { return IsInFolderTree(id, *child); };
  return folder.GetOID() == id || std::ranges::any_of(folder.ListSubfolders(), holds_it);
}

HObject& dbapp::GetAllFolders() {
  return GetOrCreateChild<HContainerList>(GetDBStore(), HDBFolder::kFolders);
}

HDBFolder& dbapp::GetFolderOrRoot(uint32_t folder) {
  return folder == 0 ? GetRootFolder() : GetFolder(folder);
}

bool dbapp::IsFolderFullyOpen(HDBFolder& folder) {
  HDBAccess* list = GetDBAccess(folder);
  return !list || (list->IsValid() && !list->DeniesAll());
}
