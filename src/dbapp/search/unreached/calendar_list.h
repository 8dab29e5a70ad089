#pragma once

#include <cstdint>
#include <vector>

#include "objectdb/model/object.h"

class HDBValueGetter;

// The numbers of the records that a calendar view shows, month by month and in the order of their
// dates. The view's "DateFID" tells what places a record: a field, "MTime", or else "CTime". All
// months are empty for a field that the visitor may not read, or that holds no dates.
class HDBCalendarListRecordIDArray : public HObject {
 public:
  // So many months from that of the date on; with 0, as many as the view's "DateUnit" says. The
  // query is a stored one, a draft, or null for all records. kErrorObjectMissing for an unknown
  // view.
  //
  // Beyond 1,000 records it saves the library on the way, which ends every pointer into it.
  HDBCalendarListRecordIDArray(uint32_t library, HObject* query, uint32_t view, const HDate& date,
                               int32_t month_count);

  // Pages call "GetRecordCount" and "GetRecordID".
  HValue CallMethod(const char* name, const HArgs& args) override;

  // Months and positions count from 0. A month outside the span answers 0; a position outside its
  // month is HInvalidArgumentException.
  int32_t GetMonthCount() const { return static_cast<int32_t>(months_.size()); }
  int32_t GetRecordCount(int32_t month) const;
  uint32_t GetRecordID(int32_t month, int32_t position) const;

 private:
  void Fill(uint32_t library, HObject* query, const HValue& date_column);
  // False once a record has no date within the span.
  bool PlacePage(HObject& list, HDBValueGetter& dates);
  bool HasMonth(int32_t month) const { return month >= 0 && month < GetMonthCount(); }

  HDate start_;
  std::vector<std::vector<uint32_t>> months_;
};
