#pragma once

#include <cstdint>
#include <span>

#include "foundation/values/named_table.h"

// What a form may hold: each name with the highest number that it takes, or with one of these.
inline constexpr int32_t kSwitch = 1;
inline constexpr int32_t kAnyId = INT32_MAX;
inline constexpr int32_t kAnyText = -1;
inline constexpr int32_t kAnyTexts = -2;  // as often as needed

using FormFields = std::span<const Named<int32_t>>;
