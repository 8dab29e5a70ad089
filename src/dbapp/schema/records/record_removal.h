// Deleting records: one, those that a search selects, or all. Nobody is told, and nothing logged.
#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HDBRecord;
class HObject;
class HTarget;

namespace dbapp {

// Takes the record out of every index and deletes it, with its activities and the files of its
// fields and comments. It asks for no right.
void RemoveRecord(HTarget& root, HDBRecord& record);

// Whether the visitor may delete, and sees, all records. Anybody else goes record by record.
bool MayClearLibrary(HTarget& root);

}  // namespace dbapp

// The first of these that is given selects; without any, all records are meant.
struct RecordSelection {
  HString search_text = {};
  // Conditions that are not stored in the library, such as a search draft.
  HObject* draft = nullptr;
  // kErrorObjectMissing for an unknown one.
  uint32_t query = 0;
};
// Deletes up to 1,000 selected records that the visitor may delete, from the newest down. When more
// remain it moves the position on, which is 0 at first, saves the library and answers true.
bool DeleteRecordsStep(uint32_t library, const RecordSelection& selection, uint32_t& position);

// What becomes of the running numbers when all records go.
enum class RunningNumbers { kGoOn, kStartAgain };
// Deletes all records at once, unasked; the next one is number 1. The id tells whose attached files
// go, so with a template's root it must be the template's.
void ClearLibraryRecords(uint32_t id, HTarget& root, RunningNumbers numbers);
void ClearLibraryRecordsById(uint32_t library, RunningNumbers numbers);
