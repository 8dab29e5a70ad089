#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"

// A list for pages that is put together when it is first asked for. Pages walk it, read its
// "Count", find a row by its id, and set "Reverse" and "Rows".
class HRowList : public HObject, public HCollection, public HIterator {
 public:
  HView GetInterface(HInterfaceKind kind) override;
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  void PutProperty(const char* name, const HValue& value) override { SetProperty(name, value); }

  int32_t GetCount() override { return static_cast<int32_t>(GetRows().size()); }
  bool IsEmpty() override { return GetCount() == 0; }
  bool ContainsOID(uint32_t oid) override { return GetByOID(oid) != nullptr; }
  HObject* GetByOID(uint32_t oid) override;

  HIterator* GetIterator() override;
  bool HasNext() override;
  HObject* Next() override;

  // Forgets the rows: the next use loads them again.
  void Clear() { rows_.reset(); }

 protected:
  // The rows in their order. They belong to their store, or to the derived list.
  virtual std::vector<HObject*> Load() = 0;
  // What "Rows" was set to, for Load to go by.
  std::optional<int32_t> GetRowLimit() const { return row_limit_; }

 private:
  const std::vector<HObjectPointer>& GetRows();
  // The row that the walk has come to; null when that has gone with its store.
  HObject* GetCurrent();

  std::optional<std::vector<HObjectPointer>> rows_;
  std::optional<int32_t> row_limit_;
  bool reverse_ = false;
  size_t passed_ = 0;
};
