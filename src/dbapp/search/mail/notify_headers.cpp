#include "dbapp/search/mail/notify_headers.h"

#include <algorithm>

#include "foundation/text/digest.h"
#include "foundation/text/scanning.h"
#include "foundation/text/string_search.h"
#include "mailnet/header_words.h"
#include "mailnet/mail_date.h"
#include "mailnet/outgoing_message.h"
#include "objectdb/model/object.h"
#include "platform/environment.h"
#include "platform/random.h"
#include "system/secrets.h"
#include "system/system_logic.h"

using namespace dbapp;

namespace {

constexpr char kPhraseKey[] = "_NotifyPhrase";
constexpr size_t kPhraseLength = 41;
constexpr size_t kLongestValue = 127;

}  // namespace

void dbapp::EnsureNotifyPhrase() {
  HObject& settings = *HSystemLogic::GetMailConfig();
  if (!settings.GetProperty(kPhraseKey).IsEmpty()) return;
  std::string phrase = platform::GetEnvironment("NOTIFY_PHRASE").value_or("");
  if (phrase.empty()) phrase = platform::RandomHex(kPhraseLength).substr(0, kPhraseLength);
  settings.SetProperty(kPhraseKey, SealSecret(phrase));
}

HString dbapp::MakeNotifyDigest(std::string_view joined_values) {
  const HString phrase =
      OpenSecret(HSystemLogic::GetMailConfig()->GetProperty(kPhraseKey).GetString());
  if (phrase.IsEmpty()) return {};
  return Md5Hex(joined_values.empty() ? phrase : HString(joined_values) + "-" + phrase);
}

void dbapp::AddToDigestSource(HString& joined_values, std::string_view value) {
  if (!joined_values.IsEmpty()) joined_values += '-';
  joined_values += SkipBlanks(value, " \t\r\n");
}

std::string_view dbapp::CutToBytes(std::string_view text, size_t bytes) {
  if (text.size() <= bytes) return text;
  while (bytes > 0 && Utf8IsTrail(text[bytes])) --bytes;
  return text.substr(0, bytes);
}

bool HMailHeaderCreator::AddHeader(std::string_view name, std::string_view value) {
  if (name.empty() || value.empty()) return false;
  const std::string encoded =
      EncodeMimeHeaderWord(CutToBytes(value, kLongestValue), message_.GetCharset());
  if (!message_.AddXHeader(name, encoded)) return false;
  AddToDigestSource(digest_source_, encoded);
  return true;
}

bool HMailHeaderCreator::AddDateHeader(int32_t time_stamp) {
  return AddDateHeaderText(FormatRfc822Date(time_stamp));
}

bool HMailHeaderCreator::AddDigestHeader() {
  const HString digest = MakeNotifyDigest(digest_source_);
  return !digest.IsEmpty() && message_.AddXHeader(kDigestHeader, digest);
}
