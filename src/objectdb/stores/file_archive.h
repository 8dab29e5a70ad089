#pragma once

#include "foundation/files/file.h"
#include "foundation/values/archive.h"

// Reads and writes typed fields at the position of an open file, which must outlive it. A read
// beyond the end throws HFileException kFileErrorEndOfFile.
class HFileArchive final : public HArchive {
 public:
  explicit HFileArchive(HFile& file) : file_(file) {}

  int64_t GetRemaining() const override { return file_.GetLength() - file_.GetPosition(); }

 protected:
  bool ReadMore(void* bytes, int32_t size) override {
    if (!bytes || file_.Read(bytes, size) < size) throw HFileException(kFileErrorEndOfFile);
    return true;
  }
  bool WriteMore(const void* bytes, int32_t size) override {
    return file_.Write(bytes, size) == size;
  }

 private:
  HFile& file_;
};
