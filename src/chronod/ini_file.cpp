/*
 * Turns the text of an ini file into sections of typed values and answers questions about them.
 * LoadIniFile reads the file and hands it to Parse, which pulls tokens one by one from a Scanner;
 * unquoted words pass through Typed, so the spelling of a value decides its type. Parse remembers
 * the current section and stores each pair through setValue, while the getters check the stored
 * type and fall back to the caller's default. The Scanner works on views into the file's contents,
 * which must outlive it; tokens and stored values own their text.
 */
#include "chronod/ini_file.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <string_view>
#include <utility>

#include "chronod/logger.h"
#include "platform/file_system.h"

namespace {

using std::string_view;

// Typed decides between the two kinds of unquoted text: kWord is one that stays a string, kValue
// is a number or a truth value. Quoted text is kValue too, so it can stand behind "=" but not as a
// key.
enum class Kind { kEnd, kHeader, kWord, kValue, kEquals, kLineBreak };

struct Token {
  Kind kind;
  IniValue value;
};

string_view Trim(string_view text, string_view characters) {
  const std::size_t first = text.find_first_not_of(characters);
  if (first == string_view::npos) return {};
  return text.substr(first, text.find_last_not_of(characters) - first + 1);
}

// Case counts, so "True" stays a text. So do "007" and "-0", because a number may not begin with a
// zero unless it is "0" itself; codes with leading zeros thus keep their digits.
IniValue Typed(string_view word) {
  for (const string_view yes : {"true", "yes", "on"})
    if (word == yes) return true;
  for (const string_view no : {"false", "no", "off"})
    if (word == no) return false;

  const string_view digits = word.substr(word.starts_with('-') ? 1 : 0);
  const bool is_number =
      word == "0" || (!digits.empty() && digits[0] != '0' &&
                      digits.find_first_not_of("0123456789") == string_view::npos);
  if (!is_number) return std::string(word);
  std::int64_t number = 0;
  const auto [end, error] = std::from_chars(word.begin(), word.end(), number);
  if (error == std::errc()) return number;
  using Limits = std::numeric_limits<std::int64_t>;
  // Only digits with an optional minus get here, so the error can only be overflow. The number
  // becomes the nearest limit instead of turning into a text.
  return word.starts_with('-') ? Limits::min() : Limits::max();
}

// Cuts a file into tokens. Where two could begin, the longer one does: "[a] b" is a word, and so
// is "'a' b".
class Scanner {
 public:
  explicit Scanner(string_view text) : text_(text), rest_(text) {}

  // The line that the last token ends in, from 1 on.
  std::ptrdiff_t Line() const {
    return std::count(text_.begin(), text_.end() - rest_.size(), '\n') + 1;
  }

  Token Next() {
    while (!rest_.empty()) {
      switch (rest_[0]) {
        case '\t':
          Take(1);
          continue;
        case '=':
          Take(1);
          return {Kind::kEquals, {}};
        case ';':
          // Stops before the line break, which then gives a second kLineBreak. Parse skips these,
          // so the repetition does no harm, nor does that of "\r\n".
          Take(std::min(rest_.find_first_of("\r\n"), rest_.size()));
          return {Kind::kLineBreak, {}};
        case '\r':
        case '\n':
          Take(1);
          return {Kind::kLineBreak, {}};
        case '"':
          // A quote that is never closed is dropped, and what follows is read as ordinary text. A
          // closed one may span several lines.
          if (const std::size_t length = QuotedLength()) return TakeQuoted(length);
          Take(1);
          continue;
      }
      // At least 1, since the switch has dealt with each character that ends a word. The loop
      // therefore moves on with every pass.
      const std::size_t word = std::min(rest_.find_first_of("\t\r\n\";="), rest_.size());
      // The header wins a tie. In "[a] ; note" both reach 4 characters, up to the semicolon, and
      // it is a header; in "[a] b" the word has 5 against 4. "[a=b]" is a header as well, since
      // its word would end at "=".
      if (const std::size_t header = HeaderLength(); header > 0 && header >= word)
        return {Kind::kHeader, HeaderName(Take(header))};
      if (const std::size_t quoted = rest_[0] == '\'' ? QuotedLength() : 0;
          quoted > 0 && quoted >= word)
        return TakeQuoted(quoted);
      const string_view text = Trim(Take(word), " ");
      // Spaces alone make no token. In `title = "x"` this passes over the space behind "=", so
      // that the next round begins at the quote.
      if (text.empty()) continue;
      IniValue value = Typed(text);
      const bool is_word = std::holds_alternative<std::string>(value);
      return {is_word ? Kind::kWord : Kind::kValue, std::move(value)};
    }
    return {Kind::kEnd, {}};
  }

 private:
  string_view Take(std::size_t length) {
    const string_view taken = rest_.substr(0, length);
    rest_.remove_prefix(length);
    return taken;
  }

  // Up to the next quote of the same kind that no backslash precedes; 0 when there is none.
  std::size_t QuotedLength() const {
    for (std::size_t end = 1; (end = rest_.find(rest_[0], end)) != string_view::npos; ++end)
      if (rest_[end - 1] != '\\') return end + 1;
    return 0;
  }

  // Takes off the two outer quotes and nothing more: a backslash before an inner quote stays in
  // the text. The result is not typed, so "600" in quotes is a string.
  Token TakeQuoted(std::size_t length) {
    return {Kind::kValue, std::string(Take(length).substr(1, length - 2))};
  }

  // Up to the last "]" of the line that no other "[" precedes, and the spaces behind it; 0 when no
  // header begins here.
  std::size_t HeaderLength() const {
    if (rest_[0] != '[') return 0;
    const string_view line = rest_.substr(0, rest_.find_first_of("[\r\n", 1));
    const std::size_t end = line.rfind(']');
    // "[]" is not a header, as there must be something between the brackets.
    if (end == string_view::npos || end < 2) return 0;
    return std::min(line.find_first_not_of(' ', end + 1), line.size());
  }

  static std::string HeaderName(string_view header) {
    header.remove_prefix(1);
    return std::string(header.substr(0, header.find_last_not_of("] ") + 1));
  }

  string_view text_;
  string_view rest_;
};

// Everything up to the first syntax error.
IniFile Parse(string_view text, const std::string& path) {
  IniFile file;
  Scanner scanner(text);
  std::string section;
  Token token = scanner.Next();
  for (;;) {
    if (token.kind == Kind::kHeader) {
      // The section comes into being with its first key, so a header without keys leaves no trace.
      // A header that comes again adds to the earlier section.
      section = std::get<std::string>(token.value);
    } else if (token.kind == Kind::kWord) {
      const std::string key = std::get<std::string>(token.value);
      token = scanner.Next();
      if (token.kind != Kind::kEquals) continue;  // a lone word says nothing
      token = scanner.Next();
      const bool has_value = token.kind == Kind::kWord || token.kind == Kind::kValue;
      // "key =" with nothing behind it stores an empty string, which differs from a missing key.
      // When a key is repeated, the last value replaces the earlier ones.
      file.setValue(section, key, has_value ? std::move(token.value) : IniValue(std::string()));
      if (!has_value) continue;
    } else if (token.kind == Kind::kEnd) {
      // A number, a truth value or quoted text where a key should stand ends up in the error
      // branch below. So does the second "=" in "a = b = c", after "a" has been stored as "b".
      return file;
    } else if (token.kind != Kind::kLineBreak) {
      XN_Logger::printMessage(XN_Logger::kError,
                              "%s:%td: syntax error; this and all that follows is left out. A "
                              "value with \"=\" or \";\" needs quotes.",
                              path.c_str(), scanner.Line());
      return file;
    }
    token = scanner.Next();
  }
}

}  // namespace

std::string IniValue::toText() const {
  if (const bool* truth = std::get_if<bool>(this)) return *truth ? "1" : "0";
  if (const std::int64_t* number = std::get_if<std::int64_t>(this)) return std::to_string(*number);
  if (const std::string* text = std::get_if<std::string>(this)) return *text;
  return {};
}

IniValue IniFile::getValue(const std::string& section, const std::string& key) const {
  const auto keys = sections_.find(section);
  if (keys == sections_.end()) return {};
  const auto value = keys->second.find(key);
  return value == keys->second.end() ? IniValue() : value->second;
}

// A value of another type counts as missing: for "command = 600" the caller gets the default, not
// "600".
std::string IniFile::getString(const std::string& section, const std::string& key,
                               std::string otherwise) const {
  const IniValue value = getValue(section, key);
  const std::string* text = std::get_if<std::string>(&value);
  return text ? *text : otherwise;
}

std::int32_t IniFile::getNumber(const std::string& section, const std::string& key,
                                std::int32_t otherwise) const {
  using Limits = std::numeric_limits<std::int32_t>;
  const IniValue value = getValue(section, key);
  const std::int64_t* number = std::get_if<std::int64_t>(&value);
  if (!number) return otherwise;
  return static_cast<std::int32_t>(std::clamp<std::int64_t>(*number, Limits::min(), Limits::max()));
}

bool IniFile::getBool(const std::string& section, const std::string& key, bool otherwise) const {
  const IniValue value = getValue(section, key);
  const bool* truth = std::get_if<bool>(&value);
  return truth ? *truth : otherwise;
}

void IniFile::setValue(const std::string& section, const std::string& key, IniValue value) {
  sections_[section][key] = std::move(value);
}

std::string IniFile::dump() const {
  // In the order of the variant's alternatives, because index() picks the entry. A new type in
  // IniValue needs its place here.
  constexpr const char* kTypes[] = {"", "[B] ", "[N] ", "[S] "};
  std::string text;
  for (const auto& [section, keys] : sections_) {
    text += "[" + section + "]\n";
    for (const auto& [key, value] : keys)
      text += std::holds_alternative<std::monostate>(value)
                  ? "undefined!!\n"
                  : kTypes[value.index()] + key + " = " + value.toText() + "\n";
  }
  return text;
}

std::optional<IniFile> LoadIniFile(const std::string& path) {
  std::string contents;
  // The call gives an error when it fails. A file that can be read but is empty gives an IniFile
  // without sections, not nullopt.
  if (platform::ReadWholeFile(path, contents)) return std::nullopt;
  return Parse(contents, path);
}

// On failure the map keeps what it held, so a caller can go on with the earlier settings.
bool ReadIniSections(const std::string& path, IniFile::Sections& sections) {
  const std::optional<IniFile> file = LoadIniFile(path);
  if (file) sections = file->sections();
  return file.has_value();
}
