// Rewriting the values of all records after the design of a library has changed, or when it has
// come in from elsewhere. What takes the library's id saves it on the way (record_walk.h).
#pragma once

#include <cstdint>
#include <span>

#include "dbapp/core/fields/field_type.h"

class HDBRecord;
class HTarget;

namespace dbapp {

// Calculates these Calc and TimeCalc fields of one record anew, in this order. It belongs into a
// RecordUpdate.
void RecalculateValues(HTarget& root, HDBRecord& record, std::span<const uint32_t> fields);

}  // namespace dbapp

// These two leave the indexes of the fields, and of their sort definitions, to be rebuilt.
//
// Brings the values of a field that has a new type along, by the settings that it still has from
// the old one (value_converter.h). A TimeCalc field had the kind that it calculated; where that is
// kUnknown, nothing is left of its values. A text that is no number keeps a field from becoming a
// Number: kErrorTextIsNoNumber, which names the records.
void ConvertFieldValues(uint32_t library, uint32_t field, HDBFieldType old_type);
// Calculates these Calc and TimeCalc fields anew, in this order.
void RecalculateFields(uint32_t library, std::span<const uint32_t> fields);

// All that follow keep the indexes in step.
//
// Puts the choices of a check box list into the order of its options.
void ResortCheckBoxListValues(uint32_t library, uint32_t field);
bool ResortCheckBoxListStep(uint32_t library, uint32_t field, uint32_t& position);

// Remove links whose scheme is not allowed here, references to companies and shared files, and the
// simple replies to comments.
void PurgeDisallowedURLValues(HTarget& root);
void PurgeAppLinkValues(HTarget& root);
void PurgeSimpleReplies(HTarget& root);
