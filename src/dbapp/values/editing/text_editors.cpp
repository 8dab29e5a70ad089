#include "dbapp/values/editing/text_editors.h"

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record.h"
#include "dbapp/core/text/value_text.h"
#include "foundation/exception.h"
#include "system/system_logic.h"

using namespace dbapp;

namespace {

constexpr char kDefault[] = "Default";

HTarget* FindDefaultUser(HDBField& field) {
  if (!IsNewerThanConnectTime(&field)) return nullptr;
  const HValue setting = field.GetProperty(kDefault);
  if (!IsSameName(setting.GetString(), "login")) return FindUser(setting.GetDWord());
  HTarget* visitor = FindUser(GetVisitorId());
  return visitor && FieldUsersContain(field, *visitor) ? visitor : nullptr;
}

}  // namespace

// A phone sends a formatted text back without its markup, also when nobody has touched it. Of one
// that holds only a picture nothing is left.
bool HDBRecordStringValueEditor::IsUntouched() {
  if (IsRichTextRequest()) return false;
  const HString text = GetRequestValue().GetString();
  if (text.IsEmpty() && GetOldValue().GetString().IsEmpty()) return !GetField().IsNecessary();
  return IsAsShown(text);
}

void HDBRecordStringValueEditor::ApplyRequestValue(HDBRecord& record) {
  const HString text = GetRequestValue().GetString();
  if (text.IsEmpty()) CheckNotNecessary();
  if (GetField().GetTypeCode() == HDBFieldType::kText && IsRichTextRequest()) {
    SetHiddenFieldValue(record, GetFieldId(), GetRequestHtml());
  } else {
    RemoveHiddenFieldValue(record, GetFieldId());
  }
  SetValue(record, text);
}

void HDBRecordStringValueEditor::SetDefaultValue(HDBRecord& record) {
  SetValue(record, GetField().GetProperty(kDefault).GetString());
}

void HDBRecordImageValueEditor::ApplyRequestValue(HDBRecord& record) {
  const HString address = GetRequestValue().GetString();
  if (!address.IsEmpty()) GetField().CheckExtension(address);
  HDBRecordStringValueEditor::ApplyRequestValue(record);
}

void HDBRecordUserValueEditor::SetDefaultValue(HDBRecord& record) {
  if (HTarget* user = FindDefaultUser(GetField())) {
    SetValue(record, user->GetProperty("Name").GetString());
  }
}

bool HDBRecordURLValueEditor::IsUntouched() {
  return HDBRecordStringValueEditor::IsUntouched() && GetRequestAlias() == kept_alias_;
}

void HDBRecordURLValueEditor::ApplyRequestValue(HDBRecord& record) {
  if (!HSystemLogic::IsAllowedURLScheme(GetRequestValue().GetString(), /*use_extra_list=*/true)) {
    throw HQXException(kErrorSchemeNotAllowed);
  }
  HDBRecordStringValueEditor::ApplyRequestValue(record);
  SetAlias(record, GetRequestAlias());
}

void HDBRecordURLValueEditor::CopyValueFrom(HDBRecord& record, HDBRecord& source) {
  HDBRecordStringValueEditor::CopyValueFrom(record, source);
  SetAlias(record, GetAlias(source));
}

void HDBRecordURLValueEditor::SetDefaultValue(HDBRecord& record) {
  HDBRecordStringValueEditor::SetDefaultValue(record);
  if (HasAliases()) SetAlias(record, GetField().GetProperty("DefaultAlias").GetString());
}

void HDBRecordURLValueEditor::KeepOldValue(HDBRecord& record) {
  HDBRecordStringValueEditor::KeepOldValue(record);
  kept_alias_ = GetAlias(record);
}

bool HDBRecordURLValueEditor::IsChanged(HDBRecord& record) {
  return HDBRecordStringValueEditor::IsChanged(record) ||
         !IsSameName(GetKeptAlias(), GetAlias(record));
}

bool HDBRecordURLValueEditor::HasAliases() const {
  return !GetField().GetProperty("Alias").IsEmpty();
}

HString HDBRecordURLValueEditor::GetAlias(HDBRecord& record) const {
  return HasAliases() ? GetHiddenFieldValue(record, GetFieldId()).GetString() : HString();
}

void HDBRecordURLValueEditor::SetAlias(HDBRecord& record, const HString& alias) const {
  if (alias.IsEmpty()) {
    RemoveHiddenFieldValue(record, GetFieldId());
  } else {
    SetHiddenFieldValue(record, GetFieldId(), alias);
  }
}
