#pragma once

#include "foundation/text/string.h"
#include "foundation/values/value.h"

// Where a page of a list begins: the key of an entry and the id of its object, as links hand them
// on in "Head" and "HID".
struct PageHead {
  HValue key;
  HValue oid;

  bool IsSet() const { return !oid.IsEmpty(); }

  // The same for a reader who may not know of the entry: a text in the place of the id, and no key.
  PageHead Seal() const;
  // What was sealed. Anything else stays as it is.
  PageHead Open() const;
};

// Only this installation can read what it has sealed. Its key lies above this layer, which
// registers at start-up; until then a sealed head is unset.
struct PageHeadSeal {
  HString (*seal)(const HString& text) = nullptr;
  // Empty for whatever else comes out of a link.
  HString (*open)(const HString& sealed) = nullptr;
};
void SetPageHeadSeal(const PageHeadSeal& seal);
