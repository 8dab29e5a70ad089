#pragma once

#include "foundation/files/file_transaction.h"
#include "server/system.h"

// The changes to files that are committed or dropped together with the request's stores.
inline HFileTransaction& GetFileSteps() { return GetCurrentSystem().GetFileTransaction(); }
