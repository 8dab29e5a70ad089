#include "system/unreached/top_page.h"

#include <algorithm>
#include <span>

#include "foundation/values/named_table.h"

namespace {

constexpr std::string_view kColumns[] = {"Top", "Left", "Middle", "Right"};

constexpr std::string_view kPortletTypes[] = {
    "WhatsNew",    "Link",     "Search",        "Calendar", "Biz",
    "BizPersonal", "MyFolder", "Mail",          "Schedule", "SchedulePersonWeek",
    "ScheduleDay", "Where",    "WherePersonal", "TimeCard", "ToDo",
    "Bulletin",    "File",     "Address",       "UserList", "WorkFlow",
    "Report",      "Project",  "Notify",        "Custom",   "Library"};

bool IsAmong(std::span<const std::string_view> names, std::string_view name) {
  return std::ranges::any_of(names,
                             [name](std::string_view each) { return IsSameName(each, name); });
}

}  // namespace

bool IsTopPageColumnName(std::string_view name) { return IsAmong(kColumns, name); }

bool IsTopPagePortletType(std::string_view name) { return IsAmong(kPortletTypes, name); }
