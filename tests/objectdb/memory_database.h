/*
 * Keeps each committed object as a string of bytes under its id, so that tests can run a whole
 * database without a file and look at its records directly. The base class reaches the records
 * through the protected overrides. Closing drops the loaded objects but leaves the records and the
 * last committed id, from which Open starts again.
 */
#pragma once

#include <map>
#include <string>
#include <vector>

#include "objectdb/model/class_registry.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/database.h"

// A store that keeps its records in memory, open for writing from the start. What was committed
// outlives Reload, and nothing else does.
class MemoryDatabase : public HDatabase {
 public:
  // The classes are registered first because Create already reads the root back from its bytes.
  MemoryDatabase() {
    RegisterObjectDatabaseClasses();
    Create("", kReadWrite);
  }
  // Closed here because the overrides of this class can't be reached any more once the base
  // destructor runs.
  ~MemoryDatabase() override { Close(); }

  bool Create(const HString&, int32_t access_mode, HDatabaseException* = nullptr) override {
    records.clear();
    stored_last_oid_ = 0;
    access_mode_ = access_mode;
    return CreateRoot() && CommitAndReload();
  }
  bool Open(const HString&, int32_t access_mode, HDatabaseException* = nullptr) override {
    access_mode_ = access_mode;
    root_ = LoadRoot();
    return root_ != nullptr;
  }
  bool Close(HDatabaseException* = nullptr) override {
    ResetState();
    access_mode_ = kClosed;
    return true;
  }
  bool Reorganize(const HString&, HDatabaseException* = nullptr) override { return true; }
  void Reopen() override {
    Close();
    Open("", kReadWrite);
  }
  bool Commit(bool = false) override {
    WriteModified();
    // LoadRoot goes back to this number, so ids given out after the last commit are forgotten on
    // reopening.
    stored_last_oid_ = last_oid_;
    return true;
  }
  void CommitAndContinue() override { CommitAndReload(); }

  // Writes everything and answers the same object as the store brings it back.
  template <class T>
  T* Reload(T* object) {
    // Read first, since the object may not outlive the reload. The answer is null if the object
    // comes back as another type.
    const uint32_t oid = object->GetOID();
    CommitAndReload();
    return dynamic_cast<T*>(GetObject(oid));
  }

  std::map<uint32_t, std::string> records;
  // Counts the records found and read, so a test can tell a loaded object from one fetched anew.
  int32_t reads = 0;

 protected:
  HPersist* ReadObject(uint32_t oid) override {
    const auto record = records.find(oid);
    if (record == records.end()) return nullptr;
    ++reads;
    HDatabaseBuffer buffer;
    buffer.Attach(record->second.data(), static_cast<int32_t>(record->second.size()));
    return RestoreObject(oid, buffer, 0);
  }
  bool HasRecord(uint32_t oid) override { return records.contains(oid); }
  // Answers ids in ascending order, beginning with `first` itself if it has a record.
  std::vector<uint32_t> ListRecords(uint32_t first, int32_t count) override {
    std::vector<uint32_t> oids;
    for (auto record = records.lower_bound(first); record != records.end() && count > 0; ++record) {
      oids.push_back(record->first);
      --count;
    }
    return oids;
  }
  int32_t WriteRecord(const HPersist& object, HDatabaseBuffer& record) override {
    records[object.GetOID()] = record.GetWritten();
    return 0;
  }
  void DeleteRecord(uint32_t oid) override { records.erase(oid); }
  HTarget* LoadRoot() override {
    last_oid_ = stored_last_oid_;
    return AsTarget(GetObject(1));
  }

 private:
  uint32_t stored_last_oid_ = 0;
};
