// How the designer of a library changes its form views. Every change stamps the root, and for form
// view 0 nothing else happens. An unknown form view is kErrorObjectMissing, a name that is not
// UTF-8 kErrorBlankText; one that another form view has throws kErrorFormViewNameTaken.
#pragma once

#include <cstdint>
#include <span>

#include "foundation/values/value.h"

class HDBFormView;
class HTarget;

// These answer the id of the new form view. One that is created shows the built-in items and the
// required fields.
uint32_t CreateFormView(uint32_t library, const HString& name);
uint32_t DuplicateLibraryFormView(HTarget& root, HDBFormView& source);
uint32_t DuplicateFormViewById(uint32_t library, uint32_t form_view);

void RenameFormView(uint32_t library, uint32_t form_view, const HString& name);
// If it was the default form view, the library has none afterwards.
void DeleteFormView(uint32_t library, uint32_t form_view);

// By the names of HDBFormView::kBuiltinItems; others are passed over.
void ShowFormViewInfoItems(uint32_t library, uint32_t form_view, std::span<const HString> names);
void HideFormViewInfoItems(uint32_t library, uint32_t form_view, std::span<const HString> names);

// kErrorObjectMissing for an unknown field.
void AddFormViewFields(uint32_t library, uint32_t form_view, std::span<const uint32_t> fields);
// kErrorRequiredFieldLeftOut for a required field.
void RemoveFormViewFields(uint32_t library, uint32_t form_view, std::span<const uint32_t> fields);
// Replaces the items by these ids of fields and dividers; "d" stands for a new divider, and those
// that are not named go. kErrorRequiredFieldLeftOut when a required field is missing.
void SetFormViewItems(uint32_t library, uint32_t form_view, std::span<const HValue> items);
// The fields that stand beside the item before them, as far as that is a field too.
void SetFormViewAppose(uint32_t library, uint32_t form_view, std::span<const uint32_t> fields);
void MoveFormViewFieldsToEnd(uint32_t library, uint32_t form_view,
                             std::span<const uint32_t> fields);

// For a field that is made or deleted. A new one joins the form views only when that is asked for.
enum class FormViewsJoined { kNone, kAll };
void AddFieldToAllFormViews(HTarget& root, uint32_t field, FormViewsJoined joined);
void AddFieldToAllFormViewsById(uint32_t library, uint32_t field, FormViewsJoined joined);
void RemoveFieldFromAllFormViews(uint32_t library, uint32_t field);
