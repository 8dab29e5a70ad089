#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "foundation/values/named_table.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/map.h"
#include "objectdb/model/persist.h"
#include "objectdb/trees/btree.h"

// A stored map: objects in the order of their keys. It is a tree (btree.h) whose entries stand for
// stored objects.
//
// A map owns what was added to it: objects come in new, and are removed from the store with their
// entries. AddLink enters an object that something else owns; Detach is the way to take it out, as
// every other removal deletes it. Equal keys may stand side by side, in the order in which they
// came, unless the class says otherwise. A key that the class does not take is refused with false
// or null.
//
// Pages set "Reverse" (from the greatest key down, as at the start, or from the least key up),
// "CanIterate" (without which the map's own walk ends at once) and "CanDeactivate" (long walks free
// the nodes that they have passed, never an object that they have handed out). None of them is
// stored.
template <class Item>
class HBTreeMap : public HPersist, public HCalendar, public HIterator, public HBTree<Item> {
 public:
  using Cursor = HBTreeCursor<Item>;

  explicit HBTreeMap(HDatabase* database) : HPersist(database), walk_(*this) {}

  HView GetInterface(HInterfaceKind kind) override {
    if (kind == HInterfaceKind::kMap) return static_cast<HMap*>(this);
    return HPersist::GetInterface(kind);
  }
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  // The child "RowSet" is the map's collection.
  HObject* GetObject(const char* name) override;

  bool Add(const HValue& key, HObject* object) override;
  bool Remove(const HValue& key, uint32_t oid) override;
  bool RemoveByKey(const HValue& key) override;
  void RemoveAll() override;
  bool Contains(const HValue& key, uint32_t oid) override { return bool(FindEntry(key, oid)); }
  bool ContainsKey(const HValue& key) override { return bool(FindFirst(key)); }
  HObject* GetObject(const HValue& key, uint32_t oid) override;
  // The object where keys are unique; elsewhere the map's collection, which then lists exactly the
  // entries of this key.
  HObject* Seek(const HValue& key) override;
  // Where keys are unique, a key that another entry has is refused.
  bool ChangeKey(const HValue& old_key, uint32_t oid, const HValue& new_key) override;
  bool AddLink(const HValue& key, HObject* object) override;
  bool Detach(const HValue& key, HObject* object) override;

  HIterator* GetIterator() override;
  bool HasNext() override;
  HObject* Next() override;

  // For those who know the kind of map. The entry of that key and object, and the last of that key.
  virtual std::optional<Item> FindEntry(const HValue& key, uint32_t oid);
  virtual std::optional<Item> FindFirst(const HValue& key);
  // The entries of exactly that key, in the direction of the map.
  std::vector<Item> ListKey(const HValue& key);
  // Puts a cursor on the first entry that is not before the key, in the direction of the map; of
  // several, on the one of that object when it is named. An empty key means the first entry of all,
  // unless SetEmptyKeyStarts says otherwise. False when there is none.
  bool SeekKey(Cursor& cursor, const HValue& key, uint32_t oid = 0);
  // The same for the map's own walk.
  bool SeekKey(const HValue& key, uint32_t oid = 0) { return SeekKey(walk_, key, oid); }
  // The entry that this walk has come to. HToolsException 1 when there is none.
  const Item& GetCurrentObject();

  bool IsReverse() const { return reverse_; }
  void SetReverse(bool reverse) { reverse_ = reverse; }
  bool CanIterate() const { return can_iterate_; }
  void SetCanIterate(bool can) { can_iterate_ = can; }
  bool CanDeactivate() const { return this->can_deactivate_; }
  void SetCanDeactivate(bool can) { this->can_deactivate_ = can; }
  bool EmptyKeyStarts() const { return empty_key_starts_; }
  void SetEmptyKeyStarts(bool starts) { empty_key_starts_ = starts; }

  // The object that an entry stands for, for those who walk the map; null when it cannot be loaded.
  virtual HObject* GetItemObject(const Item& item) { return GetDatabase()->GetObject(item.oid); }

  // Removes the map with every object that it owns.
  bool Remove() override;
  // Refused also while somebody holds the map's collection.
  bool CanUnload() override;
  void ReadBody(HDatabaseBuffer& buffer) override {
    this->count_ = buffer.ReadLong();
    this->root_oid_ = buffer.ReadDWord();
  }
  void WriteBody(HDatabaseBuffer& buffer) const override {
    buffer.WriteLong(this->count_);
    buffer.WriteDWord(this->root_oid_);
  }

 protected:
  // What a class of maps decides.
  //
  // The collection that lists this map, if there is one.
  virtual HObject* NewCollection() { return nullptr; }
  virtual bool HasUniqueKeys() const { return false; }
  virtual bool IsValidKey(const HValue& key) const { return Item::IsKey(key); }
  // Brings a key into the form in which the map keeps keys.
  virtual void NormalizeKey(HValue&) const {}
  virtual void SetItemKey(Item& item, const HValue& key) const { item.SetKey(key); }
  // Normalises the key of an entry that was kept under other rules. One that no plain value can
  // hold stays as it is.
  virtual void RefreshItemKey(Item& item) const {
    HValue key = item.GetKey();
    if (key.GetType() == HValue::kNone) return;
    NormalizeKey(key);
    SetItemKey(item, key);
  }
  int CompareItems(const Item& a, const Item& b) const override { return a.Compare(b); }

  // An object is about to come in; it must have an id afterwards. False refuses it. Here: new
  // objects only, which become persistent.
  virtual bool AcceptNew(HPersist* object, const HValue&) { return object->MakePersistent(); }
  // An entry is about to go under another key. When that is refused, it leaves the map. Here: every
  // entry whose object can be loaded.
  virtual bool AcceptItem(const Item& item, const HValue&) {
    return GetDatabase()->GetObject(item.oid) != nullptr;
  }
  // An entry has gone. Here: its object is removed from the store.
  virtual void OnRemove(const Item& item) {
    if (HPersist* object = GetDatabase()->GetObject(item.oid)) object->Remove();
  }

  HPersist& GetOwner() override { return *this; }

  // What an entry with this key looks like.
  Item MakeItem(const HValue& key, uint32_t oid = 0) const {
    HValue normalized = key;
    NormalizeKey(normalized);
    Item item;
    SetItemKey(item, normalized);
    item.oid = oid;
    return item;
  }
  // Enters an item and counts it.
  void AddItem(const Item& item) {
    ++this->count_;
    this->GetOwner().SetModified();
    this->InsertItem(item);
  }
  // Takes an entry out, without a word to its object.
  std::optional<Item> TakeEntry(const Item& key, uint32_t oid) {
    std::optional<Item> item;
    if (oid != 0) item = this->TakeItem(key, oid);
    if (item) DropCount();
    return item;
  }
  // Enters all entries anew, with their keys normalised and ordered as the map does it now.
  void Rebuild() {
    for (Item& item : this->TakeAllItems()) {
      RefreshItemKey(item);
      this->InsertItem(item);
    }
  }

  void DropCount() {
    --this->count_;
    this->GetOwner().SetModified();
  }

  // The object as one that may come in: null when it is another store's, and as long as the map is
  // not stored itself.
  HPersist* AsMember(HObject* object) const {
    return GetOID() != 0 ? AsNeighbour(object) : nullptr;
  }

  // The object that the map's own walk has come to; null when it cannot be loaded.
  HObject* LoadWalked() { return GetItemObject(*walk_.Get()); }

  // The map's own walk, for classes that start it in another way.
  Cursor walk_;

 private:
  bool reverse_ = true;
  bool can_iterate_ = false;
  bool is_iterating_ = false;
  bool empty_key_starts_ = true;
};

template <class Item>
HValue HBTreeMap<Item>::GetProperty(const char* name) {
  return name && IsSameName(name, "Count") ? HValue(this->count_) : HValue();
}

template <class Item>
void HBTreeMap<Item>::SetProperty(const char* name, const HValue& value) {
  constexpr Named<bool HBTreeMap::*> kFlags[] = {
      {"Reverse", &HBTreeMap::reverse_},
      {"CanIterate", &HBTreeMap::can_iterate_},
      {"CanDeactivate", &HBTreeMap::can_deactivate_},
  };
  if (const auto* flag = FindNamed(kFlags, name)) this->** flag = value.GetLong() != 0;
}

template <class Item>
HObject* HBTreeMap<Item>::GetObject(const char* name) {
  return name && IsSameName(name, "RowSet") ? NewCollection() : nullptr;
}

template <class Item>
bool HBTreeMap<Item>::Add(const HValue& key, HObject* object) {
  HPersist* member = AsMember(object);
  if (!member || !IsValidKey(key) || (HasUniqueKeys() && ContainsKey(key))) return false;
  HValue normalized = key;
  NormalizeKey(normalized);
  if (!AcceptNew(member, normalized)) return false;
  AddItem(MakeItem(key, member->GetOID()));
  return true;
}

template <class Item>
bool HBTreeMap<Item>::Remove(const HValue& key, uint32_t oid) {
  const std::optional<Item> item = TakeEntry(MakeItem(key), oid);
  if (item) OnRemove(*item);
  return item.has_value();
}

template <class Item>
bool HBTreeMap<Item>::RemoveByKey(const HValue& key) {
  if (!HasUniqueKeys()) return false;
  const std::optional<Item> item = FindFirst(key);
  return item && Remove(key, item->oid);
}

template <class Item>
void HBTreeMap<Item>::RemoveAll() {
  const std::vector<Item> items = this->TakeAllItems();
  this->count_ = 0;
  this->GetOwner().SetModified();
  for (const Item& item : items) OnRemove(item);
}

template <class Item>
HObject* HBTreeMap<Item>::GetObject(const HValue& key, uint32_t oid) {
  const std::optional<Item> item = FindEntry(key, oid);
  return item ? GetItemObject(*item) : nullptr;
}

template <class Item>
HObject* HBTreeMap<Item>::Seek(const HValue& key) {
  if (HasUniqueKeys()) {
    const std::optional<Item> item = FindFirst(key);
    return item ? GetItemObject(*item) : nullptr;
  }
  HObject* collection = NewCollection();
  if (!collection) return nullptr;
  HValue normalized = key;
  NormalizeKey(normalized);
  collection->SetProperty("Head", normalized);
  collection->SetProperty("Rows", -1);
  return collection;
}

template <class Item>
bool HBTreeMap<Item>::ChangeKey(const HValue& old_key, uint32_t oid, const HValue& new_key) {
  if (!IsValidKey(old_key) || !IsValidKey(new_key)) return false;
  HValue from = old_key;
  HValue to = new_key;
  NormalizeKey(from);
  NormalizeKey(to);
  if (from == to) return true;

  const std::optional<Item> entry = FindEntry(from, oid);
  if (!entry) return false;
  if (HasUniqueKeys()) {
    const std::optional<Item> other = FindFirst(to);
    if (other && other->oid != oid) return false;
  }
  Item item = *this->TakeItem(*entry, oid);
  if (!AcceptItem(item, to)) {
    DropCount();
    OnRemove(item);
    return false;
  }
  SetItemKey(item, to);
  this->InsertItem(item);
  return true;
}

template <class Item>
bool HBTreeMap<Item>::AddLink(const HValue& key, HObject* object) {
  HPersist* member = AsMember(object);
  if (!member || member->GetOID() == 0 || QueryRelationPart(this) || !IsValidKey(key)) return false;
  if (HasUniqueKeys() ? ContainsKey(key) : Contains(key, member->GetOID())) return false;
  AddItem(MakeItem(key, member->GetOID()));
  return true;
}

template <class Item>
bool HBTreeMap<Item>::Detach(const HValue& key, HObject* object) {
  const HPersist* member = AsNeighbour(object);
  return member && !QueryRelationPart(this) && TakeEntry(MakeItem(key), member->GetOID());
}

template <class Item>
const Item& HBTreeMap<Item>::GetCurrentObject() {
  if (const Item* item = walk_.Get()) return *item;
  throw HToolsException(1);
}

template <class Item>
HIterator* HBTreeMap<Item>::GetIterator() {
  is_iterating_ = true;
  walk_.SeekStart(reverse_);
  return this;
}

template <class Item>
bool HBTreeMap<Item>::HasNext() {
  if (!is_iterating_) return walk_.Get() != nullptr;
  for (; can_iterate_ && walk_.Get(); walk_.Move(reverse_)) {
    if (LoadWalked()) return true;
  }
  is_iterating_ = false;
  return false;
}

template <class Item>
HObject* HBTreeMap<Item>::Next() {
  if (!is_iterating_) throw HToolsException(1);
  if (!walk_.Get()) throw HInvalidArgumentException();
  HObject* object = GetItemObject(*walk_.Get());
  walk_.Move(reverse_);
  return object;
}

template <class Item>
std::optional<Item> HBTreeMap<Item>::FindEntry(const HValue& key, uint32_t oid) {
  if (oid == 0 || !IsValidKey(key)) return std::nullopt;
  return this->FindItem(MakeItem(key), oid);
}

template <class Item>
std::optional<Item> HBTreeMap<Item>::FindFirst(const HValue& key) {
  if (!IsValidKey(key)) return std::nullopt;
  return this->FindItem(MakeItem(key), 0);
}

template <class Item>
std::vector<Item> HBTreeMap<Item>::ListKey(const HValue& key) {
  std::vector<Item> items;
  const Item wanted = MakeItem(key);
  Cursor cursor(*this);
  cursor.Seek(wanted, 0, reverse_);
  for (; cursor.Get() && this->CompareKey(*cursor.Get(), wanted) == 0; cursor.Move(reverse_)) {
    items.push_back(*cursor.Get());
  }
  return items;
}

template <class Item>
bool HBTreeMap<Item>::SeekKey(Cursor& cursor, const HValue& key, uint32_t oid) {
  // An entry may have the empty key itself: whoever names its object goes on from there.
  const Item item = MakeItem(key);
  const bool starts = empty_key_starts_ && key.IsEmpty();
  if (starts && !(oid != 0 && cursor.Find(item, oid))) return cursor.SeekStart(reverse_);
  return cursor.Seek(item, oid, reverse_);
}

template <class Item>
bool HBTreeMap<Item>::Remove() {
  RemoveAll();
  return HPersist::Remove();
}

template <class Item>
bool HBTreeMap<Item>::CanUnload() {
  const HObject* collection = NewCollection();
  return (!collection || collection->GetRefCount() == 0) && HPersist::CanUnload();
}
