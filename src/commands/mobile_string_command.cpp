#include "commands/mobile_string_command.h"

#include <algorithm>

#include "foundation/text/charset.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_functions.h"
#include "foundation/text/text_keys.h"
#include "foundation/values/flag.h"
#include "server/arguments.h"

namespace {

constexpr int32_t kHttpPort = 80;
constexpr const char* kCutMark = "…";
constexpr const char* kIdeographicSpace = "\u3000";

void SetRequestValue(const char* name, const HValue& value) {
  HCGIArgs::GetInstance().SetValue(name, value);
}

HValue StrHead(const HArgs& arguments) {
  if (arguments.GetCount() < 2) return HValue();
  const int32_t count = arguments[1].GetLong();
  const bool pad = arguments[2].GetLong() != 0;
  HString text =
      ShortenText(arguments[0].GetString(), count, pad ? 0 : arguments[3].GetLong(), kCutMark);
  if (pad) {
    text.TrimChar(' ');
    const int32_t missing = count - text.GetLength();
    for (int32_t i = 0; i < missing / 2; ++i) text += kIdeographicSpace;
    if (missing > 0 && missing % 2 == 1) text += ' ';
  }
  return text;
}

HValue StrMid(const HArgs& arguments) {
  if (arguments.GetCount() < 2) return HValue();
  const HString text = arguments[0].GetString();
  const int32_t count = arguments[2].GetLong();
  const bool pad = arguments[3].GetLong() != 0;
  const int32_t mark = pad ? 0 : arguments[4].GetLong();
  const int32_t length = CountCharacters(text);
  const int64_t pages = std::max(arguments[5].GetLong(), 0);
  const auto start = static_cast<int32_t>(
      std::min<int64_t>(length, std::max(arguments[1].GetLong(), 0) + pages * std::max(count, 0)));
  HString piece;
  const int32_t taken = ShortenTextPiece(text, start, count, piece, mark, kCutMark);
  SetRequestValue("len", start + taken == length ? 0 : taken);
  if (pad) {
    piece.TrimChar(' ');
    if (piece.GetLength() < count) piece.Resize(count);
  }
  return piece;
}

HValue StrFind(const HArgs& arguments) {
  if (arguments.GetCount() < 2) return HValue();
  const HString text = arguments[0].GetString();
  const HString part = arguments[1].GetString();
  const bool found =
      arguments[2].GetLong() != 0 ? FindNoCaseAscii(text, part) >= 0 : text.Find(part) >= 0;
  return TrueOrEmpty(found);
}

// A text in which people wrote one address or one number, with remarks behind a comma or a blank.
HValue AddressExtraction(const HArgs& arguments) {
  HString text = arguments[0].GetString();
  text.TrimLeftChar(' ');
  if (text.IsEmpty()) return HValue();
  HCGIArgs::GetInstance().FindOrAdd("Prefix");

  HString first = text.SpanExcluding(", ");
  if (const int32_t end = first.Find(kIdeographicSpace); end >= 0) first = first.Left(end);
  bool has_at = false, has_letters = false, has_digits = false, has_specials = false;
  for (const char c : first) {
    if (c == '@') {
      has_at = true;
    } else if (IsAsciiUpper(c) || IsAsciiLower(c) ||
               std::string_view("._<>").find(c) != std::string_view::npos) {
      has_letters = true;
    } else if ((c >= '0' && c <= '9') || c == '-') {
      has_digits = true;
    } else if (c == '#' || c == '*') {
      has_specials = true;
    } else {
      return HValue();
    }
  }
  if (has_at && has_letters && !has_specials) {
    SetRequestValue("Prefix", "mailto:");
  } else if (has_digits && !has_at && !has_letters) {
    SetRequestValue("Prefix", "tel:");
  } else {
    return HValue();
  }
  return first;
}

constexpr Named<HCommandBase::Method> kMethods[] = {
    {"StrHead", StrHead},
    {"StrMid", StrMid},
    {"GetStrLength",
     [](const HArgs& arguments) {
       return arguments.IsEmpty() ? HValue() : HValue(arguments[0].GetStringLength());
     }},
    {"StrFind", StrFind},
    {"Encode",
     [](const HArgs& arguments) {
       if (arguments.IsEmpty()) return HValue();
       const HByteString bytes = Utf8ToShiftJis(arguments[0].GetString());
       return HValue(UrlEncodeForm(bytes));
     }},
    {"Normalize",
     [](const HArgs& arguments) {
       return arguments.IsEmpty() ? HValue() : HValue(MakeReadingSortKey(arguments[0].GetString()));
     }},
    {"AddressExtraction", AddressExtraction},
};

}  // namespace

HMobileStringCommand::HMobileStringCommand() : HCommandBase(kMethods) {}

HValue HMobileStringCommand::MakeURL(const HArgs& arguments) {
  if (arguments.GetCount() < 3) return HValue();
  HString url = "http://" + arguments[0].GetString();
  if (const int32_t port = arguments[1].GetLong(); port != kHttpPort)
    url.AppendFormat(":%ld", port);
  return url + arguments[2].GetString() + arguments[3].GetString();
}

HValue HMobileStringCommand::SplitURL(const HArgs& arguments) {
  if (arguments.IsEmpty()) return HValue();
  HString url = arguments[0].GetString();
  if (const int32_t scheme = url.Find("://"); scheme >= 0) url = url.MidFrom(scheme + 3);
  const HString server = url.SpanExcluding("/");
  const HString host = server.SpanExcluding(":");
  const HString port = server.MidFrom(host.GetLength() + 1);
  const HString rest = url.MidFrom(server.GetLength());
  const int32_t file = rest.SpanExcluding("?").ReverseFindChar('/') + 1;
  SetRequestValue("URLHOST", host);
  SetRequestValue("URLPORT", port.IsEmpty() ? kHttpPort : HValue(port).GetLong());
  SetRequestValue("URLPATH", rest.IsEmpty() ? HString("/") : rest.Left(file));
  SetRequestValue("URLFILE", rest.MidFrom(file));
  return HValue();
}
