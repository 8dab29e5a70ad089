#include "objectdb/model/class_registry.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/exception.h"

namespace {

bool strict_creation = false;

// The classes by name, each in the slot that its name leads to or in the next free one. Every
// process registers them all before it does anything else, so there is little to do for each.
class ClassTable {
 public:
  const HObjectRegisterBase* Find(std::string_view name) { return Seek(name); }
  void Set(const HObjectRegisterBase* entry) {
    const HObjectRegisterBase*& slot = Seek(entry->GetClassName());
    if (!slot) ++count_;
    slot = entry;
    if (count_ > slots_.size() / 2) Rebuild(slots_.size() * 2);
  }
  void Remove(std::string_view name) {
    const HObjectRegisterBase*& slot = Seek(name);
    if (std::exchange(slot, nullptr)) Rebuild(slots_.size());
  }
  const std::vector<const HObjectRegisterBase*>& GetSlots() const { return slots_; }

 private:
  // The slot of that name, or the free one where it belongs.
  const HObjectRegisterBase*& Seek(std::string_view name) {
    size_t slot = std::hash<std::string_view>()(name) % slots_.size();
    while (slots_[slot] && slots_[slot]->GetClassName() != name) slot = (slot + 1) % slots_.size();
    return slots_[slot];
  }
  void Rebuild(size_t size) {
    count_ = 0;
    for (const auto* entry : std::exchange(slots_, std::vector<const HObjectRegisterBase*>(size)))
      if (entry) Set(entry);
  }

  std::vector<const HObjectRegisterBase*> slots_ = std::vector<const HObjectRegisterBase*>(512);
  size_t count_ = 0;
};

ClassTable& GetClasses() {
  static ClassTable classes;
  return classes;
}

}  // namespace

void HObjectRegisterBase::Register(const HObjectRegisterBase* entry) { GetClasses().Set(entry); }

void HObjectRegisterBase::Unregister(const HObjectRegisterBase* entry) {
  GetClasses().Remove(entry->GetClassName());
}

HPersist* HObjectRegisterBase::CreateObjectByName(HDatabase* database,
                                                  std::string_view class_name) {
  const HObjectRegisterBase* entry = GetClasses().Find(class_name);
  if (entry) return entry->CreateObject(database);
  if (strict_creation) throw HToolsException(6);
  return nullptr;
}

void HObjectRegisterBase::SetStrictCreation(bool strict) { strict_creation = strict; }
bool HObjectRegisterBase::GetStrictCreation() { return strict_creation; }

int32_t HObjectRegisterBase::LongestClassNameLength() {
  size_t longest = 0;
  for (const HObjectRegisterBase* entry : GetClasses().GetSlots())
    if (entry) longest = std::max(longest, std::strlen(entry->GetClassName()));
  return static_cast<int32_t>(longest);
}
