#include "dbapp/schema/fields/field_changes.h"

#include "dbapp/schema/errors.h"
#include "dbapp/schema/library.h"
#include "dbapp/schema/names.h"
#include "dbapp/schema/stored.h"
#include "server/input.h"

using namespace dbapp;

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
