/*
 * Puts errors into words for logs and maps errno to the causes of file errors. Two tables carry
 * it: kErrnoRows gives an errno its name and cause, and kFileErrorCauseNames gives a cause its
 * name. The exceptions' GetMessage methods join the place of the error with a code, a cause or the
 * last system error, and what() adds the file of the thrower. errno is shared state here: it is
 * read when a text is made, not when the exception is thrown, so other calls in between can change
 * the answer.
 */
#include "foundation/exception.h"

#include <cerrno>
#include <cstring>
#include <string_view>

namespace {

struct ErrnoRow {
  int number;
  const char* name;
  // A row that names no cause, such as ESRCH, counts as a generic file error.
  HFileErrorCause cause = kFileErrorGeneric;
};

// What the operating system can answer, under the name that logs show, and what it means for a
// file.
constexpr ErrnoRow kErrnoRows[] = {
    {EPERM, "EPERM", kFileErrorAccessDenied},
    {ENOENT, "ENOENT", kFileErrorNotFound},
    {ESRCH, "ESRCH"},
    {EINTR, "EINTR"},
    {EIO, "EIO", kFileErrorHardIO},
    {ENXIO, "ENXIO"},
    {E2BIG, "E2BIG"},
    {ENOEXEC, "ENOEXEC", kFileErrorInvalidFile},
    {EBADF, "EBADF", kFileErrorNotFound},
    {ECHILD, "ECHILD"},
    {EAGAIN, "EAGAIN", kFileErrorSharingViolation},
    {ENOMEM, "ENOMEM"},
    {EACCES, "EACCES", kFileErrorAccessDenied},
    {EFAULT, "EFAULT"},
    {EBUSY, "EBUSY", kFileErrorAccessDenied},
    {EEXIST, "EEXIST", kFileErrorAccessDenied},
    {EXDEV, "EXDEV", kFileErrorBadPath},
    {ENODEV, "ENODEV", kFileErrorBadPath},
    {ENOTDIR, "ENOTDIR", kFileErrorBadPath},
    {EISDIR, "EISDIR", kFileErrorAccessDenied},
    {EINVAL, "EINVAL"},
    {ENFILE, "ENFILE", kFileErrorTooManyOpenFiles},
    {EMFILE, "EMFILE", kFileErrorTooManyOpenFiles},
    {ENOTTY, "ENOTTY"},
    {EFBIG, "EFBIG", kFileErrorDiskFull},
    {ENOSPC, "ENOSPC", kFileErrorDiskFull},
    {ESPIPE, "ESPIPE", kFileErrorBadSeek},
    {EROFS, "EROFS", kFileErrorAccessDenied},
    {EMLINK, "EMLINK"},
    {EPIPE, "EPIPE"},
    {EDOM, "EDOM"},
    {ERANGE, "ERANGE"},
    {EDEADLK, "EDEADLK", kFileErrorLockViolation},
    {ENAMETOOLONG, "ENAMETOOLONG", kFileErrorBadPath},
    {ENOLCK, "ENOLCK", kFileErrorLockViolation},
    {ENOSYS, "ENOSYS"},
    {ENOTEMPTY, "ENOTEMPTY", kFileErrorRemoveCurrentDirectory},
    {EILSEQ, "EILSEQ"},
    {ELOOP, "ELOOP", kFileErrorBadPath},
    {ETXTBSY, "ETXTBSY", kFileErrorSharingViolation},
    {EDQUOT, "EDQUOT", kFileErrorDiskFull},
};

const ErrnoRow* FindErrno(int error) {
  for (const ErrnoRow& row : kErrnoRows) {
    if (row.number == error) return &row;
  }
  return nullptr;
}

// Indexed by the cause's number, so the order must follow HFileErrorCause: 2 is "fileNotFound" and
// 13 is "diskFull".
constexpr const char* kFileErrorCauseNames[] = {
    "none",         "genericException", "fileNotFound",     "badPath",       "tooManyOpenFiles",
    "accessDenied", "invalidFile",      "removeCurrentDir", "directoryFull", "badSeek",
    "hardIO",       "sharingViolation", "lockViolation",    "diskFull",      "endOfFile",
};

// "Error(2:ENOENT:2) No such file or directory" after the separator; nothing without an error. The
// number stands there twice because the operating system and the C library share it.
std::string DescribeLastError(const char* separator) {
  // Copied first, because the calls below may change errno while the text is built.
  const int error = errno;
  if (error == 0) return std::string();
  const std::string number = std::to_string(error);
  // The parentheses make "Error(" and the number a std::string first; the separator, a plain
  // pointer, can then be added to it.
  return separator + ("Error(" + number) + ':' + GetErrnoName(error) + ':' + number + ") " +
         std::strerror(error);
}

}  // namespace

std::string HException::DescribePlace() const {
  std::string text = std::string(GetName()) + " occurred";
  if (!file_) return text;
  std::string_view name = file_;
  // Leaves the name without its folders: "server/response.cpp" becomes "response.cpp". Without a
  // slash find_last_of gives npos, and npos + 1 wraps to 0, so nothing is cut.
  name.remove_prefix(name.find_last_of("/\\") + 1);
  return text.append(" (").append(name).append(":").append(std::to_string(line_)).append(")");
}

std::string HException::GetMessage() const { return DescribePlace() + DescribeLastError(", "); }

// The text is kept in description_, so the pointer holds until the next call of what() or the end
// of the exception.
const char* HException::what() const noexcept {
  try {
    description_ = GetMessage();
    if (!thrower_) return description_.c_str();
    // With ccache the compiler names files from the folder of the build.
    std::string_view file = thrower_;
    // Only one leading "../" goes: "../src/server/response.cpp" becomes "src/server/response.cpp".
    if (file.starts_with("../")) file.remove_prefix(3);
    description_.append(" in ").append(file) += ':' + std::to_string(line_);
    return description_.c_str();
  } catch (...) {
    // Building the text can fail for want of memory, and an exception that left a noexcept
    // function would end the process. The bare name needs no new string here.
    return GetName();
  }
}

std::string HToolsException::GetMessage() const {
  return DescribePlace() + ", Code(" + std::to_string(code_) + ")";
}

std::string HFileException::GetMessage() const {
  // Fetched before the other parts are built, so that their work cannot change errno first. With
  // cause 2 and ENOENT the end reads ", Cause(2:fileNotFound) Error(2:ENOENT:2) No such file or
  // directory".
  const std::string error = DescribeLastError(" ");
  const char* cause_name = GetFileErrorCauseName(cause_);
  // An unknown cause has a null name, which must not be added to a string; its number still shows.
  return DescribePlace() + ", Cause(" + std::to_string(cause_) + ":" +
         (cause_name ? cause_name : "") + ")" + error;
}

const char* GetErrnoName(int error) {
  if (error == 0) return "";
  const ErrnoRow* row = FindErrno(error);
  return row ? row->name : "UNKNOWN";
}

const char* GetFileErrorCauseName(int32_t cause) {
  // With 15 names, 0 to 14 are valid; a negative or larger number gives null, which callers must
  // check.
  if (cause < 0 || cause >= static_cast<int32_t>(std::size(kFileErrorCauseNames))) return nullptr;
  return kFileErrorCauseNames[cause];
}

HFileErrorCause GetLastErrorCause() {
  if (errno == 0) return kFileErrorNone;
  const ErrnoRow* row = FindErrno(errno);
  // An errno without a row is still an error, so it becomes the generic cause and not "none".
  return row ? row->cause : kFileErrorGeneric;
}

void FormatLastErrorText(char* buffer, int32_t size) {
  // `size` counts the closing zero, and a longer text is cut: with 8, "Permission denied" becomes
  // "Permiss". A size of zero or less leaves the buffer untouched.
  if (size > 0) std::snprintf(buffer, static_cast<size_t>(size), "%s", std::strerror(errno));
}

void PrintLastError(std::FILE* stream) {
  std::fprintf(stream, "Exception occurred : %s\n", std::strerror(errno));
}
