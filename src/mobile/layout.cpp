#include "mobile/layout.h"

#include "dbapp/core/text/span_text.h"
#include "foundation/request_context.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/date_format.h"
#include "foundation/values/named_table.h"
#include "foundation/values/vector.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"
#include "server/html/html_writer.h"
#include "server/mime_types.h"
#include "server/mobile_user_agent.h"
#include "server/named_objects.h"
#include "server/response.h"
#include "server/server.h"
#include "server/system.h"

namespace {

constexpr const char* kMakerName = "タルベクス";

// Years that a time stamp can hold.
constexpr int32_t kFirstYear = 1970;
constexpr int32_t kLastYear = 2037;

bool IsSet(const HValue& flag) { return flag.GetLong() != 0; }

HValue GetTimeString(const HArgs& arguments) {
  const HValue& value = arguments[0];
  const bool has_moment =
      value.GetType() == HValue::kDateTime || value.GetType() == HValue::kTimeStamp;
  const HDateTime moment = value.GetDateTime();
  if (!has_moment || !moment.IsValid()) return HValue();
  const HDate& date = moment.date;
  const HDate today = GetCurrentSystem().GetRequestDate();
  if (!IsSet(arguments[1]) || date.year < kFirstYear || date.year > kLastYear) {
    return HString::Formatted("%d/%d/%d %d:%02d", date.year, date.month, date.day, moment.time.hour,
                              moment.time.minute);
  }
  if (date.year != today.year) {
    return HString::Formatted("%d/%d/%d", date.year, date.month, date.day);
  }
  if (date != today) return HString::Formatted("%d/%d", date.month, date.day);
  return HString::Formatted("%d:%02d", moment.time.hour, moment.time.minute);
}

// The answer is markup, which pages write as it is.
HValue GetUserString(const HArgs& arguments) {
  HString name = EscapeHtmlText(arguments[0].GetString());
  const HString secondary = EscapeHtmlText(arguments[1].GetString());
  if (arguments.GetCount() < 2 || name.IsEmpty()) return HValue();
  if (IsSet(arguments[2])) name = HString::Formatted("<b>%s</b>", name);
  return secondary.IsEmpty() ? name : HString::Formatted("%s （%s）", name, secondary);
}

HCollection* GetGroups() { return AsCollection(GetCurrentSystem().GetObject("Groups")); }

// The groups that the logged-in user belongs to.
HCollection* GetOwnGroups() {
  HTarget* user = GetCurrentLoginUser();
  return user ? AsCollection(user->GetRelation("Groups")) : nullptr;
}

HObject* GetPrimaryGroup() {
  HTarget* user = GetCurrentLoginUser();
  return user ? user->GetRelation("Group") : nullptr;
}

HValue OptionGroup(const HArgs& arguments) {
  HCollection* groups = GetGroups();
  HCollection* own_groups = GetOwnGroups();
  if (arguments[0].GetString().CompareNoCase("Creator") != 0 || !groups || !own_groups) {
    return HValue();
  }
  const HObject* selected = FindCollectionItemByName(groups, arguments[1].GetString());
  if (!selected || !own_groups->ContainsOID(selected->GetOID())) selected = GetPrimaryGroup();
  for (HListWalk walk(groups); HObject* group = walk.Next();) {
    if (!own_groups->ContainsOID(group->GetOID())) continue;
    WriteHtmlOption(group->GetProperty("Name").GetString(), nullptr, group == selected);
  }
  return HValue();
}

HObject* FindFirstGroup() {
  if (HObject* primary = GetPrimaryGroup()) return primary;
  HTarget* user = GetCurrentLoginUser();
  HCollection* personal = user ? AsCollection(user->GetObject("MyGroups")) : nullptr;
  if (personal && !personal->IsEmpty()) return personal->GetHead();
  HCollection* groups = GetGroups();
  if (!groups) return nullptr;
  if (HCollection* own_groups = GetOwnGroups()) {
    for (HListWalk walk(groups); HObject* group = walk.Next();) {
      if (own_groups->ContainsOID(group->GetOID())) return group;
    }
  }
  return groups->GetHead();
}

HValue GetFirstGroupID(const HArgs&) {
  const HObject* group = FindFirstGroup();
  return group ? HValue(group->GetOID()) : HValue();
}

// Both fields need their name and settings, and their attributes are a text if they are given.
bool AreFieldArguments(const HArgs& arguments) {
  const HValue::Type name = arguments[0].GetType();
  return arguments.GetCount() >= 5 && (name == HValue::kString || name == HValue::kLong) &&
         (arguments.GetCount() < 7 || arguments[6].GetType() == HValue::kString);
}

HValue WriteDateField(const HArgs& arguments) {
  if (!AreFieldArguments(arguments)) return HValue();
  WriteYearSelect(arguments[0].GetString(), arguments[1].GetDate(), IsSet(arguments[2]),
                  arguments[3].GetLong(), arguments[4].GetLong(), arguments[6].View());
  WriteOutput(arguments[5].GetString());
  return HValue();
}

HValue WriteTimeField(const HArgs& arguments) {
  if (!AreFieldArguments(arguments)) return HValue();
  WriteHourMinuteSelects(arguments[0].GetString(), arguments[1].GetTime(), IsSet(arguments[2]),
                         arguments[3].GetLong(), arguments[4].GetLong(), arguments[6].View(),
                         IsSet(arguments[7]));
  WriteOutput(arguments[5].GetString());
  return HValue();
}

// A value without a date or time writes nothing.
HValue WriteDateValue(const HArgs& arguments) {
  const HDate date = arguments[0].GetDate();
  if (date != HDate()) WriteFormattedDate(date, arguments[1].View());
  return HValue();
}

HValue WriteTimeSpanValue(const HArgs& arguments) {
  const TimeSpanUnits units{IsSet(arguments[2]), IsSet(arguments[3]), IsSet(arguments[4]),
                            IsSet(arguments[5])};
  if (arguments[0].IsEmpty()) return HValue();
  GetRequestContext().WriteOutput(
      DBFormatTimeSpanViewText(arguments[0].GetLong(), arguments[1].View(), units));
  return HValue();
}

HValue WriteDateSpanValue(const HArgs& arguments) {
  const DateSpanUnits units{IsSet(arguments[2]), IsSet(arguments[3]), IsSet(arguments[4])};
  if (arguments[0].IsEmpty()) return HValue();
  GetRequestContext().WriteOutput(
      DBFormatDateSpanViewText(arguments[0].GetLong(), arguments[1].View(), units));
  return HValue();
}

HValue WriteTimeValue(const HArgs& arguments) {
  const HTime time = arguments[0].GetTime();
  if (time != HTime()) WriteFormattedTime(time, arguments[1].View(), IsSet(arguments[2]));
  return HValue();
}

HValue WriteDateTimeValue(const HArgs& arguments) {
  const HDateTime moment = arguments[0].GetDateTime();
  if (moment.date != HDate()) {
    WriteFormattedDateTime(moment, arguments[1].View(), IsSet(arguments[2]));
  }
  return HValue();
}

HValue WriteFileLink(const HArgs& arguments) {
  const HString name = arguments[0].GetString();
  HMIMEFile type;
  type.SetFileName(name);
  HString query =
      HString::Formatted("%s&notimecard=1&type=%s&subtype=%s&ct=1", arguments[1].GetString(),
                         type.GetMainType(), type.GetSubType());
  if (!type.GetExtension().IsEmpty()) query.AppendFormat("&ext=.%s", type.GetExtension());

  WriteOutput("<a href=\"");
  WriteOutput(GetCurrentServer().GetProgramName());
  WriteOutput("/");
  WriteHtmlEscaped(MakeUrlFileName(name, false));
  WriteOutput("?");
  WriteHtmlEscaped(query, false);
  WriteOutput("\">");
  const HString text = arguments[3].GetString();
  if (text.IsEmpty()) {
    WriteHtmlEscaped(name);
  } else {
    WriteOutput(text);
  }
  WriteOutput("</a>");
  if (!name.IsEmpty() && !IsSet(arguments[2])) {
    WriteOutput(HString::Formatted(" (%s)", type.GetType()));
  }
  return HValue();
}

// The section of the settings that holds the phone's pictures.
HString GetEmojiSection() {
  HMobileUserAgent& user_agent = GetMobileUserAgent();
  HString carrier;
  if (!user_agent.GetCarrier(carrier)) return "unknown";
  if (carrier != "SoftBank") return carrier;
  HString phone;
  user_agent.MatchSection(HMobileUserAgent::Section::kCellular, phone);
  const bool has_own_codes = phone == "SoftBank01" || phone == "SoftBank90";
  return has_own_codes ? "SoftBank" : "SoftBankNCR";
}

HValue WriteEmoji(const HArgs& arguments) {
  const HString name = arguments[0].GetString();
  if (name.IsEmpty()) return HValue();
  HMobileUserAgent& user_agent = GetMobileUserAgent();
  const HString section = GetEmojiSection();
  const bool allows_markup = arguments.GetCount() > 1 && !IsSet(arguments[1]);
  HString emoji;
  bool found = user_agent.GetSetting(section, name, emoji);
  if (!found || (emoji.GetFirstChar() == '<' && !allows_markup)) {
    found = user_agent.GetSetting("unknown", name, emoji);
  }
  if (found) {
    emoji.Replace("&&image&&", HString::Formatted("%s.gif", name).GetText());
    WriteOutput(emoji);
  } else {
    WriteOutput(arguments[2].GetString());
  }
  return HValue();
}

HValue WriteAccesskey(const HArgs& arguments) {
  const HString key = arguments[0].GetString();
  HString carrier, attribute;
  if (!key.IsEmpty() && GetMobileUserAgent().GetCarrier(carrier) &&
      GetMobileUserAgent().GetSetting("accesskey", carrier, attribute) &&
      attribute.Replace("&&word&&", key) > 0) {
    WriteOutput(attribute);
  }
  return HValue();
}

constexpr Named<HValue (*)(const HArgs&)> kMethods[] = {
    {"GetTimeString", GetTimeString},
    {"GetUserString", GetUserString},
    {"OptionGroup", OptionGroup},
    {"GetFirstGroupID", GetFirstGroupID},
    {"DateField", WriteDateField},
    {"TimeField", WriteTimeField},
    {"DateValue", WriteDateValue},
    {"TimeValue", WriteTimeValue},
    {"TimeSpanValue", WriteTimeSpanValue},
    {"DateSpanValue", WriteDateSpanValue},
    {"DateTimeValue", WriteDateTimeValue},
    {"ViewImage", WriteFileLink},
    {"GetEmoji", WriteEmoji},
    {"GetAccesskey", WriteAccesskey},
};

}  // namespace

HValue HMobileLayout::GetProperty(const char* name) {
  if (!name) return HValue();
  if (IsSameName(name, "Tarvex") || IsSameName(name, "TarvexSup")) return kMakerName;
  HString carrier;
  if (IsSameName(name, "GetCarrier") && GetMobileUserAgent().GetCarrier(carrier)) return carrier;
  return HValue();
}

HValue HMobileLayout::CallMethod(const char* name, const HArgs& arguments) {
  const auto* method = FindNamed(kMethods, name);
  return method ? (*method)(arguments) : HValue();
}
