#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

// Cuts one page out of a list. The list walks its places, whatever those are, and offers the ones
// that it shows, from the page's first on:
//
//   for (; !cutter.IsDone() && cursor.Get(); cursor.Move()) {
//     if (Shows(*cursor.Get())) cutter.Take(*cursor.Get());
//   }
//
// A walk back from a page ends with the first place of the page before: GetLast.
template <class Place>
class PageCutter {
 public:
  // In place of a number of rows.
  static constexpr size_t kAll = SIZE_MAX;
  // How far the walk goes: to the place behind the page, or only until the page is full.
  enum class Until { kNextPage, kFull };

  explicit PageCutter(size_t rows, Until until = Until::kNextPage) : rows_(rows), until_(until) {}

  bool IsDone() const { return until_ == Until::kFull ? IsFull() : next_.has_value(); }
  bool IsFull() const { return page_.size() >= rows_; }

  // Whether the place is on the page. The first one that is not begins the next page.
  bool Take(const Place& place) {
    if (!IsFull()) {
      page_.push_back(place);
      return true;
    }
    if (!next_) next_ = place;
    return false;
  }

  const std::vector<Place>& GetPage() const { return page_; }
  // The last place that was taken.
  std::optional<Place> GetLast() const {
    return page_.empty() ? std::nullopt : std::optional(page_.back());
  }
  // Where the next page begins; nothing without one.
  const std::optional<Place>& GetNext() const { return next_; }

 private:
  size_t rows_;
  Until until_;
  std::vector<Place> page_;
  std::optional<Place> next_;
};
