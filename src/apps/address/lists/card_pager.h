#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "objectdb/search/page_cutter.h"
#include "objectdb/trees/string_maps.h"

class HRecord;

extern template class HBTreeMap<HAddressItem>;
extern template class HBTreeCollection<HAddressItem>;

// Cuts pages out of a range of an index of cards, always in the order of the keys. A walk tests the
// range's end before it loads a card and frees the cards that it does not show, so a page costs
// what it passes over, whatever the size of the index.
template <class Item>
class HCardPager : public HBTreeCollection<Item> {
 public:
  using HBTreeCollection<Item>::HBTreeCollection;

  // "BID" is the book whose cards are listed, before the request's argument of that name.
  void SetProperty(const char* name, const HValue& value) override;

 protected:
  using Mark = typename HBTreeCollection<Item>::Mark;

  // In place of the id of a page's first card.
  static constexpr int32_t kLastPage = -1;

  // The keys from `begin` up to `end`, without that. An empty one sets no bound.
  struct Range {
    HString begin = {};
    HString end = {};
  };

  // What a class of lists decides: whether the user is shown the card at all, and whether it is one
  // that he asks for.
  virtual bool Lists(HRecord& card) = 0;
  virtual bool Finds(HRecord&) { return true; }

  // Fills the page with "Rows" cards, or all for none, and notes the heads of the pages around it.
  // It starts at the entry, or where that has stood, if it lies in the range. Else it starts where
  // the range does.
  void CutPageFrom(const Range& range, const std::optional<Item>& first);
  // The same with the range's last cards.
  void CutLastPage(const Range& range);
  // The entry of a card that the user may read; `key` names the property that it is filed under.
  std::optional<Item> FindEntry(HRecord* card, const char* key);

  void ComputeLast() override;
  bool MayBeHead(HObject* card) override;
  // Links name cards by their ids alone.
  bool IsFoundByKeyAlone() override { return false; }

  // What "BID" asks for: of this list, or else of the request. Nothing when neither tells.
  std::optional<int32_t> GetAskedBook() const;

 private:
  using Cursor = HBTreeCursor<Item>;
  using Cutter = PageCutter<Item>;

  void Begin(const Range& range);
  size_t GetCapacity() const;
  bool IsInRange(const Item& item) const;
  void SeekRangeEnd(Cursor& cursor) const;
  // Offers the entries of the range that a page shows, from the cursor on, which ends behind the
  // last of them. A search adds the cards that it examines to `examined`. When its limit has ended
  // it, it answers the card at which the page begins that goes on from there: the next one, or
  // backward the last that was examined. It passes over no more cards that the page must not list.
  std::optional<Item> Walk(Cursor& cursor, Cutter& cutter, bool backward, int32_t& examined);
  // The head of the page that goes on where a walk has stopped: the next one in its direction that
  // a link can name.
  Mark FindStop(const Item& stop, Cursor& cursor, bool backward);
  // The head of the page that ends at the cursor.
  Mark FindHeadBefore(Cursor& cursor);

  Range range_;
  std::optional<int32_t> book_;
};

extern template class HCardPager<HAddressItem>;
extern template class HCardPager<HStringItem>;
