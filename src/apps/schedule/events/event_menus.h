#pragma once

#include <cstdint>
#include <span>

#include "apps/schedule/calendar/event.h"

// The title of an event begins with an entry of a menu, such as "会議". The company has one menu,
// with colours, and each user has his own. A menu key names an entry in one text:
//
//   "p,NAME"         one of the user's own
//   "sCOLOUR,NAME"   one of the company's
//   "dd,NAME"        a name that is in neither
//
// A "d" before one of these changes nothing. Any other text is the name itself.
namespace schedule {

struct EventTexts {
  HString menu_key = {};
  HString detail = {};
  HString memo = {};
  bool is_private = false;
};

EventTexts ReadEventTexts(HCalendarEvent& event);

}  // namespace schedule

namespace CalendarLogic {

// A title of nothing but white space is not kept.
void StoreEventTexts(HCalendarEvent& event, const schedule::EventTexts& texts);

// Stores the kind, the colour and the name on the event, and makes the key of them again.
void ParseEventMenuKey(HObject& event, const HString& key);
HString GetEventMenuKey(HObject& event);
// The key for a name: of the login user's entry of that name, else of the company's, else of none.
HString ResolveEventMenuKey(const HString& name);
HString MakeDefaultMenuKey(const HString& name);
// The name in a key.
HString StripEventMenuKey(const HString& key);

// The company's menu: objects with "Name" and "BgColor". Adding answers the id of the list.
HObject& GetEventMenuList();
uint32_t AddEventMenu(const HString& name, const HString& color);
// kErrorObjectMissing for an id that is not in the list.
void SetEventMenu(uint32_t menu_id, const HString& name, const HString& color);
bool RemoveEventMenu(uint32_t menu_id);
void RemoveEventMenus(std::span<const uint32_t> menu_ids);
// Turns the plain names that older installations keep into such a list. kErrorObjectMissing when it
// is one already.
void ConvertEventMenus();

// The login user's menu, and the same from the lines of a text. kErrorNobodyLoggedIn for nobody.
HVector& GetPersonalEventMenus();
void SetPersonalEventMenus(const HString& lines);

}  // namespace CalendarLogic
