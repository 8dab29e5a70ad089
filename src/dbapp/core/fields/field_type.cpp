/*
 * One table holds a row of rules for each type of field, and the functions here answer from it.
 * GetRules finds the row, or kNoType for a value that is no type of a field, so the functions need
 * no check of their own. The rules on pairs of types have a direction: each stands in the row of
 * the type that is changed, that gives its values, or that is the key on this side. The opposite
 * direction holds only if the other row lists it too.
 */
#include "dbapp/core/fields/field_type.h"

#include "foundation/values/named_table.h"

using namespace dbapp;
using enum HDBFieldType;
using enum FieldTrait;

namespace {

// The ways of ordering that several rows share. Only Boolean orders by "Truth", so that word
// stands in its row.
constexpr char kByText[] = "Text";
constexpr char kBySize[] = "Size";
constexpr char kByTime[] = "Time";

// The designated initializers in a row have to follow the order of these members. The three sets
// at the end default to empty, so a row that leaves one out refuses every type there: AppAddress
// can neither change its type, nor give its values to another library, nor be the key on this
// side.
struct TypeRules {
  // GetFieldTypeCode finds the type by this name, and fields are stored by it, so after a change
  // here the old name would give kUnknown.
  const char* name;
  // Names a way of showing, which types may share: Date, Time, DateTime and TimeSpan all have
  // "Time".
  const char* shown;
  const char* entered;
  // It need not match the way of showing: TimeSpan is shown as "Time" but goes by "Size", as its
  // value is a number of seconds. Types without kSorts, such as File, have a word here as well, so
  // this does not tell whether lists can be ordered by the field.
  const char* order;
  // Kept as bits of a uint32_t, so the enum can have 32 traits at most; it has 18. The same limit
  // holds for the types in FieldTypes.
  SetOf<FieldTrait> traits;
  // The types that a field can be given, mostly with its own.
  FieldTypes changes_to = {};
  // The types of fields in other libraries that take its values, and that they are keys of.
  FieldTypes copies_to = {};
  FieldTypes is_key_of = {};
};

// Shared by the rows of URL and Image, so a type added here can be related to both.
constexpr FieldTypes kAddresses = {kString, kURL, kRadio, kSelect, kImage};
// Shared by Radio and Select. The row of String lists these seven and CheckBoxList on its own, and
// does not follow a change made here.
constexpr FieldTypes kChoiceKeys = {kString, kURL, kRadio, kSelect, kUser, kImage, kNumbering};

// To see what two types may do together, read both rows. Date lists String, Text and Date as its
// changes, but String lists only String, Text and Number, so a Date field that has become a String
// cannot go back. Traits narrow the sets further: Radio lists Radio among its copies, yet it lacks
// kMayLookUp, so a Radio field takes no values by a lookup.
constexpr ByFieldType<TypeRules> kTypes({
    {kString,
     {.name = "String",
      .shown = "Text",
      .entered = "Text",
      .order = kByText,
      .traits = {kSorts, kMayBeRequired, kMayBeReused, kMayBeUnique, kGroupsTotals, kGroupsGraphs,
                 kHasFont, kHasColor, kMayBeCut, kMayWrap, kMayLookUp, kMayBeRelated},
      .changes_to = {kString, kText, kNumber},
      .copies_to = {kString, kText, kNumber, kURL, kImage},
      .is_key_of = {kString, kURL, kRadio, kSelect, kUser, kImage, kNumbering, kCheckBoxList}}},
    {kText,
     {.name = "Text",
      .shown = "Text",
      .entered = "Text",
      .order = kByText,
      .traits = {kMayBeRequired, kMayBeReused, kHasFont, kHasColor, kMayBeCut, kMayWrap, kHasMarkup,
                 kMayLookUp, kMayBeRelated},
      .changes_to = {kText},
      .copies_to = {kText}}},
    {kNumber,
     {.name = "Number",
      .shown = "Number",
      .entered = "Text",
      .order = kBySize,
      .traits = {kSorts, kIsNumber, kMayBeRequired, kMayBeReused, kMayBeUnique, kMayBeSummed,
                 kGroupsTotals, kGroupsGraphs, kHasFont, kHasColor, kStaysOnOneLine, kMayLookUp,
                 kMayBeRelated},
      .changes_to = {kString, kText, kNumber},
      .copies_to = {kString, kText, kNumber},
      .is_key_of = {kNumber, kCalc}}},
    {kURL,
     {.name = "URL",
      .shown = "Text",
      .entered = "Text",
      .order = kByText,
      .traits = {kSorts, kMayBeRequired, kMayBeReused, kMayBeUnique, kGroupsTotals, kGroupsGraphs,
                 kHasFont, kMayWrap, kMayLookUp, kMayBeRelated},
      .changes_to = {kString, kText, kURL, kImage},
      .copies_to = {kString, kText, kURL, kImage},
      .is_key_of = kAddresses}},
    {kBoolean,
     {.name = "Boolean",
      .shown = "Truth",
      .entered = "Truth",
      .order = "Truth",
      .traits = {kMayBeReused, kGroupsTotals, kGroupsGraphs, kMayLookUp, kMayBeRelated},
      .changes_to = {kBoolean},
      .copies_to = {kBoolean}}},
    {kRadio,
     {.name = "Radio",
      .shown = "Text",
      .entered = "Choice",
      .order = kByText,
      .traits = {kSorts, kMayBeRequired, kMayBeReused, kGroupsTotals, kGroupsGraphs, kHasFont,
                 kHasColor, kMayWrap, kMayBeRelated},
      .changes_to = {kString, kText, kRadio, kSelect},
      .copies_to = {kString, kText, kURL, kRadio, kImage},
      .is_key_of = kChoiceKeys}},
    {kSelect,
     {.name = "Select",
      .shown = "Text",
      .entered = "Text",
      .order = kByText,
      .traits = {kSorts, kMayBeRequired, kMayBeReused, kGroupsTotals, kGroupsGraphs, kHasFont,
                 kHasColor, kMayWrap, kMayBeRelated},
      .changes_to = {kString, kText, kRadio, kSelect},
      .copies_to = {kString, kText, kURL, kSelect, kImage},
      .is_key_of = kChoiceKeys}},
    {kUser,
     {.name = "User",
      .shown = "Text",
      .entered = "Text",
      .order = kByText,
      .traits = {kSorts, kMayBeRequired, kMayBeReused, kMayBeUnique, kGroupsTotals, kGroupsGraphs,
                 kHasFont, kHasColor, kMayWrap, kMayBeRelated},
      .changes_to = {kString, kText, kUser},
      .copies_to = {kString, kText, kUser},
      .is_key_of = {kString, kRadio, kSelect, kUser}}},
    {kDate,
     {.name = "Date",
      .shown = "Time",
      .entered = "Text",
      .order = kByTime,
      .traits = {kSorts, kIsTime, kMayBeRequired, kMayBeReused, kMayBeUnique, kGroupsTotals,
                 kGroupsGraphs, kHasFont, kHasColor, kStaysOnOneLine, kMayLookUp, kMayBeRelated},
      .changes_to = {kString, kText, kDate},
      .copies_to = {kString, kText, kDate},
      .is_key_of = {kDate}}},
    {kTime,
     {.name = "Time",
      .shown = "Time",
      .entered = "Text",
      .order = kByTime,
      .traits = {kSorts, kIsTime, kMayBeRequired, kMayBeReused, kGroupsTotals, kGroupsGraphs,
                 kHasFont, kHasColor, kStaysOnOneLine, kMayLookUp, kMayBeRelated},
      .changes_to = {kString, kText, kTime},
      .copies_to = {kString, kText, kTime},
      .is_key_of = {kTime}}},
    {kDateTime,
     {.name = "DateTime",
      .shown = "Time",
      .entered = "Text",
      .order = kByTime,
      .traits = {kSorts, kIsTime, kMayBeRequired, kMayBeReused, kMayBeUnique, kGroupsTotals,
                 kGroupsGraphs, kHasFont, kHasColor, kStaysOnOneLine, kMayLookUp, kMayBeRelated},
      .changes_to = {kString, kText, kDateTime},
      .copies_to = {kString, kText, kDateTime},
      .is_key_of = {kDateTime}}},
    {kFile,
     {.name = "File",
      .shown = "Files",
      .entered = "Files",
      .order = kByText,
      .traits = {kMayBeRequired, kMayBeReused, kHasFont, kMayWrap, kHasImageSize, kMayBeRelated},
      .changes_to = {kFile},
      .copies_to = {kFile}}},
    {kImage,
     {.name = "Image",
      .shown = "Text",
      .entered = "Text",
      .order = kByText,
      .traits = {kSorts, kMayBeRequired, kMayBeReused, kMayBeUnique, kGroupsTotals, kGroupsGraphs,
                 kHasImageSize, kStaysOnOneLine, kMayLookUp, kMayBeRelated},
      .changes_to = {kString, kText, kURL, kImage},
      .copies_to = {kString, kText, kURL, kImage},
      .is_key_of = kAddresses}},
    {kCalc,
     {.name = "Calc",
      .shown = "Number",
      .entered = "",
      .order = kBySize,
      .traits = {kSorts, kIsNumber, kMayBeSummed, kGroupsTotals, kGroupsGraphs, kHasFont, kHasColor,
                 kStaysOnOneLine, kMayBeRelated},
      .changes_to = {kString, kText, kNumber, kCalc},
      .copies_to = {kString, kText, kNumber}}},
    {kNumbering,
     {.name = "Numbering",
      .shown = "Text",
      .entered = "",
      .order = kByText,
      .traits = {kSorts, kHasFont, kHasColor, kMayWrap, kMayBeRelated},
      .changes_to = {kString, kText, kNumbering},
      .copies_to = {kString, kText}}},
    {kTimeSpan,
     {.name = "TimeSpan",
      .shown = "Time",
      .entered = "Text",
      .order = kBySize,
      .traits = {kSorts, kIsTime, kMayBeRequired, kMayBeReused, kMayBeSummed, kGroupsTotals,
                 kGroupsGraphs, kHasFont, kHasColor, kMayWrap, kMayLookUp, kMayBeRelated},
      .changes_to = {kString, kText, kTimeSpan},
      .copies_to = {kString, kText, kTimeSpan},
      .is_key_of = {kTimeSpan}}},
    {kTimeCalc,
     {.name = "TimeCalc",
      .shown = "TimeResult",
      .entered = "",
      .order = kByText,
      .traits = {kSorts, kIsTime, kGroupsTotals, kGroupsGraphs, kHasFont, kHasColor, kMayWrap,
                 kMayBeRelated},
      .changes_to = {kString, kText, kTimeCalc},
      .copies_to = {kString, kText}}},
    {kRelation,
     {.name = "Relation",
      .shown = "Related",
      .entered = "",
      .order = kByText,
      .traits = {kHasFont, kHasColor, kMayBeCut, kMayWrap, kHasMarkup},
      .changes_to = {kRelation}}},
    {kAppAddress,
     {.name = "AppAddress",
      .shown = "Item",
      .entered = "",
      .order = kByText,
      .traits = {kMayBeRequired, kMayBeReused, kGroupsTotals, kGroupsGraphs, kHasFont, kHasColor,
                 kMayWrap}}},
    {kAppFile,
     {.name = "AppFile",
      .shown = "Item",
      .entered = "",
      .order = kByText,
      .traits = {kMayBeRequired, kMayBeReused, kGroupsTotals, kGroupsGraphs, kHasFont, kHasColor,
                 kMayWrap}}},
    {kCountButton,
     {.name = "CountButton",
      .shown = "Presses",
      .entered = "",
      .order = kBySize,
      .traits = {kSorts, kMayBeRequired, kMayBeSummed, kGroupsTotals, kGroupsGraphs, kHasFont,
                 kHasColor, kMayWrap}}},
    {kCurTimeCalc,
     {.name = "CurTimeCalc",
      .shown = "CurrentTime",
      .entered = "",
      .order = kBySize,
      .traits = {kSorts, kGroupsTotals, kGroupsGraphs, kHasFont, kHasColor, kMayWrap,
                 kMayBeRelated},
      .changes_to = {kCurTimeCalc},
      .copies_to = {kString, kText}}},
    {kCheckBoxList,
     {.name = "CheckBoxList",
      .shown = "Choices",
      .entered = "Choices",
      .order = kByText,
      .traits = {kSorts, kMayBeRequired, kMayBeReused, kGroupsGraphs, kHasFont, kHasColor, kMayWrap,
                 kMayBeRelated},
      .changes_to = {kString, kText, kCheckBoxList},
      .copies_to = {kString, kText, kCheckBoxList},
      .is_key_of = {kString, kCheckBoxList}}},
});

// Stands in for a missing row. The null name tells callers that there is no such type, while the
// other words are real strings that can be compared or printed without a check. The sets are
// empty, so every question about traits or pairs of types gets false.
constexpr TypeRules kNoType = {
    .name = nullptr, .shown = "", .entered = "", .order = kByText, .traits = {}};

// Both possible results are constants that last as long as the program, so callers may keep the
// strings in them.
const TypeRules& GetRules(HDBFieldType type) {
  const TypeRules* rules = kTypes.Find(type);
  // kUnknown and kDateSpan come to kNoType, as they have no row.
  return rules ? *rules : kNoType;
}

}  // namespace

// Compares the names one by one in the order of the enum. "datetime" passes ten types and gives
// kDateTime, whose code is 10. "DateSpan" gives kUnknown, because that member lies beyond
// kTypeCount.
HDBFieldType GetFieldTypeCode(std::string_view name) {
  for (int32_t code = 0; code < kFieldTypeCount; ++code) {
    const auto type = static_cast<HDBFieldType>(code);
    // The name is not null here, since each code below kFieldTypeCount has its row.
    if (IsSameName(GetFieldTypeName(type), name)) return type;
  }
  return kUnknown;
}

const char* GetFieldTypeName(HDBFieldType type) { return GetRules(type).name; }

// Values flow from the related field into this one, so MayCopyType gets the two in reverse. A
// Number field may take the values of a Calc field: Number has kMayLookUp, and Calc lists Number
// among its copies. The other way round fails, as Calc lacks kMayLookUp.
bool LookupCopyTypesMatch(HDBFieldType type, HDBFieldType related) {
  // No row lists kRelation among its copies, so the general rule below would refuse every Relation
  // field. Here it is enough that the other type can be shown. Relation itself lacks
  // kMayBeRelated, so one Relation field cannot show another.
  if (type == kRelation) return HasTrait(related, kMayBeRelated);
  return HasTrait(type, kMayLookUp) && MayCopyType(related, type);
}

// Looks in the row of the key on this side, and the order matters: String may be related to
// Numbering, but Numbering has no such set, so the same pair turned round is refused.
bool LookupKeyTypesMatch(HDBFieldType type, HDBFieldType related) {
  return GetRules(type).is_key_of.Has(related);
}

bool dbapp::HasTrait(HDBFieldType type, FieldTrait trait) {
  return GetRules(type).traits.Has(trait);
}

// Keeping the same type also needs an entry. AppAddress, AppFile and CountButton have no set, so
// for them even the change to themselves is false.
bool dbapp::MayChangeType(HDBFieldType from, HDBFieldType to) {
  return GetRules(from).changes_to.Has(to);
}

// Allows more than a lookup does: User to User is true here, while LookupCopyTypesMatch refuses it
// because User lacks kMayLookUp.
bool dbapp::MayCopyType(HDBFieldType from, HDBFieldType to) {
  return GetRules(from).copies_to.Has(to);
}

const char* dbapp::GetShownName(HDBFieldType type) { return GetRules(type).shown; }

const char* dbapp::GetEnteredName(HDBFieldType type) { return GetRules(type).entered; }

// Gives "Text" for what is no type, where the two above give an empty string.
const char* dbapp::GetOrderName(HDBFieldType type) { return GetRules(type).order; }
