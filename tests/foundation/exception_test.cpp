/*
 * Checks the messages of the exception classes and the helpers that describe errno. A message is
 * put together from the name, a code or cause, the source position and, for some classes, the last
 * system error. The tests therefore set errno first, since a leftover value could change the text.
 */
#include "foundation/exception.h"

#include <gtest/gtest.h>

#include <cerrno>

namespace {

TEST(Exception, TellsWhatHappenedAndWhere) {
  errno = 0;
  EXPECT_EQ(HMemoryException().GetMessage(), "MemoryException occurred");
  EXPECT_EQ(HInvalidArgumentException("src/lists/cfxcoll.cpp", 165).GetMessage(),
            "InvalidArgumentException occurred (cfxcoll.cpp:165)");
  EXPECT_EQ(HQXException(14002).GetMessage(), "QXException occurred, Code(14002)");
  EXPECT_EQ(HDatabaseException(kFileErrorEndOfFile).GetMessage(),
            "HDatabaseException occurred, Cause(14:endOfFile)");

  // The position is taken where the object is constructed. The next line computes it as __LINE__ -
  // 1, so the two must stay directly below one another.
  const HServerException missing(501);
  const std::string line = std::to_string(__LINE__ - 1);
  EXPECT_EQ(missing.what(),
            "ServerException occurred, Code(501) in tests/foundation/exception_test.cpp:" + line);
  EXPECT_STREQ(HInvalidArgumentException("cfxcoll.cpp", 165).what(),
               "InvalidArgumentException occurred (cfxcoll.cpp:165)");
}

TEST(Exception, AddsTheLastErrorOfTheSystemWhereItMayBeTheReason) {
  errno = ENOENT;
  EXPECT_EQ(HNotFoundException().GetMessage(),
            "NotFoundException occurred, Error(2:ENOENT:2) No such file or directory");
  EXPECT_EQ(
      HFileException(kFileErrorNotFound).GetMessage(),
      "FileException occurred, Cause(2:fileNotFound) Error(2:ENOENT:2) No such file or directory");
  // errno is not reported here, because this class carries a code of its own.
  EXPECT_EQ(HToolsException(5).GetMessage(), "ToolsException occurred, Code(5)");
}

TEST(Exception, IsCaughtByItsWholeFamily) {
  try {
    throw HSwitchPageException("ppe", 10102);
  } catch (const HToolsException& error) {
    EXPECT_STREQ(error.GetName(), "SwitchPageException");
    EXPECT_EQ(error.GetCode(), 10102);
  }
}

TEST(LastError, HasACauseForFiles) {
  const std::pair<int, HFileErrorCause> kCases[] = {
      {0, kFileErrorNone},          {EACCES, kFileErrorAccessDenied},
      {ENOSPC, kFileErrorDiskFull}, {EMFILE, kFileErrorTooManyOpenFiles},
      {12345, kFileErrorGeneric},
  };
  for (const auto& [error, cause] : kCases) {
    errno = error;
    EXPECT_EQ(GetLastErrorCause(), cause) << error;
  }
  EXPECT_STREQ(GetErrnoName(12345), "UNKNOWN");
  // Eight bytes hold "No such" and the closing NUL, so the message is cut to fit; with a size of 1
  // only the NUL remains.
  char text[8] = "";
  errno = ENOENT;
  FormatLastErrorText(text, sizeof text);
  EXPECT_STREQ(text, "No such");
  FormatLastErrorText(text, 1);
  EXPECT_STREQ(text, "");
  EXPECT_EQ(GetFileErrorCauseName(15), nullptr);
}

}  // namespace
