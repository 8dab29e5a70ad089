// Finding the record that a relation leads to, and taking values from it.
#pragma once

#include "foundation/values/value.h"

class HDBField;
class HDBFieldRelation;
class HDBRecord;
class HRecord;
class HTarget;

// The latest record of the related library whose key field has the key, among those that the
// visitor may read; null for none. An empty key finds a record without one. `key_field` is the
// field that the key comes from. kErrorObjectMissing when the related field has lost its index.
HDBRecord* FindRelatedRecord(HTarget& related_root, HDBField& related_field, const HValue& key,
                             HDBField& key_field);
// The same for a record of the relation's own library, whose root is given. Null also when a key
// field is gone, and for a relation of a library to itself.
HDBRecord* FindRelatedRecords(HTarget& root, HDBFieldRelation& relation, HRecord& record);

// Gives the record's field the related record's value of the related field, converted to its own
// type, with the markup of a formatted text or the text of a link. Without a related record or a
// value there, the field is emptied. The caller keeps the indexes in step.
void CopyLookupValue(HRecord& record, HDBField& field, HRecord* related, HDBField& related_field);

namespace dbapp {

// Empties a field for which no related record was found. The related field may be gone too.
void ClearLookupValue(HRecord& record, HDBField& field, HDBField* related_field);

}  // namespace dbapp
