#include "site.h"

#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <sstream>

#include "foundation/exception.h"
#include "foundation/log.h"
#include "foundation/named_table.h"
#include "foundation/vector.h"
#include "script/script.h"
#include "server/arguments.h"
#include "server/response.h"
#include "server/server.h"

namespace {

class TestServer : public HGeneralServer {
 public:
  explicit TestServer(const std::string& directory) {
    program_name_ = "mobigate.exe";
    user_directory_setting_ = directory;
    shared_file_directory_ = directory + "shared";
    InitUserDirectory();
  }
  HString GetDefaultPage() const override { return "test"; }
  HString GetPageDirectory() const override { return "xn5/page/mobile/"; }

 protected:
  void InitPage() override { page_ = HCGIArgs::GetInstance().GetValue("p").GetString(); }
  void ShowError(int32_t) override { OutputErrorPage("er"); }
};

HTarget* NewPerson(HDatabase& store, const char* name) {
  HTarget* person = store.NewObject<HTarget>();
  person->SetProperty("Name", name);
  person->SetProperty("_md5", "secret");
  return person;
}

template <class T>
T* NewChild(HDatabase& store, const char* name) {
  T* child = store.NewObject<T>();
  store.SetNamedObject(child, name);
  return child;
}

[[noreturn]] void ServeRequest(const std::string& directory) {
  LogSetFile(kLogError, (directory + "error.log").c_str());
  RegisterScriptEngine();
  {
    TestServer server(directory);
    TestSystem system;
    server.Run(0, nullptr);
  }
  std::exit(0);
}

}  // namespace

TestSystem::TestSystem() {
  auto* people = NewChild<HContainerList>(store, "People");
  for (const char* name : {"Ann", "Bob", "Cid"}) people->Add(NewPerson(store, name));
  auto* words = NewChild<HValues>(store, "Words");
  words->Add("a");
  words->Add(2);
  auto* days = NewChild<HDateMap>(store, "Days");
  days->Add(HDate(2024, 5, 1), NewPerson(store, "Meeting"));
  days->Add(HDate(2024, 5, 1), NewPerson(store, "Lunch"));
  days->Add(HDate(2024, 5, 2), NewPerson(store, "Trip"));
  NewChild<HRecord>(store, "Scores")->SetValueAt(7, "high");
}

HValue TestSystem::GetProperty(const char* name) {
  return IsSameName(name, "Company") ? HValue("Smith & Sons") : HSystem::GetProperty(name);
}

HObject* TestSystem::GetObject(const char* name) {
  if (IsSameName(name, "Command")) return &command_;
  if (IsSameName(name, "Store")) return store.GetRoot();
  const bool is_login = IsSameName(name, "Login") && HCGIArgs::GetInstance().Has("user");
  return is_login ? AsCollection(store.GetNamedObject("People"))->GetHead() : nullptr;
}

HValue TestSystem::Command::CallMethod(const char* name, const HArgs& arguments) {
  using Method = HValue (*)(TestSystem&, const HArgs&);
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
      {"Throw",
       [](TestSystem&, const HArgs& args) -> HValue { throw HQXException(args[0].GetLong()); }},
      {"ThrowPage", [](TestSystem&, const HArgs&) -> HValue { throw "Login"; }},
  };
  const Method* const method = FindNamed(kMethods, name);
  return method ? (*method)(system_, arguments) : HValue();
}

Site::Site() {
  std::string name = (std::filesystem::temp_directory_path() / "pages-XXXXXX").string();
  path_ = std::string(mkdtemp(name.data())) + "/";
  for (const char* folder : {"xn5/data", "xn5/tmp", "xn5/file"}) {
    std::filesystem::create_directories(path_ + folder);
  }
  Write("er", "error {{ ErrorCode }}");
}

void Site::WriteFile(const std::string& name, const std::string& text) const {
  std::filesystem::create_directories(std::filesystem::path(path_ + name).parent_path());
  std::ofstream(path_ + name, std::ios::binary) << text;
}

std::string Site::ReadFile(const std::string& name) const {
  std::ostringstream text;
  text << std::ifstream(path_ + name, std::ios::binary).rdbuf();
  return text.str();
}

std::string Site::Get(const std::string& page, const std::string& query) const {
  const pid_t child = fork();
  if (child == 0) {
    if (!std::freopen((path_ + "answer").c_str(), "wb", stdout)) _exit(2);
    setenv("REQUEST_METHOD", "GET", 1);
    setenv("QUERY_STRING", ("p=" + page + "&" + query).c_str(), 1);
    ServeRequest(path_);
  }
  int status = 0;
  waitpid(child, &status, 0);
  if (status != 0) return "the process failed";
  const std::string answer = ReadFile("answer");
  const size_t head = answer.find("\r\n\r\n");
  return head == std::string::npos ? "no head" : answer.substr(head + 4);
}

std::string Site::GetFailure() const {
  std::string log = ReadFile("error.log");
  while (log.ends_with('\n') || log.ends_with('\r')) log.pop_back();
  constexpr std::string_view kMark = "): ";
  const size_t mark = log.rfind(kMark);
  return mark == std::string::npos ? log : log.substr(mark + kMark.size());
}
