#pragma once

#include <cstdint>

#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"

class HDBField;
class HProperties;

// Relates the records of a library to those of another that have the same key. Besides the keys
// below it keeps its "Name".
class HDBFieldRelation : public HTarget {
 public:
  static constexpr char kClassName[] = "DBFieldRelation";
  static constexpr char kKeyField[] = "FID";
  static constexpr char kRelatedLibrary[] = "RDID";
  static constexpr char kRelatedKeyField[] = "RFID";
  static constexpr char kSearches[] = "SearchLookup";  // its link leads to a search
  static constexpr char kFuzzy[] = "Fuzzy";
  static constexpr char kLinksInLists[] = "ShowLinkRL";
  static constexpr char kLinksInForms[] = "ShowLinkFL";
  static constexpr char kLookupFields[] = "LookupFields";  // relation: the fields that it fills

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
  // Pages reach the other library's entry as "RelationLib".
  HObject* GetObject(const char* name) override;

  uint32_t GetRelatedLibraryId() { return GetProperty(kRelatedLibrary).GetDWord(); }
  // Opened for reading; null when there is no such library, or its store is away.
  HTarget* GetRelatedRoot();
  // The key field there, and the one here; null for one that is gone.
  HDBField* GetRelatedField();
  HDBField* GetSourceField();

  // Whether the visitor can follow it: it leads to another library that is there, of which he may
  // read the folder and at least his own records, and he may read both key fields.
  bool IsUsable();
  bool IsUsableForList() { return IsUsable(); }
};

class HDBFieldRelations : public HContainerList {
 public:
  static constexpr char kClassName[] = "DBFieldRelations";

  using HContainerList::HContainerList;
  const char* GetClassName() const override { return kClassName; }
};

namespace dbapp {

inline constexpr char kFieldRelationsKey[] = "FieldRelations";

// The field takes no values from another library any more.
void RemoveFieldLookup(HDBField& field);

}  // namespace dbapp

HDBFieldRelation* FindFieldRelation(HTarget& root, uint32_t relation);
// Removes all relations of a library or a template, and with them all lookups.
void ClearFieldRelations(HTarget& root);

// Lets a field take the values of a field of the related library. kErrorObjectMissing for an
// unknown relation, kErrorLookupFieldMissing for an unknown field there, kErrorLookupTypeMismatch
// when the types do not fit.
void SetFieldLookup(HDBField& field, uint32_t relation, uint32_t related_field);
void SetFieldLookupById(uint32_t library, uint32_t field, uint32_t relation,
                        uint32_t related_field);
// The same for a Relation field, from the arguments "RLID" and "RFID"; kErrorRelationFieldMissing
// and kErrorRelationTypeMismatch here.
void ApplyRelationSettings(HDBField& field, const HProperties& arguments);
// Only the link between the two, unchecked.
void LinkLookupRelation(HDBFieldRelation& relation, HDBField& field);
