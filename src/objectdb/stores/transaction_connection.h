#pragma once

#include <string>

#include "foundation/text/string.h"
#include "objectdb/stores/commit_journal.h"

class HSQLiteDatabase;

// The connection that the written stores of one request share, so that one commit changes them all.
// It stands on the file of their commit's journal, which the first store to join creates and which
// is deleted at the end of the request.

// Gets ready for a request, before SQLite is first used: makes the directories, routes SQLite's
// memory to the program's pool, and its temporary files and all unfinished ones to
// `temporary_directory`. What a killed process of the same number has left stays for
// PerformLeftJournals. Throws HFileException 1 when a directory cannot be made.
void PrepareTransactionDatabase(const HString& directory, const HString& temporary_directory = {});

// What HSQLiteDatabase::Open takes as shared connection; null outside of a request.
HSQLiteDatabase* GetTransactionDatabase();

// The journal of that connection; null outside of a request.
HCommitJournal* GetCommitJournal();

// Rolls back what was not committed and closes the connection. Every store is closed before.
void DiscardOpenSQLiteDatabase();
// All that follows the commits was carried out, or is left to others. Removes the file.
void FinishCommitJournal();

// Who carries out the entries of journals that killed processes have left; true when one is done.
void SetJournalPerformer(bool (*perform)(HJournalEntry& entry));
void PerformLeftJournals(const HString& directory, LeftJournals which);

// Whether a file that a killed process has left in that directory is still needed to roll its
// commit back in all stores alike.
bool IsNamedByJournal(const std::string& path);
