#include "foundation/values/vector.h"

#include <algorithm>

#include "foundation/exception.h"

namespace {

class IndexIterator final : public HVectorIterator {
 public:
  explicit IndexIterator(const HVector& vector) : vector_(vector) {}

  bool HasNext() override { return index_ < vector_.GetCount(); }
  HValue Next() override {
    if (!HasNext()) throw HInvalidArgumentException();
    return vector_.GetAt(index_++);
  }

 private:
  const HVector& vector_;
  int32_t index_ = 0;
};

}  // namespace

std::unique_ptr<HVectorIterator> HVector::GetIterator() const {
  return std::make_unique<IndexIterator>(*this);
}

bool HArgs::Contains(const HValue& value) const {
  return std::ranges::find(values_, value) != values_.end();
}
