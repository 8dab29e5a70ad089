#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "foundation/exception.h"
#include "foundation/values/archive.h"

// An archive over a std::string: what a test writes can be compared byte by byte, and bytes written
// out in a test can be read.
class MemoryArchive final : public HArchive {
 public:
  MemoryArchive() = default;
  explicit MemoryArchive(std::string bytes) : bytes_(std::move(bytes)) {
    cursor_ = bytes_.data();
    limit_ = cursor_ + bytes_.size();
  }

  const std::string& GetBytes() const { return bytes_; }

 private:
  bool ReadMore(void*, int32_t) override {
    if (GetArchiveChecks()) throw HToolsException(3);
    return false;
  }
  bool WriteMore(const void* bytes, int32_t size) override {
    bytes_.append(static_cast<const char*>(bytes), static_cast<size_t>(size));
    return true;
  }

  std::string bytes_;
};

// "05 00 E3 07" as those bytes.
inline std::string Bytes(std::string_view hex) {
  std::string bytes;
  for (size_t i = 0; i + 1 < hex.size(); i += 3) {
    bytes += static_cast<char>(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  }
  return bytes;
}

// What an object writes of itself.
template <typename T>
std::string Stored(const T& object) {
  MemoryArchive archive;
  object.Write(archive);
  return archive.GetBytes();
}
