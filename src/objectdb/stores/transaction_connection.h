#pragma once

#include <string>

#include "foundation/text/string.h"

class HSQLiteDatabase;

// The connection that the written stores of one request share, so that one commit changes them all.
// It stands on an empty file of its own, which the first store to join creates and which is deleted
// at the end of the request.

// Gets ready for a request, before SQLite is first used: makes the directories, routes SQLite's
// memory to the program's pool and its temporary files to `temporary_directory`. Throws
// HFileException 1 when a directory cannot be made.
void PrepareTransactionDatabase(const HString& directory, const HString& temporary_directory = {});

// What HSQLiteDatabase::Open takes as shared connection; null outside of a request.
HSQLiteDatabase* GetTransactionDatabase();

// Rolls back what was not committed and removes the file. Every store is closed before.
void DiscardOpenSQLiteDatabase();

// Whether a file that a killed process has left in that directory is still needed to roll its
// commit back in all stores alike.
bool IsNamedByJournal(const std::string& path);
