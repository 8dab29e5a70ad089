#include "apps/address/lists/card_collections.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "apps/address/card_access.h"
#include "apps/address/card_keys.h"
#include "apps/address/card_records.h"
#include "apps/address/cards.h"
#include "apps/address/members.h"
#include "server/arguments.h"
#include "server/stored.h"

using namespace address;

namespace {

constexpr int32_t kAllBooks = -1;

// Keys spell readings in half-width katakana. Where each row begins, and where the last one ends.
constexpr int kKanaRows[] = {U'ｱ', U'ｶ', U'ｻ', U'ﾀ', U'ﾅ', U'ﾊ', U'ﾏ', U'ﾔ', U'ﾗ', U'ﾜ', U'ﾞ'};
constexpr int32_t kAllCards = 0;
constexpr int32_t kLastKanaRow = 10;
constexpr int32_t kFirstKana = 11;
constexpr int32_t kLatinLetters = 56;
// Single kana by their place in the table of five columns, which has two gaps in the row of ﾔ.
constexpr std::u32string_view kKana = U"ｱｲｳｴｵｶｷｸｹｺｻｼｽｾｿﾀﾁﾂﾃﾄﾅﾆﾇﾈﾉﾊﾋﾌﾍﾎﾏﾐﾑﾒﾓﾔ ﾕ ﾖﾗﾘﾙﾚﾛ";
static_assert(kFirstKana + kKana.size() == kLatinLetters);

HString Spell(int character) {
  HString text;
  text.AssignChar(character);
  return text;
}

std::vector<HSearchCondition> ReadConditions(HCollection* stored) {
  std::vector<HSearchCondition> conditions;
  for (HListWalk walk(stored); HObject* condition = walk.Next();) {
    const int32_t operation = condition->GetProperty("Expr").GetLong();
    if (operation == 0) continue;
    const HValue subject = condition->GetProperty("IID");
    const bool is_item = subject.GetType() == HValue::kLong;
    conditions.push_back({.name = is_item ? HString() : subject.GetString(),
                          .field = is_item ? subject.GetLong() : 0,
                          .operation = operation,
                          .value = condition->GetProperty("Text")});
  }
  return conditions;
}

bool IsInBook(HRecord& card, int32_t book_id) {
  return book_id >= 0 && GetBookId(card) == static_cast<uint32_t>(book_id);
}

}  // namespace

void HAddressCollection::SetProperty(const char* name, const HValue& value) {
  static constexpr Named<bool HAddressCollection::*> kFlags[] = {
      {"Company", &HAddressCollection::of_companies_},
      {"Mail", &HAddressCollection::with_mail_},
      {"SearchAll", &HAddressCollection::search_all_},
  };
  if (const auto* flag = FindNamed(kFlags, name)) {
    this->** flag = value.GetLong() != 0;
  } else if (name && IsSameName(name, "First")) {
    first_ = value;
  } else {
    return HCardPager::SetProperty(name, value);
  }
  search_.reset();
  DropPage();
}

bool HAddressCollection::SetObject(const char* name, HObject* object) {
  if (!HCardPager::SetObject(name, object)) return false;
  HCollection* stored = object ? AsCollection(object->GetObject("Conditions")) : nullptr;
  conditions_ = ReadConditions(stored);
  if (stored) match_all_ = !HasFlag(*object, "OR");
  // A search runs only when it has somewhere to look.
  if (object) items_.names.emplace_back(" ");
  return true;
}

std::optional<HAddressCollection::Range> HAddressCollection::GetRange(int32_t code) {
  if (code == kAllCards) return Range();
  if (code == kLatinLetters) return Range{"A", "{"};
  if (code < kAllCards || code > kLatinLetters) return std::nullopt;
  if (code <= kLastKanaRow) return Range{Spell(kKanaRows[code - 1]), Spell(kKanaRows[code])};
  const auto kana = static_cast<int>(kKana[static_cast<size_t>(code - kFirstKana)]);
  if (kana == ' ') return std::nullopt;
  return Range{Spell(kana), Spell(kana + 1)};
}

void HAddressCollection::BuildPage() {
  if (IsSearching()) return BuildSearchPage();
  if (!page_.empty() || rows_ == 0) return;
  previous_ = next_ = last_ = Mark();
  if (rows_ < 0) {
    page_ = GetMap()->ListKey(head_.key.GetString());
  } else if (const std::optional<Range> range = GetRange(head_.key.GetLong())) {
    CutCards(*range);
  }
}

void HAddressCollection::BuildSearchPage() {
  if (std::exchange(is_loaded_, true) || !page_.empty()) return;
  previous_ = next_ = last_ = Mark();
  if (rows_ < 0 || items_.HasNone() || (expression_.Get() && conditions_.empty())) return;
  ParseSearchText();
  search_.reset();
  CutCards(Range());
}

void HAddressCollection::CutCards(const Range& range) {
  if (first_.GetLong() == kLastPage) {
    CutLastPage(range);
    if (!previous_.IsSet() && !page_.empty()) previous_ = MakeMark(page_.front());
    return;
  }
  const Mark head{{}, first_};
  if (const auto place = OpenSealed(head)) return CutPageFrom(range, place);
  const uint32_t id = head.GetOID();
  HRecord* first = nullptr;
  if (id != 0)
    first = of_companies_ ? AddressLogic::FindCard(id) : AddressLogic::FindPersonCard(id);
  CutPageFrom(range, FindEntry(first, kKey));
}

bool HAddressCollection::Lists(HRecord& card) {
  const int32_t book_id = GetAskedBook().value_or(IsSearching() ? kAllBooks : 0);
  if (book_id != kAllBooks && !IsInBook(card, book_id)) return false;
  if (with_mail_ && !HasValue(card, "Mail")) return false;
  return AddressLogic::MayReadCard(card);
}

bool HAddressCollection::Match(HObject* object) {
  HRecord* card = AsRecord(object);
  if (!card) return false;
  // The card must outlast what the search frees of its relations.
  const HObjectPointer in_use(card);
  if (!expression_.Get()) return HSearch::Match(card);
  const auto holds = [&](const HSearchCondition& each) { return GetSearch().Meets(*card, each); };
  return match_all_ ? std::ranges::all_of(conditions_, holds)
                    : std::ranges::any_of(conditions_, holds);
}

bool HAddressCollection::MatchProperty(HObject* object, const HString& name, const HString& word) {
  const std::optional<bool> found = GetSearch().HasWord(*AsRecord(object), name, word);
  return found ? *found : HSearch::MatchProperty(object, name, word);
}

CardSearch& HAddressCollection::GetSearch() {
  if (!search_) {
    search_.emplace(CardSearch::Scope{.of_companies = of_companies_,
                                      .combined = search_all_,
                                      .lists = [this](HRecord& card) { return Lists(card); }});
  }
  return *search_;
}

HValue HAddressCompanyCollection::GetProperty(const char* name) {
  if (!name || !IsSameName(name, "Size")) return HCardPager::GetProperty(name);
  BuildPage();
  return GetCount();
}

void HAddressCompanyCollection::BuildPage() {
  if (!page_.empty()) return;
  HString beginning;
  if (!AddressLogic::MakeNameKey(head_.key.GetString(), HCGIArgs::GetInstance(), true, beginning)) {
    return;
  }
  // No text holds the highest byte.
  const Range range{beginning, beginning + "\xFF"};
  const int32_t first = rows_ > 0 ? head_.oid.GetLong() : 0;
  if (first == kLastPage) return CutLastPage(range);
  HRecord* card = first ? AddressLogic::FindCard(static_cast<uint32_t>(first)) : nullptr;
  CutPageFrom(range, FindEntry(card, kNameKey));
}

bool HAddressCompanyCollection::Lists(HRecord& card) {
  return IsInBook(card, GetAskedBook().value_or(0)) && AddressLogic::MayReadCard(card);
}
