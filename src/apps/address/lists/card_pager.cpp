#include "apps/address/lists/card_pager.h"

#include <algorithm>

#include "apps/address/card_access.h"
#include "foundation/values/named_table.h"
#include "objectdb/model/record.h"
#include "server/arguments.h"

namespace {

template <class Item>
Item MakeEntry(const HString& key, uint32_t oid = 0) {
  Item item;
  item.key = key;
  item.oid = oid;
  return item;
}

constexpr char kBook[] = "BID";

}  // namespace

template <class Item>
void HCardPager<Item>::SetProperty(const char* name, const HValue& value) {
  if (!name || !IsSameName(name, kBook)) return HBTreeCollection<Item>::SetProperty(name, value);
  book_ = value.IsEmpty() ? std::nullopt : std::optional(value.GetLong());
  this->DropPage();
}

template <class Item>
std::optional<int32_t> HCardPager<Item>::GetAskedBook() const {
  if (book_) return book_;
  const HProperty* asked = HCGIArgs::GetInstance().Find(kBook);
  return asked ? std::optional(asked->value.GetLong()) : std::nullopt;
}

template <class Item>
void HCardPager<Item>::CutPageFrom(const Range& range, HRecord* card, const char* key) {
  Begin(range);
  Item start = MakeEntry<Item>(range.begin);
  // Where a hidden card stands in the index is nobody's business either.
  if (card && AddressLogic::MayReadCard(*card)) {
    const Item entry = MakeEntry<Item>(card->GetProperty(key).GetString(), card->GetOID());
    if (IsInRange(entry)) start = entry;
  }

  Cursor cursor(*this->GetMap());
  cursor.Seek(start, start.oid, false);
  Cutter cutter(GetCapacity());
  Walk(cursor, cutter, false, true);
  this->page_ = cutter.GetPage();
  if (cutter.GetNext()) this->next_ = this->MakeMark(*cutter.GetNext());
  if (start.oid == 0) return;
  if (cursor.Seek(start, start.oid, false)) {
    cursor.Move(true);
  } else {
    cursor.SeekStart(true);
  }
  this->previous_ = FindHeadBefore(cursor);
}

template <class Item>
void HCardPager<Item>::CutLastPage(const Range& range) {
  Begin(range);
  Cursor cursor(*this->GetMap());
  SeekRangeEnd(cursor);
  Cutter cutter(GetCapacity(), Cutter::Until::kFull);
  Walk(cursor, cutter, true);
  this->page_ = cutter.GetPage();
  std::ranges::reverse(this->page_);
  this->previous_ = FindHeadBefore(cursor);
}

template <class Item>
void HCardPager<Item>::ComputeLast() {
  this->BuildPage();
  if (this->last_.IsSet() || !this->next_.IsSet()) return;
  Cursor cursor(*this->GetMap());
  SeekRangeEnd(cursor);
  this->last_ = FindHeadBefore(cursor);
}

template <class Item>
void HCardPager<Item>::Begin(const Range& range) {
  range_ = range;
  this->previous_ = this->next_ = this->last_ = Mark();
  this->GetMap()->SetCanDeactivate(true);
}

template <class Item>
size_t HCardPager<Item>::GetCapacity() const {
  return this->rows_ > 0 ? static_cast<size_t>(this->rows_) : Cutter::kAll;
}

template <class Item>
bool HCardPager<Item>::IsInRange(const Item& item) const {
  return item.Compare(MakeEntry<Item>(range_.begin)) >= 0 &&
         (range_.end.IsEmpty() || item.Compare(MakeEntry<Item>(range_.end)) < 0);
}

template <class Item>
void HCardPager<Item>::SeekRangeEnd(Cursor& cursor) const {
  if (!range_.end.IsEmpty() && cursor.Seek(MakeEntry<Item>(range_.end), 0, false)) {
    cursor.Move(true);
  } else {
    cursor.SeekStart(true);
  }
}

template <class Item>
void HCardPager<Item>::Walk(Cursor& cursor, Cutter& cutter, bool backward, bool counted) {
  const bool counts = counted && this->IsSearching();
  HDatabase* store = this->GetMap()->GetDatabase();
  for (; !cutter.IsDone() && cursor.Get() && IsInRange(*cursor.Get()); cursor.Move(backward)) {
    if (counts && this->search_limit_ != 0 && this->examined_ >= this->search_limit_) break;
    const Item item = *cursor.Get();
    bool newly_loaded = false;
    HRecord* card = AsRecord(store->GetObject(item.oid, &newly_loaded));
    if (!card) continue;
    const bool is_listed = Lists(*card);
    if (is_listed && counts) ++this->examined_;
    if (is_listed && Finds(*card)) {
      cutter.Take(item);
    } else if (newly_loaded) {
      card->Unload();
    }
  }
}

template <class Item>
typename HCardPager<Item>::Mark HCardPager<Item>::FindHeadBefore(Cursor& cursor) {
  Cutter cutter(static_cast<size_t>(std::max(this->rows_, 0)), Cutter::Until::kFull);
  Walk(cursor, cutter, true);
  return cutter.GetLast() ? this->MakeMark(*cutter.GetLast()) : Mark();
}

template class HCardPager<HAddressItem>;
template class HCardPager<HStringItem>;
