// The words that stored queries, formats and graphs are written in. ASCII case does not count.
#pragma once

#include <cstdint>
#include <string_view>

enum class HDBSearchOperator : int32_t {
  kContains,       // "CO"
  kContainsNot,    // "NC"
  kStartsWith,     // "ST"
  kStartsNotWith,  // "NS"
  kEndsWith,       // "FI"
  kEndsNotWith,    // "NF"
  kEquals,         // "EQ"
  kDiffers,        // "NE"
  kOnOrAfter,      // "AE"
  kOnOrBefore,     // "BE"
  kGreater,        // "GR"
  kAtLeast,        // "GE"
  kLess,           // "LT"
  kAtMost,         // "LE"
  kOn,             // "ON"
  kOff,            // "NO"
  kIncludes,       // "IN"
  kIncludesNot,    // "NI"
  kContainsAll,    // "CA"
  kEnd,
};
// kContains for an unknown word.
HDBSearchOperator GetSearchOperatorCode(std::string_view name);

// "DA", "DB", "MA", "MB", "YA" and "YB".
enum class HDBRelativeDateUnit : int32_t {
  kDaysAfter,
  kDaysBefore,
  kMonthsAfter,
  kMonthsBefore,
  kYearsAfter,
  kYearsBefore,
  kEnd,
};
// kDaysAfter for an unknown word.
HDBRelativeDateUnit GetDateUnitCode(std::string_view name);

enum class HDBRelativeDate : int32_t {
  kToday,
  kYesterday,
  kTomorrow,
  kThisWeek,
  kLastWeek,
  kNextWeek,
  kThisMonth,
  kLastMonth,
  kNextMonth,
  kThisYear,
  kLastYear,
  kNextYear,
  kDaySpan,
  kDay,
  kEnd,
  kNone = 15,
};
HDBRelativeDate GetRelativeDateCode(std::string_view name);

// "Total", "Ave", "Max", "Min" and "Count".
enum class HDBTotalingType : int32_t { kUnknown = -1, kTotal, kAverage, kMax, kMin, kCount, kEnd };
HDBTotalingType GetTotalingTypeCode(std::string_view name);
// Null for kUnknown.
const char* GetTotalingTypeName(HDBTotalingType type);

// "bar", "column", "area", which can be stacked; "line", "table", "pie" and "pivot".
bool IsGraphType(std::string_view name);
bool IsStackableGraphType(std::string_view name);
// Every word but "pie" and "pivot".
bool IsAxisGraphType(std::string_view name);
bool IsTableGraphType(std::string_view name);
bool IsPivotGraphType(std::string_view name);
// The empty text, "normal" and "percent".
bool IsStackType(std::string_view name);

// What a record tells about itself; such a word may stand where a field's id does.
class HDBRecordInfo {
 public:
  enum Code : int32_t {
    kNone,
    kNumber,        // "RNumber"
    kCreationTime,  // "CTime"
    kCreator,       // "Creater" and "Creator"
    kChangeTime,    // "MTime"
    kModifier,      // "Modifier"
    kCommentTime,   // "LRCTime"
  };

  HDBRecordInfo() = delete;
  static Code GetInfoCode(std::string_view name);
};
