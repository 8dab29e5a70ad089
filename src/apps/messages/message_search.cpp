#include "apps/messages/message_search.h"

#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"

void HMessageSearch::SetProperty(const char* name, const HValue& value) {
  if (!name || !IsSameName(name, "SearchText")) return;
  SetSearchText(value.GetString());
  ParseSearchText();
}

HObject* HMessageSearch::GetObject(const char* name) {
  return name && IsSameName(name, "SearchItems") ? &items_ : nullptr;
}

HValue HMessageSearch::CallMethod(const char* name, const HArgs& arguments) {
  HObject* message = arguments[0].GetObject();
  return TrueOrEmpty(name && IsSameName(name, "HitTest") && message && Match(message));
}
