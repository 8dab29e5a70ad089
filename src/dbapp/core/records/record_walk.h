// Going through all records of a library, from the lowest number up, on a cursor of one's own. A
// record that was loaded for the visit and not changed leaves memory after it.
#pragma once

#include <cstdint>
#include <functional>

class HDBRecord;
class HTarget;

namespace dbapp {

using RecordVisitor = std::function<void(HDBRecord& record)>;

// Without a save, so it serves templates too.
void VisitAllRecords(HTarget& root, const RecordVisitor& visit);

// How many records are rewritten between two saves, and how many indexed.
inline constexpr int32_t kRewriteBatchSize = 1000;
int32_t GetIndexBatchSize();

// Visits so many records from the number `position` on, which is 0 at first. When more remain it
// moves the position on, saves the library (CommitDatabaseAndClearTemplate) and answers true. Every
// object of the library is dead then, so each batch fetches its own:
//
//   bool Step(uint32_t library, uint32_t id, uint32_t& position) {
//     HDBField& field = GetField(GetLibraryRoot(library), id);
//     return VisitRecordBatch(library, position, kRewriteBatchSize, [&](HDBRecord& record) { … });
//   }
bool VisitRecordBatch(uint32_t library, uint32_t& position, int32_t size,
                      const RecordVisitor& visit);
// All batches of kRewriteBatchSize, for a visitor that keeps no object of the library.
void RewriteAllRecords(uint32_t library,
                       const std::function<void(HTarget& root, HDBRecord& record)>& rewrite);

}  // namespace dbapp
