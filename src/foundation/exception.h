#pragma once

#include <cstdint>
#include <cstdio>
#include <exception>
#include <source_location>
#include <string>

// What went wrong with a file.
enum HFileErrorCause : int32_t {
  kFileErrorNone = 0,
  kFileErrorGeneric = 1,
  kFileErrorNotFound = 2,
  kFileErrorBadPath = 3,
  kFileErrorTooManyOpenFiles = 4,
  kFileErrorAccessDenied = 5,
  kFileErrorInvalidFile = 6,
  kFileErrorRemoveCurrentDirectory = 7,
  kFileErrorDirectoryFull = 8,
  kFileErrorBadSeek = 9,
  kFileErrorHardIO = 10,
  kFileErrorSharingViolation = 11,
  kFileErrorLockViolation = 12,
  kFileErrorDiskFull = 13,
  kFileErrorEndOfFile = 14,
};

// The root of everything this system throws. Exceptions are thrown by value and caught by
// reference.
//
// Every exception knows the place that threw it, which what() tells. Messages show a line only
// together with a source file that the thrower has named, as few do.
class HException : public std::exception {
 public:
  explicit HException(std::source_location where = std::source_location::current())
      : thrower_(where.file_name()), line_(static_cast<int32_t>(where.line())) {}
  HException(const char* source_file, int32_t line) : file_(source_file), line_(line) {}
  HException(const HException&) = default;
  HException& operator=(const HException&) = default;
  ~HException() override = default;

  // The name of the class as messages show it, without the leading H.
  virtual const char* GetName() const { return "Exception"; }

  // One line for the log: the name, the place, the code or cause, and the last error of the
  // operating system where the class tells it. Ask for it right after catching, while that error
  // still stands.
  virtual std::string GetMessage() const;
  // The same with the source file and line: "ServerException occurred, Code(501) in
  // src/server/server.cpp:93".
  const char* what() const noexcept override;

  const char* GetFile() const { return file_; }
  int32_t GetLine() const { return line_; }

 protected:
  // "NAME occurred", with the place when a source file was named.
  std::string DescribePlace() const;

 private:
  const char* file_ = nullptr;
  const char* thrower_ = nullptr;
  int32_t line_ = 0;
  mutable std::string description_;
};

// An error with a number. The request routine reports that number to the user.
class HToolsException : public HException {
 public:
  explicit HToolsException(int32_t code = 0,
                           std::source_location where = std::source_location::current())
      : HException(where), code_(code) {}

  const char* GetName() const override { return "ToolsException"; }
  std::string GetMessage() const override;

  int32_t GetCode() const { return code_; }
  void SetCode(int32_t code) { code_ = code; }

 private:
  int32_t code_;
};

class HServerException : public HToolsException {
 public:
  explicit HServerException(int32_t code = 0,
                            std::source_location where = std::source_location::current())
      : HToolsException(code, where) {}
  const char* GetName() const override { return "ServerException"; }
};

class HQXException : public HServerException {
 public:
  explicit HQXException(int32_t code = 0,
                        std::source_location where = std::source_location::current())
      : HServerException(code, where) {}
  const char* GetName() const override { return "QXException"; }
};

class HMailException : public HQXException {
 public:
  explicit HMailException(int32_t code = 0,
                          std::source_location where = std::source_location::current())
      : HQXException(code, where) {}
  const char* GetName() const override { return "MailException"; }
};

class HSmartException : public HQXException {
 public:
  explicit HSmartException(int32_t code = 0,
                           std::source_location where = std::source_location::current())
      : HQXException(code, where) {}
  const char* GetName() const override { return "SmartException"; }
};

class HWorkFlowException : public HQXException {
 public:
  explicit HWorkFlowException(int32_t code = 0,
                              std::source_location where = std::source_location::current())
      : HQXException(code, where) {}
  const char* GetName() const override { return "WorkFlowException"; }
};

// Asks the request routine to show another page instead.
class HSwitchPageException : public HServerException {
 public:
  // The name of the page must be a literal.
  explicit HSwitchPageException(const char* page, int32_t code = 0,
                                std::source_location where = std::source_location::current())
      : HServerException(code, where), page_(page) {}
  const char* GetName() const override { return "SwitchPageException"; }

  const char* GetPage() const { return page_; }

 private:
  const char* page_;
};

// A file or store could not be used. Also serves as a record that operations fill in instead of
// throwing; its cause is then kFileErrorNone until something fails.
class HFileException : public HException {
 public:
  explicit HFileException(int32_t cause = kFileErrorNone,
                          std::source_location where = std::source_location::current())
      : HException(where), cause_(cause) {}
  const char* GetName() const override { return "FileException"; }
  std::string GetMessage() const override;

  int32_t GetCause() const { return cause_; }
  void SetCause(int32_t cause) { cause_ = cause; }

 private:
  int32_t cause_;
};

class HDatabaseException : public HFileException {
 public:
  explicit HDatabaseException(int32_t cause = kFileErrorNone,
                              std::source_location where = std::source_location::current())
      : HFileException(cause, where) {}
  const char* GetName() const override { return "HDatabaseException"; }
};

// A negative size, an index outside its array, a missing position or key.
class HInvalidArgumentException : public HException {
 public:
  explicit HInvalidArgumentException(std::source_location where = std::source_location::current())
      : HException(where) {}
  HInvalidArgumentException(const char* source_file, int32_t line)
      : HException(source_file, line) {}
  const char* GetName() const override { return "InvalidArgumentException"; }
};

// The name under which faults in the use of a container stand in the log, with a line for each
// kind.
inline constexpr char kContainerSource[] = "cfxcoll.cpp";

// Memory for text or a container could not be had.
class HBadAllocException : public HException {
 public:
  explicit HBadAllocException(std::source_location where = std::source_location::current())
      : HException(where) {}
  const char* GetName() const override { return "BadAllocException"; }
};

// An object that must exist at this point is missing.
class HMemoryException : public HException {
 public:
  explicit HMemoryException(std::source_location where = std::source_location::current())
      : HException(where) {}
  const char* GetName() const override { return "MemoryException"; }
};

// A section or key of the settings is missing.
class HNotFoundException : public HException {
 public:
  explicit HNotFoundException(std::source_location where = std::source_location::current())
      : HException(where) {}
  const char* GetName() const override { return "NotFoundException"; }
};

// The symbol of a C library error number, such as "ENOENT"; empty for 0, "UNKNOWN" for one that has
// no name here.
const char* GetErrnoName(int error);

// "fileNotFound" and its like; null for a number that is no cause.
const char* GetFileErrorCauseName(int32_t cause);

// The cause that fits the last error of the operating system (errno).
HFileErrorCause GetLastErrorCause();

// The operating system's own words for its last error, cut to `size` with the closing NUL.
void FormatLastErrorText(char* buffer, int32_t size);
// Writes "Exception occurred : " and those words as one line.
void PrintLastError(std::FILE* stream);
