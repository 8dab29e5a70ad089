#pragma once

#include "foundation/text/string.h"

// Removes what nobody comes back for: expired sessions, and the unfinished files and
// transaction files that killed processes left a day ago or more. It reads whole directories, so
// the server does it only now and then, when its answer is sent.
void SweepOldFiles();

// The directory for files that are of no use after a minute. They go with the next sweep.
HString GetBriefDirectory();
