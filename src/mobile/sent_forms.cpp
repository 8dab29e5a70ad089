#include "mobile/sent_forms.h"

#include <algorithm>
#include <string>

#include "foundation/page_state.h"
#include "foundation/text/digest.h"
#include "foundation/text/query.h"
#include "foundation/text/text_functions.h"
#include "mobile/mobile_server.h"
#include "objectdb/model/target.h"
#include "platform/random.h"
#include "server/arguments.h"

namespace {

constexpr const char* kAnswer = "_Answer";
constexpr const char* kUsedNumbers = "_Numbers";  // each with a blank behind it
constexpr int32_t kNumberLength = 8;
constexpr int32_t kKnownNumbers = 100;
constexpr const char* kKeptTexts = "_Kept";  // each behind its number, the latest first
constexpr int32_t kMostKept = 8000;

struct PressedButton {
  bool sends = false;
  HString kept_texts = {};  // as in kKeptTexts
};

HString GetSessionText(const char* name) {
  HSession* session = GetCurrentSystem().GetSession();
  return session ? session->GetValues().GetProperty(name).GetString() : HString();
}

HString GetNumber() {
  const HString number = HCGIArgs::GetInstance().GetValue(kFormNumber).GetString();
  return number.GetLength() == kNumberLength ? number + " " : HString();
}

// Empty for a form with a password, which a stored digest would help to guess.
HString MakeFormDigest() {
  HString form;
  for (const auto& [name, value] : GetMobileServer().GetSentForm()) {
    if (IsSameName(name.View(), "Password")) return HString();
    form.AppendFormat("%s=%s&", UrlEncodeForm(name.View()),
                      UrlEncodeForm(value.GetString().View()));
  }
  for (const HFileItemHead& file : GetMobileServer().GetSentFiles()) {
    form.AppendFormat("%s=%lu&", UrlEncodeForm(file.file_name.View()), file.size);
  }
  return Md5Hex(form.View());
}

}  // namespace

// A letter in front keeps it a text: arguments that look like numbers become some.
HString MakeFormNumber() { return "n" + platform::RandomHex(kNumberLength / 2).substr(1); }

void RememberAnswer(const HString& target) {
  HSession* session = GetCurrentSystem().GetSession();
  if (!session) return;
  const HString digest = MakeFormDigest();
  if (!digest.IsEmpty()) session->GetValues().SetProperty(kAnswer, digest + " " + target);
  if (const HString& kept = GetPageState<PressedButton>().kept_texts; !kept.IsEmpty()) {
    const HString all = kept + GetSessionText(kKeptTexts);
    session->GetValues().SetProperty(kKeptTexts, all.Left(kMostKept));
  }
  const HString number = GetNumber();
  const HString used = GetSessionText(kUsedNumbers);
  const bool is_new = !number.IsEmpty() && used.Find(number.GetText()) < 0;
  if (!is_new || !GetPageState<PressedButton>().sends) return;
  const HString numbers = used + number;
  session->GetValues().SetProperty(kUsedNumbers,
                                   numbers.Right(kKnownNumbers * (kNumberLength + 1)));
}

void ForgetAnswer() {
  if (GetSessionText(kAnswer).IsEmpty()) return;
  GetCurrentSystem().GetSession()->GetValues().RemoveProperty(kAnswer);
}

HString FindAnswer() {
  const HString answer = GetSessionText(kAnswer);
  if (answer.IsEmpty()) return answer;
  const HString digest = MakeFormDigest() + " ";
  return answer.View().starts_with(digest.View()) ? answer.MidFrom(digest.GetLength()) : HString();
}

HString GetSentFormNumber() { return GetNumber().SpanExcluding(" "); }

void KeepForForm(const HString& number, const HString& text) {
  HString& kept = GetPageState<PressedButton>().kept_texts;
  if (!number.IsEmpty()) kept = number + " " + text + " " + kept;
}

HString FindKeptForForm() {
  const HString number = GetNumber();
  const HString kept = GetSessionText(kKeptTexts);
  const int place = number.IsEmpty() ? -1 : kept.Find(number.GetText());
  if (place < 0) return {};
  // The last one may have lost its end.
  const HString rest = kept.MidFrom(place + number.GetLength());
  return rest.Left(std::max(rest.FindChar(' '), 0));
}

bool WasFormSent() {
  GetPageState<PressedButton>().sends = true;
  const HString number = GetNumber();
  return !number.IsEmpty() && GetSessionText(kUsedNumbers).Find(number.GetText()) >= 0;
}
