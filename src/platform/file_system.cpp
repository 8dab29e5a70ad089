/*
 * Wraps Linux file calls in an owning handle and in functions on paths. The reading and writing
 * members of File throw std::system_error, which the functions that return std::error_code catch
 * and convert. New contents take one route: Replace makes a temporary file, a callback fills it,
 * and Move renames it into place, so readers never meet half a file. Between file systems Move
 * falls back on CopyFile, which goes through Replace again. The state shared by these functions is
 * the common directory for unfinished files, which is read and set without a lock.
 */
#include "platform/file_system.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <set>
#include <utility>

#include "platform/random.h"

namespace platform {

namespace {

// Must be called before anything else can change errno.
std::error_code LastError() { return {errno, std::generic_category()}; }

std::error_code Answer(int result) { return result == 0 ? std::error_code() : LastError(); }

[[noreturn]] void Throw(const char* operation) { throw std::system_error(LastError(), operation); }

// Repeats a call that a signal interrupted. The call must report failure as -1 with errno; short
// reads and writes are left to the caller.
template <typename Call>
auto Uninterrupted(Call call) {
  auto result = call();
  while (result == -1 && errno == EINTR) result = call();
  return result;
}

std::int64_t ToNanoseconds(const timespec& time) {
  return static_cast<std::int64_t>(time.tv_sec) * 1'000'000'000 + time.tv_nsec;
}

FileStatus Convert(const struct stat& status) {
  // The mask drops the file type: mode 0100644 becomes 0644. The set-user-ID, set-group-ID and
  // sticky bits stay. Only the change time keeps its nanoseconds.
  return {.size = static_cast<std::uint64_t>(status.st_size),
          .accessed = status.st_atime,
          .modified = status.st_mtime,
          .changed = ToNanoseconds(status.st_ctim),
          .permissions = status.st_mode & 07777,
          .owner = status.st_uid,
          .is_directory = S_ISDIR(status.st_mode)};
}

constexpr std::string_view kUnfinished = ".new-";

std::string& UnfinishedDirectory() {
  // Never destroyed, so code that runs while the process exits can still use it.
  static std::string& directory = *new std::string;
  return directory;
}

// "a" gives ".", "/a" gives "/", and "/a/b" gives "/a".
std::string ParentDirectory(const std::string& path) {
  const std::size_t separator = path.rfind('/');
  if (separator == std::string::npos) return ".";
  return separator == 0 ? "/" : path.substr(0, separator);
}

// A path that cannot be examined counts as being elsewhere.
bool AreOnOneFileSystem(const std::string& a, const std::string& b) {
  struct stat of_a, of_b;
  return stat(a.c_str(), &of_a) == 0 && stat(b.c_str(), &of_b) == 0 && of_a.st_dev == of_b.st_dev;
}

// From where a file gets to its place by renaming.
std::string GetUnfinishedDirectory(const std::string& target) {
  std::string place = ParentDirectory(target);
  const std::string& common = UnfinishedDirectory();
  // The common directory serves only where a rename from it can reach the target; otherwise the
  // file starts out beside its target.
  return !common.empty() && AreOnOneFileSystem(common, place) ? common : place;
}

std::error_code SyncPath(const std::string& path) {
  // Opened directly because File::Open refuses directories and would take a lock.
  const File file(Uninterrupted([&] { return open(path.c_str(), O_RDONLY | O_CLOEXEC); }));
  return file.IsOpen() ? Answer(fsync(file.Descriptor())) : LastError();
}

// Where a new version of the file belongs: a symbolic link keeps leading to it.
std::string ResolveLink(const std::string& path) {
  struct stat status;
  if (lstat(path.c_str(), &status) != 0 || !S_ISLNK(status.st_mode)) return path;
  // realpath allocates the text with malloc, hence free. For a link that leads nowhere it answers
  // null, and the path stays as it was given.
  const std::unique_ptr<char, decltype(&std::free)> target(realpath(path.c_str(), nullptr),
                                                           &std::free);
  return target ? target.get() : path;
}

struct CloseDirectory {
  void operator()(DIR* directory) const { closedir(directory); }
};

std::error_code Rename(const std::string& source, const std::string& target, Existing existing) {
  if (existing == Existing::kReplace) return Answer(rename(source.c_str(), target.c_str()));
  if (renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE) == 0)
    return {};
  // Other errors, such as an existing target, are final. These two mean that the flag or the call
  // is not supported.
  if (errno != EINVAL && errno != ENOSYS) return LastError();
  // Some file systems lack that rename. A link refuses an existing target as well.
  if (link(source.c_str(), target.c_str()) != 0) return LastError();
  // Until this succeeds the file has both names.
  return Answer(unlink(source.c_str()));
}

// Tries to copy inside the kernel first. With null offsets both file positions advance, so the
// loop through memory carries on exactly where the kernel stopped.
void CopyContents(File& source, File& target) {
  for (;;) {
    const ssize_t copied = Uninterrupted([&] {
      return copy_file_range(source.Descriptor(), nullptr, target.Descriptor(), nullptr, 1 << 30,
                             0);
    });
    // Either the end, or a file for which the kernel copies nothing, as can happen below /proc.
    // The read loop below settles which.
    if (copied == 0) break;
    if (copied > 0) continue;
    // A full disk, a device error or a spent quota would stop the second way too.
    if (errno == ENOSPC || errno == EIO || errno == EDQUOT) Throw("copy");
    break;  // not between these two files: the rest goes through memory
  }
  std::vector<char> buffer(1 << 16);
  while (const std::size_t size = source.Read(buffer.data(), buffer.size()))
    target.Write(buffer.data(), size);
}

// What an administrator's program replaces must stay with the user that it belongs to.
void KeepOwner(const std::string& target, const File& file) {
  struct stat old;
  // Only root may give files away, and without an old file there is no owner to keep.
  if (geteuid() != 0 || stat(target.c_str(), &old) != 0) return;
  if (fchown(file.Descriptor(), old.st_uid, old.st_gid) != 0) Throw("owner");
}

struct Replacement {
  Existing existing = Existing::kReplace;
  Durability durability = Durability::kLater;
  bool is_private = false;
};

// Lets `write` fill a file where nobody looks, then moves it into its place.
template <typename Write>
std::error_code Replace(const std::string& target, const Replacement& how, Write write) {
  File file;
  std::string path;
  if (auto error = CreateTemporaryFile(
          GetUnfinishedDirectory(target), kUnfinished,
          {.access = Access::kReadWrite, .private_file = how.is_private}, file, path))
    return error;
  std::error_code error;
  try {
    // The owner comes before write, because changing it can clear the set-user-ID bits that a
    // callback restores with fchmod.
    KeepOwner(target, file);
    write(file);
    // Close may be the first to report a failed write, and it must do so before the old file is
    // replaced.
    file.Close();
    error = Move(path, target, how.existing, how.durability);
  } catch (const std::system_error& failure) {
    error = failure.code();
  }
  if (error) unlink(path.c_str());
  return error;
}

}  // namespace

File::File(File&& other) noexcept
    : descriptor_(std::exchange(other.descriptor_, -1)), remove_(std::move(other.remove_)) {
  // A moved-from string may still hold text, and then the destructor of the emptied handle would
  // delete the file.
  other.remove_.clear();
}

// The old descriptor passes to the other handle and is closed when that one is destroyed.
File& File::operator=(File&& other) noexcept {
  std::swap(descriptor_, other.descriptor_);
  std::swap(remove_, other.remove_);
  return *this;
}

// Errors are ignored here; call Close to learn of them. The name goes before the descriptor, so
// the lock still holds while the file disappears.
File::~File() {
  if (!remove_.empty()) unlink(remove_.c_str());
  if (descriptor_ != -1) close(descriptor_);
}

// Opens a file and takes a lock on it without waiting: shared, or exclusive if asked. The handle
// is emptied first and filled only on success, so after a failure it is closed. The lock binds
// only programs that use flock too.
std::error_code File::Open(const std::string& path, const OpenMode& mode) {
  *this = File();
  int flags = O_CLOEXEC | O_NOCTTY;
  flags |= mode.access == Access::kRead    ? O_RDONLY
           : mode.access == Access::kWrite ? O_WRONLY
                                           : O_RDWR;
  if (mode.creation != Creation::kNever) flags |= O_CREAT;
  if (mode.creation == Creation::kNew) flags |= O_EXCL;
  if (mode.append) flags |= O_APPEND;
  // A private file gets 0666 & 0700 = 0600, a private read-only one 0444 & 0700 = 0400. The
  // process's umask may take away more.
  const mode_t permissions =
      (mode.read_only_file ? 0444 : 0666) & (mode.private_file ? 0700 : 0777);

  for (;;) {
    File file(Uninterrupted([&] { return open(path.c_str(), flags, permissions); }));
    if (!file.IsOpen()) return LastError();
    struct stat opened;
    if (fstat(file.descriptor_, &opened) != 0) return LastError();
    // Linux opens a directory for reading without complaint, so it must be refused here.
    if (S_ISDIR(opened.st_mode)) return std::make_error_code(std::errc::is_a_directory);
    // Pipes and devices are neither locked nor emptied.
    if (S_ISREG(opened.st_mode)) {
      if (flock(file.descriptor_, (mode.exclusive ? LOCK_EX : LOCK_SH) | LOCK_NB) != 0)
        return LastError();
      // Between opening and locking, somebody may have put another file in this place.
      struct stat current;
      // Another inode or device means that the lock is on a file that no longer has this name. The
      // next round closes it, which frees the lock, and opens the path again.
      if (stat(path.c_str(), &current) != 0 || current.st_ino != opened.st_ino ||
          current.st_dev != opened.st_dev)
        continue;
      // Emptied only under the lock. O_TRUNC would wipe the file at opening, even while somebody
      // else holds it.
      if (mode.creation == Creation::kEmpty && opened.st_size > 0 &&
          ftruncate(file.descriptor_, 0) != 0)
        return LastError();
    }
    // Set after every check, so a refused opening never deletes the file.
    if (mode.remove_on_close) file.remove_ = path;
    *this = std::move(file);
    return {};
  }
}

void File::Close() {
  if (descriptor_ == -1) return;
  if (!remove_.empty()) unlink(remove_.c_str());
  remove_.clear();
  // After a failure too the descriptor is gone.
  if (close(std::exchange(descriptor_, -1)) != 0 && errno != EINTR) Throw("close");
}

// The caller must now close the descriptor, and the file is no longer deleted at the end.
int File::Release() {
  remove_.clear();
  return std::exchange(descriptor_, -1);
}

File File::Duplicate() const {
  // Both descriptors share one file position and one set of locks, which last until both are
  // closed. The duty to delete the file stays with the original.
  File copy(fcntl(descriptor_, F_DUPFD_CLOEXEC, 0));
  if (!copy.IsOpen()) Throw("duplicate");
  return copy;
}

// Goes on until the buffer is full or the file ends, so a result below size means the end.
std::size_t File::Read(void* buffer, std::size_t size) {
  std::size_t done = 0;
  while (done < size) {
    const ssize_t got = Uninterrupted(
        [&] { return read(descriptor_, static_cast<char*>(buffer) + done, size - done); });
    if (got < 0) Throw("read");
    if (got == 0) break;
    done += static_cast<std::size_t>(got);
  }
  return done;
}

void File::Write(const void* data, std::size_t size) {
  std::size_t done = 0;
  while (done < size) {
    const ssize_t put = Uninterrupted(
        [&] { return write(descriptor_, static_cast<const char*>(data) + done, size - done); });
    // A write may take only a part: if 4 of 10 bytes went out, the next round sends 6 from offset
    // 4.
    if (put < 0) Throw("write");
    done += static_cast<std::size_t>(put);
  }
}

// Leaves the file position alone, so it does not disturb Read and Write on the same handle.
std::size_t File::ReadAt(std::uint64_t offset, void* buffer, std::size_t size) const {
  std::size_t done = 0;
  while (done < size) {
    const ssize_t got = Uninterrupted([&] {
      return pread(descriptor_, static_cast<char*>(buffer) + done, size - done,
                   static_cast<off_t>(offset + done));
    });
    if (got < 0) Throw("read");
    if (got == 0) break;
    done += static_cast<std::size_t>(got);
  }
  return done;
}

void File::WriteAt(std::uint64_t offset, const void* data, std::size_t size) {
  std::size_t done = 0;
  while (done < size) {
    const ssize_t put = Uninterrupted([&] {
      return pwrite(descriptor_, static_cast<const char*>(data) + done, size - done,
                    static_cast<off_t>(offset + done));
    });
    if (put < 0) Throw("write");
    done += static_cast<std::size_t>(put);
  }
}

std::uint64_t File::Seek(std::int64_t offset, Origin origin) {
  // Indexed by the value of Origin, so the order must follow that of its enumerators.
  constexpr int kOrigins[] = {SEEK_SET, SEEK_CUR, SEEK_END};
  const off_t position = lseek(descriptor_, offset, kOrigins[static_cast<int>(origin)]);
  if (position < 0) Throw("seek");
  return static_cast<std::uint64_t>(position);
}

std::uint64_t File::Position() const {
  const off_t position = lseek(descriptor_, 0, SEEK_CUR);
  if (position < 0) Throw("seek");
  return static_cast<std::uint64_t>(position);
}

std::uint64_t File::Length() const { return Status().size; }

void File::SetLength(std::uint64_t length) {
  // Growing a file adds zero bytes; the position does not move.
  if (Uninterrupted([&] { return ftruncate(descriptor_, static_cast<off_t>(length)); }) != 0)
    Throw("set length");
}

void File::Sync() {
  // Makes the contents and the length durable, but not necessarily the times.
  if (fdatasync(descriptor_) != 0) Throw("sync");
}

FileStatus File::Status() const {
  struct stat status;
  if (fstat(descriptor_, &status) != 0) Throw("status");
  return Convert(status);
}

void File::SetTimes(std::int64_t accessed, std::int64_t modified) {
  const timespec times[] = {{accessed, 0}, {modified, 0}};
  if (futimens(descriptor_, times) != 0) Throw("set times");
}

// Takes a write lock on a range; a length of 0 reaches to the end of the file, however far it
// grows. The lock belongs to the open file and not to the process, so two separately opened
// handles exclude each other even within one program, while duplicates share it.
bool File::LockRange(std::uint64_t offset, std::uint64_t length, bool wait) {
  // The zeros are needed: these lock commands demand that l_pid is 0.
  struct flock region = {};
  region.l_type = F_WRLCK;
  region.l_whence = SEEK_SET;
  region.l_start = static_cast<off_t>(offset);
  region.l_len = static_cast<off_t>(length);
  if (Uninterrupted(
          [&] { return fcntl(descriptor_, wait ? F_OFD_SETLKW : F_OFD_SETLK, &region); }) == 0)
    return true;
  // Held by another: an answer and not an error.
  if (errno == EAGAIN || errno == EACCES) return false;
  Throw("lock");
}

void File::UnlockRange(std::uint64_t offset, std::uint64_t length) {
  struct flock region = {};
  region.l_type = F_UNLCK;
  region.l_whence = SEEK_SET;
  region.l_start = static_cast<off_t>(offset);
  region.l_len = static_cast<off_t>(length);
  if (fcntl(descriptor_, F_OFD_SETLK, &region) != 0) Throw("unlock");
}

bool IsSharingRefusal(std::error_code error) {
  // flock reports a lock held by another as EWOULDBLOCK, which is the same number as EAGAIN on
  // Linux.
  return error == std::errc::resource_unavailable_try_again;
}

bool IsInUse(const std::string& path) {
  // Tries an exclusive lock and drops it at once. Other failures, such as a missing file, count as
  // not in use.
  return IsSharingRefusal(File().Open(path, {.exclusive = true}));
}

// Files are stamped by the system's coarse clock. Linux 6.13 and later stamp some of them by the
// exact one, which is a few milliseconds ahead.
std::int64_t FileTime() {
  timespec now;
  clock_gettime(CLOCK_REALTIME_COARSE, &now);
  return ToNanoseconds(now);
}

std::optional<FileStatus> GetStatus(const std::string& path) {
  FileStatus status;
  // An error code is true when there was a failure.
  if (GetStatus(path, status)) return std::nullopt;
  return status;
}

std::error_code GetStatus(const std::string& path, FileStatus& status) {
  struct stat found;
  if (stat(path.c_str(), &found) != 0) return LastError();
  status = Convert(found);
  return {};
}

bool IsFile(const std::string& path) {
  const auto status = GetStatus(path);
  return status && !status->is_directory;
}

bool IsDirectory(const std::string& path) {
  const auto status = GetStatus(path);
  return status && status->is_directory;
}

std::error_code SetTimes(const std::string& path, std::int64_t accessed, std::int64_t modified) {
  const timespec times[] = {{accessed, 0}, {modified, 0}};
  return Answer(utimensat(AT_FDCWD, path.c_str(), times, 0));
}

// An empty path returns to starting each file beside its target.
void SetUnfinishedDirectory(const std::string& path) { UnfinishedDirectory() = path; }

// Only makes up a name; nothing is created or reserved.
std::string NameUnfinishedFile(const std::string& target) {
  return GetUnfinishedDirectory(target) + '/' + std::string(kUnfinished) + RandomHex(8);
}

// A few files are synced singly; more than 10, or any directory among them, cost one sync of the
// whole file system that holds the first path. The paths should therefore lie on one file system.
std::error_code SyncFiles(const std::vector<std::string>& paths) {
  constexpr std::size_t kFew = 10;
  if (paths.size() > kFew || std::ranges::any_of(paths, IsDirectory))
    return SyncFileSystem(paths.front());
  std::set<std::string> all(paths.begin(), paths.end());
  // A new or renamed file also needs its directory entry on the disk. The set keeps a shared
  // parent from being synced twice.
  for (const std::string& path : paths) all.insert(ParentDirectory(path));
  for (const std::string& path : all) {
    if (auto error = SyncPath(path)) return error;
  }
  return {};
}

std::error_code SyncFileSystem(const std::string& path) {
  const File file(Uninterrupted([&] { return open(path.c_str(), O_RDONLY | O_CLOEXEC); }));
  return file.IsOpen() ? Answer(syncfs(file.Descriptor())) : LastError();
}

std::error_code CopyFile(const std::string& source, const std::string& target, Existing existing,
                         Durability durability) {
  File original;
  if (auto error = original.Open(source, {})) return error;
  // Spares a useless copy. A target that appears later is still refused by the rename.
  if (existing == Existing::kKeep && GetStatus(target))
    return std::make_error_code(std::errc::file_exists);
  return Replace(ResolveLink(target), {existing, durability}, [&](File& copy) {
    CopyContents(original, copy);
    const FileStatus status = original.Status();
    // Set-user-ID, set-group-ID and sticky bits are not passed on to the copy.
    if (fchmod(copy.Descriptor(), status.permissions & 0777) != 0) Throw("permissions");
    // Must follow the copying, which would set the modification time anew.
    copy.SetTimes(status.accessed, status.modified);
  });
}

std::error_code Move(const std::string& source, const std::string& target, Existing existing,
                     Durability durability) {
  const bool is_promised = durability == Durability::kOnDisk;
  if (is_promised) {
    // The contents must be on the disk before the new name is, or a power failure could leave the
    // name with incomplete data.
    if (auto error = SyncPath(source)) return error;
  }
  const std::error_code error = Rename(source, target, existing);
  // The rename itself lasts only once the target's directory is synced.
  if (!error) return is_promised ? SyncPath(ParentDirectory(target)) : error;
  // Only plain files are carried across file systems. The copy then starts beside the target, so
  // its own rename crosses nothing and this branch is not entered again.
  if (error != std::errc::cross_device_link || !IsFile(source)) return error;
  // One file system can be mounted in two places, and nothing is renamed between them.
  if (GetUnfinishedDirectory(target) != ParentDirectory(target)) SetUnfinishedDirectory({});
  // Nothing is left of the file but its copy.
  if (auto refused = CopyFile(source, target, existing, Durability::kOnDisk)) return refused;
  // The source goes only after the copy is on the disk; a failure before this leaves it untouched.
  return RemoveFile(source);
}

std::error_code RemoveFile(const std::string& path) { return Answer(unlink(path.c_str())); }

std::error_code CopyOwner(const std::string& source, const std::string& target) {
  struct stat status;
  if (auto error = Answer(stat(source.c_str(), &status))) return error;
  // A link as source is followed, but a link as target is changed itself.
  return Answer(lchown(target.c_str(), status.st_uid, status.st_gid));
}

std::error_code ReadWholeFile(const std::string& path, std::string& contents) {
  contents.clear();
  File file;
  if (auto error = file.Open(path, {})) return error;
  try {
    // Files below /proc and pipes tell no length: what follows is read in pieces.
    std::size_t size = 0;
    do {
      // The one spare byte shows the end: a file of 5 bytes gets room for 6, reads 5 and stops.
      // When the length is told as 0, the room grows 1, 2, 4, 8 until a read leaves some of it
      // free.
      contents.resize(std::max<std::size_t>(size * 2, file.Length() + 1));
      size += file.Read(contents.data() + size, contents.size() - size);
    } while (size == contents.size());
    contents.resize(size);
    return {};
  } catch (const std::system_error& failure) {
    contents.clear();
    return failure.code();
  }
}

std::error_code WriteWholeFile(const std::string& path, std::string_view contents,
                               Durability durability) {
  const std::string target = ResolveLink(path);
  const auto old = GetStatus(target);
  // Renaming needs rights on the directory only, so without this check a write-protected file
  // would be replaced all the same.
  if (old && access(target.c_str(), W_OK) != 0) return LastError();
  return Replace(target, {.durability = durability}, [&](File& file) {
    file.Write(contents.data(), contents.size());
    // Comes after the contents, because writing can clear the set-user-ID bits. A mode without
    // write permission does no harm to the open descriptor.
    if (old && fchmod(file.Descriptor(), old->permissions) != 0) Throw("permissions");
  });
}

std::error_code CreatePrivateFile(const std::string& path, std::string_view contents) {
  // An existing file is left alone and reported as an error.
  return Replace(path, {Existing::kKeep, Durability::kOnDisk, true},
                 [&](File& file) { file.Write(contents.data(), contents.size()); });
}

std::error_code CreateDirectory(const std::string& path) {
  // The process's umask narrows these permissions.
  return Answer(mkdir(path.c_str(), 0777));
}

std::error_code CreatePrivateDirectory(const std::string& path) {
  return Answer(mkdir(path.c_str(), 0700));
}

std::error_code RemoveEmptyDirectory(const std::string& path) {
  return Answer(rmdir(path.c_str()));
}

std::error_code ListDirectory(const std::string& path, std::vector<DirectoryEntry>& entries) {
  entries.clear();
  const std::unique_ptr<DIR, CloseDirectory> directory(opendir(path.c_str()));
  if (!directory) return LastError();
  const std::string prefix = path.ends_with('/') ? path : path + '/';
  errno = 0;
  while (const dirent* found = readdir(directory.get())) {
    const std::string_view name = found->d_name;
    if (name == "." || name == "..") continue;
    DirectoryEntry entry = {std::string(name), prefix + std::string(name), found->d_type == DT_DIR,
                            found->d_type == DT_LNK};
    // Some file systems do not tell the type. A link to a directory ends up with both flags set,
    // since IsDirectory follows links and lstat does not.
    if (entry.is_link || found->d_type == DT_UNKNOWN) {
      entry.is_directory = IsDirectory(entry.path);
      struct stat status;
      entry.is_link = lstat(entry.path.c_str(), &status) == 0 && S_ISLNK(status.st_mode);
    }
    entries.push_back(std::move(entry));
    // readdir answers null both at the end and on failure, and only errno tells them apart, so
    // what the calls above left there must be cleared.
    errno = 0;
  }
  if (errno != 0) return LastError();
  std::sort(entries.begin(), entries.end(),
            [](const DirectoryEntry& a, const DirectoryEntry& b) { return a.name < b.name; });
  return {};
}

std::optional<std::uint64_t> FreeDiskSpace(const std::string& path) {
  struct statvfs status;
  // A file system without blocks, such as /proc, has no meaningful free space.
  if (statvfs(path.c_str(), &status) != 0 || status.f_blocks == 0) return std::nullopt;
  // f_bavail leaves out what is reserved for root. 1000 fragments of 4096 bytes give 4,096,000.
  return static_cast<std::uint64_t>(status.f_bavail) * status.f_frsize;
}

std::error_code CreateTemporaryFile(const std::string& directory, std::string_view prefix,
                                    OpenMode mode, File& file, std::string& path) {
  // Overrides the caller's choice: only exclusive creation proves that the name was free.
  mode.creation = Creation::kNew;
  std::string start = directory.ends_with('/') ? directory : directory + '/';
  start += prefix;
  std::error_code error;
  do {
    // A name already taken leads to another draw; any other error ends the loop.
    path = start + RandomHex(8);
    error = file.Open(path, mode);
  } while (error == std::errc::file_exists);
  return error;
}

}  // namespace platform
