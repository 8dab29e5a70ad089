/*
 * Sets up the report form and fills it with imported, private and public reports, with comments,
 * reactions and saved searches. Reporters keeps the ids of the form's items, which DesignForm sets
 * and the later methods use as field names. A Visit passes through Write, which fills a draft in
 * one Act and enters it in a second; the returned id then serves for comments and reactions.
 * Arguments and uploads are added inside the Act that consumes them.
 */
#include <stdexcept>

#include "apps/address/cards.h"
#include "apps/reports/delivery.h"
#include "apps/reports/discussion.h"
#include "apps/reports/draft.h"
#include "apps/reports/form.h"
#include "apps/reports/import.h"
#include "apps/reports/life_cycle.h"
#include "apps/reports/searches.h"
#include "apps/schedule/events/entering.h"
#include "foundation/values/flag.h"
#include "sample/sample.h"
#include "server/arguments.h"
#include "server/uploads.h"

namespace sample {

namespace {

using namespace HReportLogic;
using Names = std::vector<const char*>;

// A report as somebody writes it, in the evening of its day.
struct Visit {
  const char* author;
  int32_t days;
  const char* subject;
  // The code of the company, if there is one.
  const char* code;
  const char* partner;
  const char* purpose;
  const char* text;
  // If not empty, it also ticks the box for a follow-up.
  const char* next_step;
  // Beside the author.
  Names members{};
  Names notified{};
  // Decides how the report is entered and whether its texts pass through company.Secret or
  // company.Text.
  Privacy privacy = Privacy::kPublic;
  // The attached file gets the report's own text as its content.
  const char* file_name = nullptr;
};

struct OldReport {
  const char* author;
  int32_t days;
  const char* subject;
  // A known company is given by its code and a slash, several are joined by semicolons, and one
  // without a code is given by name.
  const char* companies;
  const char* text;
};

// From before the company had this system.
constexpr OldReport kOldReports[] = {
    {"taro", -41, "朝日商事 定期訪問", "00001/",
     "今期の発注計画を伺いました。前年並みの見込みです。"},
    {"misaki", -38, "北斗精機 新製品のご紹介", "00002/",
     "カタログをお渡しし、試用を提案しました。"},
    {"jiro", -35, "みなと物流 契約更新の相談", "00003/",
     "更新の条件は、来月あらためて協議します。"},
    {"taro", -31, "新規開拓 青葉工務店", "青葉工務店", "初回のご挨拶。資料を郵送します。"},
    {"misaki", -28, "北斗精機 試用機の設置", "00002/", "二週間の予定で、工場に設置しました。"},
    {"taro", -24, "朝日商事 納品の立ち会い", "00001/",
     "予定どおりに納品し、検収をいただきました。"},
    {"jiro", -21, "業界交流会への参加", "00001/;00003/", "両社の役員の方にご挨拶しました。"},
    {"misaki", -17, "北斗精機 試用結果の確認", "00002/",
     "好評でした。見積もりの依頼をいただきました。"},
};

HCGIArgs& GetForm() { return HCGIArgs::GetInstance(); }

// Names the draft that the following calls work on. The values are the same each time, which lets
// a second Act find the draft of the first, and is why a finished draft has to be cleared.
void OpenDraft() { AddArguments("SSID=report&DRKey=new"); }

class Reporters {
 public:
  explicit Reporters(const Company& company) : company_(company) {}

  void DesignForm();
  void ImportOldReports();
  void ReportInPrivate();
  void ReportOnProposal();
  void ReportOnEvent();
  void ReportLately();
  void SaveSearches();

 private:
  uint32_t AddItem(const char* name, std::initializer_list<RequestArgument> settings) const;
  uint32_t Write(const Visit& visit, uint32_t event_id = 0) const;
  void FillDraft(const Visit& visit) const;
  uint32_t Comment(const char* account, const When& when, uint32_t report_id, const HString& text,
                   std::vector<uint32_t> mentions = {}) const;
  void LetRead(const char* account, const When& when, uint32_t report_id) const;

  // Only a reference, so the Company must outlive this object.
  const Company& company_;
  // The items of the form.
  uint32_t purpose_ = 0;
  // Unlike the other items, this one is not created here: DesignForm takes the id of an item that
  // the form already has.
  uint32_t text_ = 0;
  uint32_t next_step_ = 0;
  uint32_t needs_follow_up_ = 0;
  uint32_t file_ = 0;
};

uint32_t Reporters::AddItem(const char* name,
                            std::initializer_list<RequestArgument> settings) const {
  // The name passes through company_.Text, while the settings are taken as they are, so a caller
  // has to prepare a menu's words itself.
  HProperties fields;
  fields.SetValue("Name", company_.Text(name));
  for (const auto& [key, value] : settings) fields.SetValue(key, value);
  return AddFormItem(fields);
}

void Reporters::DesignForm() {
  company_.Administer([&] {
    // The choices pass through company_.Text, as does the purpose in FillDraft, so that the two
    // agree.
    const HString menu = HString::Formatted("%s\n%s\n%s", company_.Text("商談"),
                                            company_.Text("定期訪問"), company_.Text("社内業務"));
    // front() needs the form to hold at least one item already.
    HObject& text = *ListMembers(&GetFormItems()).front();  // every company's
    text.SetProperty("Necessary", 1);
    text_ = text.GetOID();
    purpose_ = AddItem("目的", {{"Type", "Select"}, {"Menu", menu}});
    next_step_ = AddItem("次の予定", {{"Type", "String"}});
    needs_follow_up_ = AddItem("フォローが必要", {{"Type", "Check"}});
    file_ = AddItem("資料", {{"Type", "File"}});
    // The id is dropped, because the item is disabled and no report fills it in.
    AddItem("交通費", {{"Type", "String"}, {"Disable", 1}});
  });
}

void Reporters::ImportOldReports() {
  for (const OldReport& old : kOldReports) {
    company_.Act(old.author, {old.days, 18, 0}, [&] {
      const HDate day = company_.Day(old.days);
      const HString date = HString::Formatted("%d/%d/%d", day.year, int{day.month}, int{day.day});
      // The line names its author as the system shows him, not by account, so the name is taken
      // from the acting person.
      const HString author = notify::GetActingPerson().name;
      HStringList line;
      // Twelve columns, read by position, so the empty ones must stay. The last two are values for
      // the form, the text and then the purpose, which is why DesignForm has to run before the
      // import.
      for (const HString& field : std::initializer_list<HString>{
               company_.Text(old.subject), author, "", HString::Formatted("%s 18:00", date),
               old.companies, "", author, date, "14:00", "15:00", company_.Text(old.text),
               company_.Text("定期訪問")}) {
        line.AddTail(field);
      }
      OpenDraft();
      if (CreateReportFromArguments(line, line.GetHeadPosition()) != 0) {
        throw std::runtime_error("a report cannot be imported");
      }
      // The next old report opens a draft under the same key and must not find this one.
      ClearDraft();
    });
  }
}

void Reporters::FillDraft(const Visit& visit) const {
  const bool is_private = visit.privacy == Privacy::kPrivate;
  // Empty words stay empty and do not reach the Company object. Otherwise the report's privacy
  // chooses the treatment, for the file name and content too.
  const auto text = [&](const char* words) {
    if (!*words) return HString();
    return is_private ? company_.Secret(words) : company_.Text(words);
  };
  // The form's fields are named by the item's id in decimal digits.
  const auto field = [](uint32_t item_id) { return HString::Formatted("%lu", item_id); };
  AddArguments("SimpleReplyConfig=1&SimpleReplyEnable=1");
  // The author is the first Member, and others from the visit are added below under the same name.
  // The purpose goes through company_.Text even in a private report, because it has to equal a
  // choice of the menu.
  AddArguments({{"SimpleReplyNameDirect", GetDefaultSimpleReplyName()},
                {"Member", company_.User(visit.author)},
                {field(purpose_), company_.Text(visit.purpose)},
                {field(text_), text(visit.text)},
                {field(next_step_), text(visit.next_step)},
                {field(needs_follow_up_), TrueOrEmpty(*visit.next_step)}});
  for (const char* account : visit.members) AddArguments({{"Member", company_.User(account)}});
  // Internal reports have no code and skip the lookup. Any other code must belong to a registered
  // company, since the result is used at once.
  if (*visit.code)
    AddArguments({{"Company", AddressLogic::FindCompanyBySign(visit.code)->GetOID()}});
  if (visit.file_name) AddUpload(field(file_), text(visit.file_name), text(visit.text));
  // Comes after all arguments and uploads, because it reads both. The hours are the same for every
  // visit, 14:00 to 15:30.
  SetDraft({text(visit.subject), text(visit.partner), company_.Day(visit.days), {14, 0}, {15, 30}},
           GetForm(), HMultiPart::GetInstance());
  for (const char* account : visit.notified) {
    // Works on the draft itself and not on the arguments, so it has to follow SetDraft.
    reports::IdList(GetReportDraft(), reports::kNotify).Add(company_.User(account));
  }
}

// Writes at 17:20 and enters at 17:30 of the same day, as two separate requests. With event_id 0
// the draft belongs to no event.
uint32_t Reporters::Write(const Visit& visit, uint32_t event_id) const {
  company_.Act(visit.author, {visit.days, 17, 20}, [&] {
    OpenDraft();
    // Runs before FillDraft, so that the visit's own values have the last word over those from the
    // event.
    InitDraftFromEvent(event_id, company_.Day(visit.days));
    FillDraft(visit);
  });
  uint32_t report_id = 0;
  company_.Act(visit.author, {visit.days, 17, 30}, [&] {
    OpenDraft();
    report_id = Entry(visit.privacy);
    ClearDraft();
    // The author opens the report after entering it, as other readers do through LetRead.
    Read(report_id);
  });
  return report_id;
}

uint32_t Reporters::Comment(const char* account, const When& when, uint32_t report_id,
                            const HString& text, std::vector<uint32_t> mentions) const {
  uint32_t comment_id = 0;
  company_.Act(account, when, [&] {
    // The commenter reads the report first, so nobody comments on a report that he has not opened.
    Read(report_id);
    comment_id = AddComment(report_id, {.contents = text, .mentions = mentions});
  });
  return comment_id;
}

void Reporters::LetRead(const char* account, const When& when, uint32_t report_id) const {
  company_.Act(account, when, [&] { Read(report_id); });
}

void Reporters::ReportOnProposal() {
  const uint32_t id =
      Write({.author = "taro",
             .days = -6,
             .subject = "朝日商事 新システムのご提案",
             .code = "00001",
             .partner = "購買部 中村部長",
             .purpose = "商談",
             .text = "在庫管理の刷新をご提案しました。\n費用対効果の資料をご希望です。",
             .next_step = "来週、見積書を持参",
             .members = {"misaki"},
             .notified = {"jiro"},
             .file_name = "提案の要点.txt"});
  Comment("jiro", {-5, 9, 10}, id, company_.Text("お疲れさまでした。次回は私も同行します。"));
  const uint32_t answer =
      Comment("taro", {-5, 10, 0}, id, company_.Text("ありがとうございます。日程を調整します。"));
  // The 0 names no comment, so misaki reacts to the report, while jiro below reacts to taro's
  // answer.
  company_.Act("misaki", {-4, 11, 0}, [&] { SimpleReply(id, 0, "good", ReplyAction::kGive); });
  company_.Act("jiro", {-1, 9, 30}, [&] { SimpleReply(id, answer, "ok", ReplyAction::kGive); });
  Comment("misaki", {-1, 16, 0}, id, company_.Text("資料の下書きができました。ご確認ください。"),
          {company_.User("taro")});
}

void Reporters::ReportOnEvent() {
  // Shared by the event and the report, so that both fall on the same day. The event is created on
  // day -9 with the hours that FillDraft gives to a visit.
  constexpr int32_t kDays = -3;
  uint32_t event_id = 0;
  company_.Act("taro", {-9, 10, 0}, [&] {
    schedule::EventContent content;
    content.texts.detail = company_.Text("みなと物流 定期訪問");
    content.members.users = {company_.User("taro")};
    content.company_id = AddressLogic::FindCompanyBySign("00003")->GetOID();
    event_id = CalendarLogic::CreateEvent(
        {.when = EventTimes::OnDay(company_.Day(kDays), {14, 0}, {15, 30}), .content = content});
  });
  Write({"taro", kDays, "みなと物流 定期訪問", "00003", "総務課 小林様", "定期訪問",
         "運用は順調です。春に倉庫を増設されるそうです。", "増設の図面をいただく"},
        event_id);
}

void Reporters::ReportInPrivate() {
  const uint32_t terms = Write({"jiro",
                                -10,
                                "北斗精機 値引きの交渉",
                                "00002",
                                "専務 加藤様",
                                "商談",
                                "年間契約を条件に、8%までの値引きを打診しました。",
                                "稟議を上げる",
                                {"taro"},
                                {},
                                Privacy::kPrivate,
                                "条件のメモ.txt"});
  LetRead("taro", {-9, 9, 0}, terms);
  // Comment takes finished text and knows nothing of the report's privacy, so the caller has to
  // choose Secret here.
  Comment("taro", {-9, 9, 10}, terms, company_.Secret("原価を確かめておきます。"));
  // An internal talk: no company, no partner and no next step, so the follow-up box stays empty.
  // The empty braces mean no further members, and hanako is notified.
  Write({"yuko",
         -8,
         "開発部 面談のまとめ",
         "",
         "",
         "社内業務",
         "来期の担当について希望を聞きました。",
         "",
         {},
         {"hanako"},
         Privacy::kPrivate});
}

// Adds the two newest reports, of days -2 and -1. Nobody but their authors opens them here, and no
// comments follow.
void Reporters::ReportLately() {
  Write({"ken",
         -2,
         "検証環境の入れ替え",
         "",
         "",
         "社内業務",
         "入れ替えは午前中に終わりました。",
         "",
         {},
         {"yuko"}});
  Write({"misaki",
         -1,
         "北斗精機 見積書の提出",
         "00002",
         "製造部 井上様",
         "商談",
         "見積書をお渡ししました。月内にご返事をいただけます。",
         "月末に電話で確認",
         {},
         {"taro", "jiro"}});
}

void Reporters::SaveSearches() {
  company_.Act("jiro", {-14, 9, 0}, [&] {
    // The digit at the end of the names numbers the condition, starting from 0, and count tells
    // how many there are. The item's id comes from DesignForm.
    AddArguments({{"IID0", purpose_}, {"Expr0", 1}, {"Text0", "商談"}});
    AddQuery({.name = company_.Text("商談の報告"), .rule = {.count = 1}}, GetForm());
  });
  company_.Act("jiro", {-14, 9, 5}, [&] {
    AddArguments({{"IID0", needs_follow_up_}, {"Expr0", 11}});
    // Adds one Member argument for each of the two, taro and jiro himself.
    for (const char* account : {"taro", "jiro"}) AddArguments({{"Member", company_.User(account)}});
    AddQuery(
        {.name = company_.Secret("フォローが必要な案件"), .rule = {.count = 1}, .is_limited = true},
        GetForm());
  });
}

}  // namespace

void AddReports(const Company& company) {
  Reporters reporters(company);
  // Has to stay first, since the reports and searches need the form's items. The later calls do
  // not depend on one another, because their days come from Act and not from this order.
  reporters.DesignForm();
  reporters.ImportOldReports();
  reporters.ReportInPrivate();
  reporters.ReportOnProposal();
  reporters.ReportOnEvent();
  reporters.ReportLately();
  reporters.SaveSearches();
}

}  // namespace sample
