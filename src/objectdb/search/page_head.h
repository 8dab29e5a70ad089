#pragma once

#include <cstdint>
#include <optional>

#include "foundation/text/string.h"
#include "foundation/values/value.h"

// Where a page of a list begins: the key of an entry and the id of its object, as links hand them
// on in "Head" and "HID".
struct PageHead {
  HValue key;
  HValue oid;

  bool IsSet() const { return !oid.IsEmpty(); }

  // A head that holds the bytes of the entry itself: a text in the place of the id, and no key. The
  // list finds that place also when the entry is gone, and the reader learns nothing of it. Unset
  // for more bytes than a link should hold.
  static PageHead Seal(std::string_view entry);
  // Those bytes; nothing for a head that was not sealed.
  std::optional<HString> Open() const;
  // The object that a head names which was not sealed. A text that does not open names none,
  // whatever number it begins with.
  uint32_t GetOID() const { return oid.GetType() == HValue::kString ? 0 : oid.GetDWord(); }
};

// Only this installation can read what it has sealed. Its key lies above this layer, which
// registers at start-up; until then a sealed head is unset.
struct PageHeadSeal {
  HString (*seal)(const HString& text) = nullptr;
  // Empty for whatever else comes out of a link.
  HString (*open)(const HString& sealed) = nullptr;
};
void SetPageHeadSeal(const PageHeadSeal& seal);
