#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

// Each prints its figures, and answers whether all of them keep their limits.

struct Options {
  // Where the large company is kept between runs; empty for nowhere.
  std::string kept_directory;
  int32_t seconds = 60;
  int32_t crowd = 50;
  int32_t many_items = 100000;
};

// Many users at once through the web server, with the timed jobs running.
bool MeasureLoad(const Options& options);
// The same while requests are killed at random, and what is left afterwards.
bool MeasureKilling(const Options& options);
// Time and memory of single pages beside those of an empty process.
bool MeasureCosts(const Options& options);
// The start page with few and with many items, and beside one without applications.
bool MeasureStartPage(const Options& options);

inline double GetPercentile(std::vector<double> values, size_t percent) {
  if (values.empty()) return 0;
  std::ranges::sort(values);
  return values[(values.size() - 1) * percent / 100];
}

// Prints one line of the verdict, and passes on whether the limit is kept.
bool Judge(const std::string& what, double figure, double limit);
