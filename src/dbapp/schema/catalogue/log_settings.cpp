/*
 * Finds or makes the log settings below a library's root, and trims the oldest entries of a
 * numbered log.
 */
#include "dbapp/schema/catalogue/log_settings.h"

#include "dbapp/core/library.h"
#include "objectdb/model/map.h"
#include "server/stored.h"

namespace {

constexpr char kLog[] = "Log";

}  // namespace

HDBLibraryLogConf* GetLibraryLogConfOf(HTarget& root) {
  return FindChild<HDBLibraryLogConf>(root, kLog);
}

HDBLibraryLogConf& GetOrCreateLibraryLogConfOf(HTarget& root) {
  return GetOrCreateChild<HDBLibraryLogConf>(root, kLog);
}

HDBLibraryLogConf* GetLibraryLogConf(uint32_t library) {
  return GetLibraryLogConfOf(GetLibraryRoot(library, LibraryMode::kAsOpen));
}

HDBLibraryLogConf& GetOrCreateLibraryLogConf(uint32_t library) {
  return GetOrCreateLibraryLogConfOf(GetLibraryRoot(library));
}

void PurgeOldLogEntries(HObject& log, const HDate& last_day) {
  constexpr char kFirstNumber[] = "TopNumber";
  HMap* entries = AsMap(log.GetObject("Logs"));
  const uint32_t last = log.GetProperty("LastNumber").GetDWord();
  uint32_t number = log.GetProperty(kFirstNumber).GetDWord();
  // A first number past the last one means an empty log. That is also the state the loop leaves
  // once it has removed everything.
  if (!entries || number == 0 || last < number) return;
  for (; number <= last; ++number) {
    HObject* entry = entries->Seek(number);
    // The walk stops at the first gap or later date. With entries 5 to 8, of which 5 and 6 are old
    // enough, it removes two and stores 7.
    if (!entry || entry->GetProperty("Date").GetDate() > last_day) break;
    entries->RemoveByKey(number);
  }
  log.SetPropertyDWord(kFirstNumber, number);
}
