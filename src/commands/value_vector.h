#pragma once

#include <deque>

#include "foundation/page_state.h"
#include "foundation/values/arrays.h"
#include "foundation/values/vector.h"
#include "objectdb/model/object.h"
#include "server/request.h"

// A list of ids for pages. Whatever is added is kept as a number; see HRequest::ReportPageSlip.
class HValueVector : public HObject, public HVector {
 public:
  HView GetInterface(HInterfaceKind kind) override {
    return kind == HInterfaceKind::kVector ? HView(static_cast<HVector*>(this)) : HView();
  }
  int32_t GetCount() const override { return values_.GetCount(); }
  bool Add(const HValue& value) override {
    const uint32_t id = value.GetDWord();
    if (id == 0 && !value.IsEmpty() && value.GetString() != "0") {
      GetCurrentRequest().ReportPageSlip(HString::Formatted("\"%s\" is no id", value.GetString()));
    }
    values_.Add(id);
    return true;
  }
  void RemoveAll() override { values_.RemoveAll(); }
  // HInvalidArgumentException outside the list.
  HValue GetAt(int32_t index) const override { return values_.GetAt(index); }

 private:
  HDWordArray values_;
};

// An empty list that a method can answer: it lives as long as the page.
inline HValueVector& NewPageList() {
  return GetPageState<std::deque<HValueVector>>().emplace_back();
}

// A list that is and stays empty, for calls that ask for one.
inline const HValueVector& EmptyValueVector() {
  static const HValueVector vector;
  return vector;
}
