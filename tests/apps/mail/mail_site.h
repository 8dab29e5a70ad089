#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "apps/mail/accounts/accounts.h"
#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mail/mime/received_mail.h"
#include "apps/mail/receiving/pending_mails.h"
#include "foundation/text/base64.h"
#include "mailnet/mail_date.h"
#include "objectdb/trees/map_walk.h"
#include "server/arguments.h"
#include "server/stored.h"
#include "support/installation.h"
#include "system/login_user.h"
#include "system/secrets.h"

// What the tests of mail share.

using namespace HMailLogic;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::UnorderedElementsAre;

inline constexpr int32_t kMailEpoch = 1'700'000'000;
inline constexpr int32_t kOneDay = 86400;

inline std::string Id(uint32_t id) { return std::to_string(id); }

// A mail whose subject is its id too. The number tells its time.
inline std::string MakeMail(const std::string& subject, int32_t number = 0,
                            const std::string& fields = "From: Ken <ken@example.jp>\r\n",
                            const std::string& body = "text\r\n") {
  return "Date: " + std::string(FormatRfc822Date(kMailEpoch + number).View()) +
         "\r\nMessage-Id: <" + subject + "@example.jp>\r\nSubject: " + subject + "\r\n" + fields +
         "\r\n" + body;
}

// An entity of these parts, each with its header.
inline std::string Multipart(const std::string& subtype, const std::vector<std::string>& parts) {
  const std::string boundary = subtype + std::to_string(parts.front().size());
  std::string text = "Content-Type: multipart/" + subtype + "; boundary=" + boundary + "-\r\n\r\n";
  for (const std::string& part : parts) text += "--" + boundary + "-\r\n" + part + "\r\n";
  return text + "--" + boundary + "---\r\n";
}
inline std::string TextPart(const std::string& subtype, const std::string& text) {
  return "Content-Type: text/" + subtype + "; charset=UTF-8\r\n\r\n" + text;
}
inline std::string FilePart(const std::string& name, const std::string& bytes,
                            const std::string& type = "application/octet-stream") {
  return "Content-Type: " + type + "\r\nContent-Disposition: attachment; filename=\"" + name +
         "\"\r\nContent-Transfer-Encoding: base64\r\n\r\n" + EncodeBase64(bytes, 76);
}

inline std::string Text(HObject& object, const char* key) {
  return std::string(GetText(object, key).View());
}

inline HCGIArgs& Form(std::string_view query = {}) {
  AddArguments(query);
  return HCGIArgs::GetInstance();
}

inline std::vector<std::string> ListSubjects(HMyFolder& folder) {
  std::vector<std::string> subjects;
  HMapWalk walk(mail::FindListing(folder, mail::kByCreation), HWalkOrder::kOldestFirst);
  while (HObject* element = walk.Next()) subjects.push_back(Text(*element, "Subject"));
  return subjects;
}

// Gives the user an account on a server of its own at the loopback.
inline HObject& AddAccount(uint16_t pop3_port, uint16_t smtp_port,
                           const char* password = "himitsu") {
  HTarget& server = AddMember(GetMailServers());
  for (const char* host : {"POP3", "SMTP"}) server.SetProperty(host, "127.0.0.1");
  server.SetProperty("POP3Port", pop3_port);
  server.SetProperty("SMTPPort", smtp_port);
  HObject& account = GetLoginMailAccount(CreateMailAccount(RequireLoginId()));
  account.SetProperty("Mail", "taro@example.jp");
  account.SetProperty("MailServerID", server.GetOID());
  account.SetProperty("Name", "hanako");
  account.SetProperty("_Password", SealSecret(password));
  return account;
}

// An installation in which taro does everything.
class MailSite : public testing::Test {
 protected:
  MailSite() { site.SetTimeStamp(kMailEpoch + 30 * kOneDay); }

  template <class Work>
  auto Do(Work work) const {
    return site.Post("taro", work);
  }
  template <class Work>
  int32_t ErrorIn(Work work) const {
    return ErrorOf([&] { Do(work); });
  }
  HValue Command(const char* method, const std::string& form = "") const {
    return Do([&] { return Form(form), CallCommand("Mail", method); });
  }

  // Where his files lie, below the user directory.
  std::string Files() const { return "xn5/file/Personal/" + std::to_string(user_id); }

  // Receives a mail that waits as a file, and answers the id of the newest element.
  uint32_t Store(const std::string& text, uint32_t account_id = 0) const {
    site.Write(Files() + "/mail/" + std::to_string(account_id) + "-0", text);
    return Do([] {
      HMailReceiveContext context(mailer::Strictness::kLenient);
      HMailReceiveTotals totals;
      StorePendingMails(context, totals);
      uint32_t newest = 0;
      for (HMapWalk walk(mail::FindElements()); HObject* element = walk.Next();) {
        newest = std::max(newest, element->GetOID());
      }
      return newest;
    });
  }
  std::string Read(uint32_t id, const char* key) const {
    return Do([&] { return Text(GetElementOrThrow(id), key); });
  }
  std::vector<std::string> Subjects(const char* folder) const {
    return Do([&] { return ListSubjects(GetSpecialFolder(folder)); });
  }
  int32_t NewMails() const {
    return Do([] { return GetPersonalMail().GetProperty("NewMails").GetLong(); });
  }

  Installation site{ListUsers({"taro", "hanako"})};
  const uint32_t user_id = site.GetUserId("taro");
};
