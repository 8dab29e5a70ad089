/*
 * Keeps a dated list of report links below a company, each link holding a report's id and its
 * date. The three functions reach that list through GetReports, which makes it on first use for a
 * company that exists, so even a lookup can leave an empty list behind.
 */
#include "apps/address/company_reports.h"

#include "apps/address/cards.h"
#include "apps/address/errors.h"
#include "apps/address/lists/sorted_lists.h"
#include "foundation/exception.h"
#include "server/named_objects.h"

namespace AddressLogic {

namespace {

// Null for an unknown company.
HObject* GetReports(uint32_t company_id) {
  HRecord* company = FindCard(company_id);
  if (!company) return nullptr;
  return GetOrCreateObject(company, "Reports", HInterfaceKind::kCollection,
                           HAddressDateList::kClassName);
}

}  // namespace

bool AddCardReport(uint32_t company_id, const HDate& date, uint32_t report_id) {
  // Checked before the list is fetched, so a bad date makes no list.
  if (!date.IsValid()) throw HServerException(kErrorBadDate);
  HObject* reports = GetReports(company_id);
  if (!reports) return false;
  HPersist* link = NewObjectLike(HTarget::kClassName, reports);
  link->SetProperty("RID", report_id);
  link->SetProperty(HAddressDateList::kDate, date);
  return AsCollection(reports)->Add(link);
}

HObject* FindCardReport(uint32_t company_id, uint32_t report_id) {
  for (HListWalk links(AsCollection(GetReports(company_id))); HObject* link = links.Next();) {
    if (link->GetProperty("RID").GetDWord() == report_id) return link;
  }
  return nullptr;
}

void RemoveCardReport(uint32_t company_id, uint32_t report_id) {
  // Only the first link goes; a report that was linked twice needs two calls.
  if (HObject* link = FindCardReport(company_id, report_id)) {
    AsCollection(GetReports(company_id))->Remove(link);
  }
}

}  // namespace AddressLogic
