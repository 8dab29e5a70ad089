#include "apps/mail/mailbox/search.h"

#include "apps/mail/errors.h"
#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mail/mailbox/size_index.h"
#include "apps/mail/mailbox/trash.h"
#include "apps/mail/mime/received_mail.h"
#include "foundation/error_codes.h"
#include "foundation/values/flag.h"
#include "objectdb/trees/map_walk.h"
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

HValue HMailHit::GetProperty(const char* name) {
  if (!name || !IsSameName(name, kElementType)) return HValue();
  if (!element_.Get()) throw HServerException(kErrorBlankText);
  return element_.Get()->GetProperty(kElementType);
}

HObject* HMailHit::GetObject(const char* name) {
  return name && IsSameName(name, "HitElement") ? element_.Get() : nullptr;
}

HView HMailSearchCollection::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this)) : HView();
}

HValue HMailSearchCollection::GetProperty(const char* name) {
  using Self = HMailSearchCollection;
  static constexpr Named<int32_t (*)(const Self&)> kResults[] = {
      {"Size", [](const Self& self) { return static_cast<int32_t>(self.hits_.size()); }},
      {"Head", [](const Self& self) { return self.head_; }},
      {"HFID", [](const Self& self) { return self.head_folder_; }},
      {"Prev",
       [](const Self& self) { return self.cutter_.GetPrevious().value_or(Place()).number; }},
      {"PFID",
       [](const Self& self) { return self.cutter_.GetPrevious().value_or(Place()).folder; }},
      {"Rest",
       [](const Self& self) {
         return self.has_rest_ ? self.examined_before_ + self.examined_ : 0;
       }},
      {"Next", [](const Self& self) { return self.cutter_.GetNext().value_or(Place()).number; }},
      {"NFID", [](const Self& self) { return self.cutter_.GetNext().value_or(Place()).folder; }},
  };
  if (const auto* result = FindNamed(kResults, name)) {
    Search();
    return (*result)(*this);
  }
  return TrueOrEmpty(name && IsSameName(name, "ElementMode") && element_mode_);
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
      {"Reverse", &Self::reverse_},
  };
  static constexpr Named<int32_t Self::*> kPaging[] = {
      {"Rows", &Self::rows_},
      {"SearchNum", &Self::most_examined_},
      {"From", &Self::examined_before_},
      {"Head", &Self::head_},
      {"HFID", &Self::head_folder_},
  };
  if (!name) return;
  if (const auto* condition = FindNamed(kConditions, name)) {
    this->** condition = value.GetLong();
  } else if (const auto* paging = FindNamed(kPaging, name)) {
    this->** paging = value.GetLong();
    RemoveAll();
  } else if (IsSameName(name, "Sort")) {
    sort_ = value.GetString();
  } else if (IsSameName(name, "SearchText")) {
    text_ = value.GetString();
    ParseSearchText();
  }
}

HObject* HMailSearchCollection::GetObject(const char* name) {
  return name && IsSameName(name, "SearchItems") ? &items_ : nullptr;
}

bool HMailSearchCollection::Add(HObject*) { throw HServerException(kErrorInternal); }

void HMailSearchCollection::RemoveAll() {
  hits_.clear();
  passed_over_ = examined_ = 0;
  has_searched_ = has_rest_ = false;
}

HIterator* HMailSearchCollection::GetIterator() {
  Search();
  next_hit_ = 0;
  return this;
}

HObject* HMailSearchCollection::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  return &hits_[next_hit_++];
}

void HMailSearchCollection::Search() {
  if (has_searched_ || text_.IsEmpty() || items_.names.empty()) return;
  has_searched_ = true;
  cutter_ = PageCutter<Place>(rows_ > 0 ? static_cast<size_t>(rows_) : PageCutter<Place>::kAll);
  old_account_id_ = RequireLoginUser().GetProperty(kOldAccountId).GetLong();
  seeks_head_ = rows_ > 0 && head_ != -1;
  in_head_folder_ = element_mode_ || head_folder_ < 1;
  if (element_mode_) {
    FillPage(FindElements(), 0);
    return;
  }
  for (HMyFolder* folder : ListFolders()) {
    if (!FillPage(ChooseRelation(*folder), static_cast<int32_t>(folder->GetOID()))) return;
  }
}

std::vector<HMyFolder*> HMailSearchCollection::ListFolders() const {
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

bool HMailSearchCollection::FillPage(HObject* map, int32_t folder_id) {
  if (folder_id == head_folder_) in_head_folder_ = true;
  const HWalkOrder order = reverse_ ? HWalkOrder::kOldestFirst : HWalkOrder::kNewestFirst;
  auto* by_size = dynamic_cast<HMailDWordRelation*>(map);
  const bool goes_on =
      by_size
          ? Examine(HMapWalk<HDWordItem>(by_size, order), folder_id)
          : Examine(HMapWalk<HTimeStampItem>(dynamic_cast<HTimeStampMap*>(map), order), folder_id);
  // A head that is no longer there gives way to the next match.
  if (seeks_head_ && in_head_folder_) head_ = 0;
  return goes_on;
}

template <class Walk>
bool HMailSearchCollection::Examine(Walk walk, int32_t folder_id) {
  passed_over_ += walk.PassOver(examined_before_ - passed_over_);
  for (int32_t number = 0; HObject* element = walk.Next(); ++number) {
    has_rest_ = most_examined_ > 0 && examined_ >= most_examined_;
    if (has_rest_) return false;
    ++examined_;
    if (IsCandidate(*element) && Match(element) && !TakeMatch(*element, {number, folder_id})) {
      return false;
    }
    if (element->GetRefCount() == 0) AsPersist(element)->Unload();
  }
  return true;
}

bool HMailSearchCollection::TakeMatch(HObject& element, Place place) {
  if (seeks_head_ && (!in_head_folder_ || place.number < head_)) {
    cutter_.Pass(place);
    return true;
  }
  seeks_head_ = false;
  if (cutter_.Take(place)) hits_.emplace_back(&element);
  return !cutter_.IsDone();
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
  return (received ? received->PeekText() : GetText(element, *key)).FindNoCase(word) >= 0;
}
