#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "objectdb/stores/database.h"
#include "objectdb/stores/id_tree.h"
#include "objectdb/stores/record_heap.h"

// The store of small things that live for a while, such as log-in sessions: one file of our own
// format, which the process that writes it keeps to itself. Application data of older installations
// comes in such files too, and is converted from them.
//
// Failures of opening are answers with their cause in the error record: kFileErrorSharingViolation
// while another process has the file, kFileErrorInvalidFile for one that cannot be used.
class HOdbDatabase final : public HDatabase {
 public:
  static constexpr int32_t kNodeSize = 4096;

  // The file grows by multiples of the unit: 4096 suits sessions, 524288 a store with much in it.
  explicit HOdbDatabase(int32_t growth_unit = 4096) : heap_(growth_unit), tree_(heap_, kNodeSize) {}
  ~HOdbDatabase() override { Close(); }

  static bool Exists(const HString& path);

  bool Create(const HString& path, int32_t access_mode,
              HDatabaseException* error = nullptr) override;
  bool Open(const HString& path, int32_t access_mode, HDatabaseException* error = nullptr) override;
  bool Close(HDatabaseException* error = nullptr) override;
  void Reopen() override;

  // Brings all changes to the disk. A journaled commit that was cut off leaves a file that refuses
  // to open, in place of one with half of the changes; it also keeps the mirror up to date, a copy
  // beside the file with ".mrr" added to its name, where there is one.
  bool Commit(bool journaled = false) override;
  // A store of this kind keeps nothing provisional: does nothing.
  void CommitAndContinue() override {}

  // Replaces the file of a closed store, and its mirror, by a copy without gaps.
  bool Reorganize(const HString& path, HDatabaseException* error = nullptr) override;

  void WriteModified() override;

 protected:
  HPersist* ReadObject(uint32_t oid) override;
  bool HasRecord(uint32_t oid) override;
  std::vector<uint32_t> ListRecords(uint32_t first, int32_t count) override;
  int32_t WriteRecord(const HPersist& object, HDatabaseBuffer& record) override;
  void DeleteRecord(uint32_t oid) override;
  HTarget* LoadRoot() override;

 private:
  bool IsWritable() const { return access_mode_ != kClosed && access_mode_ != kReadOnly; }
  // Good until the next call.
  std::span<const char> ReadRecord(int32_t position);
  // Copies every record into a new file.
  void CopyRecordsTo(const std::string& path);

  std::string path_;
  HRecordHeap heap_;
  CIDTree tree_;
  // Records that were replaced or removed. Their room is free once everything else is written.
  std::vector<int32_t> replaced_;
  std::vector<char> record_;
};
