#pragma once

#include <cstdint>
#include <optional>

#include "dbapp/core/fields/field_type.h"
#include "foundation/text/string.h"

namespace dbapp {

// The company or the shared file that an AppAddress or AppFile field points to, as a user may see
// it.
struct LinkedItem {
  bool is_readable = true;
  // Its name; if he may not read it, the sentence that tells him so.
  HString label;
  // The company's book, or the file's folder.
  uint32_t container = 0;
};

// Nothing for an item that is gone or in the trash, and for any other type of field. User 0 is the
// visitor.
std::optional<LinkedItem> FindLinkedItem(HDBFieldType type, uint32_t id, uint32_t user = 0);

}  // namespace dbapp
