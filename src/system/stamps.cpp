#include "system/stamps.h"

#include <charconv>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/values/vector.h"
#include "objectdb/model/record.h"
#include "server/named_objects.h"
#include "server/system.h"
#include "system/login_user.h"

namespace {

constexpr int32_t kFullAccess = 100;

struct StampNames {
  const char* time;
  const char* user_id;
  const char* user_name;
  const char* group;
};

void Stamp(HObject& object, const StampNames& names, const HString& group) {
  HTarget& user = RequireLoginUser();
  object.SetPropertyTimeStamp(names.time, GetCurrentSystem().GetRequestTime());
  object.SetPropertyDWord(names.user_id, user.GetOID());
  object.SetPropertyString(names.user_name, user.GetProperty("Name").GetString());
  const HString own = FindOwnGroupName(group);
  if (!own.IsEmpty()) object.SetPropertyString(names.group, own);
}

// 0 for a name that is none. A number too large for an id must not become somebody else's.
uint32_t ParseId(std::string_view name) {
  uint32_t id = 0;
  const char* const end = name.data() + name.size();
  return std::from_chars(name.data(), end, id).ptr == end ? id : 0;
}

}  // namespace

void StampCreator(HObject& object, const HString& group) {
  Stamp(object, {"CTime", "UID", "Creator", "Group"}, group);
}

void StampModifier(HObject& object, const HString& group) {
  Stamp(object, {"MTime", "MID", "Modifier", "ModifierGroup"}, group);
}

void StoreAccessSettings(HObject* object, const HProperties& settings, const char* name) {
  HRecord* access = AsRecord(GetOrCreateObject(object, name, HInterfaceKind::kRecord, "Access"));
  access->RemoveAllValues();
  access->SetProperty("All", settings.GetValue("All"));
  for (const HProperty& setting : settings) {
    const uint32_t id = ParseId(setting.name);
    if (id && !setting.value.IsEmpty()) access->SetValueAt(id, setting.value);
  }
}

void LoadAccessSettings(HObject* object, HProperties& settings, const char* name) {
  HObject* access = object ? object->GetObject(name) : nullptr;
  if (!access) {
    settings.SetValue("All", kFullAccess);
    return;
  }
  const HValue all = access->GetProperty("All");
  if (!all.IsEmpty()) settings.SetValue("All", all);
  const HVector* ids = AsVector(access->GetObject("IDs"));
  for (int32_t i = 0; ids && i < ids->GetCount(); ++i) {
    const uint32_t id = ids->GetAt(i).GetDWord();
    settings.SetValue(HString::Formatted("%lu", id), AsRecord(access)->GetValueAt(id));
  }
}
