#pragma once

#include <cstdint>
#include <vector>

#include "apps/notify/history/recycle_list.h"
#include "apps/notify/stamps.h"
#include "objectdb/model/target.h"

// The application of an entry, "HistoryDataType". The numbers are stored.
enum class HistoryDataType : int32_t {
  kCalendarMemo = 0,
  kWorkFlow = 1,
  kMessage = 2,
  kMail = 3,
  kReport = 4,
  kForum = 5,
  kFile = 6,
  kCalendar = 7,
  kProject = 8,
  kAgent = 9,
  kNotify = 10,
  kLibrary = 11,
  kTypeCount,  // of those above
};

// What had happened, "HistoryOperation". The numbers are stored. The board has two of them the
// other way round: 1 is a follow there, and 4 a change of the text.
enum class HistoryOperation : int32_t {
  kAdded = 0,
  kChanged = 1,
  kDeleted = 2,
  kFixed = 3,
  kCommented = 4,
  kExternal = 5,
  kChangedSinceRead = 6,
  kReminded = 7,
};

// What every entry tells, with the keys under which it is stored.
struct HistoryRecord {
  HistoryDataType type{};
  uint32_t oid = 0;  // "HistoryOID"
  // "HistorySubject" and "HistoryData"; both are cut to 100 characters.
  HString subject{};
  HString data{};
  HValue event_time{};                   // "HistoryEventTime"
  HValue time_stamp = notify::GetNow();  // "HistoryTimeStamp"
  HValue creation_time{};                // "HistoryCTime"
  notify::Person creator{};              // "HistoryUID", "HistoryCreator"
  notify::Person modifier{};             // "HistoryMID", "HistoryModifier"
  uint32_t id1 = 0;                      // "HistoryAID1"
  uint32_t id2 = 0;                      // "HistoryAID2"
  HistoryOperation operation = HistoryOperation::kAdded;
};

// One entry of a history. Beside the keys above it takes any parameters, which it keeps in its
// child "Parameters".
//
// Pages also read "IsCalendarMemo" to "IsLibrary" (1 or 0), "URLParameter" (the parameters as an
// encoded query), "HistoryCheckTimeStamp" (1 for five days) and, in a sorted walk, "HistoryIndex".
// "OwnWorkFlowParameter"(name) answers a property that is stored on the entry itself.
class HNoticeHistory : public HTarget {
 public:
  static constexpr char kClassName[] = "NoticeHistory";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }

  HValue GetProperty(const char* name) override;
  void PutProperty(const char* name, const HValue& value) override;
  void RemoveProperty(const char* name) override;
  // The parameters too.
  void RemoveAllProperties() override;
  HValue CallMethod(const char* name, const HArgs& arguments) override;

 private:
  HTarget* FindParameters();
  HString FormatParameters();

  HValue index_;
};

// A user's history. It holds "Limit" entries (100), and more while the oldest is younger than
// "SaveDays" (1). An entry replaces an older one about the same item, unless "CanOverlap" is set.
//
// "Sort" orders the walk: empty as they came, "HistoryModifier" and "HistorySubject" by that text,
// "HistoryEventTime" by the time of the event, any other text by that of the entry. None of these
// settings is stored.
class HNoticeHistoryList : public HRecycleList {
 public:
  static constexpr char kClassName[] = "NoticeHistoryList";
  static constexpr int32_t kDefaultLimit = 100;

  explicit HNoticeHistoryList(HDatabase* database);
  const char* GetClassName() const override { return kClassName; }
  void SetProperty(const char* name, const HValue& value) override;

  // Makes this the newest entry, without parameters: the caller sets those.
  HNoticeHistory& AddHistory(const HistoryRecord& record);
  bool Trim() override;

  HIterator* GetIterator() override;

 protected:
  // Without a list for removed entries they are deleted.
  bool OnRemoveItem(HPersist* entry) override { return HContainerList::OnRemoveItem(entry); }
  void ClearEntry(HPersist& entry) override { entry.RemoveAllProperties(); }

 private:
  enum class Sort { kNone, kModifier, kSubject, kEventTime, kTimeStamp };

  // The id of the newest entry about the same item, or 0.
  uint32_t FindSameItem(const HistoryRecord& record);
  std::vector<HObject*> ListSorted();

  Sort sort_ = Sort::kNone;
  int32_t save_days_ = 1;
  bool can_overlap_ = false;
};
