// Whether a library takes comments on its records, and from whom. The root's child
// "RecordCommentConfig" keeps that: "IsValid", the list "Access", and the settings of simple
// replies. IsRecordCommentEnabled is in core/records/records.h.
#pragma once

#include <cstdint>

class HProperties;
class HTarget;
class HValue;

// Made when it is missing.
HTarget& GetRecordCommentConfig(HTarget& root);
// Whether the user may read comments; 0 is the visitor. kErrorObjectMissing for a library without
// these settings.
bool CanReadRecordComments(HTarget& root, uint32_t user = 0);

// Switches comments on when they are off, and off when they are on.
void ToggleRecordComments(uint32_t library);
void ApplyCommentSimpleReplyConfig(uint32_t library, const HProperties& arguments);
// Lets every subject that an argument "UID" names read and write comments.
void SetCommentAccessFromRequest(uint32_t library, const HProperties& arguments);
// Subject and rights are those of SetAccessEntry.
void SetCommentAccessEntry(uint32_t library, const HValue& subject, int32_t rights);
