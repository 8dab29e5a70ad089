#pragma once

#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "foundation/exception.h"
#include "objectdb/model/class_registry.h"
#include "server/arguments.h"
#include "server/server.h"
#include "server/system.h"
#include "support/temp_directory.h"

// A user directory of its own for one test.
class UserDirectory : public TempDirectory {
 public:
  UserDirectory() {
    for (const char* folder : {"xn5/data", "xn5/tmp", "xn5/file"}) {
      std::filesystem::create_directories(*this / folder);
    }
  }

  // Makes a session, and answers the field that names it.
  std::string AddSession() const {
    const std::string id(40, 'a');
    Write("xn5/session/" + id, "");
    return "QXSESSID=" + id;
  }

  // As the program knows it, with "/" at the end.
  std::string Path() const { return TempDirectory::Path() + "/"; }
  bool Has(const std::string& name) const { return std::filesystem::exists(*this / name); }
  size_t CountFiles(const std::string& folder) const {
    size_t count = 0;
    if (!Has(folder)) return 0;
    for (const auto& entry : std::filesystem::directory_iterator(*this / folder)) {
      count += entry.is_regular_file();
    }
    return count;
  }
};

// A server whose pages are functions of the test.
using Pages = std::map<std::string, std::function<void(const HProperties& variables)>>;

class TestServer : public HGeneralServer {
 public:
  explicit TestServer(const std::string& directory) {
    program_name_ = "mobigate.exe";
    LoadMainConfig(directory + "qx.ini");
    user_directory_setting_ = directory;
    LoadDebugConfig(directory + "debug.ini");
    InitUserDirectory();
  }
  HString GetDefaultPage() const override { return "i"; }
  HString GetPageDirectory() const override { return "xn5/page/mobile/"; }

 protected:
  void InitPage() override { page_ = HCGIArgs::GetInstance().GetValue("p").GetString(); }
  void ShowError(int32_t) override { OutputErrorPage("er"); }
};

// Serves the request that this process was started for, with a system object of the given class.
template <class System = HSystem>
void ServeHere(const std::string& directory, const Pages& pages,
               std::vector<std::string> words = {}) {
  static const Pages* served_pages;
  served_pages = &pages;
  const auto run = [](const HString& page, const HProperties& variables) {
    const auto found = served_pages->find(page.GetText());
    if (found == served_pages->end()) throw HServerException(302);
    found->second(variables);
  };
  RegisterObjectDatabaseClasses();
  SetPageRunner({run, nullptr});
  TestServer server(directory);
  System system;
  words.insert(words.begin(), "mobigate");
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  server.Run(static_cast<int>(arguments.size()), arguments.data());
}

struct Request {
  std::string method = "GET";  // "" for a command line
  std::string query = {};
  std::string body = {};
  std::string type = "application/x-www-form-urlencoded";
  std::map<std::string, std::string> variables = {};
  std::vector<std::string> words = {};  // of the command line
};

// A request that is being served in a process of its own, as a web server does it, with a system
// object of the given class.
class RequestProcess {
 public:
  template <class System>
  static RequestProcess Start(const UserDirectory& directory, const Request& request,
                              const Pages& pages) {
    static int number = 0;
    const std::string name = directory.Path() + "request" + std::to_string(++number);
    std::ofstream(name, std::ios::binary) << request.body;
    const pid_t child = fork();
    if (child == 0) {
      Connect(name, request);
      ServeHere<System>(directory.Path(), pages, request.words);
      std::fflush(stdout);
      _exit(0);
    }
    return RequestProcess(child, name + ".out");
  }

  pid_t GetId() const { return id_; }
  // Answers all that it wrote.
  std::string Wait() {
    int status = 0;
    waitpid(id_, &status, 0);
    if (status != 0) return "the process failed";
    std::ostringstream text;
    text << std::ifstream(output_, std::ios::binary).rdbuf();
    return text.str();
  }

 private:
  RequestProcess(pid_t id, std::string output) : id_(id), output_(std::move(output)) {}

  static void Connect(const std::string& name, const Request& request) {
    if (!std::freopen(name.c_str(), "rb", stdin) ||
        !std::freopen((name + ".out").c_str(), "wb", stdout)) {
      _exit(2);
    }
    if (!request.method.empty()) {
      setenv("REQUEST_METHOD", request.method.c_str(), 1);
      setenv("QUERY_STRING", request.query.c_str(), 1);
      setenv("CONTENT_LENGTH", std::to_string(request.body.size()).c_str(), 1);
      setenv("CONTENT_TYPE", request.type.c_str(), 1);
      setenv("HTTP_HOST", "phone.example", 1);
      setenv("SCRIPT_NAME", "/cgi/mobigate.exe", 1);
    }
    for (const auto& [variable, value] : request.variables) {
      setenv(variable.c_str(), value.c_str(), 1);
    }
  }

  pid_t id_;
  std::string output_;
};

// Serves one request and answers all that it wrote.
template <class System = HSystem>
std::string Serve(const UserDirectory& directory, const Request& request, const Pages& pages) {
  return RequestProcess::Start<System>(directory, request, pages).Wait();
}
