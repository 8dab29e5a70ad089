#pragma once

// The two sources of events: pages that lie in the directory of their period, and event files that
// are written while the service runs.

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "chronod/date_time.h"
#include "chronod/ini_file.h"
#include "chronod/time_expression.h"

struct XN_ScheduleEvent {
  std::string name;                // "static" for a page, otherwise its section, as "event:report"
  std::string file;                // what it belongs to, below the base directory
  std::string arguments;           // the words as they were written
  std::vector<std::string> words;  // what the command is told
  std::optional<XN_Timestamp> execute;  // an event that happens once: when it has become due

  // The name that no other event has.
  std::string key() const { return file + " " + name; }
};

class XN_ScheduleManager {
 public:
  virtual ~XN_ScheduleManager() = default;

  // Takes what concerns it from the configuration, at first and whenever that has changed.
  virtual void configure(const IniFile& configuration);

  // Reads the events from the disk.
  virtual void load() = 0;

  // Appends what is due in a minute.
  virtual void getEvents(const XN_DateTime& minute,
                         std::vector<XN_ScheduleEvent>& events) const = 0;

  // Hears that the job of one of its events has started.
  virtual void eventStarted(const XN_ScheduleEvent&) {}

 protected:
  std::string base_directory_;  // with a "/" at the end
};

// Pages of "hourly", "daily" and so on. The configuration has a section for each period.
class XN_StaticScheduleManager : public XN_ScheduleManager {
 public:
  void configure(const IniFile& configuration) override;
  void load() override;
  void getEvents(const XN_DateTime& minute, std::vector<XN_ScheduleEvent>& events) const override;

 private:
  static constexpr std::size_t kPeriods = 5;

  std::array<std::optional<XN_TimeExpression>, kPeriods> expressions_;
  std::array<std::vector<XN_ScheduleEvent>, kPeriods> events_;
};

// Sections "event:NAME" of event files: events that repeat, and events that happen once.
class XN_DynamicScheduleManager : public XN_ScheduleManager {
 public:
  void configure(const IniFile& configuration) override;
  void load() override;
  void getEvents(const XN_DateTime& minute, std::vector<XN_ScheduleEvent>& events) const override;

  // An event that happens once has happened. Its section may stay in its file for ever, so this is
  // remembered beyond the end of the service.
  void eventStarted(const XN_ScheduleEvent& event) override;

 private:
  struct Repeated {
    XN_ScheduleEvent event;
    XN_TimeExpression expression;
  };

  void loadSection(const std::string& file, const std::string& name, const IniFile::Keys& keys);
  void forgetRemovedEvents();
  std::string donePath() const;

  std::vector<Repeated> repeated_;
  std::vector<XN_ScheduleEvent> once_;
  std::map<std::string, int> done_;  // and how many loads in a row have missed the event's section
};
