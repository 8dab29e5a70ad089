#pragma once

#include <cstdint>
#include <optional>

#include "foundation/values/vector.h"
#include "objectdb/model/record.h"

// What somebody may do with a thing. Every level includes the ones before it.
enum AccessLevel : int32_t { kReads = 10, kWrites = 20, kCreates = 30, kManages = 100 };

// Who may do what with the object that has it as its child "Access": an address book, a shared
// folder, a calendar. "All" is the level of everybody, "Guest" that of visitors who are not logged
// in, "User" that of every user; the value under an id is the level of that user or of the members
// of that group. A user has the highest that any of them gives him.
class HAccess : public HRecord {
 public:
  static constexpr char kClassName[] = "Access";

  using HRecord::HRecord;
  const char* GetClassName() const override { return kClassName; }

  // Pages ask "DenyRead", "DenyWrite", "DenyCreate", "DenyFull" and "Deny" (the same), which tell
  // of the visitor of this request, "LoginDeny" and "IsValid": 1 or empty.
  HValue GetProperty(const char* name) override;
  // "IDs" lists the ids of users and groups that have a level.
  HObject* GetObject(const char* name) override;

  // User 0 is the visitor of this request. An unknown user is only given what all users have.
  bool IsDenied(int32_t level, uint32_t user_id = 0);
  // The same by his own level and those of his groups alone.
  bool IsUserIdDenied(int32_t level, uint32_t user_id);
  bool IsLoginUserDenied(int32_t level);
  bool IsUserDenied(int32_t level, HObject* user);
  // Whether there is anybody to whom it gives something. Reckoned once.
  bool IsValid();

 private:
  class Ids : public HObject, public HVector {
   public:
    explicit Ids(const HAccess& access) : access_(access) {}
    HView GetInterface(HInterfaceKind kind) override;
    int32_t GetCount() const override;
    HValue GetAt(int32_t index) const override;

   private:
    const HAccess& access_;
  };

  bool Gives(uint32_t id, int32_t level) { return GetValueAt(id).GetLong() >= level; }
  bool HasSomebody();

  Ids ids_{*this};
  std::optional<bool> is_valid_;
};
