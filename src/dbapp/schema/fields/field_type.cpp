#include "dbapp/schema/fields/field_type.h"

#include "foundation/values/named_table.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

enum class Order { kNone, kSortable };

struct TypeRules {
  const char* name;
  Order order;
  FieldTypes changes_to;
  FieldTypes looks_up = {};
};

constexpr FieldTypes kAddresses = {kString, kURL, kRadio, kSelect, kImage};

// In the order of the codes.
constexpr TypeRules kTypes[kFieldTypeCount] = {
    {"String",
     Order::kSortable,
     {kString, kText, kNumber},
     {kString, kNumber, kURL, kRadio, kSelect, kUser, kDate, kTime, kDateTime, kImage, kCalc,
      kNumbering, kTimeSpan, kTimeCalc, kCurTimeCalc, kCheckBoxList}},
    {"Text",
     Order::kNone,
     {kText},
     {kString, kText, kNumber, kURL, kRadio, kSelect, kUser, kDate, kTime, kDateTime, kImage, kCalc,
      kNumbering, kTimeSpan, kTimeCalc, kCurTimeCalc, kCheckBoxList}},
    {"Number", Order::kSortable, {kString, kText, kNumber}, {kString, kNumber, kCalc}},
    {"URL", Order::kSortable, {kString, kText, kURL, kImage}, kAddresses},
    {"Boolean", Order::kNone, {kBoolean}, {kBoolean}},
    {"Radio", Order::kSortable, {kString, kText, kRadio, kSelect}},
    {"Select", Order::kSortable, {kString, kText, kRadio, kSelect}},
    {"User", Order::kSortable, {kString, kText, kUser}},
    {"Date", Order::kSortable, {kString, kText, kDate}, {kDate}},
    {"Time", Order::kSortable, {kString, kText, kTime}, {kTime}},
    {"DateTime", Order::kSortable, {kString, kText, kDateTime}, {kDateTime}},
    {"File", Order::kNone, {kFile}},
    {"Image", Order::kSortable, {kString, kText, kURL, kImage}, kAddresses},
    {"Calc", Order::kSortable, {kString, kText, kNumber, kCalc}},
    {"Numbering", Order::kSortable, {kString, kText, kNumbering}},
    {"TimeSpan", Order::kSortable, {kString, kText, kTimeSpan}, {kTimeSpan}},
    {"TimeCalc", Order::kSortable, {kString, kText, kTimeCalc}},
    {"Relation",
     Order::kNone,
     {kRelation},
     {kString, kText, kNumber, kURL, kBoolean, kRadio, kSelect, kUser, kDate, kTime, kDateTime,
      kFile, kImage, kCalc, kNumbering, kTimeSpan, kTimeCalc, kCurTimeCalc, kCheckBoxList}},
    {"AppAddress", Order::kNone, {}},
    {"AppFile", Order::kNone, {}},
    {"CountButton", Order::kSortable, {}},
    {"CurTimeCalc", Order::kSortable, {kCurTimeCalc}},
    {"CheckBoxList", Order::kSortable, {kString, kText, kCheckBoxList}},
};

const TypeRules& GetRules(HDBFieldType type) {
  static constexpr TypeRules kNoType = {nullptr, Order::kNone, {}};
  const auto code = static_cast<size_t>(type);
  return code < std::size(kTypes) ? kTypes[code] : kNoType;
}

}  // namespace

HDBFieldType GetFieldTypeCode(std::string_view name) {
  for (const TypeRules& type : kTypes) {
    if (IsSameName(type.name, name)) return static_cast<HDBFieldType>(&type - kTypes);
  }
  return kUnknown;
}

const char* GetFieldTypeName(HDBFieldType type) { return GetRules(type).name; }

bool LookupCopyTypesMatch(HDBFieldType type, HDBFieldType related) {
  return GetRules(type).looks_up.Has(related);
}

bool dbapp::IsSortableType(HDBFieldType type) { return GetRules(type).order == Order::kSortable; }

bool dbapp::MayChangeType(HDBFieldType from, HDBFieldType to) {
  return GetRules(from).changes_to.Has(to);
}
