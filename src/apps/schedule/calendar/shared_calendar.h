#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "apps/schedule/calendar/banner_collection.h"
#include "apps/schedule/calendar/calendar_map.h"
#include "apps/schedule/calendar/day_members.h"
#include "apps/schedule/calendar/search_collection.h"
#include "apps/schedule/calendar/title_line.h"
#include "apps/schedule/members.h"

// The calendar of the whole company. It narrows its days to somebody's events, searches them, lays
// out banners, and books no facility twice.
//
// A page says what it wants before it seeks a day; none of this is stored:
//
//   SID                 the user, group or facility whose events are listed
//   LID, NoPrivate      see Selection; setting the second to anything but 1 clears the first
//   MultiSearch         lists instead the events of those in the children "UIDs" and "FIDs"
//   SearchText          Seek answers the search collection; with SearchSetDate, SearchEndDate,
//                       SearchFrom, SearchNum, Rows, Position, IDCheck, AddSearchItem and the
//                       child "SearchItems"
//   GetBanners          Seek answers the banner collection; with BannerSetDate, BannerEndDate and
//                       BannersSort
//   ConflictString, PrivateString   the marks in the lines that "View" writes
//
// No list asks whether the login user may see a schedule: that is the page's business.
class HSharedCalendarMap final : public HCalendarMap {
 public:
  static constexpr char kClassName[] = "SharedCalendarMap";

  // Whose events a day lists.
  struct Selection {
    // A user, a group or a facility; everybody's without one.
    std::optional<uint32_t> member = {};
    // Private events of a user or group that are none of this user's business are left out when
    // they have no start time, and with `hides_private` always.
    std::optional<uint32_t> viewer = {};
    bool hides_private = false;
  };

  explicit HSharedCalendarMap(HDatabase* database);
  const char* GetClassName() const override { return kClassName; }

  using HCalendarMap::ListDay;
  std::vector<HCalendarItem> ListDay(const HDate& day, const Selection& selection);
  // The day as the page has narrowed it.
  std::vector<HCalendarItem> ListSelected(const HDate& day);
  // How many events were loaded so far to find those of somebody.
  int32_t CountLoaded() const { return day_members_.CountLoaded(); }

  void SetProperty(const char* name, const HValue& value) override;
  using HCalendarMap::GetObject;
  HObject* GetObject(const char* name) override;
  // Takes a list of ids as "UIDs" or "FIDs", or as the "Users" or "Facilities" that CheckConflict
  // asks about. False for an object that is no list of values.
  bool SetObject(const char* name, HObject* object) override;

  HObject* Seek(const HValue& key) override;
  // Whether an event with these values would book one of the "Facilities" twice; see
  // IsBookedAlready. A series without times takes the whole day. kErrorEndBeforeStart unless the
  // start lies before the end.
  bool CheckConflict(const HArgs& values) override;
  // Writes the event's line into the page; see MakeTitleLine.
  void ViewEntry(const HCalendarItem& entry, HCalendarWrapper& wrapper,
                 const HArgs& arguments) override;

 protected:
  // An event with facilities needs both times (kErrorBadTime), the start before the end
  // (kErrorEndBeforeStart), and each facility free (kErrorFacilityBooked).
  void NewSpotItem(const EventTimes& times, HPersist& event) override;
  void NewRegularItem(const EventTimes& times, HPersist& event) override;
  // Lets the comments and the files of the event go.
  bool PrepareRemoveEvent(const HDate& day, uint32_t oid) override;

 private:
  void RequireFreeFacilities(const EventTimes& times, HPersist& event);

  schedule::DayMembers day_members_{*this};
  HCalendarSearchCollection search_{*this};
  HBannerCalendarCollection banners_{*this};
  schedule::TitleMarks marks_;
  Selection selection_;
  bool lists_banners_ = false;
  bool lists_several_ = false;
  HObjectPointer listed_users_;
  HObjectPointer listed_facilities_;
  HObjectPointer users_to_book_;
  HObjectPointer facilities_to_book_;
};
