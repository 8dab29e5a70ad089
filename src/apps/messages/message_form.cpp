#include "apps/messages/message_form.h"

#include <unordered_set>

#include "objectdb/model/object.h"
#include "server/arguments.h"
#include "server/uploads.h"

MessageForm MessageForm::OfRequest() {
  return {HCGIArgs::GetInstance(), &HMultiPart::GetInstance()};
}

std::vector<uint32_t> MessageForm::GetIds(const char* name) const {
  std::vector<uint32_t> ids;
  std::unordered_set<uint32_t> taken;
  for (const HProperty& field : fields_) {
    if (field.value.GetType() != HValue::kLong || !IsSameName(field.name.View(), name)) continue;
    if (taken.insert(field.value.GetDWord()).second) ids.push_back(field.value.GetDWord());
  }
  return ids;
}

void MessageForm::CopyTo(HObject& object, std::initializer_list<const char*> names) const {
  for (const char* name : names) object.SetProperty(name, Get(name));
}

void MessageForm::CopyTextsTo(HObject& object, std::initializer_list<const char*> names) const {
  for (const char* name : names) object.SetProperty(name, GetText(name));
}

HMultiPart* MessageForm::GetUploads() const {
  return uploads_ && uploads_->GetCount() > 0 ? uploads_ : nullptr;
}
