#pragma once

#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "objectdb/class_registry.h"
#include "server/server.h"
#include "server/system.h"

// A user directory of its own for one test.
class UserDirectory {
 public:
  UserDirectory() {
    std::string name = (std::filesystem::temp_directory_path() / "mobigate-XXXXXX").string();
    path_ = std::string(mkdtemp(name.data())) + "/";
    for (const char* folder : {"xn5/data", "xn5/tmp", "xn5/file"}) {
      std::filesystem::create_directories(path_ + folder);
    }
  }
  ~UserDirectory() { std::filesystem::remove_all(path_); }

  const std::string& Path() const { return path_; }
  void Write(const std::string& name, const std::string& text) const {
    std::filesystem::create_directories(std::filesystem::path(path_ + name).parent_path());
    std::ofstream(path_ + name, std::ios::binary) << text;
  }
  std::string Read(const std::string& name) const {
    std::ostringstream text;
    text << std::ifstream(path_ + name, std::ios::binary).rdbuf();
    return text.str();
  }
  size_t CountFiles(const std::string& folder) const {
    size_t count = 0;
    if (!std::filesystem::exists(path_ + folder)) return 0;
    for (const auto& entry : std::filesystem::directory_iterator(path_ + folder)) {
      count += entry.is_regular_file();
    }
    return count;
  }

 private:
  std::string path_;
};

// A server whose pages are functions of the test.
using Pages = std::map<std::string, std::function<void(const HProperties& variables)>>;

class TestServer : public HGeneralServer {
 public:
  explicit TestServer(const UserDirectory& directory) {
    program_name_ = "mobigate.exe";
    user_directory_setting_ = directory.Path();
    LoadMainConfig(directory.Path() + "qx.ini");
    if (user_directory_setting_.IsEmpty()) user_directory_setting_ = directory.Path();
    LoadDebugConfig(directory.Path() + "debug.ini");
    InitUserDirectory();
  }
  HString GetDefaultPage() const override { return "i"; }
  HString GetPageDirectory() const override { return "xn5/page/mobile/"; }

 protected:
  void InitPage() override;
  void ShowError(int32_t) override { OutputErrorPage("er"); }
};

struct Request {
  std::string method = "GET";  // "" for a command line
  std::string query = {};
  std::string body = {};
  std::string type = "application/x-www-form-urlencoded";
  std::map<std::string, std::string> variables = {};
  std::vector<std::string> words = {};  // of the command line
};

// Serves one request in a process of its own, as a web server does, and answers all it wrote.
std::string Serve(const UserDirectory& directory, const Request& request, const Pages& pages);
