/*
 * Writes running numbers into records. AssignRecordNumber takes the number from the field's
 * counter or from the record's hidden value, and FormatRunningNumber makes the text from it.
 * RenumberRecords repeats this batch by batch.
 */
#include "dbapp/core/fields/numbering.h"

#include <algorithm>

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record_update.h"
#include "dbapp/core/records/record_walk.h"
#include "dbapp/core/records/records.h"

using namespace dbapp;

HString dbapp::FormatRunningNumber(HDBField& field, int32_t number, int32_t time_stamp) {
  // A negative width would make the format pad on the right, so it counts as none.
  const int32_t width = std::max(field.GetProperty("ZeroSuppress").GetLong(), 0);
  // The patterns are filled in afterwards: prefix "A%YY%-", width 4 and number 7 give
  // "A%YY%-0007", and then "A24-0007" for a date in 2024.
  HString text = HString::Formatted("%s%0*ld%s", field.GetProperty("Prefix").GetString(), width,
                                    number, field.GetProperty("Suffix").GetString());
  ApplyNumberingDatePatterns(text, time_stamp);
  return text;
}

void ApplyNumberingDatePatterns(HString& text, int32_t time_stamp) {
  const HDate date = HDateTime::FromTimeStamp(time_stamp).date;
  const struct {
    const char* pattern;
    const char* format;
    int32_t number;
  } parts[] = {
      {"%YYYY%", "%ld", date.year},  {"%YY%", "%02ld", date.year % 100},
      {"%MM%", "%02ld", date.month}, {"%M%", "%ld", date.month},
      {"%DD%", "%02ld", date.day},   {"%D%", "%ld", date.day},
  };
  for (const auto& [pattern, format, number] : parts) {
    text.Replace(pattern, HString::Formatted(format, number).GetText());
  }
}

void AssignRecordNumber(HDBRecord& record, HDBField& field, Renumbering how) {
  const bool is_new = how == Renumbering::kNewNumbers;
  const uint32_t id = field.GetOID();
  const int32_t number =
      (is_new ? field.GetProperty(kNumberingNext) : GetHiddenFieldValue(record, id)).GetLong();
  // Without a hidden number the record was never numbered, and a new format leaves it so.
  if (!is_new && number == 0) return;
  // Thrown before anything is written, so the record and the counter stay as they were.
  if (number > kHighestNumber) throw HQXException(kErrorOutOfRunningNumbers);
  const int32_t created = record.GetProperty(HDBRecord::kCreationTime).GetLong();
  record.SetValueAt(id, FormatRunningNumber(field, number, created));
  SetHiddenFieldValue(record, id, number);
  if (is_new) field.SetProperty(kNumberingNext, number + 1);
}

// With kNewNumbers it goes on from the field's present "NextNumber"; to start over, the caller
// sets that first.
void RenumberRecords(uint32_t library, uint32_t field, Renumbering how) {
  for (uint32_t position = 0; RenumberRecordsStep(library, field, position, how);) {
  }
}

bool RenumberRecordsStep(uint32_t library, uint32_t id, uint32_t& position, Renumbering how) {
  HTarget& root = GetLibraryRoot(library);
  HDBField* field = FindLibraryField(root, id);
  return field && VisitRecordBatch(library, position, kRewriteBatchSize, [&](HDBRecord& record) {
           const RecordUpdate update(root, record);
           AssignRecordNumber(record, *field, how);
           TouchRecordModified(root, record);
         });
}
