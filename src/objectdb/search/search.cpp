#include "objectdb/search/search.h"

#include <algorithm>
#include <string_view>

#include "foundation/text/text_keys.h"
#include "objectdb/model/record.h"

namespace {

// Each word costs a look at every entry, and a request can send any number of them.
constexpr size_t kMostWords = 100;

// How many bytes of a word separator the text begins with: a blank or an ideographic one.
size_t SeparatorLength(std::string_view text) {
  if (text.starts_with(' ')) return 1;
  return text.starts_with("\u3000") ? 3 : 0;
}

}  // namespace

HView HSearchItems::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kVector ? HView(static_cast<HVector*>(this))
                                         : HObject::GetInterface(kind);
}

bool HSearchItems::Add(const HValue& value) {
  if (value.GetType() == HValue::kLong) {
    indexes.push_back(value.GetDWord());
  } else {
    names.push_back(value.GetString());
  }
  return true;
}

void HSearchItems::Remove(const HValue& value) {
  const auto remove_first = [](auto& list, const auto& element) {
    if (const auto at = std::ranges::find(list, element); at != list.end()) list.erase(at);
  };
  if (value.GetType() == HValue::kLong) {
    remove_first(indexes, value.GetDWord());
  } else {
    remove_first(names, value.GetString());
  }
}

std::unique_ptr<HVectorIterator> HSearchItems::GetIterator() const {
  return std::make_unique<HVectorIterator>();
}

void HSearch::ParseSearchText() {
  words_.clear();
  std::string_view rest = text_;
  while (!rest.empty() && words_.size() < kMostWords) {
    if (const size_t separator = SeparatorLength(rest)) {
      rest.remove_prefix(separator);
      continue;
    }
    // A phrase ends at a quote before a separator; one that never ends is dropped.
    const bool is_phrase = rest.starts_with('"');
    if (is_phrase) rest.remove_prefix(1);
    size_t length = 0;
    const auto ends_here = [&] {
      const std::string_view from_here = rest.substr(length);
      if (!is_phrase) return SeparatorLength(from_here) > 0;
      return from_here.starts_with('"') &&
             (from_here.size() == 1 || SeparatorLength(from_here.substr(1)) > 0);
    };
    while (length < rest.size() && !ends_here()) ++length;
    const bool is_closed = !is_phrase || length < rest.size();
    const HString word = rest.substr(0, is_closed ? length : 0);
    if (!word.IsEmpty() && std::ranges::find(words_, word) == words_.end()) words_.push_back(word);
    rest.remove_prefix(std::min(length + (is_phrase ? 1 : 0), rest.size()));
  }
  if (words_.size() != 1) return;
  text_ = words_.front();
  words_.clear();
}

bool HSearch::Match(HObject* object) {
  if (words_.empty()) return !text_.IsEmpty() && FindWord(object, text_);
  return std::ranges::all_of(words_, [&](const HString& word) { return FindWord(object, word); });
}

bool HSearch::FindWord(HObject* object, const HString& word) {
  const auto in_property = [&](const HString& name) { return MatchProperty(object, name, word); };
  const auto in_item = [&](uint32_t index) { return MatchItem(object, index, word); };
  return std::ranges::any_of(items_.names, in_property) ||
         (AsRecord(object) && std::ranges::any_of(items_.indexes, in_item));
}

bool HSearch::MatchProperty(HObject* object, const HString& name, const HString& word) {
  if (name.IsEmpty()) return false;
  const HValue value = GetPropertyValue(object, name);
  if (!value.IsEmpty()) return HasWord(value, word);
  const HVector* values = AsVector(object->GetObject(name.GetText()));
  for (int32_t i = 0; values && i < values->GetCount(); ++i) {
    if (HasWord(values->GetAt(i), word)) return true;
  }
  return false;
}

bool HSearch::MatchItem(HObject* object, uint32_t index, const HString& word) {
  return index != 0 && HasWord(GetItemValue(object, index), word);
}

HValue HSearch::GetItemValue(HObject* object, uint32_t index) {
  HRecord* record = AsRecord(object);
  return record ? record->GetValueAt(index) : HValue();
}

HValue HSearch::GetPropertyValue(HObject* object, const HString& name) {
  return object->GetProperty(name.GetText());
}

bool HSearch::HasWord(const HValue& value, const HString& word) const {
  return ContainsWord(value.GetString(), word);
}
