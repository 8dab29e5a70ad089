#include "apps/mail/mime/received_letter.h"

#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <functional>
#include <memory>
#include <utility>

#include "apps/mail/layout.h"
#include "apps/mail/mime/mail_parts.h"
#include "foundation/text/string_search.h"
#include "foundation/values/named_table.h"
#include "server/html/html_text.h"

namespace mail {

namespace {

// What no honest letter reaches. The texts behind are files.
constexpr size_t kMostTexts = 100;

using Texts = std::vector<HMailCore*>;

// A stretch of the letter, of which an alternative has both forms.
struct Stretch {
  Texts plain;
  Texts html;
  // The same once more for programs of a certain kind, such as "text/x-amp-html".
  Texts unread = {};
};

void Append(Texts& texts, const Texts& more) {
  texts.insert(texts.end(), more.begin(), more.end());
}

// Takes those forms of an alternative that the ones before it lack.
void AddForms(Stretch& stretch, const std::vector<Stretch>& alternative) {
  Stretch forms;
  for (const auto& [plain, html, unread] : alternative) {
    Append(forms.plain, plain);
    Append(forms.html, html);
    Append(stretch.unread, unread);
  }
  if (stretch.plain.empty()) stretch.plain = std::move(forms.plain);
  if (stretch.html.empty()) stretch.html = std::move(forms.html);
}

bool IsFile(HMailCore& part, bool begins_mail) {
  if (StrStartsWithNoCase(part.LoadContentHeaders().disposition, "attachment")) return true;
  return !begins_mail && !part.GetDisplayFileName().IsEmpty();
}

// A multipart without its delimiters is the text that it holds.
bool IsText(HMailCore& part) {
  const MimeKind kind = part.GetKind();
  return kind == MimeKind::kPlain || kind == MimeKind::kHtml ||
         (IsSameName(part.LoadContentHeaders().main_type, "multipart") &&
          part.GetParts().IsEmpty());
}

// Whether a part of an alternative only says again what its plain and HTML texts say.
bool IsUnreadForm(HMailCore& part) {
  const HMailCore::ContentHeaders& headers = part.LoadContentHeaders();
  return IsSameName(headers.main_type, "text") && headers.kind == MimeKind::kOther &&
         !IsSameName(headers.subtype, "calendar") && !IsFile(part, false);
}

class TextFinder {
 public:
  enum class Files { kPassOver, kTakeFirst };

  explicit TextFinder(Files files)
      : takes_files_(files == Files::kTakeFirst), rest_(takes_files_ ? 1 : kMostTexts) {}

  std::vector<Stretch> Find(HMailCore& part, int32_t depth = 0, bool begins_mail = true) {
    if (depth > kDeepestPart || rest_ == 0) return {};
    if (IsText(part)) return TakeText(part, begins_mail);
    if (!part.IsContainer()) return {};
    const bool is_alternative = part.GetKind() == MimeKind::kAlternative;
    std::vector<Stretch> found;
    Stretch alternatives;
    for (HMailPart& each : part.GetParts()) {
      const std::vector<Stretch> stretches = Find(each, depth + 1, begins_mail);
      if (is_alternative && IsUnreadForm(each)) {
        alternatives.unread.push_back(&each);
      } else if (is_alternative) {
        AddForms(alternatives, stretches);
      } else {
        found.insert(found.end(), stretches.begin(), stretches.end());
        begins_mail = false;
      }
    }
    if (!alternatives.plain.empty() || !alternatives.html.empty()) found.push_back(alternatives);
    return found;
  }

 private:
  std::vector<Stretch> TakeText(HMailCore& part, bool begins_mail) {
    if (!takes_files_ && IsFile(part, begins_mail)) return {};
    --rest_;
    if (part.GetKind() == MimeKind::kHtml) return {{.plain = {}, .html = {&part}}};
    return {{.plain = {&part}, .html = {}}};
  }

  const bool takes_files_;
  size_t rest_;
};

std::vector<HString> ListPaths(const std::vector<Stretch>& stretches) {
  std::vector<HString> paths;
  for (const auto& [plain, html, unread] : stretches) {
    for (const Texts* texts : {&plain, &html, &unread}) {
      for (const HMailCore* text : *texts) paths.push_back(text->GetPath());
    }
  }
  return paths;
}

HString GetFirstPath(const Texts& texts) {
  return texts.empty() ? HString() : texts.front()->GetPath();
}

// What follows a text begins on a line of its own.
void AppendLines(std::string& text, std::string_view lines) {
  if (!text.empty() && !text.ends_with('\n') && !lines.empty()) text += "\r\n";
  text += lines;
}

HString Decode(HMailCore& mail, const Texts& texts, std::string_view charset) {
  std::string decoded;
  for (HMailCore* text : texts) {
    std::string body;
    text->GetEntity()->GetDecodedBody(body, charset);
    mail.TakeCharsetInfo(*text->GetEntity());
    AppendLines(decoded, body);
  }
  return MakeStorable(decoded, kLongestText);
}

// No blank of any kind, and none of the characters that only part or join others.
bool IsVisible(UChar32 character) {
  if (character > ' ' && character < 0x7F) return true;
  return !u_isUWhiteSpace(character) && !u_iscntrl(character) &&
         !u_hasBinaryProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

int32_t CountVisible(std::string_view text) {
  int32_t count = 0;
  for (size_t i = 0; i < text.size();) {
    UChar32 character;
    U8_NEXT(text.data(), i, text.size(), character);
    count += IsVisible(character);
  }
  return count;
}

bool SaysFarLess(int32_t characters, int32_t others) {
  constexpr int32_t kLeastDifference = 100;
  return characters == 0 || (characters * 2 < others && characters + kLeastDifference <= others);
}

// The text of HTML, and below that where its links lead.
HString AddLinks(const HString& text, const HString& html) {
  constexpr size_t kMostLinks = 100;
  constexpr size_t kLongestSearched = size_t{1} << 20;
  std::vector<HString> links = ListWebLinks(html);
  links.resize(std::min(links.size(), kMostLinks));
  // An address that repeats itself makes any other search start over at each of its pieces.
  const std::string_view searched = text.View().substr(0, kLongestSearched);
  std::erase_if(links, [searched](const HString& link) {
    const std::string_view address = link;
    const std::boyer_moore_searcher searcher(address.begin(), address.end());
    return std::search(searched.begin(), searched.end(), searcher) != searched.end();
  });
  if (links.empty()) return text;
  HString list = text + "\n";
  for (const HString& link : links) list += "\n" + link;
  return list;
}

class SourceOnly : public HMailCore {
 public:
  explicit SourceOnly(CMIMEEntity source) : source_(std::move(source)) {}

  CMIMEEntity* GetEntity() override { return &source_; }
  HMailParts& GetParts() override {
    if (!parts_) parts_ = std::make_unique<HMailParts>(*this);
    return *parts_;
  }

 private:
  CMIMEEntity source_;
  std::unique_ptr<HMailParts> parts_;
};

}  // namespace

ReceivedLetter ReadLetter(HMailCore& mail, std::string_view charset) {
  ReceivedLetter letter;
  std::vector<Stretch> stretches = TextFinder(TextFinder::Files::kPassOver).Find(mail);
  letter.paths = ListPaths(stretches);
  if (stretches.empty()) stretches = TextFinder(TextFinder::Files::kTakeFirst).Find(mail);

  std::string text;
  for (const auto& [plain_texts, html_texts, unread_texts] : stretches) {
    const HString plain = Decode(mail, plain_texts, charset);
    const HString html = Decode(mail, html_texts, charset);
    const HString html_as_text = HtmlToPlainText(html);
    const int32_t plain_size = CountVisible(plain);
    const int32_t html_size = CountVisible(html_as_text);
    const bool reads_html = !html.IsEmpty() && SaysFarLess(plain_size, html_size);
    AppendLines(text, reads_html ? AddLinks(html_as_text, html) : plain);

    const bool is_all = stretches.size() == 1;
    if (is_all && (reads_html || !SaysFarLess(html_size, plain_size))) letter.html = html;
    if (letter.text_path.IsEmpty()) letter.text_path = GetFirstPath(plain_texts);
    if (letter.html_path.IsEmpty()) letter.html_path = GetFirstPath(html_texts);
  }
  letter.text = MakeStorable(text, kLongestText);
  return letter;
}

bool BringsFiles(CMIMEEntity source) {
  SourceOnly mail(std::move(source));
  const std::vector<HString> letter =
      ListPaths(TextFinder(TextFinder::Files::kPassOver).Find(mail));
  return std::ranges::any_of(ListLeaves(mail), [&letter](const HMailCore* leaf) {
    return std::ranges::count(letter, leaf->GetPath()) == 0;
  });
}

}  // namespace mail
