#include "apps/schedule/calendar/title_line.h"

#include "apps/schedule/calendar/event.h"
#include "apps/schedule/calendar/event_times.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/vector.h"
#include "server/arguments.h"
#include "server/html/html_writer.h"
#include "server/server.h"
#include "server/system.h"
#include "system/login_user.h"

namespace schedule {
namespace {

enum Argument : int32_t {
  kId,
  kGroupId,
  kDate,
  kBaseDate,
  kTp,
  kBp,
  kSp,
  kLineBreak,
  kFont,
  kHideTime,
  kLongTitle,
  kTemporaryAttributes,
};

bool MayRead(HCalendarEvent& event, uint32_t shown_id) {
  if (!event.IsPrivate() || !event.FindList(HCalendarEvent::kUsers)) return true;
  const uint32_t reader = FindLoginId();
  return event.HasUser(reader) || event.GetCreatorId() == reader || IsInGroup(shown_id, reader);
}

HString MakeLinkStart(HCalendarEvent& event, const HArgs& arguments) {
  HString link = "<a href=\"";
  link += MakeEscapedHtml(GetCurrentServer().GetScriptAddress());
  link += "?page=CalendarView";
  const auto add = [&](const char* name, const HValue& value) {
    link.AppendFormat("&%s=%s", name, MakeUrlFileName(value.GetString(), true));
  };
  add("id", arguments[kId]);
  add("gid", arguments[kGroupId]);
  add("date", arguments[kDate]);
  add("eid", event.GetOID());
  for (const auto& [name, argument] : {std::pair{"tp", kTp}, {"bp", kBp}, {"sp", kSp}}) {
    if (!arguments[argument].IsEmpty()) add(name, arguments[argument]);
  }
  add("bdate", arguments[kBaseDate]);
  // Phones carry their session in every link.
  const char* session = GetCurrentSystem().GetSessionCookieName();
  if (const HValue id = HCGIArgs::GetInstance().GetValue(session); !id.IsEmpty()) add(session, id);
  const HString attributes = arguments[kTemporaryAttributes].GetString();
  return link + "\" " +
         (event.IsTemporary() && !attributes.IsEmpty() ? attributes : "class=event") + ">";
}

HString MakeTitle(const HCalendarItem& entry, HCalendarEvent& event, const HArgs& arguments) {
  const char* key = arguments[kLongTitle].IsEmpty() ? "Title" : "LongTitle";
  HString title = MakeEscapedHtml(event.GetProperty(key).GetString());
  if (entry.IsRegular()) title += "*";
  return title + event.GetProperty("Shared").GetString();
}

HString InFont(const HString& attributes, const HString& markup) {
  return attributes.IsEmpty() ? markup : HString("<font ") + attributes + ">" + markup + "</font>";
}

}  // namespace

HString MakeTitleLine(const HCalendarItem& entry, HCalendarEvent& event, const HString& time_text,
                      const TitleMarks& marks, const HArgs& arguments) {
  if (arguments.GetCount() <= kBaseDate) return HString();
  const bool shows_time = entry.HasStartTime() && arguments[kHideTime].IsEmpty();
  const HString time = shows_time ? time_text : HString();
  const HString privacy = event.IsPrivate() ? InFont("size=\"-1\"", marks.privacy) : HString();
  const HString font = arguments[kFont].GetString();

  HString line = entry.lane != 0 ? InFont("color=\"red\"", marks.conflict) : HString();
  if (MayRead(event, arguments[kId].GetDWord())) {
    if (!entry.HasStartTime()) line += "<li>";
    line += MakeLinkStart(event, arguments);
    line += InFont(font, time + MakeTitle(entry, event, arguments) + privacy) + "</a>";
  } else if (!entry.HasStartTime()) {
    return line;
  } else if (shows_time) {
    line += InFont(font, time + privacy);
  }
  return arguments[kLineBreak].GetLong() != 0 ? line + "<br>" : line;
}

}  // namespace schedule
