#include "server/absent_stores.h"

#include <algorithm>
#include <set>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/page_restart.h"
#include "server/request.h"

namespace {

constexpr int32_t kMostSeconds = 2;

int32_t optional_readings = 0;

}  // namespace

bool ReadIfThere(const HString& what, const std::function<void()>& read) {
  const OptionalReading reading;
  try {
    read();
    return true;
  } catch (const HException& error) {
    if (!IsStoreAway(error)) throw;
    LogLeftOut(what, error);
    return false;
  }
}

std::optional<HThrown> TryApart(const std::function<void()>& work) {
  try {
    work();
    return std::nullopt;
  } catch (const PageRestart&) {
    throw;
  } catch (...) {
    return HThrown(std::current_exception());
  }
}

OptionalReading::OptionalReading() { ++optional_readings; }

OptionalReading::~OptionalReading() { --optional_readings; }

bool OptionalReading::IsActive() {
  return optional_readings > 0 && !GetCurrentRequest().IsCommandLine();
}

int32_t OptionalReading::LimitWait(int32_t seconds) {
  return IsActive() ? std::min(seconds, kMostSeconds) : seconds;
}

bool IsStoreAway(const HException& error) {
  if (dynamic_cast<const HDatabaseException*>(&error)) return true;
  const auto* failure = dynamic_cast<const HServerException*>(&error);
  if (!failure) return false;
  constexpr int32_t kCodes[] = {kErrorBusy, kErrorCannotOpenStore, kErrorCannotCreateStore,
                                kErrorStoreUnavailable};
  return std::ranges::count(kCodes, failure->GetCode()) > 0;
}

void LogLeftOut(const HString& what, const HException& error) {
  static std::set<HString> logged;
  const HString text = HString::Formatted("left out: %s: %s", what, error.what());
  if (logged.insert(text).second) GetCurrentRequest().LogError(text);
}
