/*
 * Searches the ordered maps of several folders as if they were one list and cuts a page of hits
 * out of it. Reading a result or asking for the iterator calls Run, which puts a Walk at the head
 * and lets FillPage collect the hits and the start of the next page or of the rest. Then it goes
 * back from the head to find the page before. The derived class supplies the folders and the hits
 * of an element, and places written as text let another search begin where this one ended.
 */
#include "apps/objects/folder_search.h"

#include <algorithm>
#include <charconv>
#include <memory>
#include <ranges>

#include "foundation/error_codes.h"
#include "foundation/text/scanning.h"
#include "objectdb/search/page_cutter.h"
#include "objectdb/trees/number_maps.h"
#include "objectdb/trees/time_maps.h"

namespace {

constexpr char kElementType[] = "ElementType";

// The items of both kinds of map come down to this, with room for a 64-bit key.
struct Entry {
  int64_t key = 0;
  uint32_t oid = 0;
};

// A cursor over a map of either kind, in the direction of the search or against it.
class Cursor {
 public:
  virtual ~Cursor() = default;
  virtual std::optional<Entry> Get() = 0;
  // May be called only while Get gives an entry, because MapCursor uses the item unchecked.
  virtual HObject* Load() = 0;
  virtual void SeekStart(bool backward) = 0;
  virtual void Seek(const Entry& entry, bool backward) = 0;
  virtual void Move(bool backward) = 0;
};

template <class Item>
class MapCursor final : public Cursor {
 public:
  explicit MapCursor(HBTreeMap<Item>& map) : map_(map), cursor_(map) {}

  std::optional<Entry> Get() override {
    const Item* item = cursor_.Get();
    return item ? std::optional(Entry{item->key, item->oid}) : std::nullopt;
  }
  HObject* Load() override { return map_.GetItemObject(*cursor_.Get()); }
  void SeekStart(bool backward) override { cursor_.SeekStart(backward); }
  void Seek(const Entry& entry, bool backward) override {
    Item item;
    item.key = static_cast<decltype(item.key)>(entry.key);
    cursor_.Seek(item, entry.oid, backward);
    if (cursor_.Get() && cursor_.Get()->oid == entry.oid) return;
    // It is gone. Nothing tells which of the same key came before it, so all of them come again.
    cursor_.Seek(item, 0, backward);
  }
  void Move(bool backward) override { cursor_.Move(backward); }

 private:
  // Borrowed: the map must outlive the cursor.
  HBTreeMap<Item>& map_;
  HBTreeCursor<Item> cursor_;
};

// Null for a missing map as well as for one of another kind; the walk then treats the folder as
// empty.
std::unique_ptr<Cursor> OpenCursor(HObject* map) {
  if (auto* by_time = dynamic_cast<HTimeStampMap*>(map)) {
    return std::make_unique<MapCursor<HTimeStampItem>>(*by_time);
  }
  auto* by_number = dynamic_cast<HBTreeMap<HDWordItem>*>(map);
  return by_number ? std::make_unique<MapCursor<HDWordItem>>(*by_number) : nullptr;
}

// Gives back the memory of an element that the page does not show.
void Free(HObject& element) {
  // An element that is still referred to stays loaded, so a page has to store its hits before this
  // is called.
  if (element.GetRefCount() == 0) AsPersist(&element)->Unload();
}

template <class Number>
Number TakeNumber(std::string_view& text) {
  // from_chars leaves the number alone when there are no digits or they do not fit, so such a part
  // counts as 0.
  Number number = 0;
  const std::string_view digits = TakeUntil(text, '.');
  std::from_chars(digits.data(), digits.data() + digits.size(), number);
  return number;
}

}  // namespace

// The elements of all folders as one list.
class HFolderSearch::Walk {
 public:
  Walk(std::vector<Folder> folders, bool oldest_first)
      : folders_(std::move(folders)), backward_(!oldest_first) {}

  // To the first element.
  void Start() { EnterFrom(0); }
  // To that element, or the first that does not come before it. A folder that is not there any more
  // leads to the start.
  void Seek(const Place& place) {
    const auto folder = std::ranges::find(folders_, place.folder, &Folder::id);
    if (folder == folders_.end()) return Start();
    at_ = static_cast<size_t>(folder - folders_.begin());
    cursor_ = OpenCursor(folder->entries);
    if (cursor_) cursor_->Seek({place.key, place.oid}, backward_);
    // The place may lie behind the last entry of its folder; the list then goes on in the next one
    // that has entries.
    if (!cursor_ || !cursor_->Get()) EnterFrom(at_ + 1);
  }

  // Nothing behind the last element, and before the first.
  std::optional<Place> Get() const {
    const std::optional<Entry> entry = cursor_ ? cursor_->Get() : std::nullopt;
    return entry ? std::optional(Place{folders_[at_].id, entry->key, entry->oid}) : std::nullopt;
  }
  // Null for an element that cannot be loaded.
  HObject* Load() const { return cursor_->Load(); }

  // Only to be called while Get gives an element, since the cursor is used unchecked.
  void Next() {
    cursor_->Move(backward_);
    if (!cursor_->Get()) EnterFrom(at_ + 1);
  }
  void Previous() {
    if (cursor_) cursor_->Move(!backward_);
    // Behind the end there is no cursor and at_ is the number of folders, so this steps into the
    // last folder first. Each folder is entered at its far end, and empty ones are passed over.
    while ((!cursor_ || !cursor_->Get()) && at_ > 0) {
      cursor_ = OpenCursor(folders_[--at_].entries);
      if (cursor_) cursor_->SeekStart(!backward_);
    }
  }

 private:
  // To the first element of that folder or of those behind it.
  void EnterFrom(size_t folder) {
    cursor_.reset();
    for (at_ = folder; at_ < folders_.size(); ++at_) {
      cursor_ = OpenCursor(folders_[at_].entries);
      if (cursor_) cursor_->SeekStart(backward_);
      if (cursor_ && cursor_->Get()) return;
    }
    // Without a cursor, Get reports the end of the list.
    cursor_.reset();
  }

  std::vector<Folder> folders_;
  bool backward_;
  // The index of the cursor's folder, or the number of folders when the walk is behind the end.
  size_t at_ = 0;
  std::unique_ptr<Cursor> cursor_;
};

HValue HFolderHit::GetProperty(const char* name) {
  if (!name || !IsSameName(name, kElementType)) return HValue();
  // An element found by a comment has a follow but no parent, so it goes on to its own type.
  if (parent_.Get()) return "Follow";
  if (!element_.Get()) throw HServerException(kErrorBlankText);
  return element_.Get()->GetProperty(kElementType);
}

HObject* HFolderHit::GetObject(const char* name) {
  static constexpr Named<HObjectPointer HFolderHit::*> kParts[] = {
      {"HitElement", &HFolderHit::element_},
      {"HitParent", &HFolderHit::parent_},
      {"HitFollow", &HFolderHit::follow_},
  };
  const auto* part = FindNamed(kParts, name);
  return part ? (this->**part).Get() : nullptr;
}

HView HFolderSearch::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this)) : HView();
}

HValue HFolderSearch::GetProperty(const char* name) {
  static constexpr Named<Mark HFolderSearch::*> kFolders[] = {
      {"PFID", &HFolderSearch::previous_},
      {"NFID", &HFolderSearch::next_},
      {"RFID", &HFolderSearch::rest_},
  };
  static constexpr Named<Mark HFolderSearch::*> kPlaces[] = {
      {"Prev", &HFolderSearch::previous_},
      {"Next", &HFolderSearch::next_},
      {"Rest", &HFolderSearch::rest_},
  };
  if (const auto* folder = FindNamed(kFolders, name)) {
    Run();
    // Without a mark the folder is that of an empty Place, which is 0.
    return (this->**folder).value_or(Place()).folder;
  }
  if (const auto* place = FindNamed(kPlaces, name)) {
    Run();
    return this->**place ? (this->**place)->ToValue() : HValue(-1);
  }
  if (!name) return HValue();
  // The head is given back as it was set, without running the search.
  if (IsSameName(name, "Head")) return head_;
  if (IsSameName(name, "HFID")) return head_folder_;
  if (!IsSameName(name, "Size")) return HValue();
  Run();
  return static_cast<int32_t>(hits_.size());
}

void HFolderSearch::SetProperty(const char* name, const HValue& value) {
  using Self = HFolderSearch&;
  using Value = const HValue&;
  static constexpr Named<void (*)(Self, Value)> kPaging[] = {
      {"Rows", [](Self self, Value rows) { self.rows_ = rows.GetLong(); }},
      {"SearchNum", [](Self self, Value most) { self.most_examined_ = most.GetLong(); }},
      {"HFID", [](Self self, Value folder) { self.head_folder_ = folder.GetDWord(); }},
      {"Head", [](Self self, Value place) { self.head_ = place; }},
  };
  if (const auto* set = FindNamed(kPaging, name)) {
    (*set)(*this, value);
    RemoveAll();
  } else if (name && IsSameName(name, "Reverse")) {
    // Only notes the direction; a result that is already there keeps its order until RemoveAll.
    oldest_first_ = value.GetLong() != 0;
  } else if (name && IsSameName(name, "SearchText")) {
    SetSearchText(value.GetString());
    ParseSearchText();
  }
}

HObject* HFolderSearch::GetObject(const char* name) {
  return name && IsSameName(name, "SearchItems") ? &items_ : nullptr;
}

bool HFolderSearch::Add(HObject*) { throw HServerException(kErrorInternal); }

// The settings stay, so the next reading searches again with them.
void HFolderSearch::RemoveAll() {
  has_run_ = false;
  previous_ = next_ = rest_ = {};
  hits_.clear();
}

HIterator* HFolderSearch::GetIterator() {
  Run();
  next_hit_ = 0;
  return this;
}

HObject* HFolderSearch::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  // The hit belongs to this object and is gone after RemoveAll.
  return &hits_[next_hit_++];
}

// Written in the order in which ReadHead takes it apart: key 1500, element 42 and comment 7 give
// "1500.42.7". The folder travels separately, as "HFID".
HValue HFolderSearch::Place::ToValue() const {
  return HString::Formatted("%lld.%lu.%lu", static_cast<long long>(key), oid, part);
}

std::optional<HFolderSearch::Place> HFolderSearch::ReadHead() const {
  const HString sent = head_.GetString();
  std::string_view text = sent.View();
  if (text.empty() || text == "-1") return std::nullopt;
  Place place{.folder = head_folder_};
  // Each call takes one number off the front.
  place.key = TakeNumber<int64_t>(text);
  place.oid = TakeNumber<uint32_t>(text);
  place.part = TakeNumber<uint32_t>(text);
  return place;
}

void HFolderSearch::Run() {
  // Without a text or items nothing is marked as run, so a reading after they are set still
  // searches.
  if (has_run_ || text_.IsEmpty() || items_.HasNone()) return;
  has_run_ = true;
  Walk walk(ListFolders(), oldest_first_);
  const Mark head = ReadHead();
  head ? walk.Seek(*head) : walk.Start();
  FillPage(walk, head);
  // Without a head the page is the first one, and without a row limit there is no page size to
  // count back by.
  if (!head || rows_ <= 0) return;
  // FillPage has moved the walk on, so it has to return to the head.
  walk.Seek(*head);
  previous_ = FindPrevious(walk, *head);
}

bool HFolderSearch::IsBefore(uint32_t part, uint32_t other) const {
  // The element itself, part 0, comes before its comments in both directions. Newest first, the
  // parts 0, 9, 4 are in order; oldest first, 0, 4, 9. Equal parts are not before each other.
  if (part == 0 || other == 0) return part == 0 && other != 0;
  return oldest_first_ ? part < other : part > other;
}

void HFolderSearch::FillPage(Walk& walk, const Mark& head) {
  PageCutter<Place> cutter(rows_ > 0 ? static_cast<size_t>(rows_) : PageCutter<Place>::kAll);
  int32_t examined = 0;
  for (Mark at; !cutter.IsDone() && (at = walk.Get()); walk.Next()) {
    // Checked before loading, so the element at hand has not been looked at and becomes the start
    // of the rest, while next_ stays empty. Elements that cannot be loaded do not count towards
    // the limit.
    if (IsLimitReached(examined)) {
      rest_ = at;
      return;
    }
    HObject* element = walk.Load();
    if (!element) continue;
    ++examined;
    // A page may begin inside an element. With the head at comment 4, newest first, the hits 0 and
    // 9 come before it and are left out, and 4 is the first one taken.
    const uint32_t first = head && head->oid == at->oid ? head->part : 0;
    for (const Hit& hit : FindHits(*element)) {
      at->part = hit.part;
      if (!IsBefore(hit.part, first) && cutter.Take(*at))
        hits_.emplace_back(hit.element, hit.parent, hit.follow);
    }
    Free(*element);
  }
  next_ = cutter.GetNext();
}

// Goes against the order of the search until a page is full; the last place taken is the farthest
// back. With two rows and the hits A, B, C, D, a head at D takes C, then B, and answers B.
HFolderSearch::Mark HFolderSearch::FindPrevious(Walk& walk, const Place& head) {
  PageCutter<Place> cutter(static_cast<size_t>(rows_), PageCutter<Place>::Until::kFull);
  Mark at = walk.Get();
  // When the head is a comment, its own element may have earlier hits and is looked at first.
  // Otherwise the walk begins one element back, also when the head's element is gone.
  const bool is_within = at && at->oid == head.oid && head.part != 0;
  if (!is_within) walk.Previous();
  for (int32_t examined = 0; !cutter.IsDone() && (at = walk.Get()); walk.Previous()) {
    if (IsLimitReached(examined)) {
      walk.Next();  // from there on, one request comes just to the head
      return walk.Get();
    }
    HObject* element = walk.Load();
    if (!element) continue;
    ++examined;
    const std::vector<Hit> hits = FindHits(*element);
    // From here on only the parts of the hits are read, as their pointers may lead to an unloaded
    // element.
    Free(*element);
    for (const Hit& hit : std::views::reverse(hits)) {
      at->part = hit.part;
      // Of the head's own element only the hits before the head count; of other elements all do.
      if (at->oid != head.oid || IsBefore(hit.part, head.part)) cutter.Take(*at);
    }
  }
  return cutter.GetLast();
}
