// Rewriting the values of all records after the design of a library has changed, or when it has
// come in from elsewhere. What takes the library's id saves it on the way (record_walk.h).
#pragma once

#include <cstdint>
#include <functional>
#include <span>

#include "dbapp/schema/fields/field_type.h"

class FieldValueMap;
class HDBField;
class HDBRecord;
class HTarget;

namespace dbapp {

// Runs the change of one value of a record, and lets all indexes follow it.
void ChangeIndexedValue(HTarget& root, HDBField& field, HDBRecord& record,
                        const std::function<void()>& change);
// The same as one step of a larger change, whose end moves the record in the sort definitions.
void ChangeValue(HTarget& root, HDBField& field, HDBRecord& record, FieldValueMap& before,
                 const std::function<void()>& change);
// Further steps, which calculate these Calc and TimeCalc fields anew, in this order.
void RecalculateDependents(HTarget& root, HDBRecord& record, std::span<const uint32_t> fields,
                           FieldValueMap& before);

}  // namespace dbapp

// These two leave the indexes of the fields, and of their sort definitions, to be rebuilt.
//
// Brings the values of a field that has a new type along, by the settings that it still has from
// the old one (value_converter.h). A TimeCalc field had the kind that it calculated; where that is
// kUnknown, nothing is left of its values.
void ConvertFieldValues(uint32_t library, uint32_t field, HDBFieldType old_type);
// Calculates these Calc and TimeCalc fields anew, in this order.
void RecalculateFields(uint32_t library, std::span<const uint32_t> fields);

// All that follow keep the indexes in step.
//
// Puts the choices of a check box list into the order of its options.
void ResortCheckBoxListValues(uint32_t library, uint32_t field);
bool ResortCheckBoxListStep(uint32_t library, uint32_t field, uint32_t& position);

// Remove links whose scheme is not allowed here; references to companies and shared files; the
// simple replies to comments; and who has pressed the count buttons.
void PurgeDisallowedURLValues(HTarget& root);
void PurgeAppLinkValues(HTarget& root);
void PurgeSimpleReplies(HTarget& root);
void ResetCountButtons(uint32_t library);
