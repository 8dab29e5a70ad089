#include "objectdb/search/page_head.h"

#include <string_view>

namespace {

PageHeadSeal& GetSeal() {
  static PageHeadSeal seal;
  return seal;
}

}  // namespace

void SetPageHeadSeal(const PageHeadSeal& seal) { GetSeal() = seal; }

PageHead PageHead::Seal() const {
  if (!IsSet() || !GetSeal().seal) return {};
  return {{}, GetSeal().seal(oid.GetString() + " " + key.GetString())};
}

PageHead PageHead::Open() const {
  if (oid.GetType() != HValue::kString || oid.IsEmpty() || !GetSeal().open) return *this;
  const HString opened = GetSeal().open(oid.GetString());
  const std::string_view text = opened.View();
  const size_t blank = text.find(' ');
  if (blank == text.npos) return *this;
  return {HValue::FromText(text.substr(blank + 1)), HValue::FromText(text.substr(0, blank))};
}
