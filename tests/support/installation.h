#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <type_traits>
#include <variant>
#include <vector>

#include "foundation/values/date_time.h"
#include "mobile/local_request.h"
#include "support/temp_directory.h"
#include "support/work_reference.h"

// Somebody of an installation, by his account or his id; the empty account is nobody.
using UserName = std::variant<std::string, uint32_t>;

// Users as newinstall reads them, from "taro", "hanako Sales", "jiro Sales Board": the account,
// which is the name too, and any groups. The password of "taro" is "demo-taro".
std::string ListUsers(const std::vector<std::string>& users);

// Stands for the company of the sample data.
struct SampleData {};
// Stands for what lies in this user directory.
struct CopyOf {
  std::string directory;
};

// An installation of its own, made by the real programs and gone with the test.
//
//   Installation site(ListUsers({"taro Sales", "hanako"}));
//   site.SetTime({2024, 5, 1, 9, 0});
//   const uint32_t id = site.Post("taro", [] { return EnterSomething(); });
//   EXPECT_EQ(ErrorOf([&] { site.Post("hanako", [&] { Delete(id); }); }), 10103);
//
// Pages are asked for through a Phone.
class Installation {
 public:
  // With users as newinstall reads them.
  explicit Installation(
      const std::string& users = "Taro\ttaro\tsecret-1\tSales\nHana\thana\tsecret-2\n");
  explicit Installation(SampleData);
  explicit Installation(const CopyOf& original);

  // Each runs the work as one request within the test's own process, commits, and answers what the
  // work answers. What it throws is passed on. See mobile/local_request.h for what the work can do.
  template <class Callable>
  auto Post(const UserName& user, Callable work) const {
    return Serve(RequestMethod::kPost, user, work);
  }
  template <class Callable>
  auto Get(const UserName& user, Callable work) const {
    return Serve(RequestMethod::kGet, user, work);
  }
  template <class Callable>
  auto Job(Callable work) const {
    return Serve(RequestMethod::kCommandLine, "", work);
  }

  // Of the users and groups that it began with. The work may ask too.
  uint32_t GetUserId(const std::string& account) const;
  uint32_t GetGroupId(const std::string& name) const;
  // Makes those known too that were added since.
  void ReadIds();

  // The clock stands still at this moment until it is set again. For the real program it begins
  // there with each request.
  void SetTime(const HDateTime& local) { SetTimeStamp(local.GetTime()); }
  void SetTimeStamp(int32_t time_stamp);
  void PassTime(int32_t seconds) { SetTimeStamp(GetTimeStamp() + seconds); }
  int32_t GetTimeStamp() const;

  // Sets a key of the settings.
  void Configure(const char* section, const char* key, const HValue& value) const;

  // Names are paths below the user directory, whose own path ends with "/".
  const std::string& GetPath() const { return path_; }
  void Write(const std::string& name, const std::string& text) const;
  std::string Read(const std::string& name) const;
  size_t CountFiles(const std::string& directory) const;
  // All files in a directory and below, by their paths from there; none when it is missing.
  std::set<std::string> ListFiles(const std::string& directory) const;

  // Takes what is stored for data of that scheme, and brings it into the form of today.
  void UpgradeFrom(int32_t scheme) const;

  // Makes a page; "p=NAME" asks for it.
  void WritePage(const std::string& name, const std::string& text) const {
    Write("xn5/page/mobile/" + name + ".html", text);
  }
  // Runs statements as a job of the real program that may change the settings and users.
  std::string Run(const std::string& statements) const;

 private:
  template <class Callable>
  auto Serve(RequestMethod method, const UserName& user, const Callable& work) const {
    if constexpr (std::is_void_v<decltype(work())>) {
      RunRequest(method, user, work);
    } else {
      std::optional<decltype(work())> result;
      RunRequest(method, user, [&] { result.emplace(work()); });
      return *std::move(result);
    }
  }
  void RunRequest(RequestMethod method, const UserName& user, const WorkReference& work) const;

  TempDirectory directory_;
  std::string path_;
  int32_t time_stamp_ = 0;
  std::map<std::string, uint32_t> user_ids_;
  std::map<std::string, uint32_t> group_ids_;
};

// The code of what the action throws, as the error page would tell it; 0 when it throws nothing.
int32_t ErrorOf(const WorkReference& action);
