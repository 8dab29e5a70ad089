#include "objectdb/stores/odb_database.h"

#include <algorithm>
#include <bit>
#include <csignal>

#include "foundation/files/file.h"
#include "objectdb/model/target.h"
#include "platform/clock.h"

namespace {

constexpr uint32_t kRootOID = 1;
constexpr uint32_t kSmallestRecord = 64;
constexpr uint32_t kLargestRecord = 1 << 27;
constexpr int32_t kCopyGrowthUnit = 524288;

constexpr int32_t kTries = 100;
constexpr int32_t kPauseMilliseconds = 100;

constexpr platform::OpenMode kNewFile = {.access = platform::Access::kReadWrite,
                                         .creation = platform::Creation::kNew,
                                         .exclusive = true,
                                         .private_file = true};

bool Refuse(HDatabaseException* error, int32_t cause) {
  if (error) error->SetCause(cause);
  return false;
}

std::string GetMirrorPath(const std::string& path) { return path + ".mrr"; }

}  // namespace

bool HOdbDatabase::Exists(const HString& path) { return platform::IsFile(path.GetText()); }

bool HOdbDatabase::Create(const HString& path, int32_t access_mode, HDatabaseException* error) {
  if (IsOpen() || access_mode == kClosed || access_mode == kReadOnly)
    return Refuse(error, kFileErrorGeneric);
  std::signal(SIGTERM, SIG_IGN);

  path_ = path.GetText();
  platform::File file;
  if (const std::error_code failure = file.Open(path_, kNewFile)) return RefuseFile(error, failure);
  try {
    heap_.Open(std::move(file));
    tree_.Create();
    access_mode_ = access_mode;
    CreateRoot();
    if (Commit()) return true;
  } catch (const HFileException&) {
    // The disk is full, say.
  }
  Close();
  platform::RemoveFile(path_);
  return Refuse(error, kFileErrorGeneric);
}

bool HOdbDatabase::Open(const HString& path, int32_t access_mode, HDatabaseException* error) {
  if (IsOpen() || access_mode == kClosed) return Refuse(error, kFileErrorGeneric);
  platform::OpenMode mode;
  if (access_mode != kReadOnly) mode = {.access = platform::Access::kReadWrite, .exclusive = true};
  path_ = path.GetText();
  platform::File file;
  if (const std::error_code failure = file.Open(path_, mode)) return RefuseFile(error, failure);
  try {
    heap_.Open(std::move(file));
    access_mode_ = access_mode;
    const bool is_usable = !heap_.IsMarked() && (access_mode == kReadOnly || heap_.IsSound());
    if (is_usable && tree_.Load()) root_ = LoadRoot();
  } catch (const HException&) {
  }
  if (root_) return true;
  Close();
  return Refuse(error, kFileErrorInvalidFile);
}

bool HOdbDatabase::Close(HDatabaseException*) {
  ResetState();
  tree_.Clear();
  heap_.Close();
  replaced_.clear();
  access_mode_ = kClosed;
  return true;
}

void HOdbDatabase::Reopen() {
  if (!IsOpen()) return;
  const HString path = path_;
  const int32_t access_mode = access_mode_;
  Close();
  for (int32_t tries = kTries; tries > 0; --tries) {
    HDatabaseException error;
    if (Open(path, access_mode, &error) || error.GetCause() != kFileErrorSharingViolation) return;
    platform::Sleep(kPauseMilliseconds);
  }
}

bool HOdbDatabase::Commit(bool journaled) {
  if (!IsWritable()) return false;
  if (!IsModified()) return true;
  try {
    if (journaled) heap_.BeginJournal();
    WriteModified();
    if (journaled) heap_.EndJournal(GetMirrorPath(path_));
    return true;
  } catch (const HException& exception) {
    // The file may be half written. Only a position outside of it is more than the caller can
    // expect.
    const auto* failure = dynamic_cast<const HFileException*>(&exception);
    const bool is_fault = failure && failure->GetCause() == kFileErrorBadSeek;
    Close();
    if (is_fault) throw;
    return false;
  }
}

void HOdbDatabase::WriteModified() {
  if (!IsWritable() || !IsModified()) return;
  while (tree_.GetLastId() < last_oid_) tree_.Insert();
  HDatabase::WriteModified();
  tree_.Save();
  for (const int32_t position : replaced_) heap_.Free(position);
  replaced_.clear();
  heap_.Flush();
}

HTarget* HOdbDatabase::LoadRoot() {
  last_oid_ = tree_.GetLastId();
  return AsTarget(GetObject(kRootOID));
}

HPersist* HOdbDatabase::ReadObject(uint32_t oid) {
  const int32_t position = tree_.Find(oid);
  if (position <= 0) return nullptr;
  const std::span<const char> bytes = ReadRecord(position);
  HDatabaseBuffer record;
  record.Attach(bytes.data(), static_cast<int32_t>(bytes.size()));
  return RestoreObject(oid, record, position);
}

std::span<const char> HOdbDatabase::ReadRecord(int32_t position) {
  uint32_t size;
  heap_.Read(position, &size, sizeof size);
  if (size < kSmallestRecord || size > kLargestRecord) throw HFileException(kFileErrorInvalidFile);
  record_.resize(size);
  heap_.Read(position, record_.data(), static_cast<int32_t>(size));
  return record_;
}

bool HOdbDatabase::HasRecord(uint32_t oid) { return tree_.Find(oid) > 0; }

std::vector<uint32_t> HOdbDatabase::ListRecords(uint32_t first, int32_t count) {
  return tree_.List(first, static_cast<size_t>(std::max(count, 0)));
}

// A record fills a power of two, and never stays in its place: until the tree is saved, the file
// holds the old one as well.
int32_t HOdbDatabase::WriteRecord(const HPersist& object, HDatabaseBuffer& record) {
  const auto written = static_cast<uint32_t>(record.GetWritten().size());
  const uint32_t size = std::bit_ceil(std::max(written, kSmallestRecord));
  if (size > kLargestRecord) throw HToolsException(5);
  record.PatchFirstLong(static_cast<int32_t>(size));
  const int32_t position = heap_.Allocate(static_cast<int32_t>(size));
  heap_.Write(position, record.GetData(), static_cast<int32_t>(written));
  if (object.GetStoragePosition() > 0) replaced_.push_back(object.GetStoragePosition());
  tree_.SetPosition(object.GetOID(), position);
  return position;
}

void HOdbDatabase::DeleteRecord(uint32_t oid) {
  if (const int32_t position = tree_.Find(oid); position > 0) replaced_.push_back(position);
  tree_.Remove(oid);
}

bool HOdbDatabase::Reorganize(const HString& path, HDatabaseException* error) {
  if (!Open(path, kReadOnly, error)) return false;
  const std::string copy = path_ + ".dup";
  const std::string mirror = GetMirrorPath(path_);
  platform::RemoveFile(copy);
  std::error_code failure;
  try {
    CopyRecordsTo(copy);
    failure = platform::Move(copy, path_);
    if (!failure && platform::IsFile(mirror)) failure = platform::CopyFile(path_, mirror);
  } catch (const HException&) {
    failure = std::make_error_code(std::errc::io_error);
  }
  platform::RemoveFile(copy);
  Close();
  return !failure || RefuseFile(error, failure);
}

void HOdbDatabase::CopyRecordsTo(const std::string& path) {
  platform::File file;
  if (const std::error_code failure = file.Open(path, kNewFile)) ThrowFileException(failure);
  HRecordHeap heap(kCopyGrowthUnit);
  heap.Open(std::move(file));
  CIDTree tree(heap, kNodeSize);
  tree.Create();
  for (uint32_t next = 1;;) {
    const std::vector<uint32_t> oids = tree_.List(next, 1000);
    if (oids.empty()) break;
    for (const uint32_t oid : oids) {
      const std::span<const char> record = ReadRecord(tree_.Find(oid));
      const auto size = static_cast<int32_t>(record.size());
      const int32_t position = heap.Allocate(size);
      heap.Write(position, record.data(), size);
      tree.SetPosition(tree.Insert(oid), position);
    }
    next = oids.back() + 1;
  }
  // The next object still gets an id that none ever had.
  if (tree.GetLastId() < tree_.GetLastId()) tree.Remove(tree.Insert(tree_.GetLastId()));
  tree.Save();
  heap.Flush();
}
