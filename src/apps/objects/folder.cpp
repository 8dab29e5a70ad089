/*
 * Gives folders their place in a tree and walks the open part below one. The path and the
 * top-level folder are both worked out from GetLineage, which also stops at loops. The walk
 * downwards keeps a stack of levels with the ids of their children; HasNext does the moving, and
 * Next hands out the folder that was reached. GetIterator has to come first, as it sets up the
 * stack.
 */
#include "apps/objects/folder.h"

#include <algorithm>
#include <utility>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/values/named_table.h"
#include "objectdb/model/relation.h"
#include "objectdb/stores/database.h"
#include "server/named_objects.h"

namespace {

constexpr int32_t kDeepestOpenRank = 50;
// An index into a lineage, where 0 is the folder itself.
constexpr size_t kMostStepsUp = 51;
constexpr int32_t kMegabyte = 1024 * 1024;

}  // namespace

HView HFolder::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kCollection) return static_cast<HCollection*>(this);
  return HTarget::GetInterface(kind);
}

HValue HFolder::GetProperty(const char* name) {
  // These names win over stored properties of the same name. Megabytes are whole and rounded down:
  // 1572864 bytes give 1.
  static constexpr Named<HValue (*)(HFolder&)> kComputed[] = {
      {"Path", [](HFolder& f) { return HValue(f.GetPath()); }},
      {"Rank", [](HFolder& f) { return HValue(f.rank_); }},
      {"IsOpen", [](HFolder& f) { return HValue(f.is_open_); }},
      {"Indent", [](HFolder& f) { return HValue(f.GetIndent()); }},
      {"IsHidden", [](HFolder& f) { return HValue(f.IsHidden()); }},
      {"GetParentname", [](HFolder& f) { return f.GetTopLevelName(); }},
      {"TotalSizeMB",
       [](HFolder& f) { return HValue(f.GetProperty(kTotalSize).GetLong() / kMegabyte); }},
  };
  const auto* compute = FindNamed(kComputed, name);
  return compute ? (*compute)(*this) : HTarget::GetProperty(name);
}

void HFolder::SetProperty(const char* name, const HValue& value) {
  static constexpr Named<void (*)(HFolder&, int32_t)> kSetters[] = {
      {"Rank", [](HFolder& f, int32_t number) { f.rank_ = std::max(number, 0); }},
      {"IsOpen", [](HFolder& f, int32_t number) { f.is_open_ = number != 0; }},
      {"IndentBase", [](HFolder& f, int32_t number) { f.indent_base_ = std::max(number, 0); }},
  };
  if (const auto* set = FindNamed(kSetters, name)) return (*set)(*this, value.GetLong());
  HTarget::SetProperty(name, value);
}

HObject* HFolder::GetObject(const char* name) {
  return name && IsSameName(name, "TopLevel") ? GetTopLevel() : HTarget::GetObject(name);
}

HString HFolder::GetPath() {
  std::vector<HFolder*> lineage = GetLineage();
  // The root's name is left out unless the folder is the root itself. A last folder that still has
  // a parent is where a loop closed, and it stays.
  if (lineage.size() > 1 && !lineage.back()->GetParent()) lineage.pop_back();
  return JoinNames(lineage);
}

HString HFolder::JoinNames(const std::vector<HFolder*>& lineage) {
  HString path;
  for (auto folder = lineage.rbegin(); folder != lineage.rend(); ++folder) {
    if (folder != lineage.rbegin()) path += " > ";
    path += (*folder)->GetName();
  }
  return path;
}

HFolder* HFolder::GetTopLevel() {
  std::vector<HFolder*> lineage = GetLineage();
  // For B below A below a root, the lineage is B, A, root; without the root, A is the answer. For
  // a root nothing is left, hence the null.
  if (!lineage.back()->GetParent()) lineage.pop_back();
  return lineage.empty() ? nullptr : lineage[std::min(lineage.size() - 1, kMostStepsUp)];
}

HValue HFolder::GetTopLevelName() {
  // The qualified call passes by overrides of GetTopLevel in derived classes.
  HFolder* top = HFolder::GetTopLevel();
  return (top ? top : this)->GetProperty(kName);
}

HString HFolder::GetIndent() const {
  HString indent;
  // A rank of 3 with a base of 1 gives two spaces; a rank at or below the base gives none.
  for (int32_t level = indent_base_; level < rank_; ++level) indent += "\u00A0";
  return indent;
}

HFolder* HFolder::GetParent() {
  return dynamic_cast<HFolder*>(GetRelationOfKind(kParent, kMemberOfList));
}

std::vector<HFolder*> HFolder::GetLineage() {
  std::vector<HFolder*> lineage;
  for (HFolder* folder = this; folder; folder = folder->GetParent()) {
    // If A and B are each other's parent, the lineage of A is A, B; without this check the loop
    // would never end.
    if (std::ranges::find(lineage, folder) != lineage.end()) break;
    lineage.push_back(folder);
  }
  return lineage;
}

std::vector<uint32_t> HFolder::GetChildIds() {
  auto* children = dynamic_cast<HContainerList*>(GetRelation(kFolders));
  return children ? children->GetOIDs() : std::vector<uint32_t>();
}

void HFolder::SetParent(HFolder& parent) {
  // Makes sure that the parent has its list of folders before this one is linked into it.
  GetOrCreateRelation(&parent, kFolders, kOneToMany, kParent, HRelationList::kClassName);
  if (!CreateRelation(kParent, &parent, kFolders, kMemberOfList)) {
    throw HServerException(kErrorCannotMakeObject);
  }
}

HIterator* HFolder::GetIterator() {
  levels_.clear();
  reached_ = 0;
  // The starting folder is entered even when it is closed.
  Enter(*this);
  return this;
}

bool HFolder::HasNext() {
  // Repeated calls do not move the walk until Next has handed out what was reached.
  if (reached_ != 0 && !is_answered_) return true;
  // Decided only now, so that a page can close the folder that it has just been given.
  HFolder* last = LoadFolder(std::exchange(reached_, 0));
  // The last level is the one that holds `last`, so its rank is that of the parent: a folder of
  // rank 50 is still entered, one of rank 51 is not.
  if (last && last->is_open_ && levels_.back().rank < kDeepestOpenRank) Enter(*last);

  while (!levels_.empty()) {
    Level& level = levels_.back();
    if (level.next == level.children.size()) {
      levels_.pop_back();
      continue;
    }
    const uint32_t id = level.children[level.next++];
    HFolder* child = LoadFolder(id);
    // Passes over ids that do not load as folders, and a folder whose children the walk is already
    // going through, which would lead it round in a loop.
    if (!child || std::ranges::find(levels_, id, &Level::folder) != levels_.end()) continue;
    child->rank_ = level.rank + 1;
    reached_ = id;
    is_answered_ = false;
    return true;
  }
  return false;
}

HObject* HFolder::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  is_answered_ = true;
  return LoadFolder(reached_);
}

void HFolder::Enter(HFolder& folder) {
  // The ids are taken once, on entering, so the level keeps this list even if the folder's
  // children change during the walk.
  levels_.push_back({folder.GetOID(), folder.rank_, folder.GetChildIds()});
}

HFolder* HFolder::LoadFolder(uint32_t id) {
  return id != 0 ? dynamic_cast<HFolder*>(GetDatabase()->GetObject(id)) : nullptr;
}

HString MakeFolderIndent(int32_t level) {
  constexpr int32_t kDeepestLevel = 10;
  HString indent;
  // Level 12 gives ten blanks; 0 or less gives none.
  for (int32_t i = std::min(level, kDeepestLevel); i > 0; --i) indent += "&nbsp;";
  return indent;
}
