/*
 * Measures a reminder run that finds the same 50 due records whatever the size of the library.
 * Prepare sets the clock, makes a library with a reminder on its date field and enters the
 * records; the figure then runs the reminder command inside the installation.
 */
#include <filesystem>
#include <stdexcept>

#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/schema/test_library.h"
#include "growth.h"

using namespace test_library;

namespace {

constexpr int32_t kDue = 50;

// The due records lie spread among the others, whose dates come before and after theirs.
std::vector<Figure> Prepare(Installation& site, int32_t count) {
  constexpr int32_t kPerRequest = 5000;
  site.SetTime({2024, 5, 10, 9, 0});
  uint32_t library = 0, date = 0;
  site.Post("taro", [&] {
    library = MakeLibrary();
    date = CreateField(library, Form("Type=Date&Name=Due&Sort=1"));
    GetOrCreateLibraryReminderConditionsById(library).AddNew().CopyFrom(
        {.type = NotificationRuleType::kReminder,
         .field = HValue(date).GetString(),
         .notice_recipients = {site.GetUserId("hanako")}});
    RegisterRemindDatabase(GetLibrary(library));
  });
  for (int32_t done = 0; done < count;) {
    site.Post("taro", [&] {
      for (const int32_t end = std::min(done + kPerRequest, count); done < end; ++done) {
        // Never in 2024, so none of these falls on the due date. Months 1 to 11 and days 1 to 27
        // are always valid.
        const HDate other(done % 2 ? 2023 : 2025, 1 + done % 11, 1 + done % 27);
        // With 500 records every tenth is due, with 200,000 every 4,000th. The count must be a
        // multiple of 50, and below 50 the divisor would be 0.
        AddRecord(library, {{date, done % (count / kDue) == 0 ? HDate(2024, 5, 10) : other}});
      }
    });
  }

  const auto run = [&site] {
    // Clears what the previous run left, so that each run does the same work and the count below
    // sees only its own notices.
    for (const char* folder : {"xn5/data/remind", "xn5/data/notify"})
      std::filesystem::remove_all(site.GetPath() + folder);
    site.Run("% Command.DB.Remind()\n");
    if (site.ListFiles("xn5/data/notify").size() != kDue) throw std::runtime_error("wrong: Remind");
  };
  return {{"a run with 50 due records", run}};
}

const bool kAdded = AddGrowth({"library_reminders", 500, 200000, Prepare});

}  // namespace
