#include "apps/messages/folders/search.h"

#include <algorithm>

#include "apps/comments/follows.h"
#include "apps/messages/folders/elements.h"
#include "apps/messages/folders/folders.h"
#include "apps/messages/folders/trash.h"
#include "apps/messages/personal/frozen_copies.h"
#include "foundation/page_state.h"
#include "foundation/values/flag.h"
#include "server/absent_stores.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace messages;

namespace {

constexpr char kTextField[] = "DT";

using Texts = std::vector<HString>;

HTarget* FindVisible(HObject& element) {
  return FindVisibleMessage(MessageAddress::OfCopy(element), RequireLoginUserId());
}

Texts GetText(HObject& element) {
  HObject* holder = IsMemoElement(element) ? &element : FindVisible(element);
  return holder ? Texts{::GetText(*holder, key::kData)} : Texts();
}

Texts GetWriter(HObject& element) {
  return {IsMemoElement(element) ? ::GetText(RequireLoginUser(), key::kName)
                                 : ::GetText(element, key::kCreator)};
}

Texts GetReceivers(HObject& element) {
  Texts names;
  HTarget* message = IsMemoElement(element) ? nullptr : FindVisible(element);
  if (!message) return names;
  for (const uint32_t id : ListIds(message->GetObject(key::kReceiverIds))) {
    names.push_back(RecordValue(*message, key::kReceiverNames, id).GetString());
  }
  return names;
}

struct Field {
  Texts (*get)(HObject&);
  // Whether the folder's own copy does not keep it.
  bool is_in_message = false;
};

constexpr Named<Field> kFields[] = {
    {"SB", {[](HObject& element) { return Texts{::GetText(element, key::kSubject)}; }}},
    {kTextField, {GetText, true}},
    {"FR", {GetWriter}},
    {"TO", {GetReceivers, true}},
};

bool IsTextField(const HString& field) { return IsSameName(field.View(), kTextField); }

}  // namespace

HValue HMyFolderHit::GetProperty(const char* name) {
  if (!name || !IsSameName(name, key::kElementType)) return HValue();
  if (parent_.Get()) return "Follow";
  if (!element_.Get()) throw HServerException(kErrorBlankText);
  return element_.Get()->GetProperty(name);
}

HObject* HMyFolderHit::GetObject(const char* name) {
  static constexpr Named<HObjectPointer HMyFolderHit::*> kParts[] = {
      {"HitElement", &HMyFolderHit::element_},
      {"HitParent", &HMyFolderHit::parent_},
      {"HitFollow", &HMyFolderHit::follow_},
  };
  const auto* part = FindNamed(kParts, name);
  return part ? (this->**part).Get() : nullptr;
}

HMyFolderSearchCollection& GetPersonalFolderSearch() {
  return GetPageState<HMyFolderSearchCollection>();
}

HView HMyFolderSearchCollection::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this)) : HView();
}

HValue HMyFolderSearchCollection::GetProperty(const char* name) {
  using Self = HMyFolderSearchCollection;
  static constexpr Named<int32_t (*)(const Self&)> kResults[] = {
      {"IsPartial", [](const Self& s) { return int32_t{s.is_partial_}; }},
      {"Size", [](const Self& s) { return static_cast<int32_t>(s.hits_.size()); }},
      {"Head", [](const Self& s) { return s.head_position_; }},
      {"HFID", [](const Self& s) { return s.head_folder_; }},
      {"Prev", [](const Self& s) { return s.cutter_.GetPrevious().value_or(Place()).position; }},
      {"PFID", [](const Self& s) { return s.cutter_.GetPrevious().value_or(Place()).folder; }},
      {"Rest", [](const Self& s) { return s.has_rest_ ? s.examined_before_ + s.examined_ : 0; }},
      {"Next", [](const Self& s) { return s.cutter_.GetNext().value_or(Place()).position; }},
      {"NFID", [](const Self& s) { return s.cutter_.GetNext().value_or(Place()).folder; }},
  };
  if (const auto* result = FindNamed(kResults, name)) {
    Run();
    return (*result)(*this);
  }
  return TrueOrEmpty(name && IsSameName(name, "ElementMode") && as_one_list_);
}

void HMyFolderSearchCollection::SetProperty(const char* name, const HValue& value) {
  using Self = HMyFolderSearchCollection;
  static constexpr Named<bool Self::*> kSwitches[] = {
      {"MS", &Self::in_messages_},
      {"MM", &Self::in_memos_},
      {"Unread", &Self::unread_only_},
      {"SubFolder", &Self::with_subfolders_},
      {"ElementMode", &Self::as_one_list_},
      {"WN", &Self::by_change_},
      {"Reverse", &Self::oldest_first_},
      {"IFLW", &Self::follows_are_hits_},
      {"NoContents", &Self::without_contents_},
      {"NoFollow", &Self::without_follows_},
  };
  static constexpr Named<int32_t Self::*> kPaging[] = {
      {"Rows", &Self::rows_},
      {"SearchNum", &Self::most_examined_},
      {"From", &Self::examined_before_},
      {"HFID", &Self::head_folder_},
      {"Head", &Self::head_position_},
  };
  if (const auto* flag = FindNamed(kSwitches, name)) {
    this->** flag = value.GetLong() != 0;
  } else if (const auto* number = FindNamed(kPaging, name)) {
    this->** number = value.GetLong();
    RemoveAll();
  } else if (name && IsSameName(name, "FID")) {
    folder_id_ = value.GetLong();
  } else if (name && IsSameName(name, "SearchText")) {
    SetSearchText(value.GetString());
    ParseSearchText();
  }
}

HObject* HMyFolderSearchCollection::GetObject(const char* name) {
  return name && IsSameName(name, "SearchItems") ? &items_ : nullptr;
}

bool HMyFolderSearchCollection::Add(HObject*) { throw HServerException(kErrorInternal); }

void HMyFolderSearchCollection::RemoveAll() {
  has_run_ = has_reached_head_folder_ = is_partial_ = has_rest_ = false;
  passed_over_ = examined_ = 0;
  hits_.clear();
  cutter_ = PageCutter<Place>(0);
}

HIterator* HMyFolderSearchCollection::GetIterator() {
  Run();
  next_hit_ = 0;
  return this;
}

HObject* HMyFolderSearchCollection::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  return &hits_[next_hit_++];
}

void HMyFolderSearchCollection::Run() {
  if (has_run_ || text_.IsEmpty() || items_.HasNone()) return;
  has_run_ = true;
  cutter_ = PageCutter<Place>(rows_ > 0 ? static_cast<size_t>(rows_) : PageCutter<Place>::kAll);
  if (as_one_list_) return SearchList(FindPersonalFolderElements(), 0);
  if (folder_id_ != 0) return SearchFolder(&GetPersonalFolder(static_cast<uint32_t>(folder_id_)));
  for (const FixedFolder which : {FixedFolder::kInbox, FixedFolder::kSent, FixedFolder::kUnsent}) {
    SearchFolder(FindFixedFolder(which));
  }
  if (HFolder* root = FindFixedFolder(FixedFolder::kRoot)) {
    for (const uint32_t id : root->GetChildIds()) SearchFolder(&GetPersonalFolder(id));
  }
  SearchFolder(FindFixedFolder(FixedFolder::kTrash));
}

void HMyFolderSearchCollection::SearchFolder(HFolder* folder) {
  const bool is_trash = IsFolder(folder, FixedFolder::kTrash);
  if (!folder || IsOver() || (is_trash && !IsPersonalTrashUsed())) return;
  const TimeIndex& list = is_trash ? kTrashed : by_change_ ? kFolderNews : kFolderElements;
  SearchList(list.Find(*folder), static_cast<int32_t>(folder->GetOID()));
  if (folder_id_ != 0 && !with_subfolders_) return;
  for (const uint32_t id : folder->GetChildIds()) SearchFolder(&GetPersonalFolder(id));
}

void HMyFolderSearchCollection::SearchList(HTimeStampMap* list, int32_t folder_id) {
  if (as_one_list_ || head_folder_ <= 0 || head_folder_ == folder_id) {
    has_reached_head_folder_ = true;
  }
  Place place{folder_id, 0};
  HMapWalk walk(list, GetOrder());
  passed_over_ += walk.PassOver(examined_before_ - passed_over_);
  for (HObject* element; !IsOver() && (element = walk.Next());) {
    has_rest_ = most_examined_ > 0 && examined_ >= most_examined_;
    if (has_rest_) return;
    ++examined_;
    if (!SearchElement(*element, place)) Unload(element);
  }
  // With no match from the head on, the page begins with the next folder.
  if (has_reached_head_folder_ && hits_.empty() && head_position_ > 0) head_position_ = 0;
}

void HMyFolderSearchCollection::ReadMessage(const std::function<void()>& read) {
  if (is_message_away_) return;
  is_message_away_ = !ReadIfThere("messages that are searched", read);
  is_partial_ |= is_message_away_;
}

bool HMyFolderSearchCollection::SearchElement(HObject& element, Place& place) {
  is_message_away_ = false;
  const bool takes_part = TakesPart(element);
  bool has_matched = takes_part && Match(&element);
  if (has_matched) Note(place, &element, nullptr, nullptr);
  if (follows_are_hits_) ++place.position;
  const bool with_follows = takes_part && !without_follows_ && IsMessageElement(element) &&
                            std::ranges::any_of(items_.names, IsTextField);
  if (with_follows && (follows_are_hits_ || !has_matched)) {
    ReadMessage([&] {
      has_matched |= SearchFollows(element, place);
      if (!has_matched) Unload(FindMessageFor(MessageAddress::OfCopy(element)));
    });
  }
  if (!follows_are_hits_) ++place.position;
  return has_matched;
}

bool HMyFolderSearchCollection::SearchFollows(HObject& element, Place& place) {
  HTarget* message = FindMessageFor(MessageAddress::OfCopy(element));
  HTarget* visible = FindVisible(element);
  if (!visible) return false;
  const uint32_t last_id = visible == message ? UINT32_MAX : GetId(*visible, key::kLastFollowId);
  bool has_matched = false;
  HMapWalk follows(FindMessageFollows(*message), GetOrder());
  for (HObject* follow; !cutter_.IsDone() && (follow = follows.Next());) {
    if (follow->GetOID() > last_id) continue;
    const bool matches = MatchFollowData(*follow);
    if (follows_are_hits_) {
      if (matches) Note(place, follow, &element, nullptr);
      ++place.position;
    } else if (matches) {
      Note(place, &element, nullptr, follow);
      return true;
    }
    has_matched |= matches;
  }
  return has_matched;
}

bool HMyFolderSearchCollection::TakesPart(HObject& element) const {
  if (IsMemoElement(element)) return in_memos_ && !unread_only_;
  return in_messages_ && (unread_only_ ? IsUnreadMessage(element) : IsMessageElement(element));
}

bool HMyFolderSearchCollection::MatchProperty(HObject* object, const HString& field,
                                              const HString& word) {
  if (!is_in_follows_) return MatchElementField(*object, field, word);
  return IsTextField(field) && HSearch::MatchProperty(object, key::kData, word);
}

bool HMyFolderSearchCollection::MatchElementField(HObject& element, const HString& field,
                                                  const HString& word) {
  const Field* known = FindNamed(kFields, field.View());
  if (!known || (without_contents_ && IsTextField(field))) return false;
  Texts texts;
  const auto read = [&] { texts = known->get(element); };
  known->is_in_message ? ReadMessage(read) : read();
  return std::ranges::any_of(texts,
                             [&word](const HString& text) { return text.FindNoCase(word) >= 0; });
}

bool HMyFolderSearchCollection::MatchFollowData(HObject& follow) {
  is_in_follows_ = true;
  const bool matches = Match(&follow);
  is_in_follows_ = false;
  return matches;
}

void HMyFolderSearchCollection::Note(const Place& place, HObject* element, HObject* parent,
                                     HObject* follow) {
  const bool seeks_head = rows_ > 0 && head_position_ >= 0 && hits_.empty();
  if (seeks_head && (!has_reached_head_folder_ || place.position < head_position_)) {
    cutter_.Pass(place);
  } else if (cutter_.Take(place)) {
    hits_.emplace_back(element, parent, follow);
  }
}
