/*
 * Reads a vCard from a mail part into a fixed set of fields, and writes such fields out as a
 * version 2.1 card. EnsureLoaded must come before the fields are asked for, since GetProperty
 * loads nothing itself. Load decodes the part, ReadLines cuts it into lines with names in one
 * common form and decoded values, and ReadProperties picks the fields from those lines. Each line
 * remembers whether its version uses backslashes, and this decides how its value is split. Write
 * works from the fields alone and does not look at the lines.
 */
#include "apps/address/vcard.h"

#include <optional>
#include <string>
#include <utility>

#include "foundation/text/base64.h"
#include "foundation/text/charset.h"
#include "foundation/text/scanning.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_keys.h"
#include "foundation/values/named_table.h"
#include "mailnet/mail_date.h"
#include "mailnet/mime_entity.h"

namespace {

constexpr Named<HVCard::Field> kFields[] = {
    {"VCardLastName", HVCard::kLastName},
    {"VCardFirstName", HVCard::kFirstName},
    {"VCardLastYomi", HVCard::kLastYomi},
    {"VCardFirstYomi", HVCard::kFirstYomi},
    {"VCardPersonalMail", HVCard::kPersonalMail},
    {"VCardPersonalURL", HVCard::kPersonalURL},
    {"VCardCompanyName", HVCard::kCompanyName},
    {"VCardCompanyYomi", HVCard::kCompanyYomi},
    {"VCardPostName1", HVCard::kPostName1},
    {"VCardPostName2", HVCard::kPostName2},
    {"VCardCompanyAddress", HVCard::kCompanyAddress},
    {"VCardCompanyMail", HVCard::kCompanyMail},
    {"VCardCompanyURL", HVCard::kCompanyURL},
    {"VCardCompanyTel", HVCard::kCompanyTel},
    {"VCardCompanyFax", HVCard::kCompanyFax},
    {"VCardCompanyMemo", HVCard::kCompanyMemo},
    {"VCardCompanyZip", HVCard::kCompanyZip},
    {"VCardTitle", HVCard::kTitle},
    {"VCardMobileTel", HVCard::kMobileTel},
};

// What is written after the two names, in this order.
constexpr std::pair<const char*, HVCard::Field> kWritten[] = {
    {"EMAIL", HVCard::kPersonalMail},        {"ORG", HVCard::kCompanyName},
    {"X-TX-ORG-YOMI", HVCard::kCompanyYomi}, {"EMAIL;WORK", HVCard::kCompanyMail},
    {"URL;WORK", HVCard::kCompanyURL},       {"ADR;WORK", HVCard::kCompanyAddress},
    {"TEL;WORK;VOICE", HVCard::kCompanyTel}, {"TEL;WORK;FAX", HVCard::kCompanyFax},
    {"NOTE", HVCard::kCompanyMemo},
};

constexpr char kLineEnd[] = "\r\n";
constexpr char kQuotedPrintable[] = "QUOTED-PRINTABLE";
constexpr char kBase64[] = "BASE64";

// Finds the word anywhere in the text, not just as a whole parameter, and without regard to case.
bool Mentions(std::string_view text, std::string_view word) {
  return FindNoCaseAscii(text, word) >= 0;
}

bool BeginsCard(std::string_view line) {
  constexpr std::string_view kBegin = "BEGIN:";
  // The prefix is tested first, because substr would throw on a line shorter than it. Blanks may
  // follow the colon, as in "BEGIN: VCARD".
  return BeginsWithNoCase(line, kBegin) &&
         BeginsWithNoCase(SkipBlanks(line.substr(kBegin.size())), "VCARD");
}

// Brings the names of later versions into the form of 2.1, so that one set of tests serves both:
// "TEL;TYPE=WORK,VOICE:" becomes "TEL;WORK;VOICE:". Words that tell only the encoding go as well,
// so the encoding must be read from the name before this.
HString RewriteName(std::string_view name) {
  // The first match wins, so a word with its semicolon must stand before the same word without it;
  // else the semicolon would be left over.
  constexpr std::string_view kDropped[] = {"ENCODING=",         "TYPE=",          "7bit;", "7bit",
                                           "QUOTED-PRINTABLE;", kQuotedPrintable, kBase64};
  std::string rewritten;
  while (!name.empty()) {
    const auto* word =
        std::ranges::find_if(kDropped, [name](auto each) { return BeginsWithNoCase(name, each); });
    const bool is_dropped = word != std::end(kDropped);
    if (!is_dropped) rewritten += name.front() == ',' ? ';' : name.front();
    name.remove_prefix(is_dropped ? word->size() : 1);
  }
  return rewritten;
}

// A plain value is text already, like all of the part's body. Encoded ones bring bytes of their
// own, in the part's charset unless the line names another.
HString DecodeValue(std::string_view name, std::string_view value, bool is_utf8) {
  // Any charset that the line names other than UTF-8 is read as Shift_JIS.
  if (Mentions(name, "CHARSET=")) is_utf8 = Mentions(name, "CHARSET=UTF-8");
  std::string bytes;
  if (Mentions(name, kBase64)) {
    bytes = DecodeBase64(value);
  } else if (Mentions(name, kQuotedPrintable)) {
    DecodeQuotedPrintable(bytes, value);
  } else {
    bytes = value;
    is_utf8 = true;
  }
  // Bytes that are not valid in their charset give an empty value rather than broken text.
  if (is_utf8) return IsValidUtf8(bytes) ? HString(bytes) : HString();
  HString text;
  return AssignFromCharset(text, GetShiftJisConverter(), bytes) ? text : HString();
}

// A property may belong to a group: "item1.TEL".
std::string_view SkipGroup(std::string_view name) {
  // Only a dot before the first semicolon ends a group: "item1.TEL;WORK" becomes "TEL;WORK", while
  // a dot inside a parameter is left alone.
  const size_t end = name.find_first_of(".;");
  return end != name.npos && name[end] == '.' ? name.substr(end + 1) : name;
}

// Empty when the text holds no card. Older phones and this system write version 2.1, which has no
// backslashes, and folds only at blanks.
std::vector<VCardLine> ReadLines(std::string_view text, bool is_utf8) {
  std::vector<VCardLine> lines;
  // Lines before "VERSION" count as 2.1, both for their folds and for their backslashes.
  bool is_later_version = false;
  while (const std::optional<std::string_view> first = TakeContentLine(text)) {
    // Text ahead of the card is passed over. Once the line "BEGIN" is stored, the list is no
    // longer empty and the test stops applying.
    if (lines.empty() && !BeginsCard(*first)) continue;
    // Looked for before the colon only, so that a value which happens to contain the word is not
    // taken for encoded. Soft breaks are joined first, and the result is then unfolded.
    const bool is_quoted = Mentions(first->substr(0, first->find(':')), kQuotedPrintable);
    const std::string raw = Unfold(is_quoted ? JoinSoftBreaks(*first, text) : std::string(*first),
                                   text, is_later_version ? FoldBlank::kGoes : FoldBlank::kStays);
    std::string_view value = raw;
    const std::string name = std::string(SkipGroup(TakePropertyHead(value))) + ":";
    if (raw.find(':') != raw.npos) {
      value = SkipBlanks(value);
      // Set before the line is stored, so the version line itself already carries the new state.
      // Any version but 2.1 counts as later.
      if (IsSameName(name, "VERSION:")) is_later_version = TrimmedView(value) != "2.1";
      lines.push_back(
          {RewriteName(name), DecodeValue(name, value, is_utf8), raw + kLineEnd, is_later_version});
    }
    // Only the first card of a text is read.
    if (BeginsWithNoCase(raw, "END")) break;
  }
  return lines;
}

// The piece of that number of a value whose own semicolons stand behind backslashes.
HString GetEscapedPiece(std::string_view value, int32_t index) {
  // Running one place past the last character lets the end of the value close the last piece like
  // a semicolon. The character behind a backslash is skipped: in "a\;b;c", piece 0 is "a;b" and
  // piece 1 is "c".
  for (size_t start = 0, place = 0; place <= value.size(); ++place) {
    if (place < value.size() && value[place] == '\\') {
      ++place;
    } else if (place == value.size() || value[place] == ';') {
      if (index-- == 0) return UndoBackslashes(value.substr(start, place - start));
      start = place + 1;
    }
  }
  return HString();
}

// Compares the name up to its first semicolon or colon, so "TEL;WORK:" is a "TEL".
bool IsProperty(const VCardLine& line, std::string_view property) {
  const std::string_view name = line.name;
  return IsSameName(name.substr(0, name.find_first_of(";:")), property);
}

bool Has(const VCardLine& line, const char* parameter) { return Mentions(line.name, parameter); }

// The whole value of a property that has only one.
HString GetWhole(const VCardLine& line) {
  return line.has_backslashes ? HString(UndoBackslashes(line.value)) : line.value;
}

// Version 4 writes a number as an address: "tel:+81-90-1".
HString GetNumber(const VCardLine& line) {
  constexpr std::string_view kScheme = "tel:";
  const HString number = GetWhole(line);
  return BeginsWithNoCase(number, kScheme) ? number.MidFrom(kScheme.size()) : number;
}

// The first word is taken as the last name, which is the order that JoinName writes: "Yamada Taro"
// gives "Yamada" and "Taro".
void SplitName(HString name, HString& last, HString& first) {
  name.Trim();
  SplitFirstWord(name, last, first);
}

HString JoinName(const HString& last, const HString& first) {
  // The blank stands only between two names, so a single one gets none at its edge.
  return last.IsEmpty() || first.IsEmpty() ? last + first : last + " " + first;
}

}  // namespace

// An unknown name gives an empty value here, and SetProperty ignores it.
HValue HVCard::GetProperty(const char* name) {
  const Field* field = FindNamed(kFields, name);
  return field ? HValue(fields_[*field]) : HValue();
}

void HVCard::SetProperty(const char* name, const HValue& value) {
  if (const Field* field = FindNamed(kFields, name)) fields_[*field] = value.GetString();
}

bool HVCard::EnsureLoaded() {
  // A failed load is tried again at the next call; a successful one is not repeated, which
  // ReadProperties relies on when it appends to the address.
  if (!is_loaded_) is_loaded_ = Load();
  return is_loaded_;
}

bool HVCard::Load() {
  CByteBuffer body;
  // Without a source there is nothing to read, as for a card that is only filled through
  // SetProperty and written.
  if (!source_ || !source_->GetDecodedBody(body)) return false;
  lines_ = ReadLines(UnifyLineEnds(body),
                     Mentions(source_->FindHeaderField("Content-Type").value_or(""), "UTF-8"));
  if (lines_.empty()) return false;
  ReadProperties();
  return true;
}

void HVCard::ReadProperties() {
  ReadNames();
  const VCardLine* company = FindLine("ORG");
  // "Acme;Sales;East" gives the company "Acme" and the posts "Sales" and "East".
  TakePiece(kCompanyName, company, 0);
  TakePiece(kPostName1, company, 1);
  TakePiece(kPostName2, company, 2);
  TakeText(kCompanyYomi, FindLine("X-TX-ORG-YOMI"));
  TakeText(kTitle, FindLine("TITLE"));
  TakeText(kCompanyMemo, FindLine("NOTE"));
  ReadTelephones();
  // Of several lines of the same kind the last one wins, since each overwrites the field.
  for (const VCardLine& line : lines_) {
    const bool is_work = Has(line, "WORK");
    if (IsProperty(line, "EMAIL")) TakeText(is_work ? kCompanyMail : kPersonalMail, &line);
    if (IsProperty(line, "URL")) TakeText(is_work ? kCompanyURL : kPersonalURL, &line);
  }
  // An address at work is preferred; failing that, the first address of any kind serves.
  const VCardLine* place = FindLine("ADR", "WORK");
  if (!place) place = FindLine("ADR");
  if (!place) return;
  enum { kStreet = 2, kLocality, kRegion, kPostalCode };
  HString& whole = fields_[kCompanyAddress];
  // Goes from the largest area to the smallest, with nothing in between:
  // ";;1-2-3;Chiyoda;Tokyo;100-0001" gives "TokyoChiyoda1-2-3", and piece 5 is the zip code.
  for (const int32_t index : {kRegion, kLocality, kStreet}) whole += GetPiece(*place, index);
  TakePiece(kCompanyZip, place, kPostalCode);
}

// "N" has the last word: it replaces what an earlier "FN" gave and ends the search. Without it,
// the first "FN" that yields a name is split into two.
void HVCard::ReadNames() {
  HString& last = fields_[kLastName];
  HString& first = fields_[kFirstName];
  for (const VCardLine& line : lines_) {
    if (IsProperty(line, "N")) {
      TakePiece(kLastName, &line, 0);
      TakePiece(kFirstName, &line, 1);
      break;
    }
    if (IsProperty(line, "FN") && last.IsEmpty() && first.IsEmpty())
      SplitName(GetWhole(line), last, first);
  }
  if (const VCardLine* reading = FindLine("SORT-STRING")) {
    SplitName(GetWhole(*reading), fields_[kLastYomi], fields_[kFirstYomi]);
  }
}

// Of several numbers that would do, the first that says exactly what it is wins; else the last. A
// card without a number at work has one at home.
void HVCard::ReadTelephones() {
  bool has_voice = false;
  bool has_fax = false;
  HString other;
  for (const VCardLine& line : lines_) {
    if (!IsProperty(line, "TEL")) continue;
    const bool is_work = Has(line, "WORK");
    const bool is_fax = Has(line, "FAX");
    if (Has(line, "CELL")) {
      if (fields_[kMobileTel].IsEmpty()) fields_[kMobileTel] = GetNumber(line);
      // A mobile number is finished here, so it can become neither the company's number nor the
      // substitute for it.
      continue;
    }
    // After "TEL;WORK", a "TEL;WORK;VOICE" replaces the number and sets has_voice, and later
    // numbers are then ignored. Without any "VOICE" the last one stays.
    if (!has_voice && is_work && (Has(line, "VOICE") || !is_fax)) {
      fields_[kCompanyTel] = GetNumber(line);
      has_voice = Has(line, "VOICE");
    }
    // A fax that names no place is taken for the time being, until one marked "WORK" comes. One
    // marked "HOME" alone is not taken.
    if (!has_fax && is_fax && (is_work || !Has(line, "HOME"))) {
      fields_[kCompanyFax] = GetNumber(line);
      has_fax = is_work;
    }
    // The first number that is neither mobile nor fax, used below when no number at work was
    // found.
    if (!is_fax && other.IsEmpty()) other = GetNumber(line);
  }
  if (fields_[kCompanyTel].IsEmpty()) fields_[kCompanyTel] = other;
}

// Gives the first match, or null. The pointer leads into lines_ and holds only while that list is
// unchanged.
const VCardLine* HVCard::FindLine(const char* property, const char* parameter) const {
  for (const VCardLine& line : lines_) {
    if (IsProperty(line, property) && (!parameter || Has(line, parameter))) return &line;
  }
  return nullptr;
}

HString HVCard::GetPiece(const VCardLine& line, int32_t index) {
  if (line.has_backslashes) return GetEscapedPiece(line.value, index);
  HString piece;
  GetField(index, line.value, piece);
  return piece;
}

// A missing line leaves the field as it was, so callers may pass the result of FindLine unchecked.
void HVCard::TakePiece(Field field, const VCardLine* line, int32_t index) {
  if (line) fields_[field] = GetPiece(*line, index);
}

// Version 2.1 ends every value at its first semicolon.
void HVCard::TakeText(Field field, const VCardLine* line) {
  if (line) fields_[field] = line->has_backslashes ? GetWhole(*line) : GetPiece(*line, 0);
}

// Pieces count from 0. With "a;b", index 1 gives "b", and index 5 an empty piece and still true.
// False comes only for an empty text, and then the piece is not touched.
bool HVCard::GetField(int32_t index, const HString& text, HString& piece, char separator) {
  if (text.IsEmpty()) return false;
  std::string_view rest = text;
  for (; index > 0; --index) {
    const size_t end = rest.find(separator);
    rest.remove_prefix(end == std::string_view::npos ? rest.size() : end + 1);
  }
  piece = rest.substr(0, rest.find(separator));
  return true;
}

// Replaces the text. Empty fields get no line, and neither do those outside the two names and
// kWritten, such as the title and the mobile number.
void HVCard::Write(HString& text) const {
  text = "BEGIN:VCARD\r\nVERSION:2.1\r\nPRODID:-//Tarvex, Inc.//Tarvex Plexon 7.0//JP\r\n";
  const auto write = [&text](const char* property, const HString& value) {
    if (value.IsEmpty()) return;
    text += property;
    WritePropertyValue(value, text);
    text += kLineEnd;
  };
  write("FN", JoinName(fields_[kLastName], fields_[kFirstName]));
  write("SORT-STRING", JoinName(fields_[kLastYomi], fields_[kFirstYomi]));
  for (const auto& [property, field] : kWritten) write(property, fields_[field]);
  text += "TZ:" + FormatStandardTimeOffset() + "\r\nEND:VCARD\r\n";
}

// Adds no "CHARSET", so DecodeValue reads the value back as Shift_JIS, unless the mail part that
// carries the card says UTF-8.
void HVCard::WritePropertyValue(const HString& value, HString& text) {
  CByteBuffer encoded;
  EncodeQuotedPrintable(encoded, Utf8ToShiftJis(value));
  text += encoded.empty() ? ":" : ";ENCODING=QUOTED-PRINTABLE:";
  text += encoded;
}
