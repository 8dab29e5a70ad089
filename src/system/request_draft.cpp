#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/string_maps.h"
#include "objectdb/target.h"
#include "server/arguments.h"
#include "server/named_objects.h"
#include "system/data_system.h"
#include "system/personal_logic.h"

namespace {

constexpr int32_t kDay = 86400;

HUniqueStringMap& GetForms() {
  auto* forms = dynamic_cast<HUniqueStringMap*>(
      GetOrCreateObject(&HPersonalLogic::GetPersonalDraft(), "Forms", HInterfaceKind::kMap,
                        HUniqueStringMap::kClassName));
  if (!forms) throw HServerException(kErrorObjectMissing);
  return *forms;
}

// Nobody comes back to a form after a day.
void RemoveOldForms(HUniqueStringMap& forms, int32_t now) {
  std::vector<HString> old;
  HUniqueStringMap::Cursor form(forms);
  for (form.SeekStart(false); const HStringItem* item = form.Get(); form.Move(false)) {
    HObject* draft = forms.GetItemObject(*item);
    if (!draft || draft->GetProperty("TimeStamp").GetLong() < now - kDay) old.push_back(item->key);
  }
  for (const HString& key : old) forms.RemoveByKey(key);
}

}  // namespace

HTarget* HQXDataSystem::GetRequestDraft(bool create) {
  const HCGIArgs& arguments = HCGIArgs::GetInstance();
  const HString session = arguments.GetValue("SSID").GetString();
  if (session.IsEmpty() || !IsLoggedIn()) return nullptr;
  const HString key = HString::Formatted("%s/%s", session, arguments.GetValue("DRKey").GetString());
  HUniqueStringMap& forms = GetForms();
  HTarget* draft = AsTarget(forms.Seek(key));
  if (draft || !create) return draft;

  RemoveOldForms(forms, GetRequestTime());
  draft = AsTarget(NewObjectLike(HTarget::kClassName, &forms));
  if (!forms.Add(key, draft)) throw HServerException(kErrorObjectMissing);
  draft->SetPropertyTimeStamp("TimeStamp", GetRequestTime());
  return draft;
}
