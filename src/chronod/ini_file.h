#pragma once

// Settings and event files: sections of keys, whose values are typed by the way they are written.
//
//   [Chronod]
//   command = ../mobigate          ; a text; words need no quotes
//   title   = "a;b = c"            ; a text in quotes may hold anything
//   timeout = 600                  ; a number
//   verbose = yes                  ; a truth value: true, yes, on, false, no, off

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <variant>

// One value, or nothing.
struct IniValue : std::variant<std::monostate, bool, std::int64_t, std::string> {
  using variant::variant;

  // The value as it is joined into other texts: a truth value is "1" or "0", nothing is empty.
  std::string toText() const;
};

class IniFile {
 public:
  using Keys = std::map<std::string, IniValue>;
  using Sections = std::map<std::string, Keys>;

  // Nothing for a missing key.
  IniValue getValue(const std::string& section, const std::string& key) const;

  // The value if it has this type, otherwise the given one.
  std::string getString(const std::string& section, const std::string& key,
                        std::string otherwise = {}) const;
  std::int32_t getNumber(const std::string& section, const std::string& key,
                         std::int32_t otherwise = 0) const;  // a larger one becomes the limit
  bool getBool(const std::string& section, const std::string& key, bool otherwise = false) const;

  // These make the section and the key as needed.
  void setValue(const std::string& section, const std::string& key, IniValue value);
  void setString(const std::string& section, const std::string& key, const std::string& text) {
    setValue(section, key, text);
  }
  void setNumber(const std::string& section, const std::string& key, std::int32_t number) {
    setValue(section, key, std::int64_t{number});
  }
  void setBool(const std::string& section, const std::string& key, bool truth) {
    setValue(section, key, truth);
  }

  // Keys before the first header are in the section without a name.
  const Sections& sections() const { return sections_; }

  // All sections with the type of each value, for people.
  std::string dump() const;

 private:
  Sections sections_;
};

// Nothing when the file cannot be read. A syntax error ends the reading, and the log names its
// line: what stands before it counts.
std::optional<IniFile> LoadIniFile(const std::string& path);

// The same into a map, in the place of what it held; false when the file cannot be read.
bool ReadIniSections(const std::string& path, IniFile::Sections& sections);
