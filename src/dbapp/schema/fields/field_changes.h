// Adding, changing and deleting fields, with all that follows for records and indexes.
#pragma once

#include <cstdint>

#include "dbapp/schema/fields/field.h"

// A field of that type at the end of the list, with no name and no settings. HQXException 13702 for
// what is no type.
HDBField& CreateFieldObject(HTarget& root, HDBFieldType type);
HDBField& CreateLibraryField(uint32_t library, HDBFieldType type);
// HServerException 10204 for a name that is not UTF-8; one that another field has throws 13717.
void SetFieldName(HDBFields& fields, HDBField& field, const HString& name);
void SetFieldComment(HDBField& field, const HString& comment);
