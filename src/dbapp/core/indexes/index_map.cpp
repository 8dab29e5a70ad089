/*
 * Gives the stored indexes their order and their handling of keys, and files records in them
 * through PutIntoIndex. A composite key arrives as a value that refers to a wrap; SetItemKey
 * copies the values out of it into the entry. Comparing two such entries loads the list of
 * switches, so a composite index must be bound to its definition before its first comparison.
 */
#include "dbapp/core/indexes/index_map.h"

#include "dbapp/core/indexes/sort_order.h"
#include "server/stored.h"

// The header declares these extern, so they must be instantiated here for the program to link.
template class HBTreeMap<HDBIndexItem>;
template class HBTreeMap<HDBCompositeIndexItem>;
template class HBTreeCollection<HDBIndexItem>;
template class HBTreeCollection<HDBCompositeIndexItem>;
template class HDBBaseRowSet<HDBIndexItem>;
template class HDBBaseRowSet<HDBCompositeIndexItem>;

void HDBIndexRowSet::SetProperty(const char* name, const HValue& value) {
  if (!name || !IsSameName(name, "Seek")) return IndexRowSet::SetProperty(name, value);
  GetMap()->SetEmptyKeyStarts(value.GetLong() == 0);
  DropPage();
}

int HDBIndexMap::CompareItems(const HDBIndexItem& a, const HDBIndexItem& b) const {
  return CompareSortValues(a.key, b.key, GetCollationLevel());
}

bool HDBIndexMap::HasSeveral(const HValue& key) {
  const HDBIndexItem wanted = MakeItem(key);
  Cursor cursor(*this);
  // Equal keys lie side by side, so one step from the entry found tells whether a second one has
  // the key. Past the last entry Get gives null and the answer is false.
  if (!cursor.Find(wanted, 0)) return false;
  cursor.Move(true);
  return cursor.Get() && CompareItems(*cursor.Get(), wanted) == 0;
}

bool HDBIndexMap::HasDuplicates() {
  HDBIndexItem previous;
  Cursor cursor(*this);
  for (cursor.SeekStart(false); const HDBIndexItem* item = cursor.Get(); cursor.Move(false)) {
    // Entries without a value never count as duplicates: keys empty, empty, 7, 7 give true only at
    // the second 7.
    if (!previous.key.IsEmpty() && CompareItems(previous, *item) == 0) return true;
    previous = *item;
  }
  return false;
}

void HDBCompositeIndexItemWrap::BuildFromRecord(HRecord& record, const HVector& entries) {
  values.clear();
  for (int32_t i = 0; i < entries.GetCount(); ++i) {
    const HValue entry = entries.GetAt(i);
    const char* property = entry.GetStringPointer();
    values.push_back(property ? record.GetProperty(property) : record.GetValueAt(entry.GetDWord()));
  }
}

HValue HDBCompositeIndexRowSet::CallMethod(const char* name, const HArgs& args) {
  if (!name || !IsSameName(name, "SetHead")) return IndexRowSet::CallMethod(name, args);
  HRecord* record = AsRecord(args[0].GetObject());
  const HVector* entries = AsVector(args[1].GetObject());
  if (record && entries) SetHead(*record, *entries);
  return HValue();
}

void HDBCompositeIndexRowSet::SetHead(HRecord& record, const HVector& entries) {
  // The key only refers to the wrap, so the wrap is a member and outlives this call.
  head_key_.BuildFromRecord(record, entries);
  SetProperty("Head", head_key_.AsKey());
}

HValues& HDBCompositeIndexMap::BoundList::Load(HDatabase* database) {
  if (HPersist* list = GetLoaded()) return static_cast<HValues&>(*list);
  HValues& list = Require(dynamic_cast<HValues*>(database->GetObject(GetOID())));
  SetObject(&list);
  return list;
}

void HDBCompositeIndexMap::SetSortFieldList(HValues& entries) {
  entries_.SetObject(&entries);
  SetModified();
}

void HDBCompositeIndexMap::SetSortReverseList(HValues& switches) {
  switches_.SetObject(&switches);
  SetModified();
}

void HDBCompositeIndexMap::ReadBody(HDatabaseBuffer& buffer) {
  RecordIndex::ReadBody(buffer);
  // Must read in the same order as WriteBody writes: entries first, then switches.
  entries_.Read(buffer);
  switches_.Read(buffer);
}

void HDBCompositeIndexMap::WriteBody(HDatabaseBuffer& buffer) const {
  RecordIndex::WriteBody(buffer);
  entries_.Write(buffer);
  switches_.Write(buffer);
}

int HDBCompositeIndexMap::CompareItems(const HDBCompositeIndexItem& a,
                                       const HDBCompositeIndexItem& b) const {
  return CompareCompositeKeys(a.key, b.key, switches_.Load(GetDatabase()), GetCollationLevel());
}

void HDBCompositeIndexMap::SetItemKey(HDBCompositeIndexItem& item, const HValue& key) const {
  const auto* wrap = dynamic_cast<HDBCompositeIndexItemWrap*>(key.GetObject());
  // A key that is no wrap becomes an empty list. CompareCompositeKeys then has nothing to compare
  // and finds it equal to any other key.
  item.key = wrap ? wrap->values : std::vector<HValue>();
  RefreshItemKey(item);
}

void HDBCompositeIndexMap::RefreshItemKey(HDBCompositeIndexItem& item) const {
  for (HValue& value : item.key) NormalizeKey(value);
}

bool HDBCompositeIndexRelation::Remove(const HValue& key, uint32_t oid) {
  if (key.GetObject()) return HRelationMap::Remove(key, oid);
  // The values must still be those under which the record was filed, or the key built from them
  // misses the entry. A record that can no longer be loaded gives false.
  HRecord* record = AsRecord(GetDatabase()->GetObject(oid));
  if (!record) return false;
  HDBCompositeIndexItemWrap present;
  present.BuildFromRecord(*record, GetSortFieldList());
  return HRelationMap::Remove(present.AsKey(), oid);
}

void dbapp::PutIntoIndex(HMap& index, HObject& record, const OldIndexKey& old_key,
                         const HValue& new_key) {
  const uint32_t id = record.GetOID();
  // With old key 5 and new key 7 the entry is moved. If nothing was found under 5, the next line
  // accepts an entry that is already under 7, and otherwise the record is added. An unchanged key
  // skips the move but is still added when it is missing. A new record goes straight to Add.
  if (old_key && *old_key != new_key && index.ChangeKey(*old_key, id, new_key)) return;
  if (old_key && index.Contains(new_key, id)) return;
  if (!index.Add(new_key, &record)) throw HServerException(kErrorInternal);
}
