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
std::optional<Item> HCardPager<Item>::FindEntry(HRecord* card, const char* key) {
  // Where a hidden card stands in the index is nobody's business either.
  if (!card || !MayBeHead(card)) return std::nullopt;
  return MakeEntry<Item>(card->GetProperty(key).GetString(), card->GetOID());
}

template <class Item>
void HCardPager<Item>::CutPageFrom(const Range& range, const std::optional<Item>& first) {
  Begin(range);
  const Item start = first && IsInRange(*first) ? *first : MakeEntry<Item>(range.begin);

  Cursor cursor(*this->GetMap());
  this->SeekPlace(cursor, start, false);
  Cutter cutter(GetCapacity());
  const std::optional<Item> rest = Walk(cursor, cutter, false, this->examined_);
  this->page_ = cutter.GetPage();
  if (rest) this->rest_ = FindStop(*rest, cursor, false);
  if (cutter.GetNext()) this->next_ = this->MakeMark(*cutter.GetNext());
  if (start.oid == 0) return;
  if (this->SeekPlace(cursor, start, false)) {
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
  int32_t examined = 0;
  Walk(cursor, cutter, true, examined);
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
  this->previous_ = this->next_ = this->last_ = this->rest_ = Mark();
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
std::optional<Item> HCardPager<Item>::Walk(Cursor& cursor, Cutter& cutter, bool backward,
                                           int32_t& examined) {
  HDatabase* store = this->GetMap()->GetDatabase();
  int32_t unlisted = 0;
  std::optional<Item> last;
  for (; !cutter.IsDone() && cursor.Get() && IsInRange(*cursor.Get()); cursor.Move(backward)) {
    const Item item = *cursor.Get();
    bool newly_loaded = false;
    HRecord* card = AsRecord(store->GetObject(item.oid, &newly_loaded));
    if (!card) continue;
    const bool is_listed = Lists(*card);
    const bool is_over = this->IsLimitReached(is_listed ? examined : unlisted++);
    if (is_listed && this->IsSearching() && !is_over) ++examined;
    if (is_listed && !is_over && Finds(*card)) {
      cutter.Take(item);
    } else if (newly_loaded) {
      card->Unload();
    }
    if (is_over) return backward ? last : item;
    last = item;
  }
  return std::nullopt;
}

template <class Item>
typename HCardPager<Item>::Mark HCardPager<Item>::FindStop(const Item& stop, Cursor& cursor,
                                                           bool backward) {
  Mark mark = this->MakeStop(stop);
  for (; !mark.IsSet() && cursor.Get() && IsInRange(*cursor.Get()); cursor.Move(backward))
    mark = this->MakeStop(*cursor.Get());
  return mark;
}

template <class Item>
typename HCardPager<Item>::Mark HCardPager<Item>::FindHeadBefore(Cursor& cursor) {
  Cutter cutter(static_cast<size_t>(std::max(this->rows_, 0)), Cutter::Until::kFull);
  int32_t examined = 0;
  const std::optional<Item> rest = Walk(cursor, cutter, true, examined);
  if (rest) return FindStop(*rest, cursor, true);
  return cutter.GetLast() ? this->MakeMark(*cutter.GetLast()) : Mark();
}

template <class Item>
bool HCardPager<Item>::MayBeHead(HObject* card) {
  return AddressLogic::MayReadCard(*AsRecord(card));
}

template class HCardPager<HAddressItem>;
template class HCardPager<HStringItem>;
