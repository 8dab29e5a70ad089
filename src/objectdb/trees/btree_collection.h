#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/text/text_keys.h"
#include "foundation/values/named_table.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/record.h"
#include "objectdb/search/page_head.h"
#include "objectdb/search/search.h"
#include "objectdb/stores/serialisation_buffer.h"
#include "objectdb/trees/btree_map.h"

// A map as pages list it: "Rows" entries at a time, from the key "Head" and the object "HID" on,
// with the heads of the pages around ("Prev" and "PID", "Next" and "NID", "Last" and "LID"; empty
// where there is none). With -1 rows it lists exactly the entries of the head's key.
//
// A search text, or an object whose values are to be found ("SearchExpr"), leaves only what matches
// in one of the "SearchItems". "SearchNum" limits how many objects one page may examine, and "Pos"
// counts them. When the limit has ended the page, "Rest" and "RestID" are the head from which the
// search goes on, also when that entry has been removed since. Where the reader may not know of it,
// or its key alone does not lead back there, only the id is set, and sealed.
//
// A page is built when somebody reads it, and stays until the rows or the head are set again. It
// keeps ids, not objects: what has been removed since is passed over.
template <class Item>
class HBTreeCollection : public HObject, public HCollection, public HIterator, public HSearch {
 public:
  // Lists the map that it is a part of.
  explicit HBTreeCollection(HBTreeMap<Item>& map) : map_(&map) {}
  // Lists the map that is set, for as long as that one is in memory.
  HBTreeCollection() = default;
  void SetMap(HBTreeMap<Item>* map) { outer_map_.Set(map); }

  HView GetInterface(HInterfaceKind kind) override {
    if (kind == HInterfaceKind::kCollection) return static_cast<HCollection*>(this);
    return HObject::GetInterface(kind);
  }
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  HObject* GetObject(const char* name) override;
  bool SetObject(const char* name, HObject* object) override;
  bool RemoveObject(const char* name) override { return SetObject(name, nullptr); }

  // The page as it stands; these four do not build it.
  int32_t GetCount() override { return static_cast<int32_t>(page_.size()); }
  bool IsEmpty() override { return page_.empty(); }
  HObject* GetHead() override { return page_.empty() ? nullptr : GetItemObject(page_.front()); }
  HObject* GetTail() override { return page_.empty() ? nullptr : GetItemObject(page_.back()); }

  // Forgets the page, the head and the search; the rows and the search expression stay.
  void RemoveAll() override;
  bool ContainsOID(uint32_t oid) override;
  bool Contains(HObject* object) override;
  HObject* GetByOID(uint32_t oid) override;

  HIterator* GetIterator() override;
  bool HasNext() override;
  HObject* Next() override;

  // With a search expression its values decide, without one the words.
  bool Match(HObject* object) override;

 protected:
  // An entry as pages name it.
  using Mark = PageHead;

  HBTreeMap<Item>* GetMap() const {
    return map_ ? map_ : static_cast<HBTreeMap<Item>*>(outer_map_.Get());
  }

  // Builds the page unless it is there.
  virtual void BuildPage();
  // Fills the page from its head on, and finds the heads of the pages around.
  void CutPage(HBTreeMap<Item>& map);
  virtual void ComputeLast();

  // Whether objects must be looked at to know what a page shows. Classes that hide objects also
  // without a search say so here, and judge them in Accepts.
  virtual bool IsFiltered() { return IsSearching(); }
  virtual bool Accepts(HObject* object) { return !IsSearching() || Match(object); }
  // Whether the user may learn where the object stands, also when no page shows it.
  virtual bool MayBeHead(HObject*) { return true; }

  // The key by which pages find the entry again.
  virtual HValue GetKeyValue(const Item& item) { return item.GetKey(); }
  // Whether that key leads there also when the entry has gone.
  virtual bool IsFoundByKeyAlone() { return true; }
  // Tells maps apart that have the same id in several stores of a kind.
  virtual uint32_t GetStoreNumber() { return 0; }
  virtual HObject* GetItemObject(const Item& item) { return GetMap()->GetItemObject(item); }

  virtual bool MatchFieldByExpr(HObject* object, const HString& name);
  virtual bool MatchItemByExpr(HObject* object, uint32_t index);

  bool IsSearching() const { return !text_.IsEmpty() || expression_.Get(); }
  void DropPage() {
    page_.clear();
    position_ = 0;
    is_loaded_ = false;
  }
  Mark MakeMark(const Item& item) { return {GetKeyValue(item), item.oid}; }
  // The same for one at which a search has stopped unseen. Unset when its object is gone.
  Mark MakeStop(const Item& item);
  // The entry of a sealed head; nothing for any other, or one of another map.
  std::optional<Item> OpenSealed(const Mark& head);
  // Puts the cursor on the entry, or where it has stood. Nothing tells which of the same key came
  // before it then: better all of them once more than some of them never.
  static bool SeekPlace(HBTreeCursor<Item>& cursor, const Item& entry, bool backward);
  // Whether a page shows the entry. An object that was only loaded to be refused is freed again if
  // the map may do that. `examined` counts the objects that were looked at.
  bool Shows(const Item& item, int32_t* examined = nullptr);
  bool IsLimitReached(int32_t examined) const {
    return IsSearching() && search_limit_ != 0 && examined >= search_limit_;
  }
  // The entry that many places on from the cursor, or the last one before the end; unset when there
  // is none. Entries that pages do not show do not count, but where a search reaches its limit, it
  // is the last one that was examined: as many lie between there and the cursor.
  Mark FindMark(HBTreeCursor<Item>& cursor, int32_t places, bool backward, bool must_reach);

  int32_t rows_ = 0;
  Mark head_;
  Mark previous_;
  Mark next_;
  Mark last_;
  Mark rest_;
  std::vector<Item> page_;
  // The entry that the walk over the page answers next.
  size_t position_ = 0;

  int32_t search_limit_ = 0;
  int32_t examined_ = 0;
  bool match_all_ = false;
  HObjectPointer expression_;
  // Whether a search has built the page, be it an empty one.
  bool is_loaded_ = false;

 private:
  // Puts the cursor on the head, or where it has stood. False when that lies beyond the end.
  bool SeekHead(HBTreeCursor<Item>& cursor, HBTreeMap<Item>& map);

  HBTreeMap<Item>* map_ = nullptr;
  HObjectPointer outer_map_;
};

template <class Item>
HValue HBTreeCollection<Item>::GetProperty(const char* name) {
  struct Answer {
    void (HBTreeCollection::*prepare)();
    Mark HBTreeCollection::*mark;
    HValue Mark::*part;
  };
  constexpr Named<Answer> kMarks[] = {
      {"Prev", {&HBTreeCollection::BuildPage, &HBTreeCollection::previous_, &Mark::key}},
      {"PID", {&HBTreeCollection::BuildPage, &HBTreeCollection::previous_, &Mark::oid}},
      {"Next", {&HBTreeCollection::BuildPage, &HBTreeCollection::next_, &Mark::key}},
      {"NID", {&HBTreeCollection::BuildPage, &HBTreeCollection::next_, &Mark::oid}},
      {"Last", {&HBTreeCollection::ComputeLast, &HBTreeCollection::last_, &Mark::key}},
      {"LID", {&HBTreeCollection::ComputeLast, &HBTreeCollection::last_, &Mark::oid}},
      {"Rest", {&HBTreeCollection::BuildPage, &HBTreeCollection::rest_, &Mark::key}},
      {"RestID", {&HBTreeCollection::BuildPage, &HBTreeCollection::rest_, &Mark::oid}},
  };
  if (const Answer* answer = FindNamed(kMarks, name)) {
    (this->*answer->prepare)();
    return this->*answer->mark.*answer->part;
  }
  if (name && IsSameName(name, "Pos")) {
    BuildPage();
    return examined_;
  }
  return name && IsSameName(name, "Initialized") && is_loaded_ ? HValue(1) : HValue();
}

template <class Item>
void HBTreeCollection<Item>::SetProperty(const char* name, const HValue& value) {
  constexpr Named<void (*)(HBTreeCollection&, const HValue&)> kSetters[] = {
      {"Rows", [](HBTreeCollection& c, const HValue& v) { c.rows_ = v.GetLong(), c.DropPage(); }},
      {"Head", [](HBTreeCollection& c, const HValue& v) { c.head_.key = v, c.DropPage(); }},
      {"HID", [](HBTreeCollection& c, const HValue& v) { c.head_.oid = v, c.DropPage(); }},
      {"SearchText", [](HBTreeCollection& c, const HValue& v) { c.text_ = v.GetString(); }},
      {"SearchNum", [](HBTreeCollection& c, const HValue& v) { c.search_limit_ = v.GetLong(); }},
      {"Pos", [](HBTreeCollection& c, const HValue& v) { c.examined_ = v.GetLong(); }},
      {"SearchAND", [](HBTreeCollection& c, const HValue& v) { c.match_all_ = v.GetLong() != 0; }},
  };
  if (const auto* set = FindNamed(kSetters, name)) (*set)(*this, value);
}

template <class Item>
HObject* HBTreeCollection<Item>::GetObject(const char* name) {
  return name && IsSameName(name, "SearchItems") ? &items_ : nullptr;
}

template <class Item>
bool HBTreeCollection<Item>::SetObject(const char* name, HObject* object) {
  if (!name || !IsSameName(name, "SearchExpr")) return false;
  expression_.Set(object);
  DropPage();
  return true;
}

template <class Item>
void HBTreeCollection<Item>::RemoveAll() {
  DropPage();
  search_limit_ = 0;
  examined_ = 0;
  items_.names.clear();
  items_.indexes.clear();
  text_ = "";
  words_.clear();
  head_ = previous_ = next_ = last_ = rest_ = Mark();
}

template <class Item>
bool HBTreeCollection<Item>::ContainsOID(uint32_t oid) {
  BuildPage();
  return std::ranges::find(page_, oid, &Item::oid) != page_.end();
}

template <class Item>
bool HBTreeCollection<Item>::Contains(HObject* object) {
  const HBTreeMap<Item>* map = GetMap();
  const HPersist* member = map ? map->AsNeighbour(object) : nullptr;
  return member && member->GetOID() != 0 && ContainsOID(member->GetOID());
}

template <class Item>
HObject* HBTreeCollection<Item>::GetByOID(uint32_t oid) {
  BuildPage();
  const auto at = std::ranges::find(page_, oid, &Item::oid);
  return at != page_.end() ? GetItemObject(*at) : nullptr;
}

template <class Item>
HIterator* HBTreeCollection<Item>::GetIterator() {
  BuildPage();
  position_ = 0;
  return this;
}

template <class Item>
bool HBTreeCollection<Item>::HasNext() {
  while (position_ < page_.size() && !GetItemObject(page_[position_])) ++position_;
  return position_ < page_.size();
}

template <class Item>
HObject* HBTreeCollection<Item>::Next() {
  if (position_ >= page_.size()) throw HInvalidArgumentException();
  return GetItemObject(page_[position_++]);
}

template <class Item>
bool HBTreeCollection<Item>::Shows(const Item& item, int32_t* examined) {
  if (!IsFiltered()) return true;
  HBTreeMap<Item>* map = GetMap();
  bool newly_loaded = false;
  HPersist* object = map->GetDatabase()->GetObject(item.oid, &newly_loaded);
  if (!object) return false;
  if (examined) ++*examined;
  if (Accepts(object)) return true;
  if (newly_loaded && map->CanDeactivate()) object->Unload();
  return false;
}

template <class Item>
typename HBTreeCollection<Item>::Mark HBTreeCollection<Item>::MakeStop(const Item& item) {
  HBTreeMap<Item>* map = GetMap();
  bool newly_loaded = false;
  HPersist* object = map->GetDatabase()->GetObject(item.oid, &newly_loaded);
  if (!object) return {};
  const bool may_be_head = MayBeHead(object);
  Mark mark;
  if (!may_be_head || !IsFoundByKeyAlone()) {
    HDatabaseBuffer entry;
    entry.WriteDWord(GetStoreNumber());
    entry.WriteDWord(map->GetOID());
    item.Write(entry);
    mark = Mark::Seal(entry.GetWritten());
  }
  if (may_be_head && !mark.IsSet()) mark = MakeMark(item);
  if (newly_loaded && map->CanDeactivate()) object->Unload();
  return mark;
}

template <class Item>
std::optional<Item> HBTreeCollection<Item>::OpenSealed(const Mark& head) {
  const std::optional<HString> entry = head.Open();
  if (!entry) return std::nullopt;
  HDatabaseBuffer buffer;
  buffer.Attach(entry->GetText(), entry->GetLength());
  const uint32_t store = buffer.ReadDWord();
  const uint32_t map = buffer.ReadDWord();
  if (store != GetStoreNumber() || map != GetMap()->GetOID()) return std::nullopt;
  Item item;
  item.Read(buffer);
  return item;
}

template <class Item>
bool HBTreeCollection<Item>::SeekHead(HBTreeCursor<Item>& cursor, HBTreeMap<Item>& map) {
  if (const auto entry = OpenSealed(head_)) return SeekPlace(cursor, *entry, map.IsReverse());
  const uint32_t oid = head_.GetOID();
  const bool is_found = map.SeekKey(cursor, head_.key, oid);
  if (oid == 0 || (is_found && cursor.Get()->oid == oid)) return is_found;
  return map.SeekKey(cursor, head_.key);
}

template <class Item>
bool HBTreeCollection<Item>::SeekPlace(HBTreeCursor<Item>& cursor, const Item& entry,
                                       bool backward) {
  const bool is_found = cursor.Seek(entry, entry.oid, backward);
  if (entry.oid == 0 || (is_found && cursor.Get()->oid == entry.oid)) return is_found;
  return cursor.Seek(entry, 0, backward);
}

template <class Item>
void HBTreeCollection<Item>::BuildPage() {
  HBTreeMap<Item>* map = GetMap();
  const bool is_search = IsSearching();
  if (is_search && std::exchange(is_loaded_, true)) return;
  if (!map || !page_.empty()) return;
  previous_ = next_ = last_ = rest_ = Mark();
  if (is_search) {
    if (rows_ < 0 || items_.HasNone()) return;
    ParseSearchText();
  } else if (rows_ <= 0) {
    if (rows_ < 0 && !head_.key.IsEmpty()) page_ = map->ListKey(head_.key);
    std::erase_if(page_, [this](const Item& item) { return !Shows(item); });
    return;
  }
  CutPage(*map);
}

template <class Item>
void HBTreeCollection<Item>::CutPage(HBTreeMap<Item>& map) {
  const bool is_search = IsSearching();
  const bool direction = map.IsReverse();
  const size_t capacity = is_search && rows_ == 0 ? SIZE_MAX : static_cast<size_t>(rows_);
  HBTreeCursor<Item> cursor(map);
  const bool has_head = SeekHead(cursor, map);
  for (; cursor.Get() && !next_.IsSet() && !rest_.IsSet(); cursor.Move(direction)) {
    const Item item = *cursor.Get();
    if (IsLimitReached(examined_)) {
      rest_ = MakeStop(item);
      continue;
    }
    if (!Shows(item, is_search ? &examined_ : nullptr)) continue;
    if (page_.size() < capacity) {
      page_.push_back(item);
    } else {
      next_ = MakeMark(item);
    }
  }

  // The page before this one. When the head lies beyond the end, that is the last one there is.
  if (has_head) {
    SeekHead(cursor, map);
    cursor.Move(!direction);
  } else {
    cursor.SeekStart(!direction);
  }
  previous_ = FindMark(cursor, rows_, !direction, false);
}

template <class Item>
void HBTreeCollection<Item>::ComputeLast() {
  if (last_.IsSet()) return;
  BuildPage();
  HBTreeMap<Item>* map = GetMap();
  if (!map || page_.empty() || rows_ <= 0 || !next_.IsSet()) return;
  HBTreeCursor<Item> cursor(*map);
  cursor.SeekStart(!map->IsReverse());
  last_ = FindMark(cursor, rows_, !map->IsReverse(), true);
}

template <class Item>
typename HBTreeCollection<Item>::Mark HBTreeCollection<Item>::FindMark(HBTreeCursor<Item>& cursor,
                                                                       int32_t places,
                                                                       bool backward,
                                                                       bool must_reach) {
  std::optional<Item> found;
  Item item;
  int32_t examined = 0;
  for (; places > 0 && cursor.Get(); cursor.Move(backward)) {
    if (IsLimitReached(examined)) {
      if (const Mark stop = MakeStop(item); stop.IsSet()) return stop;
    }
    item = *cursor.Get();
    if (!Shows(item, &examined)) continue;
    found = item;
    --places;
  }
  return found && (places == 0 || !must_reach) ? MakeMark(*found) : Mark();
}

template <class Item>
bool HBTreeCollection<Item>::Match(HObject* object) {
  HObject* expression = expression_.Get();
  if (!expression) return HSearch::Match(object);
  const auto field_matches = [&](const HString& name) { return MatchFieldByExpr(object, name); };
  const auto item_matches = [&](uint32_t index) { return MatchItemByExpr(object, index); };
  const bool have_items = AsRecord(object) && AsRecord(expression);
  if (match_all_) {
    return std::ranges::all_of(items_.names, field_matches) &&
           (have_items ? std::ranges::all_of(items_.indexes, item_matches)
                       : items_.indexes.empty());
  }
  return std::ranges::any_of(items_.names, field_matches) ||
         (have_items && std::ranges::any_of(items_.indexes, item_matches));
}

// Text is found within the other's text, everything else is equal. Nothing matches nothing.
inline bool MatchesExpression(const HValue& value, const HValue& wanted) {
  if (value.IsEmpty()) return false;
  if (wanted.GetType() != HValue::kString) return value == wanted;
  return ContainsWord(value.GetString(), wanted.GetString());
}

template <class Item>
bool HBTreeCollection<Item>::MatchFieldByExpr(HObject* object, const HString& name) {
  return !name.IsEmpty() && MatchesExpression(object->GetProperty(name.GetText()),
                                              expression_.Get()->GetProperty(name.GetText()));
}

template <class Item>
bool HBTreeCollection<Item>::MatchItemByExpr(HObject* object, uint32_t index) {
  return index != 0 && MatchesExpression(AsRecord(object)->GetValueAt(index),
                                         AsRecord(expression_.Get())->GetValueAt(index));
}
