/*
 * Holds one constant row for each application with mention notifications, so that other code can
 * look up the differences and need not branch on the application. Checks at compile time make sure
 * that the rows have their required fields and that every application is accounted for exactly
 * once. The lookups search the table by letter, page name or application. The functions named in
 * the rows run after the general properties are set, and fill in what is particular to one kind.
 */
#include "apps/notify/notifications/kinds.h"

#include <algorithm>

#include "apps/notify/alerts/alert_data.h"
#include "apps/notify/notifications/intake.h"
#include "apps/notify/notifications/item_key.h"
#include "apps/notify/notifications/registry.h"
#include "foundation/values/named_table.h"

namespace notify {
namespace {

using enum Application;

// The part of a key that tells what happened, where it stands behind two numbers of the item.
constexpr int32_t kChangePart = 4;

// Besides the registration by application, the entry is registered under its library, whose id is
// part 1 of the key. The first character of part 4 selects the type, so "c-4-17-0-m" gives
// "modify".
void SetLibraryDetails(const HInternalAlertData& alert, const ItemKey& key, HObject& entry) {
  RegisterNotificationWithLibrary(key.GetNumber(1), entry);
  static constexpr LetterName kTypes[] = {
      {'a', "add"}, {'d', "delete"}, {'m', "modify"}, {'r', "remind"}};
  SetNotificationType(entry, kTypes, key.GetText(kChangePart).GetFirstChar());
  entry.SetProperty("CondType", HValue(GetApplicationLine(alert, 1)).GetLong());
}

void SetMessageDetails(const HInternalAlertData&, const ItemKey& key, HObject& entry) {
  // Only a key of exactly five parts names the change: "m-3-17-0-a" sets "Type" to "a". For any
  // other length the letter "m" stays.
  if (key.GetCount() == kChangePart + 1) entry.SetProperty("Type", key.GetText(kChangePart));
}

void SetProjectDetails(const HInternalAlertData& alert, const ItemKey&, HObject& entry) {
  entry.SetProperty("DocTitle", GetApplicationLine(alert, 2));
}

void SetScheduleDetails(const HInternalAlertData& alert, const ItemKey& key, HObject& entry) {
  // Part 2 is the letter that the row's null key number passes over. For "s-5-m" it is "m", which
  // becomes "event_modify".
  SetScheduleNotificationProperties(alert, key.GetText(2).GetFirstChar(), entry);
  entry.SetProperty("Title", alert.subject);
}

void SetWorkflowDetails(const HInternalAlertData& alert, const ItemKey&, HObject& entry) {
  entry.SetProperty("CurrentType", GetApplicationLine(alert, 0));
}

// The fields must follow the order of their declaration in Kind, and those left out keep null or
// their default. The names in key_numbers match the key by position: "b-12-3" gives "BID" 12 and
// "FNUM" 3. Those in item_ids must be properties that the entry really gets, as the search for an
// item's notifications compares them. The page name and the registry name may differ, as they do
// for the letter "c".
constexpr Kind kKinds[] = {
    {.letter = 'b',
     .application = kForum,
     .name = "Forum",
     .registry_name = "Forum",
     .stands_by_time = true,
     .key_numbers = {"BID", "FNUM"},
     .item_ids = {"BID"},
     .module = "Bulletin",
     .store = "Forum",
     .reply = {2, "Bulletin", {{{"BID"}}}}},
    {.letter = 'c',
     .application = kLibrary,
     .name = "Library",
     .registry_name = "Divuzizod",
     .key_numbers = {"DID", "RID", "FNUM"},
     .item_ids = {"DID", "RID"},
     .set_details = SetLibraryDetails,
     .module = "Library",
     .reply = {4, "Divuzizod", {{{"DID", true}, {"RID"}, {"FNUM"}}}}},
    {.letter = 'm',
     .application = kMessage,
     .name = "Message",
     .registry_name = "Message",
     .stands_by_time = true,
     .key_numbers = {"DBID", "EID", "FNUM"},
     .item_ids = {"DBID", "EID"},
     .set_details = SetMessageDetails,
     .module = "MyFolder",
     .reply = {3, "Message", {{{"DBID", true}, {"DID"}}}}},
    {.letter = 'p',
     .application = kProject,
     .name = "Project",
     .registry_name = "Project",
     .stands_by_time = true,
     .key_numbers = {"PID", "DID", "FNUM"},
     .item_ids = {"PID", "DID"},
     .set_details = SetProjectDetails,
     .module = "Project",
     .store = "Project",
     .reply = {3, "Project", {{{"pPID", true}, {"pBID"}}}}},
    {.letter = 'r',
     .application = kReport,
     .name = "Report",
     .registry_name = "Report",
     .stands_by_time = true,
     .key_numbers = {"RID", "FNUM"},
     .item_ids = {"RID"},
     .module = "Report",
     .store = "Report",
     .reply = {2, "Report", {{{"rRID"}}}}},
    {.letter = 's',
     .application = kSchedule,
     .name = "Schedule",
     .registry_name = "Schedule",
     .key_numbers = {"EID", nullptr, "FNUM"},
     .item_ids = {"EID"},
     .set_details = SetScheduleDetails,
     .module = "Schedule",
     .store = "Calendar",
     .reply = {2, "Schedule", {{{"sEID"}, {"FNUM"}}}}},
    {.letter = 't',
     .application = kPhoneMemo,
     .name = "PhoneMemo",
     .registry_name = "PhoneMemo",
     .key_numbers = {"MID"},
     .item_ids = {"MID"},
     .module = "Where",
     .store = "Calendar",
     .notifies_sender = true},
    {.letter = 'w',
     .application = kWorkFlow,
     .name = "Workflow",
     .registry_name = "WorkFlow",
     .key_numbers = {"WID", "CurrentTitleID"},
     .item_ids = {"WID"},
     .part_id = "CurrentTitleID",
     .set_details = SetWorkflowDetails,
     .module = "WorkFlow",
     .store = "WorkFlow",
     .notifies_sender = true},
};
// A field forgotten in a row is silently null, so this stops the build instead. Searches use the
// first item id without testing it for null.
static_assert(std::ranges::all_of(kKinds,
                                  [](const Kind& kind) {
                                    return kind.letter && kind.name && kind.registry_name &&
                                           kind.item_ids[0] && kind.module;
                                  }),
              "a kind lacks its letter, a name, the id of its items or its module");

// A new application must be entered either here or in a row above, or the build stops.
constexpr Application kWithoutKind[] = {kFile, kMail, kMention, kSimpleReply, kExternal};

consteval bool HasEachApplicationItsKind() {
  for (int32_t code = 0; code < static_cast<int32_t>(kApplicationCount); ++code) {
    const auto application = static_cast<Application>(code);
    // The sum must be 1. An application forgotten in both lists gives 0, and one that has two
    // rows, or a row and a place among those without, gives 2. The loop relies on the codes
    // running from 0 up to kApplicationCount.
    if (std::ranges::count(kKinds, application, &Kind::application) +
            std::ranges::count(kWithoutKind, application) !=
        1) {
      return false;
    }
  }
  return true;
}
static_assert(HasEachApplicationItsKind(),
              "an application has neither a kind of notification nor stands among those without");

// The first matching row wins, so letters and names have to differ between rows. The end of the
// table is not a row and is turned into null.
template <class Predicate>
const Kind* FindKindIf(Predicate matches) {
  const Kind* kind = std::ranges::find_if(kKinds, matches);
  return kind != std::end(kKinds) ? kind : nullptr;
}

}  // namespace

std::span<const Kind> GetKinds() { return kKinds; }

const Kind* FindKind(char letter) {
  return FindKindIf([&](const Kind& kind) { return kind.letter == letter; });
}

// Compares the page name and not the registry name: "library" finds its row, "Divuzizod" finds
// none.
const Kind* FindKind(std::string_view name) {
  return FindKindIf([&](const Kind& kind) { return IsSameName(kind.name, name); });
}

// Null for the applications listed in kWithoutKind.
const Kind* FindKind(Application application) {
  return FindKindIf([&](const Kind& kind) { return kind.application == application; });
}

}  // namespace notify
