#include "script/page_names.h"

#include "foundation/page_state.h"
#include "foundation/values/named_table.h"
#include "script/math_command.h"
#include "script/page_error.h"
#include "script/page_objects.h"
#include "script/string_command.h"
#include "server/arguments.h"
#include "server/split_fields.h"
#include "server/system.h"

namespace {

template <typename Command>
PageValue GetCommand() {
  return PageValue(&GetPageState<Command>());
}

constexpr Named<PageValue (*)()> kReservedNames[] = {
    {"System", [] { return PageValue(&GetCurrentSystem()); }},
    {"Login", [] { return PageValue(GetCurrentSystem().GetObject("Login")); }},
    {"Today", [] { return PageValue(GetCurrentSystem().GetRequestDate()); }},
    {"String", GetCommand<HStringCommand>},
    {"Math", GetCommand<HMathCommand>},
};

// What the request or the system has under the name; false without one. The system's children stay
// out of it: to look for one may open a store.
bool FindRequestValue(const char* name, HValue& value) {
  const HCGIArgs& arguments = HCGIArgs::GetInstance();
  if (const HProperty* argument = arguments.Find(name)) {
    value = argument->value;
    return true;
  }
  value = MergeSplitFields(arguments, name);
  if (value.GetType() == HValue::kNone) value = GetCurrentSystem().GetProperty(name);
  return value.GetType() != HValue::kNone;
}

HValue WithoutObjects(HValue value) {
  return value.GetType() == HValue::kObject ? HValue() : value;
}

}  // namespace

void PageNames::Begin(const HProperties& variables) {
  page_variables_.Clear();
  for (const HProperty& variable : variables) {
    page_variables_.FindOrAdd(variable.name) = KeptValue(variable.value);
  }
}

void PageNames::SetVariable(const char* name, PageValue value) {
  PageVariables& variables = sub_variables_ ? *sub_variables_ : page_variables_;
  variables.FindOrAdd(std::string_view(name)) = KeptValue(std::move(value));
}

const KeptValue* PageNames::FindVariable(std::string_view name) const {
  const KeptValue* const variable = sub_variables_ ? sub_variables_->Find(name) : nullptr;
  return variable ? variable : page_variables_.Find(name);
}

PageValue PageNames::Find(const char* name) {
  if (IsHiddenName(name)) return {};
  if (const auto* reserved = FindNamed(kReservedNames, name)) return (*reserved)();
  if (const KeptValue* variable = FindVariable(name)) return variable->Get();
  HValue value;
  if (FindRequestValue(name, value)) return value;
  return PageValue(GetCurrentSystem().GetObject(name));
}

PageValue PageNames::FindObject(const char* name) {
  if (IsHiddenName(name)) return {};
  if (const auto* reserved = FindNamed(kReservedNames, name)) return (*reserved)();
  if (const KeptValue* variable = FindVariable(name)) {
    PageValue value = variable->Get();
    if (value.GetObject()) return value;
  }
  return PageValue(GetCurrentSystem().GetObject(name));
}

PageValue PageNames::FindSplit(const char* name, const char* member) {
  const PageValue object = FindObject(name);
  if (object.GetObject()) return ReadMember(object, member);
  if (IsHiddenName(name)) return {};
  return HCGIArgs::GetInstance().GetValue(HString::Formatted("%s.%s", name, member).View());
}

HValue PageNames::GetValue(std::string_view name) {
  if (IsHiddenName(name)) return HValue();
  if (name.find('.') != std::string_view::npos) return GetPathValue(name);
  if (const KeptValue* variable = FindVariable(name)) {
    PageValue value = variable->Get();
    if (!value.GetObject()) return value.value;
  }
  HValue value;
  FindRequestValue(HString(name).GetText(), value);
  return WithoutObjects(std::move(value));
}

HValue PageNames::GetPathValue(std::string_view path) {
  size_t dot = path.find('.');
  PageValue value = FindObject(HString(path.substr(0, dot)).GetText());
  if (!value.GetObject()) return HCGIArgs::GetInstance().GetValue(path);
  while (dot != std::string_view::npos) {
    path.remove_prefix(dot + 1);
    dot = path.find('.');
    value = ReadMember(value, HString(path.substr(0, dot)).GetText());
  }
  return WithoutObjects(std::move(value.value));
}

void CheckMemberName(std::string_view name) {
  if (IsHiddenName(name))
    throw PageError(kPageIsWrong, HString::Formatted("hidden name: %s", name));
}

void CheckVariableName(std::string_view name) {
  CheckMemberName(name);
  // Such a variable could never be read.
  if (FindNamed(kReservedNames, name)) {
    throw PageError(kPageIsWrong, HString::Formatted("unexpected %s", name));
  }
}
