#include "apps/notify/history/notice_history.h"

#include <algorithm>
#include <limits>

#include "apps/notify/notifications/external.h"
#include "apps/notify/storage.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/named_table.h"
#include "foundation/values/vector.h"
#include "server/stored.h"

using namespace notify;

namespace {

constexpr char kParameters[] = "Parameters";
constexpr char kIndex[] = "HistoryIndex";
constexpr char kIsRecent[] = "HistoryCheckTimeStamp";
constexpr char kTimeStamp[] = "HistoryTimeStamp";

constexpr std::string_view kOwnNames[] = {
    "HistoryDataType",
    "HistoryOID",
    "HistorySubject",
    "HistoryData",
    "HistoryEventTime",
    kTimeStamp,
    "HistoryCTime",
    "HistoryUID",
    "HistoryCreator",
    "HistoryMID",
    "HistoryModifier",
    "HistoryAID1",
    "HistoryAID2",
    "HistoryOperation",
    "CanOverlap",
    "HistoryDatabaseType",
    kIndex,
    kIsRecent,
};

constexpr Named<HistoryDataType> kTypeTests[] = {
    {"IsCalendarMemo", HistoryDataType::kCalendarMemo},
    {"IsWorkFlow", HistoryDataType::kWorkFlow},
    {"IsMessage", HistoryDataType::kMessage},
    {"IsMail", HistoryDataType::kMail},
    {"IsReport", HistoryDataType::kReport},
    {"IsForum", HistoryDataType::kForum},
    {"IsFile", HistoryDataType::kFile},
    {"IsCalendar", HistoryDataType::kCalendar},
    {"IsProject", HistoryDataType::kProject},
    {"IsAgent", HistoryDataType::kAgent},
    {"IsNotify", HistoryDataType::kNotify},
    {"IsLibrary", HistoryDataType::kLibrary},
};
static_assert(std::size(kTypeTests) == static_cast<size_t>(HistoryDataType::kTypeCount),
              "pages cannot ask for a type of entry");

bool Is(const char* name, std::string_view wanted) { return name && IsSameName(name, wanted); }

bool IsParameter(const char* name) {
  return std::ranges::none_of(kOwnNames, [name](std::string_view own) { return Is(name, own); });
}

HistoryDataType GetTypeOf(HObject& entry) {
  return static_cast<HistoryDataType>(entry.GetProperty("HistoryDataType").GetLong());
}

// Whether an entry of the record's type is about the record's item.
bool IsSameItem(HObject& entry, const HistoryRecord& record) {
  const auto has = [&entry](const char* key, uint32_t id) {
    return entry.GetProperty(key).GetDWord() == id;
  };
  switch (record.type) {
    case HistoryDataType::kMessage:
      return record.id1 != 0 && has("HistoryAID1", record.id1) && has("HistoryAID2", record.id2);
    case HistoryDataType::kProject:
      return record.oid != 0 && record.id1 != 0 && has("HistoryOID", record.oid) &&
             (has("DID", record.id1) || has("TID", record.id1));
    case HistoryDataType::kAgent: {
      constexpr uint32_t kAdventAgent = 12;
      return record.oid != 0 && has("AgentType", record.oid) &&
             (record.oid != kAdventAgent || has("AdventCount", record.id1));
    }
    case HistoryDataType::kNotify: {
      HObject* received = FindExternalNotify(record.oid);
      return received && received->GetProperty("Key") == entry.GetProperty("Key");
    }
    case HistoryDataType::kLibrary:
      return has("HistoryAID1", record.id1) && has("HistoryOID", record.oid);
    default:
      return record.oid != 0 && has("HistoryOID", record.oid);
  }
}

// Entries without a time come last.
int64_t GetSortTime(HObject& entry, const char* key) {
  const HValue time = entry.GetProperty(key);
  return time.IsEmpty() ? std::numeric_limits<int64_t>::max() : ToSeconds(time);
}

int64_t GetEventSortTime(HObject* entry) {
  const HistoryDataType type = GetTypeOf(*entry);
  const bool by_creation =
      type == HistoryDataType::kCalendarMemo || type == HistoryDataType::kWorkFlow;
  return GetSortTime(*entry, by_creation ? "HistoryCTime" : "HistoryEventTime");
}

void SortByText(std::vector<HObject*>& entries, const char* key) {
  std::ranges::stable_sort(entries, [key](HObject* a, HObject* b) {
    return a->GetProperty(key).GetString().CompareNoCase(b->GetProperty(key).GetString()) < 0;
  });
}

}  // namespace

HValue HNoticeHistory::GetProperty(const char* name) {
  constexpr int32_t kRecentSeconds = 5 * kSecondsPerDay;
  if (Is(name, "URLParameter")) return FormatParameters();
  if (const HistoryDataType* type = FindNamed(kTypeTests, name)) return GetTypeOf(*this) == *type;
  if (IsParameter(name)) return FindParameters() ? FindParameters()->GetProperty(name) : HValue();
  if (Is(name, kIndex)) return index_;
  if (Is(name, kIsRecent)) return GetAge(*this, kTimeStamp) <= kRecentSeconds;
  return HTarget::GetProperty(name);
}

void HNoticeHistory::PutProperty(const char* name, const HValue& value) {
  if (IsParameter(name)) {
    GetOrCreateChild(*this, kParameters).PutProperty(name, value);
  } else if (Is(name, kIndex)) {
    index_ = value;
  } else if (!Is(name, kIsRecent)) {
    HTarget::PutProperty(name, value);
  }
}

void HNoticeHistory::RemoveProperty(const char* name) {
  if (Is(name, kIndex)) {
    index_.Clear();
  } else if (!IsParameter(name)) {
    HTarget::RemoveProperty(name);
  } else if (HTarget* parameters = FindParameters()) {
    parameters->RemoveProperty(name);
  }
}

void HNoticeHistory::RemoveAllProperties() {
  HTarget::RemoveAllProperties();
  if (HTarget* parameters = FindParameters()) parameters->RemoveAllProperties();
}

HValue HNoticeHistory::CallMethod(const char* name, const HArgs& arguments) {
  if (!Is(name, "OwnWorkFlowParameter")) return HValue();
  return HTarget::GetProperty(arguments[0].GetString().GetText());
}

HTarget* HNoticeHistory::FindParameters() { return AsTarget(GetObject(kParameters)); }

HString HNoticeHistory::FormatParameters() {
  HString query;
  if (!FindParameters()) return query;
  for (const auto& parameter : FindParameters()->GetProperties()) {
    if (parameter.value.IsEmpty()) continue;
    if (!query.IsEmpty()) query += '&';
    // The full stops of a date are safe as they are, and pages and people know them so.
    HString value = UrlEncodeForm(parameter.value.GetString());
    value.Replace("%2E", ".");
    query.AppendFormat("%s=%s", parameter.name, value);
  }
  return query;
}

HNoticeHistoryList::HNoticeHistoryList(HDatabase* database) : HRecycleList(database) {
  limit_ = kDefaultLimit;
}

void HNoticeHistoryList::SetProperty(const char* name, const HValue& value) {
  static constexpr Named<Sort> kSorts[] = {{"", Sort::kNone},
                                           {"HistoryModifier", Sort::kModifier},
                                           {"HistorySubject", Sort::kSubject},
                                           {"HistoryEventTime", Sort::kEventTime}};
  if (Is(name, "Sort")) {
    const Sort* sort = FindNamed(kSorts, value.GetString().View());
    sort_ = sort ? *sort : Sort::kTimeStamp;
  } else if (Is(name, "SaveDays")) {
    if (value.GetLong() > 0) save_days_ = value.GetLong();
  } else if (Is(name, "CanOverlap")) {
    can_overlap_ = value.GetLong() != 0;
  } else {
    HRecycleList::SetProperty(name, value);
  }
}

HNoticeHistory& HNoticeHistoryList::AddHistory(const HistoryRecord& record) {
  constexpr int kCharacters = 100;
  auto* entry = dynamic_cast<HNoticeHistory*>(
      &Acquire(HNoticeHistory::kClassName, can_overlap_ ? 0 : FindSameItem(record)));
  if (!entry) throw HServerException(kErrorCannotMakeObject);
  entry->SetProperty("HistoryDataType", static_cast<int32_t>(record.type));
  entry->SetProperty("HistoryOID", record.oid);
  entry->SetProperty("HistorySubject", ShortenText(record.subject, kCharacters));
  entry->SetProperty("HistoryData", ShortenText(record.data, kCharacters));
  entry->SetProperty("HistoryEventTime", record.event_time);
  entry->SetProperty(kTimeStamp, record.time_stamp);
  entry->SetProperty("HistoryCTime", record.creation_time);
  entry->SetProperty("HistoryUID", record.creator.id);
  entry->SetProperty("HistoryCreator", record.creator.name);
  entry->SetProperty("HistoryMID", record.modifier.id);
  entry->SetProperty("HistoryModifier", record.modifier.name);
  entry->SetProperty("HistoryAID1", record.id1);
  entry->SetProperty("HistoryAID2", record.id2);
  entry->SetProperty("HistoryOperation", static_cast<int32_t>(record.operation));
  return *entry;
}

uint32_t HNoticeHistoryList::FindSameItem(const HistoryRecord& record) {
  if (record.type >= HistoryDataType::kTypeCount) return 0;
  for (HObject* entry : ListEntriesBackward(this)) {
    if (GetTypeOf(*entry) == record.type && IsSameItem(*entry, record)) return entry->GetOID();
  }
  return 0;
}

bool HNoticeHistoryList::Trim() {
  if (IsEmpty() || GetCount() < limit_) return false;
  while (GetCount() >= limit_) {
    HObject* oldest = GetHead();
    if (!oldest || GetAge(*oldest, kTimeStamp) < int64_t{save_days_} * kSecondsPerDay) break;
    if (!RemoveHead()) break;
  }
  return true;
}

std::vector<HObject*> HNoticeHistoryList::ListSorted() {
  std::vector<HObject*> entries = ListEntries(this);
  int32_t index = 0;
  for (HObject* entry : entries) entry->SetProperty(kIndex, index++);
  if (sort_ == Sort::kEventTime) {
    std::ranges::stable_sort(entries, {}, GetEventSortTime);
  } else if (sort_ == Sort::kTimeStamp) {
    std::ranges::stable_sort(entries, {},
                             [](HObject* entry) { return GetSortTime(*entry, kTimeStamp); });
  } else {
    SortByText(entries, sort_ == Sort::kModifier ? "HistoryModifier" : "HistorySubject");
  }
  return entries;
}

HIterator* HNoticeHistoryList::GetIterator() {
  if (sort_ == Sort::kNone) return HRecycleList::GetIterator();
  std::vector<uint32_t> ids;
  for (HObject* entry : ListSorted()) ids.push_back(entry->GetOID());
  if (IsReverse()) std::ranges::reverse(ids);
  return StartWalk(ids);
}
