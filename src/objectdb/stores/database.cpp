#include "objectdb/stores/database.h"

#include <algorithm>

#include "objectdb/model/class_registry.h"
#include "objectdb/model/target.h"

HDatabase::HDatabase() : lifetime_(std::make_shared<char>()) {}

HDatabase::~HDatabase() {
  DeleteNewObjects();
  ClearLoaded();
}

bool HDatabase::CommitAndReload(bool journaled) {
  if (!Commit(journaled)) return false;
  ResetState();
  root_ = LoadRoot();
  return root_ != nullptr;
}

void HDatabase::DropChanges() {
  if (!IsOpen()) return;
  ResetState();
  root_ = LoadRoot();
}

std::weak_ptr<const void> HDatabase::GetLifetime() const { return lifetime_; }

HObject* HDatabase::GetNamedObject(const char* name) {
  return root_ ? root_->GetObject(name) : nullptr;
}
bool HDatabase::SetNamedObject(HObject* object, const char* name) {
  return root_ && root_->SetObject(name, object);
}
bool HDatabase::RemoveNamedObject(const char* name) { return root_ && root_->RemoveObject(name); }

bool HDatabase::IsModified() const { return modified_count_ > 0 || !removed_oids_.empty(); }

HPersist* HDatabase::CreateObject(const char* class_name) {
  return AdoptNew(HObjectRegisterBase::CreateObjectByName(this, class_name ? class_name : ""));
}

HPersist* HDatabase::AdoptNew(HPersist* object) {
  if (!object) return nullptr;
  object->list_index_ = static_cast<int32_t>(new_objects_.size());
  new_objects_.push_back(object);
  return object;
}

HPersist* HDatabase::GetObject(uint32_t oid, bool* newly_loaded) {
  if (newly_loaded) *newly_loaded = false;
  if (!IsOpen() || oid == 0) return nullptr;
  if (const auto known = loaded_.find(oid); known != loaded_.end()) return known->second;
  HPersist* object = ReadObject(oid);
  if (newly_loaded) *newly_loaded = object != nullptr;
  return object;
}

HPersist* HDatabase::RestoreObject(uint32_t oid, HDatabaseBuffer& record,
                                   int32_t storage_position) {
  constexpr int64_t kSmallestRecord = 12;
  const int64_t size = record.GetRemaining();
  if (size < kSmallestRecord || record.ReadLong() != size || record.ReadDWord() != oid) {
    return nullptr;
  }
  std::unique_ptr<HPersist> object(
      HObjectRegisterBase::CreateObjectByName(this, record.ReadName()));
  if (!object) return nullptr;
  object->ReadBody(record);
  // A mark from before it had its id is in no list, and would keep every later one out of it.
  object->modified_ = false;
  object->oid_ = oid;
  object->record_size_ = static_cast<int32_t>(size);
  object->storage_position_ = storage_position;
  loaded_[oid] = object.get();
  return object.release();
}

HPersist* HDatabase::FindLoaded(uint32_t oid) const {
  const auto known = loaded_.find(oid);
  return known != loaded_.end() ? known->second : nullptr;
}

bool HDatabase::ContainsOID(uint32_t oid) {
  if (!IsOpen()) return false;
  const auto known = loaded_.find(oid);
  return known != loaded_.end() ? known->second != nullptr : HasRecord(oid);
}

bool HDatabase::AddObject(HPersist* object) {
  if (!IsOpen() || object->database_ != this || object->oid_ != 0) return false;
  Unlist(object);
  object->oid_ = ++last_oid_;
  object->storage_position_ = -1;
  loaded_[object->oid_] = object;
  return true;
}

bool HDatabase::RemoveObject(HPersist* object) {
  return object && object->database_ == this && RemoveOID(object->oid_);
}

bool HDatabase::RemoveOID(uint32_t oid) {
  if (!IsOpen() || oid == 0) return false;
  const auto [known, is_unknown] = loaded_.try_emplace(oid, nullptr);
  HPersist* object = known->second;
  if (!object && !is_unknown) return false;
  known->second = nullptr;
  removed_oids_.push_back(oid);
  if (!object) return true;
  if (object == root_) root_ = nullptr;
  Unlist(object);
  delete object;
  return true;
}

bool HDatabase::UnloadObject(HPersist* object) {
  if (!IsOpen() || !object || object->database_ != this || object == root_) return false;
  if (object->oid_ == 0 || object->modified_) return false;
  loaded_.erase(object->oid_);
  delete object;
  return true;
}

std::vector<uint32_t> HDatabase::ListOIDs(uint32_t first, int32_t count) {
  std::vector<uint32_t> oids;
  if (!IsOpen() || count <= 0) return oids;
  const size_t wanted = static_cast<size_t>(count);

  // Records of removed objects stay until the next write and are passed over.
  for (uint32_t next = first; oids.size() < wanted;) {
    const size_t missing = wanted - oids.size();
    const std::vector<uint32_t> records = ListRecords(next, static_cast<int32_t>(missing));
    std::ranges::copy_if(records, std::back_inserter(oids), [this](uint32_t oid) {
      const auto known = loaded_.find(oid);
      return known == loaded_.end() || known->second;
    });
    if (records.size() < missing) break;
    next = records.back() + 1;
  }

  const auto written = static_cast<std::ptrdiff_t>(oids.size());
  for (const auto& [oid, object] : loaded_) {
    if (object && object->storage_position_ < 0 && oid >= first) oids.push_back(oid);
  }
  std::sort(oids.begin() + written, oids.end());
  if (oids.size() > wanted) oids.resize(wanted);
  return oids;
}

void HDatabase::WriteObject(uint32_t oid, const HPersist& object, HDatabaseBuffer& record) {
  record.Rewind();
  record.WriteLong(0);
  record.WriteDWord(oid);
  record.WriteString(object.GetClassName());
  object.WriteBody(record);
  record.PatchFirstLong(static_cast<int32_t>(record.GetWritten().size()));
}

void HDatabase::WriteModified() {
  if (!IsOpen()) return;
  for (size_t i = 0; i < modified_.size(); ++i) {
    HPersist* object = modified_[i];
    if (!object) continue;
    WriteObject(object->oid_, *object, buffer_);
    object->record_size_ = static_cast<int32_t>(buffer_.GetWritten().size());
    object->storage_position_ = WriteRecord(*object, buffer_);

    object->modified_ = false;
    object->list_index_ = -1;
    modified_[i] = nullptr;
    --modified_count_;
  }
  modified_.clear();
  for (const uint32_t oid : removed_oids_) DeleteRecord(oid);
  removed_oids_.clear();
}

void HDatabase::ClearLoaded() {
  modified_.clear();
  modified_count_ = 0;
  root_ = nullptr;
  for (const auto& [oid, object] : std::exchange(loaded_, {})) delete object;
  for (const uint32_t oid : removed_oids_) loaded_.emplace(oid, nullptr);
}

bool HDatabase::CreateRoot() {
  root_ = NewObject<HTarget>();
  return root_->MakePersistent();
}

void HDatabase::ResetState() {
  removed_oids_.clear();
  DeleteNewObjects();
  ClearLoaded();
  last_oid_ = 0;
  lifetime_ = std::make_shared<char>();
}

HMissingObjects::HMissingObjects(HDatabase* store)
    : store_(store && store->GetAccessMode() == HDatabase::kReadOnly ? store : nullptr) {
  if (store_) first_ = store_->modified_.size();
}

HMissingObjects::~HMissingObjects() {
  while (store_ && store_->modified_.size() > first_) {
    HPersist* const object = store_->modified_.back();
    if (!object) {
      store_->modified_.pop_back();
      continue;
    }
    store_->Unlist(object);
    object->modified_ = false;
  }
}

void HDatabase::DeleteNewObjects() {
  for (HPersist* object : std::exchange(new_objects_, {})) delete object;
}

void HDatabase::AddModified(HPersist* object) {
  object->list_index_ = static_cast<int32_t>(modified_.size());
  modified_.push_back(object);
  ++modified_count_;
}

void HDatabase::Unlist(HPersist* object) {
  if (object->list_index_ < 0) return;
  std::vector<HPersist*>& list = object->oid_ != 0 ? modified_ : new_objects_;
  list[static_cast<size_t>(object->list_index_)] = nullptr;
  object->list_index_ = -1;
  if (object->oid_ != 0) --modified_count_;
  while (!list.empty() && !list.back()) list.pop_back();
}
