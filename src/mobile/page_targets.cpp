#include "mobile/page_targets.h"

#include <algorithm>
#include <vector>

#include "foundation/text/character_references.h"
#include "foundation/text/charset.h"
#include "foundation/text/query.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/named_table.h"
#include "mobile/open_form.h"
#include "server/arguments.h"
#include "server/form_fields.h"
#include "server/request.h"

namespace {

// What stands for one request only. "Again" in a link would keep the page's forms from being
// carried out.
constexpr std::string_view kNeverLinked[] = {"a", "p", "Again", "Why", "RefusedField"};

// No web server takes a longer address. A list would repeat the words of its search in each link.
constexpr int32_t kLongestLinkedValue = 8192;

// Dates and page names stay readable, and short.
void AppendEncoded(HString& target, std::string_view text) {
  for (const char& c : text) {
    const std::string_view byte(&c, 1);
    const bool is_plain = IsAsciiLetterOrDigit(c) || c == '.' || c == '/' || c == '_' || c == '-';
    target += is_plain ? HString(byte) : UrlEncodeForm(byte);
  }
}

void AppendPairs(HString& target, const HArgs& arguments, int32_t first) {
  for (int32_t i = first; i + 1 < arguments.GetCount(); i += 2) {
    const HString name = arguments[i].GetString();
    const HString value = arguments[i + 1].GetString();
    if (name.IsEmpty() || value.IsEmpty() || value.GetLength() > kLongestLinkedValue) continue;
    target += "&";
    AppendEncoded(target, name.View());
    target += "=";
    AppendEncoded(target, value.View());
  }
}

// A feature phone's search names the charset of its words. They go on as all others do, in UTF-8.
HString EncodeAgain(std::string_view shift_jis) {
  HString bytes(shift_jis), encoded;
  UrlDecodeInPlace(bytes);
  HString text = ShiftJisToUtf8(bytes.View());
  DecodeNumericCharRefs(text, false);
  RestoreYenSigns(text);
  AppendEncoded(encoded, text.View());
  return encoded;
}

}  // namespace

HValue MakeTarget(const HArgs& arguments) {
  HString target = arguments[0].GetString();
  AppendPairs(target, arguments, 1);
  return target;
}

HValue MakeOwnTarget(const HArgs& arguments) {
  const auto is_replaced = [&arguments](std::string_view name) {
    for (int32_t i = 0; i < arguments.GetCount(); i += 2) {
      if (IsSameName(arguments[i].View(), name)) return true;
    }
    return name.starts_with('_') || std::ranges::any_of(kNeverLinked, [name](auto other) {
             return IsSameName(name, other);
           });
  };
  const HString query = GetRequestVariable("QUERY_STRING");
  const std::vector<QueryPair> pairs = SplitQuery(query.View());
  // An address that came by an alias keeps it, since its arguments have the alias's names.
  const auto page = std::ranges::find(pairs, "p", &QueryPair::name);
  const bool has_alias = std::ranges::count(pairs, "page", &QueryPair::name) > 0;
  HString target(page == pairs.end() ? std::string_view() : page->value);
  if (target.IsEmpty() && !has_alias) {
    AppendEncoded(target, HCGIArgs::GetInstance().GetValue("p").GetString().View());
  }
  const bool is_shift_jis = std::ranges::any_of(
      pairs, [](const QueryPair& pair) { return pair.text == "encoding=Shift_JIS"; });
  for (const QueryPair& pair : pairs) {
    const HString name = pair.DecodeName();
    if (is_replaced(name.View()) || (is_shift_jis && name == "encoding")) continue;
    target.AppendFormat("&%s=", pair.name);
    target += is_shift_jis ? EncodeAgain(pair.value) : HString(pair.value);
  }
  AppendPairs(target, arguments, 0);
  return target;
}

HValue WriteTarget(const HArgs& arguments) {
  const HString query = HString("p=") + arguments[0].GetString();
  for (const QueryPair& pair : SplitQuery(query.View())) {
    WriteHiddenField(pair.DecodeName(), pair.DecodeValue());
  }
  return HValue();
}
