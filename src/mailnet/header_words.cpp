#include "mailnet/header_words.h"

#include <algorithm>

#include "foundation/text/base64.h"
#include "foundation/values/named_table.h"

namespace {

bool IsBlank(char c) { return c == ' ' || c == '\t'; }

// Reads up to the "?" that ends a field of an encoded word. False when there is none on the line;
// `text` then begins where the reading stopped.
bool TakeField(std::string_view& text, std::string_view& field) {
  const size_t end = std::min(text.find_first_of(std::string_view("?\r\n\0", 4)), text.size());
  field = text.substr(0, end);
  text.remove_prefix(end);
  if (text.empty() || text[0] != '?') return false;
  text.remove_prefix(1);
  return true;
}

struct EncodedWord {
  std::string_view charset, encoding, text;

  // The same stop rule as above: `rest` begins behind the word, or where reading stopped.
  bool Read(std::string_view& rest) {
    rest.remove_prefix(2);
    if (!TakeField(rest, charset) || !TakeField(rest, encoding) || !TakeField(rest, text) ||
        rest.empty() || rest[0] != '=')
      return false;
    rest.remove_prefix(1);
    charset = charset.substr(0, charset.find('*'));  // without the language
    return true;
  }

  std::string Decode() const {
    if (encoding == "B" || encoding == "b") return DecodeBase64(text);
    std::string plain(text), decoded;
    std::ranges::replace(plain, '_', ' ');
    DecodeQuotedPrintable(decoded, plain);
    return decoded;
  }
};

// Puts a header text together from its pieces.
class HeaderDecoder {
 public:
  explicit HeaderDecoder(CByteBuffer& out) : out_(out) {}

  bool Decode(std::string_view value, bool drop_open_word) {
    while (!value.empty()) {
      if (value.starts_with("=?")) {
        EncodedWord word;
        std::string_view rest = value;
        if (word.Read(rest)) {
          AddWord(word);
          open_word_ = out_.npos;
        } else {
          BeginText();
          open_word_ = out_.size();
          out_ += value.substr(0, value.size() - rest.size());
        }
        value = rest;
      } else if (const size_t jis = GetJisRunLength(value)) {
        BeginText();
        valid_ &= AppendAsUtf8(out_, "iso-2022-jp", value.substr(0, jis));
        value.remove_prefix(jis);
      } else {
        AddCharacter(value[0]);
        value.remove_prefix(1);
      }
    }
    FinishWords();
    out_.append(blanks_, ' ');
    if (drop_open_word && open_word_ != out_.npos) out_.resize(open_word_);
    return valid_;
  }

 private:
  // Neighbouring words are converted together: senders cut them inside of characters.
  void AddWord(const EncodedWord& word) {
    if (after_word_ && !IsSameName(word.charset, charset_)) FinishWords();
    if (!after_word_) BeginText();
    charset_ = word.charset;
    words_ += word.Decode();
    after_word_ = true;
    blanks_ = 0;
    line_ = kWithin;
  }

  void FinishWords() {
    if (!words_.empty()) valid_ &= AppendAsUtf8(out_, charset_, words_);
    words_.clear();
  }

  // Blanks between encoded words are none, and a fold stands for one blank.
  void BeginText() {
    FinishWords();
    out_.append(blanks_, ' ');
    if (line_ == kFolded) out_ += ' ';
    after_word_ = false;
    blanks_ = 0;
    line_ = kWithin;
  }

  void AddCharacter(char c) {
    if (c == '\r' || c == '\n') {
      line_ = kBroken;
    } else if (IsBlank(c) && line_ != kWithin) {
      line_ = kFolded;
    } else if (IsBlank(c) && after_word_) {
      ++blanks_;
    } else {
      BeginText();
      out_ += c;
    }
  }

  CByteBuffer& out_;
  std::string_view charset_;
  std::string words_;
  bool after_word_ = false;
  size_t blanks_ = 0;  // seen since the last encoded word
  enum { kWithin, kBroken, kFolded } line_ = kWithin;
  size_t open_word_ = CByteBuffer::npos;  // where the last broken word begins
  bool valid_ = true;
};

}  // namespace

bool DecodeEncodedWords(CByteBuffer& out, std::string_view value, bool drop_open_word) {
  return HeaderDecoder(out).Decode(value, drop_open_word);
}

bool DecodeMimeHeaderValue(CByteBuffer& out, std::string_view field, std::string_view value) {
  return DecodeEncodedWords(
      out, value, IsSameName(field, "Content-Type") || IsSameName(field, "Content-Disposition"));
}

std::string EncodeMimeHeaderWord(std::string_view value, const CharsetEncoder& charset) {
  if (!IsPrintableAscii(value)) return ToEncodedWords(value, charset);
  std::string folded;
  while (value.size() >= 76) {
    size_t blank = value.rfind(' ', 74);
    if (blank == value.npos || blank == 0) blank = value.find(' ', 75);
    if (blank == value.npos) break;
    folded.append(value.substr(0, blank)).append("\r\n");
    value.remove_prefix(blank);
  }
  return folded.append(value);
}

std::string ToEncodedWords(std::string_view text, const CharsetEncoder& charset) {
  const std::string name(charset.GetName().View());
  const size_t limit = 75 - (3 * name.size() + 27) / 4;
  std::string words;
  while (!text.empty()) {
    if (!words.empty()) words += "\r\n ";
    words += "=?" + name + "?B?" + EncodeBase64(charset.EncodeHead(text, limit)) + "?=";
  }
  return words;
}

bool IsPrintableAscii(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return c >= ' ' && c <= '~'; });
}

bool IsAsciiString(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return static_cast<signed char>(c) >= 0; });
}

size_t GetJisRunLength(std::string_view text) {
  if (text.empty() || text[0] != '\x1b') return 0;
  for (size_t i = 1; i < text.size(); ++i) {
    if (text[i] == '\r' || text[i] == '\n') return i;
    const std::string_view escape = text.substr(i, 3);
    if (escape == "\x1b(B" || escape == "\x1b(J") return i + 3;
  }
  return text.size();
}
