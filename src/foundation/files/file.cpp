#include "foundation/files/file.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <utility>
#include <vector>

#include "foundation/page_restart.h"
#include "foundation/system_services.h"
#include "foundation/text/charset.h"
#include "platform/clock.h"
#include "platform/environment.h"
#include "platform/termination.h"

namespace {

// Does something with the file system whose failure is ours to report.
template <typename Operation>
auto Guarded(Operation operation) {
  try {
    return operation();
  } catch (const std::system_error& error) {
    ThrowFileException(error.code());
  }
}

void RequireOpen(bool is_open) {
  if (!is_open) throw HFileException(kFileErrorInvalidFile);
}

[[noreturn]] void ThrowLastError() { ThrowFileException({errno, std::generic_category()}); }

platform::OpenMode ToOpenMode(int32_t flags) {
  platform::OpenMode mode;
  const int32_t access = flags & kFileReadWrite;
  if (access == kFileWrite) mode.access = platform::Access::kWrite;
  if (access == kFileReadWrite) mode.access = platform::Access::kReadWrite;
  if (flags & kFileCreate) {
    mode.creation = flags & kFileNew            ? platform::Creation::kNew
                    : flags & kFileKeepContents ? platform::Creation::kIfMissing
                                                : platform::Creation::kEmpty;
    mode.read_only_file = !(access & kFileWrite);
  }
  mode.exclusive = (flags & 0xf0) == kFileDenyAll;
  mode.append = flags & kFileAppend;
  mode.remove_on_close = flags & kFileRemoveOnClose;
  return mode;
}

std::string_view LastComponent(std::string_view path) {
  return path.substr(path.find_last_of("/\\") + 1);
}

std::string_view WithoutExtension(std::string_view name) { return name.substr(0, name.rfind('.')); }

platform::Existing WhatOfTarget(bool keep) {
  return keep ? platform::Existing::kKeep : platform::Existing::kReplace;
}

bool CopyContents(HFile& source, HFile& target) {
  std::vector<char> buffer(1 << 16);
  try {
    source.SeekToBegin();
    while (const int32_t size = source.Read(buffer.data(), static_cast<int32_t>(buffer.size())))
      target.Write(buffer.data(), size);
    return true;
  } catch (const HFileException&) {
    return false;
  }
}

}  // namespace

bool HFile::Open(const HString& path, int32_t flags, HFileException* error) {
  return OpenAs(path, flags, error);
}

bool HFile::OpenAs(const HString& path, int32_t flags, HFileException* error) {
  if (error) error->SetCause(kFileErrorNone);
  if (IsOpen()) return false;
  if (path.IsEmpty()) {
    if (error) error->SetCause(kFileErrorBadPath);
    return false;
  }
  const std::string absolute = MakeAbsolutePath(path);
  if (const std::error_code refused = file_.Open(absolute, ToOpenMode(flags)))
    return RefuseFile(error, refused);
  path_ = absolute;
  flags_ = flags;
  return true;
}

void HFile::Close() {
  path_ = HString();
  flags_ = 0;
  Guarded([&] { file_.Close(); });
}

bool HFile::GetFileName(HString& name) const { return ::GetFileName(path_, name); }

bool HFile::GetFileTitle(HString& title) const { return ::GetFileTitle(path_, title); }

int32_t HFile::Read(void* buffer, int32_t size) {
  RequireOpen(file_.IsOpen());
  return Guarded([&] {
    return static_cast<int32_t>(file_.Read(buffer, static_cast<size_t>(std::max(size, 0))));
  });
}

int32_t HFile::Write(const void* data, int32_t size) {
  RequireOpen(file_.IsOpen());
  Guarded([&] { file_.Write(data, static_cast<size_t>(std::max(size, 0))); });
  return size;
}

namespace {

template <typename Number>
Number ReadNumber(HFile& file, bool little_endian) {
  Number value = 0;
  file.Read(&value, sizeof value);
  if (!little_endian) SwapByteOrder(&value, sizeof value);
  return value;
}

template <typename Number>
void WriteNumber(HFile& file, Number value, bool little_endian) {
  if (!little_endian) SwapByteOrder(&value, sizeof value);
  file.Write(&value, sizeof value);
}

}  // namespace

uint16_t HFile::ReadUInt16(bool little_endian) {
  return ReadNumber<uint16_t>(*this, little_endian);
}
uint32_t HFile::ReadUInt32(bool little_endian) {
  return ReadNumber<uint32_t>(*this, little_endian);
}
int32_t HFile::ReadInt32(bool little_endian) { return ReadNumber<int32_t>(*this, little_endian); }
double HFile::ReadDouble(bool little_endian) { return ReadNumber<double>(*this, little_endian); }
void HFile::WriteUInt16(uint16_t value, bool little_endian) {
  WriteNumber(*this, value, little_endian);
}
void HFile::WriteUInt32(uint32_t value, bool little_endian) {
  WriteNumber(*this, value, little_endian);
}
void HFile::WriteInt32(int32_t value, bool little_endian) {
  WriteNumber(*this, value, little_endian);
}
void HFile::WriteDouble(double value, bool little_endian) {
  WriteNumber(*this, value, little_endian);
}

void HFile::Commit() {
  if (file_.IsOpen() && (flags_ & kFileWrite)) Guarded([&] { file_.Sync(); });
}

int64_t HFile::Seek(int64_t offset, int32_t origin) {
  RequireOpen(file_.IsOpen());
  using Origin = platform::File::Origin;
  const Origin from = origin == SEEK_SET   ? Origin::kStart
                      : origin == SEEK_CUR ? Origin::kCurrent
                                           : Origin::kEnd;
  return Guarded([&] { return static_cast<int64_t>(file_.Seek(offset, from)); });
}

int64_t HFile::GetPosition() const {
  RequireOpen(file_.IsOpen());
  return Guarded([&] { return static_cast<int64_t>(file_.Position()); });
}

int64_t HFile::GetLength() const {
  RequireOpen(file_.IsOpen());
  return Guarded([&] { return static_cast<int64_t>(file_.Length()); });
}

void HFile::SetLength(int64_t length) {
  RequireOpen(file_.IsOpen());
  Guarded([&] { file_.SetLength(static_cast<uint64_t>(length)); });
}

int32_t HFile::LockRange(int64_t offset, int64_t size, bool wait) {
  if (!IsOpen()) return -1;
  Seek(offset, SEEK_SET);
  const bool locked = Guarded([&] {
    return file_.LockRange(static_cast<uint64_t>(offset), static_cast<uint64_t>(size), wait);
  });
  if (!locked) throw HFileException(kFileErrorLockViolation);
  return 0;
}

int32_t HFile::UnlockRange(int64_t offset, int64_t size) {
  if (!IsOpen()) return -1;
  Seek(offset, SEEK_SET);
  Guarded([&] { file_.UnlockRange(static_cast<uint64_t>(offset), static_cast<uint64_t>(size)); });
  return 0;
}

bool HFile::SetTime(int64_t time) {
  if (!file_.IsOpen()) return false;
  const int64_t stamp = time ? time : platform::Now().seconds;
  try {
    file_.SetTimes(stamp, stamp);
    return true;
  } catch (const std::system_error&) {
    return false;
  }
}

HFile HFile::Duplicate() const {
  RequireOpen(file_.IsOpen());
  HFile copy;
  copy.file_ = Guarded([&] { return file_.Duplicate(); });
  copy.flags_ = flags_;
  copy.path_ = path_;
  return copy;
}

HStdioFile::HStdioFile(HStdioFile&& other) noexcept
    : HFile(std::move(other)), stream_(std::exchange(other.stream_, nullptr)) {}

HStdioFile& HStdioFile::operator=(HStdioFile&& other) noexcept {
  HFile::operator=(std::move(other));
  std::swap(stream_, other.stream_);
  return *this;
}

HStdioFile::~HStdioFile() {
  if (stream_) std::fclose(stream_);
}

bool HStdioFile::Open(const HString& path, int32_t flags, HFileException* error) {
  return OpenAs(path, flags, error) && OpenStream(error);
}

bool HStdioFile::Attach(int32_t descriptor, int32_t flags, HFileException* error) {
  if (error) error->SetCause(kFileErrorNone);
  if (IsOpen()) return false;
  if (descriptor == -1) {
    if (error) error->SetCause(kFileErrorNotFound);
    return false;
  }
  file_ = platform::File(descriptor);
  flags_ = flags;
  return OpenStream(error);
}

// The stream works on a descriptor of its own, so that both can be closed, each by its owner.
bool HStdioFile::OpenStream(HFileException* error) {
  const char* const mode = !(flags_ & kFileWrite)   ? "r"
                           : !(flags_ & kFileRead)  ? (flags_ & kFileAppend ? "a" : "w")
                           : (flags_ & kFileAppend) ? "a+"
                                                    : "r+";
  try {
    platform::File twin = file_.Duplicate();
    stream_ = fdopen(twin.Descriptor(), mode);
    if (stream_) {
      twin.Release();
      return true;
    }
    RefuseFile(error, {errno, std::generic_category()});
  } catch (const std::system_error& failure) {
    RefuseFile(error, failure.code());
  }
  file_ = platform::File();
  path_ = HString();
  flags_ = 0;
  return false;
}

void HStdioFile::Close() {
  if (!stream_) return;
  const int result = std::fclose(std::exchange(stream_, nullptr));
  const int cause = errno;
  HFile::Close();
  if (result != 0) ThrowFileException({cause, std::generic_category()});
}

int32_t HStdioFile::Read(void* buffer, int32_t size) {
  RequireOpen(IsOpen());
  const size_t got = std::fread(buffer, 1, static_cast<size_t>(std::max(size, 0)), stream_);
  if (got == 0 && std::ferror(stream_)) ThrowLastError();
  return static_cast<int32_t>(got);
}

int32_t HStdioFile::Write(const void* data, int32_t size) {
  RequireOpen(IsOpen());
  const size_t wanted = static_cast<size_t>(std::max(size, 0));
  if (std::fwrite(data, 1, wanted, stream_) != wanted) ThrowLastError();
  return size;
}

void HStdioFile::Commit() {
  RequireOpen(IsOpen());
  if (std::fflush(stream_) != 0) ThrowLastError();
}

int64_t HStdioFile::Seek(int64_t offset, int32_t origin) {
  RequireOpen(IsOpen());
  if (fseeko(stream_, offset, origin) != 0) ThrowLastError();
  return GetPosition();
}

int64_t HStdioFile::GetPosition() const {
  RequireOpen(IsOpen());
  const off_t position = ftello(stream_);
  if (position < 0) ThrowLastError();
  return position;
}

void HStdioFile::SetLength(int64_t length) {
  Commit();
  HFile::SetLength(length);
}

namespace {

// The next line of a stream with its line end; nothing at the end of the file. Valid until the next
// call.
std::string_view NextLine(std::FILE* stream) {
  static struct Buffer {
    ~Buffer() { std::free(text); }
    char* text = nullptr;
    size_t size = 0;
  } buffer;
  const ssize_t length = getline(&buffer.text, &buffer.size, stream);
  if (length >= 0) return {buffer.text, static_cast<size_t>(length)};
  if (std::ferror(stream)) ThrowLastError();
  return {};
}

template <typename String>
bool ReadWholeLine(std::FILE* stream, String& line, bool keep_line_end) {
  std::string_view text = NextLine(stream);
  const bool found = !text.empty();
  const bool ended = text.ends_with('\n');
  if (ended) text.remove_suffix(text.ends_with("\r\n") ? 2 : 1);
  line = text;
  if (ended && keep_line_end) line += '\n';
  return found;
}

}  // namespace

bool HStdioFile::ReadString(HByteString& line, bool keep_line_end) {
  RequireOpen(IsOpen());
  return ReadWholeLine(stream_, line, keep_line_end);
}

bool HStdioFile::ReadStringUtf8(HString& line, bool keep_line_end) {
  RequireOpen(IsOpen());
  if (!ReadWholeLine(stream_, line, keep_line_end)) return false;
  EnsureUtf8(line);
  return true;
}

char* HStdioFile::ReadLine(char* buffer, int32_t size, bool keep_line_end) {
  RequireOpen(IsOpen());
  if (size <= 0 || !std::fgets(buffer, size, stream_)) {
    if (std::ferror(stream_)) ThrowLastError();
    return nullptr;
  }
  std::string_view text = buffer;
  if (!keep_line_end && text.ends_with('\n'))
    buffer[text.size() - (text.ends_with("\r\n") ? 2 : 1)] = '\0';
  return buffer;
}

int32_t HStdioFile::WriteString(std::string_view text) {
  return text.empty() ? 0 : Write(text.data(), static_cast<int32_t>(text.size()));
}

int32_t HStdioFile::WriteConverted(const HString& text) {
  return WriteString(Utf8ToShiftJis(text));
}

bool HStdioFile::HasCodingLine(const char* prefix, const char* marker) {
  constexpr std::string_view kByteOrderMark = "\xef\xbb\xbf";
  HByteString line;
  SeekToBegin();
  ReadString(line);
  SeekToBegin();
  std::string_view text = line;
  if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
  if (!text.starts_with(prefix)) return false;
  const size_t found = text.find(marker, std::string_view(prefix).size());
  if (found == std::string_view::npos) return false;
  const size_t end = found + std::string_view(marker).size();
  return end == text.size() || text[end] == ' ';
}

bool HTempFile::Open(const HString& directory, int32_t flags, HFileException* error) {
  if (error) error->SetCause(kFileErrorNone);
  if (IsOpen()) return false;
  if (directory.IsEmpty()) {
    if (error) error->SetCause(kFileErrorBadPath);
    return false;
  }
  const int32_t mode =
      kFileReadWrite | kFileCreate | kFileNew | kFileBinary | (flags & kFileRemoveOnClose);
  const std::string place = MakeAbsolutePath(directory);
  std::string path;
  if (const std::error_code refused =
          platform::CreateTemporaryFile(place, "", ToOpenMode(mode), file_, path))
    return RefuseFile(error, refused);
  path_ = path;
  flags_ = mode;
  return true;
}

HUploadTempFile::HUploadTempFile(HUploadTempFile&& other) noexcept
    : HTempFile(std::move(other)), temp_path_(std::move(other.temp_path_)) {}

HUploadTempFile& HUploadTempFile::operator=(HUploadTempFile&& other) noexcept {
  HTempFile::operator=(std::move(other));
  std::swap(temp_path_, other.temp_path_);
  return *this;
}

namespace {

void RemoveUpload(const HString& path) {
  RemoveFile(path);
  platform::ForgetForTermination(path.GetText());
}

}  // namespace

HUploadTempFile::~HUploadTempFile() {
  if (!temp_path_.IsEmpty()) RemoveUpload(temp_path_);
}

bool HUploadTempFile::Open(const HString& directory, int32_t flags, HFileException* error) {
  // The file outlives Close: what removes it is this object's end, or its next file.
  if (!IsOpen() && !temp_path_.IsEmpty()) RemoveUpload(std::exchange(temp_path_, HString()));
  if (!HTempFile::Open(directory, flags & ~kFileRemoveOnClose, error)) return false;
  temp_path_ = path_;
  platform::RemoveOnTermination(temp_path_.GetText());
  return true;
}

bool HUploadTempFile::MoveTo(const HString& target, bool keep_target) {
  if (temp_path_.IsEmpty()) return false;
  try {
    Close();
  } catch (const HFileException&) {
    return false;
  }
  if (!MoveFileReplace(temp_path_, target, keep_target)) return false;
  ForbidRestart();
  Leave();
  return true;
}

void HUploadTempFile::Leave() {
  platform::ForgetForTermination(temp_path_.GetText());
  temp_path_ = HString();
}

std::string ToSystemPath(std::string_view path) {
  // The system would take a path with a NUL in it for a shorter one.
  if (path.find('\0') != std::string_view::npos) return {};
  std::string result(path);
  std::replace(result.begin(), result.end(), '\\', '/');
  return result;
}

bool IsAbsolutePath(std::string_view path) {
  return path.starts_with('/') || path.starts_with('\\');
}

std::string MakeAbsolutePath(std::string_view path) {
  const std::string own = ToSystemPath(path);
  if (own.size() != path.size() || IsAbsolutePath(own)) return own;
  const std::string current = Guarded([] { return platform::CurrentDirectory(); });
  return current + (current.ends_with('/') ? "" : "/") + own;
}

bool RefuseFile(HFileException* error, std::error_code cause) {
  errno = cause.value();
  if (error) error->SetCause(GetLastErrorCause());
  return false;
}

void ThrowFileException(std::error_code cause) {
  errno = cause.value();
  throw HFileException(GetLastErrorCause());
}

bool IsFile(const HString& path) { return platform::IsFile(ToSystemPath(path)); }

int32_t StatUtf8Path(const HString& path, platform::FileStatus& status) {
  return platform::GetStatus(ToSystemPath(path), status).value();
}

int64_t GetFileSizeUtf8(const HString& path) {
  const auto status = platform::GetStatus(ToSystemPath(path));
  return status && !status->is_directory ? static_cast<int64_t>(status->size) : -1;
}

bool RemoveFile(const HString& path) { return RemoveFileUtf8(path) == 0; }

int32_t RemoveFileUtf8(const HString& path) {
  return platform::RemoveFile(ToSystemPath(path)).value();
}

bool RemoveFileRetry(const HString& path, int32_t count, int32_t milliseconds) {
  return Retry(count, milliseconds, [&] { return RemoveFile(path); });
}

int32_t RenameFileUtf8(const HString& old_path, const HString& new_path) {
  return platform::Move(ToSystemPath(old_path), ToSystemPath(new_path)).value();
}

bool MoveFileReplace(const HString& source, const HString& target, bool keep_target) {
  return !platform::Move(ToSystemPath(source), ToSystemPath(target), WhatOfTarget(keep_target));
}

bool MoveFileRetry(const HString& source, const HString& target, bool keep_target, int32_t count,
                   int32_t milliseconds) {
  return Retry(count, milliseconds, [&] { return MoveFileReplace(source, target, keep_target); });
}

bool CopyFileUtf8(const HString& source, const HString& target, bool fail_if_exists) {
  return !platform::CopyFile(ToSystemPath(source), ToSystemPath(target),
                             WhatOfTarget(fail_if_exists));
}

bool CopyOpenFileTo(HFile& source, const HString& target, bool fail_if_exists) {
  if (!source.IsOpen() || target.IsEmpty()) return false;
  try {
    const std::string place = MakeAbsolutePath(target);
    HUploadTempFile copy;
    if (!copy.Open(place.substr(0, place.rfind('/') + 1), 0)) return false;
    const int64_t position = source.GetPosition();
    const bool copied = CopyContents(source, copy);
    source.Seek(position, SEEK_SET);
    return copied && copy.MoveTo(place, fail_if_exists);
  } catch (const HFileException&) {
    return false;
  }
}

bool SetFileTimeUtf8(const HString& path, int64_t time) {
  const int64_t stamp = time ? time : platform::Now().seconds;
  return !platform::SetTimes(ToSystemPath(path), stamp, stamp);
}

int32_t SetFileTimesUtf8(const HString& path, const HFileTimes& times) {
  return platform::SetTimes(ToSystemPath(path), times.accessed, times.modified).value();
}

bool GetFileName(const HString& path, HString& name) {
  if (path.IsEmpty()) return false;
  name = HString(LastComponent(path));
  return true;
}

bool GetFileTitle(const HString& path, HString& title) {
  if (path.IsEmpty()) return false;
  title = HString(WithoutExtension(LastComponent(path)));
  return true;
}
