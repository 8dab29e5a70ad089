#pragma once

#include <cstdint>
#include <span>

#include "apps/mailer/servers.h"
#include "apps/objects/my_folder.h"

// The folders of the user of this moment. Five are special: they have no name and no parent, and
// are made when they are first needed. His own lie below "Root" or any other folder.
//
// kErrorObjectMissing for an id that is no folder of his.

namespace mail {

inline constexpr char kRoot[] = "Root";
inline constexpr char kInbox[] = "Inbox";
inline constexpr char kSent[] = "Sent";
inline constexpr char kUnsent[] = "Unsent";
inline constexpr char kTrash[] = "Trash";

inline constexpr char kUnreadCount[] = "UnreadCount";

// A way in which a folder lists its elements: the relation, the element's end of it, and the
// element's time that is its key.
struct Listing {
  const char* name;
  const char* peer_name;
  const char* key;
};
inline constexpr Listing kByCreation = {"Elements", "Folder", "CTime"};
inline constexpr Listing kByChange = {"WhatsNew", "WFolder", "MTime"};
inline constexpr Listing kFlagged = {"FlaggedMails", "FFolder", "CTime"};
inline constexpr Listing kByDeletion = {"Deletes", "DFolder", "DTime"};

// Null as long as it has never held anything.
HMyFolderRelation* FindListing(HTarget& folder, const Listing& listing);
// kErrorInternal when the element is refused.
void AddToListing(HTarget& folder, const Listing& listing, HObject& element);

// Null while it has not been needed.
HMyFolder* FindSpecialFolder(const char* name);
bool IsTrash(const HObject& folder);
// "inbox", "sent", "unsent" or "trash"; null for all others.
const char* GetSpecialLabel(const HObject& folder);

// Notes that the folder, its place or its elements have changed.
void Touch(HObject& folder);
// Takes an ordinary folder out of the store.
void RemoveFolder(HMyFolder& folder);

}  // namespace mail

namespace HMailLogic {

HMyFolder& GetSpecialFolder(const char* name);
inline HMyFolder& GetRootFolder() { return GetSpecialFolder(mail::kRoot); }
inline HMyFolder& GetInbox() { return GetSpecialFolder(mail::kInbox); }
inline HMyFolder& GetSent() { return GetSpecialFolder(mail::kSent); }
inline HMyFolder& GetUnsent() { return GetSpecialFolder(mail::kUnsent); }
inline HMyFolder& GetTrash() { return GetSpecialFolder(mail::kTrash); }
HMyFolder& GetFolder(uint32_t id);

// A folder as a request names it: by its id, by the name of a special one, or by nothing for the
// inbox. Any other text is 0 and null, or with kStrict kErrorObjectMissing.
uint32_t ResolveFolderID(const HValue& value, mailer::Strictness strictness);
HMyFolder* ResolveFolder(const HValue& value);

bool IsSpecialFolder(HObject& folder);
// Whether the candidate is the folder itself or lies below it.
bool IsSubFolderOf(uint32_t candidate_id, HMyFolder& folder);

// A name must be text and not blank: kErrorBlankText.
//
// Answers the id of a new folder, which is subscribed. Parent 0 is "Root".
uint32_t CreateFolder(const HString& name, const HString& memo, uint32_t parent_id);
// A special folder only takes the memo. Parent 0 leaves a folder where it is. All three answer
// false, and leave it there too, for a parent that lies within the folder.
bool ModifyFolder(uint32_t id, const HString& name, const HString& memo, uint32_t parent_id);
bool MoveFolder(uint32_t id, uint32_t parent_id);
bool SetFolderParent(HMyFolder& folder, uint32_t parent_id);

// "UnreadCount" never goes below 0.
void IncrementUnread(HObject& folder);
void DecrementUnread(HObject& folder);

}  // namespace HMailLogic
