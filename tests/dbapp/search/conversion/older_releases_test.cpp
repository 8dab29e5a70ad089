// A company's library is taken back to each older release and converted. Everybody must then be
// able to do what he could before, and see what he saw.
#include "older_releases.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/core/records/search_result.h"
#include "dbapp/schema/catalogue/templates.h"
#include "dbapp/schema/display/customize.h"
#include "dbapp/schema/exchange/mail_record.h"
#include "dbapp/schema/formats/view_format.h"
#include "dbapp/schema/forms/form_view.h"
#include "dbapp/schema/forms/form_view_changes.h"
#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/schema/test_library.h"
#include "dbapp/schema/unreached/feed.h"
#include "dbapp/schema/views/defaults.h"
#include "dbapp/schema/views/format_lookups.h"
#include "dbapp/schema/views/scripts.h"
#include "dbapp/schema/views/view.h"
#include "dbapp/schema/views/view_changes.h"
#include "older_objects.h"
#include "older_site.h"

namespace older {
namespace {

using test_library::Form;

// A library in the present format, made as its designer would, with all that a release could hold.
class Orders {
 public:
  // Each Edit is a request of its own, and the order counts. The fields come first because
  // records, views and rules name them by id. AddViews must run before GrantRights, which needs
  // query_ and the default view.
  Orders(const Site& site, Release release) : site_(site) {
    site.Edit([&] { id_ = test_library::MakeLibrary(), AddFields(); });
    site.Edit([&] { AddRecords(), AddViews(), AddEventRules(), GrantRights(release); });
    if (release >= Release::k4) site.Edit([&] { AddValueRules(), AddChoices(); });
    if (release >= Release::k6) site.Edit([&] { AddExchange(); });
    site.Edit([&] { GetOrCreateTemplates().CreateFromLibrary(id_, {.name = "Order form"}); });
  }

  uint32_t GetId() const { return id_; }

 private:
  HTarget& Root() const { return GetLibraryRoot(id_); }
  HDBField& Field(uint32_t id) const { return dbapp::GetField(Root(), id); }

  void AddFields() {
    item_ = CreateField(id_, Form("Type=String&Name=Item"));
    price_ = CreateField(id_, Form("Type=Number&Name=Price&Comma=1&Minus=2&Sort=1"));
    due_ = CreateField(id_, Form("Type=Date&Name=Due&ViewFormat=Short"));
    paid_ = CreateField(id_, Form("Type=Boolean&Name=Paid"));
    const uint32_t clerk = CreateField(id_, Form("Type=User&Name=Clerk"));
    PutItems(Field(clerk), "UIDs", {site_.taro, site_.hanako, site_.board});
  }

  // Two records share an item and differ in price. The query for "Paper" leaves 300 and 120 of the
  // three, and their order shows whether the sort key and its direction are still right.
  void AddRecords() const {
    test_library::AddRecord(id_, {{item_, "Paper"}, {price_, 300.0}});
    test_library::AddRecord(id_, {{item_, "Ink"}, {price_, -50.0}});
    test_library::AddRecord(id_, {{item_, "Paper"}, {price_, 120.0}});
  }

  uint32_t AddView(const char* name, const Ids& columns) const {
    const uint32_t id = CreateLibraryView(id_, name);
    HDBView& view = GetLibraryView(Root(), id);
    for (const uint32_t column : columns) {
      AddViewColumn(Root(), view, column);
      SetFieldNameFormat(GetOrCreateFieldFormat(view, column), {.no_wrap = true});
    }
    return id;
  }

  void AddViews() {
    const uint32_t view = AddView("Overview", {item_, price_, due_});
    // This is the rule that the conversion makes when an older format says Red=1: the same name,
    // LT against 0, and #ff0000. That switch could not tell a rule with another name or colour,
    // which would come back changed.
    GetOrCreateViewFieldConditionFormatsById(id_, view, price_)
        .AddNew()
        .CopyFrom({.name = "マイナスは赤字にする",
                   .field = price_,
                   .value = 0,
                   .operator_name = "LT",
                   .color = "#ff0000"});
    const uint32_t form_view = CreateFormView(id_, "Entry");
    AddFormViewFields(id_, form_view, Ids{item_, price_, paid_});
    HObject& query = Append(GetOrCreateLibraryQueries(id_), {{"Name", "Paper"}}, "DBQuery");
    Put(RequireClass<HDBQuery>(&query).AddCondition(1), "",
        {{"FID", item_}, {"Expr", "EQ"}, {"Text", "Paper"}});
    query_ = query.GetOID();
    GetOrCreateDefaultOf(Root()).SetEntry(
        "",
        {.sort_key = price_, .reverse = 1, .view = view, .form_view = form_view, .query = query_});
    Put(GetOrCreateCustomize(Root()), "", {{"TotalCount", "on"}});
  }

  void AddRule(const char* name, const NotificationRuleSettings& settings) const {
    HDBNotificationCondition& rule = GetOrCreateLibraryNotificationConditions(Root()).AddNew();
    rule.CopyFrom(settings);
    rule.SetName(name);
  }

  // The names and the subject are those that the conversion gives when it turns the AddRecord and
  // DeleteRecord switches into rules. Both rules share one mail block, because the older settings
  // had one list of addresses, one footer and one list of fields for all their switches.
  void AddEventRules() const {
    NotificationRuleSettings::Mail mail = {.users = {site_.taro, site_.hanako},
                                           .addresses = {"desk@example.org"},
                                           .subject = "[Plexon] %L - %E",
                                           .footer = "The orders desk",
                                           .tells_event = true,
                                           .has_record = true,
                                           .fields = {price_, item_}};
    AddRule("レコード追加", {.type = NotificationRuleType::kAdded, .mail = mail});
    // The conversion makes the rule for deleted records without the record, even where the Record
    // switch is on, so the rule here has none either.
    mail.has_record = false;
    AddRule("レコード削除", {.type = NotificationRuleType::kDeleted, .mail = mail});
  }

  // The masks on the library and its fields are 1, 3, 7 and 15, which the oldest format can store
  // as the codes 10, 20, 30 and 100. On a field the code 100 becomes 3, not 15, so the lists of
  // fields go no higher than 3.
  void GrantRights(Release release) const {
    const Site& s = site_;
    SetAccessFromValues(GetOrCreateDBAccess(Root()),
                        Form("%lu=15&%lu=7&%lu=3&%lu=1", s.boss, s.sales, s.hanako, s.board));
    SetAccessFromValues(GetOrCreateDBAccess(Field(price_)), Form("All=1&%lu=3", s.taro));
    SetAccessFromValues(GetOrCreateDBAccess(Field(due_)), Form("%lu=1&%lu=3", s.board, s.boss));
    SetAccessFromValues(GetOrCreateDBAccess(*GetLibraryQueries(id_)->FindQuery(query_)),
                        Form("%lu=15", s.sales));
    SetAccessFromValues(GetOrCreateDBAccess(GetLibraryView(Root(), GetDefaultViewID(id_))),
                        Form("%lu=15&%lu=15", s.boss, s.hanako));
    SetAccessFromValues(GetOrCreateDBAccess(*GetLibraryFolder(id_)),
                        Form("%lu=15&%lu=15", s.boss, s.board));
    // Version 3 knows fewer of these rights. The conversion from there turns 15 into 31 and gives
    // 32 to everybody, and this list already has the shape that comes of it.
    SetAccessFromValues(GetOrCreateAdvancedAccess(Root()),
                        Form("All=32&%lu=31&%lu=31", s.hanako, s.sales));
    // The conversion from version 3 gives a create list of All=3, so before k4 no other list could
    // be expected back. From k4 on, boss and Sales have different rights, which must survive.
    SetAccessFromValues(GetOrCreateDBCreateAccess(), release < Release::k4
                                                         ? Form("All=3")
                                                         : Form("%lu=3&%lu=2", s.boss, s.sales));
  }

  // The tests are those that the conversion derives for rules stored without one: EQ for a text,
  // ON for a ticked box and NO for an empty one. The two rules on the box carry no value, as the
  // conversion clears it.
  void AddValueRules() const {
    const auto add = [&](const char* name, uint32_t field, const char* test, const HValue& value) {
      AddRule(name, {.type = NotificationRuleType::kValue,
                     .field = HValue(field).GetString(),
                     .value = value,
                     .operator_name = test,
                     .mail = {{.users = {site_.jiro}, .subject = name}}});
    };
    add("Ink", item_, "EQ", "Ink");
    add("Paid", paid_, "ON", {});
    add("Unpaid", paid_, "NO", {});
  }

  // More views and form views, and defaults for some.
  void AddChoices() const {
    const uint32_t view = AddView("Items", {paid_, item_});
    const uint32_t form_view = CreateFormView(id_, "Short");
    SetAccessFromValues(GetOrCreateDBAccess(GetLibraryFormView(Root(), form_view)),
                        Form("%lu=15", site_.board));
    HDBDefault& defaults = GetOrCreateDefaultOf(Root());
    // taro is in Board, so he has an entry of his own beside that of his group. hanako has only
    // the group's, and jiro and boss have neither. Mixed-up ids thus change what somebody sees.
    const auto set = [&](uint32_t id, const LibraryDefaults& values) {
      defaults.GetOrCreateMapEntry(id);
      defaults.SetEntry(HValue(id).GetString(), values);
    };
    set(site_.taro, {.view = view, .query = query_});
    set(site_.board, {.sort_key = price_, .view = view, .form_view = form_view});
    AddLibraryScript(id_, {.name = "All items", .view = view});
    AddLibraryScript(id_, {.name = "Paper", .query = query_});
  }

  void AddExchange() const {
    const Site& s = site_;
    HDBAllAccess& lists = GetOrCreateAllAccess(Root());
    SetAccessFromValues(lists.GetOrCreateQueryAccess(), Form("%lu=15&%lu=15", s.boss, s.board));
    SetAccessFromValues(lists.GetOrCreateViewAccess(), Form("%lu=15", s.taro));
    SetAccessFromValues(lists.GetOrCreateFieldLayoutAccess(), Form("%lu=15", s.hanako));
    SetAccessFromValues(GetOrCreateDBAccess(Put(Root(), "RecordCommentConfig")),
                        Form("All=1&%lu=3", s.sales));
    HDBFeed& feed = GetOrCreateFeeds(Root()).AddNew();
    feed.SetName("News");
    SetAccessFromValues(GetOrCreateDBAccess(feed), Form("%lu=15", s.hanako));
    HDBMailRecordConf& mail = GetOrCreateLibraryMailRecordConf(Root());
    mail.AddAdmittedUser(s.taro);
    mail.AddAdmittedAddress("shop@example.org");
  }

  const Site& site_;
  uint32_t id_ = 0;
  uint32_t item_ = 0;
  uint32_t price_ = 0;
  uint32_t due_ = 0;
  uint32_t paid_ = 0;
  uint32_t query_ = 0;
};

// What is known of an installation, each fact under its topic. Views and form views may get new
// ids, so parts are told by their names.
using Facts = std::map<std::string, std::string>;

std::string NameOf(HObject* list, uint32_t id) {
  // "lost" tells an id that points to no member from the 0 that stands for no choice, so a
  // dangling default cannot pass for a missing one.
  HObject* part = FindMember<HObject>(list, id);
  return part ? Text(*part, "Name") : id != 0 ? "lost" : "none";
}

// The single rights, as a mask, that the visitor has by a list.
std::string TellRights(HObject* object, int32_t known) {
  // The cast gives null both for a missing object and for one of another class, so callers may
  // pass what they found without a check.
  auto* list = dynamic_cast<HDBBaseAccess*>(object);
  if (!list) return "no list";
  int32_t rights = 0;
  // Asks for one bit at a time. With known = 3, as for the create list, it asks for 1 and 2, and a
  // visitor who is denied only 2 gets "1".
  for (int32_t right = 1; right <= known; right *= 2) rights |= list->IsDenied(right) ? 0 : right;
  return std::to_string(rights);
}

// The topic is a prefix that keeps visitors apart, and the template from the library. Parts of one
// list need different names, since a second part of the same name would overwrite the fact of the
// first.
void NoteRightsOfParts(Facts& facts, const std::string& topic, HTarget& root) {
  for (const char* path : {"Access", "AllAccess/Query", "AllAccess/View", "AllAccess/FieldLayout",
                           "RecordCommentConfig/Access"}) {
    facts[topic + path] = TellRights(Find(root, path), HDBRights::kFull);
  }
  facts[topic + "advanced"] = TellRights(GetAdvancedAccess(root), HDBRights::kAllAdvanced);
  for (const char* list : {"Fields", "Queries", "Views", "FormViews", "Feeds"}) {
    for (HObject* part : Members(root.GetObject(list))) {
      facts[topic + list + " " + Text(*part, "Name")] =
          TellRights(GetDBAccess(*part), HDBRights::kFull);
    }
  }
}

HTarget& GetTemplateRoot() {
  return RequireClass<HDBTemplate>(GetTemplates()->GetHead()).OpenInner(LibraryMode::kRead);
}

void NoteRights(Facts& facts, const std::string& who, uint32_t library) {
  // Adds one letter for each right, so a visitor with only rights 1 and 2 reads "yynn". The text
  // has to start empty, which holds because CollectFacts begins with new facts and takes each
  // account once.
  for (const int32_t right : {1, 2, 4, 8}) {
    facts[who + "record"] += dbapp::HasAccessToRecord(right, library, 1, 0) ? 'y' : 'n';
  }
  facts[who + "design"] = HasEditAccessById(library) ? "y" : "n";
  facts[who + "folder"] = TellRights(GetDBAccess(*GetLibraryFolder(library)), HDBRights::kFull);
  facts[who + "create"] = TellRights(GetDBCreateAccess(), 3);
  NoteRightsOfParts(facts, who, GetLibraryRoot(library, LibraryMode::kAsOpen));
  NoteRightsOfParts(facts, who + "template ", GetTemplateRoot());
}

// The getters are given the library alone, so the answer is that of the visitor in whose request
// this runs. One who gets the whole general default reads "Overview, Entry, Paper, Price
// reversed".
void NoteDefaults(Facts& facts, const std::string& who, uint32_t library) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  const uint32_t query = GetDefaultQueryID(library);
  const HValue sort_key = GetDefaultSortKey(library);
  facts[who + "default"] = NameOf(GetLibraryViews(library), GetDefaultViewID(library)) + ", " +
                           NameOf(GetFormViewsOf(root), GetDefaultFormViewID(library)) + ", " +
                           NameOf(GetLibraryQueries(library), query) + ", " +
                           NameOf(root.GetObject("Fields"), sort_key.GetDWord()) +
                           (GetDefaultReverse(library) != 0 ? " reversed" : "");
  HObject* list =
      BuildRecordRowSet(library, {.order = {sort_key, GetDefaultReverse(library) != 0},
                                  .query = FindMember<HObject>(GetLibraryQueries(library), query)});
  facts[who + "list"] = testing::PrintToString(test_library::ListPage(list));
}

void NoteViews(Facts& facts, HTarget& root) {
  for (HDBView* view : GetLibraryViewsOf(root)->ListParts()) {
    std::string& columns = facts["view " + Text(*view, "Name")];
    for (const uint32_t id : ListIds(view->GetObject("FIDs"))) {
      columns += NameOf(root.GetObject("Fields"), id);
      HObject& format = GetOrCreateFieldFormat(*view, id);
      columns += " (" + Show(&format) + ") " + Text(Put(format, "FieldName"), "NoWrap") + " ";
      for (auto* rule : ListMembers<HDBConditionFormat>(format.GetObject("Conditions"))) {
        // FID is noted as a number, as are the fields of form views and rules. Unlike views,
        // fields must therefore keep their ids.
        for (const char* key : {"Name", "FID", "Value", "Expr", "Color"}) {
          columns += Text(*rule, key) + " ";
        }
      }
    }
  }
  for (HDBFormView* form_view : Require(GetFormViewsOf(root)).ListParts()) {
    std::string& items = facts["form view " + Text(*form_view, "Name")] = Show(*form_view, "FIDs");
    for (const char* item : HDBFormView::kBuiltinItems) {
      if (HasFlag(*form_view, item)) items += std::string(" ") + item;
    }
  }
  for (auto* script : ListMembers<HDBScript>(GetScriptsOf(root))) {
    facts["script " + Text(*script, "Name")] =
        NameOf(GetLibraryViewsOf(root), script->GetViewID()) + ", " +
        NameOf(GetLibraryQueriesOf(root), script->GetQueryID());
  }
}

void NoteNotices(Facts& facts, HTarget& root) {
  for (auto* rule : Require(GetLibraryNotificationConditions(root)).ListParts()) {
    std::string& mail = facts["rule " + Text(*rule, "Name")];
    for (const char* key : {"Type", "FID", "Expr", "Value", "Subject", "Footer"}) {
      mail += Text(*rule, key) + "|";
    }
    for (const bool on : {rule->IsValid(), rule->GetEvent(), rule->GetURL(), rule->GetRecord()}) {
      mail += on ? 'y' : 'n';
    }
    mail += "|" + Show(*rule, "FIDs") + "|";
    // Notes the addresses that mail would go to, and not the stored ids. A user id that is mapped
    // to somebody else then shows as that person's address.
    MailRecipients recipients;
    HDBStringBinarySearchTree seen(HDBStringBinarySearchTree::Repeats::kRefuse);
    rule->CollectMailAddresses(rule->ListMailUsers(0, 0), recipients, seen);
    for (const HString& address : recipients.addresses) mail += (" " + address).GetText();
  }
}

void NoteDesign(Facts& facts, HTarget& root) {
  for (HObject* field : Members(root.GetObject("Fields"))) {
    facts["field " + Text(*field, "Name")] = Show(field) + " offers " + Show(*field, "UIDs");
  }
  facts["customize"] = Show(root, "Customize") + " menus " + Show(root, "Customize/Menus");
  facts["admitted"] = testing::PrintToString(ShowMembers(Find(root, "MailRecord/Admitted")));
  NoteViews(facts, root);
  NoteNotices(facts, root);
}

Facts CollectFacts(const Site& site, uint32_t library) {
  Facts facts;
  for (const std::string account : {"boss", "taro", "hanako", "jiro", ""}) {
    site.Get(account, [&] {
      NoteRights(facts, account + ": ", library);
      NoteDefaults(facts, account + ": ", library);
    });
  }
  site.Get("boss", [&] { NoteDesign(facts, GetLibraryRoot(library, LibraryMode::kRead)); });
  return facts;
}

// Takes a copy because operator[] adds an empty fact for each topic that is missing. After the
// loop the copy holds every expected topic, so a different size can only mean topics that were not
// there before.
void ExpectSameFacts(Facts actual, const Facts& expected) {
  for (const auto& [topic, fact] : expected) EXPECT_EQ(actual[topic], fact) << topic;
  EXPECT_EQ(actual.size(), expected.size());
}

// Everybody had the id that somebody else has now, so that an id which is mapped twice, or not at
// all, gives rights to the wrong one.
OlderIds WriteOwnUsers(const Site& site) {
  // The ids run in a chain: boss had taro's id, taro had hanako's, hanako that of the group Sales,
  // and jiro that of boss. If the conversion replaced taro's id by that of boss and then mapped
  // the result again, jiro would get what belongs to boss.
  const std::vector<Member> members = {
      {site.taro, "boss"}, {site.hanako, "taro"},       {site.sales, "hanako"},
      {site.boss, "jiro"}, {site.board, "Sales", true}, {site.board + 50, "Board", true}};
  site.WriteUserStore(members);
  OlderIds ids;
  for (const auto& [id, name, is_group] : members) {
    ids[is_group ? site.GetGroupId(name) : site.GetUserId(name)] = id;
  }
  return ids;
}

class OlderRelease : public testing::TestWithParam<Release> {
 protected:
  void ExpectAllAsBefore(Connection connection, const OlderIds& ids = {}) {
    site_.Edit([&] { TakeBackTo(GetParam(), ids); });
    site_.Connect(connection);
    // Has to follow the requests above, as it takes boss out of the groupware's store. The
    // conversion brings him back for the requests below.
    if (connection == Connection::kAloneInNewer) site_.MoveUsersToOwnStore();
    site_.ConvertSoundly();

    ExpectSameFacts(CollectFacts(site_, library_), before_);
    site_.Get("boss", [&] {
      for (HTarget* root : {&GetDBStore(), &GetLibraryRoot(library_), &GetTemplateRoot()}) {
        EXPECT_EQ(Text(*root, "Version"), "9.0");
      }
    });
  }

  // The order of these members counts, as they are initialized from top to bottom: the library
  // needs the site, and the facts need both. The facts are collected before the test body takes
  // the data back.
  const Site site_;
  const uint32_t library_ = Orders(site_, GetParam()).GetId();
  const Facts before_ = CollectFacts(site_, library_);
};

TEST_P(OlderRelease, ComesBackAsItWasWithTheGroupwaresUsers) {
  ExpectAllAsBefore(Connection::kShared);
}

TEST_P(OlderRelease, ComesBackAsItWasWithItsOwnUsersUnderOverlappingIds) {
  ExpectAllAsBefore(Connection::kAlone, WriteOwnUsers(site_));
}

// No ids are given, because the store of own users is a copy of the present users and groups with
// the ids they have.
TEST_P(OlderRelease, ComesBackAsItWasWhenItsUsersReplaceTheGroupwares) {
  ExpectAllAsBefore(Connection::kAloneInNewer);
}

std::string NameRelease(const testing::TestParamInfo<Release>& info) {
  std::string name = GetVersionText(info.param);
  // Names of tests may hold only letters, digits and underscores, so the dot of a version such as
  // "5.1" has to go.
  std::ranges::replace(name, '.', '_');
  return name.empty() ? "Lumbrix" : "Zelto" + name;
}

INSTANTIATE_TEST_SUITE_P(Each, OlderRelease,
                         testing::Values(Release::kLumbrix, Release::k3, Release::k4, Release::k5,
                                         Release::k51, Release::k6, Release::k61, Release::k7,
                                         Release::k8),
                         NameRelease);

}  // namespace
}  // namespace older
