/*
 * Fills the object that says what a library's pages show, either with the defaults or from a
 * submitted form. Both ways write the switches from one shared list and rebuild the menu list from
 * empty. The defaults are applied when the object is first made, so later calls find the settings
 * as they were left.
 */
#include "dbapp/schema/display/customize.h"

#include <algorithm>

#include "dbapp/core/design_part.h"
#include "dbapp/core/library.h"
#include "server/arguments.h"

using namespace dbapp;

namespace {

constexpr char kOn[] = "on";
constexpr char kMenus[] = "Menus";
constexpr char kTotalCount[] = "TotalCount";

// The switches of the form, which are on at first.
constexpr const char* kSwitches[] = {"Memo",     "LibDetail", "Query",  "View",  "Totaling",
                                     "LinkList", "Search",    "Detail", "Print", "FieldLayout"};

// All else that is set at first. Null removes it.
constexpr struct {
  const char* key;
  const char* text;
} kOtherDefaults[] = {
    {"Header", "Icon"},    {"Footer", "Icon"},    {"Logo", "Default"}, {"LogoURL", nullptr},
    {"LogoLink", nullptr}, {"LogoText", nullptr}, {"Login", kOn},      {"DBList", kOn},
    {"Help", kOn},         {"Location", kOn},     {"Count", kOn},      {kTotalCount, nullptr},
    {"Color", nullptr},    {"bgURL", nullptr},    {"bg", "Default"},   {"HeaderBg", "Default"},
};

constexpr const char* kStandardMenus[] = {"csv",    "replace",    "delete",
                                          "lookup", "recordcopy", "feed"};

HValues& GetEmptiedMenus(HObject& customize) {
  auto& menus = GetOrCreateChild<HValues>(customize, kMenus);
  // Emptying comes first in both uses, so the list afterwards holds just what the caller adds,
  // with nothing left over from earlier settings.
  menus.RemoveAll();
  return menus;
}

}  // namespace

void ResetCustomize(HObject& customize) {
  for (const char* key : kSwitches) customize.SetProperty(key, kOn);
  for (const auto& [key, text] : kOtherDefaults) customize.SetProperty(key, text);
  HValues& menus = GetEmptiedMenus(customize);
  for (const char* menu : kStandardMenus) menus.Add(menu);
}

HTarget& GetOrCreateCustomize(HTarget& root) {
  // A present object is answered before ResetCustomize is reached; otherwise each call would undo
  // what the users have chosen.
  if (auto* present = FindChild<HTarget>(root, kCustomizeKey)) return *present;
  auto& customize = GetOrCreateChild<HTarget>(root, kCustomizeKey);
  ResetCustomize(customize);
  return customize;
}

HTarget& GetOrCreateCustomizeById(uint32_t library) {
  return GetOrCreateCustomize(GetLibraryRoot(library));
}

void SetCustomizeFromRequest(HObject& customize, HCGIArgs& arguments) {
  // A switch that the form does not send goes off, so a name added to kSwitches needs its field in
  // the form as well. Of the other defaults only "TotalCount" is taken from here; header, footer,
  // logo and colours stay untouched.
  for (const char* key : kSwitches) customize.SetProperty(key, arguments.GetValue(key));
  customize.SetProperty(kTotalCount, arguments.GetValue(kTotalCount));
  // The form says what is on, while the object stores what is off. With "inline" sent, "NoInline"
  // becomes an empty text; without it, it becomes "on". "Sort" is turned round in the same way,
  // but leaves an empty value instead of an empty text.
  customize.SetPropertyText("NoInline", arguments.GetValue("inline").IsEmpty() ? kOn : "");
  customize.SetProperty("NoSort", arguments.GetValue("Sort").IsEmpty() ? HValue(kOn) : HValue());
  HValues& menus = GetEmptiedMenus(customize);
  // "Menus" may come many times, and a name that is sent twice is entered once.
  for (arguments.BeginFind(kMenus); arguments.FindNext() != 0;) AddOnce(menus, arguments.GetNext());
}

void UpdateCustomize(uint32_t library, HCGIArgs& arguments) {
  SetCustomizeFromRequest(GetOrCreateCustomize(StampLibraryRoot(library)), arguments);
}

bool IsKnownMenuName(std::string_view name) {
  // "xml" is known although it is not among the standard menus, so a new library does not start
  // with it.
  const auto is_it = [name](const char* menu) { return IsSameName(name, menu); };
  return is_it("xml") || std::ranges::any_of(kStandardMenus, is_it);
}
