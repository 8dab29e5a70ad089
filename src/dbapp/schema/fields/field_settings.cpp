#include "dbapp/schema/fields/field_settings.h"

#include <array>
#include <optional>
#include <string_view>

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/fields/numbering.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/core/text/number_text.h"
#include "dbapp/schema/fields/field_changes.h"
#include "dbapp/schema/fields/settings_form.h"
#include "dbapp/schema/reactions/count_buttons.h"
#include "foundation/text/text_functions.h"
#include "server/input.h"
#include "server/stored.h"
#include "system/system_logic.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

constexpr char kDefault[] = "Default";

// The names of all settings, by what they take.
constexpr std::string_view kSwitches[] = {
    "Sort",         "SetExist",    "ResetExist", "Necessary",       "NotReuse",
    "NotDuplicate", "LU",          "RichEdit",   "UnitPos",         "Comma",
    "Alias",        "OtherWindow", "Current",    "Second",          "Inline",
    "Thumbnail",    "RoundDown",   "RoundUp",    "DefaultCheckAll", "VerticalDirection",
    "Text"};
constexpr std::string_view kNumbers[] = {"Cols",    "Rows",       "Decimal", "StartYear",
                                         "EndYear", "CurPattern", "RLID",    "RFID"};
constexpr std::string_view kLists[] = {"UID", "OFID"};
constexpr std::string_view kOthers[] = {
    "Type",          "Name",         "Comment",      "Size",         "MaxLength",
    kDefault,        "Min",          "Max",          "Unit",         "UnitText",
    "Minus",         "DefaultAlias", "Options",      "ViewFormat",   "ViewFormatYear",
    "Ext",           "Width",        "Height",       "CalcType",     "Operator",
    "Operand1",      "Operand2",     "Number1",      "Number2",      "OperandItem1",
    "Prefix",        "Suffix",       "ZeroSuppress", "Start",        "NextNumber",
    "ButtonType",    "DirectOn",     "DefaultDay",   "DefaultHour",  "DefaultMinute",
    "DefaultSecond", "Const1",       "Const2",       "ConstYear2",   "ConstMonth2",
    "ConstDay1",     "ConstHour1",   "ConstMinute1", "ConstSecond1", "ConstDay2",
    "ConstHour2",    "ConstMinute2", "ConstSecond2"};

constexpr auto kSettings = [] {
  constexpr size_t kCount =
      std::size(kSwitches) + std::size(kNumbers) + std::size(kLists) + std::size(kOthers);
  std::array<Named<int32_t>, kCount> all{};
  auto next = all.begin();
  for (const std::string_view name : kSwitches) *next++ = {name, kSwitch};
  for (const std::string_view name : kNumbers) *next++ = {name, INT32_MAX};
  for (const std::string_view name : kLists) *next++ = {name, kAnyTexts};
  for (const std::string_view name : kOthers) *next++ = {name, kAnyText};
  return all;
}();

void CopyWholeNumber(const SettingsForm& form, const char* key, int32_t error) {
  const HValue value = form.Get(key);
  if (!value.IsEmpty() && value.GetType() != HValue::kLong) throw HQXException(error);
  form.Copy({key});
}

void ApplyStringSettings(const SettingsForm& form) {
  CopyWholeNumber(form, "Size", kErrorInvalidSize);
  CopyWholeNumber(form, "MaxLength", kErrorInvalidMaxLength);
  form.CopyTexts({kDefault});
}

void ApplyTextSettings(const SettingsForm& form) {
  form.Copy({"Cols", "Rows", "RichEdit"});
  form.CopyTexts({kDefault});
}

std::optional<double> CopyNumber(const SettingsForm& form, const char* key, int32_t error) {
  const HValue value = form.Get(key);
  const std::optional<double> number = DBValueToDouble(value, form.field.GetDecimals());
  if (!number && !value.IsEmpty()) throw HQXException(error);
  form.field.SetProperty(key, number ? HValue(*number) : HValue());
  return number;
}

void ApplyNumberSettings(const SettingsForm& form) {
  ApplyNumberLook(form);
  const auto min = CopyNumber(form, "Min", kErrorInvalidMin);
  const auto max = CopyNumber(form, "Max", kErrorInvalidMax);
  if (min && max && *max < *min) throw HQXException(kErrorMaxBelowMin);
  const auto standard = CopyNumber(form, kDefault, kErrorInvalidDefaultNumber);
  if (standard && ((min && *standard < *min) || (max && *standard > *max))) {
    throw HQXException(kErrorInvalidDefaultNumber);
  }
}

void ApplyURLSettings(const SettingsForm& form) {
  if (!HSystemLogic::IsAllowedURLScheme(form.GetText(kDefault), true)) {
    throw HQXException(kErrorSchemeNotAllowed);
  }
  ApplyStringSettings(form);
  form.Copy({"Alias", "DefaultAlias", "OtherWindow"});
  if (form.Get("Alias").IsEmpty()) form.field.RemoveProperty("DefaultAlias");
}

void ApplyBooleanSettings(const SettingsForm& form) { form.Copy({kDefault}); }

HVector& FillOptions(const SettingsForm& form) {
  auto& options = GetOrCreateChild<HValues>(form.field, HDBField::kOptions);
  SetListFromLines(options, form.GetText("Options"));
  return options;
}

void ApplyChoiceSettings(const SettingsForm& form) {
  const HVector& options = FillOptions(form);
  const HString standard = form.GetText(kDefault);
  if (!standard.IsEmpty() && !options.Contains(standard))
    throw HQXException(kErrorDefaultIsNoOption);
  form.CopyTexts({kDefault});
}

void ApplyCheckBoxListSettings(const SettingsForm& form) {
  if (form.GetText("Options").FindChar(',') >= 0) throw HQXException(kErrorCommaInOption);
  FillOptions(form);
  form.Copy({"DefaultCheckAll", "VerticalDirection"});
}

void ApplyUserSettings(const SettingsForm& form) {
  form.FillList(form.field, HDBField::kUsers, "UID");
  form.Copy({kDefault});
  SetDBTimeStamp(form.field);
}

void ApplyDateSettings(const SettingsForm& form) {
  if (DateFieldEndYear(form.Get("EndYear")) < DateFieldStartYear(form.Get("StartYear"))) {
    throw HQXException(kErrorEndYearBeforeStart);
  }
  form.Copy({"Current", "Text", "StartYear", "EndYear", "ViewFormat"});
}

void ApplyTimeSettings(const SettingsForm& form) { form.Copy({"Second", "Current", "ViewFormat"}); }

void ApplyDateTimeSettings(const SettingsForm& form) {
  ApplyTimeSettings(form);
  ApplyDateSettings(form);
}

void ApplyThumbnailSettings(const SettingsForm& form) {
  constexpr char kThumbnail[] = "Thumbnail";
  if (form.Get(kThumbnail).IsEmpty()) {
    form.field.RemoveObject(kThumbnail);
    return;
  }
  for (const char* key : {"Width", "Height"}) {
    const HValue length = form.Get(key);
    if (length.GetType() != HValue::kLong || length.GetLong() <= 0) {
      throw HQXException(kErrorInvalidThumbnailSize);
    }
    GetOrCreateChild<HTarget>(form.field, kThumbnail).SetProperty(key, length);
  }
}

void ApplyFileSettings(const SettingsForm& form) {
  form.Copy({"Ext", "Inline"});
  ApplyThumbnailSettings(form);
}

void ApplyImageSettings(const SettingsForm& form) {
  ApplyStringSettings(form);
  form.Copy({"Ext"});
  ApplyThumbnailSettings(form);
}

void ApplyNumberingSettings(const SettingsForm& form) {
  HDBField& field = form.field;
  form.CopyTexts({"Prefix", "Suffix"});
  form.Copy({"ZeroSuppress"});
  const HValue start = field.GetProperty(kNumberingStart);
  const bool has_begun =
      HasFlag(form.root, kLastNumberKey) && !start.IsEmpty() &&
      (start != field.GetProperty(kNumberingNext) || HasFlag(field, kNumberingWasChanged));
  const HValue number = form.Get(has_begun ? kNumberingNext : kNumberingStart);
  if (number.GetType() != HValue::kLong || number.GetLong() < 1 ||
      number.GetLong() > kHighestNumber) {
    throw HQXException(kErrorInvalidNumberingStart);
  }
  field.SetProperty(kNumberingNext, number);
  if (has_begun) {
    SetFlag(field, kNumberingWasChanged, true);
  } else {
    field.SetProperty(kNumberingStart, number);
  }
}

void ApplyCountButtonSettings(const SettingsForm& form) {
  static constexpr Named<const char*> kCaptions[] = {
      {"Vote", "投票する"}, {"Confirm", "確認しました"}, {"Like", "いいね！"}, {"Direct", nullptr}};
  const auto* standard = FindNamed(kCaptions, form.GetText("ButtonType").View());
  if (!standard) return;
  const HString caption = *standard ? HString(*standard) : form.GetText("DirectOn");
  CheckUtf8Text(caption);
  form.field.SetProperty("CountButtonType", form.Get("ButtonType"));
  form.field.SetProperty("CountButtonOn", caption);
  form.field.SetProperty("CountButtonOff", MakeCancelLabel(caption));
}

void ApplyNothing(const SettingsForm&) {}

void ApplyRelation(const SettingsForm& form) { ApplyRelationSettings(form.field, form.arguments); }

constexpr ByFieldType<void (*)(const SettingsForm& form)> kAppliers({
    {kString, ApplyStringSettings},
    {kText, ApplyTextSettings},
    {kNumber, ApplyNumberSettings},
    {kURL, ApplyURLSettings},
    {kBoolean, ApplyBooleanSettings},
    {kRadio, ApplyChoiceSettings},
    {kSelect, ApplyChoiceSettings},
    {kUser, ApplyUserSettings},
    {kDate, ApplyDateSettings},
    {kTime, ApplyTimeSettings},
    {kDateTime, ApplyDateTimeSettings},
    {kFile, ApplyFileSettings},
    {kImage, ApplyImageSettings},
    {kCalc, ApplyCalcSettings},
    {kNumbering, ApplyNumberingSettings},
    {kTimeSpan, ApplyTimeSpanSettings},
    {kTimeCalc, ApplyTimeCalcSettings},
    {kRelation, ApplyRelation},
    {kAppAddress, ApplyNothing},
    {kAppFile, ApplyNothing},
    {kCountButton, ApplyCountButtonSettings},
    {kCurTimeCalc, ApplyTimeCalcSettings},
    {kCheckBoxList, ApplyCheckBoxListSettings},
});

void ApplyLookupSettings(const SettingsForm& form) {
  if (form.field.GetTypeCode() == kRelation) return;  // its relation is what it is made of
  if (form.Get("LU").IsEmpty()) {
    RemoveFieldLookup(form.field);
  } else {
    SetFieldLookup(form.field, form.Get("RLID").GetDWord(), form.Get("RFID").GetDWord());
  }
}

}  // namespace

void ApplyFieldSettings(HTarget& root, HDBField& field, const HProperties& arguments) {
  const SettingsForm form{root, field, arguments};
  SetFieldName(GetOrCreateFields(root), field, form.GetText("Name"));
  SetFieldComment(field, form.GetText("Comment"));
  const HDBFieldType type = field.GetTypeCode();
  const auto* apply = kAppliers.Find(type);
  if (!apply) throw HQXException(kErrorUnknownFieldType);
  (*apply)(form);
  ApplyLookupSettings(form);

  const auto copy_if = [&](FieldTrait trait, const char* key) {
    field.SetProperty(key, HasTrait(type, trait) ? form.Get(key) : HValue());
  };
  copy_if(FieldTrait::kMayBeRequired, "Necessary");
  copy_if(FieldTrait::kMayBeReused, "NotReuse");
  copy_if(FieldTrait::kMayBeUnique, "NotDuplicate");
  SetFlag(field, "NotDuplicateInternal", type == kNumbering);
}

FormFields GetFieldSettings() { return kSettings; }

void ClearUserFieldUIDs(HTarget& root) {
  for (HDBField* field : ListFields(root, {kUser})) {
    if (HVector* offered = AsVector(field->GetObject(HDBField::kUsers))) offered->RemoveAll();
  }
}

void DropDisallowedURLDefaults(HTarget& root) {
  for (HDBField* field : ListFields(root, {kURL})) {
    if (!HSystemLogic::IsAllowedURLScheme(field->GetProperty(kDefault).GetString(), true)) {
      field->RemoveProperty(kDefault);
    }
  }
}
