/*
 * Walks the records of a library by rising number, either all at once or in batches with a save
 * after each batch but the last. A batch hands on the number of the first record it did not visit,
 * and the next one seeks that number on a fresh cursor.
 */
#include "dbapp/core/records/record_walk.h"

#include <algorithm>
#include <optional>

#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "foundation/error_codes.h"
#include "server/server.h"

namespace dbapp {

namespace {

// Answers the number of the first record that was left, if any was.
std::optional<uint32_t> VisitRecords(HTarget& root, uint32_t first, int32_t count,
                                     const RecordVisitor& visit) {
  HDBRecords* records = FindRecords(root);
  if (!records) return std::nullopt;
  HDWordItem start;
  start.key = first;
  HDBRecords::Cursor cursor(*records);
  for (cursor.Seek(start, 0, false); const HDWordItem* item = cursor.Get(); cursor.Move(false)) {
    // With a count of 1000 the 1001st entry ends the walk before it is loaded. If exactly 1000 are
    // left, the cursor runs out first and nothing remains.
    if (count-- == 0) return item->key;
    bool newly_loaded = false;
    auto* record =
        dynamic_cast<HDBRecord*>(root.GetDatabase()->GetObject(item->oid, &newly_loaded));
    if (!record) throw HServerException(kErrorInternal);
    visit(*record);
    // A record that was in memory before stays there, as others may be using it.
    if (newly_loaded) record->Unload();
  }
  return std::nullopt;
}

}  // namespace

void VisitAllRecords(HTarget& root, const RecordVisitor& visit) {
  VisitRecords(root, 0, INT32_MAX, visit);
}

int32_t GetIndexBatchSize() {
  // At least 1, because a batch of 0 would answer true without moving the position, and a loop
  // over it would never end.
  return std::max(GetCurrentGeneralServer().GetLimit("MAKE_INDEX_UNIT"), 1);
}

bool VisitRecordBatch(uint32_t library, uint32_t& position, int32_t size,
                      const RecordVisitor& visit) {
  const std::optional<uint32_t> next = VisitRecords(GetLibraryRoot(library), position, size, visit);
  // The last batch returns here without a save.
  if (!next) return false;
  position = *next;
  CommitDatabaseAndClearTemplate(library);
  return true;
}

void RewriteAllRecords(uint32_t library,
                       const std::function<void(HTarget& root, HDBRecord& record)>& rewrite) {
  uint32_t position = 0;
  for (bool has_more = true; has_more;) {
    // Fetched for each batch, since the save at the end of the one before leaves the old root
    // dead.
    HTarget& root = GetLibraryRoot(library);
    has_more = VisitRecordBatch(library, position, kRewriteBatchSize,
                                [&](HDBRecord& record) { rewrite(root, record); });
  }
}

}  // namespace dbapp
