#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"

// The login user's news of events, newest first: his follow notices, and his notifications of
// events that have none. "DataCount" tells how many of them he has not read. Both are worked out
// once.
class HCalendarFollowNotifyList final : public HObject, public HCollection, public HIterator {
 public:
  // Whether the notice is not withdrawn, and the user has not opened its event since.
  static bool IsUnread(HObject& notice);

  // Leaves out the follow notices.
  void SetMentionsOnly(bool mentions_only);

  HView GetInterface(HInterfaceKind kind) override;
  HValue GetProperty(const char* name) override;

  int32_t GetCount() override { return static_cast<int32_t>(Build().size()); }
  bool IsEmpty() override { return Build().empty(); }
  HIterator* GetIterator() override;
  bool HasNext() override;
  // HInvalidArgumentException behind the last.
  HObject* Next() override;

 private:
  const std::vector<HObjectPointer>& Build();

  std::optional<std::vector<HObjectPointer>> notices_;
  std::optional<int32_t> unread_count_;
  size_t next_ = 0;
  bool mentions_only_ = false;
};

namespace CalendarLogic {

// The page's one list.
HCalendarFollowNotifyList& GetFollowNotifyList(bool mentions_only = false);

}  // namespace CalendarLogic
