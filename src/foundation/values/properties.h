#pragma once

#include <cstdint>

#include "foundation/text/string.h"
#include "foundation/values/items.h"
#include "foundation/values/value.h"

struct HProperty {
  HString name;
  HValue value;

  // The name, then the value.
  void Read(HArchive& archive) {
    archive.ReadString(name);
    value.Read(archive);
  }
  void Write(HArchive& archive) const {
    archive.WriteString(name);
    value.Write(archive);
  }
};

// Names with their values, in the order in which they were added: the arguments of a request,
// settings, the fields of a form. A name can stand there more than once; the first one counts.
class HProperties : public HNamedSortItems<HProperty> {
 public:
  // Replaces the value of that name, or adds it.
  void SetValue(const HString& name, HValue value);
  // The value under a number written in decimal.
  HValue GetValueByNumber(uint32_t number) const;
};
