/*
 * Collects one library's notices, sorts them by time and serves them as collection and iterator in
 * a single object. SetLibrary must come before a walk, and GetIterator then reloads and rewinds.
 * As there is only one position, two walks over the same list cannot be nested.
 */
#include "dbapp/schema/notices/notify_list.h"

#include <algorithm>

#include "foundation/page_state.h"
#include "server/stored.h"
#include "system/personal_logic.h"

namespace {

// "CTime" counts only when "MTime" is empty. A value that is no time stamp becomes 0.
int32_t GetNoticeTime(HObject& notice) {
  HValue time = notice.GetProperty("MTime");
  if (time.IsEmpty()) time = notice.GetProperty("CTime");
  return time.GetType() == HValue::kTimeStamp ? time.GetLong() : 0;
}

}  // namespace

void HDBNotifyList::Load() {
  notices_.clear();
  position_ = 0;
  if (library_ == 0) return;
  for (HListWalk walk(&HPersonalLogic::GetRecordNotices(library_));
       HObject* notice = walk.Next();) {
    notices_.emplace_back(notice);
  }
  // Stable, so notices of equal time keep the order in which they were read.
  std::ranges::stable_sort(notices_, [](const HObjectPointer& a, const HObjectPointer& b) {
    return CompareNoticeTimes(*a.Get(), *b.Get()) < 0;
  });
}

HView HDBNotifyList::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kCollection) return static_cast<HCollection*>(this);
  return HObject::GetInterface(kind);
}

HIterator* HDBNotifyList::GetIterator() {
  Load();
  return this;
}

HObject* HDBNotifyList::Next() {
  return &Require(HasNext() ? notices_[position_++].Get() : nullptr);
}

HDBNotifyList& GetNotifyList(uint32_t library) {
  auto& list = GetPageState<HDBNotifyList>();
  list.SetLibrary(library);
  return list;
}

// Times 200 and 100 give 0 - 1 = -1, so the later notice goes first.
int CompareNoticeTimes(HObject& a, HObject& b) {
  const int32_t first = GetNoticeTime(a);
  const int32_t second = GetNoticeTime(b);
  return (first < second) - (first > second);
}
