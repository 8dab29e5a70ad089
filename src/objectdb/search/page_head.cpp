#include "objectdb/search/page_head.h"

namespace {

PageHeadSeal& GetSeal() {
  static PageHeadSeal seal;
  return seal;
}

}  // namespace

void SetPageHeadSeal(const PageHeadSeal& seal) { GetSeal() = seal; }

PageHead PageHead::Seal(std::string_view entry) {
  constexpr size_t kMostBytes = 240;
  if (entry.size() > kMostBytes || !GetSeal().seal) return {};
  return {{}, GetSeal().seal(entry)};
}

std::optional<HString> PageHead::Open() const {
  if (oid.GetType() != HValue::kString || oid.IsEmpty() || !GetSeal().open) return std::nullopt;
  const HString entry = GetSeal().open(oid.GetString());
  return entry.IsEmpty() ? std::nullopt : std::optional(entry);
}
