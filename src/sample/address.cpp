/*
 * Fills the address books of the sample company by driving the application's own import, draft and
 * query functions. The input travels through the request's global arguments and uploads: each step
 * puts values there and then calls the function that reads them. The administrator's step comes
 * first, because it creates the items and books whose ids the later steps use. Three tables are
 * then imported as different users at different past moments. The drafted persons and the queries
 * follow, since they refer to companies, persons and items that must exist by then.
 */
#include <span>
#include <stdexcept>
#include <vector>

#include "apps/address/books.h"
#include "apps/address/card_keys.h"
#include "apps/address/cards.h"
#include "apps/address/editing/drafts.h"
#include "apps/address/editing/import_rows.h"
#include "apps/address/editing/persons.h"
#include "apps/address/items.h"
#include "apps/address/mail_index.h"
#include "apps/address/personal/groups.h"
#include "apps/address/queries.h"
#include "apps/objects/access.h"
#include "apps/users/membership.h"
#include "foundation/values/search_condition.h"
#include "sample/pictures.h"
#include "sample/sample.h"
#include "server/arguments.h"
#include "server/uploads.h"

namespace sample {

namespace {

using namespace AddressLogic;

// One row of a company table. An empty section means that there is none. The domain is a bare
// label, from which the import builds both the web address of the company and the mail addresses
// of its contacts.
struct Customer {
  const char* name;
  const char* section;
  const char* reading;
  const char* zip;
  const char* place;
  const char* domain;
  // Every trade in the tables is also a line of the menu that AddAddressBook defines; a new one
  // belongs in both places.
  const char* trade;
  // The account of the user in charge.
  const char* in_charge = nullptr;
};

// They get the codes from 00001 on.
constexpr Customer kCustomers[] = {
    {"株式会社朝日商事", "購買部", "あさひしょうじ", "100-0005", "東京都千代田区丸の内1-2-3",
     "asahi-shoji", "商社", "taro"},
    {"北斗精機株式会社", "生産技術課", "ほくとせいき", "210-0006", "神奈川県川崎市川崎区砂子2-4-1",
     "hokuto-seiki", "製造", "taro"},
    {"株式会社みなと物流", "情報システム部", "みなとぶつりゅう", "231-0002",
     "神奈川県横浜市中区海岸通3-9", "minato-logi", "運輸", "taro"},
    {"さくら食品株式会社", "総務部", "さくらしょくひん", "330-0854",
     "埼玉県さいたま市大宮区桜木町1-7-5", "sakura-foods", "製造", "jiro"},
    {"株式会社浪速電機", "営業企画室", "なにわでんき", "541-0041", "大阪府大阪市中央区北浜2-1-10",
     "naniwa-denki", "製造", "misaki"},
    {"有限会社朝霧印刷", "", "あさぎりいんさつ", "112-0002", "東京都文京区小石川4-8-2", "asagiri",
     "サービス", "hanako"},
    {"株式会社泉建設", "工事部", "いずみけんせつ", "980-0811", "宮城県仙台市青葉区一番町2-5-1",
     "izumi-kensetsu", "建設"},
    {"大江戸リース株式会社", "法人部", "おおえどりーす", "103-0027", "東京都中央区日本橋3-6-2",
     "oedo-lease", "サービス"},
    {"株式会社楓システムズ", "", "かえでしすてむず", "141-0032", "東京都品川区大崎1-11-1",
     "kaede-sys", "サービス", "jiro"},
    {"北山工業株式会社", "資材課", "きたやまこうぎょう", "460-0003", "愛知県名古屋市中区錦2-9-14",
     "kitayama", "製造"},
    {"株式会社小春堂", "", "こはるどう", "604-8005", "京都府京都市中京区河原町通三条1-4",
     "koharudo", "小売", "misaki"},
    {"信濃運輸株式会社", "配車センター", "しなのうんゆ", "380-0823", "長野県長野市南千歳1-12-7",
     "shinano-unyu", "運輸"},
    {"株式会社瀬戸内貿易", "輸入部", "せとうちぼうえき", "650-0024", "兵庫県神戸市中央区海岸通5-2",
     "setouchi", "商社", "misaki"},
    {"高砂化学株式会社", "研究所", "たかさごかがく", "305-0047", "茨城県つくば市千現2-1-6",
     "takasago-chem", "製造"},
    {"株式会社つばさ旅行", "法人営業部", "つばさりょこう", "160-0023", "東京都新宿区西新宿6-3-1",
     "tsubasa", "サービス", "hanako"},
    {"野ばら薬局株式会社", "", "のばらやっきょく", "260-0013", "千葉県千葉市中央区中央3-10-4",
     "nobara", "小売"},
    {"株式会社富士見硝子", "品質管理部", "ふじみがらす", "420-0852", "静岡県静岡市葵区紺屋町8-12",
     "fujimi-glass", "製造", "taro"},
    {"丸和家具株式会社", "", "まるわかぐ", "831-0016", "福岡県大川市酒見221", "maruwa", "小売"},
    {"大和屋酒造株式会社", "", "やまとやしゅぞう", "630-8301", "奈良県奈良市高畑町915", "yamatoya",
     "製造"},
    {"合同会社りんどう企画", "", "りんどうきかく", "860-0805", "熊本県熊本市中央区桜町3-1", "rindo",
     "サービス"},
    {"株式会社若葉ホーム", "設計部", "わかばほーむ", "060-0002", "北海道札幌市中央区北二条西4-1",
     "wakaba-home", "建設"},
    {"Bluebird Trading株式会社", "Tokyo Office", "Bluebird Trading", "106-0032",
     "東京都港区六本木3-2-1", "bluebird", "商社", "jiro"},
    {"Northwind Labs合同会社", "", "Northwind Labs", "150-0002", "東京都渋谷区渋谷2-21-1",
     "northwind-labs", "サービス"},
};

// These go into a book of their own, which everybody may read.
constexpr Customer kSuppliers[] = {
    {"株式会社彩デザイン", "", "いろどりでざいん", "150-0001", "東京都渋谷区神宮前5-7-2", "irodori",
     "サービス", "ken"},
    {"テクノ常盤株式会社", "検証センター", "てくのときわ", "222-0033",
     "神奈川県横浜市港北区新横浜2-3-8", "tokiwa", "サービス", "yuko"},
};

// These are imported with Company::Secret as their wording, into a book that only its two writers
// get rights to.
constexpr Customer kProspects[] = {
    {"株式会社銀嶺ホールディングス", "経営企画室", "ぎんれいほーるでぃんぐす", "100-0004",
     "東京都千代田区大手町1-1-1", "ginrei", "商社", "taro"},
};

// A person of one of the companies above. The company is named by its position, so a row inserted
// in the middle of a company table makes all contacts of later rows point to the wrong company.
// New companies are best added at the end.
struct Contact {
  // His company's place in its table.
  size_t customer;
  const char* last_name;
  const char* first_name;
  const char* last_reading;
  const char* first_reading;
  const char* post;
  // What stands before the at sign; empty for a person without a mail address.
  const char* mailbox;
};

// Customers 17 and 19 have no contact here, so there are companies without persons too.
constexpr Contact kContacts[] = {
    {0, "井上", "直樹", "いのうえ", "なおき", "主任", "inoue"},
    {0, "小林", "恵", "こばやし", "めぐみ", "", "kobayashi"},
    {1, "加藤", "浩二", "かとう", "こうじ", "課長", "kato"},
    {1, "中村", "翔", "なかむら", "しょう", "", "nakamura"},
    {2, "渡辺", "由美", "わたなべ", "ゆみ", "部長", "watanabe"},
    {2, "木村", "拓真", "きむら", "たくま", "係長", "kimura"},
    {3, "斎藤", "明子", "さいとう", "あきこ", "課長", "saito"},
    {4, "松本", "大輔", "まつもと", "だいすけ", "室長", "matsumoto"},
    {4, "上田", "彩", "うえだ", "あや", "", "ueda"},
    {5, "朝霧", "源一", "あさぎり", "げんいち", "代表取締役", ""},
    {6, "遠藤", "隆", "えんどう", "たかし", "現場監督", ""},
    {7, "岡田", "真理", "おかだ", "まり", "", "okada"},
    {8, "清水", "亮", "しみず", "りょう", "取締役", "shimizu"},
    {9, "近藤", "修", "こんどう", "おさむ", "課長", "kondo"},
    {10, "藤原", "千代", "ふじわら", "ちよ", "店主", ""},
    {11, "竹内", "剛", "たけうち", "つよし", "センター長", "takeuchi"},
    {12, "長谷川", "玲奈", "はせがわ", "れいな", "", "hasegawa"},
    {13, "森", "俊介", "もり", "しゅんすけ", "主任研究員", "mori"},
    {14, "吉田", "優", "よしだ", "ゆう", "", "yoshida"},
    {15, "野口", "薫", "のぐち", "かおる", "薬局長", "noguchi"},
    {16, "杉山", "徹", "すぎやま", "とおる", "部長", "sugiyama"},
    {18, "山口", "宗一郎", "やまぐち", "そういちろう", "杜氏", ""},
    {20, "和田", "健太", "わだ", "けんた", "一級建築士", "wada"},
    {21, "Miller", "Anna", "Miller", "Anna", "Sales Manager", "anna.miller"},
    {22, "Chen", "David", "Chen", "David", "CTO", "dchen"},
};
constexpr Contact kSupplierContacts[] = {
    {0, "石川", "さやか", "いしかわ", "さやか", "デザイナー", "ishikawa"},
    {1, "原田", "学", "はらだ", "まなぶ", "リーダー", "harada"},
};
constexpr Contact kProspectContacts[] = {
    {0, "桐生", "貴之", "きりゅう", "たかゆき", "執行役員", "kiryu"}};

using Wording = HString (Company::*)(std::string_view) const;

// Cards that are imported together.
struct Table {
  // 0 is the book that needs no AddBookFor; the others come from there.
  uint32_t book_id;
  std::span<const Customer> customers;
  std::span<const Contact> contacts;
  // Makes the texts of the whole table either Text, unless told otherwise, or Secret.
  Wording word = &Company::Text;
};

// Joins the arguments and the uploads of the current request, so both must be filled in before the
// call.
CardForm GetForm() { return {HCGIArgs::GetInstance(), &HMultiPart::GetInstance()}; }

// Rights are keyed by the id of a user or group and uploads by the id of an item, in both cases as
// text.
HString GetFieldName(uint32_t id) { return HValue(id).GetString(); }

// Appends the thirteen columns of a company. The row has no headings, so a column counts by its
// place: a missing value must still leave an empty one, or all that follow would shift. Company
// rows and person rows both use this, which keeps the two alike for the same company.
void AddCompanyColumns(const Company& company, const Table& table, size_t index, HStringList& row) {
  const Customer& customer = table.customers[index];
  const auto word = [&](std::string_view text) {
    // An empty text skips the wording function, so a missing section stays empty whatever that
    // function adds to a text.
    return text.empty() ? HString() : (company.*table.word)(text);
  };
  // Two digits for the book and two for the row: customer 3 of book 0 gets a number that ends in
  // 0003. The remainder keeps the book part at two digits when ids grow beyond 99.
  const HString tel =
      HString::Formatted("03-5551-%02d%02d", table.book_id % 100, static_cast<int>(index));
  // Only the first company of book 0 has a way to get there, with its duration and fare; for the
  // others these three columns stay empty.
  const bool has_route = index == 0 && table.book_id == 0;
  // The column takes the user's name, not the account. It stays empty both when nobody is in
  // charge and when the user is not found.
  HObject* user = customer.in_charge ? users::FindUser(company.User(customer.in_charge)) : nullptr;
  const HString in_charge = user ? user->GetProperty("Name").GetString() : HString();
  for (const HString& column :
       {HString(), word(customer.name), word(customer.section), HString(customer.reading),
        HString(customer.zip), word(customer.place),
        word(has_route ? "東京駅 丸の内北口から徒歩5分" : ""), HString(has_route ? "25分" : ""),
        HString(has_route ? "210円" : ""), tel,
        HString::Formatted("https://www.%s.example/", customer.domain), HString(customer.trade),
        in_charge}) {
    row.AddTail(column);
  }
}

// The import functions answer 0 for a row they have taken. Any other answer becomes an exception,
// so a refused row does not go unnoticed.
void RequireImported(int32_t result) {
  if (result != 0) throw std::runtime_error("an address was refused: " + std::to_string(result));
}

// Imports one table into its book: first all companies, then the persons, each with the columns of
// his company behind his own. It runs as whatever user the caller acts for.
void Import(const Company& company, const Table& table) {
  AddArguments({{"BID", table.book_id}, {"UseBizTool", 1}, {"Available", "Report"}});
  AddLegalForms(HCGIArgs::GetInstance());
  // Points to the request's arguments themselves, which are set once above and serve every row of
  // both loops.
  const HProperties* options = &HCGIArgs::GetInstance();
  for (size_t index = 0; index < table.customers.size(); ++index) {
    HStringList row;
    AddCompanyColumns(company, table, index, row);
    RequireImported(ImportCompanyRow(row, options));
  }
  // Counts through the whole table and not for each company, so no two contacts of a table share a
  // number. It is raised before use: the first contact of book 0 ends in 0001, the last of the 25
  // in 0025.
  int extension = 0;
  for (const Contact& contact : table.contacts) {
    // The mail address is put together from the contact's mailbox and the domain of his company;
    // AddDraftedPersons later finds two persons by the result.
    const char* domain = table.customers[contact.customer].domain;
    HStringList row;
    for (const HString& column :
         {(company.*table.word)(contact.last_name), HString(contact.first_name),
          HString(contact.last_reading), HString(contact.first_reading), HString(contact.post),
          HString::Formatted("090-5550-%02d%02d", table.book_id % 100, ++extension),
          *contact.mailbox ? HString::Formatted("%s@%s.example", contact.mailbox, domain)
                           : HString(),
          HString()}) {
      row.AddTail(column);
    }
    // Eight columns of the person stand before these, the last of them empty, which makes 21 in
    // all.
    AddCompanyColumns(company, table, contact.customer, row);
    RequireImported(ImportPersonRow(row, options));
  }
}

// Makes a book with one level for everybody, where 0 grants nothing, and full management for the
// writers, who may be users or groups. The rights can be set only after the book is there, since
// they are stored under its id.
uint32_t AddBookFor(const HString& name, int32_t level_of_all,
                    const std::vector<uint32_t>& writers) {
  HProperties rights;
  rights.SetValue("All", level_of_all);
  for (const uint32_t id : writers) rights.SetValue(GetFieldName(id), int32_t{kManages});
  const uint32_t book_id = AddBook(name);
  SetBookAccess(book_id, false, rights);
  return book_id;
}

// Enters a person of the first customer as a phone would: into the draft, and from there.
uint32_t EnterPerson(bool is_private) {
  // The code 00001 belongs to the first row of kCustomers, so the customers must have been
  // imported. The person's own data come from the arguments and uploads that the caller has added
  // in the same step.
  PersonDraftFromRequest(FindCompanyBySign("00001")->GetOID(), is_private, GetForm());
  return CreatePersonFromDraft(0, HCGIArgs::GetInstance());
}

// Enters one shared person with a portrait and a file, whom the user puts into a group, and then
// two private persons of different users.
void AddDraftedPersons(const Company& company, uint32_t business_card_item) {
  company.Act("taro", {.days = -20}, [&] {
    AddArguments({{"LastName", company.Text("青木")},
                  {"FirstName", "誠"},
                  {"LastYomi", "あおき"},
                  {"FirstYomi", "まこと"},
                  {"Post", company.Text("購買部長")},
                  {"Tel", "090-5550-0100"},
                  {"Mail", "aoki@asahi-shoji.example"},
                  {"Memo", company.Text("午前中は会議が多いため、連絡は14時以降に。")}});
    AddUpload("Image", "aoki.png", DrawPortrait(0x6FA287));
    // The file belongs to an item that the administrator has defined, so its field is named by the
    // item's id.
    AddUpload(GetFieldName(business_card_item), "名刺.txt", "株式会社朝日商事 購買部長 青木 誠\n");
    const uint32_t group_id = AddGroup(0, company.Secret("よく連絡する人"));
    SetPersonGroup(EnterPerson(false), group_id);
    // Both must match what Import has made of the mailbox and domain of a contact, here one of
    // customer 1 and one of customer 2. Whoever changes those tables has to change these too.
    for (const char* mail : {"kato@hokuto-seiki.example", "watanabe@minato-logi.example"}) {
      SetPersonGroup(FindPersonByMail(mail), group_id);
    }
  });
  company.Act("taro", {.days = -12}, [&] {
    AddArguments({{"LastName", company.Secret("大野")},
                  {"FirstName", "一郎"},
                  {"LastYomi", "おおの"},
                  {"FirstYomi", "いちろう"},
                  {"Tel", "090-5550-0198"},
                  {"Memo", company.Secret("大学の先輩。私用の携帯番号。")}});
    AddUpload(GetFieldName(business_card_item), "大野さん.txt", company.Secret("自宅の連絡先\n"));
    EnterPerson(true);
  });
  company.Act("hanako", {.days = -9}, [&] {
    AddArguments({{"LastName", company.Secret("菊池")},
                  {"FirstName", "舞"},
                  {"LastYomi", "きくち"},
                  {"FirstYomi", "まい"},
                  {"Mail", "kikuchi@asahi-shoji.example"}});
    EnterPerson(true);
  });
}

// Saves two searches of one user. The arguments of a condition end in its number, counted from 0,
// and condition_count says how many there are: with a count of 1 only IID0, Expr0 and Text0 are
// given.
void AddQueries(const Company& company, uint32_t trade_item) {
  company.Act("jiro", {.days = -15}, [&] {
    AddArguments(
        {{"IID0", trade_item}, {"Expr0", int32_t{HSearchCondition::kEquals}}, {"Text0", "製造"}});
    AddQuery(0, {.name = company.Text("製造業の取引先"),
                 .condition_count = 1,
                 .arguments = GetForm().arguments});
  });
  company.Act("jiro", {.days = -15}, [&] {
    // Contains instead of equals, so that a longer post such as 購買部長 is found as well as 部長
    // itself. Member is given twice, once for each user of this limited query.
    AddArguments({{"IID0", "PersonPost"},
                  {"Expr0", int32_t{HSearchCondition::kContains}},
                  {"Text0", "部長"},
                  {"Member", company.User("jiro")},
                  {"Member", company.User("taro")}});
    AddQuery(0, {.name = company.Secret("部長と面識のある会社"),
                 .condition_count = 1,
                 .is_limited = true,
                 .arguments = GetForm().arguments});
  });
}

}  // namespace

void AddAddressBook(const Company& company) {
  // Set inside the administrator's step and read by the later ones, hence declared out here.
  uint32_t trade_item = 0, business_card_item = 0, suppliers = 0, prospects = 0;
  company.Administer([&] {
    SetFieldSetting(ItemKind::kCompany, "Fax", {.disabled = true});
    // The options of the menu are separated by line ends. The import fills this item from the
    // trade of each company, and AddQueries searches by it.
    trade_item =
        AddItemDefinition(ItemKind::kCompany, {.name = company.Text("業種"),
                                               .type = "Select",
                                               .menu = "製造\n商社\n小売\n運輸\n建設\nサービス"});
    business_card_item =
        AddItemDefinition(ItemKind::kPerson, {.name = company.Text("名刺"), .type = "File"});
    suppliers = AddBookFor(company.Text("協力会社"), kReads, {company.Group("開発部")});
    // Nobody but these two gets a right to the book, and the import into it below runs as one of
    // them.
    prospects =
        AddBookFor(company.Secret("提携交渉先"), 0, {company.User("jiro"), company.User("taro")});
  });
  // The customers come first, as they are to have the codes from 00001 on.
  company.Act("jiro", {.days = -90}, [&] { Import(company, {0, kCustomers, kContacts}); });
  company.Act("yuko", {.days = -45}, [&] {
    Import(company, {suppliers, kSuppliers, kSupplierContacts});
  });
  company.Act("jiro", {.days = -25}, [&] {
    // The fourth value replaces the usual wording, so names, sections, places and last names are
    // all worded as secrets.
    Import(company, {prospects, kProspects, kProspectContacts, &Company::Secret});
  });
  AddDraftedPersons(company, business_card_item);
  AddQueries(company, trade_item);
}

}  // namespace sample
