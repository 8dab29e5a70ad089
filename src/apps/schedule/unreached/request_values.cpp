/*
 * Picks values out of request properties and turns the file names of a theme into addresses. Names
 * and texts count as numbers only when IsDigits accepts them, and whatever fails a test is skipped
 * without an error. ResolveResourceUrl joins twice: once for the address it returns, once for the
 * file on the disk.
 */
#include "apps/schedule/unreached/request_values.h"

#include "foundation/files/file.h"
#include "foundation/text/text_checks.h"

namespace {

bool IsSeparator(int character) { return character == '/' || character == '\\'; }

bool IsWholeAddress(const HString& target) {
  const HString scheme = target.Left(target.FindChar(':') + 1);
  return IsSameName(scheme, "http:") || IsSameName(scheme, "https:") || IsSameName(scheme, "file:");
}

// Adds a slash only when neither side brings a separator: "a" and "b" give "a/b", and so do "a/"
// and "b". If both bring one, both stay.
HString Join(const HString& head, const HString& tail) {
  const bool is_separated = IsSeparator(head.GetLastChar()) || IsSeparator(tail.GetFirstChar());
  return head + (is_separated ? "" : "/") + tail;
}

}  // namespace

std::vector<HString> CollectArgStrings(const char* name, const HProperties& arguments,
                                       ArgumentTypes types) {
  std::vector<HString> texts;
  for (const auto& [sent_name, value] : arguments) {
    const bool is_wanted = types == ArgumentTypes::kAny || value.GetType() == HValue::kString;
    if (is_wanted && IsSameName(sent_name, name)) texts.push_back(value.GetString());
  }
  return texts;
}

int32_t FirstNumericItem(std::span<const HString> texts, int32_t otherwise) {
  for (const HString& text : texts) {
    if (IsDigits(text)) return HValue(text).GetLong();
  }
  return otherwise;
}

std::vector<uint32_t> CollectNumericItems(const HProperties& items) {
  std::vector<uint32_t> numbers;
  for (const auto& [name, value] : items) {
    if (IsDigits(name) && !value.IsEmpty()) numbers.push_back(HValue(name).GetDWord());
  }
  return numbers;
}

HString ResolveResourceUrl(const ResourceBase& base, const HString& target,
                           const HString& fallback) {
  if (IsWholeAddress(target)) return target;
  if (base.directory.IsEmpty() || base.path.IsEmpty()) return HString();
  const HString address = target.GetFirstChar() == '/' ? target : Join(base.path, target);
  // The file is looked up below the directory, but the address is returned without it. An empty
  // target would name the base itself, so it goes straight to the fallback.
  if (!target.IsEmpty() && IsFile(Join(base.directory, address))) return address;
  // Whether the fallback exists is not checked.
  return fallback.IsEmpty() ? HString() : Join(base.path, fallback);
}
