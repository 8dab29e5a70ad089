#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "apps/messages/message_form.h"
#include "apps/objects/folder.h"

class HContainerList;

// The login user's own folders, below "Cabinet" of his personal store. Five are fixed: they have no
// name and no parent, and are made at their first use. His others form a tree below "Root".
//
//   Folders               every folder; "Inbox", "Sent", "Unsent", "Trash", "Root" link to theirs
//   Subscribe             the folders whose news he wants: "inbox", "sent", "unsent" and ids
//   Elements              every element, by "CTime" (elements.h)
//   UnconfirmedMessages   the copies that he has still to confirm (element_flags.h)
//   Filters, Memos        see filters.h and memos.h
//
// A folder tells its "Memo", its "UnreadCount" and, as "Version", when it last changed. An id that
// is no folder's is kErrorObjectMissing.

enum class FixedFolder { kInbox, kSent, kUnsent, kTrash, kRoot, kEnd };

HTarget& GetPersonalCabinet();
HContainerList& GetPersonalFolderList();
HFolder& GetPersonalFolder(uint32_t id);
HFolder& GetPersonalFixedFolder(FixedFolder which);

// A folder as pages name it: by its id, by a fixed folder's name in any case, or by nothing for the
// Inbox. Any other text is null and 0, or where it must be known, kErrorObjectMissing.
HFolder* ResolvePersonalFolder(const HValue& name);
enum class UnknownFolder { kIsZero, kIsError };
uint32_t ResolvePersonalFolderId(const HValue& name, UnknownFolder unknown);

// Parent 0 is the root. The new folder is subscribed. kErrorBlankText for a blank name.
uint32_t AddPersonalFolder(const HString& name, const HString& memo, uint32_t parent_id);
// A fixed folder only takes the memo. With parent 0, or one that is refused, it stays where it is.
void ModifyPersonalFolder(uint32_t id, const HString& name, const HString& memo,
                          uint32_t parent_id);
// False for a fixed folder, and for a parent in the folder's own subtree. Parent 0 leaves it.
bool MovePersonalFolder(uint32_t id, uint32_t parent_id);
bool SetPersonalFolderParent(HFolder& folder, uint32_t parent_id);
bool IsPersonalFolderInSubtree(uint32_t id, HFolder& top);
// False for a fixed folder, and for one that still has folders or elements.
bool RemovePersonalFolderObject(uint32_t id);

// A new user subscribes to "inbox" and "sent". Nobody does to the trash and the root.
HVector& GetPersonalSubscribeItems();
bool IsPersonalFolderSubscribed(uint32_t id);
enum class FolderScope { kAlone, kWithSubfolders };
void SetPersonalFolderSubscribed(HFolder& folder, bool subscribed,
                                 FolderScope scope = FolderScope::kAlone);
void SetPersonalSubscriptions(std::span<const HString> fixed_names, std::span<const uint32_t> ids);

// The count never falls below 0.
int32_t GetFolderUnreadCount(HObject& folder);
void IncrementFolderUnreadCount(HObject& folder);
void DecrementFolderUnreadCount(HObject& folder);

// His copies by their sender: "SentDist" of the sender's entry in "Users" of the personal store has
// one for each message, by "CTime". False when it refuses the element.
HTarget& GetPersonalSenderEntry(uint32_t user_id);
bool AddToPersonalSenderIndex(HTarget& element);

namespace messages {

// These make nothing.
HObject* FindPersonalCabinet();
HFolder* FindFixedFolder(FixedFolder which);
bool IsFolder(HObject* folder, FixedFolder which);
bool IsFixedFolder(HObject& folder);
std::vector<HFolder*> ListSubscribedFolders();

// Notes that the folder has changed.
void TouchFolder(HObject& folder);

// A line of a choice of folders: the name, a mark for a subscribed one, and what is unread.
struct FolderOptions {
  uint32_t selected_id = 0;
  bool with_marks = false;
  // The most lines, counted from the folder upwards.
  int32_t limit = INT32_MAX;
};
// The options for a folder and those above it, without the root: the highest first, each further
// one indented. `lines` grows by their number.
HString FormatFolderOptions(HObject& folder, const FolderOptions& options, int32_t& lines);

}  // namespace messages
