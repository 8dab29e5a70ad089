#include "support/installation.h"

#include <cstdlib>
#include <filesystem>
#include <sstream>
#include <stdexcept>
#include <utility>

#include "foundation/files/config_file.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"
#include "server/named_objects.h"
#include "server/server.h"
#include "server/thrown.h"
#include "support/program.h"
#include "system/general_system.h"
#include "system/smart_logic.h"
#include "system/upgrade.h"

namespace fs = std::filesystem;

namespace {

void RunTool(const std::string& name, const std::string& directory, const std::string& input) {
  RunningProgram program({GetProgram(name), directory}, {}, input);
  program.Wait();
  if (program.GetExitCode() != 0) throw std::runtime_error(name + " failed");
}

uint32_t RequireId(const std::map<std::string, uint32_t>& ids, const std::string& name) {
  const auto found = ids.find(name);
  if (found == ids.end()) throw std::runtime_error("the installation began without " + name);
  return found->second;
}

}  // namespace

std::string ListUsers(const std::vector<std::string>& users) {
  std::string lines;
  for (const std::string& user : users) {
    std::istringstream words(user);
    std::string account;
    words >> account;
    lines += account + "\t" + account + "\tdemo-" + account;
    for (std::string group; words >> group;) lines += "\t" + group;
    lines += "\n";
  }
  return lines;
}

Installation::Installation(const std::string& users) : path_(directory_ / "site/") {
  RunTool("newinstall", path_, users);
  ReadIds();
}

Installation::Installation(SampleData) : path_(directory_ / "site/") {
  RunTool("newinstall", path_, "");
  RunTool("sampledata", path_, "");
  ReadIds();
}

Installation::Installation(const CopyOf& original) : path_(directory_ / "site/") {
  fs::copy(original.directory, path_, fs::copy_options::recursive);
  ReadIds();
}

void Installation::ReadIds() {
  Configure("Debug", "CheckPages", 1);
  Job([this] {
    for (HListWalk all(AsCollection(GetUsersObject())); HObject* user = all.Next();) {
      const HString account = SmartLogic::GetUserSettings(user)->GetProperty("Name").GetString();
      user_ids_[account.GetText()] = user->GetOID();
    }
    for (HListWalk all(AsCollection(GetGroupsObject())); HObject* group = all.Next();) {
      group_ids_[group->GetProperty("Name").GetString().GetText()] = group->GetOID();
    }
  });
}

uint32_t Installation::GetUserId(const std::string& account) const {
  return account.empty() ? 0 : RequireId(user_ids_, account);
}

uint32_t Installation::GetGroupId(const std::string& name) const {
  return RequireId(group_ids_, name);
}

void Installation::RunRequest(RequestMethod method, const UserName& user,
                              const WorkReference& work) const {
  // The address at which a Phone reaches the program.
  setenv("HTTP_HOST", "phone.example", 1);
  setenv("SCRIPT_NAME", "/mobigate.exe", 1);
  const auto* account = std::get_if<std::string>(&user);
  RunLocalRequest({.directory = path_,
                   .method = method,
                   .user_id = account ? GetUserId(*account) : std::get<uint32_t>(user),
                   .time_stamp = time_stamp_},
                  work);
}

void Installation::SetTimeStamp(int32_t time_stamp) {
  if (std::exchange(time_stamp_, time_stamp) == time_stamp) return;
  Configure("System", "TimeStamp", time_stamp);
}

int32_t Installation::GetTimeStamp() const {
  return time_stamp_ ? time_stamp_ : CurrentTimeStamp();
}

void Installation::Configure(const char* section, const char* key, const HValue& value) const {
  HConfigFile settings(path_ + "qx.ini");
  (*settings.GetSectionCreate(section))[key] = value;
  settings.Save();
}

void Installation::Write(const std::string& name, const std::string& text) const {
  directory_.Write("site/" + name, text);
}

std::string Installation::Read(const std::string& name) const {
  return directory_.Read("site/" + name);
}

size_t Installation::CountFiles(const std::string& directory) const {
  return static_cast<size_t>(std::distance(fs::directory_iterator(path_ + directory), {}));
}

std::set<std::string> Installation::ListFiles(const std::string& directory) const {
  const fs::path top = path_ + directory;
  std::set<std::string> names;
  if (!fs::exists(top)) return names;
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(top)) {
    if (entry.is_regular_file()) names.insert(entry.path().lexically_relative(top));
  }
  return names;
}

void Installation::UpgradeFrom(int32_t scheme) const {
  Post("", [&] { GetCurrentSystem().GetObject("Config")->SetProperty("SchemeVer", scheme); });
  Job([] { UpgradeStoredFormats(); });
}

std::string Installation::Run(const std::string& statements) const {
  Write("xn5/page/chronod/job.html", "% System.Access(\"Job\")\n" + statements);
  return RunningProgram({GetProgram("mobigate"), "-x", "p=job", "rw=1"},
                        {{"X_TARVEX_PLEXON_USER_DIR", path_}}, "")
      .Wait();
}

int32_t ErrorOf(const WorkReference& action) {
  try {
    action();
    return 0;
  } catch (...) {
    return GetErrorCode(std::current_exception());
  }
}
