#pragma once

#include "objectdb/model/target.h"
#include "objectdb/trees/time_maps.h"

// One day of a user's time card: "Date", and when he came and went ("PIn", "POut", "Out", "In").
class HTimeCard : public HTarget {
 public:
  static constexpr char kClassName[] = "TimeCard";
  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
};

// The days of a time card, one for each date.
class HTimeCardMap : public HDateMap {
 public:
  static constexpr char kClassName[] = "TimeCardMap";
  using HDateMap::HDateMap;
  const char* GetClassName() const override { return kClassName; }

 protected:
  bool HasUniqueKeys() const override { return true; }
};
