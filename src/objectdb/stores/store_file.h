#pragma once

#include <cstdint>
#include <string>

#include "foundation/text/string.h"
#include "objectdb/stores/sqlite_connection.h"

// An SQLite store in the making, filled record by record. It grows apart from the place where it
// will stand and is gone with this object unless it was placed, so that nobody ever meets half a
// store. What goes wrong is thrown as HSQLiteFailure.
class HNewStore {
 public:
  // Creates the file and its table.
  explicit HNewStore(const HString& target);
  // The same in memory, which has no other place.
  HNewStore();
  ~HNewStore();
  HNewStore(const HNewStore&) = delete;
  HNewStore& operator=(const HNewStore&) = delete;

  void Write(uint32_t oid, const void* record, int size);
  void Write(uint32_t oid, std::string_view record) {
    Write(oid, record.data(), static_cast<int>(record.size()));
  }
  // Ends the writing. The next object of the store will get the id that follows `last_oid`.
  void Finish(uint32_t last_oid);

  // Puts the finished file into its place, if that is free. With `replace` it takes the place of
  // what is there in one step, so that one of the two is there at every moment.
  bool Place(bool replace);

  // The finished store, for those who go on with it where it is.
  HSQLiteConnection& GetConnection() { return connection_; }

 private:
  HNewStore(std::string target, std::string path);
  void Create(const std::string& path);

  std::string target_;
  std::string path_;
  HSQLiteConnection connection_;
  HSQLiteStatement insert_;
};

// Deletes a store file with the companions that SQLite may have left beside it. False when one of
// them stays.
bool RemoveDatabaseFiles(const HString& path);
