#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/values/value.h"
#include "objectdb/model/named_members.h"

class HDatabaseBuffer;

// The named properties of an object, in the order in which they came.
//
// What a store has brought stays as its bytes until the first change: most objects are loaded for
// one or two of their properties, and reading one makes nothing of the others.
class HStoredProperties {
 public:
  bool IsEmpty() const { return packed_.IsEmpty() && members_.IsEmpty(); }
  bool Contains(std::string_view name) const;
  // The empty value for a name that is not there.
  HValue Get(std::string_view name) const;

  void Set(const char* name, const HValue& value);
  bool Remove(std::string_view name);
  void Clear();

  // Every property by name. Valid until the next change.
  const HNamedMembers<HValue>& GetAll() const;

  void Read(HDatabaseBuffer& buffer);
  void Write(HDatabaseBuffer& buffer) const;

 private:
  HNamedMembers<HValue>& Unpack() const;
  void ReadMembers(HDatabaseBuffer& buffer, int32_t count) const;

  // Either the bytes of all properties, their number first, or the members.
  mutable HByteString packed_;
  mutable HNamedMembers<HValue> members_;
};
