// Adding, changing and deleting fields, with all that follows for records and indexes.
#pragma once

#include <cstdint>

#include "dbapp/core/fields/field.h"

class HProperties;

// The arguments are "Type", "Sort" and the settings of field_settings.h. With "SetExist" the
// records that are there get running numbers, with "ResetExist" theirs are written anew. All three
// save the library on the way, and raise kErrorObjectMissing for an unknown field.
//
// Answers the new field's id. kErrorUnknownFieldType for an unknown type.
uint32_t CreateField(uint32_t library, const HProperties& arguments);
// A type that the field cannot have is passed over. kErrorTextIsNoNumber when a text would be lost
// in a Number. kErrorExistingDuplicates, or
// kErrorDuplicateRunningNumbers for running numbers, when values that must be unique from now on
// are not.
void ChangeField(uint32_t library, uint32_t field, const HProperties& arguments);
// A field that process management uses stays.
void DeleteField(uint32_t library, uint32_t field);

// Calculates all fields of that kind anew, which is due when the way of calculating has changed:
// their results are stored.
void RecalculateLibrary(uint32_t library);

// A field of that type at the end of the list, with no name and no settings. kErrorUnknownFieldType
// for what is no type.
HDBField& CreateFieldObject(HTarget& root, HDBFieldType type);
HDBField& CreateLibraryField(uint32_t library, HDBFieldType type);
// kErrorBlankText for a name that is not UTF-8; one that another field has throws
// kErrorFieldNameTaken.
void SetFieldName(HDBFields& fields, HDBField& field, const HString& name);
void SetFieldComment(HDBField& field, const HString& comment);
