/*
 * Converts tagged values to and from text, numbers and moments, compares them and stores them. The
 * type says which member of the union is live, so the methods branch on it before they touch a
 * payload. Parse tries the narrowest form first, a plain integer, then the prefixed moments, and
 * keeps the rest as text; FormatText writes the same forms. The getters in the header answer
 * directly where the type fits and come here to convert.
 */
#include "foundation/values/value.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <optional>
#include <system_error>

#include "foundation/exception.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/archive.h"

// Built at compile time, so it is ready even for globals of other files that are constructed
// during start-up.
constinit const HValue kEmptyValue;

namespace {

template <typename T>
int CompareNumbers(T a, T b) {
  // Subtracts two truth values, not the numbers themselves, whose difference could overflow.
  return (a > b) - (a < b);
}

// Reads text as far as it is a decimal number. The C library would also take "information" for
// infinity and "0x10" for 16.
double ParseDouble(std::string_view text) {
  // For a blank text the search answers npos; min turns that into the text's size, since removing
  // more than there is would be undefined.
  text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
  const bool is_negative = text.starts_with('-');
  if (is_negative || text.starts_with('+')) text.remove_prefix(1);
  // The sign is already gone, so this refuses "--5" as well as "inf" and "nan", which from_chars
  // would accept. "12abc" still gives 12.
  if (text.empty() || (!IsAsciiDigit(text[0]) && text[0] != '.')) return 0;
  double number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return is_negative ? -number : number;
}

// The number that a whole text is, when it is an integer as StrIsInteger takes it.
std::optional<int32_t> ReadInteger(std::string_view text) {
  const bool is_negative = text.starts_with('-');
  const std::string_view digits = text.substr(is_negative ? 1 : 0);
  // Nine digits reach 999999999 at most, so the loop below cannot overflow. Comparing the whole
  // text with "0", not just its digits, lets "0" through but refuses "-0" and "007".
  if (digits.empty() || digits.size() > 9 || (digits[0] == '0' && text != "0")) return {};
  int32_t number = 0;
  for (const char digit : digits) {
    if (!IsAsciiDigit(digit)) return {};
    number = number * 10 + (digit - '0');
  }
  return is_negative ? -number : number;
}

// The numbers of "2019.5.1"; those that are missing are 0.
template <size_t Count>
void ParseFields(std::string_view text, int32_t (&fields)[Count]) {
  const char* position = text.data();
  const char* const end = position + text.size();
  for (int32_t& field : fields) {
    const auto [next, error] = std::from_chars(position, end, field);
    // Ends at the first field that fails or has no point behind it; the later ones keep the 0 that
    // the caller gave them. "2019.5" yields 2019, 5 and 0.
    if (error != std::errc() || next == end || *next != '.') return;
    position = next + 1;
  }
}

// Whether a typed text goes on with a number behind its prefix.
bool BeginsWithNumber(std::string_view text) {
  return !text.empty() && (IsAsciiDigit(text[0]) || text.starts_with("-1"));
}

HString FormatNumber(std::string_view prefix, int32_t number) {
  // Room for a prefix of three characters and the eleven of "-2147483648".
  char text[16];
  char* const digits = std::copy(prefix.begin(), prefix.end(), text);
  const char* const end = std::to_chars(digits, std::end(text), number).ptr;
  return HString(std::string_view(text, end));
}

}  // namespace

// A negative length counts as 0 here; it does not mean "up to the NUL" as in SetString.
void HValue::Parse(const char* text, int32_t length) {
  const std::string_view view(text ? text : "",
                              text ? static_cast<size_t>(std::max(length, 0)) : 0);
  if (const std::optional<int32_t> number = ReadInteger(view)) return SetLong(*number);
  // The min keeps substr from throwing on texts shorter than a prefix. Words such as "da.capo"
  // fail this check and stay text.
  if (BeginsWithNumber(view.substr(std::min(view.size(), size_t{3})))) {
    const std::string_view prefix = view.substr(0, 3);
    const std::string_view numbers = view.substr(3);
    if (prefix == "ts.") {
      int32_t seconds[1] = {};
      ParseFields(numbers, seconds);
      return SetTimeStamp(seconds[0]);
    }
    if (prefix == "da.") {
      int32_t date[3] = {};
      ParseFields(numbers, date);
      return SetDate(HDate(date[0], date[1], date[2]));
    }
    if (prefix == "tm.") {
      int32_t time[3] = {};
      ParseFields(numbers, time);
      return SetTime(HTime(time[0], time[1], time[2]));
    }
    if (prefix == "dt.") {
      // A text with only a date, "dt.2019.5.1", leaves the last three at 0 and so means midnight.
      int32_t moment[6] = {};
      ParseFields(numbers, moment);
      return SetDateTime(
          HDateTime(moment[0], moment[1], moment[2], moment[3], moment[4], moment[5]));
    }
  }
  *this = HValue(view);
}

HString HValue::FormatText() const {
  const HDate& date = moment_.date;
  const HTime& time = moment_.time;
  switch (type_) {
    case kLong:
      return FormatNumber("", long_);
    case kDouble:
      // Parse reads "3.500000" back as text, not as a double; ConvertToDouble makes the number of
      // it.
      return HString::Formatted("%f", double_);
    case kTimeStamp:
      return FormatNumber("ts.", long_);
    case kDate:
      return HString::Formatted("da.%d.%d.%d", date.year, date.month, date.day);
    case kTime:
      return HString::Formatted("tm.%d.%d.%d", time.hour, time.minute, time.second);
    case kDateTime:
      return HString::Formatted("dt.%d.%d.%d.%d.%d.%d", date.year, date.month, date.day, time.hour,
                                time.minute, time.second);
    default:
      return HString();
  }
}

// Works in 64 bits so that each caller can clamp to its own range. NaN and doubles beyond 64 bits
// are caught first because casting them is undefined: 1e300 becomes 1e15 here and 2147483647 in
// ConvertToLong.
int64_t HValue::ConvertToInteger() const {
  // What lies far outside of 32 bits only has to stay there.
  constexpr double kFar = 1e15;
  if (type_ == kString) return std::strtoll(string_.GetText(), nullptr, 10);
  if (type_ != kDouble || std::isnan(double_)) return 0;
  return static_cast<int64_t>(std::clamp(double_, -kFar, kFar));
}

int32_t HValue::ConvertToLong() const {
  return static_cast<int32_t>(std::clamp<int64_t>(ConvertToInteger(),
                                                  std::numeric_limits<int32_t>::min(),
                                                  std::numeric_limits<int32_t>::max()));
}

uint32_t HValue::ConvertToDWord() const {
  const int64_t number = ConvertToInteger();
  // Negative numbers take the signed way and keep their bits: -1 becomes 4294967295. Positive ones
  // may use the full unsigned range, so 3000000000 stays as it is.
  return static_cast<uint32_t>(
      number < 0 ? ConvertToLong()
                 : std::min<int64_t>(number, std::numeric_limits<uint32_t>::max()));
}

double HValue::GetDouble() const {
  switch (type_) {
    case kLong:
    case kTimeStamp:
      return long_;
    case kDouble:
      return double_;
    case kString:
      return ParseDouble(string_.View());
    default:
      return 0;
  }
}

HTime HValue::GetTime() const {
  // A time alone has to be answered here, as GetDateTime gives an empty moment for it.
  return type_ == kTime ? moment_.time : type_ == kDate ? HTime() : GetDateTime().time;
}

HDateTime HValue::GetDateTime() const {
  if (type_ == kTimeStamp) return HDateTime::FromTimeStamp(long_);
  return type_ == kDate || type_ == kDateTime ? moment_ : HDateTime();
}

bool HValue::ConvertToDouble() {
  if (type_ != kString || !StrIsDecimal(string_.View())) return false;
  // The text is parsed completely before SetDouble destroys it.
  SetDouble(ParseDouble(string_.View()));
  return true;
}

int HValue::Compare(const HValue& other) const {
  // No conversion takes place: the integer 1 and the double 1.0 differ, and the integer comes
  // first because its type number is lower.
  if (type_ != other.type_) return type_ - other.type_;
  switch (type_) {
    case kLong:
    case kTimeStamp:
      return CompareNumbers(long_, other.long_);
    case kDouble:
      return CompareNumbers(double_, other.double_);
    case kString:
      return string_.View().compare(other.string_.View());
    case kDate:
      return moment_.date.Compare(other.moment_.date);
    case kTime:
      return moment_.time.Compare(other.moment_.time);
    case kDateTime:
      return moment_.Compare(other.moment_);
    case kObject:
      return object_ != other.object_;
    default:
      return 0;
  }
}

// The type goes first because Read needs it to choose the payload. Each case has to write just
// what the same case in Read takes, or all that follows in the archive shifts.
void HValue::Write(HArchive& archive) const {
  archive.WriteLong(type_);
  switch (type_) {
    case kLong:
    case kTimeStamp:
      archive.WriteLong(long_);
      break;
    case kDouble:
      archive.WriteDouble(double_);
      break;
    case kString:
      archive.WriteString(string_);
      break;
    case kDate:
      moment_.date.Write(archive);
      break;
    case kTime:
      moment_.time.Write(archive);
      break;
    case kDateTime:
      moment_.Write(archive);
      break;
    default:
      break;
  }
}

void HValue::Read(HArchive& archive) {
  Clear();
  const int32_t type = archive.ReadLong();
  switch (type) {
    case kNone:
      break;
    case kLong:
    case kTimeStamp:
      long_ = archive.ReadLong();
      break;
    case kDouble:
      double_ = archive.ReadDouble();
      break;
    case kString:
      // After Clear no string lives in the union, so one is constructed in place; assigning would
      // use an object that does not exist.
      std::construct_at(&string_, archive.ReadString());
      break;
    case kDate:
      // Only the date is stored; the time is set to midnight, as in the constructor from HDate.
      moment_ = HDateTime(HDate(), HTime(0, 0));
      moment_.date.Read(archive);
      break;
    case kTime:
      moment_ = HDateTime();
      moment_.time.Read(archive);
      break;
    case kDateTime:
      moment_ = HDateTime();
      moment_.Read(archive);
      break;
    default:
      if (GetArchiveChecks()) throw HFileException(kFileErrorBadSeek);
      return;
  }
  // Set last: if a read above throws, the type is still kNone and the destructor does not look for
  // a string that was never built.
  type_ = static_cast<Type>(type);
}

bool StrIsInteger(std::string_view text) { return ReadInteger(text).has_value(); }

bool StrIsDecimal(std::string_view text) {
  // A leading point or minus is not counted, but a point further inside is.
  constexpr size_t kLongest = 14;
  if (text.starts_with('.')) return text.size() <= kLongest + 1 && IsDigits(text.substr(1));
  if (text.starts_with('-')) text.remove_prefix(1);
  if (text.size() > kLongest) return false;
  const size_t point = text.find('.');
  const std::string_view whole = text.substr(0, point);
  // A zero may lead only when it is the whole part by itself: "0.5" passes, "00.5" and "012" do
  // not.
  return IsDigits(whole) && (whole.size() == 1 || whole[0] != '0') &&
         (point == std::string_view::npos || IsDigits(text.substr(point + 1)));
}
