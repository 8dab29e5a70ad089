// Who has pressed a count button. A record keeps a list of ids for each such field; pressing one is
// an edit, and so the business of dbapp/values.
#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HObject;
class HValues;

// Made when it is missing. kErrorObjectMissing for an unknown record.
HValues& GetCountButtonUsers(HObject& record, uint32_t field);
HValues& GetRecordCountButtonUsers(uint32_t library, uint32_t record, uint32_t field);
void RemoveCountButtonUsers(HObject& record, uint32_t field);

// For a library from elsewhere: nobody has pressed any of its buttons. It saves the library on the
// way.
void ResetCountButtons(uint32_t library);

// What the button says to one who has pressed it.
HString MakeCancelLabel(const HString& label);
