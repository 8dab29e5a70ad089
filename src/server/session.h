#pragma once

#include <memory>

#include "foundation/string.h"

class HOdbDatabase;
class HTarget;

// What the server remembers of a user between two requests: named values in a small store file of
// its own, which one request at a time holds.
class HSession {
 public:
  ~HSession();

  // Only 40 lower-case hexadecimal digits are a session's id.
  static bool IsValidId(const HString& id);

  const HString& GetId() const { return id_; }
  // The object with the named values. Ask again after CommitAndReload.
  HTarget& GetValues();
  // Saves changed values now. False when they cannot be written.
  bool Save();
  // Saves and reads everything anew; objects of before are gone.
  bool CommitAndReload();

 private:
  friend class HSystem;
  HSession(const HString& id, std::unique_ptr<HOdbDatabase> store);

  HString id_;
  std::unique_ptr<HOdbDatabase> store_;
};
