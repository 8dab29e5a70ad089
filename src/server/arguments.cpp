#include "server/arguments.h"

#include "foundation/exception.h"

HCGIArgs& HCGIArgs::GetInstance() {
  static HCGIArgs arguments;
  return arguments;
}

void HCGIArgs::Remove(const char* name) {
  Position found;
  while (Find(name, &found)) {
    if (find_next_ == found) find_next_ = found->next;
    RemoveAt(found);
  }
}

void HCGIArgs::Assign(const HProperties& arguments) {
  HProperties::operator=(arguments);
  find_next_ = nullptr;
}

void HCGIArgs::BeginFind(const char* name) {
  find_name_ = name;
  find_next_ = GetHeadPosition();
}

int32_t HCGIArgs::FindNext() {
  while (find_next_ && !IsSameName(find_next_->element.name.View(), find_name_.View())) {
    find_next_ = find_next_->next;
  }
  return find_next_ ? 1 : 0;
}

HValue HCGIArgs::GetNext() {
  if (!FindNext()) throw HInvalidArgumentException();
  return HProperties::GetNext(find_next_).value;
}

int32_t CollectArgIDs(const char* name, HCGIArgs& arguments, HDWordArray& ids) {
  for (const HProperty& argument : arguments) {
    if (argument.value.GetType() == HValue::kLong && IsSameName(argument.name.View(), name)) {
      ids.Add(argument.value.GetDWord());
    }
  }
  return ids.GetCount();
}

HValue ParseArgument(const HString& text) {
  HValue value = HValue::FromText(text.View());
  return value.GetString() == text ? value : HValue(text);
}
