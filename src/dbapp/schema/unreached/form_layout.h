// What a page must know to draw a form view as a table. Form view 0 is the library's default one;
// an unknown one is kErrorObjectMissing.
#pragma once

#include <cstdint>

#include "dbapp/schema/fields/field_iterator.h"

// The cells of the widest row that the visitor sees: a label and a value for each item in it.
int32_t GetFormViewColumnCount(uint32_t library, uint32_t form_view);

// Whether nothing stands beside the field; kErrorObjectMissing when the form view lacks it. Without
// any form view: whether the library has another field.
bool IsFormViewRowEnd(uint32_t library, uint32_t field, uint32_t form_view, FieldChoice choice);
