#pragma once

#include <cstdint>

#include "objectdb/model/target.h"

// "Log" of a library's root: what its activity log notes. The switches are "RecordList",
// "RecordView", "AddRecord", "EditRecord", "DeleteRecord", "ReLookup", "AddRecordComment" and
// "DeleteRecordComment"; "Extend" is the pattern of an extra column, in which "%12F" stands for the
// value of field 12. A library without it logs nothing.
class HDBLibraryLogConf : public HTarget {
 public:
  static constexpr char kClassName[] = "DBLibraryLogConf";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
};

HDBLibraryLogConf* GetLibraryLogConfOf(HTarget& root);
HDBLibraryLogConf& GetOrCreateLibraryLogConfOf(HTarget& root);
HDBLibraryLogConf* GetLibraryLogConf(uint32_t library);
HDBLibraryLogConf& GetOrCreateLibraryLogConf(uint32_t library);

// For an object that keeps entries in the map "Logs" under the numbers from "TopNumber" to
// "LastNumber": removes the oldest up to those of that "Date", and moves "TopNumber" on.
void PurgeOldLogEntries(HObject& log, const HDate& last_day);
