/*
 * Connects a field with one in another library, from which it takes its values. The relation names
 * the other library and the key field on each side, while the looking-up field stores the id of
 * the field it shows and a link to the relation. Setting a lookup finds the relation, opens the
 * related library, compares the types and then links both sides. Reading goes through IsUsable
 * first, which tests the library and the visitor's rights.
 */
#include "dbapp/core/fields/field_relation.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "foundation/values/properties.h"
#include "objectdb/model/relation.h"
#include "server/absent_stores.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

bool IsThereAndReadable(HObject* part) { return part && IsPartReadable(*part); }

// The two ways of setting a lookup make the same checks and differ only in the codes they raise.
struct LinkErrors {
  int32_t field_missing;
  int32_t type_mismatch;
};

void LinkToRelatedField(HDBField& field, uint32_t relation_id, uint32_t related_id,
                        const LinkErrors& errors) {
  field.SetPropertyDWord(HDBField::kRelatedField, related_id);
  // The relation is sought in the field's own library, the related field in the library that the
  // relation leads to.
  HDBFieldRelation& relation =
      Require(FindFieldRelation(Require(GetLibraryRootOf(field)), relation_id));
  HDBField* related = FindLibraryField(Require(relation.GetRelatedRoot()), related_id);
  if (!related) throw HQXException(errors.field_missing);
  if (!LookupCopyTypesMatch(field.GetTypeCode(), related->GetTypeCode())) {
    throw HQXException(errors.type_mismatch);
  }
  LinkLookupRelation(relation, field);
}

}  // namespace

HObject* HDBFieldRelation::GetObject(const char* name) {
  if (name && IsSameName(name, "RelationLib")) return FindLibrary(GetRelatedLibraryId());
  return HTarget::GetObject(name);
}

HTarget* HDBFieldRelation::GetRelatedRoot() {
  HDBDatabase* entry = FindLibrary(GetRelatedLibraryId());
  // Set only once the library has been opened, so the callers get null for one that could not be
  // read and must test for it.
  HTarget* root = nullptr;
  if (entry) {
    ReadIfThere(HString::Formatted("relation to library %lu", entry->GetOID()),
                [&] { root = &entry->OpenInnerDatabase(LibraryMode::kRead); });
  }
  return root;
}

HDBField* HDBFieldRelation::GetRelatedField() {
  // This key field belongs to the related library, that of GetSourceField to the relation's own.
  HTarget* root = GetRelatedRoot();
  return root ? FindLibraryField(*root, GetProperty(kRelatedKeyField).GetDWord()) : nullptr;
}

HDBField* HDBFieldRelation::GetSourceField() {
  HTarget* root = GetLibraryRootOf(*this);
  return root ? FindLibraryField(*root, GetProperty(kKeyField).GetDWord()) : nullptr;
}

bool HDBFieldRelation::IsUsable() {
  HDBDatabase* entry = FindLibrary(GetRelatedLibraryId());
  // The entry is tested before GetRelatedRoot, so a deleted or broken library is not opened at
  // all.
  if (!entry || IsLibraryDeleted(*entry) || dbapp::IsLibraryBroken(entry->GetOID())) return false;
  HTarget* root = GetRelatedRoot();
  // A relation that leads back into its own database does not count as usable. Both key fields
  // must exist and be readable, as must what the library's entry has as its parent.
  return root && root->GetDatabase() != GetDatabase() &&
         CanReadPart(entry->GetOID(), *root, CreatorRights::kCount) &&
         IsThereAndReadable(entry->GetRelation(HDBDatabase::kParent)) &&
         IsThereAndReadable(GetRelatedField()) && IsThereAndReadable(GetSourceField());
}

HDBFieldRelation* FindFieldRelation(HTarget& root, uint32_t relation) {
  return FindMember<HDBFieldRelation>(root.GetObject(kFieldRelationsKey), relation);
}

void ClearFieldRelations(HTarget& root) {
  if (HCollection* relations = AsCollection(root.GetObject(kFieldRelationsKey))) {
    relations->RemoveAll();
  }
  // Runs even when there is no list of relations, as the fields keep their own part of a lookup,
  // the id of the related field.
  for (HDBField* field : ListFields(root)) RemoveFieldLookup(*field);
}

void dbapp::RemoveFieldLookup(HDBField& field) {
  // The id means something only together with the relation that says in which library to look, so
  // both go.
  field.RemoveProperty(HDBField::kRelatedField);
  field.RemoveRelation(HDBField::kLookupRelation);
}

void SetFieldLookup(HDBField& field, uint32_t relation, uint32_t related_field) {
  LinkToRelatedField(field, relation, related_field,
                     {kErrorLookupFieldMissing, kErrorLookupTypeMismatch});
}

void SetFieldLookupById(uint32_t library, uint32_t field, uint32_t relation,
                        uint32_t related_field) {
  SetFieldLookup(GetField(GetLibraryRoot(library), field), relation, related_field);
}

void ApplyRelationSettings(HDBField& field, const HProperties& arguments) {
  // "RLID" is the id of the relation and "RFID" that of the field in the related library.
  LinkToRelatedField(field, arguments.GetValue("RLID").GetDWord(),
                     arguments.GetValue("RFID").GetDWord(),
                     {kErrorRelationFieldMissing, kErrorRelationTypeMismatch});
}

void LinkLookupRelation(HDBFieldRelation& relation, HDBField& field) {
  // The list on the relation's side has to exist before the field can join it as a member. It is
  // created once and then shared by all fields that look up through this relation.
  GetOrCreateRelation(&relation, HDBFieldRelation::kLookupFields, kOneToMany,
                      HDBField::kLookupRelation, HRelationList::kClassName);
  field.CreateRelation(HDBField::kLookupRelation, &relation, HDBFieldRelation::kLookupFields,
                       kMemberOfList);
}
