#include "script/string_command.h"

#include <algorithm>
#include <limits>

#include "foundation/text/text_functions.h"
#include "foundation/values/named_table.h"
#include "platform/random.h"

namespace {

constexpr int32_t kAll = std::numeric_limits<int32_t>::max();

int32_t GetCount(const HArgs& arguments, int32_t index) {
  return arguments.GetCount() > index ? std::max(arguments[index].GetLong(), 0) : kAll;
}

HValue GetLength(const HArgs& arguments) { return CountCharacters(arguments[0].GetString()); }

HValue GetHead(const HArgs& arguments) {
  return ShortenText(arguments[0].GetString(), GetCount(arguments, 1), arguments[2].GetLong());
}

HValue GetPiece(const HArgs& arguments) {
  HString piece;
  ShortenTextPiece(arguments[0].GetString(), std::max(arguments[1].GetLong(), 0),
                   GetCount(arguments, 2), piece, arguments[3].GetLong());
  return piece;
}

HValue GetTail(const HArgs& arguments) {
  const HString text = arguments[0].GetString();
  const int32_t length = CountCharacters(text);
  HString piece;
  ShortenTextPiece(text, length - std::min(GetCount(arguments, 1), length), kAll, piece, 0);
  return piece;
}

HValue FindPart(const HArgs& arguments) {
  const HString text = arguments[0].GetString();
  const HString part = arguments[1].GetString();
  const int32_t place = arguments[2].GetLong() ? text.FindNoCase(part) : text.Find(part);
  return place < 0 ? 0 : CountCharacters(text.View().substr(0, static_cast<size_t>(place))) + 1;
}

HValue ReplaceParts(const HArgs& arguments) {
  HString text = arguments[0].GetString();
  const HString part = arguments[1].GetString();
  if (!part.IsEmpty()) text.Replace(part, arguments[2].GetString().GetText());
  return text;
}

HValue JoinAll(const HArgs& arguments) {
  HString text;
  for (int32_t i = 0; i < arguments.GetCount(); ++i) text += arguments[i].GetString();
  return text;
}

HValue EncodeForScript(const HArgs& arguments) {
  HString text = arguments[0].GetString();
  EscapeJavaScriptText(text);
  return text;
}

HValue GetRandomNumber(const HArgs& arguments) {
  const int32_t limit = arguments[0].GetLong() > 0 ? arguments[0].GetLong() : kAll;
  return static_cast<int32_t>(platform::RandomNumber() % static_cast<uint32_t>(limit));
}

struct Method {
  HValue (*call)(const HArgs& arguments);
  int32_t needed = 1;
};

constexpr Named<Method> kMethods[] = {
    {"StrLen", {GetLength}},
    {"StrHead", {GetHead}},
    {"StrMid", {GetPiece}},
    {"StrTail", {GetTail}},
    {"StrFind", {FindPart}},
    {"StrReplace", {ReplaceParts}},
    {"StrMidLong", {[](const HArgs& a) { return HValue(GetPiece(a).GetLong()); }}},
    {"StrCat", {JoinAll}},
    {"CollapseSpaces", {[](const HArgs& a) { return HValue(CollapseSpaces(a[0].GetString())); }}},
    {"Encode", {[](const HArgs& a) { return HValue(UrlEncodeForm(a[0].GetString())); }}},
    {"JSEnc", {EncodeForScript}},
    {"Rand", {GetRandomNumber, 0}},
};

}  // namespace

HValue HStringCommand::CallMethod(const char* name, const HArgs& arguments) {
  const Method* const method = FindNamed(kMethods, name);
  return method && arguments.GetCount() >= method->needed ? method->call(arguments) : HValue();
}
