#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "foundation/exception.h"
#include "foundation/text/string.h"
#include "foundation/values/hash_map.h"
#include "foundation/values/value.h"

// One section of a settings file: a map from key to value that keeps the order in which keys
// first appeared. Keys ignore ASCII case.
class HConfigSection : public HHashMapStringToValue {
 public:
  HConfigSection() : HConfigSection(HString()) {}
  explicit HConfigSection(const HString& name);

  const HString& GetName() const { return name_; }

 private:
  HString name_;
};

// A settings file held in memory: named sections of "key=value" lines, in the order of the file.
//
// A file is UTF-8 when its first line is a comment that says "coding: utf-8", and Shift_JIS
// otherwise. It is always written as UTF-8 with that line. Section names ignore ASCII case.
//
// What is written reads back the same, but for the types: a string that looks like a number, a date
// or a time stamp comes back as one, and blanks around a value are lost.
class HConfigFile {
 public:
  HConfigFile() = default;
  // Loads the file; throws HFileException with the cause when it cannot be read.
  explicit HConfigFile(const HString& path);
  HConfigFile(const HConfigFile&) = delete;
  HConfigFile& operator=(const HConfigFile&) = delete;

  // Replaces everything by what the file holds. Answers false, with no sections left and the cause
  // in `error`, when the file cannot be read; its name is kept all the same, for Save. Lines that
  // are neither sections nor keys are skipped.
  bool Load(const HString& path, HFileException* error = nullptr);

  // Writes the file whole to `path`, or to where it was loaded from: whoever reads it meanwhile
  // finds the old file or the new one. When that fails, the old file stays, and the answer is false
  // with the cause in `error`; without `error`, HFileException is thrown. A name, key or value with
  // a line break would write lines of its own: HInvalidArgumentException, and nothing is written.
  bool Save(const HString& path = HString(), HFileException* error = nullptr) const;

  const HString& GetFileName() const { return file_name_; }

  int GetSectionCount() const { return static_cast<int>(sections_.size()); }
  const std::vector<std::unique_ptr<HConfigSection>>& GetSections() const { return sections_; }
  bool HasSection(const char* name) const { return Find(name) != nullptr; }

  // The section of that name. An empty name throws HInvalidArgumentException, a missing section
  // HNotFoundException. It belongs to this file and lives until it is removed or replaced.
  HConfigSection* GetSection(const char* name) const;
  // The same, but a missing section is added when `create` is set.
  HConfigSection* GetSectionCreate(const char* name, bool create = true);

  // The value of a key, empty when the section or the key is missing.
  HValue GetValue(const char* section, const char* key) const;

  void RemoveSection(const char* name);
  void RemoveAll() { sections_.clear(); }

  // Parts a line "key = value ; comment" into key and value, without their quotation marks and
  // escapes. False when it is no such line.
  static bool SplitKeyValue(const HString& line, HString& key, HString& value);
  // A key or value as it stands in such a line: in apostrophes when it holds what would end it.
  // Throws HInvalidArgumentException for a text with a line break.
  static HString QuoteValue(std::string_view text);

 private:
  HConfigSection* Find(const char* name) const;
  void Store(std::unique_ptr<HConfigSection> section);

  HString file_name_;
  std::vector<std::unique_ptr<HConfigSection>> sections_;
};
