/*
 * Runs whole requests through the server, each in a forked process, and checks the bytes that come
 * back, from the status line to the end of the page. A test writes settings or stored files to
 * directory_, puts functions into pages_ to act as pages, and then calls Get, Post or Serve. The
 * child works on a copy of the test's memory as it is at the fork, so pages must be in place
 * before the call. What a page changes in memory is lost to the test, which sees its output and
 * the files it leaves.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <utility>

#include "foundation/exception.h"
#include "foundation/files/file_transaction.h"
#include "foundation/text/charset.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/vector.h"
#include "objectdb/model/target.h"
#include "platform/clock.h"
#include "request_process.h"
#include "server/arguments.h"
#include "server/cookies.h"
#include "server/response.h"
#include "server/uploads.h"

namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// SayArguments calls this once for each argument, and the tests expect the brackets side by side,
// so a repeated head must add nothing to the output.
void Say(std::string_view text) {
  WriteResponseHead("text/html");
  WriteOutput(text);
}

// Writes every argument with its type, so that a test sees what a page sees.
void SayArguments(const HProperties&) {
  // The number after the colon is the value's type: in the expected strings 12 has type 1, plain
  // text type 3 and a value like da.2024.5.1 type 5.
  for (const HProperty& argument : HCGIArgs::GetInstance()) {
    Say(HString::Formatted("[%s=%s:%d]", argument.name, argument.value.GetString(),
                           static_cast<int32_t>(argument.value.GetType())));
  }
}

class RequestTest : public testing::Test {
 protected:
  std::string Get(const std::string& query) { return Serve(directory_, {.query = query}, pages_); }
  std::string Post(const std::string& body, const std::string& query = "") {
    return Serve(directory_, {.method = "POST", .query = query, .body = body}, pages_);
  }

  UserDirectory directory_;
  // The server reaches "i" as its default page and "er" through ShowError, without the request
  // naming them. The others run when p names them or, like "Login", when a page throws their name.
  // Tests add or replace entries before they serve.
  Pages pages_{
      {"i", [](const HProperties&) { Say("first page"); }},
      {"args", SayArguments},
      {"silent", [](const HProperties&) {}},
      {"er",
       [](const HProperties& variables) {
         Say("sorry " + std::string(variables.GetValue("ErrorCode").GetString().View()));
       }},
      {"Login", [](const HProperties&) { Say("please log in"); }},
      {"fail",
       [](const HProperties&) {
         // Text is written before the throw so that a test can see whether it is dropped from the
         // answer.
         Say("half a page");
         throw HQXException(13722);
       }},
  };
};

TEST_F(RequestTest, ServesOnlyTheMethodsItKnows) {
  // The mixed spelling shows that the method is compared without regard to case.
  for (const char* method : {"GET", "post", "Head"}) {
    EXPECT_THAT(Serve(directory_, {.method = method}, pages_), HasSubstr("Content-Type: text/html"))
        << method;
  }
  EXPECT_THAT(Serve(directory_, {.method = "PUT"}, pages_),
              AllOf(StartsWith("Status: 405 Method Not Allowed\r\n"),
                    HasSubstr("Allow: GET, HEAD, POST\r\n"), Not(HasSubstr("first page"))));
  // An empty method in Request would mean a command line and set no CGI variables, so the empty
  // REQUEST_METHOD has to come in through variables.
  EXPECT_THAT(Serve(directory_, {.method = "", .variables = {{"REQUEST_METHOD", ""}}}, pages_),
              StartsWith("Status: 405"));
}

TEST_F(RequestTest, TextBecomesANumberOnlyWhenNothingOfItIsLost) {
  // As numbers, 007 and the phone number would lose their zeros and +5 its sign, and 3000000000 is
  // above 2147483647, the largest signed 32-bit integer. These stay text, as does the empty value.
  EXPECT_THAT(
      Get("p=args&n=12&zero=007&plus=%2B5&phone=0312345678&big=3000000000&d=da.2024.5.1&e="),
      HasSubstr("[n=12:1][zero=007:3][plus=+5:3][phone=0312345678:3][big=3000000000:3]"
                "[d=da.2024.5.1:5][e=:3]"));
}

// Anybody can make the address that a form was opened by, and is sent to.
TEST_F(RequestTest, WhatAFormSaysReplacesWhatItsAddressSays) {
  // Arguments left from the address come first, then those of the form. A name in the form drops
  // the same name from the address in any case of letters, even if the form's value is empty.
  // Shown in a form names fields whose address values go although the form sends none. TickedBoxes
  // in a form holds a name and its values, so UID+7+8 becomes UID=7 and UID=8. In an address both
  // are ordinary text. A date and its parts count as one field: 68.Year replaces 68 and 68.Hour.
  const struct {
    const char* address;
    const char* form;
    const char* arguments;
  } cases[] = {
      {"PID=4&pid=5&x=6", "PID=7", "[x=6:1][PID=7:1]"},
      {"PID=4", "PID=7&PID=8", "[PID=7:1][PID=8:1]"},
      {"PID=4&PID=5", "PID=", "[PID=:3]"},
      {"UID=4&UID=5&x=6", "Shown=UID", "[x=6:1][Shown=UID:3]"},  // all boxes were cleared
      {"Shown=UID&UID=4", "x=6", "[Shown=UID:3][UID=4:1][x=6:1]"},
      {"UID=4&x=6", "TickedBoxes=UID+7+8", "[x=6:1][UID=7:1][UID=8:1]"},
      {"TickedBoxes=UID+4", "UID=7", "[TickedBoxes=UID 4:3][UID=7:1]"},
      {"68=da.2024.5.1&68.Hour=3", "68.Year=2025", "[68.Year=2025:1]"},
      {"68.Year=2024", "68=da.2025.5.1", "[68=da.2025.5.1:5]"},
  };
  // No form here names p, so p=args stays in front. Matching up to the end of the output also
  // catches an argument that should have gone.
  for (const auto& test : cases) {
    EXPECT_THAT(Post(test.form, std::string("p=args&") + test.address),
                testing::EndsWith(std::string("[p=args:3]") + test.arguments))
        << test.address;
  }
}

// What a phone sends in the page's charset arrives whole, with what that charset lacks as
// references.
TEST_F(RequestTest, BehindAProxyTheVisitorIsTheLastAddressWithoutItsPort) {
  // The setting lets the forwarded header decide the address; REMOTE_ADDR is the same in each case
  // and shows up only when that header is empty.
  directory_.Write("qx.ini", "[Server]\nForwardedAddress=1\n");
  pages_["who"] = [](const HProperties&) {
    HString address;
    GetCurrentRequest().GetRemoteAddress(address);
    Say(address);
  };
  // The colons of a bare IPv6 address must not be taken for a port, so 2001:db8::1 stays whole,
  // while [2001:db8::1]:50001 loses its brackets and port.
  for (const auto& [forwarded, address] : {std::pair{"", "10.0.0.1"},
                                           {"192.0.2.1, 203.0.113.8", "203.0.113.8"},
                                           {"203.0.113.8:50001", "203.0.113.8"},
                                           {"2001:db8::1", "2001:db8::1"},
                                           {"192.0.2.1, [2001:db8::1]:50001", "2001:db8::1"},
                                           {"[2001:db8::1]", "2001:db8::1"}}) {
    EXPECT_THAT(
        Serve(directory_,
              {.query = "p=who",
               .variables = {{"REMOTE_ADDR", "10.0.0.1"}, {"HTTP_X_FORWARDED_FOR", forwarded}}},
              pages_),
        EndsWith(std::string("\r\n\r\n") + address));
  }
}

TEST_F(RequestTest, AFormSpeaksShiftJisOrUtf8AndTheBytesTellWhich) {
  const std::string text = "日本語 é 😀 ｶﾅ";
  // Shift_JIS has no é and no emoji, so the conversion leaves references in their place, which the
  // server must turn back into letters.
  const std::string sjis(Utf8ToShiftJis(text).View());
  // The katakana bytes start with C4 DE. In UTF-8 a byte from 80 to BF would have to follow C4, so
  // these can only be Shift_JIS. The last case sends references for < and >, which Shift_JIS does
  // have, so they were typed by the visitor and stay as they are.
  const struct {
    const char* name;
    std::string body;
    std::string expected;
  } cases[] = {
      {"Shift_JIS with references", "t=" + std::string(UrlEncodeForm(sjis).View()), text},
      {"UTF-8", "t=" + std::string(UrlEncodeForm(text).View()), text},
      {"half-width katakana alone", "t=%C4%DE%B1%B2", "ﾄﾞｱｲ"},
      {"markup stays as it was typed", "t=%26%2360%3Bb%26%2362%3B", "&#60;b&#62;"},
  };
  // Each text goes once in the body and once in the address, as both must be decoded alike.
  for (const auto& test : cases) {
    EXPECT_THAT(Post(test.body, "p=args"), HasSubstr("[t=" + test.expected + ":3]")) << test.name;
    EXPECT_THAT(Get("p=args&" + test.body), HasSubstr("[t=" + test.expected + ":3]")) << test.name;
  }
}

// Its sample shows what a phone sends for "¥".
TEST_F(RequestTest, ABackslashIsAYenSignWhereThePhoneHasSentOneForIt) {
  // The bytes 8A BF are 漢 in Shift_JIS. A 5C after them says that the phone sends a backslash for
  // the yen sign, so \5,000 becomes ¥5,000. Even then a doubled backslash or one after a drive
  // letter is kept, since it belongs to a path. Without that 5C, or with a real ¥ in a UTF-8
  // sample, the backslash is left alone.
  const std::string sjis = "_Sample=%8A%BF";
  for (const auto& [form, text] : {std::pair{sjis + "%5C&t=%5C5,000", "¥5,000"},
                                   {sjis + "%5C&t=%5C%5Cserver%5Cplans", "\\\\server\\plans"},
                                   {sjis + "%5C&t=C:%5Cplans", "C:\\plans"},
                                   {sjis + "&t=%5C5,000", "\\5,000"},
                                   {"_Sample=漢¥&t=%5C5,000", "\\5,000"}}) {
    EXPECT_THAT(Post(form, "p=args"), HasSubstr("[t=" + std::string(text) + ":3]")) << form;
  }
}

TEST_F(RequestTest, TheHeadNamesTheCharsetOfTheBytes) {
  pages_["jp"] = [](const HProperties&) {
    SetOutputEncoding("Shift_JIS;NCR");
    Say("漢é");
  };
  // Shift_JIS lacks é, U+00E9, so it goes out as the decimal reference &#233;.
  EXPECT_THAT(Get("p=jp"), AllOf(HasSubstr("charset=Shift_JIS"), HasSubstr("\x8A\xBF&#233;")));
  pages_["utf8"] = [](const HProperties&) {
    SetOutputEncoding("Shift_JIS;NCR");
    // The charset in the content type takes precedence over the encoding set just before.
    WriteResponseHead("text/html; charset=UTF-8");
    WriteOutput("漢é");
  };
  EXPECT_THAT(Get("p=utf8"), AllOf(HasSubstr("charset=UTF-8"), HasSubstr("漢é")));
  // The oencoding argument outranks the charset that the page names, and the bytes change with the
  // head: 漢 is B4 C1 in EUC-JP. A name that is not known, as in the next check, changes nothing.
  EXPECT_THAT(Get("p=utf8&oencoding=euc-jp"),
              AllOf(HasSubstr("charset=EUC-JP"), HasSubstr("\xB4\xC1")));
  EXPECT_THAT(Get("p=utf8&oencoding=nonsense"), HasSubstr("charset=UTF-8"));
  pages_["unknown"] = [](const HProperties&) {
    // An unknown charset must not reach the head, because the bytes are then written as UTF-8.
    WriteResponseHead("text/html; charset=nonsense");
    WriteOutput("漢");
  };
  EXPECT_THAT(Get("p=unknown"), AllOf(HasSubstr("charset=UTF-8"), HasSubstr("漢")));
}

TEST_F(RequestTest, AnErrorLeavesNoHalfPage) {
  EXPECT_THAT(Get("p=fail"), AllOf(HasSubstr("X-Tarvex-Error: 13722\r\n"), HasSubstr("sorry 13722"),
                                   Not(HasSubstr("half a page"))));
  // The page runner throws 302 for a name that is not in the map, and the server answers that with
  // status 404.
  EXPECT_THAT(Get("p=nowhere"), AllOf(StartsWith("Status: 404"), HasSubstr("sorry 302")));
  // Now the error page fails too. The plain text that takes its place tells the first error,
  // 13722, and not the 7 thrown here.
  pages_["er"] = [](const HProperties&) { throw 7; };
  EXPECT_THAT(Get("p=fail"), HasSubstr("Error : 13722"));
  directory_.Write("qx.ini", "[Server]\nHosted=1\n");
  EXPECT_THAT(Get("p=fail"), StartsWith("Status: 520 Tarvex Error\r\n"));
}

TEST_F(RequestTest, AnErrorPageHasNoNoticeOfSuccess) {
  pages_["save"] = [](const HProperties&) {
    // The notice is put into the session before the failure, and the error page below reads it
    // from the same session. For an ordinary request it must be empty by then.
    GetCurrentSystem().CreateSession().GetValues().SetProperty("Notice", "sent");
    throw HServerException(403);
  };
  pages_["er"] = [](const HProperties&) {
    Say("notice: " +
        std::string(
            GetCurrentSystem().GetSession()->GetValues().GetProperty("Notice").GetString().View()));
  };
  EXPECT_THAT(Post("", "p=save"), testing::EndsWith("notice: "));
  // The system's own requests keep theirs.
  EXPECT_THAT(Post("", "p=save&_System=Job"), testing::EndsWith("notice: sent"));
}

TEST_F(RequestTest, NothingOfAFailedRequestLooksLikeSuccess) {
  directory_.Write("xn5/file/Cabinet/7", "a stored file");
  // The copy cannot be put below a file, which only the commit finds out.
  const auto fail_in_commit = [] {
    GetCurrentSystem().GetFileTransaction().AddCopy(GetFileDirectory() + "/Cabinet/7",
                                                    GetFileDirectory() + "/Cabinet/7/8");
    // Written before the commit fails, this cookie must still be in the error answer, while the
    // page text is not.
    WriteSetCookie("seen", "1");
  };
  pages_["save"] = [&](const HProperties&) {
    Say("saved");
    fail_in_commit();
  };
  // SendFile has prepared a file as the answer by the time the commit fails, so its length and
  // contents must give way to the error page.
  pages_["file"] = [&](const HProperties&) {
    fail_in_commit();
    GetCurrentSystem().CallMethod("SendFile", HArgs{"a.txt", "Cabinet", "7"});
  };
  for (const char* page : {"save", "file"}) {
    EXPECT_THAT(
        Post("", std::string("p=") + page),
        AllOf(HasSubstr("sorry 202"), HasSubstr("Set-Cookie: seen=1"), Not(HasSubstr("saved")),
              Not(HasSubstr("Content-Length")), Not(HasSubstr("stored"))))
        << page;
  }
  // A form whose page writes nothing is normally answered with a redirect. An error page that
  // writes nothing must not look like that, so the error is told in plain text.
  pages_["er"] = [](const HProperties&) {};
  EXPECT_THAT(Post("", "p=fail"), AllOf(HasSubstr("Error : 13722"), Not(HasSubstr("Location"))));
}

// Link checkers and previews must change nothing.
TEST_F(RequestTest, HeadAnswersWithoutAPageAndWithoutACommit) {
  // The page throws, so an answer without an error shows that HEAD is served without running it.
  pages_["i"] = [](const HProperties&) { throw 1; };
  EXPECT_THAT(Serve(directory_, {.method = "HEAD"}, pages_),
              AllOf(HasSubstr("Content-Type: text/html"), Not(HasSubstr("Error")),
                    testing::EndsWith("\r\n\r\n")));
  // The window covers the whole day, so the result does not depend on when the test runs.
  directory_.Write("xn5/data/maintenance", "0:00-24:00\n");
  EXPECT_THAT(Serve(directory_, {.method = "HEAD"}, pages_),
              AllOf(StartsWith("Status: 503"), testing::EndsWith("\r\n\r\n")));
}

TEST_F(RequestTest, AThrownPageRunsInstead) {
  // A thrown string names the page to run instead. It is no error, so the error header stays away.
  pages_["private"] = [](const HProperties&) { throw "Login"; };
  EXPECT_THAT(Get("p=private"),
              AllOf(HasSubstr("please log in"), Not(HasSubstr("X-Tarvex-Error"))));
  // The two pages send the request back and forth; the server has to break the circle, which it
  // does with error 101.
  pages_["a"] = [](const HProperties&) { throw HSwitchPageException("b"); };
  pages_["b"] = [](const HProperties&) { throw HSwitchPageException("a"); };
  EXPECT_THAT(Get("p=a"), HasSubstr("sorry 101"));
}

TEST_F(RequestTest, AFormWithoutAPageOfItsOwnLeadsOn) {
  // The target is built from HTTP_HOST and SCRIPT_NAME as the child sets them, and does not repeat
  // p=silent.
  EXPECT_THAT(Post("", "p=silent"),
              HasSubstr("Location: http://phone.example/cgi/mobigate.exe\r\n"));
  // The session id from the cookie is carried on in the address. It is escaped, CR LF to %0D%0A
  // and & to %26, so that it stays one value on one header line.
  const Request forged{
      .method = "POST", .query = "p=silent", .variables = {{"HTTP_COOKIE", "QXSESSID=x\r\ny&z"}}};
  EXPECT_THAT(Serve(directory_, forged, pages_), HasSubstr("?QXSESSID=x%0D%0Ay%26z\r\n"));
  pages_["next"] = [](const HProperties&) {
    GetCurrentSystem().SetProperty("RedirectTo", "p=i&x=1");
  };
  EXPECT_THAT(Post("", "p=next"),
              HasSubstr("Location: http://phone.example/cgi/mobigate.exe?p=i&x=1\r\n"));
  // RedirectTo is a ready-made query and is not escaped; one with a line break is refused with
  // error 101.
  pages_["evil"] = [](const HProperties&) {
    GetCurrentSystem().SetProperty("RedirectTo", "x\r\nSet-Cookie: a=b");
  };
  EXPECT_THAT(Post("", "p=evil"), AllOf(HasSubstr("sorry 101"), Not(HasSubstr("Set-Cookie"))));
}

TEST_F(RequestTest, ACommandLineHasNoHeadAndTellsErrorsInPlainText) {
  // The words become arguments: b without "=" gets the value 1, and c= with nothing after it is
  // left out. EXPECT_EQ compares the whole output, so a head would be noticed.
  EXPECT_EQ(Serve(directory_, {.method = "", .words = {"p=args", "b", "c="}}, pages_),
            "[p=args:3][b=1:1]");
  EXPECT_EQ(Serve(directory_, {.method = "", .words = {"p=fail"}}, pages_), "Error : 13722\n");
}

TEST_F(RequestTest, MaintenanceAndFaultPointsStopARequest) {
  directory_.Write("debug.ini", "[Debug]\nThrowPoint=InitPage\nThrowException=42\n");
  EXPECT_THAT(Get(""), HasSubstr("sorry 42"));
  // The fault point is still set, so a 503 in place of error 42 shows that maintenance is looked
  // at before the request gets to InitPage.
  directory_.Write("xn5/data/maintenance", "0:00-24:00\n");
  // What a killed request has left waits as well.
  directory_.Write("xn5/data/transaction/99999999", "journal");
  EXPECT_THAT(Get(""), AllOf(StartsWith("Status: 503"), HasSubstr("Maintenance")));
  EXPECT_EQ(directory_.Read("xn5/data/transaction/99999999"), "journal");
}

TEST_F(RequestTest, ASessionThatCannotBeWrittenIsNone) {
  pages_["full"] = [](const HProperties&) {
    HSystem& system = GetCurrentSystem();
    system.CreateSession().GetValues().SetProperty("Text", HString(std::string(100000, 'x')));
    // Writing beyond the file size limit raises SIGXFSZ, which by default kills the process.
    // Ignored, it lets the write fail with an error that SaveSession can see.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // Only the soft limit is lowered, so the process may raise it again. That has to happen before
    // Say, because stdout is a file here and falls under the same limit.
    const rlim_t before = std::exchange(limit.rlim_cur, 0);
    setrlimit(RLIMIT_FSIZE, &limit);
    const bool is_saved = system.SaveSession();
    limit.rlim_cur = before;
    setrlimit(RLIMIT_FSIZE, &limit);
    Say(is_saved ? "saved" : system.GetSession() ? "still there" : "gone");
  };
  EXPECT_THAT(Get("p=full"), HasSubstr("gone"));
}

TEST_F(RequestTest, ASessionKeepsValuesAndIsHeldByOneRequest) {
  pages_["start"] = [](const HProperties&) {
    GetCurrentSystem().CreateSession().GetValues().SetProperty("Count", 1);
    Say("id=" + std::string(GetCurrentSystem().GetSession()->GetId().View()) + ";");
  };
  pages_["count"] = [](const HProperties&) {
    HSession* session = GetCurrentSystem().GetSession();
    Say(session ? session->GetValues().GetProperty("Count").GetString() : HString("no session"));
  };
  const std::string answer = Get("p=start");
  // The id is the 40 characters after "id=", which is 3 characters long.
  const std::string id = answer.substr(answer.find("id=") + 3, 40);
  ASSERT_EQ(directory_.CountFiles("xn5/session"), 1U);
  const auto get_with = [&](const std::string& cookie) {
    return Serve(directory_, {.query = "p=count", .variables = {{"HTTP_COOKIE", cookie}}}, pages_);
  };
  EXPECT_THAT(get_with("x=y; QXSESSID=" + id), HasSubstr("\r\n\r\n1"));
  // Seen from the session folder this path leads to the very same file, but a session id must not
  // be read as a path.
  EXPECT_THAT(get_with("QXSESSID=../session/" + id), HasSubstr("no session"));

  pages_["out"] = [](const HProperties&) {
    GetCurrentSystem().DeleteSession();
    // The session has to stay deleted although the request then ends in an error.
    throw 5;
  };
  Serve(directory_, {.query = "p=out", .variables = {{"HTTP_COOKIE", "QXSESSID=" + id}}}, pages_);
  EXPECT_EQ(directory_.CountFiles("xn5/session"), 0U);
}

// Waits until another process has made the file.
void WaitForFile(const UserDirectory& directory, const std::string& name) {
  // Gives up after 1000 tries and returns without a word, so that a process that never makes the
  // file cannot hang the tests.
  for (int tries = 0; tries < 1000 && !directory.Has(name); ++tries) platform::Sleep(10);
}

TEST_F(RequestTest, RequestsOfOneSessionWaitForEachOtherButNotForADownload) {
  pages_["hold"] = [this](const HProperties&) {
    HSession& session = GetCurrentSystem().CreateSession();
    session.GetValues().SetProperty("Count", 1);
    // The id is written while the session is still held, so the test can start a second request
    // for it during the sleep.
    directory_.Write("id", session.GetId().GetText());
    platform::Sleep(300);
  };
  pages_["count"] = [](const HProperties&) {
    Say(GetCurrentSystem().GetSession()->GetValues().GetProperty("Count").GetString());
  };
  pages_["download"] = [this](const HProperties&) {
    GetCurrentSystem().GetSession();
    // Sending output has to release the session. The page then stays alive until the test writes
    // "seen", which it does after "count" has answered.
    FlushOutputBuffer();
    directory_.Write("sending", "");
    WaitForFile(directory_, "seen");
  };
  // The cookie is read from the file that "hold" writes, which puts the later requests into its
  // session.
  const auto start = [this](const std::string& page) {
    const Request request{.query = "p=" + page,
                          .variables = {{"HTTP_COOKIE", "QXSESSID=" + directory_.Read("id")}}};
    return RequestProcess::Start<HSystem>(directory_, request, pages_);
  };
  RequestProcess hold = start("hold");
  WaitForFile(directory_, "id");
  // A file can exist before its content is written. The pause lets "hold" finish the id before the
  // next start reads it.
  platform::Sleep(50);
  EXPECT_THAT(start("count").Wait(), HasSubstr("\r\n\r\n1"));
  hold.Wait();

  RequestProcess download = start("download");
  WaitForFile(directory_, "sending");
  EXPECT_THAT(start("count").Wait(), HasSubstr("\r\n\r\n1"));
  directory_.Write("seen", "");
  download.Wait();
}

// Makes one part of a multipart body with the boundary XX. The line break after the content
// belongs to the next boundary and is not content. The caller adds the closing --XX-- itself.
std::string Part(const std::string& disposition, const std::string& content) {
  return "--XX\r\nContent-Disposition: form-data; " + disposition + "\r\n\r\n" + content + "\r\n";
}

TEST_F(RequestTest, UploadsGoToTheDiskAndAreGoneUnlessSomebodyMovesThem) {
  // The end looks twice like the start of the boundary line --XX without being one, and must be
  // kept as content. The size is 300000 + 5 + 6 = 300011.
  const std::string content = std::string(300000, 'x') + "\r\n--X\r\n--XY";
  pages_["up"] = [](const HProperties&) {
    // The form calls the field "File", so names are matched without regard to case. The count of 1
    // expected below leaves out the part with an empty file name.
    HFileItem& item = HMultiPart::GetInstance().Require("file");
    Say(HString::Formatted("%s %lu %d", item.file_name, item.size,
                           HMultiPart::GetInstance().GetCount()));
    // The file is moved to its place with the commit, which leaves nothing in the folder for
    // temporary files.
    GetCurrentSystem().GetFileTransaction().AddStoredFile(&item.file, "Cabinet", 7);
  };
  const std::string body =
      Part("name=\"UseIFrame\"", "1") + Part("name=\"blank\"; filename=\"\"", "") +
      Part("name=\"File\"; filename=\"C:\\docs\\a.txt\"", content) + "--XX--\r\n";
  // The session is named in the address because files are accepted only from a visitor who has
  // one.
  Request request{.method = "POST",
                  .query = "p=up&" + directory_.AddSession(),
                  .body = body,
                  .type = "multipart/form-data; boundary=XX"};
  EXPECT_THAT(Serve(directory_, request, pages_), HasSubstr("a.txt 300011 1"));
  EXPECT_EQ(directory_.Read("xn5/file/Cabinet/7"), content);
  EXPECT_EQ(directory_.CountFiles("xn5/tmp"), 0U);

  // The same upload now ends in error 9, and its temporary file must be gone all the same.
  directory_.Write("debug.ini", "[Debug]\nThrowPoint=PostScript\nThrowException=9\n");
  EXPECT_THAT(Serve(directory_, request, pages_), HasSubstr("sorry 9"));
  EXPECT_EQ(directory_.CountFiles("xn5/tmp"), 0U);

  // The name comes in the charset of the whole form, with references for what that lacks.
  directory_.Write("debug.ini", "");
  pages_["up"] = [](const HProperties&) {
    Say(HMultiPart::GetInstance().Require("file").GetFileName());
  };
  // In Shift_JIS the second byte of both ソ and 予 is 5C, the backslash. Cutting the path at the
  // last such byte would tear the name apart, so it must be decoded first. The é travels as a
  // reference.
  const std::string name(Utf8ToShiftJis("ソ予é.txt").View());
  request.body = Part("name=\"UseIFrame\"", "1") +
                 Part("name=\"file\"; filename=\"C:\\" + name + "\"", "x") + "--XX--\r\n";
  EXPECT_THAT(Serve(directory_, request, pages_), HasSubstr("\r\n\r\nソ予é.txt"));

  // The name is cut to 255 characters but keeps its ending: 251 of x and the 4 of .txt.
  request.body = Part("name=\"UseIFrame\"", "1") +
                 Part("name=\"file\"; filename=\"" + std::string(60000, 'x') + ".txt\"", "x") +
                 "--XX--\r\n";
  EXPECT_THAT(Serve(directory_, request, pages_),
              EndsWith("\r\n\r\n" + std::string(251, 'x') + ".txt"));

  // The head promises 2000 bytes and only 100 arrive, so the input ends early, which is error
  // 10601.
  request.body.resize(100);
  request.variables["CONTENT_LENGTH"] = "2000";
  EXPECT_THAT(Serve(directory_, request, pages_), HasSubstr("sorry 10601"));
}

TEST_F(RequestTest, FilesOfStrangersAreNotEvenWritten) {
  pages_["up"] = [](const HProperties&) {
    Say(HString::Formatted("%d files, then %s", HMultiPart::GetInstance().GetCount(),
                           HCGIArgs::GetInstance().GetValue("last").GetString()));
  };
  // Cuts off "QXSESSID=", which is 9 characters long, and leaves the bare id.
  const std::string id = directory_.AddSession().substr(9);
  const std::string file = Part("name=\"f\"; filename=\"a.txt\"", "x");
  const std::string session = Part("name=\"QXSESSID\"", id);
  const std::string other = Part("name=\"QXSESSID\"", std::string(40, 'b'));
  // Parts are judged in the order they come: a session named after the file is too late for it,
  // and an id of 40 b belongs to no session. The field "last" must be read each time, so a refused
  // file is skipped without ending the form.
  for (const auto& [parts, answer] : {std::pair{session + file, "1 files, then 1"},
                                      {file + session, "0 files, then 1"},
                                      {other + file, "0 files, then 1"}}) {
    const std::string body =
        Part("name=\"UseIFrame\"", "1") + parts + Part("name=\"last\"", "1") + "--XX--\r\n";
    EXPECT_THAT(Serve(directory_,
                      {.method = "POST",
                       .query = "p=up",
                       .body = body,
                       .type = "multipart/form-data; boundary=XX"},
                      pages_),
                HasSubstr(answer));
  }
}

TEST_F(RequestTest, StoredFilesAreSentWithATypeOfOurChoice) {
  directory_.Write("xn5/file/Cabinet/7", "<script>");
  pages_["file"] = [](const HProperties&) {
    const HValue name = HCGIArgs::GetInstance().GetValue("name");
    const HValue id = HCGIArgs::GetInstance().GetValue("id");
    GetCurrentSystem().CallMethod("SendFile", HArgs{name, "Cabinet", id});
  };
  // The type argument has no effect. The name decides on text/html, and being sent as an
  // attachment keeps the browser from showing it as a page.
  EXPECT_THAT(Get("p=file&id=7&name=a.html&type=text"),
              AllOf(HasSubstr("Content-Type: text/html"),
                    HasSubstr("Content-Disposition: attachment"), HasSubstr("\r\n\r\n<script>")));
  // Only the bytes tell the charset of a stored text. The second letter lies across two blocks.
  const std::string text = std::string(65535, 'x') + "é", more = text + "漢字";
  const std::string odd(65535, 'x');
  // A charset is named only when the whole content fits it. Pure ASCII needs none, UTF-8 followed
  // by Shift_JIS bytes gets none, and neither does a text that ends in 82, the first half of a
  // two-byte letter.
  for (const auto& [stored, type] :
       {std::pair{std::string("<script>"), "text/plain"},
        {text, "text/plain; charset=UTF-8"},
        {more, "text/plain; charset=UTF-8"},
        {more + "\x8A\xBF", "text/plain"},
        {odd + "\x82\xA0", "text/plain; charset=Shift_JIS"},
        {odd + "\x8A\xBF\x83\x5C\xB1", "text/plain; charset=Shift_JIS"},
        {odd + "\x82\xA0\x82", "text/plain"},
        {"\xA4\xA2\xB4\xC1\xBB\xFA", "text/plain"},  // EUC-JP
        {std::string(70000, '\x8A'), "text/plain"}}) {
    directory_.Write("xn5/file/Cabinet/7", stored);
    EXPECT_THAT(Get("p=file&id=7&name=a.txt"),
                AllOf(HasSubstr("Content-Type: " + std::string(type) + "\r\n"),
                      EndsWith("\r\n\r\n" + stored)));
  }
  // An id that is a path out of the folder is refused with error 10302, although qx.ini would not
  // have to exist for that.
  EXPECT_THAT(Get("p=file&id=../../qx.ini&name=a.txt"), HasSubstr("sorry 10302"));
}

TEST_F(RequestTest, AFileIsSentOnceToABrowserThatKeepsIt) {
  directory_.Write("xn5/file/Cabinet/7", "one");
  pages_["file"] = [](const HProperties&) {
    GetCurrentSystem().CallMethod("SendFile", HArgs{"a.jpg", "Cabinet", 7});
  };
  pages_["bytes"] = [this](const HProperties&) {
    SendBytesAsFile(directory_.Read("xn5/file/Cabinet/7"), "a.jpg");
  };
  for (const std::string page : {"p=file", "p=bytes"}) {
    // Puts the first content back, since the previous round has left "two".
    directory_.Write("xn5/file/Cabinet/7", "one");
    const std::string answer = Get(page);
    EXPECT_THAT(answer, AllOf(HasSubstr("Cache-Control: private, no-cache\r\n"), EndsWith("one")));
    const size_t tag = answer.find("ETag: ") + 6;
    const auto ask_again = [&] {
      // The browser's list holds a foreign tag before the right one, so the server has to compare
      // each entry and not the header as a whole.
      const std::string known = "\"x\", " + answer.substr(tag, answer.find("\r\n", tag) - tag);
      return Serve(directory_, {.query = page, .variables = {{"HTTP_IF_NONE_MATCH", known}}},
                   pages_);
    };
    EXPECT_THAT(ask_again(),
                AllOf(StartsWith("Status: 304 Not Modified\r\n"),
                      HasSubstr("Content-Type: image/jpeg\r\n"), EndsWith("\r\n\r\n")));
    // The new content is as long as the old one, so a tag made from the size alone would not
    // notice the change.
    directory_.Write("xn5/file/Cabinet/7", "two");
    EXPECT_THAT(ask_again(), EndsWith("two"));
  }
}

}  // namespace
