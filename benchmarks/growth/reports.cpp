/*
 * Measures a report's page, the date list and the delivery of a report to one receiver. AddReports
 * fills the installation for both growths and is also the timed step of the second one, where it
 * enters a single report for a user who has already received many.
 */
#include <algorithm>

#include "apps/reports/delivery.h"
#include "apps/reports/draft.h"
#include "apps/reports/life_cycle.h"
#include "growth.h"

using namespace HReportLogic;

namespace {

constexpr int32_t kReportsPerRequest = 2000;
constexpr int32_t kReportsPerDay = 50;

// Reports by nobody, and so in no user's lists unless they have a receiver. Answers the last id.
uint32_t AddReports(Installation& site, int32_t count, uint32_t receiver_id = 0) {
  uint32_t last = 0;
  // Kept across the batches, so that the dates run on. The day moves before the first report,
  // which is therefore dated 2 January 2018.
  HDate day{2018, 1, 1};
  for (; count > 0; count -= kReportsPerRequest) {
    site.Post("hanako", [&] {
      AddArguments("SSID=report");
      HReport& draft = GetReportDraft();
      draft.SetProperty(reports::kSubject, "Visit");
      for (int32_t i = 0; i < std::min(count, kReportsPerRequest); ++i) {
        // The index starts anew in each batch; as 2,000 is a multiple of 50, every day still gets
        // its 50 reports.
        if (i % kReportsPerDay == 0) day.NextDay();
        draft.SetProperty(reports::kDate, day);
        last = CreateReport({{0, "Nobody"}, notify::GetNow()}, Privacy::kPublic);
        if (receiver_id != 0) reports::Deliver(reports::GetReport(last), receiver_id);
      }
    });
  }
  return last;
}

std::vector<Figure> Prepare(Installation& site, int32_t count) {
  const std::string id = std::to_string(AddReports(site, count));
  return {GetPage(site, "taro", "a report's page", "p=reports/view&RID=" + id, "Visit"),
          GetPage(site, "taro", "a page of the date list", "p=reports/list", "Visit")};
}

// What a user has received is one stored list, which each delivery writes anew.
std::vector<Figure> PrepareDelivery(Installation& site, int32_t count) {
  const uint32_t hanako = site.GetUserId("hanako");
  AddReports(site, count, hanako);
  // Each run leaves one more report in the list, which hardly matters beside those already there.
  const auto deliver = [&site, hanako] { AddReports(site, 1, hanako); };
  return {{"entering a report for one receiver, within the process", deliver, true}};
}

const bool kAdded = AddGrowth({"reports", 200, 100000, Prepare}) &&
                    AddGrowth({"reports-delivery", 200, 50000, PrepareDelivery});

}  // namespace
