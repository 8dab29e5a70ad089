#pragma once

#include <cstdint>

class HDatabaseOpener;
class HObject;
class HTarget;
class HTreeSet;

// Personal messages and the follows of events are spread over numbered member stores, so that
// requests can write side by side. A member's number, from 1 on, is the "DBID" of what lies in it.
// Its root holds the set "PrivateMessages" and the object "Calendar".
//
// Members open at their first use, for writing in a request that writes the store "Message", and
// are committed with all other stores. Without a manager the "Get" operations raise
// kErrorObjectMissing; the "Find" operations answer null and create nothing.

inline constexpr char kPrivateMessages[] = "PrivateMessages";

// Makes the process's manager, unless there is one. The system object calls this.
void CreateMessageDatabaseManager(HDatabaseOpener& opener);
// Makes a manager that knows the names of the stores, in place of the present one.
void RegisterMessageDatabase(HDatabaseOpener& opener);

// A member that nobody else has open, or the one that this request writes already; `number` tells
// which. kErrorBusy when all are busy, kErrorCannotOpenStore when none can be used.
HTarget& GetWritableMessageDatabase(uint32_t& number);
HTreeSet& GetWritablePrivateMessages(uint32_t& number);
HTarget& GetWritableCalendarRoot(uint32_t& number);

// A member by its number. kErrorCannotOpenStore for one that has never been written.
HTarget& GetMessageDatabaseRoot(uint32_t number);
HTarget* FindMessageDatabaseRoot(uint32_t number);
HTreeSet& GetPrivateMessagesOf(uint32_t number);
HTreeSet* FindPrivateMessagesOf(uint32_t number);
HTarget& GetCalendarRootOf(uint32_t number);
HTarget* FindCalendarRootOf(uint32_t number);

// A message of a member. kErrorObjectMissing when it is missing.
HTarget& GetPrivateMessage(uint32_t number, uint32_t id);
HTarget* FindPrivateMessage(uint32_t number, uint32_t id);

// How many members there are. Their number can only grow: kErrorInternal.
uint32_t GetMessageDatabaseCount();
void SetMessageDatabaseCount(uint32_t count);

// The messages of all members, counted once in a request. It waits for nobody: a member that
// another request is writing is left out.
int32_t CountPrivateMessages();
int32_t GetMessageCountLimit();
// kErrorTooManyMessages when the messages have reached the limit.
void CheckMessageCountLimit();

// Commits every member that is open for writing. kErrorCannotCommit when one fails.
void CommitMessageDatabases();
// Closes a member, or for 0 all of them with the manager's own store.
void CloseMessageDatabases(uint32_t number);
