#include "apps/mail/mailbox/folders.h"

#include <algorithm>

#include "apps/mail/layout.h"
#include "apps/mail/mailbox/subscriptions.h"
#include "apps/notify/stamps.h"
#include "foundation/error_codes.h"
#include "server/input.h"
#include "server/stored.h"

using namespace mail;

namespace {

constexpr char kMemo[] = "Memo";
constexpr Named<const char*> kSpecialLabels[] = {
    {kInbox, "inbox"}, {kSent, "sent"}, {kUnsent, "unsent"}, {kTrash, "trash"}, {kRoot, nullptr}};

HCollection& GetFolders() { return GetOrCreateList(HMailLogic::GetPersonalMail(), "Folders"); }

HMyFolder& AddFolder() {
  HMyFolder* folder = HMailLogic::GetPersonalMail().GetDatabase()->NewObject<HMyFolder>();
  if (!GetFolders().Add(folder)) throw HServerException(kErrorCannotMakeObject);
  return *folder;
}

// A folder without a name would pass for a special one.
void SetName(HMyFolder& folder, const HString& name) {
  CheckUtf8Text(name);
  RequireNonBlankText(name);
  folder.SetPropertyString(HFolder::kName, name);
}

}  // namespace

HMyFolderRelation* mail::FindListing(HTarget& folder, const Listing& listing) {
  return dynamic_cast<HMyFolderRelation*>(folder.GetRelation(listing.name));
}

void mail::AddToListing(HTarget& folder, const Listing& listing, HObject& element) {
  HMap* map = AsMap(GetOrCreateRelation(&folder, listing.name, kKeyed, listing.peer_name,
                                        HMyFolderRelation::kClassName));
  HValue key = element.GetProperty(listing.key);
  if (key.IsEmpty()) key = element.GetProperty(kCTime);
  if (!map || !map->Add(key, &element)) throw HServerException(kErrorInternal);
}

HMyFolder* mail::FindSpecialFolder(const char* name) {
  return dynamic_cast<HMyFolder*>(HMailLogic::GetPersonalMail().GetRelation(name));
}

bool mail::IsTrash(const HObject& folder) { return &folder == FindSpecialFolder(kTrash); }

const char* mail::GetSpecialLabel(const HObject& folder) {
  for (const auto& [name, label] : kSpecialLabels) {
    if (&folder == FindSpecialFolder(name.data())) return label;
  }
  return nullptr;
}

void mail::Touch(HObject& folder) { folder.SetProperty("Version", notify::GetNow()); }

void mail::RemoveFolder(HMyFolder& folder) {
  if (HFolder* parent = folder.GetParent()) Touch(*parent);
  HMailLogic::SetSubscribed(folder, false);
  GetFolders().Remove(&folder);
}

namespace HMailLogic {

HMyFolder& GetSpecialFolder(const char* name) {
  if (HMyFolder* folder = FindSpecialFolder(name)) return *folder;
  HMyFolder& folder = AddFolder();
  if (!GetPersonalMail().CreateRelation(name, &folder, "MailTop", kOneToOne)) {
    throw HServerException(kErrorCannotMakeObject);
  }
  return folder;
}

HMyFolder& GetFolder(uint32_t id) {
  auto* folder = dynamic_cast<HMyFolder*>(GetFolders().GetByOID(id));
  if (!folder) throw HServerException(kErrorObjectMissing);
  return *folder;
}

uint32_t ResolveFolderID(const HValue& value, mailer::Strictness strictness) {
  if (value.GetType() == HValue::kLong && value.GetDWord() != 0) return value.GetDWord();
  if (value.IsEmpty() || value.GetType() == HValue::kLong) return GetInbox().GetOID();
  for (const auto& special : kSpecialLabels) {
    if (IsSameName(special.name, value.View()))
      return GetSpecialFolder(special.name.data()).GetOID();
  }
  if (strictness == mailer::Strictness::kStrict) throw HServerException(kErrorObjectMissing);
  return 0;
}

HMyFolder* ResolveFolder(const HValue& value) {
  const uint32_t id = ResolveFolderID(value, mailer::Strictness::kLenient);
  return id ? &GetFolder(id) : nullptr;
}

bool IsSpecialFolder(HObject& folder) { return !HasValue(folder, HFolder::kName); }

bool IsSubFolderOf(uint32_t candidate_id, HMyFolder& folder) {
  auto* candidate = dynamic_cast<HMyFolder*>(GetFolders().GetByOID(candidate_id));
  return candidate && std::ranges::count(candidate->GetLineage(), &folder) > 0;
}

uint32_t CreateFolder(const HString& name, const HString& memo, uint32_t parent_id) {
  HMyFolder& root = GetRootFolder();
  HMyFolder& parent = parent_id ? GetFolder(parent_id) : root;
  HMyFolder& folder = AddFolder();
  SetName(folder, name);
  folder.SetProperty(kMemo, memo);
  folder.SetParent(parent);
  SetSubscribed(folder, true);
  Touch(folder);
  Touch(parent);
  return folder.GetOID();
}

bool ModifyFolder(uint32_t id, const HString& name, const HString& memo, uint32_t parent_id) {
  HMyFolder& folder = GetFolder(id);
  Touch(folder);
  folder.SetProperty(kMemo, memo);
  if (IsSpecialFolder(folder)) return true;
  SetName(folder, name);
  return SetFolderParent(folder, parent_id);
}

bool MoveFolder(uint32_t id, uint32_t parent_id) {
  HMyFolder& folder = GetFolder(id);
  return !IsSpecialFolder(folder) && SetFolderParent(folder, parent_id);
}

bool SetFolderParent(HMyFolder& folder, uint32_t parent_id) {
  if (parent_id == 0) return true;
  HFolder* old_parent = folder.GetParent();
  if (!old_parent || IsSubFolderOf(parent_id, folder)) return false;
  if (old_parent->GetOID() == parent_id) return true;
  HMyFolder& parent = GetFolder(parent_id);
  folder.SetParent(parent);
  Touch(*old_parent);
  Touch(parent);
  return true;
}

void IncrementUnread(HObject& folder) {
  folder.SetPropertyLong(kUnreadCount, std::max(folder.GetProperty(kUnreadCount).GetLong(), 0) + 1);
}

void DecrementUnread(HObject& folder) {
  folder.SetPropertyLong(kUnreadCount, std::max(folder.GetProperty(kUnreadCount).GetLong(), 1) - 1);
}

}  // namespace HMailLogic
