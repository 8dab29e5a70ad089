#pragma once

#include <cstdint>
#include <vector>

#include "foundation/values/value.h"

class HRecord;
class HVector;

// The names under which a user's record keeps one unread list.
struct UnreadListKeys {
  // The ids, the newest first.
  const char* ids;
  // By id, when he was last notified; and the class of that record.
  const char* times;
  const char* times_class;
};

// The tasks, documents or reports of which one user was notified. Reading does not touch the list,
// which lies in a store that all share: it is judged against the record of his read times, and
// cleaned when he writes that store anyway. Only Notify makes what is missing.
class UnreadList {
 public:
  // A missing owner has an empty list, and cannot be notified.
  UnreadList(HObject* owner, const UnreadListKeys& keys) : owner_(owner), keys_(keys) {}

  // Puts the id first, with the request's time.
  void Notify(uint32_t id);
  // False when it was not there.
  bool Remove(uint32_t id);
  // Sets a later time back to this one: what he was notified of has been taken back.
  void SetBack(uint32_t id, const HValue& time);
  // Removes the list from its owner.
  void Delete();

  bool IsEmpty() const;
  bool Contains(uint32_t id) const;
  std::vector<uint32_t> GetIds() const;
  // Empty when he was not notified.
  HValue GetTime(uint32_t id) const;

  // Whether the id is listed, and was never read or last read before its time. Without a record of
  // read times nothing was read.
  bool IsUnread(uint32_t id, HRecord* read_times) const;
  std::vector<uint32_t> ListUnread(HRecord* read_times) const;
  void RemoveRead(HRecord* read_times);

 private:
  HVector* FindIds() const;
  HRecord* FindTimes() const;
  bool WasRead(uint32_t id, HRecord* read_times) const;

  HObject* owner_;
  UnreadListKeys keys_;
};
