#include "mobile/mobile_system.h"

#include "commands/jobs/job_command.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/page_state.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/named_table.h"
#include "foundation/values/vector.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/target.h"
#include "script/script.h"
#include "server/arguments.h"
#include "server/html/html_writer.h"
#include "server/mime_types.h"
#include "server/mobile_user_agent.h"
#include "server/server.h"
#include "system/smart_logic.h"
#include "system/system_logic.h"

namespace {

HValue AddParameter(const HArgs& arguments) {
  if (arguments.GetCount() >= 2) {
    HCGIArgs::GetInstance().SetValue(arguments[0].GetString(), arguments[1]);
  }
  return HValue();
}

HValue RemoveParameter(const HArgs& arguments) {
  const HString name = arguments[0].GetString();
  if (!name.IsEmpty()) HCGIArgs::GetInstance().Remove(name);
  return HValue();
}

// Moves an element of an ordered list. Without a direction among the arguments, the page's own
// values tell it: the buttons of a form.
HValue ChangeOrder(const HArgs& arguments) {
  struct Direction {
    const char* name;
    bool (HCollection::*move)(uint32_t id);
  };
  static constexpr Direction kDirections[] = {
      {"Up", &HCollection::MoveUp},
      {"Down", &HCollection::MoveDown},
      {"Top", &HCollection::MoveToHead},
      {"Bottom", &HCollection::MoveToTail},
  };
  HCollection* list = AsCollection(arguments[0].GetObject());
  const uint32_t id = arguments[1].GetDWord();
  if (!list || id == 0) return HValue();
  int32_t place = 2;
  for (const Direction& direction : kDirections) {
    const HValue chosen =
        arguments.GetCount() == 2 ? HScript::GetValue(direction.name) : arguments[place++];
    if (chosen.IsEmpty()) continue;
    (list->*direction.move)(id);
    break;
  }
  return HValue();
}

}  // namespace

HMobileSystem::HMobileSystem() {
  version_ = "10.8";
  build_ = "4";
  build_timestamp_ = "20191102031435";
  HQXModules::SetFilter([](const char* name) { return SmartLogic::GetSetting(name) != 0; });
}

HMobileSystem& GetMobileSystem() {
  auto* system = dynamic_cast<HMobileSystem*>(&GetCurrentSystem());
  if (!system) throw HServerException(kErrorInternal);
  return *system;
}

HValue HMobileSystem::GetProperty(const char* name) {
  using Getter = HValue (*)();
  static constexpr Named<Getter> kProperties[] = {
      {"MobileServer", [] { return HValue(GetCurrentServer().GetProgramName()); }},
      {"BizID",
       [] {
         const HString id = GetInstallationId();
         return id.IsEmpty() ? HValue() : HValue(id);
       }},
      {"LocationPath",
       [] {
         HString address;
         return GetCurrentServer().GetBaseURL(address) ? HValue(address) : HValue();
       }},
      {"IsASP", [] { return HValue(0); }},
      {"IsCloud", [] { return HValue(0); }},
      {"UseNestedGroups", [] { return HValue(0); }},
      {"ASPVersion", [] { return HValue(); }},
      {"IsDoCoMo",
       [] {
         HString carrier;
         return GetMobileUserAgent().GetCarrier(carrier) && carrier == "DoCoMo" ? HValue(1)
                                                                                : HValue();
       }},
  };
  const Getter* getter = FindNamed(kProperties, name);
  return getter ? (*getter)() : HQXDataSystem::GetProperty(name);
}

HObject* HMobileSystem::GetObject(const char* name) {
  using Getter = HObject* (*)(HMobileSystem&);
  static constexpr Named<Getter> kChildren[] = {
      {"x", [](HMobileSystem& system) -> HObject* { return &system.layout_; }},
      {"Kit", [](HMobileSystem& system) -> HObject* { return &system.kit_; }},
      {"Job", [](HMobileSystem&) -> HObject* { return &GetPageState<HJobCommand>(); }},
      {"Command", [](HMobileSystem& system) -> HObject* { return &system.command_; }},
      {"MIME", [](HMobileSystem&) -> HObject* { return &GetPageState<HMIMEFile>(); }},
      {"Modules", [](HMobileSystem& system) -> HObject* { return &system.modules_; }},
      {"Args", [](HMobileSystem& system) -> HObject* { return &system.arguments_; }},
      {"AssistantMessages",
       [](HMobileSystem& system) -> HObject* { return &system.assistant_messages_; }},
      {"UserAgent", [](HMobileSystem&) -> HObject* { return &GetMobileUserAgent(); }},
  };
  const Getter* getter = FindNamed(kChildren, name);
  return getter ? (*getter)(*this) : HQXDataSystem::GetObject(name);
}

HValue HMobileSystem::CallMethod(const char* name, const HArgs& arguments) {
  using Method = HValue (*)(HMobileSystem&, const HArgs&);
  static constexpr Named<Method> kMethods[] = {
      {"AddParameter", [](HMobileSystem&, const HArgs& values) { return AddParameter(values); }},
      {"RemoveParameter",
       [](HMobileSystem&, const HArgs& values) { return RemoveParameter(values); }},
      {"Refuse",
       [](HMobileSystem&, const HArgs& values) -> HValue {
         const int32_t code = values[0].GetLong();
         throw HServerException(code > 0 ? code : kErrorInternal);
       }},
      {"ChangeOrder", [](HMobileSystem&, const HArgs& values) { return ChangeOrder(values); }},
      {"GetPasswordPeriod",
       [](HMobileSystem& system, const HArgs&) {
         HTarget* user = system.GetLoginUser();
         if (!user) return HValue(-1);
         return HValue(HSystemLogic::GetPasswordDaysLeft(system.GetPasswordTimeStamp(*user), true));
       }},
      {"GetPasswordStatus",
       [](HMobileSystem& system, const HArgs&) {
         HTarget* user = system.GetLoginUser();
         if (!user) return HValue();
         const int32_t changed = system.GetPasswordTimeStamp(*user);
         if (HSystemLogic::IsPasswordExpired(changed, true)) return HValue("Expired");
         return HSystemLogic::IsPasswordInAlertPeriod(changed, true) ? HValue("Alert") : HValue();
       }},
  };
  const Method* method = FindNamed(kMethods, name);
  return method ? (*method)(*this, arguments) : HQXDataSystem::CallMethod(name, arguments);
}

bool HMobileSystem::FormatMailAddressLink(const HString& address, HString& link) {
  HString session;
  if (links_mail_ == false || !GetSessionCookie(session)) return false;
  if (!links_mail_) {
    HTarget* user = GetLoginUser();
    HObject* config = user ? user->GetObject("Config") : nullptr;
    links_mail_ = user && HQXModules::IsModuleAvailable("Basic") &&
                  HQXModules::IsModuleAvailable("Mail") &&
                  !(config && config->GetProperty("BrowserMail").GetLong() != 0);
    if (!*links_mail_) return false;
  }
  link.Format("<a href=\"%s?a=%s&p=wmSD&text=%s\">%s</a>", GetCurrentServer().GetProgramName(),
              UrlEncodeForm(session), UrlEncodeForm(address), MakeEscapedHtml(address));
  return true;
}
