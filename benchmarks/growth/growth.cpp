/*
 * Times the same requests on an installation with few items and on one with many, and prints the
 * ratio of the medians. Growths register through AddGrowth during static initialization, so the
 * list is filled when main walks it. Measure prepares both installations, then hands their figures
 * pairwise to Compare. A wrong answer throws out of the figure, ends the whole run and gives exit
 * code 1, while a ratio above the limit only marks its row.
 */
#include "growth.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "platform/clock.h"
#include "server/thrown.h"

namespace {

// Odd, so that the sorted times have one middle element: 31 / 2 is index 15, with 15 times on
// either side.
constexpr int kRuns = 31;
constexpr double kLargestRatio = 1.3;

std::vector<Growth>& GetGrowths() {
  // Built on the first call, so an initializer in another file can register a growth whatever the
  // order of initialization.
  static std::vector<Growth> growths;
  return growths;
}

std::shared_ptr<Phone> LogIn(const Installation& site, const std::string& account) {
  const auto phone = std::make_shared<Phone>(site);
  phone->LogIn(account);
  return phone;
}

void Request(Phone& phone, const char* method, const std::string& values,
             const std::string& shown) {
  const Answer answer = phone.Send(method, values);
  if (answer.error || !answer.Shows(shown)) throw std::runtime_error("wrong: " + values);
}

double TakeMilliseconds(const Figure& figure) {
  const int64_t start = platform::MonotonicNanoseconds();
  figure.run();
  return static_cast<double>(platform::MonotonicNanoseconds() - start) / 1e6;
}

// Sorts its own copy. The list must not be empty, since index 0 would then lie past its end.
double GetMedian(std::vector<double> times) {
  std::ranges::sort(times);
  return times[times.size() / 2];
}

// In turns, so that whatever else the machine does meets both alike.
void Compare(const Growth& growth, const Figure& few, const Figure& many) {
  std::vector<double> few_times, many_times;
  for (int run = 0; run < kRuns; ++run) {
    few_times.push_back(TakeMilliseconds(few));
    many_times.push_back(TakeMilliseconds(many));
  }
  const double with_few = GetMedian(few_times), with_many = GetMedian(many_times);
  // Medians of 10 ms and 14 ms give 1.4, which is marked unless the figure is linear.
  const double ratio = with_many / with_few;
  std::printf("| %s: %s | %d: %.1f ms | %d: %.1f ms | %.2f%s |\n", growth.name, few.name.c_str(),
              growth.few, with_few, growth.many, with_many, ratio,
              few.is_linear           ? ", linear by design"
              : ratio > kLargestRatio ? ", TOO MUCH"
                                      : "");
  std::fflush(stdout);
}

void Measure(const Growth& growth) {
  const std::string users = ListUsers({"taro Sales", "hanako Sales", "jiro Sales"});
  // Declared before the figures and so destroyed after them: a figure may keep a reference to its
  // installation.
  Installation small(users), large(users);
  const std::vector<Figure> few = growth.prepare(small, growth.few);
  const std::vector<Figure> many = growth.prepare(large, growth.many);
  // Figures are paired by position, so prepare must return the same ones in the same order for
  // either count.
  for (size_t i = 0; i < few.size(); ++i) Compare(growth, few[i], many.at(i));
}

}  // namespace

bool AddGrowth(const Growth& growth) {
  GetGrowths().push_back(growth);
  return true;
}

Figure GetPage(const Installation& site, const std::string& account, const std::string& name,
               const std::string& query, const std::string& shown) {
  const auto phone = LogIn(site, account);
  // The closure shares ownership of the phone, so the login is done once, outside the measured
  // time.
  return {name, [=] { Request(*phone, "GET", query, shown); }};
}

Figure PostForm(const Installation& site, const std::string& account, const std::string& name,
                const std::string& form) {
  const auto phone = LogIn(site, account);
  // Each time a new form: the same one again would be a button that was pressed twice.
  return {name, [=, number = 1'000'000]() mutable {
            // The counter lives in the closure and starts with n1000001. A copy of the figure
            // would count on by itself and repeat numbers.
            const std::string form_number = "&_Number=n" + std::to_string(++number);
            Request(*phone, "POST", form + "&r=Plexon" + form_number, "");
          }};
}

int main(int argument_count, char** arguments) {
  const std::vector<std::string> names(arguments + 1, arguments + argument_count);
  std::puts("| request | few | many | ratio |\n| --- | --- | --- | --- |");
  try {
    for (const Growth& growth : GetGrowths()) {
      if (names.empty() || std::ranges::count(names, growth.name)) Measure(growth);
    }
    return 0;
  } catch (...) {
    const HThrown failure(std::current_exception());
    std::fprintf(stderr, "growth: error %d: %s\n", failure.code, failure.message.GetText());
    return 1;
  }
}
