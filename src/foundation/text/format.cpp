/*
 * Expands a printf-style format over arguments that carry their own type. FormatText runs a
 * Formatter, which copies literal text, parses each conversion and takes the arguments strictly in
 * order, checking the kind of each before it prints. Plain decimal integers and texts are written
 * directly; the rest goes to snprintf with a rebuilt format. Whatever is refused throws, and
 * FormatText then cuts the output back to its former length.
 */
#include "foundation/text/format.h"

#include <charconv>
#include <cstdio>
#include <cstring>

#include "foundation/exception.h"

HFormatArgument::HFormatArgument(const char* text)
    : HFormatArgument(std::string_view(text ? text : "(null)")) {}

namespace {

// One conversion of a format: "%-08.3ld" and the like, its length modifier dropped.
struct Conversion {
  std::string flags;
  // -1 stands for absent, which differs from 0: "%.0f" has a precision, "%f" has none.
  int width = -1;
  int precision = -1;
  char type = 0;

  bool IsPlain() const { return flags.empty() && width < 0 && precision < 0; }
};

class Formatter {
 public:
  Formatter(std::string& out, std::string_view format, std::span<const HFormatArgument> arguments)
      : out_(out), format_(format), arguments_(arguments) {}

  void Run() {
    while (position_ < format_.size()) {
      const size_t percent = std::min(format_.find('%', position_), format_.size());
      out_.append(format_, position_, percent - position_);
      position_ = percent + 1;
      if (percent == format_.size()) return;
      if (Peek() == '%') {
        out_ += '%';
        ++position_;
      } else {
        // A lone "%" at the end of the format also comes here; its type is then NUL, which Print
        // refuses.
        Print(ParseConversion());
      }
    }
  }

 private:
  char Peek() const { return position_ < format_.size() ? format_[position_] : '\0'; }

  const HFormatArgument& NextArgument() {
    // Only a missing argument is an error; those left over at the end are ignored.
    if (next_argument_ == arguments_.size()) throw HInvalidArgumentException();
    return arguments_[next_argument_++];
  }

  // A number written out or taken from an argument; -1 when there is none.
  int ParseNumber() {
    if (Peek() == '*') {
      ++position_;
      const HFormatArgument& argument = NextArgument();
      if (!argument.IsInteger()) throw HInvalidArgumentException();
      return CheckedLength(argument.GetSigned());
    }
    if (Peek() < '0' || Peek() > '9') return -1;
    // Checked after every digit, so the number cannot overflow: it is at most 1048576 before the
    // next multiplication by ten.
    int64_t number = 0;
    for (; Peek() >= '0' && Peek() <= '9'; ++position_)
      number = CheckedLength(number * 10 + (Peek() - '0'));
    return static_cast<int>(number);
  }

  // Widths are for columns and digits: nobody needs a megabyte of blanks.
  static int CheckedLength(int64_t number) {
    if (number > 1 << 20 || number < -(1 << 20)) throw HInvalidArgumentException();
    return static_cast<int>(number);
  }

  // Reads what follows the percent sign in the order of C: flags, width, precision, length, type.
  // "%-08.3ld" gives flags "-0", width 8, precision 3 and type 'd'. A width or precision written
  // as "*" takes its argument here, before Print takes the value, so "%*.*f" uses three.
  Conversion ParseConversion() {
    Conversion conversion;
    while (Peek() && std::strchr("-+ #0", Peek())) conversion.flags += format_[position_++];
    const bool width_is_argument = Peek() == '*';
    conversion.width = ParseNumber();
    // A negative width from an argument means left-aligned: -8 becomes the flag "-" and width 8.
    // The bound in CheckedLength keeps the negation from overflowing.
    if (width_is_argument && conversion.width < 0) {
      conversion.flags += '-';
      conversion.width = -conversion.width;
    }
    if (Peek() == '.') {
      ++position_;
      const bool is_argument = Peek() == '*';
      conversion.precision = ParseNumber();
      // A bare "." means precision 0, while a negative precision from an argument counts as none.
      if (conversion.precision < 0) conversion.precision = is_argument ? -1 : 0;
    }
    while (Peek() && std::strchr("hlLjzt", Peek())) ++position_;
    conversion.type = Peek();
    ++position_;
    return conversion;
  }

  void Print(const Conversion& conversion) {
    const HFormatArgument& argument = NextArgument();
    switch (conversion.type) {
      case 'd':
      case 'i':
        Require(argument.IsInteger());
        return PrintSigned(conversion, argument);
      case 'u':
      case 'x':
      case 'X':
      case 'o':
        Require(argument.IsInteger());
        return PrintUnsigned(conversion, argument);
      case 'f':
      case 'F':
      case 'e':
      case 'E':
      case 'g':
      case 'G':
      case 'a':
      case 'A':
        Require(argument.GetKind() == HFormatArgument::Kind::kReal);
        return PrintWith(conversion, "", argument.GetReal());
      case 'c': {
        Require(argument.IsInteger());
        // Only the low byte is printed. A NUL is printed too, since PrintText goes by length.
        const char character = static_cast<char>(argument.GetSigned());
        return PrintText(conversion, {&character, 1});
      }
      case 's':
        Require(argument.GetKind() == HFormatArgument::Kind::kText);
        return PrintText(conversion, argument.GetText().substr(0, argument.GetText().find('\0')));
      case 'p':
        Require(argument.GetKind() == HFormatArgument::Kind::kPointer);
        return PrintWith(conversion, "", argument.GetPointer());
      default:
        throw HInvalidArgumentException();
    }
  }

  static void Require(bool condition) {
    if (!condition) throw HInvalidArgumentException();
  }

  void PrintSigned(const Conversion& conversion, const HFormatArgument& argument) {
    // An unsigned number that is asked for as a signed one keeps its value.
    const bool is_signed = argument.GetKind() == HFormatArgument::Kind::kSigned;
    if (!conversion.IsPlain()) {
      return PrintWith(
          conversion, "ll",
          static_cast<long long>(is_signed ? argument.GetSigned() : argument.GetUnsigned()));
    }
    is_signed ? PrintPlain(argument.GetSigned()) : PrintPlain(argument.GetUnsigned());
  }

  void PrintUnsigned(const Conversion& conversion, const HFormatArgument& argument) {
    if (conversion.type == 'u' && conversion.IsPlain()) return PrintPlain(argument.GetUnsigned());
    // GetUnsigned keeps to the argument's own width, so an int of -1 prints as "ffffffff" with
    // "%x", not as sixteen digits. "ll" matches the value passed, which is 64 bits wide whatever
    // length the format named.
    PrintWith(conversion, "ll", static_cast<unsigned long long>(argument.GetUnsigned()));
  }

  template <class Integer>
  void PrintPlain(Integer number) {
    char digits[24];
    out_.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
  }

  void PrintText(const Conversion& conversion, std::string_view text) {
    // The cut counts bytes and applies to "%s" alone: "%-5.2s" of "abc" gives "ab" and three
    // blanks. Padding is blank even with the flag "0".
    if (conversion.precision >= 0 && conversion.type == 's')
      text = text.substr(0, conversion.precision);
    const size_t width = std::max(conversion.width, 0);
    const size_t blanks = width > text.size() ? width - text.size() : 0;
    const bool left = conversion.flags.find('-') != std::string::npos;
    if (!left) out_.append(blanks, ' ');
    out_ += text;
    if (left) out_.append(blanks, ' ');
  }

  // Leaves flags, width and precision of a number to the C library, its type being right by now.
  template <class Value>
  void PrintWith(const Conversion& conversion, const char* length, Value value) {
    std::string format = "%" + conversion.flags;
    if (conversion.width >= 0) format += std::to_string(conversion.width);
    if (conversion.precision >= 0) format += '.' + std::to_string(conversion.precision);
    format += length;
    format += conversion.type;
    char text[128];
    // snprintf returns the full length even when it had to cut the text, so a longer result, such
    // as one of width 500, is printed a second time straight into the output.
    const int size = std::snprintf(text, sizeof text, format.c_str(), value);
    Require(size >= 0);
    const size_t before = out_.size();
    out_.resize(before + size);
    if (static_cast<size_t>(size) < sizeof text)
      std::memcpy(out_.data() + before, text, size);
    else
      std::snprintf(out_.data() + before, size + 1, format.c_str(), value);
  }

  std::string& out_;
  std::string_view format_;
  std::span<const HFormatArgument> arguments_;
  size_t position_ = 0;
  size_t next_argument_ = 0;
};

}  // namespace

void FormatText(std::string& out, std::string_view format,
                std::span<const HFormatArgument> arguments) {
  const size_t before = out.size();
  try {
    Formatter(out, format, arguments).Run();
  } catch (...) {
    out.resize(before);
    throw;
  }
}
