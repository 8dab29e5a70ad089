/*
 * Serves script pages to the tests the way a web server calls a CGI program. Site::Get forks a
 * child that receives the request in environment variables, runs TestServer and TestSystem once,
 * and leaves its output in the file "answer" and its errors in "error.log"; the parent waits and
 * then reads both. Because the store is built anew in each child, no request sees the changes of
 * an earlier one, while the pages and the log stay in the directory of the Site.
 */
#include "site.h"

#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>

#include "foundation/exception.h"
#include "foundation/logs/log.h"
#include "foundation/values/date_format.h"
#include "foundation/values/named_table.h"
#include "foundation/values/vector.h"
#include "script/script.h"
#include "server/arguments.h"
#include "server/response.h"
#include "server/server.h"

namespace {

class TestServer : public HGeneralServer {
 public:
  // The directory must end with a slash, because further names are appended to it directly.
  explicit TestServer(const std::string& directory) {
    program_name_ = "mobigate.exe";
    user_directory_setting_ = directory;
    shared_file_directory_ = directory + "shared/";
    InitUserDirectory();
  }
  HString GetDefaultPage() const override { return "test"; }
  HString GetPageDirectory() const override { return "xn5/page/mobile/"; }

 protected:
  void InitPage() override { page_ = HCGIArgs::GetInstance().GetValue("p").GetString(); }
  // The code is not passed on here; the page "er" reads it as ErrorCode.
  void ShowError(int32_t) override { OutputErrorPage("er"); }
};

HTarget* NewPerson(HDatabase& store, const char* name) {
  HTarget* person = store.NewObject<HTarget>();
  person->SetProperty("Name", name);
  // Set so that tests can prove that scripts do not get to see it.
  person->SetProperty("_md5", "secret");
  return person;
}

HTarget* NewEvent(HDatabase& store, const char* time, const char* title) {
  HTarget* event = store.NewObject<HTarget>();
  event->SetProperty("Time", time);
  event->SetProperty("Title", title);
  return event;
}

// The name makes the object reachable for scripts as a member of Store, for example Store.People.
template <class T>
T* NewChild(HDatabase& store, const char* name) {
  T* child = store.NewObject<T>();
  store.SetNamedObject(child, name);
  return child;
}

[[noreturn]] void ServeRequest(const std::string& directory) {
  // The log is directed to its file first, so that errors from all later steps land there.
  LogSetFile(kLogError, (directory + "error.log").c_str());
  RegisterScriptEngine();
  {
    // std::exit does not destroy local objects, so the inner block ends the lives of system and
    // server before it is called.
    TestServer server(directory);
    TestSystem system;
    server.Run(0, nullptr);
  }
  // Unlike _exit, this also flushes stdout, without which the end of the answer could be lost.
  std::exit(0);
}

}  // namespace

// Tests depend on the order of creation, which decides the ids: the root has 1, Ann 3 and Bob 4.
// Words mixes a text with a number, and 1 May has two events, so that lists with several kinds and
// several entries per day occur.
TestSystem::TestSystem() {
  auto* people = NewChild<HContainerList>(store, "People");
  for (const char* name : {"Ann", "Bob", "Cid"}) people->Add(NewPerson(store, name));
  auto* words = NewChild<HValues>(store, "Words");
  words->Add("a");
  words->Add(2);
  auto* days = NewChild<HDateMap>(store, "SharedCalendar");
  days->Add(HDate(2024, 5, 1), NewEvent(store, "9:30", "Meeting"));
  days->Add(HDate(2024, 5, 1), NewEvent(store, "12:00", "Lunch & walk"));
  days->Add(HDate(2024, 5, 2), NewEvent(store, "8:00", "Trip"));
  NewChild<HRecord>(store, "Scores")->SetValueAt(7, "high");
}

HValue TestSystem::GetProperty(const char* name) {
  if (IsSameName(name, "Company")) return "Smith & Sons";
  return IsSameName(name, "MobileServer") ? HValue("mobigate.exe") : HSystem::GetProperty(name);
}

// Login exists only if the request has a field "user", whatever its value, and is then the first
// person, Ann. Unknown names give null, which the script sees as a missing object.
HObject* TestSystem::GetObject(const char* name) {
  if (IsSameName(name, "Command") || IsSameName(name, "x")) return &command_;
  if (IsSameName(name, "Store") || IsSameName(name, "Calendar")) return store.GetRoot();
  HObject* const people = store.GetNamedObject("People");
  if (IsSameName(name, "Users")) return people;
  const bool is_login = IsSameName(name, "Login") && HCGIArgs::GetInstance().Has("user");
  return is_login ? AsCollection(people)->GetHead() : nullptr;
}

// Without a user, Access throws the name of the log-in page as a plain text, not an HQXException
// with a code, so that page is served in place of the requested one.
HValue TestSystem::CallMethod(const char* name, const HArgs& arguments) {
  if (!IsSameName(name, "Access")) return HSystem::CallMethod(name, arguments);
  if (!GetObject("Login")) throw "Login";
  return 1;
}

HValue TestSystem::Command::CallMethod(const char* name, const HArgs& arguments) {
  using Method = HValue (*)(TestSystem&, const HArgs&);
  // Lambdas without captures turn into plain function pointers, which lets the table be constexpr;
  // they get the system as an argument for that reason. Those that only throw must name HValue as
  // their result, since the compiler would otherwise deduce void and the types would not match.
  static constexpr Named<Method> kMethods[] = {
      // The types and texts of the arguments.
      {"Show",
       [](TestSystem&, const HArgs& args) {
         HString text;
         for (int32_t i = 0; i < args.GetCount(); ++i) {
           text.AppendFormat("[%d:%s]", static_cast<int32_t>(args[i].GetType()),
                             args[i].GetString());
         }
         return HValue(text);
       }},
      {"Write",
       [](TestSystem&, const HArgs& args) {
         WriteOutput(args[0].GetString());
         return HValue();
       }},
      {"PageValue",
       [](TestSystem&, const HArgs& args) {
         const HString name = args[0].GetString();
         return HScript::GetValue(name);
       }},
      {"Delete",
       [](TestSystem&, const HArgs& args) {
         return HValue(AsPersist(args[0].GetObject())->Remove());
       }},
      {"Reload",
       [](TestSystem& system, const HArgs&) { return HValue(system.store.CommitAndReload()); }},
      // What the example pages call.
      {"ContentType",
       [](TestSystem&, const HArgs&) {
         WriteResponseHead("text/html");
         return HValue();
       }},
      {"IsValidDate",
       [](TestSystem&, const HArgs& args) { return HValue(args[0].GetDate().IsValid()); }},
      {"DateValue",
       [](TestSystem&, const HArgs& args) {
         // The date goes straight into the output and the returned value is empty, so double
         // braces around the call add nothing.
         WriteFormattedDate(args[0].GetDate(), args[1].GetString());
         return HValue();
       }},
      {"GetMultiVariable",
       [](TestSystem& system, const HArgs& args) {
         auto* values = system.store.NewObject<HValues>();
         HCGIArgs& sent = HCGIArgs::GetInstance();
         // Collects each value sent under the name, as a field such as ErrorUID may occur several
         // times.
         for (sent.BeginFind(args[0].GetString().GetText()); sent.FindNext();)
           values->Add(sent.GetNext());
         return HValue(static_cast<HObject*>(values));
       }},
      {"Throw",
       [](TestSystem&, const HArgs& args) -> HValue { throw HQXException(args[0].GetLong()); }},
      {"ThrowPage", [](TestSystem&, const HArgs&) -> HValue { throw "Login"; }},
  };
  const Method* const method = FindNamed(kMethods, name);
  return method ? (*method)(system_, arguments) : HValue();
}

Site::Site() {
  for (const char* folder : {"xn5/data", "xn5/tmp", "xn5/file"}) {
    std::filesystem::create_directories(directory_ / folder);
  }
  // The default error page writes nothing but the code, hence answers such as "error 101" in the
  // tests. A test may replace it by writing its own "er".
  Write("er", "error {{ ErrorCode }}");
}

std::string Site::Get(const std::string& page, const std::string& query, const char* method) const {
  const pid_t child = fork();
  if (child == 0) {
    // Only the child's stdout is redirected. Each request overwrites the file, so it holds the
    // latest answer.
    if (!std::freopen((directory_ / "answer").c_str(), "wb", stdout)) _exit(2);
    setenv("REQUEST_METHOD", method, 1);
    // Page and query enter the query string as they are, so the caller has to encode special
    // characters, such as a backslash as %5C.
    setenv("QUERY_STRING", ("p=" + page + "&" + query).c_str(), 1);
    ServeRequest(directory_ / "");
  }
  int status = 0;
  waitpid(child, &status, 0);
  // Not zero after a crash by a signal too, so a child that dies cannot pass for an empty answer.
  if (status != 0) return "the process failed";
  const std::string answer = directory_.Read("answer");
  const size_t head = answer.find("\r\n\r\n");
  // An empty line ends the head; the 4 skips its two line ends.
  return head == std::string::npos ? "no head" : answer.substr(head + 4);
}

// Reads what the last Get has left behind; without an empty line the whole answer counts as head.
std::string Site::GetHead() const {
  const std::string answer = directory_.Read("answer");
  return answer.substr(0, answer.find("\r\n\r\n"));
}

// Gives the reason from the last entry of the log. The search starts at the last ") in " and takes
// the next colon followed by a space, which skips the colon before the source line: from
// "page_tokens.cpp:47: test.html:2: unexpected }}" remains "test.html:2: unexpected }}". If there
// is no such entry, the whole log is returned.
std::string Site::GetFailure() const {
  std::string log = directory_.Read("error.log");
  while (log.ends_with('\n') || log.ends_with('\r')) log.pop_back();
  // "…, Code(101) in src/script/page_tokens.cpp:47: test.html:2: unexpected }}"
  const size_t reason = log.find(": ", log.rfind(") in "));
  return reason == std::string::npos ? log : log.substr(reason + 2);
}
