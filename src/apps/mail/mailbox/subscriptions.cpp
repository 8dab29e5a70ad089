#include "apps/mail/mailbox/subscriptions.h"

#include <algorithm>

#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mail/mailbox/folders.h"
#include "objectdb/stores/database.h"
#include "server/stored.h"

using namespace mail;

namespace {

constexpr char kSubscribe[] = "Subscribe";
constexpr const char* kAtFirst[] = {"inbox", "sent"};
constexpr const char* kSpecialValues[] = {"inbox", "sent", "unsent"};

// Empty for a folder that cannot be subscribed.
HValue GetValueOf(HMyFolder& folder) {
  if (!HMailLogic::IsSpecialFolder(folder)) return folder.GetOID();
  const char* label = GetSpecialLabel(folder);
  return label && !IsTrash(folder) ? HValue(label) : HValue();
}

HMyFolder* FindFolderOf(const HValue& value) {
  if (value.GetType() == HValue::kString) return FindSpecialFolder(value.GetStringPointer());
  HDatabase& store = *HMailLogic::GetPersonalMail().GetDatabase();
  auto* folder = dynamic_cast<HMyFolder*>(store.GetObject(value.GetDWord()));
  return folder && !HMailLogic::IsSpecialFolder(*folder) ? folder : nullptr;
}

}  // namespace

std::vector<HMyFolder*> mail::ListSubscribedFolders() {
  std::vector<HMyFolder*> folders;
  const auto add = [&folders](const HValue& value) {
    if (HMyFolder* folder = FindFolderOf(value)) folders.push_back(folder);
  };
  const HVector* values = AsVector(HMailLogic::GetPersonalMail().GetObject(kSubscribe));
  if (!values) std::ranges::for_each(kAtFirst, add);
  for (int32_t i = 0; values && i < values->GetCount(); ++i) add(values->GetAt(i));
  return folders;
}

namespace HMailLogic {

HVector& GetSubscribe() {
  HTarget& mailbox = GetPersonalMail();
  if (HVector* values = AsVector(mailbox.GetObject(kSubscribe))) return *values;
  HVector& values = GetOrCreateValues(mailbox, kSubscribe);
  for (const char* value : kAtFirst) values.Add(value);
  return values;
}

void SetSubscribed(HMyFolder& folder, bool on, Reach reach) {
  const HValue value = GetValueOf(folder);
  if (value.IsEmpty()) return;
  HVector& values = GetSubscribe();
  if (!on) values.Remove(value);
  if (on && !values.Contains(value)) values.Add(value);
  if (reach == Reach::kFolderAlone || IsSpecialFolder(folder)) return;
  for (const uint32_t child : folder.GetChildIds()) SetSubscribed(GetFolder(child), on, reach);
}

void SetSubscriptions(std::span<const HString> names, std::span<const uint32_t> ids) {
  HVector& values = GetSubscribe();
  values.RemoveAll();
  for (const char* value : kSpecialValues) {
    if (std::find(names.begin(), names.end(), value) != names.end()) values.Add(value);
  }
  for (const uint32_t id : ids) values.Add(id);
}

bool IsSubscribed(uint32_t folder_id) {
  return std::ranges::count(ListSubscribedFolders(), folder_id, &HMyFolder::GetOID) > 0;
}

bool IsElementFolderSubscribed(HTarget& element) {
  const HMyFolder* folder = GetElementFolder(element);
  return folder && IsSubscribed(folder->GetOID());
}

}  // namespace HMailLogic
