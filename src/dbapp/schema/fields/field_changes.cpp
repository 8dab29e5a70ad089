#include "dbapp/schema/fields/field_changes.h"

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/numbering.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/fields/value_converter.h"
#include "dbapp/core/indexes/creator_index.h"
#include "dbapp/core/indexes/field_index.h"
#include "dbapp/core/indexes/sort_definitions.h"
#include "dbapp/core/library.h"
#include "dbapp/core/names.h"
#include "dbapp/core/records/record_rewrites.h"
#include "dbapp/schema/fields/field_settings.h"
#include "dbapp/schema/forms/form_view_changes.h"
#include "dbapp/schema/views/view_changes.h"
#include "foundation/values/properties.h"
#include "server/input.h"
#include "server/stored.h"
#include "server/system.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

constexpr FieldTypes kCalculated = {kCalc, kTimeCalc};

// A field whose definition has just changed. It keeps ids, because the library is saved on the way.
struct FieldChange {
  uint32_t library;
  uint32_t id;
  const HProperties& arguments;
  HDBFieldType old_type;
  HDBFieldType type;

  HTarget& GetRoot() const { return GetLibraryRoot(library); }
  HDBField& Fetch() const { return GetField(GetRoot(), id); }
  bool Asks(const char* name) const { return !arguments.GetValue(name).IsEmpty(); }
  bool Sorts() const { return arguments.GetValue("Sort").GetLong() != 0; }
};

// A link also loses its text.
bool NeedsValueConversion(HDBFieldType from, HDBFieldType to) {
  return from != to && (from == kURL || from == kTimeCalc || AreValuesConverted(from, to));
}

bool NeedsDuplicateRecheck(HDBFieldType from, HDBFieldType to, bool was_unique) {
  return !was_unique || to == kNumbering || (from == kString && to == kNumber);
}

void RecalculateAndIndex(uint32_t library, std::span<const uint32_t> fields) {
  RecalculateFields(library, fields);
  RebuildSortedFields(library, fields);
  RebuildCompositeIndexesForFields(library, fields);
}

// No record could be saved in a form that lacks a required field. Asked before the settings change.
void JoinFormViewsIfRequired(const FieldChange& change) {
  if (change.Fetch().IsNecessary() || !change.Asks("Necessary")) return;
  AddFieldToAllFormViews(change.GetRoot(), change.id, FormViewsJoined::kAll);
}

// Lists by the distance from now go by the index of the date.
void IndexOperandOfDistance(const FieldChange& change) {
  HDBField* date = GetCurTimeCalcOperandField(change.GetRoot(), change.Fetch());
  if (date && !date->HasSortIndex()) RebuildFieldIndex(change.library, date->GetOID());
}

// Brings the values of the field and of those that depend on it, and their indexes, up to date.
void FollowChange(const FieldChange& change) {
  const auto& [library, id, arguments, old_type, type] = change;
  if (type == kCurTimeCalc) return IndexOperandOfDistance(change);

  if (kCalculated.Has(type)) {
    std::vector<uint32_t> fields = CollectDependentCalcFields(change.GetRoot(), id);
    fields.insert(fields.begin(), id);
    SetFlag(change.Fetch(), HDBField::kSort, change.Sorts());
    return RecalculateAndIndex(library, fields);
  }
  if (type != old_type) {
    RecalculateAndIndex(library, CollectDependentCalcFields(change.GetRoot(), id));
  }
  if (old_type == kNumbering && (change.Asks("SetExist") || change.Asks("ResetExist"))) {
    RenumberRecords(library, id,
                    change.Asks("SetExist") ? Renumbering::kNewNumbers : Renumbering::kNewFormat);
  }
  ApplyFieldSortSetting(library, id, change.Sorts(), old_type);
}

// Duplicates are found by the index.
void IndexIfUnique(const FieldChange& change) {
  HDBField& field = change.Fetch();
  if (field.IsNotDuplicate() && !DBGetSortIndex(field))
    RebuildFieldIndex(change.library, change.id);
}

// Gives the field the type that is asked for, if it can have it, and converts its values.
FieldChange ChangeType(uint32_t library, HDBField& field, const HProperties& arguments) {
  if (field.GetTypeCode() == kUnknown)
    field.SetProperty(HDBField::kType, GetFieldTypeName(kString));
  const HDBFieldType old_type = field.GetTypeCode();
  const HDBFieldType type_of_values = GetTypeOfValues(field);
  const HString wanted = arguments.GetValue("Type").GetString();
  if (field.IsChangeableTo(wanted)) field.SetProperty(HDBField::kType, wanted);

  const FieldChange change{library, field.GetOID(), arguments, old_type, field.GetTypeCode()};
  if (NeedsValueConversion(old_type, change.type)) {
    ConvertFieldValues(library, change.id, type_of_values);
    RebuildCompositeIndexesForFields(library, {&change.id, 1});
  }
  return change;
}

}  // namespace

uint32_t CreateField(uint32_t library, const HProperties& arguments) {
  HTarget& root = GetLibraryRoot(library);
  SetDBTimeStamp(root);
  const HDBFieldType type = GetFieldTypeCode(arguments.GetValue("Type").GetString());
  HDBField& field = CreateFieldObject(root, type);
  const FieldChange change{library, field.GetOID(), arguments, type, type};
  JoinFormViewsIfRequired(change);
  ApplyFieldSettings(root, field, arguments);
  FollowChange(change);
  IndexIfUnique(change);
  return change.id;
}

void ChangeField(uint32_t library, uint32_t id, const HProperties& arguments) {
  SetDBTimeStamp(GetLibraryRoot(library));
  const FieldChange change = ChangeType(library, GetField(GetLibraryRoot(library), id), arguments);

  HDBField& field = change.Fetch();
  const bool was_unique = field.IsNotDuplicate();
  const std::vector<HValue> old_options = ListValues(field.GetObject(HDBField::kOptions));
  JoinFormViewsIfRequired(change);
  ApplyFieldSettings(change.GetRoot(), field, arguments);
  if (change.type == kCheckBoxList &&
      ListValues(field.GetObject(HDBField::kOptions)) != old_options) {
    ResortCheckBoxListValues(library, id);
  }
  FollowChange(change);
  IndexIfUnique(change);
  if (NeedsDuplicateRecheck(change.old_type, change.type, was_unique)) {
    change.Fetch().CheckIndexDuplicates(HDBField::Report::kCodeOnly);
  }
}

void DeleteField(uint32_t library, uint32_t id) {
  HTarget& root = GetLibraryRoot(library);
  HDBField& field = GetField(root, id);
  SetDBTimeStamp(root);
  if (field.IsUsedByTasks()) return;

  const std::vector<uint32_t> dependents = CollectDependentCalcFields(root, id);
  if (field.GetTypeCode() == kFile) {
    GetCurrentSystem().RemoveAfterCommit(
        HString::Formatted("%s/%lu", GetLibraryFileDirectory(library), id));
  }
  GetOrCreateFields(root).RemoveByOID(id);
  RemoveFieldFromViews(library, id);
  RemoveFieldFromAllFormViews(library, id);
  RemoveCreatorSubIndexes(library, id);
  RecalculateAndIndex(library, dependents);
}

void RecalculateLibrary(uint32_t library) {
  std::vector<uint32_t> ids;
  for (HDBField* field : ListFields(GetLibraryRoot(library), kCalculated)) {
    ids.push_back(field->GetOID());
  }
  RecalculateAndIndex(library, ids);
}

HDBField& CreateFieldObject(HTarget& root, HDBFieldType type) {
  const char* type_name = GetFieldTypeName(type);
  if (!type_name) throw HQXException(kErrorUnknownFieldType);
  auto& field = AddMember<HDBField>(GetOrCreateFields(root));
  field.SetPropertyText(HDBField::kType, type_name);
  return field;
}

HDBField& CreateLibraryField(uint32_t library, HDBFieldType type) {
  return CreateFieldObject(GetLibraryRoot(library), type);
}

void SetFieldName(HDBFields& fields, HDBField& field, const HString& name) {
  CheckUtf8Text(name);
  CheckUniqueName(fields, "Name", name, kErrorFieldNameTaken, field.GetOID());
  field.SetPropertyString("Name", name);
}

void SetFieldComment(HDBField& field, const HString& comment) {
  field.SetPropertyString("Comment", comment);
}
