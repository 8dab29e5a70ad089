#pragma once

#include <cstdint>
#include <iosfwd>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "servers.h"

// One request as its sender saw it.
struct Exchange {
  enum Outcome { kServed, kRefused, kCutOff };

  // "GET folders/list"
  std::string kind;
  double milliseconds = 0;
  Outcome outcome = kServed;
  // That of a refusal; 0 when the log-in page came instead of the page.
  int error = 0;
};

// Something that a user was told is stored: its unique title, and who finds it on which list.
struct Promise {
  std::string title;
  int32_t reader = 0;
  std::string list;
};

struct Visit {
  std::vector<Exchange> exchanges;
  std::vector<Promise> promises;
};
std::ostream& operator<<(std::ostream& stream, const Visit& visit);
// Adds to what the visit holds.
std::istream& operator>>(std::istream& stream, Visit& visit);

// One of the staff with his smartphone, among so many who work at once.
class Visitor {
 public:
  Visitor(const Servers& servers, const Company& company, int32_t number, int32_t crowd);

  void LogIn();
  // Reads nine pages for each form that he sends, without a pause, until that monotonic time.
  void Work(int64_t end_nanoseconds);
  // The promised titles on a list and its further pages.
  std::set<std::string> FindTitles(const std::string& list);

  const Visit& GetVisit() const { return visit_; }

 private:
  bool Ask(const std::string& method, const std::string& target);
  void Read();
  void Write();

  const Servers& servers_;
  int32_t number_;
  int32_t colleague_;
  std::mt19937 random_;
  // What stands for "{name}" in his pages and forms.
  std::map<std::string, std::string> values_;
  std::string session_;
  Answer answer_;
  int32_t reads_ = 0;
  int32_t forms_ = 0;
  Visit visit_;
};
