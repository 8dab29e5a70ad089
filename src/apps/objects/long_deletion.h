#pragma once

#include <cstdint>
#include <initializer_list>
#include <vector>

// Deletions that may take longer than a request has: of many elements, or of folders with all in
// them.
namespace deletion {

// With kOneMinute the work stops a minute after the request began with it, and another request goes
// on.
enum class Budget { kUnlimited, kOneMinute };
enum class Progress { kRefused, kDone, kRemains };

// One of a request's long deletions, kept as its page state: the deadline and the count are those
// of all its steps. Every kErrorInternal elements it commits and closes the stores, which ends all
// stored objects; so no request holds more than that in memory, or the stores for longer.
class LongDeletion {
 public:
  // The stores are opened before each element, in this order: after a commit a request cannot start
  // again to get the order right. kErrorInternal for one that does not open.
  explicit LongDeletion(std::initializer_list<const char*> stores = {}) : stores_(stores) {}

  // Takes the ids that it has dealt with from the front of the list. `remove` answers whether there
  // was such an element. An empty list is refused.
  template <class Remove>
  Progress DeleteListed(std::vector<uint32_t>& ids, Budget budget, Remove remove) {
    if (ids.empty()) return Progress::kRefused;
    auto next = ids.begin();
    for (; next != ids.end() && MayGoOn(budget); ++next) {
      if (remove(*next)) CountElement();
    }
    ids.erase(ids.begin(), next);
    return ids.empty() ? Progress::kDone : Progress::kRemains;
  }

  // Deletes what `find_next` answers, until that is 0. An element that `remove` cannot delete ends
  // the work as refused.
  template <class FindNext, class Remove>
  Progress DeleteAll(Budget budget, FindNext find_next, Remove remove) {
    while (const uint32_t id = find_next()) {
      if (!MayGoOn(budget)) return Progress::kRemains;
      if (!remove(id)) return Progress::kRefused;
      CountElement();
    }
    return Progress::kDone;
  }

 private:
  bool MayGoOn(Budget budget) const;
  void CountElement();

  const std::vector<const char*> stores_;
  const int64_t deadline_ = GetDeadline();
  int32_t count_ = 0;

  static int64_t GetDeadline();
};

}  // namespace deletion
