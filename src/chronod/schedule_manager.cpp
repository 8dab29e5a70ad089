#include "chronod/schedule_manager.h"

#include <algorithm>
#include <set>
#include <system_error>
#include <utility>

#include "chronod/logger.h"
#include "chronod/system.h"
#include "platform/file_system.h"

namespace {

constexpr const char* kPages = "xn5/page/chronod/";
constexpr const char* kEventFiles = "xn5/data/chronod/dynamic";
constexpr const char* kDoneFile = "xn5/data/chronod/done.txt";
constexpr int kLoadsInAnHour = 60;

// A period's name is that of its directory and of its section. Its time is made of a text in which
// a key's name stands for its value.
struct Period {
  std::string name;
  std::vector<std::string> time;
};
const std::array<Period, 5> kPeriodTable = {{
    {"hourly", {"minute", " * * * *"}},
    {"daily", {"minute", " ", "hour", " * * *"}},
    {"monthly", {"minute", " ", "hour", " ", "day", " * *"}},
    {"yearly", {"minute", " ", "hour", " ", "day", " ", "month", " *"}},
    {"weekly", {"minute", " ", "hour", " * * ", "week"}},
}};

std::string WithoutExtension(const std::string& name) { return name.substr(0, name.rfind('.')); }

bool Matches(const XN_TimeExpression& expression, const XN_DateTime& minute) {
  return expression.matches(minute.minute, minute.hour, minute.day, minute.month, minute.weekday);
}

// How an event that happened once is remembered, one a line.
std::string DoneLine(const XN_ScheduleEvent& event) {
  return std::to_string(*event.execute) + " " + event.key();
}

}  // namespace

void XN_ScheduleManager::configure(const IniFile& configuration) {
  base_directory_ = XN_System::getBaseDirectory(configuration) + "/";
}

void XN_StaticScheduleManager::configure(const IniFile& configuration) {
  XN_ScheduleManager::configure(configuration);
  for (std::size_t i = 0; i < kPeriods; ++i) {
    const Period& period = kPeriodTable[i];
    std::string time;
    for (const std::string& part : period.time) {
      const std::string text =
          part[0] == ' ' ? part : configuration.getValue(period.name, part).toText();
      time += text.empty() ? "0" : text;  // left empty, the next field would take its place
    }
    XN_Logger::printMessage(XN_Logger::kInformation, "static event [%s] =\t[%s]",
                            period.name.c_str(), time.c_str());
    if (!expressions_[i].emplace().parse(time)) expressions_[i].reset();
  }
}

void XN_StaticScheduleManager::load() {
  for (std::size_t i = 0; i < kPeriods; ++i) {
    const std::string directory = kPages + kPeriodTable[i].name;
    events_[i].clear();
    for (const std::string& name : XN_System::getFiles(base_directory_ + directory, ".html")) {
      const std::string page = "p=" + kPeriodTable[i].name + "/" + WithoutExtension(name);
      events_[i].push_back({.name = "static",
                            .file = directory + "/" + name,
                            .arguments = page,
                            .words = {"-x", "static", page},
                            .execute = {}});
      XN_Logger::printMessage(XN_Logger::kInformation, " add filename =\t[%s]",
                              events_[i].back().file.c_str());
    }
  }
}

void XN_StaticScheduleManager::getEvents(const XN_DateTime& minute,
                                         std::vector<XN_ScheduleEvent>& events) const {
  for (std::size_t i = 0; i < kPeriods; ++i)
    if (expressions_[i] && Matches(*expressions_[i], minute))
      events.insert(events.end(), events_[i].begin(), events_[i].end());
}

void XN_DynamicScheduleManager::configure(const IniFile& configuration) {
  const std::string previous_directory = base_directory_;
  XN_ScheduleManager::configure(configuration);
  if (base_directory_ == previous_directory) return;
  done_.clear();
  std::string lines;
  if (platform::ReadWholeFile(donePath(), lines)) return;
  for (std::size_t start = 0, end; (end = lines.find('\n', start)) != std::string::npos;
       start = end + 1)
    done_[lines.substr(start, end - start)] = 0;
}

void XN_DynamicScheduleManager::load() {
  repeated_.clear();
  once_.clear();
  const std::string directory = base_directory_ + kEventFiles;
  const std::vector<std::string> names = XN_System::getFiles(directory, ".ini");
  XN_Logger::printMessage(XN_Logger::kInformation, "load dynamic events (%s)(%zu)",
                          directory.c_str(), names.size());
  for (const std::string& name : names) {
    const std::string path = directory + "/" + name;
    const std::optional<IniFile> file = LoadIniFile(path);
    if (!file) continue;
    XN_Logger::printMessage(XN_Logger::kInformation, "load event (%s) %zu sections", path.c_str(),
                            file->sections().size());
    for (const auto& [section, keys] : file->sections())
      loadSection(std::string(kPages) + "dynamic/" + WithoutExtension(name), section, keys);
  }
  forgetRemovedEvents();
}

void XN_DynamicScheduleManager::loadSection(const std::string& file, const std::string& name,
                                            const IniFile::Keys& keys) {
  constexpr std::string_view kMark = "event:";
  const std::size_t mark = name.find(kMark);
  if (mark == std::string::npos || !keys.contains("type")) return;

  const auto text = [&](const char* key, const char* otherwise) {
    const auto value = keys.find(key);
    return value == keys.end() ? otherwise : value->second.toText();
  };
  const auto number = [&](const char* key) {
    const auto value = keys.find(key);
    const auto* found = value == keys.end() ? nullptr : std::get_if<std::int64_t>(&value->second);
    return found ? *found : 0;
  };
  XN_ScheduleEvent event = {.name = name,
                            .file = file,
                            .arguments = text("arguments", ""),
                            .words = {"-x", name.substr(mark + kMark.size())},
                            .execute = {}};
  std::ranges::copy(SplitArguments(event.arguments), std::back_inserter(event.words));

  constexpr std::int64_t kOnce = 0, kRepeat = 1;
  if (number("type") == kOnce) {
    event.execute = number("execution");
    XN_Logger::printMessage(XN_Logger::kInformation,
                            "dynamic [once] event find. name = %s file = %s execute = %lld",
                            name.c_str(), file.c_str(), static_cast<long long>(*event.execute));
    once_.push_back(std::move(event));
  } else if (number("type") == kRepeat) {
    std::string time = text("minute", "*");
    for (const char* field : {"hour", "day", "month", "week"}) time += " " + text(field, "*");
    XN_Logger::printMessage(XN_Logger::kInformation,
                            "dynamic [repeat] event find. name = %s file = %s command = %s",
                            name.c_str(), file.c_str(), time.c_str());
    XN_TimeExpression expression;
    if (expression.parse(time)) repeated_.push_back({std::move(event), expression});
  }
}

void XN_DynamicScheduleManager::getEvents(const XN_DateTime& minute,
                                          std::vector<XN_ScheduleEvent>& events) const {
  for (const Repeated& repeated : repeated_)
    if (Matches(repeated.expression, minute)) events.push_back(repeated.event);
  for (const XN_ScheduleEvent& event : once_)
    if (minute.time > *event.execute && !done_.contains(DoneLine(event))) events.push_back(event);
}

void XN_DynamicScheduleManager::eventStarted(const XN_ScheduleEvent& event) {
  if (!event.execute) return;
  done_[DoneLine(event)] = 0;
  std::string lines;
  for (const auto& [line, missed] : done_) lines += line + "\n";
  if (const std::error_code error = platform::WriteWholeFile(donePath(), lines))
    XN_Logger::printMessage(XN_Logger::kError, "%s: %s", donePath().c_str(),
                            error.message().c_str());
}

// An event's file may be missing or cut short just while somebody writes it. Only an event that has
// been gone for an hour may happen again when it comes back.
void XN_DynamicScheduleManager::forgetRemovedEvents() {
  std::set<std::string> present;
  for (const XN_ScheduleEvent& event : once_) present.insert(DoneLine(event));
  for (auto& [line, missed] : done_) missed = present.contains(line) ? 0 : missed + 1;
  std::erase_if(done_, [](const auto& done) { return done.second > kLoadsInAnHour; });
}

std::string XN_DynamicScheduleManager::donePath() const { return base_directory_ + kDoneFile; }
