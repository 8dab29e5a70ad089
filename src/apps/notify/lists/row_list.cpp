#include "apps/notify/lists/row_list.h"

#include "foundation/exception.h"
#include "foundation/values/named_table.h"

HView HRowList::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this)) : HView();
}

HValue HRowList::GetProperty(const char* name) {
  return name && IsSameName(name, "Count") ? HValue(GetCount()) : HValue();
}

void HRowList::SetProperty(const char* name, const HValue& value) {
  if (!name) return;
  if (IsSameName(name, "Reverse")) {
    reverse_ = value.GetLong() != 0;
  } else if (IsSameName(name, "Rows") && row_limit_ != value.GetLong()) {
    row_limit_ = value.GetLong();
    Clear();
  }
}

HObject* HRowList::GetByOID(uint32_t oid) {
  for (const HObjectPointer& row : GetRows()) {
    if (row.Get() && row.Get()->GetOID() == oid) return row.Get();
  }
  return nullptr;
}

HIterator* HRowList::GetIterator() {
  passed_ = 0;
  return this;
}

bool HRowList::HasNext() {
  for (; passed_ < GetRows().size(); ++passed_) {
    if (GetCurrent()) return true;
  }
  return false;
}

HObject* HRowList::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  HObject* row = GetCurrent();
  ++passed_;
  return row;
}

const std::vector<HObjectPointer>& HRowList::GetRows() {
  if (!rows_) {
    const std::vector<HObject*> loaded = Load();
    rows_.emplace(loaded.begin(), loaded.end());
  }
  return *rows_;
}

HObject* HRowList::GetCurrent() {
  const std::vector<HObjectPointer>& rows = GetRows();
  return rows[reverse_ ? rows.size() - 1 - passed_ : passed_].Get();
}
