#include "commands/db/time_inputs.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/text/date_text.h"
#include "dbapp/core/text/span_text.h"
#include "server/html/html_writer.h"
#include "server/response.h"
#include "server/sent_arguments.h"
#include "server/system.h"

namespace dbapp {
namespace {

bool IsForNewRecord(const FieldInput& input) {
  const bool keeps_value = input.purpose == InputPurpose::kEdit ||
                           (input.purpose == InputPurpose::kReuse && !input.StartsAfresh());
  return !input.is_from_draft && !keeps_value;
}

HValue ChooseMoment(const FieldInput& input) {
  if (!IsForNewRecord(input)) return input.value;
  if (input.HasSwitch("Current")) return GetCurrentSystem().GetRequestDateTime();
  return input.field.GetTypeCode() == HDBFieldType::kTime ? HValue() : input.value;
}

void WriteDateSelects(const FieldInput& input, const HDate& date) {
  WriteYearSelect(HValue(input.GetId()).GetString().View(), date, /*empty_entry=*/true,
                  DateFieldStartYear(input.GetSetting("StartYear")),
                  DateFieldEndYear(input.GetSetting("EndYear")));
}

void WriteTimeSelects(const FieldInput& input, const HTime& time) {
  WriteHourMinuteSelects(HValue(input.GetId()).GetString().View(), time, /*empty_entry=*/true,
                         /*hour_option=*/0, /*minute_option=*/0, /*attributes=*/{},
                         input.HasSwitch("Second"));
}

// What was typed and refused as no date comes back to be mended.
void WriteMomentBox(const FieldInput& input, const HString& text) {
  const HString name = HString::Formatted("Text%lu", input.GetId());
  WriteOutput(HString::Formatted("<input type=text name=\"%s\" size=25 maxlength=20", name).View());
  const HString typed = GetSent(name.GetText()).GetString();
  if (!text.IsEmpty()) {
    WriteHtmlValueAttribute(text.View());
  } else if (!DBValueFromText(typed.View(), input.field.GetTypeCode(), OnBadText::kAnswerNothing)) {
    WriteHtmlValueAttribute(typed.View());
  }
  WriteOutput(">\n");
}

// As the hint beside the box has it, with two digits for the hour.
HString FormatMomentInput(const HDateTime& moment, bool has_seconds) {
  const HTime& time = moment.time;
  const HString text =
      HString::Formatted("%s %02d:%02d", DBFormatDateText(moment.date), time.hour, time.minute);
  return has_seconds ? HString::Formatted("%s:%02d", text, time.second) : text;
}

// In the order of kTimeUnits.
constexpr struct {
  int32_t most_digits;
  const char* label;
} kSpanBoxes[] = {{5, "日"}, {6, "時間"}, {8, "分"}, {10, "秒"}};

}  // namespace

void WriteDateInput(const FieldInput& input) {
  const HDate date = ChooseMoment(input).GetDate();
  if (input.HasSwitch("Text")) {
    WriteMomentBox(input, date.IsValid() ? DBFormatDateText(date) : "");
  } else {
    WriteDateSelects(input, date);
  }
  WriteOutput("\n");
}

void WriteTimeInput(const FieldInput& input) {
  WriteTimeSelects(input, ChooseMoment(input).GetTime());
  WriteOutput("\n");
}

void WriteDateTimeInput(const FieldInput& input) {
  const HDateTime moment = ChooseMoment(input).GetDateTime();
  if (input.HasSwitch("Text")) {
    const bool has_seconds = input.HasSwitch("Second");
    WriteMomentBox(input, moment.IsValid() ? FormatMomentInput(moment, has_seconds) : "");
    WriteOutput(has_seconds ? " (yyyy/mm/dd hh:mm:ss)\n" : " (yyyy/mm/dd hh:mm)\n");
  } else {
    WriteDateSelects(input, moment.date);
    WriteTimeSelects(input, moment.time);
  }
  WriteOutput("\n");
}

void WriteSpanBoxes(const FieldInput& input) {
  const TimeSpanUnits offered = TimeSpanUnits::Of(input.field);
  int32_t rest = input.value.GetLong();
  for (size_t place = 0; place < std::size(kTimeUnits); ++place) {
    const TimeUnit& unit = kTimeUnits[place];
    if (!(offered.*unit.is_chosen)) continue;
    WriteHtmlInputTypeStart(HtmlInput::kText);
    WriteHtmlAttribute("name", HString::Formatted("%lu_%s", input.GetId(), unit.name).View());
    if (!input.value.IsEmpty()) WriteHtmlValueAttribute(std::to_string(rest / unit.seconds));
    WriteHtmlNumberAttribute("size", 10);
    WriteHtmlNumberAttribute("maxlength", kSpanBoxes[place].most_digits);
    WriteHtmlNumberAttribute("istyle", 4);
    WriteHtmlAttribute("inputmode", "numeric");
    WriteHtmlTagEnd();
    WriteOutput(kSpanBoxes[place].label);
    WriteOutput("&nbsp;");
    rest %= unit.seconds;
  }
}

}  // namespace dbapp
