#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/model/target.h"
#include "objectdb/trees/string_maps.h"
#include "server/arguments.h"
#include "server/stored.h"
#include "system/data_system.h"
#include "system/personal_logic.h"
#include "system/system_hooks.h"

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
void RemoveOldForms(HUniqueStringMap& forms) {
  std::vector<HString> old;
  HUniqueStringMap::Cursor form(forms);
  for (form.SeekStart(false); const HStringItem* item = form.Get(); form.Move(false)) {
    HObject* draft = forms.GetItemObject(*item);
    if (!draft || HasStayedFor(*draft, "TimeStamp", kDay)) old.push_back(item->key);
  }
  for (const HString& key : old) {
    if (HObject* draft = forms.Seek(key)) {
      for (const auto expired : GetSystemHooks().request_draft_expired) expired(*draft);
    }
    forms.RemoveByKey(key);
  }
}

}  // namespace

HTarget* HQXDataSystem::GetRequestDraft(bool create) {
  const HCGIArgs& arguments = HCGIArgs::GetInstance();
  const HString session = arguments.GetValue("SSID").GetString();
  if (session.IsEmpty() || !IsLoggedIn()) return nullptr;
  const HString key = HString::Formatted("%s/%s", session, arguments.GetValue("DRKey").GetString());
  HUniqueStringMap& forms = GetForms();
  HTarget* draft = AsTarget(forms.Seek(key));
  if (!draft && create) {
    RemoveOldForms(forms);
    draft = AsTarget(NewObjectLike(HTarget::kClassName, &forms));
    if (!forms.Add(key, draft)) throw HServerException(kErrorObjectMissing);
  }
  if (draft) draft->SetPropertyTimeStamp("TimeStamp", GetRequestTime());
  return draft;
}
