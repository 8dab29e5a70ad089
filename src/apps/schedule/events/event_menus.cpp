/*
 * Turns menu keys into the three properties that an event keeps, its kind, colour and name, and
 * back again, and maintains the menus from which names are picked. Keys are read through ParseKey
 * and written through FormatKey, so these two must agree on the forms. The company's menu is a
 * list of objects below the calendar root, while a user's menu is a plain list of names in his own
 * calendar; both lie under the same property name, each below its own parent.
 */
#include "apps/schedule/events/event_menus.h"

#include <optional>
#include <string_view>

#include "apps/schedule/stored_data.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/flag.h"
#include "foundation/values/vector.h"
#include "objectdb/model/container_list.h"
#include "server/named_objects.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace schedule;

namespace {

using Event = HCalendarEvent;

constexpr char kMenus[] = "Events";
constexpr char kName[] = "Name";
constexpr char kOwnKind[] = "p";
constexpr char kCompanyKind[] = "s";
constexpr char kFreeKind[] = "dd";

struct MenuEntry {
  HString kind;
  HString color;
  HString name;
};

// Splits at the first comma, so a name may hold further commas: "sred,A,B" gives the colour "red"
// and the name "A,B". The heads "dd" and "p" must match whole, while "s" is only a prefix, as the
// colour follows it.
std::optional<MenuEntry> ParseForm(std::string_view key) {
  const size_t comma = key.find(',');
  if (comma == key.npos) return std::nullopt;
  const std::string_view head = key.substr(0, comma);
  const std::string_view name = key.substr(comma + 1);
  if (head == kFreeKind) return MenuEntry{"", "", name};
  if (head == kOwnKind) return MenuEntry{kOwnKind, "", name};
  if (head.starts_with(kCompanyKind)) return MenuEntry{kCompanyKind, head.substr(1), name};
  return std::nullopt;
}

// The text is tried as it stands before a "d" is taken off, so that "dd,X" is known as a form of
// its own. "dp,X" fails at first and is then read as "p,X". "d,X" fails both times, and the whole
// text becomes the name.
MenuEntry ParseKey(std::string_view key) {
  std::optional<MenuEntry> entry = ParseForm(key);
  if (!entry && key.starts_with('d')) entry = ParseForm(key.substr(1));
  return entry.value_or(MenuEntry{"", "", key});
}

// The colour has to be empty unless the kind is the company's, because ParseForm knows the other
// heads only without one.
HString FormatKey(const MenuEntry& entry) {
  return HString::Formatted("%s%s,%s", entry.kind.IsEmpty() ? kFreeKind : entry.kind.GetText(),
                            entry.color, entry.name);
}

void FillMenu(HObject& menu, const HString& name, const HString& color) {
  menu.SetPropertyString(kName, name);
  menu.SetPropertyString(Event::kMenuColor, color);
}

}  // namespace

EventTexts schedule::ReadEventTexts(HCalendarEvent& event) {
  return {CalendarLogic::GetEventMenuKey(event), event.GetText(Event::kDetail),
          event.GetText(Event::kMemo), event.IsPrivate()};
}

namespace CalendarLogic {

// Kind and colour stay on the event even when a blank title costs it the name and the detail.
void StoreEventTexts(HCalendarEvent& event, const EventTexts& texts) {
  ParseEventMenuKey(event, texts.menu_key);
  event.SetPropertyString(Event::kDetail, texts.detail);
  event.SetPropertyString(Event::kMemo, texts.memo);
  // Must come after the key and the detail are stored, since the check asks the event for its
  // title and not the given texts.
  if (IsBlankText(event.GetTitle())) {
    event.RemoveProperty(Event::kMenuName);
    event.RemoveProperty(Event::kDetail);
  }
  event.SetProperty(Event::kPrivate, TrueOrEmpty(texts.is_private));
}

// All three properties are written each time, so a change from a company entry to an own one also
// clears the old colour.
void ParseEventMenuKey(HObject& event, const HString& key) {
  const MenuEntry entry = ParseKey(key);
  event.SetPropertyString(Event::kMenuType, entry.kind);
  event.SetPropertyString(Event::kMenuColor, entry.color);
  event.SetPropertyString(Event::kMenuName, entry.name);
}

HString GetEventMenuKey(HObject& event) {
  const auto text = [&](const char* key) { return event.GetProperty(key).GetString(); };
  return FormatKey({text(Event::kMenuType), text(Event::kMenuColor), text(Event::kMenuName)});
}

// A user's own entry hides a company entry of the same name. The key takes the spelling found in
// the menu, not the one passed in.
HString ResolveEventMenuKey(const HString& name) {
  const HVector& own_names = GetPersonalEventMenus();
  for (int32_t i = 0; i < own_names.GetCount(); ++i) {
    const HString own = own_names.GetAt(i).GetString();
    if (IsSameName(own, name)) return FormatKey({kOwnKind, "", own});
  }
  for (HListWalk menus(AsCollection(&GetEventMenuList())); HObject* menu = menus.Next();) {
    const HString listed = menu->GetProperty(kName).GetString();
    if (!IsSameName(listed, name)) continue;
    return FormatKey({kCompanyKind, menu->GetProperty(Event::kMenuColor).GetString(), listed});
  }
  return MakeDefaultMenuKey(name);
}

HString MakeDefaultMenuKey(const HString& name) { return FormatKey({"", "", name}); }

HString StripEventMenuKey(const HString& key) { return ParseKey(key).name; }

// Creates the list when it is first asked for, so even a lookup can write to the database.
HObject& GetEventMenuList() { return GetOrCreateChild<HContainerList>(GetCalendarRoot(), kMenus); }

uint32_t AddEventMenu(const HString& name, const HString& color) {
  HObject& menus = GetEventMenuList();
  FillMenu(AddMember(menus), name, color);
  return menus.GetOID();
}

void SetEventMenu(uint32_t menu_id, const HString& name, const HString& color) {
  FillMenu(*GetCollectionOf(&GetEventMenuList(), menu_id, kAnyView), name, color);
}

bool RemoveEventMenu(uint32_t menu_id) {
  return AsCollection(&GetEventMenuList())->RemoveByOID(menu_id);
}

// The result for each id is dropped, so an id that is not in the list does not keep the others
// from being removed.
void RemoveEventMenus(std::span<const uint32_t> menu_ids) {
  for (const uint32_t id : menu_ids) RemoveEventMenu(id);
}

void ConvertEventMenus() {
  const HVector& old_menu = GetOrCreateValues(GetCalendarRoot(), kMenus);
  std::vector<HString> names;
  for (int32_t i = 0; i < old_menu.GetCount(); ++i) names.push_back(old_menu.GetAt(i).GetString());
  // The new list takes the same property name, so the old values must go before AddEventMenu
  // creates it. The names were copied first because old_menu must not be used from here on.
  GetCalendarRoot().RemoveObject(kMenus);
  for (const HString& name : names) AddEventMenu(name, "");
}

HVector& GetPersonalEventMenus() { return GetOrCreateValues(GetPersonalCalendar(), kMenus); }

void SetPersonalEventMenus(const HString& lines) {
  RequireLoginId();
  SetListFromLines(GetPersonalEventMenus(), lines);
}

}  // namespace CalendarLogic
