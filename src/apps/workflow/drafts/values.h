#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/values/value.h"

class HObject;

// The values of a work's items, as a form sends them. An item's field is named by a number: in a
// new work by the id of its definition, later by its own.
//
//   N                          most types; for a File item the upload
//   DraftN                     or the draft file that it has become, of several the latest
//   N.Year, N.Month, N.Day     a date
//   Path_N, Fare_N             a way and its fare
//   FileN, FCN                 the attachment of an earlier work to carry over; clears the file
//
// kErrorBlankText for a necessary value that is missing, kErrorBadDate for a date that does not
// exist; kErrorNotANumber for a number that is none.
namespace workflow {

enum class Checks { kNone, kNumbers, kAll };

// Gives the work an item for the definition, with its value. `earlier` is the work that the form
// was filled from, or null.
void ComposeItem(HObject& work, HObject& definition, Checks checks, HObject* earlier);

// Checks the values that the items have.
void CheckItemValues(HObject& work);

}  // namespace workflow

// Reads the values of all items again. Calculations are left to the caller.
void WorkFlowReadItemValues(HObject& work, workflow::Checks checks);

// Copies an item with its value; an attachment moves to the other work.
void WorkFlowCopyWorkItem(HObject& copy, HObject& item, HObject& target, HObject& source);

// The value that a work has for the definition of that id; empty without one. Of a way it also sets
// the request's "PathValue" and "FareValue". kErrorNoRight when the user may not read the work. The
// second asks a saved draft of his.
HValue WorkFlowGetItemValue(uint32_t definition_id, uint32_t work_id);
HValue WorkFlowGetDraftItemValue(uint32_t definition_id, uint32_t saved_id);

// Whether a text that is not empty holds nothing but blanks. The ideographic one counts only as
// Shift_JIS writes it, not in UTF-8.
bool WorkFlowIsBlank(std::string_view text);
// 0 for texts that are equal but for the case of ASCII letters, else the order of the two.
int32_t WorkFlowCompareText(const HString& a, const HString& b);
