#pragma once

// Files and directories as the rest of the system expects them: with share modes, region locks and
// replacements that are whole or don't happen. Paths are UTF-8 with "/" between components.
//
// Operations on an open file throw std::system_error. The free functions throw nothing: they answer
// the error, and a false one means done. Every error carries the system's errno value.

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

namespace platform {

enum class Access { kRead, kWrite, kReadWrite };

enum class Creation {
  kNever,      // the file must exist
  kIfMissing,  // open it or create it
  kEmpty,      // create it, or open it and empty it once it is ours
  kNew,        // it must not exist
};

struct OpenMode {
  Access access = Access::kRead;
  Creation creation = Creation::kNever;
  bool exclusive = false;        // nobody else may have the file open
  bool append = false;           // every write goes to the end
  bool remove_on_close = false;  // the file disappears with this object
  bool read_only_file = false;   // a file that this creates refuses later writers
  bool private_file = false;     // a file that this creates is for this user alone
};

struct FileStatus {
  std::uint64_t size = 0;
  std::int64_t accessed = 0;  // seconds since 1970
  std::int64_t modified = 0;
  std::int64_t changed = 0;  // nanoseconds since 1970, by FileTime
  std::uint32_t permissions = 0;
  std::uint32_t owner = 0;  // the user's number
  bool is_directory = false;
};

// An open file. It closes itself.
//
// Openers respect each other in all our processes: an exclusive one keeps everybody else out, and
// is refused while anybody has the file open. Don't open an SQLite database file that this process
// has open as one: closing it here would release SQLite's locks.
class File {
 public:
  File() = default;
  explicit File(int descriptor) : descriptor_(descriptor) {}
  File(File&& other) noexcept;
  File& operator=(File&& other) noexcept;
  ~File();

  // Opens a file without ever waiting. std::errc::resource_unavailable_try_again says that another
  // opener stands in the way (IsSharingRefusal). An object that was open is closed first.
  std::error_code Open(const std::string& path, const OpenMode& mode);

  // The only way to learn that the last data could not be written; a closed file is fine.
  void Close();

  // Hands the descriptor to the caller, who closes it from now on.
  int Release();

  bool IsOpen() const { return descriptor_ != -1; }
  int Descriptor() const { return descriptor_; }

  // A second object on the same opening: both share position and locks.
  File Duplicate() const;

  // Reads up to `size` bytes; fewer only at the end of the file.
  std::size_t Read(void* buffer, std::size_t size);
  // Writes all bytes or throws.
  void Write(const void* data, std::size_t size);
  // The same at a place of its own; the position stays.
  std::size_t ReadAt(std::uint64_t offset, void* buffer, std::size_t size) const;
  void WriteAt(std::uint64_t offset, const void* data, std::size_t size);

  enum class Origin { kStart, kCurrent, kEnd };
  std::uint64_t Seek(std::int64_t offset, Origin origin = Origin::kStart);
  std::uint64_t Position() const;

  std::uint64_t Length() const;
  void SetLength(std::uint64_t length);

  // Returns when the data has reached the disk.
  void Sync();

  FileStatus Status() const;
  // Sets access and modification time.
  void SetTimes(std::int64_t accessed, std::int64_t modified);

  // Locks a region against every other opening of the file; a length of 0 reaches to the end,
  // however far that moves. False means that another opening holds it; with `wait` there is no
  // refusal. Needs write access.
  bool LockRange(std::uint64_t offset, std::uint64_t length, bool wait = false);
  void UnlockRange(std::uint64_t offset, std::uint64_t length);

 private:
  int descriptor_ = -1;
  std::string remove_;  // the path to remove on closing
};

// Whether an opening was refused because of another opener.
bool IsSharingRefusal(std::error_code error);
// Whether somebody has the file open.
bool IsInUse(const std::string& path);

// The earliest time that a file which changes now tells as its last change, in nanoseconds.
std::int64_t FileTime();

// What is at a path; nothing when the path leads nowhere or cannot be reached.
std::optional<FileStatus> GetStatus(const std::string& path);
std::error_code GetStatus(const std::string& path, FileStatus& status);
bool IsFile(const std::string& path);
bool IsDirectory(const std::string& path);

// Sets access and modification time of a file or directory.
std::error_code SetTimes(const std::string& path, std::int64_t accessed, std::int64_t modified);

// With kKeep, an existing target is an error (std::errc::file_exists) and stays.
enum class Existing { kReplace, kKeep };

// What holds when an operation has put a file into its place.
enum class Durability {
  kOnDisk,  // contents and name have reached the disk
  kLater,   // they will with the next SyncFileSystem
};

// New files and new versions begin in this directory, if it lies on the same file system, else
// beside their place. Whoever clears it now and then removes what killed processes have left.
void SetUnfinishedDirectory(const std::string& path);
// The path where a file may begin, to be moved to `target` once it is whole.
std::string NameUnfinishedFile(const std::string& target);

// Returns when contents and names of these files have reached the disk; of a directory, also all
// that is in it.
std::error_code SyncFiles(const std::vector<std::string>& paths);
// Returns when all that was written to the file system of a path has reached the disk.
std::error_code SyncFileSystem(const std::string& path);

// Copies a file. The target appears whole or not at all.
std::error_code CopyFile(const std::string& source, const std::string& target,
                         Existing existing = Existing::kReplace,
                         Durability durability = Durability::kLater);

// Renames a file or directory, in one step that never loses either; a file goes to another file
// system too. Everything that is written apart and then put into its place gets there by this.
std::error_code Move(const std::string& source, const std::string& target,
                     Existing existing = Existing::kReplace,
                     Durability durability = Durability::kLater);

std::error_code RemoveFile(const std::string& path);

// Gives a file or directory the owner and group of another. Only root can give files away.
std::error_code CopyOwner(const std::string& source, const std::string& target);

std::error_code ReadWholeFile(const std::string& path, std::string& contents);

// Replaces a file by new contents, so that readers find the old file or the new one, whole. Owner
// and permissions stay.
std::error_code WriteWholeFile(const std::string& path, std::string_view contents,
                               Durability durability = Durability::kOnDisk);

// Creates a file that only this user can read, as whole as that. An existing one is an error
// (std::errc::file_exists) and stays: of several processes that try, one wins.
std::error_code CreatePrivateFile(const std::string& path, std::string_view contents);

// Creates one directory; an existing one is an error (std::errc::file_exists).
std::error_code CreateDirectory(const std::string& path);
// The same for this user alone.
std::error_code CreatePrivateDirectory(const std::string& path);
std::error_code RemoveEmptyDirectory(const std::string& path);

struct DirectoryEntry {
  std::string name;
  std::string path;  // the directory's path, "/" and the name
  bool is_directory = false;
  bool is_link = false;  // a symbolic link; is_directory tells of what it leads to
};

// The entries of a directory sorted by name, without "." and "..".
std::error_code ListDirectory(const std::string& path, std::vector<DirectoryEntry>& entries);

// Bytes that this user can still write to the file system of a path.
std::optional<std::uint64_t> FreeDiskSpace(const std::string& path);

// Creates a new file that nobody else has, named `prefix` and a random rest, and tells its path.
std::error_code CreateTemporaryFile(const std::string& directory, std::string_view prefix,
                                    OpenMode mode, File& file, std::string& path);

}  // namespace platform
