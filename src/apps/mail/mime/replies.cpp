#include "apps/mail/mime/replies.h"

#include "apps/mail/layout.h"
#include "foundation/text/regex.h"
#include "foundation/text/string_search.h"
#include "foundation/text/text_checks.h"
#include "mailnet/mail_address.h"
#include "server/system.h"

namespace mail {

namespace {

HString MarkSubject(HObject& mail, const char* mark) {
  const HString subject = GetText(mail, kSubject);
  return StrStartsWithNoCase(subject, mark) ? subject : HString(mark) + subject;
}

void AppendToList(HString& list, const HString& entry) {
  if (!list.IsEmpty() && !entry.IsEmpty()) list += ", ";
  list += entry;
}

HString JoinLists(HObject& mail, const char* first, const char* second) {
  HString list = GetText(mail, first);
  AppendToList(list, GetText(mail, second));
  return list;
}

HString Unfold(const HString& field) {
  if (field.FindOneOf("\r\n") < 0) return field;
  HString line;
  HRegex("[ \t]{0,78}[\r\n]{1,78}[ \t]{1,78}").ReplaceAll(field, " ", line);
  return line;
}

HString GetOwnAddress(HObject& mail) {
  HTarget* user = GetCurrentLoginUser();
  if (!user) return HString();
  uint32_t id = mail.GetProperty(kAccountId).GetDWord();
  if (id == 0) id = user->GetProperty(kOldAccountId).GetDWord();
  HObject* account = HMailLogic::FindMailAccount(*user, id);
  return GetText(account ? *account : HMailLogic::GetMailAccountOrThrow(*user), mailer::kAddress);
}

HString DecodeEntry(const HString& raw) {
  HString name;
  HString address;
  ParseDecodedAddress(raw, name, address);
  EnsureUtf8(name);
  return name.IsEmpty() ? address : HString::Formatted("\"%s\" <%s>", name, address);
}

}  // namespace

HString GetReplySubject(HObject& mail) { return MarkSubject(mail, "Re: "); }

HString GetForwardSubject(HObject& mail) { return MarkSubject(mail, "Fwd: "); }

HString ToRecipients(const HString& decoded_field) {
  const HString name = decoded_field.SpanExcluding("<");
  const HString address = decoded_field.MidFrom(name.GetLength());
  if (address.IsEmpty() || name.FindChar(',') < 0 || name.FindOneOf("\"@") >= 0) {
    return decoded_field;
  }
  return HString::Formatted("\"%s\" %s", HString(TrimmedView(name)), address);
}

HString ListReplyCc(HObject& mail) {
  const HString raw = Unfold(JoinLists(mail, kToRaw, kCcRaw));
  const HString list = raw.IsEmpty() ? JoinLists(mail, kTo, kCc) : raw;
  const HString own_address = GetOwnAddress(mail);
  HString copies;
  for (const MailAddressEntry& entry : ParseMailAddressList(list)) {
    if (entry.GetAddress() == own_address) continue;
    AppendToList(copies, raw.IsEmpty() ? entry.GetText() : DecodeEntry(entry.GetText()));
  }
  return copies;
}

}  // namespace mail
