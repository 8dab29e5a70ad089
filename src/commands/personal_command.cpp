#include "commands/personal_command.h"

#include "apps/mail/mailbox/news.h"
#include "apps/messages/notifications/news.h"
#include "apps/projects/notices.h"
#include "apps/reports/notices.h"
#include "foundation/page_state.h"
#include "system/personal_logic.h"

namespace {

// A list of the start page, as things stand now.
HValue Refreshed(HRowList& list) {
  list.Clear();
  return &list;
}

HValue ReuseFile(const HArgs& arguments) {
  if (arguments.GetCount() < 3) return HValue();
  return HPersonalLogic::ReuseFile(arguments[0].GetString(), arguments[1].GetString(),
                                   arguments[2].GetDWord(), arguments[3].GetDWord());
}

HValue SetSmartViewField(const HArgs& arguments) {
  if (arguments.GetCount() >= 2) {
    HPersonalLogic::SetSmartViewField(arguments[0].GetDWord(), arguments[1]);
  }
  return HValue();
}

HValue GetSmartViewField(const HArgs& arguments) {
  return arguments.IsEmpty() ? HValue()
                             : HPersonalLogic::GetSmartViewField(arguments[0].GetDWord());
}

constexpr Named<HCommandBase::Method> kMethods[] = {
    {"GetPrivateMessages", [](const HArgs&) { return Refreshed(GetSmartPrivateMessages()); }},
    {"GetPublicMessages", [](const HArgs&) { return Refreshed(GetSmartPublicMessages()); }},
    {"GetNotifiedMail",
     [](const HArgs&) { return Refreshed(GetPageState<HPersonalNotifiedMail>()); }},
    {"GetNotifiedProjectIds", [](const HArgs&) { return Refreshed(GetNotifiedProjectIds()); }},
    {"GetNotifiedReportIdMap", [](const HArgs&) { return Refreshed(GetNotifiedReportIdMap()); }},
    {"ReuseFile", ReuseFile},
    {"SetSmartViewField", SetSmartViewField},
    {"GetSmartViewField", GetSmartViewField},
};

}  // namespace

HPersonalCommand::HPersonalCommand() : HCommandBase(kMethods) {}
