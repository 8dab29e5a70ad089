#include "apps/messages/personal/read_status.h"

#include <algorithm>
#include <charconv>

#include "apps/messages/personal/participants.h"
#include "apps/messages/stored.h"
#include "foundation/page_state.h"
#include "server/stored.h"

using namespace messages;

namespace {

constexpr char kReaderCount[] = "ReaderCount";

HDataObjectInfo Identify(HObject& message) {
  return HDataObjectInfo(MessageAddress::OfMessage(message));
}

HRecord* FindReadTimes(HObject& message) { return AsRecord(message.GetObject(key::kReadTimes)); }

HStatusFileManager::Parts GetDirectoryOf(HObject& message) {
  HStatusFileManager::Parts path;
  HMessageStatusFileManager::BuildMessageDirectory(path, Identify(message));
  return path;
}

}  // namespace

HValue* HMessageStatus::Find(const char* name) {
  static constexpr Named<HValue HMessageStatus::*> kMembers[] = {
      {"UID", &HMessageStatus::user_id},
      {"TimeStamp", &HMessageStatus::time_stamp},
      {"Index", &HMessageStatus::index},
  };
  const auto* member = FindNamed(kMembers, name);
  return member ? &(this->**member) : nullptr;
}

HValue HMessageStatus::GetProperty(const char* name) {
  const HValue* member = Find(name);
  return member ? *member : HValue();
}

void HMessageStatus::SetProperty(const char* name, const HValue& value) {
  if (HValue* member = Find(name)) *member = value;
}

HMessageStatusFileManager& HMessageStatusFileManager::GetInstance() {
  return GetPageState<HMessageStatusFileManager>();
}

void CommitMessageStatusFiles() { HMessageStatusFileManager::GetInstance().Commit(); }

bool HMessageStatusFileManager::IsRead(HRecord* read_times, const HDataObjectInfo& message,
                                       uint32_t user_id) {
  return !GetReadTime(message, read_times, user_id).IsEmpty();
}

HValue HMessageStatusFileManager::GetReadTime(const HDataObjectInfo& message, HRecord* read_times,
                                              uint32_t user_id) {
  const HValue folded = read_times ? read_times->GetValueAt(user_id) : HValue();
  Parts directory;
  if (!folded.IsEmpty() || !BuildMessageDirectory(directory, message)) return folded;
  const std::optional<HFileStatus> marker = FindMarker(MakePath(directory), user_id);
  return marker ? HValue::TimeStamp(marker->created) : HValue();
}

void HMessageStatusFileManager::MarkRead(const HDataObjectInfo& message, uint32_t user_id) {
  Parts path;
  if (!IsRead(nullptr, message, user_id) &&
      BuildMarkerPath(path, message, user_id, GetNow().GetLong())) {
    QueueCreate(path);
  }
}

int32_t HMessageStatusFileManager::RecordReadTime(HObject& message, HRecord& read_times,
                                                  uint32_t user_id, const HValue& time) {
  const int32_t count = message.GetProperty(kReaderCount).GetLong();
  if (!read_times.GetValueAt(user_id).IsEmpty()) return count;
  if (!read_times.SetValueAt(user_id, time)) throw HServerException(kErrorInternal);
  message.SetPropertyLong(kReaderCount, count + 1);
  return count + 1;
}

void HMessageStatusFileManager::RecordReader(HObject& message, uint32_t user_id,
                                             const HValue& time) {
  HRecord* read_times = FindReadTimes(message);
  if (read_times && !IsRead(read_times, Identify(message), user_id)) {
    RecordReadTime(message, *read_times, user_id, time);
  }
}

bool HMessageStatusFileManager::FoldMarkers(HObject& message) {
  RequireReceivers(message, kErrorInternal);
  HRecord* read_times = FindReadTimes(message);
  if (!read_times) return false;
  LoadMarkers(message);
  for (HFileStatus& file : GetListing()) {
    const uint32_t user_id = ParseMarkerName(file);
    if (user_id == 0) continue;
    RecordReadTime(message, *read_times, user_id, HValue::TimeStamp(file.created));
    Parts path = GetDirectoryOf(message);
    path.emplace_back(file.name);
    QueueRemove(path);
  }
  QueueRemoveEmptyDirectory(GetDirectoryOf(message));
  return true;
}

void HMessageStatusFileManager::RemoveMarker(HObject& message, uint32_t user_id,
                                             std::optional<int32_t> time) {
  Parts path;
  if (BuildMarkerPath(path, Identify(message), user_id, time)) QueueRemove(path);
}

void HMessageStatusFileManager::RemoveAllMarkers(HObject& message) {
  QueueRemoveDirectory(GetDirectoryOf(message));
}

int32_t HMessageStatusFileManager::CountReaders(HObject& message) {
  if (loaded_ == MessageAddress::OfMessage(message)) {
    return static_cast<int32_t>(std::ranges::count_if(
        readers_, [](const HMessageStatus& row) { return !row.time_stamp.IsEmpty(); }));
  }
  if (!FindReadTimes(message) || !message.GetObject(key::kReceiverIds)) return 0;
  const auto times = ListReadTimes(message);
  std::vector<uint32_t> users = ListIds(message.GetObject(key::kReceiverIds));
  const uint32_t sender = GetId(message, key::kCreatorId);
  if (!IsReceiver(message, sender)) users.push_back(sender);
  return static_cast<int32_t>(
      std::ranges::count_if(users, [&times](uint32_t id) { return times.contains(id); }));
}

bool HMessageStatusFileManager::LoadReaders(HObject& message) {
  if (loaded_ == MessageAddress::OfMessage(message)) return true;
  loaded_.reset();
  walk_.clear();
  readers_.clear();
  if (!FindReadTimes(message)) return false;
  RequireReceivers(message, kErrorInternal);

  auto times = ListReadTimes(message);
  const uint32_t sender = GetId(message, key::kCreatorId);
  if (!IsReceiver(message, sender)) times.erase(sender);
  std::vector<uint32_t> users = ListIds(message.GetObject(key::kReceiverIds));
  std::erase(users, sender);
  users.insert(users.begin(), sender);
  for (const uint32_t id : users) {
    HMessageStatus& row = readers_.emplace_back();
    row.user_id = id;
    row.time_stamp = times[id];
    row.index = static_cast<int32_t>(readers_.size() - 1);
  }
  loaded_ = MessageAddress::OfMessage(message);
  return true;
}

std::unordered_map<uint32_t, HValue> HMessageStatusFileManager::ListReadTimes(HObject& message) {
  std::unordered_map<uint32_t, HValue> times;
  for (const HValueItem& item : FindReadTimes(message)->GetValues()) {
    if (!item.value.IsEmpty()) times.emplace(item.index, item.value);
  }
  LoadDirectory(MakePath(GetDirectoryOf(message)));
  for (HFileStatus& file : GetListing()) {
    if (const uint32_t id = ParseMarkerName(file))
      times.emplace(id, HValue::TimeStamp(file.created));
  }
  return times;
}

bool HMessageStatusFileManager::BuildMessageDirectory(Parts& path, const HDataObjectInfo& message) {
  if (message.GetType() == HDataObjectInfo::kSingleStore) {
    path.insert(path.end(), {"Message", message.GetObjectId()});
  } else if (message.GetType() == HDataObjectInfo::kDistributed) {
    path.insert(path.end(), {"Message", "Confirmed", message.GetIdValue(), message.GetObjectId()});
  } else {
    return false;
  }
  return true;
}

bool HMessageStatusFileManager::BuildMarkerPath(Parts& path, const HDataObjectInfo& message,
                                                uint32_t user_id, std::optional<int32_t> time) {
  HString name = HString::Formatted("%lu", user_id);
  if (time) {
    const auto [date, clock] = HDateTime::FromTimeStamp(*time);
    if (!date.IsValid()) return false;
    name.AppendFormat(".%04d%02d%02d%02d%02d%02d", int{date.year}, int{date.month}, int{date.day},
                      int{clock.hour}, int{clock.minute}, int{clock.second});
  }
  if (!BuildMessageDirectory(path, message)) return false;
  path.emplace_back(name);
  return true;
}

uint32_t HMessageStatusFileManager::ParseMarkerName(HFileStatus& file) {
  const int32_t dot = file.name.FindChar('.');
  const HString user = dot < 0 ? file.name : file.name.Left(dot);
  if (!IsValidLongText(user.View())) return 0;
  int32_t time = file.created;
  if (dot >= 0 && !ParseTimeStamp(file.name.MidFrom(dot + 1), time)) return 0;
  file.created = time;
  return static_cast<uint32_t>(HValue(user).GetLong());
}

bool HMessageStatusFileManager::IsValidLongText(std::string_view text) {
  constexpr size_t kMostDigits = 10;
  if (text.starts_with("-0") || text.size() > kMostDigits + text.starts_with('-')) return false;
  int32_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size();
}

std::optional<HFileStatus> HMessageStatusFileManager::FindMarker(const HString& directory,
                                                                 uint32_t user_id) {
  LoadDirectory(directory);
  for (HFileStatus& file : GetListing()) {
    if (user_id != 0 && ParseMarkerName(file) == user_id) return file;
  }
  return std::nullopt;
}

bool HMessageStatusFileManager::LoadMarkers(HObject& message) {
  if (!LoadDirectoryOf(GetDirectoryOf(message))) return false;
  for (HFileStatus& file : GetListing()) ParseMarkerName(file);
  return true;
}

HView HMessageStatusFileManager::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this)) : HView();
}

HValue HMessageStatusFileManager::GetProperty(const char* name) {
  return name && IsSameName(name, "Size") ? HValue(static_cast<int32_t>(readers_.size()))
                                          : HValue();
}

void HMessageStatusFileManager::SetProperty(const char* name, const HValue& value) {
  if (!name) return;
  if (IsSameName(name, "Reverse")) reverse_ = value.GetLong() != 0;
  if (IsSameName(name, "Sort")) by_time_ = IsSameName(value.View(), "TimeStamp");
}

HIterator* HMessageStatusFileManager::GetIterator() {
  walk_.clear();
  next_ = 0;
  for (HMessageStatus& row : readers_) walk_.push_back(&row);
  if (by_time_) {
    std::ranges::stable_sort(walk_, std::greater(),
                             [](HMessageStatus* row) { return row->time_stamp.GetLong(); });
  }
  if (reverse_) std::ranges::reverse(walk_);
  return this;
}

HObject* HMessageStatusFileManager::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  return walk_[next_++];
}
