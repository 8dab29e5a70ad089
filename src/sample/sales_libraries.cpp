// Customers and their orders: between them they have a field of every type.
#include "apps/address/cards.h"
#include "apps/files/folders.h"
#include "apps/files/new_files.h"
#include "dbapp/core/access/access_list.h"
#include "dbapp/core/access/access_settings.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/indexes/sort_definitions.h"
#include "dbapp/schema/catalogue/log_settings.h"
#include "dbapp/schema/catalogue/templates.h"
#include "dbapp/schema/formats/condition_formats.h"
#include "dbapp/schema/formats/view_format.h"
#include "dbapp/schema/forms/form_view.h"
#include "dbapp/schema/forms/form_view_changes.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/schema/views/defaults.h"
#include "dbapp/schema/views/format_lookups.h"
#include "dbapp/schema/views/scripts.h"
#include "dbapp/search/notices/reminders.h"
#include "dbapp/values/comments/comment_settings.h"
#include "dbapp/values/relations/relation_changes.h"
#include "sample/library_builder.h"
#include "server/uploads.h"

namespace sample {

namespace {

using enum HDBView::Kind;

// The first three are companies of the address book.
constexpr const char* kRegulars[] = {"朝日商事", "北斗精機", "みなと物流"};
// Every family name is joined with every trade, which makes 7 x 6 = 42 customers. EnterOrders
// counts on that: these 42 and the 3 of kRegulars are the 45 in its formula for the region, so a
// list of another length calls for another number there.
constexpr const char* kFamilyNames[] = {"青葉", "若葉", "大和", "さくら", "富士見", "東雲", "瀬戸"};
constexpr const char* kTrades[] = {"工務店", "電機", "食品", "印刷", "薬局", "運輸"};
// Ranks, regions and products repeat the option lists of DesignCustomers. For the products the
// order counts too, because the position becomes part of the argument's name.
constexpr const char* kRanks[] = {"重点", "通常", "休眠"};
constexpr const char* kRegions[] = {"関東", "中部", "関西", "九州"};
constexpr const char* kProducts[] = {"在庫管理", "会計", "保守"};

// One row of kOrders. The seller is an account of 営業部, since 担当 is set up with that group and
// 値引きの上限, which each order fills in, is granted to that group alone.
struct Order {
  const char* seller;
  int32_t days;  // when it came in
  // Counted from today like days, not from the day of the order: -30 and -16 leave 14 days between
  // them.
  int32_t due;
  const char* subject;
  // An index into kRegulars, 0 to 2, and not a record id.
  size_t customer;
  int32_t price;
  int32_t count;
  const char* state;
};

// Oldest first. EnterOrders enters them in this order and afterwards edits the last one, so a new
// last row would receive that edit.
constexpr Order kOrders[] = {
    {"taro", -30, -16, "在庫管理システム 保守契約", 0, 240000, 1, "納品済み"},
    {"misaki", -24, -9, "検査端末の増設", 1, 98000, 4, "納品済み"},
    {"jiro", -15, 12, "配車システムの改修", 2, 1350000, 1, "受注"},
    {"misaki", -9, 3, "バーコードリーダー", 1, 12800, 25, "受注"},
    {"taro", -4, 1, "操作研修（2日間）", 0, 75000, 2, "受注"},
    {"taro", -1, 20, "在庫管理システムの刷新", 0, 4800000, 1, "見積中"},
};

// Builds the two libraries with one builder for each. The four public steps run in the order of
// their declaration: records need the fields they fill, and the orders need the customers' fields
// for their relation.
class Sales {
 public:
  Sales(const Company& company, uint32_t folder)
      : company_(company),
        customers_(company, "jiro", folder, company.Text("顧客"), "取引先の台帳です。"),
        orders_(company, "jiro", folder, company.Text("受注"), "見積から納品までを管理します。") {}

  void DesignCustomers();
  void EnterCustomers();
  void DesignOrders();
  void EnterOrders();

 private:
  HString Text(std::string_view text) const { return company_.Text(text); }
  void AddOrderFields();
  void AddOrderCalculations();
  void AddOrderLayouts();
  void AddOrderLists();
  void AddOrderNotices();
  uint32_t SharePriceList() const;

  const Company& company_;
  LibraryBuilder customers_;
  LibraryBuilder orders_;
};

void Sales::DesignCustomers() {
  LibraryBuilder& library = customers_;
  library.Design([&] {
    // The orders find their customer by this name, so it has to be filled in and unique. Two
    // customers of one name would leave the relation without a single match.
    library.AddField("顧客名", "String", {{"Necessary", 1}, {"NotDuplicate", 1}, {"Sort", 1}});
    library.AddField("ランク", "Radio", {{"Options", library.JoinLines({"重点", "通常", "休眠"})}});
    library.AddField(
        "地域", "Select",
        {{"Options", library.JoinLines({"関東", "中部", "関西", "九州"})}, {"Sort", 1}});
    library.AddField("導入製品", "CheckBoxList",
                     {{"Options", library.JoinLines({"在庫管理", "会計", "保守"})}});
    library.AddField("年賀状", "Boolean");
    library.AddField("ホームページ", "URL", {{"Alias", 1}});
    library.AddField("ロゴ", "Image");
    library.AddField("アドレス帳", "AppAddress");
    library.AddField("メモ", "Text");
    library.AddField("注目", "CountButton", {{"ButtonType", "Like"}});
    SetLibraryAccessEntry(library.GetId(), "All", HDBRights::kFull);
    ToggleRecordComments(library.GetId());
    library.AddRule({.name = Text("コメント"),
                     .type = NotificationRuleType::kComment,
                     .notice_recipients = {"Creator"}});
    // Comes last, when the fields, access, comments and rule are in place, since the template is
    // made from the library as it stands.
    GetOrCreateTemplates().CreateFromLibrary(library.GetId(), {.name = Text("顧客台帳")});
  });
}

void Sales::EnterCustomers() {
  // Numbers the customers from 1 in order of entry, so that the values vary but come out the same
  // on every run.
  size_t place = 0;
  const auto describe = [&](const HString& name) -> Arguments {
    ++place;
    // Customer 44 gets rank 44 % 3 = 2, 休眠, region 44 % 4 = 0, 関東, the argument "導入製品 -3" with 保守,
    // and a ticked 年賀状 because 44 is even. The suffix counts the options from 1 while kProducts
    // counts from 0, hence the + 1.
    return {{"顧客名", Text(name)},
            {"ランク", Text(kRanks[place % std::size(kRanks)])},
            {"地域", Text(kRegions[place % std::size(kRegions)])},
            {HString::Formatted("導入製品 -%lu", place % 3 + 1), Text(kProducts[place % 3])},
            {"年賀状", place % 2 == 0}};
  };
  for (const char* family : kFamilyNames) {
    for (const char* trade : kTrades) {
      customers_.AddRecord("misaki", {-50}, describe(HString(family) + trade));
    }
  }
  uint32_t latest = 0;
  // Runs through 2, 1, 0, so 朝日商事 is entered last and stays in latest for the edit and the
  // comments below. The test comes before the decrement, which lets an unsigned index stop after
  // 0.
  for (size_t regular = std::size(kRegulars); regular-- > 0;) {
    uint32_t card = 0;
    // The lookup runs as a request of its own and hands the id out through card. Codes begin at 1,
    // so index 0 asks for "00001"; the address book must have been filled before.
    company_.Act("taro", {-45}, [&] {
      card = AddressLogic::FindCompanyBySign(HString::Formatted("%05lu", regular + 1))->GetOID();
    });
    Arguments values = describe(kRegulars[regular]);
    values.insert(values.end(), {{"アドレス帳", card},
                                 {"ホームページ", "https://www.example.com/"},
                                 {"ホームページ _Alias", Text("会社案内")},
                                 {"ロゴ", "https://www.example.com/logo.png"},
                                 {"メモ", Text("毎月の初めに定期訪問。\n決算は3月です。")}});
    latest = customers_.AddRecord("taro", {-45}, values);
  }
  customers_.EditRecord("misaki", {-12, 11}, latest, {{"注目", "on"}});
  customers_.Comment("taro", {-6, 18}, latest, Text("購買部の体制が変わりました。"),
                     Text("組織図.txt"));
  customers_.Comment("jiro", {-1, 9, 20}, latest, Text("新しい部長に、一度ご挨拶に伺いましょう。"));
}

void Sales::AddOrderFields() {
  LibraryBuilder& library = orders_;
  library.AddField("件名", "String", {{"Necessary", 1}});
  library.AddField("受注番号", "Numbering",
                   {{"Prefix", "%YY%%MM%-"}, {"ZeroSuppress", 3}, {"Start", 1}});
  library.AddField("顧客名", "String", {{"Sort", 1}});
  // Joins an order to the customer whose 顧客名 equals its own. Both sides pass the name through
  // Text, so they still agree when markup is added.
  const uint32_t relation =
      AddFieldRelation(library.GetId(), {.name = Text("顧客"),
                                         .key_field = library["顧客名"],
                                         .related_library = customers_.GetId(),
                                         .related_key_field = customers_["顧客名"],
                                         .links_in_forms = true});
  // Read through the relation, so EnterOrders sends no value for it. 地域 below is a String of the
  // order itself with a lookup, and its value is sent along with the record.
  library.AddField("ランク", "Relation", {{"RLID", relation}, {"RFID", customers_["ランク"]}});
  library.AddField("地域", "String", {{"LU", 1}, {"RLID", relation}, {"RFID", customers_["地域"]}});
  library.AddField("状況", "Select",
                   {{"Options", library.JoinLines({"見積中", "受注", "納品済み"})}, {"Sort", 1}});
  library.AddField("担当", "User", {{"UID", company_.Group("営業部")}});
  library.AddField("単価", "Number", {{"Unit", "円"}, {"Comma", 1}, {"Min", 0}});
  library.AddField("数量", "Number", {{"Default", 1}});
  library.AddField("受付日時", "DateTime", {{"Current", 1}});
  library.AddField("納期", "Date", {{"Sort", 1}});
  library.AddField("搬入時刻", "Time");
  library.AddField("作業時間", "TimeSpan", {{"Unit", "hm"}, {"ViewFormat", "jp"}});
  library.AddField("注文書", "File");
  library.AddField("価格表", "AppFile");
  library.AddField("値引きの上限", "String");
  library.AddField("経理の確認", "Boolean");
  const auto restrict = [&](const char* field, const Grants& grants) {
    SetAccessFromValues(GetOrCreateFieldAccess(library.GetRoot(), library[field]),
                        MakeAccessForm(grants));
  };
  // The list names one group, and guest belongs to none. That fits the value, which EnterOrders
  // passes through Secret.
  restrict("値引きの上限", {{company_.Group("営業部"), HDBRights::kReadWrite}});
  restrict("経理の確認",
           {{"All", HDBRights::kRead}, {company_.Group("総務部"), HDBRights::kReadWrite}});
}

void Sales::AddOrderCalculations() {
  LibraryBuilder& library = orders_;
  // The operands are field ids, so 単価 and 数量 must have been added before. 98,000 yen times 4 gives
  // 392,000.
  library.AddField("金額", "Calc",
                   {{"CalcType", "Operation"},
                    {"Operand1", library["単価"]},
                    {"Operator", "Multi"},
                    {"Operand2", library["数量"]},
                    {"Unit", "円"},
                    {"Comma", 1},
                    {"Sort", 1}});
  library.AddField("終了予定", "TimeCalc",
                   {{"CalcType", "Operation"},
                    {"Operand1", library["搬入時刻"]},
                    {"Operator", "Plus"},
                    {"Operand2", library["作業時間"]}});
  // The field goes in as OperandItem1, not as Operand1 like above, because the other side of the
  // subtraction is the current time and not a field.
  library.AddField("受付からの日数", "CurTimeCalc",
                   {{"CalcType", "Operation"},
                    {"CurPattern", 2},
                    {"Operator", "Minus"},
                    {"OperandItem1", library["受付日時"]},
                    {"Unit", "d"},
                    {"ViewFormat", "jp"}});
}

void Sales::AddOrderLayouts() {
  const LibraryBuilder& library = orders_;
  const uint32_t summary = CreateFormView(library.GetId(), Text("概要"));
  const HValue items[] = {
      library["件名"], library["顧客名"], library["ランク"], library["状況"], library["担当"],  "d",
      library["単価"], library["数量"],   library["金額"],   library["納期"], library["注文書"]};
  SetFormViewItems(library.GetId(), summary, items);
  HDBFormView& layout = GetLibraryFormView(library.GetRoot(), summary);
  // The "d" among the items stands for the divider between 担当 and 単価. It exists once the items are
  // set, so its title has to wait until here.
  SetDividerFields(*layout.GetDividers().ListParts().front(), 1, Text("金額と納期"), "");

  library.AddView("伝票", kForm, {"件名", "受注番号", "担当"})
      .SetProperty(HDBView::kFormView, summary);
  HDBView& calendar = library.AddView("納期カレンダー", kCalendar, {"顧客名"});
  calendar.SetDateFID(library["納期"]);
  calendar.SetTitleFID(library["件名"]);
  library.AddView("状況別", kCategory, {"件名", "金額"}).SetCategoryFID(library["状況"]);
}

void Sales::AddOrderLists() {
  const LibraryBuilder& library = orders_;
  const uint32_t id = library.GetId();
  const uint32_t order = CreateSortDefinition(id, MakeForm({{"Name", Text("顧客と納期")},
                                                            {"Count", 2},
                                                            {"FID1", library["顧客名"]},
                                                            {"FID2", library["納期"]}}));
  HDBView& list = library.AddView("一覧", kPlain, {"件名", "顧客名", "ランク", "金額", "納期"});
  HDBQuery& mine = library.AddQuery("自分の担当");
  library.AddCondition(mine, "担当", "EQ", "").SetProperty(HDBQuery::kLogin, 1);
  library.AddCondition(library.AddQuery("納期が今日以降"), "納期", "AE", "Today");
  // Ties a query, a view and a sort order together by their ids, so those three are made first.
  // The sort definition's id goes in as text.
  AddLibraryScript(id, {.name = Text("自分の受注を顧客別に"),
                        .query = mine.GetOID(),
                        .view = list.GetOID(),
                        .sort_field = HValue(order).GetString()});
  GetOrCreateLibraryDefault(id).SetEntry("", {.view = list.GetOID()});

  HDBField& amount = dbapp::GetField(library.GetRoot(), library["金額"]);
  SetCellFormat(list.GetOrCreateFieldFormat(amount), {.align = "right"});
  // Bold from 1,000,000 yen on. Two of the sample orders reach that: 1,350,000 and the last one,
  // before and after its price is edited.
  GetOrCreateViewFieldConditionFormats(list, amount)
      .AddNew()
      .CopyFrom({.name = Text("大口"),
                 .field = amount.GetOID(),
                 .value = 1000000,
                 .operator_name = "GE",
                 .bold = true});
  HDBRowConditionFormat& done = GetOrCreateRowConditionFormats(list).AddNew();
  done.SetProperty("BgColor", "#eeeeee");
  library.AddCondition(done.CreateQuery(), "状況", "EQ", Text("納品済み"));
}

void Sales::AddOrderNotices() {
  const LibraryBuilder& library = orders_;
  HDBLibraryLogConf& log = GetOrCreateLibraryLogConf(library.GetId());
  for (const char* action :
       {"RecordList", "RecordView", "AddRecord", "EditRecord", "DeleteRecord"}) {
    SetFlag(log, action, true);
  }
  // Formatted turns %% into one percent sign, so a field id of 12 gives "%12F", a placeholder for
  // the value of that field.
  log.SetProperty("Extend", HString::Formatted("%%%luF", library["受注番号"]));

  // Names the field 担当 and not a person: an id of 12 gives "F12", and the notice goes to whoever
  // is in charge of that order.
  const HString seller = HString::Formatted("F%lu", library["担当"]);
  const HString title = HString::Formatted("%%%luF", library["件名"]);
  using enum NotificationRuleType;
  library.AddRule({.name = Text("変更"),
                   .type = kEdited,
                   .notice_recipients = {seller},
                   .notice_subject = title});
  // Compares 状況 with one of its options, so an option renamed in AddOrderFields must be renamed
  // here and in AddOrderLists too.
  library.AddRule({.name = Text("納品"),
                   .type = kValue,
                   .field = HValue(library["状況"]).GetString(),
                   .value = Text("納品済み"),
                   .mention_recipients = {company_.User("hanako")},
                   .notice_subject = title,
                   .mail = {{.users = {company_.User("hanako")},
                             .subject = Text("納品が済みました"),
                             .tells_event = true,
                             .has_link = true,
                             .has_record = true,
                             .fields = {library["件名"], library["顧客名"], library["金額"]}}}});
  library.AddRule({.name = Text("納期の前日"),
                   .type = kReminder,
                   .field = HValue(library["納期"]).GetString(),
                   .reminder_days = 1,
                   .day_span_unit = "DB",
                   .notice_recipients = {seller},
                   .notice_subject = title,
                   .reminder_text = Text("明日が納期です。")});
  // A reminder comes due by date and not by a change to the record, so besides its rule it needs
  // the same date field indexed and the library registered.
  EnsureRemindIndex(library.GetId(), library["納期"]);
  RegisterRemindDatabase(GetLibrary(library.GetId()));
}

void Sales::DesignOrders() {
  // The fields come first because the later steps ask the builder for field ids by name. Layouts,
  // lists and notices also use 金額, so the calculations have to precede them.
  orders_.Design([&] {
    AddOrderFields();
    AddOrderCalculations();
    AddOrderLayouts();
    AddOrderLists();
    AddOrderNotices();
  });
}

uint32_t Sales::SharePriceList() const {
  uint32_t file = 0;
  company_.Act("jiro", {-44}, [&] {
    const uint32_t folder = CabinetAddFolder(Text("価格表"), "", 0);
    // Takes the place of a file sent with a form. Require below must ask for the same name,
    // "File".
    AddUpload("File", Text("標準価格表.txt"), "在庫管理 4,800,000円\n保守 240,000円\n");
    file = CabinetAddUploadedFile({.subject = Text("標準価格表")},
                                  HMultiPart::GetInstance().Require("File"), folder);
  });
  return file;
}

void Sales::EnterOrders() {
  const uint32_t price_list = SharePriceList();
  uint32_t latest = 0;
  for (const Order& order : kOrders) {
    const When when{order.days, 10, 30};
    // describe numbered 朝日商事 45, 北斗精機 44 and みなと物流 43, so 45 - customer gives that number back.
    // For index 0, 45 % 4 = 1 is 中部, the region in the customer's own record. 担当 takes the name of
    // the user and not the id.
    latest = orders_.AddRecord(
        order.seller, when,
        {{"件名", Text(order.subject)},
         {"顧客名", Text(kRegulars[order.customer])},
         {"地域", Text(kRegions[(45 - order.customer) % std::size(kRegions)])},
         {"状況", Text(order.state)},
         {"担当", company_.GetUserName(order.seller)},
         {"単価", order.price},
         {"数量", order.count},
         {"受付日時", HDateTime(company_.Day(order.days), HTime(10, 15))},
         {"納期", company_.Day(order.due)},
         {"搬入時刻", HTime(13, 0)},
         {"作業時間 _Hour", 2},
         {"作業時間 _Minute", 30},
         {"注文書", orders_.Upload(order.seller, when, Text("注文書.txt"), order.subject)},
         {"価格表", price_list},
         {"値引きの上限", company_.Secret("5%まで")}});
  }
  // This order was entered the same day at 10:30, so an edit at 15:00 falls after it.
  orders_.EditRecord("jiro", {-1, 15}, latest, {{"単価", 4500000}});
  // Last, or entering the orders would have sent mail.
  orders_.Design(
      [&] { SetFlag(*orders_.GetRoot().GetObject(dbapp::kNotificationKey), "Exec", true); });
}

}  // namespace

void AddSalesLibraries(const Company& company, uint32_t folder) {
  Sales sales(company, folder);
  sales.DesignCustomers();
  sales.EnterCustomers();
  sales.DesignOrders();
  sales.EnterOrders();
}

}  // namespace sample
