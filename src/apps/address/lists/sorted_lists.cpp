#include "apps/address/lists/sorted_lists.h"

#include <optional>

#include "apps/address/card_records.h"
#include "objectdb/trees/btree_items.h"

namespace {

struct Order {
  const char* property;
  bool (*is_key)(const HValue& value);
  bool (*goes_before)(const HValue& added, const HValue& member);
};

bool IsNotEmpty(const HValue& value) { return !value.IsEmpty(); }

HAddressItem MakeItem(const HValue& key) {
  HAddressItem item;
  item.SetKey(key);
  return item;
}

constexpr Order kByReading = {address::kKey, IsNotEmpty, [](const HValue& a, const HValue& b) {
                                return MakeItem(a).Compare(MakeItem(b)) < 0;
                              }};
constexpr Order kByCompanyKey = {"CompanyKey", IsNotEmpty,
                                 [](const HValue& a, const HValue& b) { return a.Compare(b) < 0; }};
constexpr Order kNewestFirst = {
    HAddressDateList::kDate, [](const HValue& value) { return value.GetDate().IsValid(); },
    [](const HValue& a, const HValue& b) { return a.GetDate() >= b.GetDate(); }};

// Where the object belongs; nothing when it has no key.
std::optional<int32_t> FindPlace(HContainerList& list, HObject* object, const Order& order) {
  const HValue key = object ? object->GetProperty(order.property) : HValue();
  if (!order.is_key(key)) return std::nullopt;
  int32_t place = 0;
  for (HCollectionItem& item : list.GetItems()) {
    HObject* member = item.Resolve(list.GetDatabase());
    const HValue other = member ? member->GetProperty(order.property) : HValue();
    if (order.is_key(other) && order.goes_before(key, other)) break;
    ++place;
  }
  return place;
}

}  // namespace

bool HAddressPersonList::Add(HObject* person) {
  const auto place = FindPlace(*this, person, kByReading);
  return place && InsertAt(*place, person);
}

bool HAddressCompanyList::Add(HObject* company) {
  const auto place = FindPlace(*this, company, kByCompanyKey);
  return place && InsertAt(*place, company);
}

bool HAddressDateList::Add(HObject* entry) {
  const auto place = FindPlace(*this, entry, kNewestFirst);
  return place && InsertAt(*place, entry);
}
