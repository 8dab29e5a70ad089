#include "apps/comments/unread_list.h"

#include "apps/notify/stamps.h"
#include "objectdb/model/record.h"
#include "objectdb/model/value_list.h"
#include "server/stored.h"

void UnreadList::Notify(uint32_t id) {
  HVector& ids = GetOrCreateValues(Require(owner_), keys_.ids);
  ids.Remove(id);
  ids.InsertAt(0, id);
  AsRecord(GetOrCreateObject(owner_, keys_.times, HInterfaceKind::kRecord, keys_.times_class))
      ->SetValueAt(id, notify::GetNow());
}

bool UnreadList::Remove(uint32_t id) {
  if (!Contains(id)) return false;
  FindIds()->Remove(id);
  // A large record would store the empty value, if that were set.
  if (HRecord* times = FindTimes()) times->RemoveValueAt(id);
  return true;
}

void UnreadList::SetBack(uint32_t id, const HValue& time) {
  if (!time.IsEmpty() && notify::ToSeconds(GetTime(id)) > notify::ToSeconds(time)) {
    FindTimes()->SetValueAt(id, time);
  }
}

void UnreadList::Delete() {
  if (!owner_) return;
  owner_->RemoveObject(keys_.ids);
  owner_->RemoveObject(keys_.times);
}

bool UnreadList::IsEmpty() const {
  const HVector* ids = FindIds();
  return !ids || ids->IsEmpty();
}

bool UnreadList::Contains(uint32_t id) const {
  const HVector* ids = FindIds();
  return ids && ids->Contains(id);
}

std::vector<uint32_t> UnreadList::GetIds() const {
  return ListIds(owner_ ? owner_->GetObject(keys_.ids) : nullptr);
}

HValue UnreadList::GetTime(uint32_t id) const {
  HRecord* times = FindTimes();
  return times ? times->GetValueAt(id) : HValue();
}

bool UnreadList::IsUnread(uint32_t id, HRecord* read_times) const {
  return Contains(id) && !WasRead(id, read_times);
}

std::vector<uint32_t> UnreadList::ListUnread(HRecord* read_times) const {
  std::vector<uint32_t> ids = GetIds();
  std::erase_if(ids, [&](uint32_t id) { return WasRead(id, read_times); });
  return ids;
}

void UnreadList::RemoveRead(HRecord* read_times) {
  for (const uint32_t id : GetIds()) {
    if (WasRead(id, read_times)) Remove(id);
  }
}

HVector* UnreadList::FindIds() const {
  return owner_ ? AsVector(owner_->GetObject(keys_.ids)) : nullptr;
}

HRecord* UnreadList::FindTimes() const {
  return owner_ ? AsRecord(owner_->GetObject(keys_.times)) : nullptr;
}

bool UnreadList::WasRead(uint32_t id, HRecord* read_times) const {
  const HValue read = read_times ? read_times->GetValueAt(id) : HValue();
  return !read.IsEmpty() && notify::ToSeconds(read) >= notify::ToSeconds(GetTime(id));
}
