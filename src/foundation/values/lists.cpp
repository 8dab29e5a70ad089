#include "foundation/values/lists.h"

#include <algorithm>
#include <vector>

#include "foundation/text/text_checks.h"

namespace {

const HString kEmptyText;

// Whether one text stands before another in a sorted list.
struct TextOrder {
  bool ascending;
  bool ignore_case;

  bool operator()(const HString& a, const HString& b) const {
    const int order = ignore_case ? a.CompareNoCase(b) : a.Compare(b);
    return ascending ? order < 0 : order > 0;
  }
};

}  // namespace

HStringList::Position HStringList::AddHead(const char* text, int length) {
  return HList::AddHead(HString(text, length));
}
HStringList::Position HStringList::AddTail(const char* text, int length) {
  return HList::AddTail(HString(text, length));
}
HStringList::Position HStringList::InsertBefore(Position position, const char* text, int length) {
  return HList::InsertBefore(position, HString(text, length));
}
HStringList::Position HStringList::InsertAfter(Position position, const char* text, int length) {
  return position ? HList::InsertAfter(position, HString(text, length)) : AddTail(text, length);
}

HStringList::Position HStringList::AddLong(int32_t number) {
  return AddTail(HString::Formatted("%ld", number));
}

HStringList::Position HStringList::FindText(const char* text, Position start) const {
  return Find(std::string_view(text ? text : ""), start);
}

const HString& HStringList::GetNextOrEmpty(Position& position) const {
  return position ? GetNext(position) : kEmptyText;
}

int32_t HStringList::GetNextNumber(Position& position, int32_t default_number) const {
  const HString& text = GetNextOrEmpty(position);
  return IsDigits(text) ? HValue(text).GetLong() : default_number;
}

const HString& HStringList::GetAtOrEmpty(int32_t index) const {
  const Position position = FindIndex(index);
  return position ? position->element : kEmptyText;
}

HStringList::Position HStringList::FindSortedPosition(const HString& key, bool ascending,
                                                      bool ignore_case) const {
  return std::upper_bound(begin(), end(), key, TextOrder{ascending, ignore_case}).GetPosition();
}

void HStringList::Sort(bool ascending, bool ignore_case) {
  std::vector<Position> nodes;
  nodes.reserve(static_cast<size_t>(GetCount()));
  for (Position node = GetHeadPosition(); node; node = node->next) nodes.push_back(node);
  std::ranges::stable_sort(nodes,
                           [order = TextOrder{ascending, ignore_case}](Position a, Position b) {
                             return order(a->element, b->element);
                           });
  for (const Position node : nodes) {
    Unlink(node);
    Link(node, nullptr);
  }
}
