// Where users may be limited to the records that they have created, each creator has copies of all
// the library's indexes with his records alone, so that his lists cost no more than anybody's.
//
// The root's "CreatorIndex" has an entry for each user, which has an object for each copy under the
// copy's key, whose relation "Index" is the copy. A record that is removed from the store leaves
// every copy by itself. Without creator rights in the library's "Access", and for a record without
// "UID", nothing is entered anywhere.
#pragma once

#include <cstdint>

#include "dbapp/core/indexes/index_map.h"

class FieldValueMap;
class HDBField;
class HDBRecord;

namespace dbapp {

// The keys of the copies.
inline constexpr char kRecordsCopy[] = "Records";
inline constexpr char kChangeTimeCopy[] = "WhatsNew";
inline constexpr char kCreationTimeCopy[] = "CreateTime";
// That of a field or of a sort definition.
inline HString GetCopyKey(uint32_t id) { return HValue(id).GetString(); }

bool HasCreatorIndex(HTarget& root);
// The visitor's own copy of that key, or null.
HObject* FindVisitorCopy(HTarget& root, const HString& key);

}  // namespace dbapp

// The entry of the user who is logged in, or null.
HMap* GetLoginUserCreatorEntry(HTarget& root);
// Whether the visitor, or anybody, has a copy for that field or sort definition.
enum class WhichCreator { kAny, kVisitor };
bool IsCreatorInLibrary(uint32_t library, uint32_t copy, WhichCreator which);

// Enters a new record into the copy by record number; kErrorInternal when it is there.
void AddToCreatorRecords(HTarget& root, HDBRecord& record);
// Repeat in the creator's copy what was done in one of the library's indexes.
void UpdateCreatorSubIndex(HTarget& root, HDBRecord& record, const HString& copy,
                           const OldIndexKey& old_key, const HValue& new_key);
void UpdateCreatorCompositeSubIndex(HTarget& root, HTarget& definition, HDBRecord& record,
                                    const OldIndexKey& old_key, const HValue& new_key);
// Takes a record whose "UID" has changed from all copies of the previous creator to the new one's.
void MoveRecordCreatorIndexes(HTarget& root, HDBRecord& record, const FieldValueMap& before);

void DropCreatorIndex(HTarget& root);
// Every creator's copy for a field or sort definition, and his copy by the time of creation.
void RemoveCreatorSubIndexes(uint32_t library, uint32_t copy);
void RemoveCreatorCreateTimeIndexes(uint32_t library);

// Builds the copies for one field anew, or without a field all of them. Saves the library on the
// way.
void RebuildCreatorIndex(uint32_t library, uint32_t field = 0);
bool RebuildCreatorIndexBatch(uint32_t library, uint32_t& position, uint32_t field);

// Whether the record stands where it should in its creator's copy for the field; whether all
// records do; and whether they do for all fields.
bool IsRecordInCreatorFieldIndex(HDBField& field, HDBRecord& record);
bool CheckCreatorIndexForField(HTarget& root, HDBField& field);
bool CheckCreatorIndexForFields(HTarget& root);
void RebuildCreatorIndexIfIncomplete(uint32_t library);
