#include "apps/mail/mailbox/search.h"

#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mail/mailbox/size_index.h"
#include "apps/mail/mailbox/trash.h"
#include "apps/mail/mime/received_mail.h"
#include "foundation/values/flag.h"
#include "system/login_user.h"

using namespace mail;

namespace {

constexpr Named<const char*> kSearchedFields[] = {
    {"SB", kSubject}, {"DT", kData}, {"FR", kFrom}, {"TO", kTo}, {"CC", kCc}, {"BCC", kBcc},
};

void AppendTree(std::vector<HMyFolder*>& folders, HMyFolder& folder);

void AppendSubfolders(std::vector<HMyFolder*>& folders, HMyFolder& folder) {
  for (const uint32_t id : folder.GetChildIds()) AppendTree(folders, HMailLogic::GetFolder(id));
}

void AppendTree(std::vector<HMyFolder*>& folders, HMyFolder& folder) {
  folders.push_back(&folder);
  AppendSubfolders(folders, folder);
}

}  // namespace

HValue HMailSearchCollection::GetProperty(const char* name) {
  if (name && IsSameName(name, "ElementMode")) return TrueOrEmpty(element_mode_);
  return HFolderSearch::GetProperty(name);
}

void HMailSearchCollection::SetProperty(const char* name, const HValue& value) {
  using Self = HMailSearchCollection;
  static constexpr Named<int32_t Self::*> kConditions[] = {
      {"FID", &Self::folder_id_},
      {"SubFolder", &Self::with_subfolders_},
      {"ElementMode", &Self::element_mode_},
      {"Flagged", &Self::only_flagged_},
      {"Unread", &Self::only_unread_},
      {"MA", &Self::may_match_},
      {kAccountId, &Self::account_id_},
      {"NoContents", &Self::no_contents_},
  };
  if (const auto* condition = FindNamed(kConditions, name)) {
    this->** condition = value.GetLong();
  } else if (name && IsSameName(name, "Sort")) {
    sort_ = value.GetString();
  } else {
    HFolderSearch::SetProperty(name, value);
  }
}

std::vector<HFolderSearch::Folder> HMailSearchCollection::ListFolders() {
  old_account_id_ = RequireLoginUser().GetProperty(kOldAccountId).GetLong();
  if (element_mode_) return {{0, FindElements()}};
  std::vector<Folder> folders;
  for (HMyFolder* folder : ChooseFolders()) {
    folders.push_back({folder->GetOID(), ChooseRelation(*folder)});
  }
  return folders;
}

std::vector<HMyFolder*> HMailSearchCollection::ChooseFolders() const {
  std::vector<HMyFolder*> folders;
  if (folder_id_ != 0) {
    HMyFolder& folder = HMailLogic::GetFolder(folder_id_);
    if (!IsTrash(folder) || HMailLogic::CanUseTrash()) folders.push_back(&folder);
    if (with_subfolders_) AppendSubfolders(folders, folder);
    return folders;
  }
  for (const char* name : {kInbox, kSent, kUnsent}) {
    if (HMyFolder* folder = FindSpecialFolder(name)) AppendTree(folders, *folder);
  }
  if (HMyFolder* root = FindSpecialFolder(kRoot)) AppendSubfolders(folders, *root);
  HMyFolder* trash = FindSpecialFolder(kTrash);
  if (trash && HMailLogic::CanUseTrash()) folders.push_back(trash);
  return folders;
}

HObject* HMailSearchCollection::ChooseRelation(HMyFolder& folder) const {
  if (only_flagged_) return FindListing(folder, kFlagged);
  if (IsSameName(sort_, "Size")) return &HMailLogic::GetSizeIndex(folder);
  if (folder_id_ != 0 && IsTrash(folder)) return FindListing(folder, kByDeletion);
  return FindListing(folder, IsSameName(sort_, "Modify") ? kByChange : kByCreation);
}

std::vector<HFolderSearch::Hit> HMailSearchCollection::FindHits(HObject& element) {
  if (!IsCandidate(element) || !Match(&element)) return {};
  return {{.element = &element}};
}

bool HMailSearchCollection::IsCandidate(HObject& element) const {
  if (!may_match_ || !GetCounterOf(element)) return false;
  if (only_unread_ && !HMailLogic::IsUnreadMail(element)) return false;
  const int32_t account_id = element.GetProperty(kAccountId).GetLong();
  return account_id_ == 0 || account_id_ == (account_id ? account_id : old_account_id_);
}

bool HMailSearchCollection::MatchField(HObject& element, const HString& code,
                                       const HString& word) const {
  const auto* key = FindNamed(kSearchedFields, code);
  const bool is_text = key && IsSameName(*key, kData);
  if (!key || (is_text && no_contents_)) return false;
  // A mail that stored its text now would stay in memory until the request ends.
  auto* received = is_text ? dynamic_cast<HMail*>(&element) : nullptr;
  return HasWord(received ? received->PeekText() : GetText(element, *key), word);
}
