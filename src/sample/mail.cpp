/*
 * Sets up mail accounts for six people and fills the mailboxes of two of them without contacting a
 * server. AddMail first stores the server, whose id each account needs, then the accounts, then
 * taro's folders and rules, and last the mail. Incoming samples are turned into complete messages
 * by WriteMail and written to disk, from where Import takes them in as an mbox file and Receive as
 * mail already fetched. The sent mail and the note are stored directly from requests of taro. Each
 * step runs in an Act of its own, which supplies the acting user and the time.
 */
#include <filesystem>
#include <fstream>

#include "apps/mail/accounts/accounts.h"
#include "apps/mail/layout.h"
#include "apps/mail/mailbox/filters.h"
#include "apps/mail/mailbox/folders.h"
#include "apps/mail/mailbox/mbox_files.h"
#include "apps/mail/mailbox/notes.h"
#include "apps/mail/mailbox/sizes.h"
#include "apps/mail/receiving/auto_receive.h"
#include "apps/mail/receiving/pending_mails.h"
#include "apps/mail/sending/outgoing_copy.h"
#include "apps/notify/stamps.h"
#include "mailnet/mail_date.h"
#include "platform/environment.h"
#include "sample/sample.h"
#include "server/arguments.h"
#include "server/mime_types.h"
#include "server/stored.h"
#include "system/login_user.h"
#include "system/secrets.h"
#include "system/system_logic.h"

// The servers are those of tools/serve-mail. They need not run meanwhile, so their settings are
// stored directly, and mail comes in as files.

namespace sample {

namespace {

constexpr const char* kPeople[] = {"taro", "hanako", "jiro", "misaki", "ken", "yuko"};

struct File {
  HString name;
  std::string bytes;
};

// The defaults let a mail do without copy and attachments. Attachments are given as a function,
// because their text needs a Company, which the constant tables below do not have.
struct SampleMail {
  When when;
  const char* sender;
  const char* address;
  const char* subject;
  const char* text;
  const char* copy_to = "";
  std::vector<File> (*make_files)(const Company&) = nullptr;
};

std::string WriteMail(const Company& company, const SampleMail& mail, const HString& to) {
  COutgoingMessage message;
  message.SetCharset(mailer::kMailCharset);
  message.SetFrom(HString::Formatted("\"%s\" <%s>", mail.sender, mail.address));
  message.AddTo(to);
  message.AddCc(mail.copy_to);
  message.SetSubject(company.Secret(mail.subject));
  message.SetBody(company.Secret(mail.text), "text/plain");
  // Without a function the list is empty and the loop does not run. The type of an attachment is
  // derived from its file name, so the extension matters.
  for (File& file : mail.make_files ? mail.make_files(company) : std::vector<File>()) {
    HMIMEFile type;
    type.SetFileName(file.name);
    message.AddAttachment(std::move(file.bytes), type.GetType(), file.name);
  }
  std::string text;
  // The message arrives in parts, which are joined here; the comma makes the lambda return true
  // after each of them.
  message.WriteMessage("mail.example",
                       [&text](std::string_view part) { return text += part, true; });
  // A message is dated by the real clock.
  const size_t date = text.find("Date: ");
  // The callers run within Act, so GetNow gives the time of the sample. The first "Date: " is the
  // one in the header, which precedes the body, and the replacement stops before '\r', so the line
  // break stays and the next header keeps its own line.
  const HString line = HString("Date: ") + FormatRfc822Date(notify::GetNow().GetLong());
  return text.replace(date, text.find('\r', date) - date, line.View());
}

// The 12 units agree with the mail that carries this file, and the price of 84000 with the price
// list in KeepSentMail for 10 units or more. Change them together.
std::vector<File> MakeOrder(const Company& company) {
  const HString rows =
      company.Secret("品名,数量,単価\r\n受付端末 AT-20,12,84000\r\n設置作業,1,60000\r\n");
  return {{"注文明細.csv", std::string(rows.View())}};
}

std::vector<File> MakeCard(const Company&) {
  return {{"mori.vcf",
           "BEGIN:VCARD\r\nVERSION:2.1\r\nN:Mori;Naoko\r\nORG:Minato Design\r\n"
           "TEL;WORK;VOICE:045-555-0182\r\nEMAIL;INTERNET:mori@minato-design.example\r\nEND:"
           "VCARD\r\n"}};
}

// Nests one complete mail in another. Its time is left empty because WriteMail does not read it:
// the inner mail gets the same date as the outer one.
std::vector<File> MakeInquiry(const Company& company) {
  const SampleMail inquiry = {
      {},
      "北川 誠",
      "kitagawa@hokuto-clinic.example",
      "受付端末についての問い合わせ",
      "ウェブサイトを拝見しました。\n3台導入した場合の概算を教えてください。\n"};
  return {{"問い合わせ.eml", WriteMail(company, inquiry, "info@aoba.example")}};
}

// What taro has brought along from his earlier mail program.
const SampleMail kOlderMail[] = {
    {{-24, 10, 12},
     "小林 誠一",
     "kobayashi@sakura-shoji.example",
     "先日の打ち合わせのお礼",
     "青葉システム "
     "山田様\n\nさくら商事の小林です。\n先日はご足労いただき、ありがとうございました。\n"
     "社内で検討のうえ、改めてご連絡します。\n"},
    {{-17, 15, 40},
     "佐藤 花子",
     "hanako@aoba.example",
     "名刺の追加発注について",
     "山田さん\n\n今月の名刺の発注は金曜締めです。必要なら枚数を教えてください。\n"},
    {{-9, 9, 5},
     "森 直子",
     "mori@minato-design.example",
     "担当変更のご挨拶",
     "山田様\n\nみなとデザインの森と申します。\n今月から御社を担当いたします。名刺を添付します。\n",
     "",
     MakeCard},
    {{-6, 13, 30},
     "鈴木 次郎",
     "jiro@aoba.example",
     "Fwd: 受付端末についての問い合わせ",
     "山田さん\n\n代表アドレスに届いた問い合わせです。対応をお願いします。\n",
     "",
     MakeInquiry},
};

// The subject of the first mail has to contain "[営業ニュース]", the text that the filter from
// OrganizeForTaro looks for.
const SampleMail kNewMail[] = {
    {{-2, 7, 30},
     "営業ニュース編集部",
     "news@eigyo-news.example",
     "[営業ニュース] 年度末商戦の進め方",
     "今週の話題\n\n・年度末の予算消化にどう応えるか\n・見積書を早く出すための三つの工夫\n\n"
     "https://eigyo-news.example/weekly\n"},
    {{-1, 16, 45},
     "小林 誠一",
     "kobayashi@sakura-shoji.example",
     "受付端末のお見積りのお願い",
     "青葉システム 山田様\n\nいつもお世話になっております。さくら商事の小林です。\n\n"
     "受付端末12台の導入が社内で承認されました。\n明細を添付しますので、来週水曜までに正式なお見積"
     "りをお願いします。\n",
     "\"鈴木 次郎\" <jiro@aoba.example>",
     MakeOrder},
    {{0, 8, 20},
     "伊藤 裕子",
     "yuko@aoba.example",
     "デモ機の貸し出しについて",
     "山田さん\n\nデモ機は木曜の午後から使えます。\n持ち出す前に、開発部の田中さんに声をかけてくだ"
     "さい。\n"},
};

const SampleMail kHanakosMail = {
    {-1, 10, 0},
    "東都オフィスサービス",
    "order@toto-office.example",
    "ご注文の品を発送しました",
    "佐藤様\n\nコピー用紙 A4 10箱を本日発送しました。明日の午前中にお届けします。\n"};

// The environment overrides the standard port. A value that does not begin with a number makes
// std::stoi throw and ends the setup.
int32_t GetPort(const char* variable, int32_t standard) {
  const auto chosen = platform::GetEnvironment(variable);
  return chosen ? std::stoi(*chosen) : standard;
}

void SetHosts(HObject& server) {
  server.SetProperty(mailer::kPop3Host, "127.0.0.1");
  server.SetProperty(mailer::kPop3Port, GetPort("DEMO_POP3_PORT", 11110));
  server.SetProperty(mailer::kSmtpHost, "127.0.0.1");
  server.SetProperty(mailer::kSmtpPort, GetPort("DEMO_SMTP_PORT", 11025));
}

uint32_t AddServer(const Company& company) {
  HTarget& server = AddMember(HMailLogic::GetMailServers());
  server.SetProperty("Name", company.Text("社内メールサーバー"));
  SetHosts(server);
  HObject& system_mail = *HSystemLogic::GetMailConfig();
  SetHosts(system_mail);
  system_mail.SetProperty(mailer::kAddress, "system@aoba.example");
  system_mail.SetProperty("AvailableRedizarForward", 1);
  HMailLogic::SetMailLimit("all", 500);
  mail::EnableAutoReceive(true);
  return server.GetOID();
}

uint32_t AddAccount(const HString& name, uint32_t server_id) {
  const uint32_t id = HMailLogic::CreateMailAccount(RequireLoginId());
  HObject& account = HMailLogic::GetLoginMailAccount(id);
  account.SetProperty(mailer::kAddress, name + "@aoba.example");
  account.SetProperty(mailer::kServerId, server_id);
  account.SetProperty(mailer::kLoginName, name);
  account.SetProperty(mailer::kPassword, SealSecret(HString("demo-") + name));
  return id;
}

void SetUpPerson(const Company& company, const char* name, uint32_t server_id) {
  const uint32_t account_id = AddAccount(name, server_id);
  HObject& user = RequireLoginUser();
  const HString signature =
      HString::Formatted("--\n青葉システム %s\n%s", GetText(user, "Name"), GetText(user, "Tel"));
  HMailLogic::SetDefaultSignature(account_id,
                                  HMailLogic::AddSignature(company.Text("社外向け"), signature));
  HMailLogic::GetInbox();
}

uint32_t GetAccountId() { return HMailLogic::GetLoginFirstMailAccount().GetOID(); }

// An existing file is overwritten, so one path can serve mail after mail. Binary mode keeps the
// "\r\n" of the messages as they are, and the stream closes at the end of its statement, so the
// file is complete when the caller goes on to read it.
void WriteFile(const HString& path, const std::string& text) {
  std::filesystem::create_directories(std::filesystem::path(path.GetText()).parent_path());
  std::ofstream(path.GetText(), std::ios::binary) << text;
}

// The conditions are numbered from 0 and their count is stored beside them. A second one would
// need Type1, Expr1 and Text1 and a count of 2. Filters and forwarding rules share this form.
HProperties MakeRule(const HString& name, const char* field, const char* pattern) {
  HProperties form;
  form.SetValue("Name", name);
  form.SetValue(filters::kConditionCount, 1);
  form.SetValue("Type0", field);
  form.SetValue("Expr0", "CO");
  form.SetValue("Text0", pattern);
  return form;
}

void OrganizeForTaro(const Company& company, uint32_t server_id) {
  HMailLogic::SetAccountTitle(AddAccount("sales", server_id), company.Text("青葉システム 営業部"));
  HMailLogic::AddSignature(company.Text("社内向け"), "-- 山田（内線111）");
  // The id is needed as the parent of さくら商事, so the outer folder comes first.
  const uint32_t customers = HMailLogic::CreateFolder(
      company.Secret("取引先"), company.Secret("商談が済んだメールの保管場所"), 0);
  HMailLogic::CreateFolder(company.Secret("さくら商事"), "", customers);
  HMailLogic::AddFilter(MakeRule(company.Secret("ニュース"), mail::kSubject, "[営業ニュース]"), 0);
  HProperties forward = MakeRule(company.Secret("至急の用件は上司にも"), mail::kSubject, "至急");
  forward.SetValue("uidCount", 1);
  forward.SetValue("uid0", company.User("jiro"));
  HMailLogic::AddAutoForwardRule(forward);
}

// An mbox file starts each message with a "From " line, which is put in front here. Every mail is
// imported in its own request, as the date in its header comes from the time of that request.
void Import(const Company& company, const SampleMail& mail) {
  company.Act("taro", mail.when, [&] {
    WriteFile(mail::GetMboxImportPath(),
              "From -\r\n" + WriteMail(company, mail, "taro@aoba.example"));
    HMailLogic::ImportMbox(GetAccountId(), HMailLogic::GetInbox());
  });
}

// Puts the mail where fetched mail waits, and StorePendingMails delivers it from there. The path
// is the same for each mail of an account, so a mail has to be stored before the next one is
// written.
void Receive(const Company& company, const char* name, const SampleMail& mail) {
  company.Act(name, mail.when, [&] {
    WriteFile(mail::GetPendingPath(GetAccountId(), 0),
              WriteMail(company, mail, HString(name) + "@aoba.example"));
    HMailReceiveContext context(mailer::Strictness::kStrict);
    HMailReceiveTotals totals;
    HMailLogic::StorePendingMails(context, totals);
  });
}

void KeepSentMail(const Company& company) {
  HObject& account = HMailLogic::GetLoginFirstMailAccount();
  const HString prices = company.Secret("受付端末 AT-20 84,000円（10台以上）\r\n");
  const uint32_t copy_id =
      mail::BuildMessageAndCopy(
          {.account = {.id = account.GetOID(), .from = HMailLogic::BuildFromAddress(account)}},
          {.to = "\"小林 誠一\" <kobayashi@sakura-shoji.example>",
           .cc = "\"鈴木 次郎\" <jiro@aoba.example>",
           .subject = company.Secret("受付端末の価格表をお送りします"),
           .body = {company.Secret("小林様\n\n先日ご依頼の価格表をお送りします。\nご検討のほど、よ"
                                   "ろしくお願いします。\n")},
           .attachments = {{"価格表.txt", std::string(prices.View())}}})
          .copy_id;
  HMailLogic::AddInputHistory(copy_id);
}

// SaveNote reads the request's arguments, so they have to be added before it and in the same Act.
void KeepNote(const Company& company) {
  AddArguments({{mail::kTo, "hanako@aoba.example"},
                {mail::kSubject, company.Secret("名刺の枚数")},
                {mail::kData, company.Secret("佐藤さん\n\n名刺を200枚お願いします。\n")}});
  HMailLogic::SaveNote(HCGIArgs::GetInstance(), 0);
}

}  // namespace

// Taro's rules are in place before Receive brings in new mail. The groups do not follow the
// calendar: the import gets as far as day -6, then the sent mail goes back to day -20. That works
// because each Act is given its own time. Hanako's mail is delivered after taro's, though one of
// his is a day younger.
void AddMail(const Company& company) {
  uint32_t server_id = 0;
  company.Administer([&] { server_id = AddServer(company); });
  for (const char* name : kPeople) {
    company.Act(name, {-30}, [&] { SetUpPerson(company, name, server_id); });
  }
  company.Act("taro", {-30}, [&] { OrganizeForTaro(company, server_id); });
  for (const SampleMail& mail : kOlderMail) Import(company, mail);
  company.Act("taro", {-20, 11, 15}, [&] { KeepSentMail(company); });
  company.Act("taro", {-3, 18, 2}, [&] { KeepNote(company); });
  for (const SampleMail& mail : kNewMail) Receive(company, "taro", mail);
  Receive(company, "hanako", kHanakosMail);
}

}  // namespace sample
