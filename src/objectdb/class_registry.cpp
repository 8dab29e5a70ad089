#include "objectdb/class_registry.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>

#include "foundation/exception.h"

namespace {

bool strict_creation = false;

std::unordered_map<std::string_view, const HObjectRegisterBase*>& GetClasses() {
  static std::unordered_map<std::string_view, const HObjectRegisterBase*> classes(256);
  return classes;
}

}  // namespace

void HObjectRegisterBase::Register(const HObjectRegisterBase* entry) {
  // The key must be the text of the register that stays, so an earlier entry goes first.
  Unregister(entry);
  GetClasses().emplace(entry->GetClassName(), entry);
}

void HObjectRegisterBase::Unregister(const HObjectRegisterBase* entry) {
  GetClasses().erase(entry->GetClassName());
}

HPersist* HObjectRegisterBase::CreateObjectByName(HDatabase* database, const char* class_name) {
  const auto& classes = GetClasses();
  const auto entry = classes.find(class_name ? class_name : "");
  if (entry != classes.end()) return entry->second->CreateObject(database);
  if (strict_creation) throw HToolsException(6);
  return nullptr;
}

void HObjectRegisterBase::SetStrictCreation(bool strict) { strict_creation = strict; }
bool HObjectRegisterBase::GetStrictCreation() { return strict_creation; }

int32_t HObjectRegisterBase::LongestClassNameLength() {
  size_t longest = 0;
  for (const auto& [name, entry] : GetClasses()) longest = std::max(longest, name.size());
  return static_cast<int32_t>(longest);
}
