/*
 * Gives the schedule tests their common ground: short ways to write dates, times and rules, and a
 * fixture that installs a site with four users and adds two rooms. The static functions of the
 * fixture work inside a running request, while those that take an account open a request of their
 * own. Tests therefore use Add within site.Post and Enter outside it.
 */
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "apps/schedule/calendar/days.h"
#include "apps/schedule/calendar/shared_calendar.h"
#include "apps/schedule/events/entering.h"
#include "apps/schedule/limits.h"
#include "apps/schedule/stored_data.h"
#include "server/arguments.h"
#include "server/stored.h"
#include "support/installation.h"
#include "system/data_system.h"

using namespace schedule;
using namespace CalendarLogic;
using testing::ElementsAre;
using testing::IsEmpty;
using Rule = CalendarRepeatRule;
using Texts = std::vector<std::string>;

// GoogleTest calls these to show such values when an expectation fails.
inline void PrintTo(const HDate& day, std::ostream* out) { *out << HValue(day).GetString(); }
inline void PrintTo(const HValue& value, std::ostream* out) { *out << value.GetString(); }

// A day of May 2024, whose first is a Wednesday, or so many days into that month.
inline HDate May(int32_t day) { return DaysLater({2024, 4, 30}, day); }

inline EventTimes At(const HDate& day, HTime start = {}, HTime end = {}) {
  return EventTimes::OnDay(day, start, end);
}
// The arguments come in another order than the fields of the series. Without a limit the series
// has no end. Without hours it lasts from 9:00 to 10:00, so a series that has no time needs empty
// hours passed explicitly.
inline EventTimes Every(Rule rule, const HDate& first, const HDate& limit = {},
                        HTime start = {9, 0}, HTime end = {10, 0}) {
  return EventTimes::Repeating({first, limit, rule}, start, end);
}

inline std::string Text(const HValue& value) { return value.GetString().GetText(); }
// Also shows what the tested code has set during the request, such as the ErrorFID of a double
// booking.
inline HValue Sent(const char* name) { return HCGIArgs::GetInstance().GetValue(name); }

// One line for each step of a page's walk: those properties, joined by blanks.
inline Texts Walk(HObject* list, std::initializer_list<const char*> properties) {
  Texts lines;
  for (HIterator* walk = AsCollection(list)->GetIterator(); walk->HasNext();) {
    HObject* entry = walk->Next();
    std::string& line = lines.emplace_back();
    for (const char* name : properties) {
      // Compares the addresses and not the words, to leave out the blank before the first
      // property.
      line += (name == *properties.begin() ? "" : " ") + Text(entry->GetProperty(name));
    }
  }
  return lines;
}

// A company with two rooms, in which private events and repeated bookings are allowed, at 8:00 on
// the first of May 2024.
class ScheduleTest : public testing::Test {
 protected:
  ScheduleTest() {
    site.SetTime({2024, 5, 1, 8, 0});
    Administer([&] {
      room = AddFacility("Room");
      hall = AddFacility("Hall");
      Set(kAllowsPrivate, 1);
      Set(kAllowsRepeatedBookings, 1);
    });
  }

  static uint32_t AddFacility(const char* name) {
    HTarget& facility = AddMember(GetFacilities());
    facility.SetPropertyText("Name", name);
    return facility.GetOID();
  }
  static void Set(const char* setting, int32_t value) {
    GetCalendarRoot().SetPropertyLong(setting, value);
  }
  // Lets only these have that level on a schedule.
  static void Restrict(uint32_t id, std::initializer_list<std::pair<uint32_t, int32_t>> levels) {
    // The level for All is set to 0 first; the listed ids, written as text keys, then get their
    // own levels.
    HProperties settings;
    settings.SetValue("All", 0);
    for (const auto& [who, level] : levels) settings.SetValue(HValue(who).GetString(), level);
    StoreUserAccess(id, settings);
  }
  void Administer(const std::function<void()>& work) {
    site.Post("", [&] {
      HQXDataSystem::GetInstance().SetStoreMode("Plexon", 2);
      work();
    });
  }

  // Within a request.
  static uint32_t Add(const char* title, const EventTimes& when, const Members& members,
                      bool is_private = false) {
    const EventContent content = {{.detail = title, .is_private = is_private}, members};
    return when.IsRegular() ? EntryRegularEvent(when, content) : EntryNormalEvent(when, content);
  }
  static Texts TitlesOn(const HDate& day) {
    Texts titles;
    for (const HCalendarItem& entry : GetSharedCalendarMap().ListDay(day)) {
      titles.push_back(Text(FindStoredEvent(entry.oid)->GetTitle()));
    }
    return titles;
  }
  static uint32_t Upload(const char* name, const std::string& bytes = "bytes") {
    AddUpload("File", name, bytes);
    return CallCommand("Util", "Upload").GetDWord();
  }

  // As a request of its own.
  uint32_t Enter(const char* account, const char* title, const EventTimes& when,
                 const Members& members, bool is_private = false) {
    return site.Post(account, [&] { return Add(title, when, members, is_private); });
  }
  // An error ends the whole request here. ErrorOf used inside the work catches it earlier, and the
  // request can go on.
  int32_t ErrorAs(const char* account, const std::function<void()>& work) {
    return ErrorOf([&] { site.Post(account, work); });
  }
  HValue Call(const char* account, const char* method, const std::string& form,
              std::initializer_list<HValue> arguments = {}) {
    // The form is read as a page would send it, so a plus becomes a blank: until+3 arrives as
    // "until 3".
    return site.Post(account, [&] {
      AddArguments(form);
      return CallCommand("Calendar", method, arguments);
    });
  }

  // Must stay before the ids: members are initialised in the order of their declaration, and the
  // ids ask the site.
  Installation site{ListUsers({"taro Sales", "hanako Sales", "jiro", "ken"})};
  const uint32_t taro = site.GetUserId("taro");
  const uint32_t hanako = site.GetUserId("hanako");
  const uint32_t jiro = site.GetUserId("jiro");
  const uint32_t ken = site.GetUserId("ken");
  const uint32_t sales = site.GetGroupId("Sales");
  uint32_t room = 0;
  uint32_t hall = 0;
};
