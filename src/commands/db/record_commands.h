// The commands for one library's records. Those that change a record ask for the right to it
// (kErrorMayNotReadRecord and kErrorMayNotWriteRecord). Those that only read ask for none, so pages
// give them only the record of their own access check, or those of a list.
#pragma once

#include "commands/command.h"

// "Record" on pages:
//
//   GetRowSet(library, sort_key, ascending, head, head_id, query or words, rights, whole_walk,
//             numbering_index)                  see records/record_list.h; rights 0 are reading
//   MatchCondition(number, query, words, draft_key)   whether the first of the three that is given
//                                               finds the record of "DID"; kErrorRecordMissing
//                                               without the record
//   UpdateAccessTime(library, number)           the user has seen it
//   GetCurTimeCalcValue(library, number, field)
//
// An edit begins with Lock(record), which does nothing while somebody holds the lock, and ends with
// Unlock(record) or with Modify(). That takes the record "RID" of "DID" and the fields "IFID";
// without any, those of the form view "FVID2", or all. ForcedUnlock(record) ends anybody's edit, if
// the user may edit the library "DID". Press() needs no lock: it presses or, with the value "off",
// releases the count button "IFID".
class HDBRecordCommand : public HCommandBase {
 public:
  HDBRecordCommand();
};

// "RecordComment", for the record "RID" of "DID": AddComment() takes "NewComment" and the request's
// files, and answers the key; DeleteComment() takes that key as "RCID".
class HDBRecordCommentCommand : public HCommandBase {
 public:
  HDBRecordCommentCommand();
};

// "Relation": RelationRecord(library, field, number) answers the record of the other library from
// which that field takes its value, if the user may read it there. EnableAccess(relation) tells
// whether he may follow a relation of "DID".
class HDBRelationCommand : public HCommandBase {
 public:
  HDBRelationCommand();
};

// "Task" on pages:
//
//   Handle()                                    one step of the record "RID" of "DID", which the
//                                               user has locked, with the comment "NewComment"
//   GetTaskDatabases(user)
//   GetTaskCount(library, user, started_only)   without the last, only those that have started
//   GetTaskCountByDate(library, user, date)
class HDBTaskCommand : public HCommandBase {
 public:
  HDBTaskCommand();
};
