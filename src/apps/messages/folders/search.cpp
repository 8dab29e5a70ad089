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

HMyFolderSearchCollection& GetPersonalFolderSearch() {
  return GetPageState<HMyFolderSearchCollection>();
}

HValue HMyFolderSearchCollection::GetProperty(const char* name) {
  if (name && IsSameName(name, "ElementMode")) return TrueOrEmpty(as_one_list_);
  if (!name || !IsSameName(name, "IsPartial")) return HFolderSearch::GetProperty(name);
  Run();
  return int32_t{is_partial_};
}

void HMyFolderSearchCollection::SetProperty(const char* name, const HValue& value) {
  using Self = HMyFolderSearchCollection;
  static constexpr Named<bool Self::*> kSwitches[] = {
      {"MS", &Self::in_messages_},           {"MM", &Self::in_memos_},
      {"Unread", &Self::unread_only_},       {"SubFolder", &Self::with_subfolders_},
      {"ElementMode", &Self::as_one_list_},  {"WN", &Self::by_change_},
      {"IFLW", &Self::follows_are_hits_},    {"NoContents", &Self::without_contents_},
      {"NoFollow", &Self::without_follows_},
  };
  if (const auto* flag = FindNamed(kSwitches, name)) {
    this->** flag = value.GetLong() != 0;
  } else if (name && IsSameName(name, "FID")) {
    folder_id_ = value.GetLong();
  } else {
    HFolderSearch::SetProperty(name, value);
  }
}

std::vector<HFolderSearch::Folder> HMyFolderSearchCollection::ListFolders() {
  is_partial_ = false;
  if (as_one_list_) return {{0, FindPersonalFolderElements()}};
  std::vector<Folder> folders;
  if (folder_id_ != 0) {
    AddFolder(folders, &GetPersonalFolder(static_cast<uint32_t>(folder_id_)));
    return folders;
  }
  for (const FixedFolder which : {FixedFolder::kInbox, FixedFolder::kSent, FixedFolder::kUnsent}) {
    AddFolder(folders, FindFixedFolder(which));
  }
  if (HFolder* root = FindFixedFolder(FixedFolder::kRoot)) {
    for (const uint32_t id : root->GetChildIds()) AddFolder(folders, &GetPersonalFolder(id));
  }
  AddFolder(folders, FindFixedFolder(FixedFolder::kTrash));
  return folders;
}

void HMyFolderSearchCollection::AddFolder(std::vector<Folder>& folders, HFolder* folder) const {
  const bool is_trash = IsFolder(folder, FixedFolder::kTrash);
  if (!folder || (is_trash && !IsPersonalTrashUsed())) return;
  const TimeIndex& list = is_trash ? kTrashed : by_change_ ? kFolderNews : kFolderElements;
  folders.push_back({folder->GetOID(), list.Find(*folder)});
  if (folder_id_ != 0 && !with_subfolders_) return;
  for (const uint32_t id : folder->GetChildIds()) AddFolder(folders, &GetPersonalFolder(id));
}

void HMyFolderSearchCollection::ReadMessage(const std::function<void()>& read) {
  if (is_message_away_) return;
  is_message_away_ = !ReadIfThere("messages that are searched", read);
  is_partial_ |= is_message_away_;
}

std::vector<HFolderSearch::Hit> HMyFolderSearchCollection::FindHits(HObject& element) {
  is_message_away_ = false;
  if (!TakesPart(element)) return {};
  std::vector<Hit> hits;
  if (Match(&element)) hits.push_back({.element = &element});
  const bool with_follows = !without_follows_ && IsMessageElement(element) &&
                            std::ranges::any_of(items_.names, IsTextField);
  if (with_follows && (follows_are_hits_ || hits.empty())) {
    ReadMessage([&] {
      const std::vector<Hit> follows = FindFollows(element);
      hits.insert(hits.end(), follows.begin(), follows.end());
      if (hits.empty()) Unload(FindMessageFor(MessageAddress::OfCopy(element)));
    });
  }
  return hits;
}

std::vector<HFolderSearch::Hit> HMyFolderSearchCollection::FindFollows(HObject& element) {
  std::vector<Hit> hits;
  HTarget* message = FindMessageFor(MessageAddress::OfCopy(element));
  HTarget* visible = FindVisible(element);
  if (!visible) return hits;
  const uint32_t last_id = visible == message ? UINT32_MAX : GetId(*visible, key::kLastFollowId);
  HMapWalk follows(FindMessageFollows(*message),
                   IsOldestFirst() ? HWalkOrder::kOldestFirst : HWalkOrder::kNewestFirst);
  while (HObject* follow = follows.Next()) {
    if (follow->GetOID() > last_id || !MatchFollowData(*follow)) continue;
    if (!follows_are_hits_) return {{.element = &element, .follow = follow}};
    hits.push_back({.part = follow->GetOID(), .element = follow, .parent = &element});
  }
  return hits;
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
  return std::ranges::any_of(texts, [&](const HString& text) { return HasWord(text, word); });
}

bool HMyFolderSearchCollection::MatchFollowData(HObject& follow) {
  is_in_follows_ = true;
  const bool matches = Match(&follow);
  is_in_follows_ = false;
  return matches;
}
