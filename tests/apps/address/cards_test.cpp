#include "address_book_test.h"
#include "apps/address/card_keys.h"
#include "apps/address/editing/drafts.h"
#include "apps/address/editing/user_profiles.h"
#include "apps/address/mail_index.h"
#include "apps/address/personal/groups.h"
#include "apps/address/queries.h"
#include "apps/address/unreached/list_views.h"
#include "apps/address/unreached/mail_draft.h"
#include "apps/address/unreached/person_access.h"
#include "apps/users/membership.h"
#include "server/stored.h"
#include "server/system.h"
#include "support/phone.h"

namespace {

using AddressCards = AddressBookTest;

std::vector<HString> ListTexts(HObject& parent, const char* list) {
  std::vector<HString> texts;
  const HVector& values = GetOrCreateValues(parent, list);
  for (int32_t i = 0; i < values.GetCount(); ++i) texts.push_back(values.GetAt(i).GetString());
  return texts;
}

TEST(AddressKeys, ANameLosesItsWidthItsCaseAndOneLegalForm) {
  const HProperties words =
      MakeArguments({{"PrefixSuffix", "株式会社"}, {"prefixsuffix", "inc."}, {"Prefix", "the"}});
  for (const auto& [name, expected] : {std::pair{"ＡＢｃ１２　Co！", "abc12 co！"},
                                       {"株式会社　朝日", "朝日"},
                                       {"The Acme Inc.", "acme"},
                                       {"株式会社朝日 Inc.", "朝日 inc."},
                                       {"株式会社", "株式会社"},
                                       {"The", "the"},
                                       {"", ""}}) {
    HString key;
    EXPECT_EQ(MakeNameKey(name, words, true, key), *expected != '\0');
    EXPECT_EQ(key, expected);
  }
}

TEST(AddressKeys, ShortLegalFormsCountAsLongOnes) {
  HProperties words;
  AddLegalForms(words);
  for (const char* name :
       {"株式会社朝日", "㈱朝日", "（株）朝日", "朝日(有)", "朝日　㈲", "(同)朝日"}) {
    HString key;
    EXPECT_TRUE(MakeNameKey(name, words, true, key));
    EXPECT_EQ(key, "朝日") << name;
  }
}

TEST_F(AddressCards, AreFiledAnewWithoutShortLegalForms) {
  // As they were filed by releases that knew only the long ones.
  const auto [short_form, plain] = site.Post("taro", [] {
    return std::pair{AddCompany("㈱朝日", "あ"), AddCompany("Acme", "あ")};
  });
  const auto find = [&](const char* name) {
    return site.Post("taro", [name] {
      HProperties words;
      AddLegalForms(words);
      return FindCompanyByName(0, name, "", words);
    });
  };
  EXPECT_EQ(find("㈱朝日"), 0u);
  site.UpgradeFrom(10);
  EXPECT_EQ(find("㈱朝日"), short_form);
  EXPECT_EQ(find("Acme"), plain);
}

TEST_F(AddressCards, TellNamesAndTheirLastChange) {
  const auto [company, person] = site.Post("taro", [] {
    const uint32_t id = AddCompany("Acme", "あ");
    return std::pair{id, AddPerson("", "", {0, id}, {{"FirstName", "Ann"}, {"FirstYomi", "あん"}})};
  });
  site.PassTime(60);
  site.Post("taro", [&, company = company, person = person] {
    EditCompany(company, {MakeArguments({{"CompanyName", "Acme"}, {"CompanyYomi", "あ"}})});
    EXPECT_EQ(GetText(GetPersonCard(person), "name"), "Ann");
    EXPECT_EQ(GetText(GetPersonCard(person), "Yomi"), " あん");
    EXPECT_EQ(GetPersonCard(person).GetProperty("TimeStamp").GetLong(), site.GetTimeStamp());
    EXPECT_EQ(GetText(GetCompanyCard(company), "LongName"), "Acme ");
    SetFieldSetting(ItemKind::kCompany, "Section", {.disabled = true});
    EXPECT_EQ(GetText(GetCompanyCard(company), "LongName"), "Acme");
  });
}

TEST_F(AddressCards, FormsAndDraftsAreRefusedAlike) {
  const uint32_t item = site.Post("", [] {
    SetFieldSetting(ItemKind::kCompany, "Zip", {.necessary = true});
    return AddItemDefinition(ItemKind::kCompany, {.name = "Trade", .necessary = true});
  });
  const std::pair<RequestArgument, int32_t> cases[] = {
      {{"CompanyName", " 　"}, 10204},  {{"CompanyYomi", ""}, 10204},
      {{"CompanyYomi", "朝日"}, 14003}, {{"CompanyURL", "javascript:x"}, 14005},
      {{"CompanyZip", " "}, 10204},     {{NameOf(item), ""}, 10204},
      {{NameOf(item), " "}, 0},
  };
  for (const auto& [fault, code] : cases) {
    const HProperties form = MakeArguments(
        {fault},
        {{"CompanyName", "Acme"}, {"CompanyYomi", "あ"}, {"CompanyZip", 1}, {NameOf(item), 0}});
    EXPECT_EQ(Refusal("taro", [&] { CreateCompanyFromArguments(0, {form}); }), code) << fault.name;
    site.Post("taro", [&] { CompanyDraftFromRequest({form}); });
    EXPECT_EQ(Refusal("taro", [] { CreateCompanyFromDraft(0, {}); }), code) << fault.name;
  }
  EXPECT_EQ(Refusal("taro", [] { AddPerson(" ", "あ"); }), 10204);
  for (const auto& [name, bytes] : {std::pair{"a.txt", kPicture}, {"a.gif", "<html>"}}) {
    EXPECT_EQ(Refusal("taro",
                      [name = name, bytes = bytes] {
                        AddUpload("Image", name, bytes);
                        AddPerson("Ann", "あ");
                      }),
              14002);
  }
}

TEST_F(AddressCards, ADisabledFieldKeepsItsValue) {
  site.Post("taro", [] {
    const uint32_t id = AddCompany(
        "Acme", "あ", 0, {{"CompanyTel", "1"}, {"CompanyRouteFare", "2"}, {"CompanyFax", "3"}});
    for (const char* field : {"Tel", "Route"})
      SetFieldSetting(ItemKind::kCompany, field, {.disabled = true});
    EditCompany(
        id, {MakeArguments({{"CompanyName", "Acme"}, {"CompanyYomi", "あ"}, {"CompanyTel", "9"}})});
    EXPECT_EQ(GetText(GetCompanyCard(id), "Tel"), "1");
    EXPECT_EQ(GetText(GetCompanyCard(id), "RouteFare"), "2");
    EXPECT_EQ(GetText(GetCompanyCard(id), "Fax"), "");
  });
}

TEST_F(AddressCards, RemovingFilesCannotEmptyARequiredItem) {
  site.Post("taro", [this] {
    const auto define = [](ItemKind kind) {
      return AddItemDefinition(kind, {.name = "Rank", .necessary = true});
    };
    const auto fields = [](uint32_t item) { return Fields{{NameOf(item), "A"}, {"Remove", item}}; };
    uint32_t item = define(ItemKind::kCompany);
    EXPECT_EQ(GetCompanyCard(AddCompany("Acme", "あ", 0, fields(item))).GetValueAt(item),
              HValue("A"));
    item = define(ItemKind::kPerson);
    EXPECT_EQ(GetPersonCard(AddPerson("Ann", "あ", {}, fields(item))).GetValueAt(item),
              HValue("A"));
    item = define(ItemKind::kUserProfile);
    UpdateUserProfile(taro, {MakeArguments(fields(item))});
    EXPECT_EQ(AsRecord(users::GetUser(taro).GetObject("Items"))->GetValueAt(item), HValue("A"));
  });
}

TEST_F(AddressCards, CodesAreNumberedAroundTypedOnesAndFoundWithoutTheirZeros) {
  site.Post("taro", [] {
    const auto add = [](const HValue& code) {
      return AddCompany("Acme", "あ", 0, {{"CompanySign", code}});
    };
    const auto code_of = [](uint32_t id) { return GetText(GetCompanyCard(id), "Sign"); };
    const auto retype = [](uint32_t id, const char* code) {
      EditCompany(
          id,
          {MakeArguments({{"CompanyName", "Acme"}, {"CompanyYomi", "あ"}, {"CompanySign", code}})});
    };
    const uint32_t first = add(""), typed = add(12);
    EXPECT_EQ(code_of(first), "00001");
    SetFieldSetting(ItemKind::kCompany, "Sign", {.numbered = true, .digits = 3});
    add("002");
    EXPECT_EQ(code_of(add("")), "003");
    EXPECT_EQ(FindCompanyBySign("12"), &GetCompanyCard(typed));
    EXPECT_EQ(FindCompanyBySign("01", true), &GetCompanyCard(first));
    EXPECT_EQ(FindCompanyBySign("01", false), nullptr);
    EXPECT_EQ(ErrorOf([&] { retype(first, "12"); }), 15102);
    retype(first, "");
    EXPECT_EQ(code_of(first), "00001");

    SetFieldSetting(ItemKind::kCompany, "Sign", {});
    retype(first, "");
    EXPECT_EQ(FindCompanyBySign("00001"), nullptr);
    SetFieldSetting(ItemKind::kCompany, "Sign", {.necessary = true});
    EXPECT_EQ(ErrorOf([&] { retype(typed, " "); }), 10204);
  });
}

TEST_F(AddressCards, APersonAndHisNewCompanyComeOutOfTheirDrafts) {
  const uint32_t map = site.Post("", [] {
    return AddItemDefinition(ItemKind::kCompany, {"Map", "file"});
  });
  site.Post("taro", [&] {
    AddUpload(NameOf(map), "map.txt", "north");
    HRecord& draft =
        CompanyDraftFromRequest(WithUploads(MakeArguments({{"CompanyName", "Acme"},
                                                           {"CompanyYomi", "あ"},
                                                           {"CompanySign", "A1"},
                                                           {"CompanyURL", " http://a/ "}})));
    EXPECT_EQ(AsCollection(draft.GetObject("Files"))->GetHead()->GetProperty("Size"), HValue(5));
    PersonDraftFromRequest(7, false, {MakeArguments({{"LastName", "Ann"}, {"LastYomi", "あ"}})});
    PersonDraftFromRequest(0, false, {MakeArguments({{"LastName", "Ann"}, {"LastYomi", "あ"}})});
  });
  const uint32_t company_id = site.Post("taro", [&] {
    const uint32_t id = CreatePersonFromDraft(sales, MakeArguments({{"CompanySign", "typed"}}));
    HRecord& company = *address::FindCompanyOf(GetPersonCard(id));
    EXPECT_EQ(address::GetBookId(company), sales);
    EXPECT_EQ(GetText(company, "Sign"), "A1");
    EXPECT_EQ(GetText(company, "URL"), "http://a/");
    EXPECT_EQ(GetText(GetCompanyDraft(), "Name") + GetText(GetPersonDraft(), "Name"), "");
    return company.GetOID();
  });
  EXPECT_THAT(site.ListFiles("xn5/file"), ElementsAre(testing::StartsWith("Address/")));

  site.Post("jiro", [&] {
    HRecord& draft = StartCompanyDraft(company_id);
    EXPECT_EQ(GetText(draft, "Sign"), "A1");
    CopyCompanyToDraft(draft, GetCompanyCard(company_id));
    EXPECT_EQ(ListIdsOf(draft.GetObject("Files")).size(), 2u);
  });
  EXPECT_EQ(site.ListFiles("xn5/file").size(), 3u);
  site.Post("jiro", [] { SetDraftCompany(0); });
  site.Post("", [&] { RemoveItemDefinition(ItemKind::kCompany, map); });
  EXPECT_THAT(site.ListFiles("xn5/file"), IsEmpty());
}

TEST_F(AddressCards, NobodyCopiesOrMovesWhatHeMayNotRead) {
  uint32_t company = 0, person = 0, open_company = 0, open_person = 0;
  site.Post("taro", [&] {
    company = AddCompany("Covert", "あ", sales);
    open_company = AddCompany("Acme", "あ");
    person = AddPerson("Insider", "あ", {sales, open_company});
    open_person = AddPerson("Ann", "あ");
  });
  const HProperties form = MakeArguments({{"CompanyName", "Copy"}, {"CompanyYomi", "あ"}});
  const std::function<void()> attempts[] = {
      [&] { StartCompanyDraft(company); },
      [&] { CreateCompanyFromArguments(0, {form}, company); },
      [&] { CreateCompany(0, GetCompanyCard(company), {}); },
      [&] { AddPerson("Copy", "あ", {.source_id = person}); },
      [&] { MoveCompaniesToBook(board, Ids{company}); },
      [&] { MoveCompaniesToBook(board, Ids{open_company}); },
      [&] {
        AddArguments({{"ID", person}}), CallCommand("Address", "AccessRead");
      },
      [&] {
        AddArguments({{"ID", company}}), CallCommand("Address", "AccessRead");
      },
  };
  for (const auto& attempt : attempts)
    EXPECT_EQ(Refusal("hanako", attempt), 15101) << &attempt - attempts;
  EXPECT_EQ(Refusal("hanako", [] { CallCommand("Address", "AccessRead"); }), 0);

  ClosePublicPart();
  EXPECT_EQ(Refusal("hanako", [&] { MovePersonsToBook(board, Ids{open_person}); }), 15101);
  for (const auto& [id, expected_book] : {std::pair{company, sales}, {open_company, 77u}}) {
    site.Get("hanako", [id = id, expected_book = expected_book] {
      uint32_t book = 77;
      bool readable = true;
      EXPECT_NE(FindCard(id, &book, &readable), nullptr);
      EXPECT_EQ(book, expected_book);
      EXPECT_FALSE(readable);
    });
  }
}

TEST_F(AddressCards, PagesShowNothingOfAClosedPublicPartThroughTheCardsOfABook) {
  uint32_t person = 0, company = 0;
  site.Post("taro", [&] {
    company = AddCompany("Partner", "あ", sales);
    AddPerson("Hidden", "あ", {0, company});
    person = AddPerson("Member", "あ", {sales, AddCompany("Hidden", "あ")});
  });
  ClosePublicPart();
  for (const std::string account : {"taro", "jiro"}) {
    Phone phone(site);
    phone.LogIn(account);
    for (const std::string& page :
         {"person&ID=" + std::to_string(person), "company&ID=" + std::to_string(company),
          std::string("persons&BID=-1")}) {
      const Answer answer = phone.Get("p=address/" + page);
      EXPECT_EQ(answer.error, 0) << page;
      EXPECT_EQ(answer.Shows("Hidden"), account == "taro") << page;
    }
  }
}

TEST_F(AddressCards, AClosedPublicPartLeavesEverybodyHisPrivatePersons) {
  const uint32_t friend_of_jiro =
      site.Post("jiro", [&] { return AddPerson("Friend", "あ", {.is_private = true}); });
  site.Post("taro", [&] { AddPerson("Other", "あ", {.is_private = true}); });
  ClosePublicPart();
  Phone phone(site);
  phone.LogIn("jiro");
  for (const std::string& page : {std::string("mine&Show=private"), std::string("persons&BID=-1"),
                                  "person&ID=" + std::to_string(friend_of_jiro)}) {
    const Answer answer = phone.Get("p=address/" + page);
    EXPECT_TRUE(answer.Shows("Friend")) << page;
    EXPECT_FALSE(answer.Shows("Other")) << page;
  }
  EXPECT_TRUE(phone.Get("p=address/mine").Shows("Show=private"));
  EXPECT_EQ(phone.Get("p=address/persons").error, 15101);
}

TEST_F(AddressCards, WhatIsUnknownOrMalformedHasItsCode) {
  const std::pair<std::function<void()>, int32_t> cases[] = {
      {[] { RenameBook(0, "Root"); }, 15120},
      {[] { AddCompany("Acme", "あ", 9999); }, 15120},
      {[] { MovePersonsToBook(9999, {}); }, 15125},
      {[] { MovePersonsToBook(0, Ids{9999}); }, 15105},
      {[] { MoveCompaniesToBook(0, Ids{9999}); }, 15109},
      {[] { EditPerson(9999, {{}}); }, 501},
      {[] { RenameGroup(0, 9999, "Friends"); }, 501},
      {[] { AddGroup(0, " "); }, 10204},
      {[this] {
         PersonDraftFromRequest(0, true, {MakeArguments({{"BID", sales}})});
       },
       15123},
      {[] { AddItemDefinition(ItemKind{3}, {"Item"}); }, 10201},
      {[] { AddItemDefinition(ItemKind::kPerson, {" "}); }, 10204},
      {[] {
         AddItemDefinition(ItemKind::kPerson, {"Item", "select", false, "\r\n\n"});
       },
       10204},
      {[] { EditItemDefinition(ItemKind::kPerson, 9999, {"Item"}); }, 501},
      {[] { SetFieldSetting(ItemKind::kUserProfile, "Tel", {}); }, 10201},
  };
  for (const auto& each : cases)
    EXPECT_EQ(Refusal("taro", each.first), each.second) << &each - cases;
}

TEST_F(AddressCards, AccessToAPersonIsAskedByOwnerOrByBook) {
  site.Post("taro", [this] {
    const uint32_t open = AddPerson("A", "あ"), own = AddPerson("B", "あ", {.is_private = true}),
                   in_book = AddPerson("C", "あ", {sales});
    const std::tuple<uint32_t, uint32_t, int32_t, std::array<bool, 3>> cases[] = {
        {open, jiro, kManages, {false, true, true}},
        {own, taro, kReads, {true, false, true}},
        {own, jiro, kReads, {false, false, false}},
        {in_book, jiro, kReads, {false, true, true}},
        {in_book, jiro, kWrites, {false, false, false}},
        {9999, taro, kReads, {false, false, false}}};
    for (const auto& [person, user, level, answers] : cases) {
      for (const int32_t test : {1, 2, 3}) {
        EXPECT_EQ(CheckPersonAccess(person, level, user, PersonTest{test}), answers[test - 1])
            << person << " " << user << " " << test;
      }
    }
    const ActingUser other(jiro);
    EXPECT_FALSE(MayReadCard(GetPersonCard(own)));
    EXPECT_TRUE(CanReadPerson(own));
  });
}

TEST_F(AddressCards, OnlyManagersSaveQueries) {
  const auto saves = [this](uint32_t user, uint32_t book) {
    return Refusal(user, [=] { AddQuery(book, {.name = "Query", .arguments = {}}); }) != 15103;
  };
  EXPECT_TRUE(saves(jiro, 0));
  EXPECT_TRUE(saves(taro, sales));
  EXPECT_FALSE(saves(jiro, sales));
  site.Post("", [this] { SetManagers(0, true, MakeArguments({{"Managers", taro}})); });
  EXPECT_FALSE(saves(jiro, 0));
  EXPECT_FALSE(site.Get(jiro, CanManageAddressBook));
  EXPECT_TRUE(site.Get(hanako, CanManageAddressBook));
  site.Post("", [this] { SetManagers(sales, true, MakeArguments({{"Managers", jiro}})); });
  EXPECT_TRUE(saves(jiro, sales));
  EXPECT_FALSE(saves(taro, sales));
}

TEST_F(AddressCards, AQueryKeepsEachTextInTheTypeThatItsOperatorCompares) {
  site.Post("taro", [this] {
    const HProperties members = MakeArguments({{"Member", jiro}, {"Member", jiro}});
    const uint32_t id = AddQuery(0, {.name = "Query", .is_limited = true, .arguments = members});
    HObject* query = GetQueries(0).GetByOID(id);
    EXPECT_EQ(ListIds(query->GetObject("Users")), Ids{jiro});
    const HValue refused = "refused";
    const std::tuple<const char*, int32_t, HValue, HValue> cases[] = {
        {"Zip", 1, 12, "12"},
        {"Name", 3, "2019/1/5", "2019/1/5"},
        {"mtime", 3, "2019/1/5", HDate(2019, 1, 5)},
        {"CTime", 6, "2019/1/5 10:30", HValue::TimeStamp(HDateTime(2019, 1, 5, 10, 30).GetTime())},
        {"MTime", 5, "soon", refused},
        {"Zip", 8, "007", 7},
        {"Zip", 10, "1.5", 1.5},
        {"Zip", 7, "many", refused},
        {"Zip", 11, 5, 5}};
    for (const auto& [field, operation, text, expected] : cases) {
      const HProperties form =
          MakeArguments({{"IID0", field}, {"Expr0", operation}, {"Text0", text}});
      const int32_t code = ErrorOf([&] { EditQuery(0, id, {"Query", false, 1, false, form}); });
      HCollection* conditions = AsCollection(query->GetObject("Conditions"));
      EXPECT_EQ(code == 15104 ? refused : conditions->GetHead()->GetProperty("Text"), expected)
          << text.GetString();
    }
    EXPECT_THAT(ListIds(query->GetObject("Users")), IsEmpty());
    EXPECT_TRUE(RemoveQuery(0, id));
  });
}

TEST_F(AddressCards, TheMailDraftTakesEachReadableRecipientOnce) {
  const uint32_t hidden = site.Post("hanako", [] {
    return AddPerson("Secret", "あ", {.is_private = true}, {{"Mail", "a@x.example"}});
  });
  site.Post("taro", [&] {
    const uint32_t ann = AddPerson("Ann", "あ", {}, {{"Mail", " a@x.example, <b@x.example>,"}});
    EXPECT_EQ(FindPersonByMail("\"Ann\" <a@x.example>"), ann);
    EXPECT_EQ(FindPersonByMail("nobody@x.example"), 0u);

    const char* entry = "\"Ann\" <a@x.example>,<b@x.example>";
    const Fields chosen = {
        {"Persons", ann}, {"Persons", hidden}, {"persons", ann}, {"SelectUsers", 9999}};
    AddToMailDraft("", "c@x.example, ,c@x.example", "");
    AddSelectedToMailDraft(MakeArguments(chosen, {{"AddCc", 1}}));
    AddSelectedToMailDraft(
        MakeArguments(chosen, {{"AddCc", 1}, {"SelectGroups", site.GetGroupId("Sales")}}));
    AddSelectedToMailDraft(MakeArguments({{"SelectUsers", jiro}}));
    EXPECT_THAT(ListTexts(GetMailDraft(), "AddressCc"),
                ElementsAre("c@x.example", entry, "\"Sales\""));
    EXPECT_THAT(ListTexts(GetMailDraft(), "SelectAddress"), ElementsAre("\"Sales\""));
    RemoveFromMailDraft(
        MakeArguments({{"RemoveCc", 1}, {"MailCc", entry}, {"MailTo", "c@x.example"}}));
    EXPECT_THAT(ListTexts(GetMailDraft(), "AddressCc"), ElementsAre("c@x.example", "\"Sales\""));
    ClearMailDraft();
    EXPECT_THAT(ListTexts(GetMailDraft(), "AddressCc"), IsEmpty());
  });
}

TEST_F(AddressCards, ViewsKeepTheChosenColumns) {
  site.Post("taro", [] {
    const uint32_t item = AddItemDefinition(ItemKind::kCompany, {"Trade"});
    const uint32_t group = AddGroup(0, "Friends");
    SavePersonalView(MakeArguments({{"Available", "report"}, {"User", 1}}));
    EXPECT_EQ(GetPersonView().GetProperty("CompanyName"), HValue(1));
    SavePersonalView(MakeArguments({{"PersonTel", 2},
                                    {"Tel", 3},
                                    {"CompanyName", 1},
                                    {"GID", group},
                                    {HString("C") + NameOf(item), 4}}));
    EXPECT_EQ(GetPersonView().GetProperty("CompanyName"), HValue(0));
    EXPECT_EQ(GetPersonView().GetProperty("Tel"), HValue(2));
    EXPECT_EQ(GetCompanyView().GetProperty("Tel"), HValue(3));
    EXPECT_EQ(GetCompanyView().GetProperty("User"), HValue(1));
    EXPECT_EQ(GetCompanyView().GetValueAt(item), HValue(4));
    EXPECT_FALSE(GetPersonView().HasValueAt(item));
    EXPECT_EQ(GetPersonView().GetProperty("GID"), HValue(group));
    RemoveGroup(0, group);
    EXPECT_EQ(GetPersonView().GetProperty("GID"), HValue());

    const uint32_t desk = AddItemDefinition(ItemKind::kUserProfile, {"Desk"});
    SaveUserView(MakeArguments({{"UTel", 5}, {"Mail", 6}, {HString("U") + NameOf(desk), 7}}));
    EXPECT_EQ(GetText(GetUserView(), "Tel") + GetText(GetUserView(), "Mail"), "5");
    EXPECT_EQ(GetUserView().GetValueAt(desk), HValue(7));
  });
}

TEST_F(AddressCards, AUserKeepsHisProfileWithOneFileForEachItem) {
  uint32_t desk = 0, sheet = 0;
  site.Post("", [&] {
    desk = AddItemDefinition(ItemKind::kUserProfile, {.name = "Desk", .necessary = true});
    sheet = AddItemDefinition(ItemKind::kUserProfile, {.name = "Sheet", .type = "File"});
    GetOrCreateChild(GetOrCreateChild(GetCurrentSystem(), "Config"), "Mail")
        .SetProperty("DenyModifyAccount", 1);
  });
  const auto update = [&](uint32_t editor, const Fields& fields, const char* upload = nullptr) {
    return Refusal(editor, [&] {
      if (upload) AddUpload(NameOf(sheet), "sheet.txt", upload);
      UpdateUserProfile(jiro, WithUploads(MakeArguments(fields, {{NameOf(desk), "3F"}})));
    });
  };
  EXPECT_EQ(update(jiro, {{NameOf(desk), ""}}), 10204);
  EXPECT_EQ(update(jiro, {{"Yomi", "次郎"}}), 14003);
  EXPECT_EQ(update(taro, {{"Mail", "given@x.example"}}, "first"), 0);
  EXPECT_EQ(update(jiro, {{"Mail", "own@x.example"}, {"URL", " http://j/ "}}, "second"), 0);
  site.Get("", [&] {
    HTarget& user = users::GetUser(jiro);
    EXPECT_EQ(GetText(user, "Mail"), "given@x.example");
    EXPECT_EQ(GetText(user, "URL"), "http://j/");
    const std::string path =
        std::string("Plexon/") +
        AsRecord(user.GetObject("Items"))->GetValueAt(sheet).GetString().GetText();
    EXPECT_THAT(site.ListFiles("xn5/file"), ElementsAre(path));
    EXPECT_EQ(site.Read("xn5/file/" + path), "second");
  });

  site.Configure("Server", "Hosted", 1);
  EXPECT_EQ(update(jiro, {{"Yomi", "次郎"}, {NameOf(desk), "4F"}}), 0);
  site.Get("", [&] {
    HTarget& user = users::GetUser(jiro);
    EXPECT_EQ(GetText(user, "Yomi") + GetText(user, "URL"), "http://j/");
    EXPECT_EQ(AsRecord(user.GetObject("Items"))->GetValueAt(desk), HValue("4F"));
  });
  site.Post("", [&] { RemoveItemDefinition(ItemKind::kUserProfile, sheet); });
  EXPECT_THAT(site.ListFiles("xn5/file"), IsEmpty());
}

}  // namespace
