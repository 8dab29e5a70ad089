#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HFile;

// Adds a line with the time to "errorlog.txt" in the user directory, where background work notes
// what went wrong. False when there is no such directory, no message, or the file cannot be opened.
// The file is rotated at 10 MiB, and its 9 last copies are kept. Lines of several processes are all
// kept.
bool WriteErrorLog(const HString& message);

// Adds an error of a hosted installation to "error.log-json" there: one JSON object on a line, with
// "time", "code", "message", and the "domain", "method" and "page" of the log's context. Never
// throws; false when nothing was written.
bool WriteJsonErrorLog(int32_t code, const HString& message);

// Empties an open log file that has reached `limit` bytes after copying it beside itself, as
// "name_20200131235959.log", and deletes the oldest copies, so that with the file itself no more
// than `generations` are left. A limit of 0 means never. False when the file is not open, has no
// extension, or cannot be copied; it is then as it was.
bool RotateFile(HFile& file, int64_t limit, int32_t generations);
