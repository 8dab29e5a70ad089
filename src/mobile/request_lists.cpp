#include "mobile/request_lists.h"

#include "foundation/values/named_table.h"

HValue HSystemArgs::GetProperty(const char* name) {
  if (next_ == 0 || !name) return HValue();
  const HProperty& current = arguments_[next_ - 1];
  if (IsSameName(name, "Name")) return current.name;
  return IsSameName(name, "Value") ? current.value : HValue();
}

HIterator* HSystemArgs::GetIterator() {
  const HCGIArgs& arguments = HCGIArgs::GetInstance();
  arguments_.assign(arguments.begin(), arguments.end());
  next_ = 0;
  return this;
}

HObject* HSystemArgs::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  ++next_;
  return this;
}

HIterator* HAssistantMessages::GetIterator() {
  next_ = 0;
  return this;
}

HObject* HAssistantMessages::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  return &messages_[next_++];
}
