#include "foundation/values/date_format.h"

#include <algorithm>

#include "foundation/request_context.h"
#include "foundation/text/text_functions.h"

namespace {

struct Era {
  HDate first_day;
  const char* name;
  const char* initial;
};

constexpr Era kEras[] = {
    {{2019, 5, 1}, "令和", "R"},  {{1989, 1, 8}, "平成", "H"}, {{1926, 12, 25}, "昭和", "S"},
    {{1912, 7, 30}, "大正", "T"}, {{1868, 9, 8}, "明治", "M"},
};

// A form is text with letters for the fields: Y, M and D for the date, E for the year with the
// era's name and I with its initial; h and H for the hour of 24 and of 12, m, [s] with what belongs
// to the seconds, P for AM or PM and J for their Japanese names.
struct Form {
  std::string_view code;
  std::string_view text;
};

constexpr Form kDateForms[] = {
    {"", "Y/M/D"},          {"nmd", "M/D"},      {"y", "Y"},          {"ym", "Y/M"},
    {"ymdjp", "Y年M月D日"}, {"ymnjp", "Y年M月"}, {"nmdjp", "M月D日"}, {"nmnjp", "M月"},
    {"emdjp", "E年M月D日"}, {"emnjp", "E年M月"}, {"emddt", "I.M.D"},
};

constexpr Form kTimeForms[] = {
    {"", "h:m[:s]"},
    {"12", "H:m[:s] P"},
    {"24jp", "h時m分[s秒]"},
    {"12jp", "JH時m分[s秒]"},
};

constexpr Form kDateTimeForms[] = {
    {"", "Y/M/D h:m[:s]"},
    {"12", "Y/M/D H:m[:s] P"},
    {"24emdjp", "E年M月D日 h時m分[s秒]"},
    {"12emdjp", "E年M月D日 JH時m分[s秒]"},
    {"24ymdjp", "Y年M月D日 h時m分[s秒]"},
    {"12ymdjp", "Y年M月D日 JH時m分[s秒]"},
    {"24nmdjp", "M月D日 h時m分[s秒]"},
    {"12nmdjp", "M月D日 JH時m分[s秒]"},
    {"y", "Y"},
    {"ym", "Y/M"},
    {"ymd", "Y/M/D"},
};

// The first form is for every code that is not listed.
template <size_t Count>
std::string_view FindForm(const Form (&forms)[Count], std::string_view code) {
  const Form* form = std::ranges::find(forms, code, &Form::code);
  return (form == std::end(forms) ? forms : form)->text;
}

void AppendForm(HString& out, std::string_view form, const HDateTime& moment, bool with_seconds) {
  const auto& [date, time] = moment;
  for (size_t i = 0; i < form.size(); ++i) {
    switch (form[i]) {
      case 'Y':
        out.AppendFormat("%d", date.year);
        break;
      case 'M':
        out.AppendFormat("%d", date.month);
        break;
      case 'D':
        out.AppendFormat("%d", date.day);
        break;
      case 'E':
      case 'I':
        DateFormatter::AppendEraYear(out, date, form[i] == 'E');
        break;
      case 'h':
        out.AppendFormat("%d", time.hour);
        break;
      case 'H':
        out.AppendFormat("%d", time.hour % 12 == 0 ? 12 : time.hour % 12);
        break;
      case 'm':
        out.AppendFormat("%02d", time.minute);
        break;
      case 's':
        out.AppendFormat("%02d", time.second);
        break;
      case '[':
        if (!with_seconds) i = form.find(']', i);
        break;
      case ']':
        break;
      case 'P':
        AppendAmPm(out, time, "AM", "PM");
        break;
      case 'J':
        AppendAmPm(out, time, "午前", "午後");
        break;
      default:
        out += form.substr(i, 1);
    }
  }
}

}  // namespace

void DateFormatter::FormatDate(HString& out, const HDate& date, std::string_view code) {
  AppendForm(out, FindForm(kDateForms, code), HDateTime(date, HTime()), false);
}

void DateFormatter::FormatTime(HString& out, const HTime& time, std::string_view code,
                               bool with_seconds) {
  AppendForm(out, FindForm(kTimeForms, code), HDateTime(HDate(), time), with_seconds);
}

void DateFormatter::FormatDateTime(HString& out, const HDateTime& moment, std::string_view code,
                                   bool with_seconds) {
  AppendForm(out, FindForm(kDateTimeForms, code), moment, with_seconds);
}

void DateFormatter::AppendEraYear(HString& out, const HDate& date, bool with_name) {
  const Era* era = std::ranges::find_if(kEras, [&](const Era& e) { return e.first_day <= date; });
  if (era == std::end(kEras)) {
    out.AppendFormat("%d", date.year);
    return;
  }
  const int32_t year = date.year - era->first_day.year + 1;
  out += with_name ? era->name : era->initial;
  if (with_name && year == 1) {
    out += "元";
  } else {
    out.AppendFormat("%d", year);
  }
}

void WriteFormattedDate(const HDate& date, std::string_view code) {
  HString text;
  DateFormatter::FormatDate(text, date, code);
  GetRequestContext().WriteOutput(text);
}

void WriteFormattedTime(const HTime& time, std::string_view code, bool with_seconds) {
  HString text;
  DateFormatter::FormatTime(text, time, code, with_seconds);
  GetRequestContext().WriteOutput(text);
}

void WriteFormattedDateTime(const HDateTime& moment, std::string_view code, bool with_seconds) {
  HString text;
  DateFormatter::FormatDateTime(text, moment, code, with_seconds);
  GetRequestContext().WriteOutput(text);
}
