#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <random>
#include <string>
#include <vector>

// The chance of one test. Every failure while it lives prints its seed. The seed is always the
// same, unless the environment variable TEST_SEED names another one.
class Chance {
 public:
  Chance() = default;

  // From 0 to count - 1.
  int32_t Below(size_t count) { return static_cast<int32_t>(engine_() % count); }
  int32_t Between(int32_t first, int32_t last) { return first + Below(last - first + 1); }
  bool OneIn(size_t count) { return Below(count) == 0; }
  // An element of a container that is not empty.
  template <class Container>
  auto& Pick(Container& container) {
    return *std::next(std::begin(container), Below(std::size(container)));
  }

  struct Step {
    const char* name;
    // How often it comes, compared with the others.
    int32_t weight;
    // Does the same to the system and to the model.
    std::function<void()> take;
  };
  // Takes so many steps and compares after each. It ends at the first failure, which names its
  // step.
  void TakeSteps(int32_t count, const std::vector<Step>& steps,
                 const std::function<void()>& compare) {
    std::vector<const Step*> lots;
    for (const Step& step : steps) lots.insert(lots.end(), step.weight, &step);
    for (int32_t i = 0; i < count && !testing::Test::HasFailure(); ++i) {
      const Step& step = *Pick(lots);
      SCOPED_TRACE("step " + std::to_string(i) + ": " + step.name);
      step.take();
      compare();
    }
  }

 private:
  static uint32_t ChooseSeed() {
    const char* chosen = std::getenv("TEST_SEED");
    return chosen ? static_cast<uint32_t>(std::strtoul(chosen, nullptr, 10)) : 1;
  }

  const uint32_t seed_ = ChooseSeed();
  std::mt19937 engine_{seed_};
  testing::ScopedTrace trace_{__FILE__, __LINE__, "TEST_SEED=" + std::to_string(seed_)};
};
