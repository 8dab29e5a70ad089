// The value editors that take their input from a record's form. Its arguments are named after the
// id of the field:
//
//   ID                                    most types; as markup when "EditModeID" is not 0
//   ID_Alias                              the text of a link
//   ID-1, ID-2…                           the choices of a check box list (ListOfferedChoices)
//   TextID, else ID.Year to ID.Second     dates and times
//   ID_Day to ID_Second                   spans of time
//   FileID (many), ID_Delete_ITEM         draft files to attach, and files to delete
#pragma once

#include <memory>

class HDBField;
class HDBRecordValueEditor;

namespace dbapp {

// For a type that is not known it makes one that stores nothing.
std::unique_ptr<HDBRecordValueEditor> MakeFormValueEditor(HDBField& field);

}  // namespace dbapp
