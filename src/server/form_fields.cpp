#include "server/form_fields.h"

#include <set>

#include "server/arguments.h"
#include "server/split_fields.h"

namespace {

struct ByName {
  bool operator()(const HString& a, const HString& b) const { return a.CompareNoCase(b) < 0; }
};

// The names of whole fields, as they came with this process's request.
std::set<HString, ByName>& GetFormNames() {
  static std::set<HString, ByName> names;
  return names;
}

void AddName(std::string_view name) { GetFormNames().emplace(GetWholeFieldName(name)); }

}  // namespace

void LetFormPrevail(int32_t first_of_form, std::span<const HString> file_fields) {
  HCGIArgs& arguments = HCGIArgs::GetInstance();
  GetFormNames().clear();
  for (const HString& name : file_fields) AddName(name.View());
  int32_t place = 0;
  for (const HProperty& argument : arguments) {
    if (place++ < first_of_form) continue;
    AddName(argument.name.View());
    if (IsSameName(argument.name.View(), kShown)) AddName(argument.value.GetString().View());
  }
  for (auto next = arguments.GetHeadPosition(); first_of_form > 0; --first_of_form) {
    const auto position = next;
    next = next->next;
    if (IsFromForm(position->element.name.View())) arguments.RemoveAt(position);
  }
}

bool IsFromForm(std::string_view name) { return GetFormNames().contains(GetWholeFieldName(name)); }

void RestoreYenSigns(HString& text) {
  const bool is_path = text.Mid(1, 2) == ":\\" || text.View().starts_with("\\\\");
  if (!is_path) text.Replace("\\", "¥");
}
