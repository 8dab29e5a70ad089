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

  // The card that a page begins at: `key` names the property that it is filed under.
  struct First {
    HRecord* card = nullptr;
    const char* key;
    // A search has stopped here, and told nobody of the card (see PageHead).
    bool was_sealed = false;
  };
  // Fills the page with "Rows" cards, or all for none, and notes the heads of the pages around it.
  // It starts at the card, if that is one of the range which the user may read. Else it starts
  // where the range does.
  void CutPageFrom(const Range& range, const First& first);
  // The same with the range's last cards.
  void CutLastPage(const Range& range);

  void ComputeLast() override;
  bool MayBeHead(HObject* card) override;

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
  // last of them. A search adds the cards that it examines to `examined`, and answers the card at
  // which its limit has ended it. It passes over no more cards that the page must not list.
  std::optional<Item> Walk(Cursor& cursor, Cutter& cutter, bool backward, int32_t& examined);
  // The head of the page that ends at the cursor.
  Mark FindHeadBefore(Cursor& cursor);

  Range range_;
  std::optional<int32_t> book_;
};

extern template class HCardPager<HAddressItem>;
extern template class HCardPager<HStringItem>;
