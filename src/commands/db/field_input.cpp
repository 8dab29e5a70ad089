#include "commands/db/field_input.h"

#include <algorithm>

#include "commands/db/formula_text.h"
#include "commands/db/time_inputs.h"
#include "commands/db/user_input.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/records/attachments.h"
#include "dbapp/core/records/record.h"
#include "dbapp/core/records/request_values.h"
#include "dbapp/core/text/shown_value.h"
#include "dbapp/schema/records/record_links.h"
#include "script/script.h"
#include "server/arguments.h"
#include "server/html/html_writer.h"
#include "server/mobile_user_agent.h"
#include "server/response.h"
#include "server/stored.h"
#include "server/user_agent.h"
#include "system/data_system.h"

namespace dbapp {
namespace {

using enum HDBFieldType;

void WriteEscaped(const HValue& value) { WriteHtmlEscaped(value.GetString().View()); }

// What a phone's keys enter at first, as most carriers say it and as one does.
struct KeyMode {
  int32_t style;
  const char* name;
};
constexpr KeyMode kJapanese{1, "hiragana"};
constexpr KeyMode kAlphabet{3, "alphabet"};

void WriteTextBox(const FieldInput& input, const KeyMode& mode) {
  WriteHtmlInputWithName(HtmlInput::kText, "name", input.GetId());
  WriteHtmlNumberAttribute("maxlength", input.GetSetting("MaxLength").GetLong());
  if (HString carrier; GetMobileUserAgent().GetCarrier(carrier)) {
    WriteHtmlNumberAttribute("istyle", mode.style);
    if (carrier == "SoftBank") WriteHtmlAttribute("mode", mode.name);
  }
  WriteHtmlValueAttribute(input.value.GetString().View());
  WriteHtmlTagEnd();
}

void WriteLinkBoxes(const FieldInput& input) {
  WriteTextBox(input, kAlphabet);
  if (!input.HasSwitch("Alias")) return;
  HValue text = input.record && !input.StartsAfresh()
                    ? GetHiddenFieldValue(*input.record, input.GetId())
                    : input.GetSetting("DefaultAlias");
  const HString name = HString::Formatted("%lu_Alias", input.GetId());
  // A form that was refused comes back as it was typed.
  if (const HProperty* sent = HCGIArgs::GetInstance().Find(name)) text = sent->value;
  WriteOutput(HString::Formatted("<br><input type=text name=\"%s\"", name).View());
  WriteHtmlNumberAttribute("maxlength", input.GetSetting("MaxLength").GetLong());
  WriteHtmlValueAttribute(text.GetString().View());
  WriteOutput("> ");
}

void WriteTextArea(const FieldInput& input) {
  const HString text = input.value.GetString();
  WriteOutput(HString::Formatted("<textarea name=%lu rows=\"5\" >", input.GetId()).View());
  // Browsers drop a line break behind the tag, which must not be the text's own.
  if (text.View().starts_with('\r') || text.View().starts_with('\n')) WriteOutput("\n");
  WriteHtmlEscaped(text.View());
  WriteHtmlEndTag("textarea");
}

void WriteNumberBox(const FieldInput& input) {
  const int32_t decimals = input.field.GetDecimals();
  const bool unit_leads = input.HasSwitch("UnitPos");
  if (unit_leads) WriteEscaped(input.GetSetting("Unit"));
  WriteHtmlInputWithName(HtmlInput::kText, "name", input.GetId());
  WriteHtmlNumberAttribute("size", 20);
  WriteHtmlNumberAttribute("maxlength", decimals > 0 ? 16 : 15);
  WriteOutput(" ");
  WriteOutput(GetNumberKeys());
  WriteHtmlValueAttribute(input.value.GetString().View());
  WriteHtmlTagEnd();
  if (!unit_leads) WriteEscaped(input.GetSetting("Unit"));
}

void WriteBox(HtmlInput kind, const HString& name, const HString& value, bool is_checked) {
  WriteHtmlInputTypeStart(kind);
  WriteHtmlAttribute("name", name.View());
  WriteHtmlValueAttribute(value.View());
  WriteHtmlChecked(is_checked);
  WriteHtmlTagEnd();
}

void WriteChoice(HtmlInput kind, const HString& name, const HString& choice, bool is_checked) {
  WriteOutput("<nobr>");
  WriteBox(kind, name, choice, is_checked);
  WriteHtmlEscaped(choice.View());
  WriteOutput("</nobr>\n");
}

void WriteCheckBox(const FieldInput& input) {
  WriteBox(HtmlInput::kCheckbox, HValue(input.GetId()).GetString(), "1",
           input.value.GetLong() != 0);
}

void WriteRadioButtons(const FieldInput& input) {
  for (const HValue& choice : ListOfferedChoices(input.field, input.value)) {
    WriteChoice(HtmlInput::kRadio, HValue(input.GetId()).GetString(), choice.GetString(),
                choice.GetString() == input.value.GetString());
  }
}

void WriteCheckBoxes(const FieldInput& input) {
  // "DefaultCheckAll" is the only value that is a number.
  const bool checks_all = input.value.GetType() == HValue::kLong && input.value.GetLong() != 0;
  HStringArray chosen;
  chosen.AddSplit(input.value.GetString().View(), ',');
  int32_t number = 0;
  for (const HValue& choice : ListOfferedChoices(input.field, input.value)) {
    WriteChoice(HtmlInput::kCheckbox, HString::Formatted("%lu-%ld", input.GetId(), ++number),
                choice.GetString(),
                checks_all || std::ranges::find(chosen, choice.GetString()) != chosen.end());
  }
}

void WriteSelect(const FieldInput& input) {
  WriteOutput(HString::Formatted("<select name=%lu>\n", input.GetId()).View());
  if (!input.value.IsEmpty()) WriteOption(input.value.GetString());
  WriteHtmlOption("", "--");
  for (const HValue& choice : ListValues(input.field.GetObject(HDBField::kOptions))) {
    WriteOption(choice.GetString());
  }
  WriteHtmlEndTag("select");
}

void WriteFileNames(const FieldInput& input) {
  if (!input.stored_record) return;
  for (HObject* file :
       ListMembers<HObject>(GetRecordFileItems(*input.stored_record, input.GetId()))) {
    WriteEscaped(file->GetProperty("FileName"));
    WriteOutput("<br>");
  }
}

void WriteRunningNumber(const FieldInput& input) {
  if (input.purpose == InputPurpose::kEdit && input.stored_record) {
    return WriteEscaped(input.stored_record->GetValueAt(input.GetId()));
  }
  WriteEscaped(input.GetSetting("Prefix"));
  WriteOutput("<b>*****</b>");
  WriteEscaped(input.GetSetting("Suffix"));
}

HValue NameLinkTarget(HDBFieldType type, const AppLinkTarget& target) {
  if (type == kAppAddress) {
    return target.is_readable ? target.object->GetProperty("LongName")
                              : "※この会社情報を閲覧する権限はありません。";
  }
  if (!target.is_readable) return "※このファイルを閲覧する権限はありません。";
  const HValue subject = target.object->GetProperty("Subject");
  return subject.IsEmpty() ? target.object->GetProperty("FileName") : subject;
}

void WriteLinkTarget(const FieldInput& input) {
  if (!input.stored_record) return;
  const HDBFieldType type = input.field.GetTypeCode();
  const AppLinkTarget target =
      GetAppLinkTarget(type, input.stored_record->GetValueAt(input.GetId()).GetDWord());
  if (!target.object) return;
  WriteEscaped(NameLinkTarget(type, target));
  WriteOutput("<br>");
}

void WriteMarkedText(const HString& text, const char* mark) {
  WriteOutput("<span>");
  WriteHtmlEscaped(text.View());
  WriteOutput(mark);
  WriteHtmlEndTag("span");
}

void WriteCount(const FieldInput& input) {
  WriteMarkedText(HString::Formatted("%ld名", input.value.GetLong()), "[時カウントボタン]");
}

void WriteFormula(const FieldInput& input, const char* mark) {
  const std::optional<HString> text = DescribeFormula(input.field);
  if (!text) return WriteOutput("<font size=\"+1\"><b>設定を確認してください</b></font>");
  if (!text->IsEmpty()) WriteMarkedText(*text, mark);
}

HValue ReadPlain(HDBField& field, const HValue&) {
  return HCGIArgs::GetInstance().GetValueByNumber(field.GetOID());
}

// Lists show even a day that does not exist, so that the user finds what to mend.
HValue ReadMoment(HDBField& field, const HValue&) {
  const HCGIArgs& form = HCGIArgs::GetInstance();
  const HString name = HValue(field.GetOID()).GetString();
  const bool is_typed = form.Find(HString("Text") + name);
  return is_typed ? ReadMomentArgument(field, form) : HScript::GetValue(name);
}

HValue ReadSpan(HDBField& field, const HValue&) {
  return ReadTimeSpanArguments(field, HCGIArgs::GetInstance());
}

HValue ReadChoices(HDBField& field, const HValue& stored) {
  return ReadCheckBoxArguments(field, HCGIArgs::GetInstance(), stored);
}

// How the value of a type is asked for, and how it is read back to be shown again.
struct Input {
  void (*write)(const FieldInput& input);
  HValue (*read)(HDBField& field, const HValue& stored) = ReadPlain;
};

constexpr Input kTextBox = {[](auto& input) { WriteTextBox(input, kJapanese); }};

constexpr ByFieldType<Input> kInputs({
    {kString, kTextBox},
    {kText, {WriteTextArea}},
    {kNumber, {WriteNumberBox}},
    {kURL, {WriteLinkBoxes}},
    {kBoolean, {WriteCheckBox}},
    {kRadio, {WriteRadioButtons}},
    {kSelect, {WriteSelect}},
    {kUser, {WriteUserSelect}},
    {kDate, {WriteDateInput, ReadMoment}},
    {kTime, {WriteTimeInput, ReadMoment}},
    {kDateTime, {WriteDateTimeInput, ReadMoment}},
    {kFile, {WriteFileNames}},
    {kImage, {[](auto& input) { WriteTextBox(input, kAlphabet); }}},
    {kCalc, {[](auto& input) { WriteFormula(input, "[自動計算]"); }}},
    {kNumbering, {WriteRunningNumber}},
    {kTimeSpan, {WriteSpanBoxes, ReadSpan}},
    {kTimeCalc, {[](auto& input) { WriteFormula(input, "[時間計算]"); }}},
    {kRelation, {[](auto&) {}}},  // it has no input
    {kAppAddress, {WriteLinkTarget}},
    {kAppFile, {WriteLinkTarget}},
    {kCountButton, {WriteCount}},
    {kCurTimeCalc, {[](auto& input) { WriteFormula(input, "[期間計算(現在日時)]"); }}},
    {kCheckBoxList, {WriteCheckBoxes, ReadChoices}},
});

const Input& GetInput(HDBField& field) {
  const Input* input = kInputs.Find(field.GetTypeCode());
  return input ? *input : kTextBox;
}

HValue ChooseValue(const FieldInput& input, const HValue& given) {
  if (input.purpose == InputPurpose::kAdd || input.purpose == InputPurpose::kPrefilled) {
    if (!given.IsEmpty()) return given;
    return input.GetSetting(input.field.GetTypeCode() == kCheckBoxList ? "DefaultCheckAll"
                                                                       : "Default");
  }
  if (!input.record) return HValue();
  if (input.StartsAfresh()) return input.GetSetting("Default");
  return given.IsEmpty() ? input.record->GetValueAt(input.GetId()) : given;
}

}  // namespace

uint32_t FieldInput::GetId() const { return field.GetOID(); }

HValue FieldInput::GetSetting(const char* key) const { return field.GetProperty(key); }

bool FieldInput::StartsAfresh() const {
  return purpose == InputPurpose::kReuse && !GetSetting("NotReuse").IsEmpty();
}

void WriteOption(const HString& text) { WriteHtmlOption(text.View(), text); }

void WriteFieldInput(const InputRequest& request) {
  FieldInput input{.field = request.field,
                   .purpose = request.purpose,
                   .stored_record = request.record,
                   .record = request.record,
                   .is_from_draft = HCGIArgs::GetInstance().Has("DR"),
                   .value = {}};
  HTarget* draft = input.is_from_draft ? GetDBDataSystem().GetRequestDraft(false) : nullptr;
  if (draft) input.record = FindChild<HRecord>(*draft, "Record");
  input.value =
      GetShownValue(input.field, draft && input.record ? input.record->GetValueAt(input.GetId())
                                                       : ChooseValue(input, request.value));

  GetInput(input.field).write(input);
}

HValue ReadSentInput(HDBField& field, const HValue& stored) {
  return GetInput(field).read(field, stored);
}

}  // namespace dbapp
