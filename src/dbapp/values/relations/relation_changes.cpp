#include "dbapp/values/relations/relation_changes.h"

#include <algorithm>

#include "dbapp/core/access/rights.h"
#include "dbapp/core/design_part.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/indexes/field_index.h"
#include "dbapp/core/library.h"
#include "server/input.h"

using namespace dbapp;

namespace {

void CheckSettings(HTarget& root, HObject& relations, const FieldRelationSettings& settings,
                   uint32_t self) {
  CheckUtf8Text(settings.name);
  for (HDBFieldRelation* other : ListMembers<HDBFieldRelation>(&relations)) {
    if (other->GetOID() != self && other->GetProperty(kPartName).GetString() == settings.name) {
      throw HQXException(kErrorRelationNameTaken);
    }
  }
  HDBField& key = GetField(root, settings.key_field);
  HDBField& related =
      GetField(GetLibraryRoot(settings.related_library), settings.related_key_field);
  if (!LookupKeyTypesMatch(key.GetTypeCode(), related.GetTypeCode())) {
    throw HQXException(kErrorKeyTypeMismatch);
  }
}

void Store(HDBFieldRelation& relation, const FieldRelationSettings& settings) {
  relation.SetProperty(kPartName, settings.name);
  relation.SetProperty(HDBFieldRelation::kRelatedLibrary, settings.related_library);
  relation.SetProperty(HDBFieldRelation::kRelatedKeyField, settings.related_key_field);
  relation.SetProperty(HDBFieldRelation::kKeyField, settings.key_field);
  relation.SetProperty(HDBFieldRelation::kSearches, settings.searches);
  relation.SetProperty(HDBFieldRelation::kFuzzy, settings.searches && settings.is_fuzzy);
  relation.SetProperty(HDBFieldRelation::kLinksInLists, settings.links_in_lists);
  relation.SetProperty(HDBFieldRelation::kLinksInForms, settings.links_in_forms);
}

}  // namespace

uint32_t AddFieldRelation(uint32_t library, const FieldRelationSettings& settings) {
  HTarget& root = StampLibraryRoot(library);
  auto& relations = GetOrCreateChild<HDBFieldRelations>(root, kFieldRelationsKey);
  CheckSettings(root, relations, settings, 0);
  auto& relation = AddMember<HDBFieldRelation>(relations);
  Store(relation, settings);
  const uint32_t id = relation.GetOID();
  PrepareRelatedKeyIndex(settings.related_library, settings.related_key_field);
  return id;
}

uint32_t ChangeFieldRelation(uint32_t library, uint32_t id, const FieldRelationSettings& settings) {
  HTarget& root = StampLibraryRoot(library);
  HDBFieldRelation& relation = Require(FindFieldRelation(root, id));
  CheckSettings(root, *root.GetObject(kFieldRelationsKey), settings, id);
  const bool has_other_key = relation.GetRelatedLibraryId() != settings.related_library ||
                             relation.GetProperty(HDBFieldRelation::kRelatedKeyField).GetDWord() !=
                                 settings.related_key_field;
  Store(relation, settings);
  if (has_other_key) PrepareRelatedKeyIndex(settings.related_library, settings.related_key_field);
  return id;
}

void RemoveFieldRelation(uint32_t library, uint32_t relation) {
  HCollection* relations = AsCollection(StampLibraryRoot(library).GetObject(kFieldRelationsKey));
  if (relations) relations->RemoveByOID(relation);
}

void RemapFieldRelations(uint32_t library, std::span<const uint32_t> old_ids,
                         std::span<const uint32_t> new_ids) {
  HObject* relations = GetLibraryRoot(library).GetObject(kFieldRelationsKey);
  for (HDBFieldRelation* relation : ListMembers<HDBFieldRelation>(relations)) {
    const auto found = std::ranges::find(old_ids, relation->GetRelatedLibraryId());
    const auto place = static_cast<size_t>(found - old_ids.begin());
    if (found != old_ids.end() && place < new_ids.size()) {
      relation->SetProperty(HDBFieldRelation::kRelatedLibrary, new_ids[place]);
    } else {
      RemoveFieldRelation(library, relation->GetOID());
    }
  }
}

void dbapp::PrepareRelatedKeyIndex(uint32_t library, uint32_t field, WhichCreator copies) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  if (!DBGetSortIndex(GetField(root, field))) return RebuildFieldIndex(library, field);
  if (!IsCreatorReadable(root)) return;
  if (copies == WhichCreator::kVisitor && CanReadPart(library, root, CreatorRights::kIgnore))
    return;
  if (!IsCreatorInLibrary(library, field, WhichCreator::kAny)) RebuildCreatorIndex(library, field);
}
