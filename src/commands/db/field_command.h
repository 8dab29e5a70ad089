#pragma once

#include "commands/command.h"

// "Field" on pages: the inputs of a record's form, and what lists need to show a value. None of it
// asks for a right to the record.
//
//   ViewInputField(field, record, purpose, value)    writes an input; see field_input.h
//   SentValue(field, stored)                         what a refused form held there, for the above
//   ShownValue(field, value)                         what an untouched input sends back of a value
//   Choices(field, stored)                           what a form offers where the record holds that
//   ViewNumber(number, decimals, grouping, negative_style)
//   ViewFieldIterator(library, form_view or "All", unreadable_too)
//   TimeCalcResultType(field)                        "Date", "Time", "DateTime", "TimeSpan",
//   TimeCalcResultType(library, field_id)            "DateSpan", or the empty text
//   TimeCalcResultType(library, operand, operand, operator)
//   ContainsMenu(options, text)
//   ContainsUserMenu(field, user or name)
class HDBFieldCommand : public HCommandBase {
 public:
  HDBFieldCommand();
};
