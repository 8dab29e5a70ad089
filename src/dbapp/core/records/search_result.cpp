#include "dbapp/core/records/search_result.h"

#include <algorithm>

#include "dbapp/core/indexes/sort_order.h"
#include "dbapp/core/records/records.h"
#include "server/stored.h"

HDBSearchResultCollection::HDBSearchResultCollection(HTarget& root, RecordOrder order)
    : root_(&root), order_(std::move(order)) {}

HDBSearchResultCollection& HDBSearchResultCollection::Create(HTarget& root,
                                                             const RecordOrder& order) {
  return Make<HDBSearchResultCollection>(root, order);
}

void HDBSearchResultCollection::AddRecords(HIterator& records) {
  const std::ptrdiff_t known = std::ssize(entries_);
  while (records.HasNext()) {
    auto* record = dynamic_cast<HDBRecord*>(records.Next());
    if (!record) continue;
    entries_.push_back({order_.GetSortValue(*record), record->GetNumber(), record->GetOID()});
  }
  std::stable_sort(entries_.begin() + known, entries_.end(),
                   [this](const auto& a, const auto& b) { return IsBefore(a, b); });
  page_.reset();
}

bool HDBSearchResultCollection::IsBefore(const HDBSearchResult& a, const HDBSearchResult& b) const {
  int order = CompareSortValues(a.sort_value, b.sort_value);
  if (order == 0) order = a.oid < b.oid ? -1 : a.oid > b.oid;
  return order_.ascending ? order < 0 : order > 0;
}

HView HDBSearchResultCollection::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kCollection) return static_cast<HCollection*>(this);
  return HObject::GetInterface(kind);
}

HValue HDBSearchResultCollection::GetProperty(const char* name) {
  struct Mark {
    std::optional<size_t> Page::*place;
    uint32_t HDBSearchResult::*part;
  };
  static constexpr Named<Mark> kMarks[] = {
      {"Prev", {&Page::previous, &HDBSearchResult::number}},
      {"PID", {&Page::previous, &HDBSearchResult::oid}},
      {"Next", {&Page::next, &HDBSearchResult::number}},
      {"NID", {&Page::next, &HDBSearchResult::oid}},
  };
  if (const Mark* mark = FindNamed(kMarks, name)) {
    const std::optional<size_t> place = GetPage().*mark->place;
    return place ? HValue(entries_[*place].*mark->part) : HValue();
  }
  return name && IsSameName(name, "HitCount") ? HValue(GetCount()) : HValue();
}

void HDBSearchResultCollection::SetProperty(const char* name, const HValue& value) {
  const auto change = [this]<class T>(T& setting, const T& wanted) {
    if (std::exchange(setting, wanted) != wanted) page_.reset();
  };
  if (!name) return;
  if (IsSameName(name, "Rows")) change(rows_, value.GetLong());
  if (IsSameName(name, "Head")) change(head_, value);
  if (IsSameName(name, "HID")) change(head_id_, value);
}

size_t HDBSearchResultCollection::FindHead() const {
  if (head_.IsEmpty() && head_id_.IsEmpty()) return 0;
  const uint32_t before_all = order_.ascending ? 0 : UINT32_MAX;
  const HDBSearchResult head{head_, 0, head_id_.IsEmpty() ? before_all : head_id_.GetDWord()};
  const auto first =
      std::ranges::find_if(entries_, [&](const auto& entry) { return !IsBefore(entry, head); });
  return first != entries_.end() ? static_cast<size_t>(first - entries_.begin()) : 0;
}

const HDBSearchResultCollection::Page& HDBSearchResultCollection::GetPage() {
  if (page_) return *page_;
  page_ = Page();
  Page& page = *page_;
  if (rows_ < 0) return page;
  const size_t rows = rows_ != 0 ? static_cast<size_t>(rows_) : entries_.size();
  page.begin = FindHead();
  page.end = std::min(page.begin + rows, entries_.size());
  if (page.begin > 0) page.previous = page.begin - std::min(page.begin, rows);
  if (page.end < entries_.size()) page.next = page.end;
  return page;
}

HIterator* HDBSearchResultCollection::GetIterator() {
  position_ = GetPage().begin;
  return this;
}

HObject* HDBSearchResultCollection::Next() {
  return &Require(HasNext() ? FindRecord(entries_[position_++].number) : nullptr);
}

HObject* HDBSearchResultCollection::FindRecord(uint32_t number) const {
  HTarget* root = AsTarget(root_.Get());
  return root ? FindLibraryRecord(*root, number) : nullptr;
}

HObject* HDBSearchResultCollection::GetByOID(uint32_t number) {
  HObject* record = FindRecord(number);
  return Contains(record) ? record : nullptr;
}

HDBSearchResultCollection::Entries::iterator HDBSearchResultCollection::Find(HObject* record) {
  if (!AsRecord(record)) return entries_.end();
  return std::ranges::find(entries_, record->GetOID(), &HDBSearchResult::oid);
}

bool HDBSearchResultCollection::Remove(HObject* record) {
  const auto entry = Find(record);
  if (entry == entries_.end()) return false;
  Erase(entry, entry + 1);
  return true;
}

bool HDBSearchResultCollection::RemoveHead() {
  if (!IsEmpty()) Erase(entries_.begin(), entries_.begin() + 1);
  return true;
}

bool HDBSearchResultCollection::RemoveTail() {
  if (!IsEmpty()) Erase(entries_.end() - 1, entries_.end());
  return true;
}

void HDBSearchResultCollection::Erase(Entries::iterator first, Entries::iterator last) {
  entries_.erase(first, last);
  page_.reset();
}

bool HDBStringBinarySearchTree::Insert(const HString& text) {
  if (repeats_ == Repeats::kRefuse && Contains(text)) return false;
  texts_.insert(std::upper_bound(texts_.begin(), texts_.end(), text), text);
  return true;
}

bool HDBStringBinarySearchTree::Contains(const HString& text) const {
  return std::binary_search(texts_.begin(), texts_.end(), text);
}

const HString* HDBStringBinarySearchTree::GetAt(int32_t index) const {
  return index >= 0 && index < GetCount() ? &texts_[static_cast<size_t>(index)] : nullptr;
}
