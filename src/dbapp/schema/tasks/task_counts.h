// What a user has to do: the libraries that he works in, and how many tasks wait for him there.
// Both tell how things were when the page first asked, and nothing while nobody is logged in.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"

class HDBIndexMap;

// The entries of the unfinished, live libraries in which a user or one of his groups is a worker,
// in the order of their ids.
class HDBTaskDatabases : public HObject, public HCollection, public HIterator {
 public:
  static HDBTaskDatabases& GetInstance();

  // 0 is the visitor.
  void SetUser(uint32_t user);

  HView GetInterface(HInterfaceKind kind) override;
  bool IsEmpty() override { return EnsureLoaded().empty(); }
  HObject* GetByOID(uint32_t library) override;
  HIterator* GetIterator() override;
  bool HasNext() override { return position_ < EnsureLoaded().size(); }
  HObject* Next() override;

 private:
  const std::vector<uint32_t>& EnsureLoaded();

  uint32_t user_ = 0;
  std::optional<std::vector<uint32_t>> libraries_;
  size_t position_ = 0;
};

// Counts a user's tasks that are not done; for user 0 those without a worker. It goes by indexes
// alone, and counts nothing where the fields of worker or status have none or are not readable.
class HDBTaskCounter {
 public:
  static HDBTaskCounter& GetInstance();

  // A task without a starting date has started.
  enum class Which { kAll, kStarted };
  int32_t GetTaskCount(uint32_t library, uint32_t user, Which which);
  // Those due on that day; for today also those that are overdue.
  int32_t GetTaskCountByDate(uint32_t library, uint32_t user, const HDate& date);

 private:
  // The object ids of the records.
  using Tasks = std::set<uint32_t>;
  const Tasks& Compute(uint32_t library, uint32_t user);

  std::map<std::pair<uint32_t, uint32_t>, Tasks> tasks_;
};

// The index of the field that the task root links under that name; null also when the visitor may
// not read the field.
HDBIndexMap* GetTaskFieldIndex(uint32_t library, const char* name);
