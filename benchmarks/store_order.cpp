// What it costs that pages open their stores in any order, and how long writers of one store wait:
// whole processes, as the web server starts them. "failed" and "lost" must be 0.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <sstream>
#include <string>
#include <vector>

#include "platform/clock.h"
#include "support/phone.h"
#include "support/processes.h"

namespace {

// In their order.
const std::vector<std::string> kStores = {"Calendar", "Forum", "Address",
                                          "Report",   "DB",    "Cabinet"};

constexpr char kWorkPage[] = R"(% for Step in Math.Range(1, Steps)
%   if ["Writes" & Step]
%     System.ChangeDatabaseMode(["Store" & Step], "rw")
%   end
% end
% for Step in Math.Range(1, Steps)
%   set Root = System[["Store" & Step]]
%   if ["Writes" & Step]
%     set Root.Number = Root.Number + 1
%   end
% end
done
)";

struct Load {
  int users;
  int requests_each;
  size_t stores;           // among which a request chooses
  size_t steps;            // how many of them it opens
  unsigned write_percent;  // of these
  bool is_ordered;
};

// The same seed gives the same work in either order.
std::string MakeQuery(const Load& load, std::mt19937& random, int& writes) {
  std::vector<std::pair<size_t, bool>> steps;
  for (size_t store = 0; store < load.stores; ++store) {
    steps.emplace_back(store, random() % 100 < load.write_percent);
  }
  std::ranges::shuffle(steps, random);
  steps.resize(load.steps);
  if (load.is_ordered) std::ranges::sort(steps);
  std::ostringstream query;
  query << "p=work&Steps=" << steps.size();
  for (int number = 1; const auto& [store, is_written] : steps) {
    query << "&Store" << number << '=' << kStores[store] << "&Writes" << number << '='
          << is_written;
    writes += is_written;
    ++number;
  }
  return query.str();
}

void RunUser(const Installation& site, const Load& load, int user) {
  std::mt19937 random(static_cast<unsigned>(user));
  int writes = 0, failed = 0;
  int64_t slowest = 0;
  for (int i = 0; i < load.requests_each; ++i) {
    const int64_t start = platform::MonotonicNanoseconds();
    failed += !Phone(site).Get(MakeQuery(load, random, writes)).Shows("done");
    slowest = std::max(slowest, platform::MonotonicNanoseconds() - start);
  }
  std::ostringstream result;
  result << writes << ' ' << failed << ' ' << slowest / 1'000'000;
  site.Write("result" + std::to_string(user), result.str());
}

void Stores(benchmark::State& state, const Load& load) {
  const Installation site;
  site.WritePage("work", kWorkPage);
  for (auto _ : state) RunInParallel(load.users, [&](int user) { RunUser(site, load, user); });

  double lost = 0, failed = 0, slowest = 0;
  for (int user = 0; user < load.users; ++user) {
    double writes = 0, own_failed = load.requests_each, own_slowest = 0;
    std::istringstream(site.Read("result" + std::to_string(user))) >> writes >> own_failed >>
        own_slowest;
    lost += writes;
    failed += own_failed;
    slowest = std::max(slowest, own_slowest);
  }
  for (const std::string& store : kStores)
    lost -= std::stod(site.Run("{{ " + store + ".Number + 0 }}"));
  state.SetItemsProcessed(load.users * load.requests_each);
  state.counters.insert({{"failed", failed}, {"lost", lost}, {"slowest_ms", slowest}});
}

void Once(benchmark::internal::Benchmark* run) {
  run->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
}

constexpr Load MixedLoad(bool is_ordered) {
  return {.users = 12,
          .requests_each = 150,
          .stores = 6,
          .steps = 3,
          .write_percent = 15,
          .is_ordered = is_ordered};
}
constexpr Load kWriters = {.users = 30,
                           .requests_each = 30,
                           .stores = 1,
                           .steps = 1,
                           .write_percent = 100,
                           .is_ordered = true};

BENCHMARK_CAPTURE(Stores, InOneOrder, MixedLoad(true))->Apply(Once);
BENCHMARK_CAPTURE(Stores, InAnyOrder, MixedLoad(false))->Apply(Once);
BENCHMARK_CAPTURE(Stores, ThirtyWritersOfOne, kWriters)->Apply(Once);

}  // namespace
