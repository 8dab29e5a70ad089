#include "foundation/files/config_file.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "foundation/files/file.h"
#include "foundation/text/charset.h"
#include "foundation/text/scanning.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/named_table.h"
#include "platform/file_system.h"

namespace {

constexpr char kCoding[] = "coding: utf-8";
constexpr std::string_view kBlanks = "\t\n\v\f\r ";

// Reads a key or value up to the stop character, a comment, a closing quotation mark or the end,
// and answers where that stands. Plain text may run into one quoted part, which ends the token.
size_t ReadToken(std::string_view text, char stop, std::string& token) {
  const auto ends_plain_text = [stop](char c) {
    return c == '"' || c == '\'' || c == ';' || c == stop;
  };
  token.clear();
  char quote = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (!quote) {
      if (c == '"' || c == '\'') {
        quote = c;
      } else if (c == ';' || (stop && c == stop)) {
        token = std::string(TrimmedView(token));
        return i;
      } else {
        const size_t begin = i;
        while (i + 1 < text.size() && !ends_plain_text(text[i + 1])) ++i;
        token += text.substr(begin, i + 1 - begin);
      }
    } else if (c == '\\') {
      if (++i < text.size()) token += text[i];
    } else if (c == quote) {
      return i;
    } else if (c != '\'') {  // an apostrophe between double quotation marks is dropped
      token += c;
    }
  }
  return text.size();
}

// Whether a line is a key with its value.
bool ReadEntry(std::string_view text, std::string& key, std::string& value) {
  size_t end = ReadToken(text, '=', key);
  if (key.empty() || end == text.size()) return false;
  if (text[end] != '=') {
    // Behind a closing quotation mark only blanks may come before the "=".
    if (text[end] == ';') return false;
    end = text.find_first_not_of(kBlanks, end + 1);
    if (end == std::string_view::npos || text[end] != '=') return false;
  }
  ReadToken(TrimmedView(text.substr(end + 1)), 0, value);
  return true;
}

std::string_view RequireOneLine(std::string_view text) {
  if (text.find_first_of(std::string_view("\r\n\0", 3)) != std::string_view::npos)
    throw HInvalidArgumentException();
  return text;
}

std::string Escape(std::string_view text) {
  std::string quoted = "'";
  for (const char c : RequireOneLine(text)) {
    if (c == '\'' || c == '\\') quoted += '\\';
    quoted += c;
  }
  return quoted + '\'';
}

std::string Quote(std::string_view text) {
  return RequireOneLine(text).find_first_of("'\"=;") == text.npos ? std::string(text)
                                                                  : Escape(text);
}

void AppendSection(std::string& text, const HConfigSection& section) {
  text.append("[").append(RequireOneLine(section.GetName())).append("]\r\n");
  for (const auto& entry : section) {
    // A key that looks like the start of a section would be read as one.
    text += entry.key.GetFirstChar() == '[' ? Escape(entry.key) : Quote(entry.key);
    text += '=';
    const HString value = entry.value.GetString();
    text += entry.value.GetType() == HValue::kString ? Quote(value) : std::string(value.View());
    text += "\r\n";
  }
  text += "\r\n";
}

}  // namespace

HConfigSection::HConfigSection(const HString& name) : name_(name) { SetCaseSensitive(false); }

HConfigFile::HConfigFile(const HString& path) {
  HFileException error;
  if (!Load(path, &error)) throw error;
}

bool HConfigFile::Load(const HString& path, HFileException* error) {
  RemoveAll();
  file_name_ = path;
  try {
    HStdioFile file;
    if (!file.Open(path, kFileRead, error)) return false;
    const bool utf8 = file.HasCodingLine(";", kCoding);
    std::string bytes(static_cast<size_t>(file.GetLength()), '\0');
    bytes.resize(static_cast<size_t>(file.Read(bytes.data(), static_cast<int32_t>(bytes.size()))));
    HString contents = utf8 ? HString(bytes) : ShiftJisToUtf8(bytes);
    EnsureUtf8(contents);

    std::unique_ptr<HConfigSection> section;
    std::string key, value;
    for (std::string_view rest = contents; !rest.empty();) {
      const std::string_view text = TrimmedView(TakeUntil(rest, '\n'));
      if (text.empty() || text[0] == ';') continue;
      if (text.size() > 1 && text.front() == '[' && text.back() == ']') {
        Store(std::move(section));
        section = std::make_unique<HConfigSection>(HString(text.substr(1, text.size() - 2)));
      } else if (section && ReadEntry(text, key, value)) {
        section->SetAt(std::string_view(key), HValue::FromText(value));
      }
    }
    Store(std::move(section));
    return true;
  } catch (const HFileException& failure) {
    if (error) *error = failure;
    RemoveAll();
    return false;
  }
}

bool HConfigFile::Save(const HString& path, HFileException* error) const {
  std::string text = std::string(";") + kCoding + "\r\n";
  for (const auto& section : sections_) AppendSection(text, *section);

  const std::error_code failure =
      platform::WriteWholeFile(ToSystemPath(path.IsEmpty() ? file_name_ : path), text);
  if (!failure) return true;
  if (!error) ThrowFileException(failure);
  return RefuseFile(error, failure);
}

HConfigSection* HConfigFile::GetSection(const char* name) const {
  if (!name || !*name) throw HInvalidArgumentException();
  if (HConfigSection* section = Find(name)) return section;
  throw HNotFoundException();
}

HConfigSection* HConfigFile::GetSectionCreate(const char* name, bool create) {
  if (!create || HasSection(name)) return GetSection(name);
  if (!name || !*name) throw HInvalidArgumentException();
  return sections_.emplace_back(std::make_unique<HConfigSection>(name)).get();
}

HValue HConfigFile::GetValue(const char* section, const char* key) const {
  HValue value;
  if (const HConfigSection* found = Find(section)) found->Lookup(key, value);
  return value;
}

void HConfigFile::RemoveSection(const char* name) {
  std::erase_if(sections_, [name](const auto& section) {
    return IsSameName(section->GetName(), name ? name : "");
  });
}

bool HConfigFile::SplitKeyValue(const HString& line, HString& key, HString& value) {
  std::string found_key, found_value;
  if (!ReadEntry(line, found_key, found_value)) return false;
  key = found_key;
  value = found_value;
  return true;
}

HConfigSection* HConfigFile::Find(const char* name) const {
  if (!name) return nullptr;
  const auto found = std::ranges::find_if(
      sections_, [name](const auto& section) { return IsSameName(section->GetName(), name); });
  return found == sections_.end() ? nullptr : found->get();
}

// A section that comes again replaces the earlier one whole, in its place.
void HConfigFile::Store(std::unique_ptr<HConfigSection> section) {
  if (!section) return;
  for (auto& existing : sections_) {
    if (IsSameName(existing->GetName(), section->GetName())) {
      existing = std::move(section);
      return;
    }
  }
  sections_.push_back(std::move(section));
}

HString HConfigFile::QuoteValue(std::string_view text) { return Quote(text); }
