/*
 * Provides the default walk over a vector and the storage of call arguments. IndexIterator copies
 * the values when it is made and asks the live vector only which of them are gone, so removals do
 * not shift the walk.
 */
#include "foundation/values/vector.h"

#include <algorithm>
#include <utility>

#include "foundation/exception.h"

namespace {

class IndexIterator final : public HVectorIterator {
 public:
  explicit IndexIterator(const HVector& vector) : vector_(vector) {
    for (int32_t i = 0; i < vector.GetCount(); ++i) values_.push_back(vector.GetAt(i));
  }

  bool HasNext() override {
    while (next_ < values_.size() && IsRemoved(values_[next_])) ++next_;
    return next_ < values_.size();
  }
  HValue Next() override {
    if (!HasNext()) throw HInvalidArgumentException();
    return values_[next_++];
  }

 private:
  bool IsRemoved(const HValue& value) const {
    const int32_t count = vector_.GetCount();
    // While the vector has not shrunk, nothing counts as removed and the search is saved. The
    // search goes by equality, so a value is still met as long as an equal one remains.
    if (static_cast<size_t>(count) >= values_.size()) return false;
    for (int32_t i = 0; i < count; ++i) {
      if (vector_.GetAt(i) == value) return false;
    }
    return true;
  }

  const HVector& vector_;
  std::vector<HValue> values_;
  size_t next_ = 0;
};

}  // namespace

std::unique_ptr<HVectorIterator> HVector::GetIterator() const {
  return std::make_unique<IndexIterator>(*this);
}

HArgs::HArgs(std::initializer_list<HValue> values) : values_(values) {}

void HArgs::AddValue(HValue value) { values_.push_back(std::move(value)); }
void HArgs::RemoveAll() { values_.clear(); }

bool HArgs::Contains(const HValue& value) const {
  return std::ranges::find(values_, value) != values_.end();
}
