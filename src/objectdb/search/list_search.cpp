#include "objectdb/search/list_search.h"

#include <algorithm>
#include <utility>

#include "foundation/exception.h"
#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"
#include "objectdb/search/page_cutter.h"
#include "objectdb/stores/database.h"

namespace {

using Cutter = PageCutter<uint32_t>;

}  // namespace

HView HListSearch::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this))
                                             : HObject::GetInterface(kind);
}

HValue HListSearch::GetProperty(const char* name) {
  constexpr Named<int32_t HListSearch::*> kNumbers[] = {
      {"HID", &HListSearch::head_},     {"Head", &HListSearch::head_},
      {"PID", &HListSearch::previous_}, {"Prev", &HListSearch::previous_},
      {"NID", &HListSearch::next_},     {"Next", &HListSearch::next_},
      {"Pos", &HListSearch::examined_},
  };
  if (name && IsSameName(name, "Rows")) return rows_;
  const auto* number = FindNamed(kNumbers, name);
  if (!number) return HValue();
  Run();
  return this->**number;
}

void HListSearch::SetProperty(const char* name, const HValue& value) {
  constexpr Named<int32_t HListSearch::*> kPageNumbers[] = {
      {"Rows", &HListSearch::rows_},
      {"HID", &HListSearch::head_},
      {"PID", &HListSearch::previous_},
      {"NID", &HListSearch::next_},
  };
  constexpr Named<void (*)(HListSearch&, const HValue&)> kSetters[] = {
      {"Pos", [](HListSearch& s, const HValue& v) { s.examined_ = v.GetLong(); }},
      {"SearchNum", [](HListSearch& s, const HValue& v) { s.search_limit_ = v.GetLong(); }},
      {"SearchAND", [](HListSearch& s, const HValue& v) { s.SetMatchAll(v.GetLong() != 0); }},
      {"SearchText",
       [](HListSearch& s, const HValue& v) {
         s.SetSearchText(v.GetString());
         s.ParseSearchText();
       }},
  };
  if (const auto* number = FindNamed(kPageNumbers, name)) {
    this->** number = value.GetLong();
    if (*number == &HListSearch::previous_) is_previous_given_ = previous_ > 0;
    DropPage();
  } else if (const auto* set = FindNamed(kSetters, name)) {
    (*set)(*this, value);
  }
}

HObject* HListSearch::GetObject(const char* name) {
  return name && IsSameName(name, "SearchItems") ? &GetSearchItems() : nullptr;
}

bool HListSearch::SetObject(const char* name, HObject* object) {
  if (!name) return false;
  if (IsSameName(name, "Content")) return SetTargetList(dynamic_cast<HContainerList*>(object));
  if (IsSameName(name, "SearchExpr")) {
    SetConditionsSource(object);
    DropPage();
    return true;
  }
  // An object that pages want to keep: this search frees only what it has loaded itself.
  return IsSameName(name, "NoDeactivate");
}

bool HListSearch::RemoveObject(const char* name) {
  return name && IsSameName(name, "SearchExpr") && SetObject(name, nullptr);
}

HValue HListSearch::CallMethod(const char* name, const HArgs& args) {
  HObject* object = args[0].GetObject();
  const bool is_hit = name && IsSameName(name, "HitTest") && object && Match(object);
  return TrueOrEmpty(is_hit);
}

bool HListSearch::SetTargetList(HContainerList* list) {
  if (!list || target_.Get()) return false;
  target_.Set(list);
  return true;
}

void HListSearch::Reset() {
  DropPage();
  head_ = previous_ = next_ = 0;
  is_previous_given_ = false;
  target_.Set(nullptr);
  SetConditionsSource(nullptr);
  text_ = "";
  words_.clear();
  items_.names.clear();
  items_.indexes.clear();
}

bool HListSearch::FindResult(uint32_t oid) {
  Run();
  return std::ranges::find(results_, oid) != results_.end();
}

bool HListSearch::Contains(HObject* object) {
  const HPersist* list = GetTargetList();
  const HPersist* member = list ? list->AsNeighbour(object) : nullptr;
  return member && member->GetOID() != 0 && FindResult(member->GetOID());
}

HIterator* HListSearch::GetIterator() {
  Run();
  position_ = 0;
  return this;
}

bool HListSearch::HasNext() {
  while (position_ < results_.size() && !ResolveElement(results_[position_])) ++position_;
  return position_ < results_.size();
}

HObject* HListSearch::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  return ResolveElement(results_[position_++]);
}

int32_t HListSearch::FirstPosition() const { return LastPosition() < 0 ? -1 : 0; }

int32_t HListSearch::LastPosition() const {
  HContainerList* list = GetTargetList();
  return list ? list->GetCount() - 1 : -1;
}

uint32_t HListSearch::Step(int32_t& position, int32_t by) const {
  const int32_t last = LastPosition();
  if (position < 0 || position > last) throw HInvalidArgumentException();
  HContainerList* list = GetTargetList();
  const int32_t index = list->IsReverse() ? last - position : position;
  position += by;
  if (position > last) position = -1;
  return list->GetItems()[static_cast<size_t>(index)].GetOID();
}

HObject* HListSearch::ResolveElement(uint32_t oid) const {
  const HContainerList* list = GetTargetList();
  return list ? list->GetDatabase()->GetObject(oid) : nullptr;
}

void HListSearch::DropPage() {
  results_.clear();
  position_ = 0;
  is_cut_ = false;
}

void HListSearch::Run() {
  if (is_cut_) return;
  is_cut_ = true;
  if (HasConditionsSource() || !text_.IsEmpty()) {
    Execute();
  } else if (rows_ >= 1) {
    CutPage(false);
  }
}

void HListSearch::Execute() {
  const bool has_aim =
      HasConditionsSource() ? GetConditionCount() > 0 : !text_.IsEmpty() && !items_.HasNone();
  if (has_aim && rows_ >= 0) CutPage(true);
}

void HListSearch::CutPage(bool filtered) {
  if (!GetTargetList()) return;
  const bool keeps_previous = std::exchange(is_previous_given_, false);
  std::vector<uint32_t> oids;
  for (int32_t position = FirstPosition(); position >= 0;) oids.push_back(StepForward(position));
  const size_t capacity = rows_ > 0 ? static_cast<size_t>(rows_) : oids.size();

  if (head_ == kLastPage) {
    Cutter cutter(capacity, Cutter::Until::kFull);
    size_t place = oids.size();
    while (place > 0 && !cutter.IsDone() && !IsLimitReached()) {
      if (Shows(oids[--place], filtered, &examined_)) cutter.Take(oids[place]);
    }
    results_ = cutter.GetPage();
    std::ranges::reverse(results_);
    head_ = results_.empty() ? 0 : static_cast<int32_t>(results_.front());
    previous_ = FindPreviousHead(oids, place, filtered);
    next_ = 0;
    return;
  }

  Cutter cutter(capacity);
  size_t place = 0;
  if (head_ == 0) {
    previous_ = 0;
  } else {
    const auto head = std::ranges::find(oids, static_cast<uint32_t>(head_));
    if (head == oids.end()) return;
    place = static_cast<size_t>(head - oids.begin());
    if (!keeps_previous) previous_ = FindPreviousHead(oids, place, filtered);
    cutter.Take(oids[place++]);
  }
  for (; place < oids.size() && !cutter.IsDone() && !IsLimitReached(); ++place) {
    if (Shows(oids[place], filtered, &examined_)) cutter.Take(oids[place]);
  }
  results_ = cutter.GetPage();
  next_ = static_cast<int32_t>(cutter.GetNext().value_or(0));
  if (head_ == 0 && !results_.empty()) head_ = static_cast<int32_t>(results_.front());
}

int32_t HListSearch::FindPreviousHead(const std::vector<uint32_t>& oids, size_t place,
                                      bool filtered) {
  Cutter cutter(static_cast<size_t>(std::max(rows_, 0)), Cutter::Until::kFull);
  while (place > 0 && !cutter.IsDone()) {
    if (Shows(oids[--place], filtered)) cutter.Take(oids[place]);
  }
  return static_cast<int32_t>(cutter.GetLast().value_or(0));
}

bool HListSearch::Shows(uint32_t oid, bool filtered, int32_t* examined) {
  if (!filtered) return true;
  const HDatabase& store = *GetTargetList()->GetDatabase();
  const bool was_loaded = store.FindLoaded(oid) != nullptr;
  HObject* object = ResolveElement(oid);
  if (!object) return false;
  if (examined) ++*examined;
  if (Match(object)) return true;
  if (HPersist* loaded = was_loaded ? nullptr : store.FindLoaded(oid)) loaded->Unload();
  return false;
}
