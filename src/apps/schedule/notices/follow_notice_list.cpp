/*
 * Gathers the login user's news of events into one list and answers how much of it is unread.
 * Build does the work at the first request and keeps the result, and the count and the iteration
 * both go through it. CollectNotices takes the follow notices first and then adds notifications
 * for events not yet seen. Without a login user the list is empty.
 */
#include "apps/schedule/notices/follow_notice_list.h"

#include <algorithm>
#include <unordered_set>

#include "apps/notify/notifications/registry.h"
#include "apps/schedule/notices/follow_notices.h"
#include "apps/schedule/notices/read_marks.h"
#include "foundation/page_state.h"
#include "system/login_user.h"

using namespace schedule;

namespace {

uint32_t GetEventId(HObject& notice) { return notice.GetProperty(kNoticeEventId).GetDWord(); }

struct TimedNotice {
  int32_t time;
  HObject* notice;
};

std::vector<TimedNotice> CollectNotices(bool mentions_only) {
  std::vector<TimedNotice> notices;
  std::unordered_set<uint32_t> event_ids;
  const auto take = [&](HObject* notice) {
    notices.push_back({notify::GetSeconds(*notice, "MTime"), notice});
  };
  HListWalk follow_notices(mentions_only ? nullptr : FindFollowNotices());
  while (HObject* notice = follow_notices.Next()) {
    event_ids.insert(GetEventId(*notice));
    take(notice);
  }
  for (HObject* mention : notify::ListNotifications(notify::Application::kSchedule)) {
    // The insertion succeeds once for each event, so an event with a follow notice gets no second
    // entry, and of several notifications for one event the first listed is taken.
    if (event_ids.insert(GetEventId(*mention)).second) take(mention);
  }
  return notices;
}

}  // namespace

bool HCalendarFollowNotifyList::IsUnread(HObject& notice) {
  if (notice.GetProperty(kSkipNotify).GetLong() != 0) return false;
  const HValue time = notice.GetProperty("MTime");
  // A notice without a change time cannot be compared with the user's reading and counts as
  // unread.
  return time.IsEmpty() || !HasReadEventSince(GetEventId(notice), time);
}

void HCalendarFollowNotifyList::SetMentionsOnly(bool mentions_only) {
  if (std::exchange(mentions_only_, mentions_only) != mentions_only) notices_.reset();
}

HView HCalendarFollowNotifyList::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this)) : HView();
}

HValue HCalendarFollowNotifyList::GetProperty(const char* name) {
  if (!name || !IsSameName(name, "DataCount")) return HValue();
  if (!unread_count_) {
    unread_count_ = std::ranges::count_if(Build(), [](const HObjectPointer& notice) {
      return notice.Get() && IsUnread(*notice.Get());
    });
  }
  return *unread_count_;
}

// The list is its own iterator and has a single position, so a second walk started inside a first
// one would reset it.
HIterator* HCalendarFollowNotifyList::GetIterator() {
  next_ = 0;
  return this;
}

bool HCalendarFollowNotifyList::HasNext() {
  const std::vector<HObjectPointer>& notices = Build();
  while (next_ < notices.size() && !notices[next_].Get()) ++next_;
  return next_ < notices.size();
}

HObject* HCalendarFollowNotifyList::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  return Build()[next_++].Get();
}

const std::vector<HObjectPointer>& HCalendarFollowNotifyList::Build() {
  if (notices_) return *notices_;
  std::vector<TimedNotice> found;
  if (FindLoginId() != 0) found = CollectNotices(mentions_only_);
  // Sorted from old to new and then read backwards. Of notices with the same second, the one
  // collected later therefore comes first: times 5, 9a, 9b end up as 9b, 9a, 5.
  std::ranges::stable_sort(found, {}, &TimedNotice::time);
  notices_.emplace().reserve(found.size());
  for (auto each = found.rbegin(); each != found.rend(); ++each) {
    notices_->emplace_back(each->notice);
  }
  return *notices_;
}

HCalendarFollowNotifyList& CalendarLogic::GetFollowNotifyList(bool mentions_only) {
  auto& list = GetPageState<HCalendarFollowNotifyList>();
  list.SetMentionsOnly(mentions_only);
  return list;
}
