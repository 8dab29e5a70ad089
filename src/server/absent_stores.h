#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "foundation/text/string.h"
#include "server/thrown.h"

class HException;

// One store that is away takes away only itself.
//
// A store can be missing, damaged, or kept by another process. Whoever shows what lies in several
// stores reads each of them through here and goes on without it: the section, row or hit says that
// it cannot be shown now, and the log says why. Pages do the same with "try" (script/script.h).

// False when a store is away that `read` needs; `what` names in the log what was left out. What
// `read` has done until then stays, so it should only read.
bool ReadIfThere(const HString& what, const std::function<void()>& read);

// What the one answers who asks for a text from there.
inline constexpr char kNotShownNow[] = "今は表示できません";

// Does one piece of work among several, which then go on whatever fails in it. The answer tells
// what went wrong; nothing did when it is empty.
std::optional<HThrown> TryApart(const std::function<void()>& work);

// While it lives, a store that another process keeps is waited for two seconds at most: what can be
// left out should not hold up all the rest. Jobs have the time to wait.
class OptionalReading {
 public:
  OptionalReading();
  ~OptionalReading();
  OptionalReading(const OptionalReading&) = delete;
  OptionalReading& operator=(const OptionalReading&) = delete;

  static bool IsActive();
  // The longest wait for a store now, of those seconds.
  static int32_t LimitWait(int32_t seconds);
};

// Whether the error means that a store is away, and not that something is wrong or refused.
bool IsStoreAway(const HException& error);
// Once for each thing and reason.
void LogLeftOut(const HString& what, const HException& error);
