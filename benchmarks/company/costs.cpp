// Whole processes as the web server starts them, one at a time.
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <optional>
#include <regex>
#include <stdexcept>

#include "benchmarks.h"
#include "company.h"
#include "platform/clock.h"
#include "support/phone.h"

namespace {

// An odd number has a true middle: GetPercentile takes index 200 * 50 / 100 = 100, the 101st of
// 201 sorted values.
constexpr int kRounds = 201;
constexpr double kMostMegabytes = 20;
constexpr char kSmartphone[] = "Mozilla/5.0 (Linux; Android 14) Chrome/120.0 Mobile Safari/537.36";
constexpr int32_t kFewItems = 200;

// A process to be measured, with what has been measured of it. RunOnce adds one value per round to
// the vectors, while megabytes keeps the highest peak of all rounds. A limit of 0 means that
// MeasureCosts does not judge its time.
struct Subject {
  std::string name;
  std::function<RunningProgram()> start;
  // What its answer must show.
  std::string shown;
  // How many times as long as the empty process it may take.
  double limit = 0;

  std::vector<double> times{}, processor_times{}, page_faults{};
  double megabytes = 0;

  double GetTime() const { return GetPercentile(times, 50); }
};

// Stands first in the list of MeasureCosts, where the ratios of all others are taken from it.
Subject MakeEmptyProcess() {
  return {"an empty process",
          [] {
            return RunningProgram({GetProgram("mobigate"), "-v"}, {}, "");
          },
          "10841"};
}

// The log-in's look for mail ends at once, since no server listens.
Phone LogIn(const Installation& site) {
  Phone phone(site, kSmartphone);
  phone.LogIn(NameStaff(0));
  return phone;
}

Subject MakePage(const std::string& name, const Phone& phone, const std::string& query,
                 const std::string& shown, double limit = 0) {
  // The phone is captured by value, so a subject keeps the log-in even when it was made from a
  // temporary, as in MeasureStartPage.
  return {name, [=] { return phone.Start("GET", query); }, shown, limit};
}

void RunOnce(Subject& subject) {
  const int64_t start = platform::MonotonicNanoseconds();
  RunningProgram program = subject.start();
  const std::string text = program.Wait();
  // The time runs from before the start until the whole answer is there; the checks below lie
  // outside it.
  subject.times.push_back(static_cast<double>(platform::MonotonicNanoseconds() - start) / 1e6);
  subject.processor_times.push_back(static_cast<double>(program.GetProcessorMicroseconds()) / 1e3);
  subject.page_faults.push_back(static_cast<double>(program.GetPageFaults()));
  subject.megabytes = std::max(subject.megabytes, program.GetPeakKilobytes() / 1024.0);
  // An error page may come faster than the real one, so every round has to show the expected text
  // before its figures are used.
  if (ReadAnswer(text).error || text.find(subject.shown) == text.npos) {
    throw std::runtime_error(subject.name + " does not show " + subject.shown);
  }
}

// In turns, so that whatever else the machine does meets all alike. The first is the yardstick.
void Measure(std::vector<Subject>& subjects) {
  for (int round = 0; round < kRounds; ++round) std::ranges::for_each(subjects, RunOnce);
  std::puts(
      "| process | median, ms | ratio | processor, ms | ratio | page faults | peak, MB |\n"
      "| --- | --- | --- | --- | --- | --- | --- |");
  // Both ratio columns relate to subjects[0], so the list must not be empty, and its order decides
  // what is compared.
  const double least = GetPercentile(subjects[0].processor_times, 50);
  for (const Subject& subject : subjects) {
    const double processor = GetPercentile(subject.processor_times, 50);
    std::printf("| %s | %.1f | %.2f | %.1f | %.2f | %.0f | %.1f |\n", subject.name.c_str(),
                subject.GetTime(), subject.GetTime() / subjects[0].GetTime(), processor,
                processor / least, GetPercentile(subject.page_faults, 50), subject.megabytes);
  }
  std::puts("");
}

// Takes the first link to a message from the inbox page, up to its closing quote. In the page's
// source the ampersands are escaped, and dropping "amp;" leaves the bare character that the query
// needs.
std::string FindFirstMessage(Phone& phone) {
  const std::string page = phone.Get("p=folders/list").page;
  const size_t start = page.find("p=messages/view");
  if (start == page.npos) throw std::runtime_error("the inbox is empty");
  return std::regex_replace(page.substr(start, page.find('"', start) - start), std::regex("amp;"),
                            "");
}

// A request whose instructions and syncs are counted: neither depends on the machine's load.
struct Request {
  const char* name;
  const char* method;
  std::string values;
  double most_millions;
  // Without a value the syncs are printed but not judged.
  std::optional<int> most_syncs = {};
  // A form that must come first.
  std::string before = {};

  // CountCosts fills in these two. It adds to the syncs, so a request is to be counted once.
  double millions = 0;
  int syncs = 0;
};

// The limits beside the requests are in millions of instructions, then in syncs. The phone is
// needed to find a message that exists in this company.
std::vector<Request> ListRequests(const Company& company, Phone& phone) {
  const CommonThings things = company.GetThings();
  const std::string record = "&r=Plexon&DID=" + std::to_string(things.library) +
                             "&RID=" + std::to_string(things.record),
                    title = std::to_string(things.title_field);
  std::string people;
  // user1 to user10, since user0 is the one who writes.
  for (int32_t number = 1; number <= 10; ++number) {
    people += "&UID=" + std::to_string(company.GetSite().GetUserId(NameStaff(number)));
  }
  return {
      {"the start page", "GET", "p=i", 13},
      {"the day page", "GET", "p=schedule/day", 7},
      {"the week page", "GET", "p=schedule/week", 13},
      {"the group page", "GET", "p=schedule/group", 14},
      {"the inbox", "GET", "p=folders/list", 5.5},
      {"a message", "GET", FindFirstMessage(phone), 5.5},
      {"a message to ten people", "POST",
       "p=messages/write&r=Plexon&Send=1&Subject=Ten&Data=text" + people, 5},
      {"a comment on a record", "POST", "p=db/comment&Save=1&NewComment=text" + record, 4.5, 6},
      {"a to-do", "POST", "p=todos/edit&r=Plexon&Save=1&Priority=2&Name=To-do", 4.5, 6},
      {"a record", "POST", "p=db/edit&Save=1&IFID=" + title + "&" + title + "=Changed" + record,
       4.5, 6, "p=db/edit&Begin=1" + record},
  };
}

// Runs the request under callgrind, which logs the system calls and, at the end, the sum of
// instructions. The figures are then read from that log.
void CountCosts(Request& request, const Phone& phone, const std::string& log) {
  const std::string text =
      phone
          .Start(request.method, request.values,
                 {"/usr/bin/valgrind", "--tool=callgrind", "--callgrind-out-file=/dev/null",
                  "--trace-syscalls=yes", "--log-file=" + log})
          .Wait();
  const Answer answer = ReadAnswer(text);
  // A form that was saved answers with a redirection. One that comes back as a page with status
  // 200 therefore counts as refused.
  const int expected_status = request.method == std::string("POST") ? 302 : 200;
  if (answer.error || answer.status != expected_status) {
    throw std::runtime_error(std::string(request.name) + " was refused");
  }
  // The first pattern finds both sys_fsync and sys_fdatasync. A sum of 5500000 in the second
  // becomes 5.5 millions.
  static const std::regex sync("sys_f(data)?sync "), sum("Collected : ([0-9]+)");
  std::ifstream lines(log);
  for (std::string line; std::getline(lines, line);) {
    std::smatch found;
    request.syncs += std::regex_search(line, sync);
    if (std::regex_search(line, found, sum)) request.millions = std::stod(found[1]) / 1e6;
  }
  // Zero means that no line with a sum was found, and it would otherwise pass every limit.
  if (request.millions == 0) throw std::runtime_error("valgrind has counted nothing");
}

// Each comes twice, and the second time counts, as on a working day.
bool CountRequests(const Company& company, Phone& phone) {
  std::vector<Request> requests = ListRequests(company, phone);
  std::puts("| request | million instructions | syncs |\n| --- | --- | --- |");
  for (Request& request : requests) {
    const bool is_form = request.method == std::string("POST");
    if (!request.before.empty()) phone.Post(request.before);
    is_form ? phone.Post(request.values) : phone.Get(request.values);
    // The uncounted run has already saved its form, so the counted one begins with a fresh form.
    if (!request.before.empty()) phone.Post(request.before);
    CountCosts(request, phone, company.GetSite().GetPath() + "valgrind.log");
    std::printf("| %s | %.1f | %d |\n", request.name, request.millions, request.syncs);
  }
  std::puts("");
  bool is_kept = true;
  for (const Request& request : requests) {
    const std::string name = request.name;
    // The &= calls Judge even after a limit was broken, so each verdict is printed.
    is_kept &= Judge(name + ", million instructions", request.millions, request.most_millions);
    if (request.most_syncs) is_kept &= Judge(name + ", syncs", request.syncs, *request.most_syncs);
  }
  return is_kept;
}

void RemoveModulesButBasic(const Installation& site) {
  for (const std::string& module : site.ListFiles("xn5/module")) {
    if (module != "Basic") std::filesystem::remove(site.GetPath() + "xn5/module/" + module);
  }
}

}  // namespace

// The news comes first, because the texts expected below depend on it: "Question" is the subject
// of a message that LeaveNews sends, so the message found at the top of the inbox must be one of
// those.
bool MeasureCosts(const Options& options) {
  const Company company = Company::MakeLarge(options.kept_directory);
  company.AddNews();
  // Checks the log-in and prints a name, which shows what a page costs before it does any work of
  // its own.
  company.GetSite().WritePage("bare", "% System.Access(\"Login\")\n{{ Login.Name }}\n");
  Phone phone = LogIn(company.GetSite());
  const std::string records = "p=db/list&DID=" + std::to_string(company.GetThings().library);
  std::vector<Subject> subjects{
      MakeEmptyProcess(),
      MakePage("nothing but the log-in", phone, "p=bare", "user0", 2),
      MakePage("the day page", phone, "p=schedule/day", "Meeting", 3),
      MakePage("a record list", phone, records, "Record", 3),
      MakePage("the inbox", phone, "p=folders/list", "Message", 5),
      MakePage("a message", phone, FindFirstMessage(phone), "Question", 5),
      MakePage("the start page", phone, "p=i", "Visit", 5)};
  Measure(subjects);
  // Comes after the timing, because its forms write messages, comments and records to the same
  // company.
  bool is_kept = CountRequests(company, phone);
  double megabytes = 0;
  for (const Subject& subject : subjects) {
    megabytes = std::max(megabytes, subject.megabytes);
    if (subject.limit == 0) continue;
    is_kept &= Judge(subject.name, subject.GetTime() / subjects[0].GetTime(), subject.limit);
  }
  // Judge stands before the &&, so that the memory is judged even if a limit above was broken.
  return Judge("peak memory, MB", megabytes, kMostMegabytes) && is_kept;
}

// Compares medians of the same page in three installations: one with a single module, one with few
// items and one with many. The subjects are addressed by index below, so their order must stay.
bool MeasureStartPage(const Options& options) {
  const Company few = Company::MakeForOne(kFewItems),
                many = Company::MakeForOne(options.many_items);
  few.AddNews();
  many.AddNews();
  const Installation basic(ListUsers({NameStaff(0)}));
  // Must happen before the log-in and the first measured page, which are to find the reduced
  // installation.
  RemoveModulesButBasic(basic);
  const auto name = [](int32_t items) {
    return "all modules, " + std::to_string(items) + " items";
  };
  std::vector<Subject> subjects{
      MakePage("only \"Basic\"", LogIn(basic), "p=i", "user0"),
      MakePage(name(kFewItems), LogIn(few.GetSite()), "p=i", "Visit"),
      MakePage(name(options.many_items), LogIn(many.GetSite()), "p=i", "Visit")};
  Measure(subjects);
  const double with_many = subjects[2].GetTime();
  const bool is_kept = Judge("many items / few", with_many / subjects[1].GetTime(), 1.3);
  return Judge("many items / only \"Basic\"", with_many / subjects[0].GetTime(), 3) && is_kept;
}
