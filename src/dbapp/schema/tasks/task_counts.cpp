#include "dbapp/schema/tasks/task_counts.h"

#include <algorithm>

#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/indexes/index_map.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/tasks/task_root.h"
#include "foundation/page_state.h"
#include "objectdb/trees/number_maps.h"
#include "server/stored.h"
#include "server/system.h"

using namespace dbapp;

namespace {

std::vector<uint32_t> ListTaskLibraries(HTarget& user) {
  auto* workers = FindChild<HDWordMap>(GetDBStore(), kTaskWorkersKey);
  if (!workers) return {};
  std::vector<HObject*> subjects = ListMembers<HObject>(user.GetRelation("Groups"));
  subjects.push_back(&user);
  std::set<uint32_t> libraries;
  for (HObject* subject : subjects) {
    HTarget* worker = AsTarget(workers->Seek(subject->GetOID()));
    if (!worker) continue;
    for (HDBDatabase* entry : ListMembers<HDBDatabase>(worker->GetRelation(kLibrariesKey))) {
      if (!IsLibraryDeleted(*entry)) libraries.insert(entry->GetOID());
    }
  }
  return {libraries.begin(), libraries.end()};
}

// How many of the tasks have a date from the first to the last day.
int32_t CountBetween(HDBIndexMap* dates, const HDate& first, const HDate& last,
                     const std::set<uint32_t>& tasks) {
  if (!dates || tasks.empty()) return 0;
  HDBIndexItem start;
  start.key = first;
  int32_t count = 0;
  HDBIndexMap::Cursor cursor(*dates);
  for (cursor.Seek(start, 0, false); const HDBIndexItem* entry = cursor.Get(); cursor.Move(false)) {
    if (entry->key.GetDate() > last) break;
    if (tasks.contains(entry->oid)) ++count;
  }
  return count;
}

void RemoveDone(std::set<uint32_t>& tasks, HDBIndexMap& index, HUniqueStringMap& statuses) {
  std::optional<HValue> name;
  bool is_done = false;
  HDBIndexMap::Cursor cursor(index);
  for (cursor.SeekStart(false); const HDBIndexItem* entry = cursor.Get(); cursor.Move(false)) {
    if (name != entry->key) {
      name = entry->key;
      HTarget* status = FindTaskStatus(statuses, *name);
      is_done = status && !HasFlag(*status, kStatusIsWorking);
    }
    if (is_done) tasks.erase(entry->oid);
  }
}

}  // namespace

HDBTaskDatabases& HDBTaskDatabases::GetInstance() { return GetPageState<HDBTaskDatabases>(); }

void HDBTaskDatabases::SetUser(uint32_t user) {
  if (std::exchange(user_, user) != user) libraries_.reset();
}

const std::vector<uint32_t>& HDBTaskDatabases::EnsureLoaded() {
  if (!libraries_) {
    HTarget* visitor = GetCurrentLoginUser();
    HTarget* user = visitor && user_ != 0 ? FindUser(user_) : visitor;
    libraries_ = user ? ListTaskLibraries(*user) : std::vector<uint32_t>();
  }
  return *libraries_;
}

HView HDBTaskDatabases::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kCollection) return static_cast<HCollection*>(this);
  return HObject::GetInterface(kind);
}

HObject* HDBTaskDatabases::GetByOID(uint32_t library) {
  return std::ranges::binary_search(EnsureLoaded(), library) ? FindLibrary(library) : nullptr;
}

HIterator* HDBTaskDatabases::GetIterator() {
  position_ = 0;
  return this;
}

HObject* HDBTaskDatabases::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  return FindLibrary(EnsureLoaded()[position_++]);
}

HDBTaskCounter& HDBTaskCounter::GetInstance() { return GetPageState<HDBTaskCounter>(); }

int32_t HDBTaskCounter::GetTaskCount(uint32_t library, uint32_t user, Which which) {
  const Tasks& tasks = Compute(library, user);
  const auto count = static_cast<int32_t>(tasks.size());
  if (which == Which::kAll || count == 0) return count;
  HDate tomorrow = GetCurrentSystem().GetRequestDate();
  tomorrow.NextDay();
  return count - CountBetween(GetTaskFieldIndex(library, kStartingField), tomorrow,
                              HDate(INT16_MAX, 12, 31), tasks);
}

int32_t HDBTaskCounter::GetTaskCountByDate(uint32_t library, uint32_t user, const HDate& date) {
  const Tasks& tasks = Compute(library, user);
  if (!date.IsValid() || tasks.empty()) return 0;
  const HDate first = date == GetCurrentSystem().GetRequestDate() ? HDate(0, 1, 1) : date;
  return CountBetween(GetTaskFieldIndex(library, kDeadlineField), first, date, tasks);
}

const HDBTaskCounter::Tasks& HDBTaskCounter::Compute(uint32_t library, uint32_t user_id) {
  const auto [known, is_new] = tasks_.try_emplace({library, user_id});
  Tasks& tasks = known->second;
  HTarget* user = FindUser(user_id);
  if (!is_new || !IsCurrentUserLoggedIn() || (user_id != 0 && !user) || !FindLibrary(library)) {
    return tasks;
  }
  HDBIndexMap* workers = GetTaskFieldIndex(library, kWorkerField);
  HDBIndexMap* statuses = GetTaskFieldIndex(library, kStatusField);
  HUniqueStringMap* names = FindTaskStatuses(library);
  if (!workers || !statuses || names->GetEntryCount() == 0) return tasks;
  const HString name = user ? user->GetProperty("Name").GetString() : HString();
  for (const HDBIndexItem& entry : workers->ListKey(name)) tasks.insert(entry.oid);
  if (!tasks.empty()) RemoveDone(tasks, *statuses, *names);
  return tasks;
}

HDBIndexMap* GetTaskFieldIndex(uint32_t library, const char* name) {
  HTarget* task_root = FindTaskRoot(GetLibraryRoot(library, LibraryMode::kRead));
  HDBField* field = task_root ? FindTaskField(*task_root, name) : nullptr;
  return field && IsPartReadable(*field) ? field->FindIndex() : nullptr;
}
