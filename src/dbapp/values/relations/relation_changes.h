// Making, changing and removing the relations of a library.
#pragma once

#include <cstdint>
#include <span>

#include "dbapp/core/indexes/creator_index.h"
#include "foundation/text/string.h"

struct FieldRelationSettings {
  HString name = {};
  uint32_t key_field = 0;
  uint32_t related_library = 0;
  uint32_t related_key_field = 0;
  // The link leads to a search of the related library instead of one record; only that is fuzzy.
  bool searches = false;
  bool is_fuzzy = false;
  // Where the link is shown.
  bool links_in_lists = false;
  bool links_in_forms = false;
};

// Both answer the relation's id, and give the related key field an index, for which they open the
// related library for writing and may save it. kErrorBlankText for a name that is not UTF-8,
// kErrorObjectMissing for an unknown field or relation; kErrorRelationNameTaken for a name that is
// taken, kErrorKeyTypeMismatch for keys that do not match.
uint32_t AddFieldRelation(uint32_t library, const FieldRelationSettings& settings);
uint32_t ChangeFieldRelation(uint32_t library, uint32_t relation,
                             const FieldRelationSettings& settings);
void RemoveFieldRelation(uint32_t library, uint32_t relation);

// For libraries that were copied together: a relation to one of the old ids gets the new id at the
// same place, and every other relation is removed.
void RemapFieldRelations(uint32_t library, std::span<const uint32_t> old_ids,
                         std::span<const uint32_t> new_ids);

namespace dbapp {

// Builds what a lookup seeks in, unless it is there: the index of the related key field, and the
// creators' copies of it. With kVisitor those are built only for a visitor who needs his. Building
// saves the related library, which ends every pointer into it.
void PrepareRelatedKeyIndex(uint32_t related_library, uint32_t related_key_field,
                            WhichCreator copies = WhichCreator::kAny);

}  // namespace dbapp
