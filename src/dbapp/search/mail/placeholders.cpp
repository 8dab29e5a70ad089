#include "dbapp/search/mail/placeholders.h"

#include <algorithm>
#include <charconv>

#include "dbapp/core/fields/field.h"
#include "dbapp/core/records/records.h"
#include "dbapp/search/mail/record_value_text.h"
#include "foundation/text/one_line.h"
#include "foundation/text/text_functions.h"

namespace {

// The field that a text such as "12F…" names, whose mark is then taken off the text.
HDBField* TakeFieldMark(std::string_view& text, HTarget& root) {
  uint32_t id = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), id);
  const std::string_view rest = text.substr(end - text.data());
  if (error != std::errc() || text.starts_with('0') || !rest.starts_with('F')) return nullptr;
  HDBField* field = FindLibraryField(root, id);
  if (field) text = rest.substr(1);
  return field;
}

HString GetShortValue(HTarget& root, uint32_t number, HDBField& field, uint32_t reader) {
  constexpr int kCharacters = 20;
  HDBRecord* record = FindLibraryRecord(root, number);
  if (!record) return {};
  const HString value = HDBMailRecordValueGenerator(root, reader).FormatFieldValue(*record, field);
  return ShortenText(ToOneLine(value), kCharacters);
}

}  // namespace

HString dbapp::FillPlaceholders(std::string_view pattern, HTarget& root, uint32_t record,
                                std::span<const Placeholder> letters, uint32_t reader) {
  HString filled;
  for (size_t mark; (mark = pattern.find('%')) != pattern.npos;) {
    filled += pattern.substr(0, mark);
    pattern.remove_prefix(mark + 1);
    const auto named = std::ranges::find_if(
        letters, [&](const Placeholder& known) { return pattern.starts_with(known.letter); });
    if (named != letters.end()) {
      filled += named->text;
      pattern.remove_prefix(1);
    } else if (HDBField* field = TakeFieldMark(pattern, root)) {
      filled += GetShortValue(root, record, *field, reader);
    } else {
      filled += '%';
    }
  }
  return filled += pattern;
}
