#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "apps/address/lists/card_pager.h"
#include "apps/address/lists/card_search.h"
#include "foundation/values/search_condition.h"

// How pages list and search an index of readings, its "RowSet". Beside what every collection has
// they set:
//
//   "Head"       0 for all cards, 1 to 10 for a row of kana, 11 to 55 for one kana, 56 for Latin
//                letters. A search goes through the whole index.
//   "First"      the card that the page starts at, as "Prev" and "Next" tell it; -1 for the last
//                page, whose "Prev" is its own first card when there is no other before it
//   "Company"    the index holds companies
//   "Mail"       only cards with a mail address
//   "SearchAll"  a search combines persons with their companies (see CardSearch)
//   "BID"        the cards of a book, of the public part for 0, of all for -1
//
// Only cards that the user may read are listed. A list that is not told its "BID" takes the
// request's argument of that name; without either, lists show the public part and searches all.
// With "Rows" below 0 the page holds the cards whose key is "Head", without any filter.
class HAddressCollection : public HCardPager<HAddressItem> {
 public:
  using HCardPager::HCardPager;

  void SetProperty(const char* name, const HValue& value) override;
  // "SearchExpr" is a query: "OR", and "Conditions" with "IID", "Expr" and "Text" each.
  bool SetObject(const char* name, HObject* object) override;

  bool Match(HObject* object) override;

 protected:
  void BuildPage() override;
  bool Lists(HRecord& card) override;
  bool Finds(HRecord& card) override { return !IsSearching() || Match(&card); }
  HValue GetKeyValue(const HAddressItem& item) override { return item.oid; }
  bool MatchProperty(HObject* object, const HString& name, const HString& word) override;

 private:
  // Nothing for a code that stands for no range.
  static std::optional<Range> GetRange(int32_t code);
  void BuildSearchPage();
  void CutCards(const Range& range);
  address::CardSearch& GetSearch();

  HValue first_;
  bool of_companies_ = false;
  bool with_mail_ = false;
  bool search_all_ = false;
  std::vector<HSearchCondition> conditions_;
  std::optional<address::CardSearch> search_;
};

// How pages list the companies whose name begins like "Head", in the book that "BID" names
// in the same way, or else the public part. The request's words for legal forms are cut off as they
// are for a name. A page starts at the company "HID" ("PID" and "NID" tell those of the pages
// around it; -1 is the last page) and holds "Rows" companies, or all of them for none. "Size"
// counts them.
class HAddressCompanyCollection : public HCardPager<HStringItem> {
 public:
  using HCardPager::HCardPager;

  HValue GetProperty(const char* name) override;

 protected:
  void BuildPage() override;
  bool Lists(HRecord& card) override;
};
