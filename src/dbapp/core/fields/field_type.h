// The types of fields. Each has a row of data in field_type.cpp, and what a layer does with it
// stands in a ByFieldType of that layer. So a new type is a member of the enum and a row in each of
// these tables; the compiler names those that lack it. Phones show its values as text, unless
// db/_value.html says otherwise.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string_view>

#include "foundation/values/by_enum.h"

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
  kTypeCount,  // of those above
  // No field has this type. It is a kind of value in time calculations: years, months and days.
  kDateSpan,
};

// kUnknown and null for what is no type of a field. ASCII case does not count.
HDBFieldType GetFieldTypeCode(std::string_view name);
const char* GetFieldTypeName(HDBFieldType type);

// Whether a field of the first type may show the values of a related field of the second.
bool LookupCopyTypesMatch(HDBFieldType type, HDBFieldType related);
// Whether the two may be the key fields of a relation, the second in the related library.
bool LookupKeyTypesMatch(HDBFieldType type, HDBFieldType related);

namespace dbapp {

inline constexpr auto kFieldTypeCount = static_cast<int32_t>(HDBFieldType::kTypeCount);

// A set of an enum's members: `FieldTypes{kDate, kTime}.Has(type)`. No set has a negative one.
template <class Enum>
class SetOf {
 public:
  constexpr SetOf(std::initializer_list<Enum> members) {
    for (const Enum member : members) bits_ |= GetBit(member);
  }
  constexpr bool Has(Enum member) const { return bits_ & GetBit(member); }

 private:
  static constexpr uint32_t GetBit(Enum member) {
    const auto code = static_cast<int32_t>(member);
    return code < 0 ? 0 : 1u << code;
  }

  uint32_t bits_ = 0;
};

using FieldTypes = SetOf<HDBFieldType>;

// What a layer does with each type of field.
template <class Behaviour>
using ByFieldType = ByEnum<HDBFieldType, Behaviour, HDBFieldType::kTypeCount>;

// What a field may have or do because of its type.
enum class FieldTrait {
  kSorts,  // lists can be ordered by it
  // Settings: a record must have a value, a record made from another may leave it out, and no two
  // records may have the same.
  kMayBeRequired,
  kMayBeReused,
  kMayBeUnique,
  // It takes its values from a related record, or a Relation field shows them.
  kMayLookUp,
  kMayBeRelated,
  // Totalings and graphs add it up, or group records by it.
  kMayBeSummed,
  kGroupsTotals,
  kGroupsGraphs,
  // Formulas calculate with it: as with a number, or as with a date, a time or a span.
  kIsNumber,
  kIsTime,
  // What the format of a column may set.
  kHasFont,       // size and style
  kHasColor,      // also a line below it
  kMayBeCut,      // after so many letters
  kMayWrap,       // at the width of the column
  kHasImageSize,  // of an image or a thumbnail
  kHasMarkup,     // whether it is shown with its markup

  kStaysOnOneLine,  // also in browsers that know no style sheets
};

// False for what is no type of a field.
bool HasTrait(HDBFieldType type, FieldTrait trait);

// Whether lists can be ordered by such a field.
inline bool IsSortableType(HDBFieldType type) { return HasTrait(type, FieldTrait::kSorts); }
// Whether a field of the first type may be given the second; mostly also when they are the same.
bool MayChangeType(HDBFieldType from, HDBFieldType to);
// Whether copies of records may take the values of the first type into a field of the second.
bool MayCopyType(HDBFieldType from, HDBFieldType to);

// As what pages show its values: "Text", "Number", "Time", "TimeResult" and "CurrentTime" (of a
// calculation), "Truth", "Choices", "Files", "Item" (of another application), "Related" or
// "Presses". And by what a form enters them: "Choice" or "Choices" among the field's options,
// "Files", or for any other input, which commands/db/field_input.cpp writes, "Text" or "Truth"; ""
// when it does not.
const char* GetShownName(HDBFieldType type);
const char* GetEnteredName(HDBFieldType type);
// By what an order goes that a list has from such a field: "Text", "Size", "Time" or "Truth".
const char* GetOrderName(HDBFieldType type);

}  // namespace dbapp
