#include "chronod/system.h"

#include <system_error>
#include <utility>

#include "chronod/ini_file.h"
#include "chronod/logger.h"
#include "platform/environment.h"
#include "platform/file_system.h"

namespace {

bool IsBlank(char character) {
  return std::string_view(" \t\n\v\f\r").find(character) != std::string_view::npos;
}

}  // namespace

std::string XN_System::getDir() { return platform::ProgramDirectory() + "/"; }

std::string XN_System::getIniPath() { return getDir() + "chronod.ini"; }

std::string XN_System::makeAbsolute(const std::string& path) {
  return path.starts_with('/') ? path : getDir() + path;
}

std::string XN_System::getBaseDirectory(const IniFile& configuration) {
  const std::string directory = configuration.getString("Chronod", "basedir");
  if (directory == ".") return platform::ProgramDirectory();
  return directory.empty() ? directory : makeAbsolute(directory);
}

std::vector<std::string> XN_System::getFiles(const std::string& directory,
                                             const std::string& suffix) {
  std::vector<platform::DirectoryEntry> entries;
  if (const std::error_code error = platform::ListDirectory(directory, entries))
    XN_Logger::printMessage(XN_Logger::kError,
                            "[XN_System::getFiles.SetCurrentDirectory] win32 error = %d, path = %s",
                            error.value(), directory.c_str());
  std::vector<std::string> names;
  for (const platform::DirectoryEntry& entry : entries)
    if (entry.name.ends_with(suffix)) names.push_back(entry.name);
  return names;
}

std::optional<std::string> XN_System::getApplicationName() {
  const std::optional<IniFile> configuration = LoadIniFile(getIniPath());
  if (!configuration) return std::nullopt;
  const std::string name = configuration->getValue("Global", "app_name").toText();
  if (name.empty()) return std::nullopt;
  return name;
}

std::optional<std::string> XN_System::getServiceName() {
  const std::optional<std::string> name = getApplicationName();
  if (!name) return std::nullopt;
  return std::string(kServiceName) + "_" + *name;
}

bool XN_System::executeProcess(platform::Process& process, std::int32_t timeout,
                               const platform::SignalWatch& stop, std::string& output) {
  constexpr std::size_t kMostOutput = 4 << 20;  // of a command that never stops writing
  constexpr std::int64_t kPatience = 10'000;
  const auto receive = [&](std::string_view text) {
    const std::size_t room = kMostOutput - output.size();
    if (room > 0 && text.size() >= room)
      XN_Logger::printMessage(XN_Logger::kWarning,
                              "[XN_System::executeProcess] output cut after %zu bytes.",
                              kMostOutput);
    output += text.substr(0, room);
  };
  if (!process.WaitForEnd(timeout > 0 ? timeout * std::int64_t{1000} : -1, receive, &stop)) {
    XN_Logger::printMessage(XN_Logger::kError, "[XN_System::executeProcess] process %s.",
                            stop.Wait(0) ? "ended with the service" : "timeout");
    process.EndGroup(kPatience, receive);
    return false;
  }
  const int status = process.ExitCode();
  if (status != 0)
    XN_Logger::printMessage(XN_Logger::kError,
                            "[XN_System::executeProcess] process exited with status [%d].", status);
  return status == 0;
}

std::vector<std::string> SplitArguments(const std::string& text) {
  std::vector<std::string> words;
  std::string word;
  bool is_quoted = false;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\'') {
      is_quoted = !is_quoted;
    } else if (text[i] == '\\') {
      if (++i < text.size()) word += text[i];
    } else if (is_quoted || !IsBlank(text[i])) {
      word += text[i];
    } else {
      if (word.empty()) return words;
      words.push_back(std::exchange(word, {}));
      while (i + 1 < text.size() && IsBlank(text[i + 1])) ++i;
    }
  }
  if (!word.empty()) words.push_back(word);
  return words;
}
