// How the designer of a library changes its views. Every change stamps the root. An unknown view is
// kErrorObjectMissing, a name that is not UTF-8 kErrorBlankText; one that another view has throws
// kErrorViewNameTaken.
#pragma once

#include <cstdint>

#include "foundation/values/value.h"

class HDBView;
class HTarget;

// These answer the id of the new view.
uint32_t CreateLibraryView(uint32_t library, const HString& name);
// kErrorInternal for an object that is no view.
uint32_t CopyLibraryView(HTarget& root, HObject& view);
// 0, and no copy, for view 0.
uint32_t CopyLibraryViewById(uint32_t library, uint32_t view);

void RenameLibraryView(uint32_t library, uint32_t view, const HString& name);
// If it was the default view, the library has none afterwards.
void DeleteLibraryView(uint32_t library, uint32_t view);
void SetAllViewInlineEdit(uint32_t library, int32_t value);

// A column is the id of a field, or the name of a record's own information. Other values are passed
// over, and a view has no column twice.
void AddViewColumn(HTarget& root, HDBView& view, const HValue& column);
void AddViewColumnById(uint32_t library, uint32_t view, const HValue& column);
void RemoveViewColumn(HTarget& root, HDBView& view, const HValue& column);
void RemoveViewColumnById(uint32_t library, uint32_t view, const HValue& column);
void MoveViewColumnToEnd(uint32_t library, uint32_t view, uint32_t field);

// For a field that is deleted: its column and its format go from every view.
void RemoveFieldFromViews(uint32_t library, uint32_t field);

// SetFormatText on the format itself.
bool SetObjectFormatText(HObject& format, const char* key, const HString& text);
