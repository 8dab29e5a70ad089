// The users' own databases: their folders, and a library for each way of limiting who sees what.
#include "dbapp/core/access/access_list.h"
#include "dbapp/core/access/access_settings.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/schema/catalogue/trash.h"
#include "dbapp/schema/folders/folder.h"
#include "dbapp/schema/folders/folder_changes.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/schema/tasks/task_settings.h"
#include "dbapp/schema/views/defaults.h"
#include "dbapp/values/comments/comment_settings.h"
#include "sample/library_builder.h"

namespace sample {

namespace {

// Works as the administrator and carries the new id out of the lambda, so Administer must have run
// the work by the time it returns. Without grants no access list is set at all, not even an empty
// one.
uint32_t AddFolder(const Company& company, uint32_t parent, const HString& name,
                   const Grants& grants = {}) {
  uint32_t id = 0;
  company.Administer([&] {
    HDBFolder& folder = CreateDBFolder(parent, {.name = name});
    if (!grants.empty()) SetFolderAccess(folder, MakeAccessForm(grants));
    id = folder.GetOID();
  });
  return id;
}

// Everybody sees his own; the general affairs see all.
void AddExpenses(const Company& company, uint32_t folder) {
  LibraryBuilder library(company, "hanako", folder, company.Text("経費"),
                         "立て替えた経費を登録してください。");
  library.Design([&] {
    library.AddField("内容", "String", {{"Necessary", 1}});
    library.AddField("日付", "Date", {{"Text", 1}, {"Sort", 1}});
    library.AddField("金額", "Number", {{"Unit", "¥"}, {"UnitPos", 1}, {"Comma", 1}, {"Sort", 1}});
    // The rights are flags joined by |. "All" stands at 0, so what a user may do comes from the
    // lines after it: whoever entered a record can change and delete it, while 総務部 can read it
    // without writing.
    const Grants grants = {
        {"All", 0},
        {"User", HDBRights::kCreate},
        {"Creator", HDBRights::kReadWrite | HDBRights::kDelete},
        {company.Group("総務部"), HDBRights::kRead},
    };
    for (const auto& [subject, rights] : grants) {
      SetLibraryAccessEntry(library.GetId(), subject, rights);
    }
  });
  constexpr struct {
    const char* spender;
    int32_t days;
    const char* what;
    int32_t amount;
  } kExpenses[] = {
      {"taro", -13, "朝日商事への手土産", 3240},
      {"misaki", -8, "川崎までの交通費", 1180},
      {"ken", -5, "技術書の購入", 4620},
      {"taro", -2, "展示会の駐車料金", 2400},
  };
  // Each record is entered by its spender, because the entry "Creator" goes by who made the
  // record. The day offset serves both the request and the field 日付, so with -13 taro's request
  // and the date of his expense fall on the same day.
  for (const auto& expense : kExpenses) {
    library.AddRecord(expense.spender, {expense.days, 18},
                      {{"内容", company.Secret(expense.what)},
                       {"日付", company.Day(expense.days)},
                       {"金額", expense.amount}});
  }
}

// Only its owner searches freely. Everybody sees what is announced, the sales also the rest.
void AddDeals(const Company& company, uint32_t folder) {
  LibraryBuilder library(company, "jiro", folder, company.Text("案件"), "進行中の商談です。");
  library.Design([&] {
    library.AddField("案件名", "String");
    library.AddField("段階", "Select", {{"Options", library.JoinLines({"交渉中", "公表済み"})}});
    library.AddField("見込み額", "Number", {{"Unit", "万円"}, {"Comma", 1}});
    // Access to all records is kept apart from access to a query. The list for everything names
    // jiro alone, and the query of open deals has its own list for 営業部. The query of announced
    // deals is given none here.
    SetAccessFromValues(GetOrCreateLibraryAllAccess(library.GetId()).GetOrCreateQueryAccess(),
                        MakeAccessForm({{company.User("jiro"), HDBRights::kFull}}));
    HDBQuery& open = library.AddQuery("交渉中の案件");
    library.AddCondition(open, "段階", "EQ", company.Text("交渉中"));
    SetAccessFromValues(GetOrCreateDBAccess(open),
                        MakeAccessForm({{company.Group("営業部"), HDBRights::kFull}}));
    library.AddCondition(library.AddQuery("公表済みの案件"), "段階", "EQ",
                         company.Text("公表済み"));
  });
  // The name arrives finished, as one goes through Text and the others through Secret. The amount
  // counts in 万円, so 135 stands for 1,350,000 yen.
  const auto add = [&](const HString& name, const char* stage, int32_t amount) {
    library.AddRecord("jiro", {-20},
                      {{"案件名", name}, {"段階", company.Text(stage)}, {"見込み額", amount}});
  };
  add(company.Text("みなと物流 配車システム"), "公表済み", 135);
  add(company.Secret("朝日商事 全社導入"), "交渉中", 2400);
  add(company.Secret("北斗精機 第二工場"), "交渉中", 860);
}

// Runs within Design, as one request of the owner. The fields come first, because the later calls
// ask for their ids by name, and library[...] throws for a name that has not been added.
void DesignInquiries(const Company& company, LibraryBuilder& library) {
  const uint32_t id = library.GetId();
  library.AddField("件名", "String", {{"Necessary", 1}});
  library.AddField("状況", "Select", {{"Sort", 1}});
  library.AddField("担当", "User", {{"Sort", 1}});
  library.AddField("期限", "Date", {{"Sort", 1}});
  library.AddField("開始日", "Date", {{"Sort", 1}});
  library.AddField("内容", "Text");
  library.AddField("回答", "Text");
  ConfigureTask(id, {.worker = library["担当"],
                     .status = library["状況"],
                     .subject = library["件名"],
                     .starting = library["開始日"],
                     .deadline = library["期限"]});
  // The first list holds the statuses through which an inquiry passes, the second 完了, from which
  // no flow below leads on. The field itself was created without "Options".
  SetTaskStatuses(id, library.JoinLines({"受付", "調査中", "回答待ち"}),
                  library.JoinLines({"完了"}));
  SetTaskWorkers(id, std::array{company.Group("営業部"), company.Group("開発部")});
  const uint32_t handing_on[] = {library["状況"], library["担当"], library["期限"]};
  const uint32_t answering[] = {library["回答"], library["状況"], library["担当"]};
  // The flow is a chain from 受付 over 調査中 and 回答待ち to 完了, with one call for each status that has a
  // successor. The first step alone names a person.
  SetTaskStatusFlow(id, company.Text("受付"),
                    {company.Text("調査中"), company.GetUserName("ken"), handing_on});
  SetTaskStatusFlow(id, company.Text("調査中"), {company.Text("回答待ち"), "", answering});
  SetTaskStatusFlow(id, company.Text("回答待ち"), {company.Text("完了"), "", answering});
  SetLibraryAccessEntry(id, "All", HDBRights::kFull);
  ToggleRecordComments(id);
  // The recipient is a field instead of a user, written as F and the field's id: if 担当 has the id
  // 12, the text is "F12".
  library.AddRule({.name = company.Text("担当になったとき"),
                   .type = NotificationRuleType::kWorker,
                   .mention_recipients = {HString::Formatted("F%lu", library["担当"])}});
}

void AddInquiries(const Company& company, uint32_t folder) {
  LibraryBuilder library(company, "yuko", folder, company.Text("問い合わせ"),
                         "お客様からの問い合わせを、回答まで追いかけます。");
  library.Design([&] { DesignInquiries(company, library); });
  // The day of entry is capped at yesterday, so that an inquiry that starts later is not entered
  // in the future: a start of -14 is entered on day -14, a start of 5 on day -1, while 開始日 keeps
  // the 5. An empty worker leaves 担当 empty without looking up a user.
  const auto add = [&](const char* subject, const char* worker, int32_t start, int32_t deadline) {
    return library.AddRecord("hanako", {std::min(start, -1), 10},
                             {{"件名", company.Text(subject)},
                              {"状況", company.Text("受付")},
                              {"担当", *worker ? company.GetUserName(worker) : HString()},
                              {"開始日", company.Day(start)},
                              {"期限", company.Day(deadline)},
                              {"内容", company.Text("お電話で承りました。")}});
  };
  // Whatever the step, 期限 is sent as yesterday and 回答 with the same text. The deadline given to
  // add is therefore not repeated: for the first inquiry -10 is followed by -1.
  const auto step = [&](const char* account, int32_t days, uint32_t record, const char* status,
                        const char* worker, const char* comment) {
    library.HandleTask(account, {days, 14}, record,
                       {{"状況", company.Text(status)},
                        {"担当", company.GetUserName(worker)},
                        {"期限", company.Day(-1)},
                        {"回答", company.Text("設定の見直しで解消します。")}},
                       company.Text(comment));
  };
  const uint32_t solved = add("請求書の再発行", "misaki", -14, -10);
  step("misaki", -12, solved, "完了", "misaki", "郵送しました。");
  // Goes from taro to ken and back, each step taken by the worker set before it, and stays at 回答待ち
  // with yesterday's deadline. The steps have to keep this order.
  const uint32_t overdue = add("帳票の印字がずれる", "taro", -7, -1);
  step("taro", -6, overdue, "調査中", "ken", "再現手順をお聞きしました。調査をお願いします。");
  step("ken", -2, overdue, "回答待ち", "taro", "原因が分かりました。お客様へお伝えください。");
  add("ライセンスの追加について", "taro", -2, 0);
  add("年末の保守受付の時間", "", -1, 4);
  add("来期の契約更新のご相談", "taro", 5, 15);
}

// The library gets no access list of its own. What limits it is the folder, which AddLibraries
// creates with a grant for 総務部 alone, so moving it elsewhere would lose that limit.
void AddStaffRecords(const Company& company, uint32_t folder) {
  LibraryBuilder library(company, "hanako", folder, company.Secret("人事"), "面談の記録です。");
  library.Design([&] {
    library.AddField("氏名", "String");
    library.AddField("記録", "Text");
  });
  library.AddRecord(
      "hanako", {-18},
      {{"氏名", company.GetUserName("ken")}, {"記録", company.Secret("異動を希望。")}});
}

// Takes two requests: the constructor creates the library long ago, and three days ago the same
// owner marks it deleted.
void AddDeletedLibrary(const Company& company) {
  const LibraryBuilder library(company, "hanako", 0, company.Secret("旧・備品台帳"), "");
  company.Act("hanako", {-3}, [&] { MarkLibraryDeleted(library.GetId()); });
}

}  // namespace

void AddLibraries(const Company& company) {
  const uint32_t sales = AddFolder(company, 0, company.Text("営業"));
  AddSalesLibraries(company, sales);
  AddDeals(company, AddFolder(company, sales, company.Text("商談")));
  AddExpenses(company, 0);
  AddInquiries(company, 0);
  AddStaffRecords(company, AddFolder(company, 0, company.Secret("総務"),
                                     {{company.Group("総務部"), HDBRights::kFull}}));
  AddDeletedLibrary(company);
}

}  // namespace sample
