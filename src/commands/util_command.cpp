#include "commands/util_command.h"

#include "apps/mail/mailbox/sizes.h"
#include "commands/value_vector.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "server/arguments.h"
#include "server/system.h"
#include "server/uploads.h"
#include "system/personal_logic.h"

namespace {

HValue GetMultiVariable(const HArgs& arguments) {
  HValueVector& list = NewPageList();
  const HString name = arguments[0].GetString();
  for (const HProperty& argument : HCGIArgs::GetInstance()) {
    if (IsSameName(argument.name.View(), name.View())) list.Add(argument.value);
  }
  return HValue(&list);
}

HValue GetCSVPreview(const HArgs& arguments) {
  const HString text = arguments[0].GetString();
  const int32_t end = text.FindChar('\n');
  if (end <= 0) return text;
  HString line = text.Left(end);
  line.TrimRight();
  if (end + 1 < text.GetLength()) line += "...";
  return line;
}

HValue GetPrevYear(const HArgs& arguments) {
  HDate date = arguments[0].GetType() == HValue::kDate ? arguments[0].GetDate()
                                                       : GetCurrentSystem().GetRequestDate();
  date.PrevYear(date.month, date.day);
  return date;
}

HValue GetValueType(const HArgs& arguments) {
  switch (arguments[0].GetType()) {
    case HValue::kNone:
      return "undef";
    case HValue::kLong:
      return "long";
    case HValue::kDouble:
      return "double";
    case HValue::kString:
      return "string";
    case HValue::kTimeStamp:
      return "timestamp";
    case HValue::kDate:
      return "date";
    case HValue::kTime:
      return "time";
    case HValue::kDateTime:
      return "datetime";
    case HValue::kObject:
      return "pointer";
  }
  return "????";
}

HValue Upload(const HArgs& arguments) {
  if (!IsCurrentUserLoggedIn()) throw HServerException(kErrorNobodyLoggedIn);
  HFileItem& upload = HMultiPart::GetInstance().Require("File");
  if (IsSameName(arguments[0].GetString(), "Mail")) {
    HMailLogic::FormatSendReceiveLimits(HCGIArgs::GetInstance());
    mail::CheckSendLimit(upload.GetSize(), HMailLogic::GetSendReceiveLimits().send);
  }
  return HPersonalLogic::StoreUploadedFile(upload.file, arguments[0].GetString(),
                                           upload.GetFileName());
}

constexpr Named<HCommandBase::Method> kMethods[] = {
    {"GetMultiVariable", GetMultiVariable},
    {"GetCSVPreview", GetCSVPreview},
    {"GetPrevYear", GetPrevYear},
    {"ValueType", GetValueType},
    {"Upload", Upload},
};

}  // namespace

HUtilCommand::HUtilCommand() : HCommandBase(kMethods) {}
