#include "chronod/schedule_server.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <sstream>

#include "chronod/logger.h"
#include "platform/clock.h"
#include "platform/environment.h"
#include "platform/file_system.h"
#include "support/temp_directory.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// Its time passes only while the server waits, and then at once.
class DrivenService : public XN_Service {
 public:
  // `pass` hears of every wait, may set the clock, and says whether the service goes on.
  DrivenService(XN_Timestamp start, std::function<bool(std::int64_t& now)> pass)
      : XN_Service("test"), pass_(std::move(pass)), now_(start * 1000) {}

  std::int64_t now() const override { return now_; }

  bool waitForStop(std::int64_t milliseconds) const override {
    now_ += milliseconds;
    if (pass_(now_)) return false;
    stop();
    return true;
  }

 private:
  std::function<bool(std::int64_t&)> pass_;
  mutable std::int64_t now_;
};

class ScheduleServer : public testing::Test {
 protected:
  ScheduleServer() {
    for (const char* path :
         {"/xn5/page/chronod/hourly", "/xn5/page/chronod/daily", "/xn5/page/chronod/weekly",
          "/xn5/page/chronod/monthly", "/xn5/page/chronod/yearly", "/xn5/data/chronod/dynamic"})
      std::filesystem::create_directories(directory_ + path);
    Write("job.sh",
          "#!/bin/sh\n"
          "echo \"$*\" >> '" +
              directory_ +
              "/ran'\n"
              "while [ -e '" +
              directory_ + "/hold' ]; do sleep 0.02; done\n");
    std::filesystem::permissions(directory_ + "/job.sh", std::filesystem::perms::owner_all);
    Configure();
    XN_Logger::open({.path = directory_ + "/log", .threshold = XN_Logger::kInformation});
  }
  ~ScheduleServer() override { XN_Logger::close(); }

  void Write(const std::string& name, const std::string& contents) const {
    ASSERT_FALSE(platform::WriteWholeFile(directory_ + "/" + name, contents));
  }

  void Configure(const std::string& command = "job.sh", const std::string& more = "") const {
    Write("chronod.ini", "[Chronod]\ncommand = " + directory_ + "/" + command +
                             "\nbasedir = " + directory_ + "\n[hourly]\nminute = *\n" + more);
  }

  void Run(XN_Timestamp start, std::function<bool(std::int64_t& now)> pass) const {
    const DrivenService service(start, std::move(pass));
    XN_ScheduleServer(directory_ + "/chronod.ini").run(service);
  }

  // Lets the server serve that many minutes, in each of which as many jobs have to start as it
  // says.
  void RunMinutes(std::vector<std::size_t> jobs, std::function<void(std::size_t)> then = {}) const {
    std::size_t minute = 0, expected = Ran().size();
    Run(kStart, [&](std::int64_t&) {
      if (minute > 0) {
        expected += jobs[minute - 1];
        for (int i = 0; i < 500 && Ran().size() < expected; ++i) platform::Sleep(20);
        platform::Sleep(100);  // for one that should not have started, and for those that end
        if (then) then(minute);
      }
      return minute++ < jobs.size();
    });
  }

  std::vector<std::string> Lines(const std::string& name) const {
    std::string contents, line;
    platform::ReadWholeFile(directory_ + "/" + name, contents);
    std::vector<std::string> lines;
    for (std::istringstream stream(contents); std::getline(stream, line);) lines.push_back(line);
    return lines;
  }

  // What the jobs were told, in no certain order.
  std::vector<std::string> Ran() const { return Lines("ran"); }

  static constexpr XN_Timestamp kStart = 1'767'229'230;  // 01:00:30 UTC
  const TempDirectory temporary_;
  const std::string directory_ = temporary_.Path();
};

TEST_F(ScheduleServer, StartsWhatIsDueAndNothingElse) {
  Write("xn5/page/chronod/hourly/tidy up.html", "");
  Write("xn5/page/chronod/hourly/report.html", "");
  Write("xn5/page/chronod/hourly/CAPITALS.HTML", "");
  Write("xn5/page/chronod/daily/other.html", "");
  Write("xn5/data/chronod/dynamic/a.ini",
        "[event:at two]\ntype=1\nminute=2\narguments=\"p=x\"\n"
        "[event:no type]\n"
        "[event:other type]\ntype=2\n"
        "[no mark]\ntype=1\n"
        "[event:broken]\ntype=1\nhour=24\n");
  RunMinutes({2, 3});
  EXPECT_THAT(Ran(), UnorderedElementsAre("-x static p=hourly/report", "-x static p=hourly/tidy up",
                                          "-x static p=hourly/report", "-x static p=hourly/tidy up",
                                          "-x at two p=x"));
}

TEST_F(ScheduleServer, APeriodWithoutItsHourRunsAfterMidnight) {
  Write("xn5/page/chronod/daily/other.html", "");
  IniFile configuration;
  configuration.setString("Chronod", "basedir", directory_);
  configuration.setNumber("daily", "minute", 5);
  XN_StaticScheduleManager manager;
  manager.configure(configuration);
  manager.load();
  std::vector<int> times;
  for (XN_Timestamp time = kStart; time < kStart + 24 * 3600; time += 60) {
    const XN_DateTime minute(time);
    std::vector<XN_ScheduleEvent> events;
    manager.getEvents(minute, events);
    if (!events.empty()) times.push_back(minute.hour * 100 + minute.minute);
  }
  EXPECT_EQ(times, std::vector{5});
}

TEST_F(ScheduleServer, StartsTheMailJobOfAnInstallationEveryMinute) {
  const std::string file = "/xn5/data/chronod/dynamic/mail.ini";
  std::filesystem::copy(platform::ProgramDirectory() + "/../../installation" + file,
                        directory_ + file);
  RunMinutes({1, 1});
  EXPECT_THAT(Ran(), ElementsAre("-x mail p=dynamic/mail", "-x mail p=dynamic/mail"));
}

TEST_F(ScheduleServer, AnEventThatHappensOnceDoesSoWhenItsJobCanStart) {
  const std::string due = std::to_string(kStart + 30);  // is over one minute after the first
  Write("xn5/data/chronod/dynamic/a.ini", "[event:once]\ntype=0\nexecution=" + due + "\n");
  Configure("missing");
  RunMinutes({0, 0});
  EXPECT_THAT(Ran(), IsEmpty());

  Configure();
  RunMinutes({0, 1, 0});
  RunMinutes({0, 0});
  EXPECT_THAT(Ran(), ElementsAre("-x once"));

  // The same section with another time is another event.
  Write("xn5/data/chronod/dynamic/a.ini", "[event:once]\ntype=0\nexecution=1000\n");
  RunMinutes({1, 0});
  EXPECT_EQ(Ran().size(), 2u);
}

TEST_F(ScheduleServer, AnEventWaitsForItsLastJobButForNoOther) {
  Write("hold", "");
  Write("xn5/data/chronod/dynamic/a.ini", "[event:same]\ntype=1\n");
  RunMinutes({1, 0, 1, 2}, [&](std::size_t minute) {
    // What is written now counts from the minute after the next.
    if (minute == 1) Write("xn5/data/chronod/dynamic/b.ini", "[event:same]\ntype=1\n");
    if (minute == 3) {
      std::filesystem::remove(directory_ + "/hold");
      platform::Sleep(300);
    }
  });
  EXPECT_EQ(Ran().size(), 4u);
}

TEST_F(ScheduleServer, TakesOverAChangedConfigurationWhileItRuns) {
  Write("xn5/page/chronod/hourly/report.html", "");
  RunMinutes({1, 1, 0}, [&](std::size_t minute) {
    if (minute == 1) Configure("job.sh", "[hourly]\nminute = 59\n");
  });
  EXPECT_EQ(Ran().size(), 2u);
}

TEST_F(ScheduleServer, ServesEveryMinuteOnceWhateverHappensToTheClock) {
  Configure("../../bin/true");
  std::string events;
  for (int i = 0; i < 60; ++i)
    events += "[event:" + std::to_string(i) + "]\ntype=1\nminute=" + std::to_string(i) + "\n";
  Write("xn5/data/chronod/dynamic/a.ini", events);

  struct Case {
    const char* what;
    int jump;   // seconds by which somebody sets the clock during the third wait
    int waits;  // and how many there are
    std::vector<std::string> minutes;
  };
  for (const auto& [what, jump, waits, minutes] : {
           Case{"nothing", 0, 5, {"1", "2", "3", "4"}},
           Case{"20 seconds forward", 20, 5, {"1", "2", "3", "4"}},
           Case{"3:10:20 forward", 11'420, 5, {"1", "2", "14"}},
           Case{"an hour back", -3600, 65, {"1", "2", "3", "4"}},
           Case{"2:10 back", -7800, 5, {"1", "2", "54"}},
       }) {
    platform::RemoveFile(directory_ + "/log");
    XN_Logger::open({.path = directory_ + "/log", .threshold = XN_Logger::kInformation});
    int wait = 0;
    Run(kStart, [&](std::int64_t& now) {
      if (++wait == 3) now += jump * std::int64_t{1000};
      return wait < waits;
    });
    std::vector<std::string> served;
    for (const std::string& line : Lines("log"))
      if (const std::size_t end = line.find("] script file"); end != std::string::npos)
        served.push_back(line.substr(line.rfind(':', end) + 1, end - line.rfind(':', end) - 1));
    EXPECT_EQ(served, minutes) << what;
  }
}

TEST_F(ScheduleServer, EndsAJobThatTakesTooLong) {
  Configure("job.sh", "[Chronod]\ntimeout = 1\n");
  Write("job.sh", "#!/bin/sh\necho started >> '" + directory_ + "/ran'\nexec sleep 100\n");
  Write("xn5/page/chronod/hourly/report.html", "");
  const std::int64_t start = platform::MonotonicNanoseconds();
  RunMinutes({1, 1}, [&](std::size_t) { platform::Sleep(1500); });
  EXPECT_LT(platform::MonotonicNanoseconds() - start, 8'000'000'000);
  const std::vector<std::string> lines = Lines("log");
  EXPECT_EQ(std::ranges::count_if(
                lines, [](const std::string& line) { return line.ends_with("process timeout."); }),
            2);
}

}  // namespace
