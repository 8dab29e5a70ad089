#include "mobile/mobile_command.h"

#include "apps/messages/folders/folders.h"
#include "foundation/text/scramble.h"
#include "foundation/text/text_functions.h"
#include "mobile/mobile_system.h"
#include "objectdb/model/target.h"
#include "server/arguments.h"
#include "server/html/html_writer.h"
#include "server/mobile_user_agent.h"
#include "server/response.h"
#include "system/smart_logic.h"

namespace {

constexpr const char* kStandardType = "text/html; charset=Shift_JIS";
constexpr std::string_view kLineReference = "&#010;";

HValue ViewText(const HArgs& arguments) {
  const HString text = arguments[0].GetString();
  std::string_view rest = text.View();
  // Some texts carry their line ends as references.
  const bool has_lines = rest.find('\n') != std::string_view::npos;
  const std::string_view line_end = has_lines ? std::string_view("\n") : kLineReference;
  for (size_t end; (end = rest.find(line_end)) != std::string_view::npos;) {
    WriteHtmlText(rest.substr(0, end));
    WriteOutput("<br>");
    rest.remove_prefix(end + line_end.size());
  }
  if (!rest.empty()) {
    WriteHtmlText(rest);
    WriteOutput(" <br>");
  }
  if (arguments.GetCount() != 2 || arguments[1].GetLong() != 0) WriteOutput("<br>");
  return HValue();
}

HValue Multiply(const HArgs& arguments) {
  if (arguments.GetCount() < 2) return HValue();
  return static_cast<int32_t>(arguments[0].GetDWord() * arguments[1].GetDWord());
}

HValue WriteMetaTags(const HArgs& arguments) {
  const bool no_cache = arguments[0].GetString().CompareNoCase("NoCache") == 0;
  WriteOutput("<META NAME=\"robots\" CONTENT=\"noindex,nofollow,noarchive\">\n");
  if (no_cache) {
    WriteOutput(
        "<META HTTP-EQUIV=\"Pragma\" Content=\"no-cache\">\n"
        "<META HTTP-EQUIV=\"Cache-Control\" Content=\"no-cache\">\n"
        "<META HTTP-EQUIV=\"Expires\" Content=\"-1\">\n");
  }
  HString carrier;
  GetMobileUserAgent().GetCarrier(carrier);
  if (carrier == "SoftBank") {
    WriteOutput("<META HTTP-EQUIV=\"Content-type\" CONTENT=\"text/html; charset=Shift_JIS\">\n");
  } else if (carrier == "au" && !no_cache) {
    WriteOutput("<META HTTP-EQUIV=\"Cache-Control\" Content=\"no-cache\">\n");
  } else if (GetMobileUserAgent().IsSmartphone()) {
    WriteOutput("<meta name=\"viewport\" id=\"iphone-viewport\" content=\"width=240\" />");
  }
  return HValue();
}

HValue GetMobileAccount(const HArgs& arguments) {
  HString account;
  if (!UnscrambleText(account, arguments[0].GetString())) return HValue();
  const int32_t end = account.FindChar(':');
  return end < 0 ? HValue() : HValue(account.Left(end));
}

HValue GetLoginURL(const HArgs&) {
  HString url;
  HTarget* user = GetCurrentLoginUser();
  return user && SmartLogic::GetLoginURL(user, url) ? HValue(url) : HValue();
}

HValue GetLoginURLAccount(const HArgs&) {
  HString parameter;
  HTarget* user = GetCurrentLoginUser();
  return user && SmartLogic::GetLoginAccountParameter(user, parameter) ? HValue(parameter)
                                                                       : HValue();
}

// The page shows so many options in all; a request argument counts them over several calls.
HValue EnumParentFoldersMenu(const HArgs& arguments) {
  HObject* folder = arguments[0].GetObject();
  HCGIArgs& request = HCGIArgs::GetInstance();
  HProperty* counter = request.Find(arguments[2].View());
  const HProperty* limit = request.Find(arguments[3].View());
  if (arguments.GetCount() <= 4 || !folder || !counter || !limit) return HValue();
  int32_t count = counter->value.GetLong();
  const int32_t most = limit->value.GetLong();
  if (count >= most) return HValue();

  const HString menu = messages::FormatFolderOptions(*folder,
                                                     {.selected_id = arguments[1].GetDWord(),
                                                      .with_marks = arguments[4].GetLong() != 0,
                                                      .limit = most},
                                                     count);
  counter->value = count;
  return menu;
}

constexpr Named<HCommandBase::Method> kMethods[] = {
    {"ViewText", ViewText},
    {"StrLeft",
     [](const HArgs& arguments) {
       return HValue(
           ShortenText(arguments[0].GetString(), arguments[1].GetLong(), arguments[2].GetLong()));
     }},
    {"Multiply", Multiply},
    {"ContentType",
     [](const HArgs& arguments) {
       WriteResponseHead(arguments.IsEmpty() ? HString(kStandardType) : arguments[0].GetString());
       return HValue();
     }},
    {"Meta", WriteMetaTags},
    {"Copyright", [](const HArgs&) { return HValue(); }},
    {"GetMobileAccount", GetMobileAccount},
    {"GetLoginURL", GetLoginURL},
    {"GetLoginURLAccount", GetLoginURLAccount},
    {"EnumParentFoldersMenu", EnumParentFoldersMenu},
    {"ChangePassword",
     [](const HArgs& arguments) {
       GetMobileSystem().ChangePasswordForm(arguments[0].GetString());
       return HValue();
     }},
};

}  // namespace

HMobileCommand::HMobileCommand() : HCommandBase(kMethods) {}
