// Running numbers. A record keeps the text as the field's value, and the bare number as its hidden
// one.
#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HDBField;
class HDBRecord;

namespace dbapp {

// Of a Numbering field.
inline constexpr char kNumberingStart[] = "Start";
inline constexpr char kNumberingNext[] = "NextNumber";
inline constexpr char kNumberingWasChanged[] = "SettingChangedAfterNumbering";

// "Prefix", the number with zeros up to the width "ZeroSuppress", and "Suffix", with the patterns
// filled in for that time.
HString FormatRunningNumber(HDBField& field, int32_t number, int32_t time_stamp);

}  // namespace dbapp

// Replaces "%YYYY%", "%YY%", "%MM%", "%M%", "%DD%" and "%D%" by the local date.
void ApplyNumberingDatePatterns(HString& text, int32_t time_stamp);

// Whether a record takes the field's next number, or only has its own, if any, written anew.
enum class Renumbering { kNewNumbers, kNewFormat };

// With the date of the record's creation; indexes are the caller's. kErrorOutOfRunningNumbers
// beyond 999,999,999.
void AssignRecordNumber(HDBRecord& record, HDBField& field, Renumbering how);

// The same for all records, as a change by the visitor, with their indexes. It saves the library on
// the way, and does nothing for an unknown field. A step is one batch; true while records remain.
void RenumberRecords(uint32_t library, uint32_t field, Renumbering how);
bool RenumberRecordsStep(uint32_t library, uint32_t field, uint32_t& position, Renumbering how);
