#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <system_error>

#include "foundation/exception.h"
#include "foundation/text/string.h"
#include "platform/file_system.h"

// Files by UTF-8 path. "/" separates components; a "\" in a path that comes in counts as one too.

// How a file is opened: one word of these bits.
enum HFileFlags : int32_t {
  kFileRead = 0x1,
  kFileWrite = 0x2,
  kFileReadWrite = 0x3,

  // What others may not do meanwhile. Only kFileDenyAll keeps anybody out: it is refused while the
  // file is open anywhere, and refuses every later opener.
  kFileDenyAll = 0x10,
  kFileDenyWrite = 0x20,
  kFileDenyRead = 0x30,
  kFileDenyNone = 0x40,

  kFileCreate = 0x1000,          // create the file, or empty an existing one
  kFileKeepContents = 0x2000,    // with kFileCreate: open an existing one as it is
  kFileNew = 0x20000,            // with kFileCreate: fail when it exists
  kFileAppend = 0x40000,         // every write goes to the end
  kFileRemoveOnClose = 0x10000,  // delete the file when it is closed

  kFileText = 0x4000,
  kFileBinary = 0x8000,
};

// An open file. It closes itself.
//
// Opening answers false when it fails, with the cause in the optional record. Everything else
// throws HFileException: with kFileErrorInvalidFile when the file is closed, with the system's
// cause when the operation fails.
class HFile {
 public:
  HFile() = default;
  HFile(const HFile&) = delete;
  HFile& operator=(const HFile&) = delete;
  HFile(HFile&&) = default;
  HFile& operator=(HFile&&) = default;
  virtual ~HFile() = default;

  // Fails with cause kFileErrorNone when this object has a file open already. A failing open never
  // empties a file: it is emptied only once nobody else is in the way.
  virtual bool Open(const HString& path, int32_t flags, HFileException* error = nullptr);
  virtual void Close();
  virtual bool IsOpen() const { return file_.IsOpen(); }

  // The absolute path of the open file, empty when closed.
  const HString& GetPath() const { return path_; }
  // Its last component, and that without its extension. False when closed.
  bool GetFileName(HString& name) const;
  bool GetFileTitle(HString& title) const;

  // Reads up to `size` bytes and answers how many; fewer only at the end of the file.
  virtual int32_t Read(void* buffer, int32_t size);
  // Writes all bytes and answers their number.
  virtual int32_t Write(const void* data, int32_t size);

  // Values of fixed width, in big-endian order unless `little_endian`. Bytes beyond the end of the
  // file read as 0.
  uint16_t ReadUInt16(bool little_endian);
  uint32_t ReadUInt32(bool little_endian);
  int32_t ReadInt32(bool little_endian);
  double ReadDouble(bool little_endian);
  void WriteUInt16(uint16_t value, bool little_endian);
  void WriteUInt32(uint32_t value, bool little_endian);
  void WriteInt32(int32_t value, bool little_endian);
  void WriteDouble(double value, bool little_endian);

  // Returns when what was written has reached the disk.
  virtual void Commit();

  // Moves to an offset from SEEK_SET, SEEK_CUR or SEEK_END and answers the new position.
  virtual int64_t Seek(int64_t offset, int32_t origin);
  int64_t SeekToBegin() { return Seek(0, SEEK_SET); }
  int64_t SeekToEnd() { return Seek(0, SEEK_END); }
  virtual int64_t GetPosition() const;
  int64_t GetLength() const;
  virtual void SetLength(int64_t length);

  // Locks a region against every other opening of the file, without waiting unless asked to; the
  // position is then at `offset`. Throws kFileErrorLockViolation when somebody else holds it.
  // Answers -1 when the file is closed.
  int32_t LockRange(int64_t offset, int64_t size, bool wait = false);
  int32_t UnlockRange(int64_t offset, int64_t size);

  // Sets access and modification time, to now when `time` is 0.
  bool SetTime(int64_t time);

  // A second object on the same opening: both share position and locks.
  HFile Duplicate() const;

 protected:
  bool OpenAs(const HString& path, int32_t flags, HFileException* error);

  platform::File file_;
  int32_t flags_ = 0;
  HString path_;
};

// A file read and written by lines, through a buffer. Lines are written as they are given.
class HStdioFile : public HFile {
 public:
  HStdioFile() = default;
  HStdioFile(HStdioFile&& other) noexcept;
  HStdioFile& operator=(HStdioFile&& other) noexcept;
  ~HStdioFile() override;

  bool Open(const HString& path, int32_t flags, HFileException* error = nullptr) override;
  // Takes over a descriptor that is open already.
  bool Attach(int32_t descriptor, int32_t flags, HFileException* error = nullptr);
  void Close() override;
  bool IsOpen() const override { return stream_ != nullptr; }

  int32_t Read(void* buffer, int32_t size) override;
  int32_t Write(const void* data, int32_t size) override;
  // Hands what is buffered to the system; unlike HFile's, it doesn't wait for the disk.
  void Commit() override;
  int64_t Seek(int64_t offset, int32_t origin) override;
  int64_t GetPosition() const override;
  void SetLength(int64_t length) override;

  // Reads the next line; false at the end of the file. Its line end (LF or CR LF) is left out, or
  // kept as a single LF. The bytes are taken as they are, or made valid UTF-8.
  bool ReadString(HByteString& line, bool keep_line_end = false);
  bool ReadStringUtf8(HString& line, bool keep_line_end = false);

  // The same into a buffer of `size` bytes, the closing NUL included: a longer line comes in parts.
  // Answers the buffer, null at the end of the file.
  char* ReadLine(char* buffer, int32_t size, bool keep_line_end = false);

  // Writes text without adding a line end; answers the number of bytes.
  int32_t WriteString(std::string_view text);
  // The same in Shift_JIS; characters that it lacks become decimal references.
  int32_t WriteConverted(const HString& text);

  // Whether the first line begins with `prefix` and then says `marker` as a whole word, such as
  // "; coding: utf-8". The position is at the start afterwards.
  bool HasCodingLine(const char* prefix, const char* marker);

 private:
  bool OpenStream(HFileException* error);

  std::FILE* stream_ = nullptr;
};

// A new file with a name of its own.
class HTempFile : public HFile {
 public:
  // Creates it in the directory, open for reading and writing. Of the flags, only
  // kFileRemoveOnClose counts; without it, the file stays.
  bool Open(const HString& directory, int32_t flags, HFileException* error = nullptr) override;
};

// The file of one upload: it disappears with this object unless it was moved to its place.
class HUploadTempFile : public HTempFile {
 public:
  HUploadTempFile() = default;
  HUploadTempFile(HUploadTempFile&& other) noexcept;
  HUploadTempFile& operator=(HUploadTempFile&& other) noexcept;
  ~HUploadTempFile() override;

  bool Open(const HString& directory, int32_t flags, HFileException* error = nullptr) override;

  // Where the upload lies, also while it is closed; empty once it was moved.
  const HString& GetTempPath() const { return temp_path_; }

  // Closes the file and puts it at `target`, over what is there unless that is to be kept. False
  // when there is nothing left to move or it fails; then both files stay.
  bool MoveTo(const HString& target, bool keep_target = false);

  // Leaves the closed file to whoever moves it later.
  void Leave();

 private:
  HString temp_path_;
};

// A path as the operating system takes it: every "\" is a "/". One that holds a NUL leads nowhere.
std::string ToSystemPath(std::string_view path);

// Whether a path needs no current directory.
bool IsAbsolutePath(std::string_view path);
// The same path from the root, as the system takes it. Throws HFileException when it is relative
// and the current directory is gone.
std::string MakeAbsolutePath(std::string_view path);

// Puts the cause of a system error into the record, if there is one, and answers false.
bool RefuseFile(HFileException* error, std::error_code cause);
[[noreturn]] void ThrowFileException(std::error_code cause);

// Operations on paths. None of them throws: they answer false, or the system's error number, 0 for
// done.

bool IsFile(const HString& path);
int32_t StatUtf8Path(const HString& path, platform::FileStatus& status);
// The size of a file; -1 when there is none, or a directory.
int64_t GetFileSizeUtf8(const HString& path);

bool RemoveFile(const HString& path);
int32_t RemoveFileUtf8(const HString& path);
// Tries up to `count` times with a pause in between.
bool RemoveFileRetry(const HString& path, int32_t count, int32_t milliseconds);

// Renames or moves a file over what is at the new path.
int32_t RenameFileUtf8(const HString& old_path, const HString& new_path);
// Moves a file, also to another file system. The target is replaced in one step, so that a failure
// loses neither; with `keep_target` an existing one is never replaced.
bool MoveFileReplace(const HString& source, const HString& target, bool keep_target = false);
bool MoveFileRetry(const HString& source, const HString& target, bool keep_target, int32_t count,
                   int32_t milliseconds);

// Copies a file; the target appears whole or not at all.
bool CopyFileUtf8(const HString& source, const HString& target, bool fail_if_exists = false);
// Copies all of an open file, whose position stays.
bool CopyOpenFileTo(HFile& source, const HString& target, bool fail_if_exists = false);

// Sets access and modification time, to now when `time` is 0.
bool SetFileTimeUtf8(const HString& path, int64_t time);

struct HFileTimes {
  int64_t accessed;  // seconds since 1970
  int64_t modified;
};
int32_t SetFileTimesUtf8(const HString& path, const HFileTimes& times);

// The last component of a path, and that without its extension: "b.tar" of "/a/b.tar.gz", nothing
// of ".profile". False for an empty path.
bool GetFileName(const HString& path, HString& name);
bool GetFileTitle(const HString& path, HString& title);
