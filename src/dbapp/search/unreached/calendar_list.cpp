#include "dbapp/search/unreached/calendar_list.h"

#include <algorithm>
#include <optional>

#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/schema/records/record_list.h"
#include "dbapp/schema/views/view.h"
#include "dbapp/values/getters/value_getter.h"

using namespace dbapp;

namespace {

constexpr int32_t kMonthsPerYear = 12;
constexpr int32_t kRowsPerPage = 1000;

RecordOrder GetOrderOf(const HValue& date_column) {
  if (date_column.GetType() == HValue::kLong) return {.key = date_column, .ascending = true};
  const bool by_change = IsSameName(date_column.View(), HDBRecord::kChangeTime);
  return {.key = by_change ? "m" : "c", .ascending = true};
}

// What the order has at the start of that day; nothing when it does not go by dates.
std::optional<HValue> GetFirstKey(HTarget& root, const RecordOrder& order, const HDate& day) {
  const HDateTime midnight(day, HTime(0, 0));
  if (order.IsByCreationTime() || order.IsByChangeTime()) {
    return HValue::TimeStamp(std::max(midnight.GetTime(), 0));
  }
  HDBField* field = FindLibraryField(root, order.GetId());
  if (!field || !IsPartReadable(*field)) return std::nullopt;
  const HDBFieldType kind = GetFieldValueKind(root, *field);
  if (kind == HDBFieldType::kDate) return day;
  if (kind == HDBFieldType::kDateTime) return midnight;
  return std::nullopt;
}

std::unique_ptr<HDBValueGetter> MakeDateGetter(HTarget& root, const RecordOrder& order) {
  if (HDBField* field = FindLibraryField(root, order.GetId())) {
    return std::make_unique<HDBFieldValueGetter>(*field);
  }
  return std::make_unique<HDBRecordInfoGetter>(
      order.IsByChangeTime() ? HDBRecordInfo::kChangeTime : HDBRecordInfo::kCreationTime);
}

}  // namespace

HDBCalendarListRecordIDArray::HDBCalendarListRecordIDArray(uint32_t library, HObject* query,
                                                           uint32_t view_id, const HDate& date,
                                                           int32_t month_count)
    : start_(date.year, date.month, 1) {
  HDBView& view = Require(FindMember<HDBView>(GetLibraryViews(library), view_id));
  if (month_count == 0) month_count = view.GetDateUnit();
  months_.resize(static_cast<size_t>(std::max(month_count, 0)));
  Fill(library, query, view.GetDateFID());
}

HValue HDBCalendarListRecordIDArray::CallMethod(const char* name, const HArgs& args) {
  if (!name) return {};
  if (IsSameName(name, "GetRecordCount")) return GetRecordCount(args[0].GetLong());
  if (IsSameName(name, "GetRecordID")) return GetRecordID(args[0].GetLong(), args[1].GetLong());
  return {};
}

int32_t HDBCalendarListRecordIDArray::GetRecordCount(int32_t month) const {
  return HasMonth(month) ? static_cast<int32_t>(months_[static_cast<size_t>(month)].size()) : 0;
}

uint32_t HDBCalendarListRecordIDArray::GetRecordID(int32_t month, int32_t position) const {
  if (!HasMonth(month)) return 0;
  if (position < 0 || position >= GetRecordCount(month)) throw HInvalidArgumentException();
  return months_[static_cast<size_t>(month)][static_cast<size_t>(position)];
}

void HDBCalendarListRecordIDArray::Fill(uint32_t library, HObject* query,
                                        const HValue& date_column) {
  const auto get_root = [&]() -> HTarget& { return GetLibraryRoot(library, LibraryMode::kAsOpen); };
  const RecordOrder order = GetOrderOf(date_column);
  const uint32_t stored_query = query ? query->GetOID() : 0;

  std::optional<HValue> head = GetFirstKey(get_root(), order, start_);
  for (HValue head_id; head;) {
    HObject* list = BuildRecordRowSet(library, {.order = order, .query = query});
    if (!list) return;
    list->SetProperty("Seek", 1);
    list->SetProperty("Head", *head);
    list->SetProperty("HID", head_id);
    list->SetProperty("Rows", kRowsPerPage);
    if (!PlacePage(*list, *MakeDateGetter(get_root(), order))) return;

    HDBRecord* next = FindLibraryRecord(get_root(), list->GetProperty("Next").GetDWord());
    if (!next) return;
    head = order.GetSortValue(*next);
    head_id = list->GetProperty("NID");

    // This frees the records of the page, and the stored query with them.
    SaveApplicationDatabase(library);
    if (stored_query != 0) {
      query = &Require(FindMember<HObject>(GetLibraryQueries(library), stored_query));
    }
  }
}

bool HDBCalendarListRecordIDArray::PlacePage(HObject& list, HDBValueGetter& dates) {
  for (HDBRecord* record : ListMembers<HDBRecord>(&list)) {
    const HDate date = dates.GetValue(record).GetDate();
    const int32_t month = (date.year - start_.year) * kMonthsPerYear + date.month - start_.month;
    if (!date.IsValid() || !HasMonth(month)) return false;
    months_[static_cast<size_t>(month)].push_back(record->GetNumber());
  }
  return true;
}
