#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "foundation/values/vector.h"
#include "script/page_value.h"

class HIterator;

// The number that the row of a table may have. A page that fails in a loop over such rows tells it.
inline constexpr char kRowNumber[] = "_Row";

// What pages do with objects by name. Reading is lenient: of what is no object there is nothing to
// read.

// Names that begin with "_" are the objects' own: passwords and the like. Pages cannot read them.
constexpr bool IsHiddenName(std::string_view name) { return name.starts_with('_'); }

// The property of that name, else the child, else the relation. Every object also has an "OID", and
// a list a "Count", unless it gives another meaning to them.
PageValue ReadMember(const PageValue& object, const char* name);

// Of a map what it has for the key, of a record the value under a number, of a value list the one
// at a place, of a collection the object with an id. For all else, and for a text as key, the
// member of that name.
PageValue ReadElement(const PageValue& object, const HValue& key);

// Calls the method. Value lists also know "Add".
PageValue CallMember(const PageValue& object, const char* name, const HArgs& arguments);

void SetMember(HObject& object, const char* name, const HValue& value);
void RemoveMember(HObject& object, const char* name);

// A walk over the objects of a collection or a map, or over the values of a list. What cannot be
// walked is PageError kErrorInternal.
class ListWalk {
 public:
  // No value is an empty list.
  explicit ListWalk(const PageValue& list);

  // False at the end. PageError kErrorInternal when the list itself is gone.
  bool Next(PageValue& item);
  // Whether there was an item.
  bool HasBegun() const { return has_begun_; }
  // Of the item that it is at; nothing where items have none.
  const HValue& GetRowNumber() const { return row_number_; }
  // Lists have one walk each: an inner loop over the same one would start the outer one anew.
  bool IsSameWalk(const ListWalk& other) const { return iterator_ && iterator_ == other.iterator_; }

 private:
  HObjectPointer list_;
  Origin origin_;
  HIterator* iterator_ = nullptr;
  std::vector<HValue> values_;  // copied, so that nothing disturbs the walk
  size_t next_value_ = 0;
  HValue row_number_;
  bool has_begun_ = false;
};
