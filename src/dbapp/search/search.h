// All that looks at many records of a library, or tells of their changes: searches, operations on
// what a search finds, logs, notices and their mail, and the conversion of older data.
#pragma once

// Once, at start-up.
void RegisterRecordSearch();
