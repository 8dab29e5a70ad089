// The value of one field as a record's form sends it, under the field's id. These store it in the
// record and leave rights and indexes to the caller.
#pragma once

#include <cstdint>
#include <vector>

#include "foundation/values/value.h"

class HDBField;
class HDBRecord;
class HProperties;

// A value that is required and missing is kErrorBlankText.
enum class ValueNeed { kOptional, kRequired };

// As text; the second also takes "ID_Alias" as the hidden value.
void SetRecordValueFromRequest(HDBRecord& record, uint32_t field, const HProperties& arguments,
                               ValueNeed need);
void SetRecordValueAndAliasFromRequest(HDBRecord& record, uint32_t field,
                                       const HProperties& arguments, ValueNeed need);
// As the hidden value when "EditModeID" is set, else as the plain one. The other is emptied.
void SetEditModeValueFromRequest(HDBRecord& record, uint32_t field, const HProperties& arguments);
// A Date, Time or DateTime: typed as "TextID", or chosen in the request's "ID.Year" and so on.
void SetDateTimeValueFromRequest(HDBRecord& record, HDBField& field, const HProperties& arguments,
                                 ValueNeed need);
// From those of "ID_Day" to "ID_Second" that the field offers. kErrorInvalidSpan for anything but
// digits, and for a span that is too long.
void SetTimeSpanValueFromRequest(HDBRecord& record, HDBField& field, const HProperties& arguments);
// From "ID-1", "ID-2" and so on, one for each choice that the record's form offers.
void SetCheckBoxListValueFromRequest(HDBRecord& record, HDBField& field,
                                     const HProperties& arguments);

// Whether an input was filled in or left untouched. Anything else is kErrorBadDate, kErrorBadTime
// and kErrorInvalidDateTime.
enum class MomentInput { kValid, kBlank };
MomentInput CheckDateValue(const HValue& value);
MomentInput CheckTimeValue(const HValue& value);
MomentInput CheckDateTimeValue(const HValue& value);

namespace dbapp {

// What a form offers for a Radio or CheckBoxList field: its options, and behind them whatever the
// record holds that is no option any more. Else saving the record would drop that.
std::vector<HValue> ListOfferedChoices(HDBField& field, const HValue& stored);

// What the three last setters store, for those who want the value itself; empty for none.
HValue ReadMomentArgument(HDBField& field, const HProperties& arguments);
HValue ReadTimeSpanArguments(HDBField& field, const HProperties& arguments);
HValue ReadCheckBoxArguments(HDBField& field, const HProperties& arguments, const HValue& stored);

}  // namespace dbapp
