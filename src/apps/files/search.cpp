#include "apps/files/search.h"

#include <utility>

#include "apps/files/file_list.h"
#include "apps/files/folders.h"
#include "apps/files/shared_folder.h"
#include "foundation/values/named_table.h"
#include "objectdb/stores/database.h"

HView HFileSearch::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this)) : HView();
}

HValue HFileSearch::GetProperty(const char* name) {
  if (!name || !IsSameName(name, "Rest")) return HValue();
  Run();
  return has_rest_ ? place_ : 0;
}

void HFileSearch::SetProperty(const char* name, const HValue& value) {
  static constexpr Named<int32_t HFileSearch::*> kNumbers[] = {
      {"SearchNum", &HFileSearch::most_examined_}, {"From", &HFileSearch::examined_before_}};
  if (const auto* number = FindNamed(kNumbers, name)) {
    this->** number = value.GetLong();
  } else if (name && IsSameName(name, "FID")) {
    folder_id_ = value.GetDWord();
  } else if (name && IsSameName(name, "SearchText")) {
    SetSearchText(value.GetString());
    ParseSearchText();
  }
}

HObject* HFileSearch::GetObject(const char* name) {
  return name && IsSameName(name, "SearchItems") ? &items_ : nullptr;
}

HIterator* HFileSearch::GetIterator() {
  Run();
  next_hit_ = 0;
  return this;
}

HObject* HFileSearch::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  return hits_[next_hit_++].Get();
}

void HFileSearch::Run() {
  if (std::exchange(has_run_, true) || text_.IsEmpty()) return;
  HSharedFolder& top = CabinetGetFolder(folder_id_);
  SearchFiles(top);
  for (top.GetIterator(); !has_rest_ && top.HasNext();) {
    auto* folder = dynamic_cast<HSharedFolder*>(top.Next());
    if (!folder || folder->IsDenied(kReads)) {
      if (folder) folder->SetProperty("IsOpen", 0);
      continue;
    }
    if (LooksAtNext() && Match(folder)) hits_.emplace_back(folder);
    SearchFiles(*folder);
  }
}

void HFileSearch::SearchFiles(HSharedFolder& folder) {
  std::vector<HObject*> found;
  for (const uint32_t id : folder.GetFileIds()) {
    if (has_rest_) break;
    if (!LooksAtNext()) continue;
    bool newly_loaded = false;
    HPersist* file = folder.GetDatabase()->GetObject(id, &newly_loaded);
    if (file && Match(file)) {
      found.push_back(file);
    } else if (file && newly_loaded) {
      file->Unload();
    }
  }
  cabinet::SortByName(found);
  for (HObject* file : found) hits_.emplace_back(file);
}

bool HFileSearch::LooksAtNext() {
  has_rest_ = most_examined_ > 0 && place_ >= examined_before_ + most_examined_;
  if (has_rest_) return false;
  return place_++ >= examined_before_;
}
