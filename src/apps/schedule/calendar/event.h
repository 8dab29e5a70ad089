#pragma once

#include <cstdint>

#include "apps/schedule/members.h"
#include "objectdb/model/target.h"

// An event: its texts, members, flags and stamps. Its dates lie in the calendar.
class HCalendarEvent : public HTarget {
 public:
  static constexpr char kClassName[] = "CalendarEvent";

  // The title is an entry of the event menu, with its kind and colour, and what the user typed.
  static constexpr char kMenuName[] = "Event";
  static constexpr char kMenuType[] = "EventMenuType";
  static constexpr char kMenuColor[] = "BgColor";
  static constexpr char kDetail[] = "Detail";
  static constexpr char kMemo[] = "Memo";
  static constexpr char kPrivate[] = "Private";
  static constexpr char kBanner[] = "Banner";
  static constexpr char kCompanyId[] = "CompanyID";
  static constexpr char kReportId[] = "ReportID";
  // The time of the last change, comments included.
  static constexpr char kVersion[] = "Version";
  // Lists of values: ids, and the names of people from outside.
  static constexpr char kUsers[] = "Users";
  static constexpr char kFacilities[] = "Facilities";
  static constexpr char kPartners[] = "Partners";
  // One of several candidates for a date tells its day, the ids of all, and whether each of them
  // has a facility of its own.
  static constexpr char kTemporary[] = "Temporary";
  static constexpr char kCandidateDate[] = "Date";
  static constexpr char kCandidates[] = "TempEvents";
  static constexpr char kSearchType[] = "SearchType";
  static constexpr char kByFacility[] = "sor";
  // Where its comments lie: the number of a message store, and the id of the thread there.
  static constexpr char kThreadStore[] = "FollowDBID";
  static constexpr char kThreadId[] = "EventFollowID";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }

  // Also "Title", "LineMemo" (the memo as one line), "MembersCount", "Shared" ("+" for more than
  // one member) and "TempMark".
  HValue GetProperty(const char* name) override;

  HString GetTitle();
  HString GetText(const char* key) { return HTarget::GetProperty(key).GetString(); }
  uint32_t GetNumber(const char* key) { return HTarget::GetProperty(key).GetDWord(); }
  uint32_t GetCreatorId() { return GetNumber("UID"); }
  bool IsPrivate() { return GetNumber(kPrivate) != 0; }
  bool IsBanner() { return GetNumber(kBanner) != 0; }
  bool IsTemporary() { return GetNumber(kTemporary) != 0; }

  // Null without that list.
  HVector* FindList(const char* name) { return AsVector(GetObject(name)); }
  // By his own id; the groups that take part are not looked into.
  bool HasUser(uint32_t id) { return Lists(kUsers, id); }
  bool HasFacility(uint32_t id) { return Lists(kFacilities, id); }
  schedule::Members GetMembers();

  // Notes the login user as the one who changed it last.
  void StampChange();

 private:
  bool Lists(const char* list, uint32_t id);
};

schedule::Ids GetEventUserIds(HCalendarEvent& event);
schedule::Ids GetEventFacilityIds(HCalendarEvent& event);

namespace schedule {

// The event of that id in the store; null when there is none.
HCalendarEvent* LoadEvent(HDatabase& store, uint32_t id);
// The event itself, or the one that a wrapper shows; null for anything else.
HCalendarEvent* AsEvent(HObject* object);

}  // namespace schedule
