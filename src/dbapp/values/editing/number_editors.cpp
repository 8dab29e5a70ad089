/*
 * Checks and stores the input of number, yes or no, link and count button fields.
 * ApplyRequestValue takes what the subclass returns from GetRequestValue; bad numbers and links
 * throw before anything is stored. A count button also keeps a list of users, and its value is
 * drawn from that list.
 */
#include "dbapp/values/editing/number_editors.h"

#include "apps/address/cards.h"
#include "apps/files/shared_file.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record.h"
#include "dbapp/core/text/number_text.h"
#include "dbapp/schema/reactions/count_buttons.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

std::optional<double> GetNumberSetting(HDBField& field, const char* key) {
  const HValue setting = field.GetProperty(key);
  // A setting of another type than kDouble counts as not set.
  return setting.GetType() == HValue::kDouble ? std::optional(setting.GetDouble()) : std::nullopt;
}

bool IsWithinBounds(double number, HDBField& field) {
  // A missing bound is replaced by the number itself, so its comparison holds. With "Min" 1 and no
  // "Max", 0 fails and 50 passes; 1 passes too, since the bounds are included.
  return number >= GetNumberSetting(field, "Min").value_or(number) &&
         number <= GetNumberSetting(field, "Max").value_or(number);
}

}  // namespace

void HDBRecordNumberValueEditor::ApplyRequestValue(HDBRecord& record) {
  const HValue input = GetRequestValue();
  if (input.IsEmpty()) return ApplyNoInput(record);
  const std::optional<double> number = DBValueToDouble(input, GetField().GetDecimals());
  if (!number || !IsWithinBounds(*number, GetField())) throw HQXException(kErrorInvalidNumber);
  SetValue(record, *number);
}

void HDBRecordNumberValueEditor::SetDefaultValue(HDBRecord& record) {
  if (const auto number = GetNumberSetting(GetField(), "Default")) SetValue(record, *number);
}

void HDBRecordBooleanValueEditor::ApplyRequestValue(HDBRecord& record) {
  SetValue(record, TrueOrEmpty(GetRequestValue().GetLong() != 0));
}

void HDBRecordBooleanValueEditor::SetDefaultValue(HDBRecord& record) {
  SetValue(record, TrueOrEmpty(HasFlag(GetField(), "Default")));
}

void HDBRecordApplicationValueEditor::ApplyRequestValue(HDBRecord& record) {
  const HValue id = GetRequestValue();
  // The type is tested first, because IsLinkAlive reads the value as an id.
  if (!id.IsEmpty() && id.GetType() != HValue::kLong) throw HQXException(kErrorInvalidLink);
  if (!IsLinkAlive(id)) return ApplyNoInput(record);
  SetValue(record, id);
}

void HDBRecordApplicationValueEditor::CopyValueFrom(HDBRecord& record, HDBRecord& source) {
  // A dead link is left out of the copy without an error.
  if (IsLinkAlive(GetValue(source))) HDBRecordValueEditor::CopyValueFrom(record, source);
}

bool HDBRecordApplicationValueEditor::IsLinkAlive(const HValue& id) const {
  if (id.IsEmpty()) return false;
  return GetField().GetTypeCode() == HDBFieldType::kAppAddress
             ? AddressLogic::GetCards().GetByOID(id.GetDWord()) != nullptr
             : !CabinetIsFileRemoved(id.GetDWord());
}

void HDBRecordCountButtonValueEditor::ApplyRequestValue(HDBRecord& record) {
  HValues& users = GetCountButtonUsers(record, GetFieldId());
  if (const uint32_t visitor = GetVisitorId()) {
    const HString input = GetRequestValue().GetString();
    // The test for Contains makes a second press harmless: with user 7 in the list, "on" from user
    // 9 gives 2, another "on" still 2, and "off" 1.
    if (IsSameName(input, kPress) && !users.Contains(visitor)) users.Add(visitor);
    if (IsSameName(input, kRelease)) users.Remove(HValue(visitor));
  }
  // Counting the list anew, instead of adding or taking one, keeps value and list equal. For
  // visitor id 0 the list stays as it was and its count is stored again.
  SetValue(record, users.GetCount());
}
