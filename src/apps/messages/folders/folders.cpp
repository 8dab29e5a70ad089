/*
 * Manages the login user's folder tree, its subscriptions and its unread counts. Everything hangs
 * on a cabinet object below his personal root: the list that holds the folders, one link for each
 * fixed folder, and the subscription list. Fixed folders are made when first asked for and are
 * recognised by having no name, so user folders must always get one. Functions that start with
 * Find, and the tests built on them, make nothing. Changes to a folder's place or text also renew
 * its version through TouchFolder.
 */
#include "apps/messages/folders/folders.h"

#include <algorithm>

#include "apps/messages/folders/elements.h"
#include "apps/messages/stored.h"
#include "apps/objects/my_folder.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/by_enum.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/relation.h"
#include "objectdb/trees/number_maps.h"
#include "server/input.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/personal_logic.h"

using namespace messages;

namespace {

constexpr char kCabinet[] = "Cabinet";
constexpr char kAllFolders[] = "Folders";
constexpr char kSubscriptions[] = "Subscribe";
constexpr char kMemo[] = "Memo";
constexpr char kUnreadCount[] = "UnreadCount";

// A fixed folder is reached by its link on the cabinet, and stands in the subscription list under
// its subscription text instead of an id.
struct FixedFolderNames {
  const char* link;
  // Null where nobody can subscribe.
  const char* subscription;
  bool is_subscribed_at_first;
};
constexpr ByEnum<FixedFolder, FixedFolderNames> kFixedFolders({
    {FixedFolder::kInbox, {"Inbox", "inbox", true}},
    {FixedFolder::kSent, {"Sent", "sent", true}},
    {FixedFolder::kUnsent, {"Unsent", "unsent", false}},
    {FixedFolder::kTrash, {"Trash", nullptr, false}},
    {FixedFolder::kRoot, {"Root", nullptr, false}},
});

const char* GetLink(FixedFolder which) { return kFixedFolders[which].link; }

const FixedFolderNames* FindNamesOf(HObject& folder) {
  for (const auto& [which, names] : kFixedFolders) {
    if (IsFolder(&folder, which)) return &names;
  }
  return nullptr;
}

// The folder is made in the list's own database and has no name yet. Until a name is set,
// IsFixedFolder takes it for a fixed one.
HFolder& NewFolder() {
  HContainerList& folders = GetPersonalFolderList();
  HFolder& folder = *folders.GetDatabase()->NewObject<HMyFolder>();
  if (!folders.Add(&folder)) throw HServerException(kErrorCannotMakeObject);
  return folder;
}

// What stands for the folder in the list; empty for the trash and the root.
HValue GetSubscriptionValue(HObject& folder) {
  const FixedFolderNames* names = FindNamesOf(folder);
  if (!names) return folder.GetOID();
  return names->subscription ? HValue(names->subscription) : HValue();
}

bool IsSubscribed(HObject& folder) {
  HObject* cabinet = FindPersonalCabinet();
  // As long as no list is stored, the defaults of the table apply: inbox and sent are subscribed,
  // a folder of the user's own is not. Asking does not create the list.
  if (cabinet && cabinet->GetObject(kSubscriptions)) {
    return ListHolds(*cabinet, kSubscriptions, GetSubscriptionValue(folder));
  }
  const FixedFolderNames* names = FindNamesOf(folder);
  return names && names->is_subscribed_at_first;
}

HString FormatFolderOption(HObject& folder, int32_t level, bool is_selected, bool with_mark) {
  HString option = HString::Formatted("<option value=%lu%s>%s%s %s", folder.GetOID(),
                                      is_selected ? " selected" : "", MakeFolderIndent(level),
                                      EscapeHtmlText(GetText(folder, key::kName)),
                                      with_mark && IsSubscribed(folder) ? "*" : " ");
  // A count of 0 adds nothing, and a count of 3 adds " (3)" after the name.
  if (const uint32_t unread = folder.GetProperty(kUnreadCount).GetDWord())
    option.AppendFormat(" (%lu)", unread);
  return option + "\n";
}

}  // namespace

HTarget& GetPersonalCabinet() {
  return GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), kCabinet);
}

HContainerList& GetPersonalFolderList() {
  return RequireClass<HContainerList>(
      GetOrCreateObject(&GetPersonalCabinet(), kAllFolders, kAnyView, HContainerList::kClassName));
}

HFolder& GetPersonalFolder(uint32_t id) {
  return RequireClass<HFolder>(GetPersonalFolderList().GetByOID(id));
}

HFolder& GetPersonalFixedFolder(FixedFolder which) {
  if (HFolder* folder = FindFixedFolder(which)) return *folder;
  HFolder& folder = NewFolder();
  // Only the link tells which fixed folder this is; no name is stored, and that absence protects
  // it from being renamed, moved or removed.
  if (!GetPersonalCabinet().CreateRelation(GetLink(which), &folder, kCabinet, kOneToOne)) {
    throw HServerException(kErrorCannotMakeObject);
  }
  return folder;
}

HFolder* ResolvePersonalFolder(const HValue& name) {
  const uint32_t id = ResolvePersonalFolderId(name, UnknownFolder::kIsZero);
  return id != 0 ? &GetPersonalFolder(id) : nullptr;
}

uint32_t ResolvePersonalFolderId(const HValue& name, UnknownFolder unknown) {
  if (name.IsEmpty() || name == HValue(0)) {
    return GetPersonalFixedFolder(FixedFolder::kInbox).GetOID();
  }
  // A number is returned unchecked, even if no such folder exists. ResolvePersonalFolder finds
  // that out when it fetches the folder.
  if (name.GetType() == HValue::kLong) return name.GetDWord();
  for (const auto& [which, names] : kFixedFolders) {
    if (IsSameName(name.View(), names.link)) return GetPersonalFixedFolder(which).GetOID();
  }
  if (unknown == UnknownFolder::kIsError) throw HServerException(kErrorObjectMissing);
  return 0;
}

uint32_t AddPersonalFolder(const HString& name, const HString& memo, uint32_t parent_id) {
  // Checked before anything is made, so a blank name leaves no nameless folder behind.
  RequireNonBlankText(name.View());
  HFolder& parent =
      parent_id != 0 ? GetPersonalFolder(parent_id) : GetPersonalFixedFolder(FixedFolder::kRoot);
  HFolder& folder = NewFolder();
  folder.SetProperty(key::kName, name);
  folder.SetProperty(kMemo, memo);
  folder.SetParent(parent);
  SetPersonalFolderSubscribed(folder, true);
  TouchFolder(folder);
  TouchFolder(parent);
  return folder.GetOID();
}

void ModifyPersonalFolder(uint32_t id, const HString& name, const HString& memo,
                          uint32_t parent_id) {
  HFolder& folder = GetPersonalFolder(id);
  TouchFolder(folder);
  folder.SetProperty(kMemo, memo);
  // A fixed folder takes the memo only; name and parent are ignored without an error.
  if (IsFixedFolder(folder)) return;
  RequireNonBlankText(name.View());  // without a name it would count as fixed from now on
  CheckUtf8Text(name.View());
  folder.SetProperty(key::kName, name);
  // A refused move is not reported: the folder stays where it was, with its new name and memo.
  if (parent_id != 0) SetPersonalFolderParent(folder, parent_id);
}

bool MovePersonalFolder(uint32_t id, uint32_t parent_id) {
  if (id == 0 || IsFixedFolder(GetPersonalFolder(id))) return false;
  // Parent 0 means that the folder stays where it is, and counts as success.
  return parent_id == 0 || SetPersonalFolderParent(GetPersonalFolder(id), parent_id);
}

bool SetPersonalFolderParent(HFolder& folder, uint32_t parent_id) {
  HFolder* old_parent = folder.GetParent();
  // Without a parent it is the root or another folder outside the tree, and cannot be moved.
  if (!old_parent) return false;
  if (old_parent->GetOID() == parent_id) return true;
  HFolder& parent = GetPersonalFolder(parent_id);
  // If folder 8 lies below folder 5, moving 5 under 8 would close a ring and cut both off from the
  // root. The lineage of 8 contains 5, so the move is refused.
  if (IsPersonalFolderInSubtree(parent_id, folder)) return false;
  folder.SetParent(parent);
  TouchFolder(*old_parent);
  TouchFolder(parent);
  return true;
}

bool IsPersonalFolderInSubtree(uint32_t id, HFolder& top) {
  auto* folder = dynamic_cast<HFolder*>(GetPersonalFolderList().GetByOID(id));
  return folder && std::ranges::count(folder->GetLineage(), &top) != 0;
}

bool RemovePersonalFolderObject(uint32_t id) {
  HFolder& folder = GetPersonalFolder(id);
  if (IsFixedFolder(folder) || !folder.GetChildIds().empty()) return false;
  // Find does not create the list, and one element is enough to keep the folder.
  if (HMapWalk(kFolderElements.Find(folder)).Next()) return false;
  if (HFolder* parent = folder.GetParent()) TouchFolder(*parent);
  // Has to come before the removal, because the entry is derived from the folder itself; otherwise
  // its id would stay in the list.
  SetPersonalFolderSubscribed(folder, false);
  return GetPersonalFolderList().RemoveByOID(id);
}

HVector& GetPersonalSubscribeItems() {
  HTarget& cabinet = GetPersonalCabinet();
  // The first use writes the defaults into the list, so that a change to one folder does not lose
  // the others. A list that exists but is empty is not filled again: it means that the user has
  // stopped them all.
  if (!cabinet.GetObject(kSubscriptions)) {
    for (const auto& [which, names] : kFixedFolders) {
      if (names.is_subscribed_at_first)
        AddOnce(GetOrCreateValues(cabinet, kSubscriptions), names.subscription);
    }
  }
  return GetOrCreateValues(cabinet, kSubscriptions);
}

bool IsPersonalFolderSubscribed(uint32_t id) {
  HObject* folder = GetPersonalFolderList().GetByOID(id);
  return folder && IsSubscribed(*folder);
}

void SetPersonalFolderSubscribed(HFolder& folder, bool subscribed, FolderScope scope) {
  const HValue value = GetSubscriptionValue(folder);
  // The trash and the root have no entry, so the call does nothing for them.
  if (value.IsEmpty()) return;
  HVector& subscriptions = GetPersonalSubscribeItems();
  if (!subscribed) {
    subscriptions.Remove(value);
  } else if (!subscriptions.Contains(value)) {
    subscriptions.Add(value);
  }
  // With a wider scope the change passes down to the subfolders, level by level. Fixed folders do
  // not pass it on.
  if (scope == FolderScope::kAlone || IsFixedFolder(folder)) return;
  for (const uint32_t id : folder.GetChildIds()) {
    SetPersonalFolderSubscribed(GetPersonalFolder(id), subscribed, scope);
  }
}

// Replaces the whole list. Fixed names must equal the table's texts exactly, such as "inbox", and
// others are dropped; ids are added as given, without a check for existence or repetition. Two
// empty spans leave the user subscribed to nothing.
void SetPersonalSubscriptions(std::span<const HString> fixed_names, std::span<const uint32_t> ids) {
  HVector& subscriptions = GetPersonalSubscribeItems();
  subscriptions.RemoveAll();
  for (const auto& [which, names] : kFixedFolders) {
    if (names.subscription && std::ranges::count(fixed_names, HString(names.subscription)) != 0) {
      subscriptions.Add(names.subscription);
    }
  }
  for (const uint32_t id : ids) subscriptions.Add(id);
}

int32_t GetFolderUnreadCount(HObject& folder) {
  return std::max(folder.GetProperty(kUnreadCount).GetLong(), 0);
}

void IncrementFolderUnreadCount(HObject& folder) {
  folder.SetProperty(kUnreadCount, GetFolderUnreadCount(folder) + 1);
}

void DecrementFolderUnreadCount(HObject& folder) {
  // Never falls below zero: 3 becomes 2, while 0 or a missing count is raised to 1 first and ends
  // as 0.
  folder.SetProperty(kUnreadCount, std::max(folder.GetProperty(kUnreadCount).GetLong(), 1) - 1);
}

HTarget& GetPersonalSenderEntry(uint32_t user_id) {
  return GetOrCreateEntry(
      GetOrCreateMap(HPersonalLogic::GetPersonalRoot(), "Users", HDWordMap::kClassName), user_id);
}

// Ensures that a message stands in its sender's index once, even if the user has several copies.
// True if it was there already or has been added now, false if the index refuses it.
bool AddToPersonalSenderIndex(HTarget& element) {
  constexpr TimeIndex kBySender{"SentDist", "User"};
  HTarget& sender = GetPersonalSenderEntry(GetId(element, key::kCreatorId));
  const MessageAddress address = MessageAddress::OfCopy(element);
  // An older index knows the messages of the store "Message" by their ids.
  HMap* older = AsMap(sender.GetRelation(key::kSent));
  if (older && !address.IsDistributed() && older->ContainsKey(address.id)) return true;

  HTimeStampMap& index = kBySender.Get(sender);
  const HValue created = element.GetProperty(key::kCreated);
  // Copies of one message share the creation time, so the same key serves to test each of them by
  // its id.
  const auto is_indexed = [&](HTarget* copy) { return index.Contains(created, copy->GetOID()); };
  return std::ranges::any_of(ListCopies(address, created), is_indexed) ||
         index.Add(created, &element);
}

namespace messages {

HObject* FindPersonalCabinet() { return HPersonalLogic::GetPersonalRoot().GetObject(kCabinet); }

HFolder* FindFixedFolder(FixedFolder which) {
  HObject* cabinet = FindPersonalCabinet();
  return cabinet ? dynamic_cast<HFolder*>(FindRelated(cabinet, GetLink(which))) : nullptr;
}

bool IsFolder(HObject* folder, FixedFolder which) {
  // A fixed folder that has not been made yet is null here and equals no folder, so the test is
  // false and creates nothing.
  return folder && folder == FindFixedFolder(which);
}

bool IsFixedFolder(HObject& folder) { return !HasValue(folder, key::kName); }

std::vector<HFolder*> ListSubscribedFolders() {
  std::vector<HFolder*> folders;
  HObject* cabinet = FindPersonalCabinet();
  HListWalk all(cabinet ? AsCollection(cabinet->GetObject(kAllFolders)) : nullptr);
  while (HObject* folder = all.Next()) {
    if (IsSubscribed(*folder)) folders.push_back(&RequireClass<HFolder>(folder));
  }
  return folders;
}

void TouchFolder(HObject& folder) { folder.SetProperty(key::kVersion, GetNow()); }

// Writes the folder's line with those of the folders above it, so that its place can be seen. The
// line counter is shared with the caller: the folder itself is counted in any case, those above
// only while the limit allows. With limit 10 and 8 lines so far, the folder makes 9, its parent
// 10, and the next one up is left out.
HString FormatFolderOptions(HObject& folder, const FolderOptions& options, int32_t& lines) {
  std::vector<HObject*> shown = {&folder};  // from the lowest one upwards
  ++lines;
  auto* in_tree = dynamic_cast<HFolder*>(&folder);
  for (HFolder* above : in_tree ? in_tree->GetLineage() : std::vector<HFolder*>()) {
    if (above == in_tree) continue;
    // The root has no parent and is not shown, so the walk ends there.
    if (lines >= options.limit || !above->GetParent()) break;
    shown.push_back(above);
    ++lines;
  }
  HString text;
  // Taken from the back, the highest folder comes first at level 0. For C in B in A the list holds
  // C, B, A and is written as A, B, C with levels 0, 1, 2.
  for (int32_t level = 0; !shown.empty(); ++level, shown.pop_back()) {
    HObject& next = *shown.back();
    const bool is_selected = &next == &folder && next.GetOID() == options.selected_id;
    text += FormatFolderOption(next, level, is_selected, options.with_marks);
  }
  return text;
}

}  // namespace messages
