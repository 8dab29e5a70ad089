#include "mailnet/mail_address.h"

#include <algorithm>
#include <string>

#include "foundation/text/collation.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/named_table.h"
#include "mailnet/header_words.h"

namespace {

constexpr size_t kMaxAddress = 256;
constexpr size_t kMaxEntry = 4096;  // a mark left open must not cost a search to the end each time
constexpr int kNfc = 4;
constexpr std::string_view kBlanks = " \t";

// The text between two characters: the first `open` and the first `close` behind it.
struct Enclosed {
  Enclosed(std::string_view text, char open, char close) {
    const size_t start = text.find(open);
    const size_t end = start == text.npos ? text.npos : text.find(close, start + 1);
    if (end == text.npos) return;
    found = true;
    before = text.substr(0, start);
    inside = text.substr(start + 1, end - start - 1);
    after = text.substr(end + 1);
  }

  bool found = false;
  std::string_view before, inside, after;
};

// What a list entry consists of, found in one pass.
class EntryScanner {
 public:
  // False when the text does not begin with a whole entry.
  bool Scan(std::string_view text) {
    text_ = text;
    bool quoted = false;
    bool escaped = false;
    for (end_ = 0; end_ < text.size(); ++end_) {
      const char c = text[end_];
      if (!quoted && (c == ',' || (c == ';' && !IsWithinEntry()))) break;
      if (c == '\r' || c == '\n' || c == '\0' || end_ == kMaxEntry) return false;
      if (c == '"' && !escaped) quoted = !quoted;
      escaped = quoted && c == '\\' && !escaped;
      if (!quoted) Note(c);
    }
    text_ = text.substr(begin_, end_ - begin_);
    return !quoted && !in_comment_ && open_ == close_;
  }

  // Without the name of a group and its marks: "Sales: a@b, c@d;" holds two addresses.
  std::string_view GetText() const { return text_; }
  size_t GetEnd() const { return end_; }

  // Where the address proper stands.
  std::pair<size_t, size_t> FindAddress() const {
    if (open_) {
      const size_t close = text_.find('>', first_open_);
      const size_t start = std::min(text_.find_first_not_of(kBlanks, first_open_ + 1), close);
      return {start, text_.find_last_not_of(kBlanks, close - 1) + 1};
    }
    const size_t at =
        at_ == text_.npos ? std::min(text_.find_first_not_of(kBlanks), text_.size()) : at_;
    const size_t start = at == 0 ? 0 : text_.find_last_of(" \t<)", at - 1) + 1;
    return {start, std::min(text_.find_first_of(" \t(>", at), text_.size())};
  }

 private:
  bool HasAddress() const { return at_ != std::string_view::npos || open_ > 0; }

  // Many write a name with ";" or ":" in it as it is.
  bool IsWithinEntry() const {
    return in_comment_ || open_ != close_ || (!HasAddress() && begin_ != end_);
  }
  bool IsInEncodedWord() const {
    const std::string_view word = text_.substr(word_, end_ - word_);
    return word.starts_with("=?") && !word.ends_with("?=");
  }

  void Note(char c) {
    if (kBlanks.find(c) != kBlanks.npos) {
      if (begin_ == end_) ++begin_;
      word_ = end_ + 1;
    }
    if (c == ':' && !HasAddress() && !IsInEncodedWord()) begin_ = end_ + 1;
    if (c == '<' && open_++ == 0) first_open_ = end_ - begin_;
    if (c == '>' && close_ < open_) ++close_;
    if (c == '@' && at_ == std::string_view::npos) at_ = end_ - begin_;
    if (c == '(' && at_ != std::string_view::npos) in_comment_ = true;
    if (c == ')') in_comment_ = false;
  }

  std::string_view text_;
  size_t begin_ = 0;
  size_t word_ = 0;
  size_t end_ = 0;
  size_t at_ = std::string_view::npos;
  size_t first_open_ = 0;
  int open_ = 0;
  int close_ = 0;
  bool in_comment_ = false;
};

size_t FindNonAscii(std::string_view text) {
  return std::ranges::find_if(text,
                              [](char c) {
                                return !IsPrintableAscii({&c, 1});
                              }) -
         text.begin();
}

// Where the quotation begins that a position lies in, or npos.
size_t FindQuotation(std::string_view text, size_t position) {
  size_t start = text.npos;
  for (size_t i = 0; i < position; ++i) {
    if (text[i] == '"') start = start == text.npos ? i : text.npos;
    if (text[i] == '\\' && start != text.npos) ++i;
  }
  return start;
}

// Quotation marks and the backslashes between them are syntax, and no part of the name.
std::string Unquote(std::string_view name) {
  std::string text;
  bool is_quoted = false;
  for (size_t i = 0; i < name.size(); ++i) {
    if (name[i] == '"') {
      is_quoted = !is_quoted;
      continue;
    }
    if (is_quoted && name[i] == '\\' && i + 1 < name.size()) ++i;
    text += name[i];
  }
  return text;
}

// Encodes a display name from the word or quotation on that needs it.
std::string EncodeName(std::string_view name, const CharsetEncoder& charset) {
  const size_t position = FindNonAscii(name);
  if (position == name.size()) return std::string(name);
  size_t start = FindQuotation(name, position);
  if (start == name.npos) start = name.substr(0, position).find_last_of(kBlanks) + 1;
  const size_t end = name.find_last_not_of(kBlanks) + 1;
  return std::string(name.substr(0, start)) +
         ToEncodedWords(Unquote(name.substr(start, end - start)), charset) +
         std::string(name.substr(end));
}

// Encodes what follows an address: the inside of a comment, whose brackets stay.
std::string EncodeComment(std::string_view text, const CharsetEncoder& charset) {
  const Enclosed comment(text, '(', ')');
  if (!comment.found || IsPrintableAscii(comment.inside)) return std::string(text);
  return std::string(comment.before) + '(' + ToEncodedWords(comment.inside, charset) + ')' +
         std::string(comment.after);
}

}  // namespace

void ParseMailAddress(std::string_view text, HString& name, HString& address) {
  if (const Enclosed in_brackets(text, '<', '>'); in_brackets.found) {
    const Enclosed quoted(text, '"', '"');
    name = quoted.found ? quoted.inside : TrimmedView(in_brackets.before);
    if (!quoted.found && name.IsEmpty()) name = TrimmedView(in_brackets.after);
    address = TrimmedView(in_brackets.inside);
  } else if (const Enclosed comment(text, '(', ')'); comment.found) {
    name = TrimmedView(comment.inside);
    address = TrimmedView(comment.before);
    if (address.IsEmpty()) address = TrimmedView(comment.after);
  } else {
    address = TrimmedView(text);
  }
}

void ParseDecodedAddress(std::string_view text, HString& name, HString& address) {
  name.Release();
  address.Release();
  HString raw_name;
  ParseMailAddress(text, raw_name, address);
  std::string decoded, escaped;
  DecodeEncodedWords(decoded, raw_name);
  const HString text_name = ReadUnlabelledWords(decoded);
  std::string_view inner = text_name;
  if (inner.size() >= 2 && inner.front() == '"' && inner.back() == '"')
    inner = inner.substr(1, inner.size() - 2);
  for (const char c : inner) {
    if (c == '\\' || c == '"' || c == '(' || c == ')') escaped += '\\';
    escaped += c;
  }
  name = escaped;
  NormalizeUnicodeText(name, kNfc);
}

std::optional<MailAddressEntry> MailAddressEntry::ReadFrom(std::string_view& list) {
  list.remove_prefix(std::min(list.find_first_not_of(kBlanks), list.size()));
  EntryScanner scanner;
  const std::string_view text = list;
  const bool whole = scanner.Scan(text);
  // Behind a broken entry, the list goes on after the next comma.
  const size_t comma = whole ? scanner.GetEnd() : text.find(',');
  list.remove_prefix(std::min(comma == text.npos ? text.size() : comma + 1, text.size()));
  if (!whole) return std::nullopt;

  const auto [start, end] = scanner.FindAddress();
  if (start >= end || end - start > kMaxAddress) return std::nullopt;
  MailAddressEntry entry;
  const std::string_view entry_text = scanner.GetText();
  entry.text_ = entry_text.substr(0, entry_text.find_last_not_of(kBlanks) + 1);
  entry.start_ = static_cast<int32_t>(start);
  entry.length_ = static_cast<int32_t>(end - start);
  return entry;
}

std::string MailAddressEntry::Encode(const CharsetEncoder& charset) const {
  const std::string_view text = text_;
  if (IsPrintableAscii(text)) return std::string(text);
  const size_t bracket = text.substr(0, start_).find_last_not_of(kBlanks);
  const bool in_brackets = bracket != text.npos && text[bracket] == '<';
  const size_t name_length = in_brackets ? bracket : start_;
  return EncodeName(text.substr(0, name_length), charset) +
         std::string(text.substr(name_length, start_ + length_ - name_length)) +
         EncodeComment(text.substr(start_ + length_), charset);
}

std::vector<MailAddressEntry> ParseMailAddressList(std::string_view text) {
  std::vector<MailAddressEntry> entries;
  while (!text.empty())
    if (auto entry = MailAddressEntry::ReadFrom(text)) entries.push_back(std::move(*entry));
  return entries;
}

int32_t SplitMailAddressList(std::string_view text, HStringList& list, bool full_entries,
                             bool unique) {
  int32_t count = 0;
  for (const MailAddressEntry& entry : ParseMailAddressList(text)) {
    const HString found = full_entries ? entry.GetText() : entry.GetAddress();
    if (unique && list.Find(found)) continue;
    list.AddTail(found);
    ++count;
  }
  return count;
}

bool IsLocalAddress(const HString& text) {
  const std::string_view address = text;
  const size_t at = address.rfind('@');
  if (at == address.npos) return !address.empty();
  const std::string_view host = address.substr(at + 1);
  constexpr std::string_view kLocalDomain = ".localdomain";
  return IsSameName(host, "localhost") || IsSameName(host, "localdomain") ||
         (host.size() >= kLocalDomain.size() &&
          IsSameName(host.substr(host.size() - kLocalDomain.size()), kLocalDomain));
}

void DropLocalAddresses(std::vector<MailAddressEntry>& entries) {
  std::erase_if(entries, [](const auto& entry) { return IsLocalAddress(entry.GetText()); });
}

void NormalizeUnicodeText(HString& text, int32_t mode) { NormalizeUtf8(text, mode); }
