#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string_view>

// What a field holds. It is stored by its name, which is the one here without the "k".
enum class HDBFieldType : int32_t {
  kUnknown = -1,
  kString,  // one line
  kText,
  kNumber,  // a double
  kURL,
  kBoolean,
  kRadio,
  kSelect,
  kUser,  // his name
  kDate,
  kTime,
  kDateTime,
  kFile,
  kImage,        // its address
  kCalc,         // a number that is calculated when the record is saved
  kNumbering,    // a running number, as text
  kTimeSpan,     // seconds
  kTimeCalc,     // a date, time or span that is calculated when the record is saved
  kRelation,     // shows a field of a related record
  kAppAddress,   // a company of the address book
  kAppFile,      // a shared file
  kCountButton,  // how many have pressed it
  kCurTimeCalc,  // the distance from now, calculated when it is read
  kCheckBoxList,
  // No field has this type. It is a kind of value in time calculations: years, months and days.
  kDateSpan = 24,
};

// kUnknown and null for what is no type of a field. ASCII case does not count.
HDBFieldType GetFieldTypeCode(std::string_view name);
const char* GetFieldTypeName(HDBFieldType type);

// Whether a field of the first type may show the values of a related field of the second.
bool LookupCopyTypesMatch(HDBFieldType type, HDBFieldType related);

namespace dbapp {

// A set of types: `FieldTypes{kDate, kTime}.Has(type)`.
class FieldTypes {
 public:
  constexpr FieldTypes(std::initializer_list<HDBFieldType> types) {
    for (const HDBFieldType type : types) bits_ |= GetBit(type);
  }
  constexpr bool Has(HDBFieldType type) const { return bits_ & GetBit(type); }

 private:
  static constexpr uint32_t GetBit(HDBFieldType type) {
    return type == HDBFieldType::kUnknown ? 0 : 1u << static_cast<int32_t>(type);
  }

  uint32_t bits_ = 0;
};

inline constexpr int32_t kFieldTypeCount = 23;

// Whether lists can be ordered by such a field.
bool IsSortableType(HDBFieldType type);
// Whether a field of the first type may be given the second; mostly also when they are the same.
bool MayChangeType(HDBFieldType from, HDBFieldType to);

}  // namespace dbapp
