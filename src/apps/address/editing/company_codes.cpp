#include "apps/address/editing/company_codes.h"

#include "apps/address/card_records.h"
#include "apps/address/cards.h"
#include "apps/address/errors.h"
#include "apps/address/members.h"
#include "foundation/exception.h"
#include "foundation/text/text_checks.h"
#include "server/stored.h"

using namespace address;
using AddressLogic::GetCodeSetting;
using AddressLogic::GetSignIndex;

namespace {

constexpr int32_t kUsualDigits = 5;

HString Pad(HString digits, HObject& setting) {
  const int32_t order = setting.GetProperty("Order").GetLong();
  while (digits.GetLength() < (order != 0 ? order : kUsualDigits)) digits.Insert(0, "0");
  return digits;
}

void FileUnder(HTarget& company, HMap& index, const HString& code) {
  company.RemoveRelation("SignIndex");
  company.SetProperty(kSign, code);
  if (!code.IsEmpty()) RequireDone(index.Add(code, &company));
}

}  // namespace

void AddressLogic::NumberCompanyCode(HTarget& company, HMap& index, HObject& setting) {
  uint32_t number = setting.GetProperty("Max").GetDWord();
  HString code;
  do {
    code = Pad(HString::Formatted("%lu", ++number), setting);
  } while (index.ContainsKey(code));
  setting.SetProperty("Max", number);
  FileUnder(company, index, code);
}

namespace address {

bool IsCodeNumbered(const HString& typed) {
  return typed.IsEmpty() && !HasValue(GetCodeSetting(), "Manual");
}

HString PadCode(HString digits) { return Pad(std::move(digits), GetCodeSetting()); }

void CheckTypedCode(HTarget* company, const HString& code) {
  if (IsBlankText(code)) {
    if (HasFlag(GetCodeSetting(), "Necessary")) throw HServerException(kErrorBlankText);
    return;
  }
  const bool is_its_own = company && GetText(*company, kSign) == code;
  if (!is_its_own && GetSignIndex().ContainsKey(code)) throw HQXException(kErrorCodeTaken);
}

void SetTypedCode(HTarget& company, const HString& code) {
  CheckTypedCode(&company, code);
  if (code == GetText(company, kSign)) return;
  FileUnder(company, GetSignIndex(), IsBlankText(code) ? HString() : code);
}

}  // namespace address
