// The operations of HSQLiteDatabase that make a whole new store.

#include "objectdb/stores/odb_database.h"
#include "objectdb/stores/sqlite_database.h"
#include "objectdb/stores/store_file.h"

namespace {

// Fills an HNewStore from a source and moves it over the target only once it is finished, so that
// a failure before that leaves the target alone. Convert loads each object and writes it out anew,
// with the callback in between; CopyTo passes on the raw records of the open store. On both ways
// Finish needs the last id and has to come before Place.
constexpr char kConvert[] = "Database convert";

// Copies the objects one by one, changed on the way by the callback, and answers the last id that
// the source has handed out.
uint32_t CopyObjects(HDatabase& source, HNewStore& target,
                     const HSQLiteDatabase::ObjectCallback& callback) {
  constexpr int32_t kBatch = 1000;
  HDatabaseBuffer record;
  const auto copy = [&](uint32_t oid) {
    // Looked up again by id, because a pointer fetched before the callback ran may be stale.
    const HPersist* object = source.FindLoaded(oid);
    if (!object) return;  // the callback has removed it
    HDatabase::WriteObject(oid, *object, record);
    target.Write(oid, record.GetWritten());
  };
  uint32_t last = source.GetLastOID();
  for (uint32_t next = 0;;) {
    const std::vector<uint32_t> oids = source.ListOIDs(next, kBatch);
    if (oids.empty()) return last;
    for (const uint32_t oid : oids) {
      HPersist* object = source.GetObject(oid);
      if (!object && source.ContainsOID(oid)) {
        // Left out, it would be lost.
        throw HSQLiteFailure(SQLITE_CORRUPT,
                             HString::Formatted("Cannot load object, OID=%lu", oid));
      }
      if (object && callback) callback(*object);
      copy(oid);
    }
    // What the callback has added is only in memory.
    while (last < source.GetLastOID()) copy(++last);
    // Ids may have gaps: adding kBatch instead could list an id twice, and its second insert would
    // fail on the primary key.
    next = oids.back() + 1;
    source.ClearLoaded();
  }
}

}  // namespace

bool HSQLiteDatabase::ConvertFromOdb(const HString& source, const HString& target,
                                     const ObjectCallback& callback) {
  HOdbDatabase store;
  return Convert(store, source, target, callback);
}

bool HSQLiteDatabase::RebuildStore(const HString& source, const HString& target,
                                   const ObjectCallback& callback) {
  HSQLiteDatabase store;
  return Convert(store, source, target, callback);
}

bool HSQLiteDatabase::Convert(HDatabase& source, const HString& source_path, const HString& target,
                              const ObjectCallback& callback) {
  try {
    HDatabaseException error;
    if (!source.Open(source_path, kReadOnly, &error)) {
      throw HSQLiteFailure(SQLITE_CANTOPEN, HString::Formatted("Failed to open odb database (%d)",
                                                               error.GetCause()));
    }
    HNewStore store(target);
    // A negative size counts KiB, so this is 40 MiB.
    store.GetConnection().SetPragma("cache_size", "-40960");
    store.Finish(CopyObjects(source, store, callback));
    source.Close();
    if (!store.GetConnection().IntegrityCheck())
      throw HSQLiteFailure(SQLITE_CORRUPT, "Integrity check failed");
    // Place closes the connection, so the integrity check has to come before it.
    if (!store.Place(true))
      throw HSQLiteFailure(SQLITE_CANTOPEN, "Failed to remove existing odbx/lmbx database");
    return true;
  } catch (const HException& exception) {
    return Report(kConvert, exception);
  }
}

bool HSQLiteDatabase::CopyTo(const HString& path) {
  if (!IsOpen()) return false;
  try {
    HNewStore copy(path);
    CopyRecordsTo(copy);
    return copy.Place(true);
  } catch (const HException& exception) {
    return Report(kConvert, exception);
  }
}

void HSQLiteDatabase::CopyRecordsTo(HNewStore& target) {
  // Changes still in memory go into the open transaction first, where the SELECT on the same
  // connection sees them uncommitted.
  WriteModified();
  HSQLiteStatement records;
  Check(records.Prepare(*connection_,
                        "SELECT oid, object_data FROM " + schema_ + "xn_main ORDER BY oid"),
        "Failed to parepare statements");
  int code;
  while ((code = records.Step()) == SQLITE_ROW) {
    int size;
    const void* bytes = records.GetBytes(1, size);
    target.Write(static_cast<uint32_t>(records.GetNumber(0)), bytes, size);
  }
  // The loop ends on an error as well as on the last row; unchecked, a partial copy would pass for
  // a whole one.
  Check(code, "Failed to read objects");
  target.Finish(GetLastOID());
}
