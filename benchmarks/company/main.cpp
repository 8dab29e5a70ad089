// The whole system at the size of a company; docs/figures.md tells what each benchmark measures.
#include <cstdio>
#include <map>

#include "benchmarks.h"
#include "server/thrown.h"

namespace {

constexpr char kUsage[] =
    "company load|kill|costs|start [--keep DIRECTORY] [--seconds 60] [--users 50] [--items "
    "100000]\n";

const std::map<std::string, bool (*)(const Options&)> kBenchmarks = {{"load", MeasureLoad},
                                                                     {"kill", MeasureKilling},
                                                                     {"costs", MeasureCosts},
                                                                     {"start", MeasureStartPage}};

// The first word names the benchmark and the rest come in pairs, so a valid count is odd: "load
// --users 20" has three words. An even count is refused, and that includes none at all.
bool ReadOptions(const std::vector<std::string>& words, Options& options) {
  const std::map<std::string, int32_t*> numbers = {{"--seconds", &options.seconds},
                                                   {"--users", &options.crowd},
                                                   {"--items", &options.many_items}};
  if (words.size() % 2 == 0) return false;
  for (size_t i = 1; i < words.size(); i += 2) {
    if (words[i] == "--keep") {
      // atoi gives 0 for a word that is no number, so such a value is refused together with zero
      // and negative ones. The number is stored before it is tested, hence the options hold only
      // after a true result.
      options.kept_directory = words[i + 1];
    } else if (!numbers.contains(words[i]) ||
               (*numbers.at(words[i]) = std::atoi(words[i + 1].c_str())) <= 0) {
      return false;
    }
  }
  return true;
}

}  // namespace

// A figure equal to the limit still counts as kept.
bool Judge(const std::string& what, double figure, double limit) {
  std::printf("%s %s: %.4g (at most %g)\n", figure <= limit ? "kept  " : "MISSED", what.c_str(),
              figure, limit);
  return figure <= limit;
}

int main(int argument_count, char** arguments) {
  const std::vector<std::string> words(arguments + 1, arguments + argument_count);
  Options options;
  // ReadOptions must come first: it refuses an empty command line, without which words[0] would
  // not exist.
  if (!ReadOptions(words, options) || !kBenchmarks.contains(words[0])) {
    std::fputs(kUsage, stderr);
    return 2;
  }
  // Line buffering lets each verdict appear at once even when the output goes into a pipe or a
  // file.
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  try {
    // The exit status is 0 when the benchmark returns true, 1 when it returns false and 2 for
    // wrong usage or an exception.
    return kBenchmarks.at(words[0])(options) ? 0 : 1;
  } catch (...) {
    const HThrown failure(std::current_exception());
    std::fprintf(stderr, "company: error %d: %s\n", failure.code, failure.message.GetText());
    return 2;
  }
}
