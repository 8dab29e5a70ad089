// How an older installation joins the groupware in each of the five modes, on values written by
// hand.
#include "dbapp/core/access/rights.h"
#include "dbapp/core/indexes/creator_index.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/catalogue/templates.h"
#include "dbapp/schema/reactions/record_comments.h"
#include "dbapp/schema/test_library.h"
#include "dbapp/search/conversion/converter_chain.h"
#include "dbapp/search/conversion/personal_data.h"
#include "objectdb/model/record.h"
#include "older_objects.h"
#include "older_releases.h"
#include "older_site.h"
#include "server/system.h"
#include "system/secrets.h"

namespace older {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Written as the older file dbadmin. The test of mode two finds the start of the first line and
// the 77 again in admin, while the lines User and Guest are dropped.
constexpr char kAdministrators[] = "5f4dcc3b5aa765d61d8327deb882cf99:1200000000\nUser\nGuest\n77\n";

// A library of release 8 in a catalogue that has every setting of the older product.
class ConnectionMode : public testing::Test {
 protected:
  ConnectionMode() {
    library_ = site_.Edit([] { return test_library::MakeLibrary(); });
    site_.Edit([&] {
      Put(Root(), "", {{"Version", "8"}});
      // DenyChangePassword lies on the catalogue itself, unlike the password limits below System.
      // Where the settings are taken over, it ends up with them as DenyModify.
      WriteCatalogue(Put(GetDBStore(), "", {{"Version", "8"}, {"DenyChangePassword", 1}}));
      HObject& config = Put(GetCurrentSystem(), "Config", {{"Company", "Acme"}});
      Append(Put(config, "StartMenus", {}, "List"), {{"Name", "Start"}});
      // The groupware has support user 71 and the catalogue has 72 and 71. The overlap tells the
      // modes apart: two ends with 72 71, three with 71 72 and four with 71 alone.
      PutItems(config, "Support/UIDs", {71});
      Append(Put(GetCurrentSystem(), "Bookmark/Links", {}, "List"), {{"Name", "Ours"}});
      Put(GetCurrentSystem(), "Plexon", {{"Disable", 1}});
      Put(GetCurrentSystem(), "Plexon/Sample");
    });
    site_.Write("xn5/data/dbadmin", kAdministrators);
    site_.PassTime(60);
  }

  // Fills in the older product's settings under their older names. What becomes of them is checked
  // in ExpectSettingsMoved for all modes and in ExpectSystemSettingsTaken for modes one and two.
  static void WriteCatalogue(HObject& catalogue) {
    Put(catalogue, "System",
        {{"PasswordLimitLength", 6},
         {"PasswordLimitValue", 90},
         {"PasswordLimitNoticeValue", 7},
         {"LoginMethod", "group"}});
    Put(catalogue, "MailServer",
        {{"SMTP", "smtp.example"},
         {"SMTPPORT", 587},
         {"Address", "db@example.com"},
         {"POP3PORT", 110},
         {"Account", "pop-name"},
         {"_Password", "pop-secret"},
         {"SMTPAccount", "smtp-name"},
         {"_SMTPPassword", "smtp-secret"}});
    Put(catalogue, "MailNotifyURL",
        {{"NotifyURL", 1}, {"NotifyURLString", "http://example.com/db.exe"}});
    PutItems(catalogue, "Support/UIDs", {72, 71});
    Append(Put(catalogue, "AppLinks", {}, "List"), {{"Name", "Maps"}, {"URL", "http://maps/"}});
    Append(Put(catalogue, "System/ExtraWhiteList", {}, "List"),
           {{"Name", "ftp"}, {"Desc", "Files"}});
  }

  HTarget& Root() const { return GetLibraryRoot(library_); }
  // Gives the properties of the object at that path as text. A missing object gives none and an
  // object without properties an empty text, which some tests rely on.
  static std::string Main(const char* path) { return Show(GetCurrentSystem(), path); }
  static std::string Results() { return Show(GetDBStore(), "Convert/Result"); }

  // Converts, checks what all modes do alike, and goes on with `check`.
  void Convert(Connection connection, const std::function<void()>& check) const {
    site_.Connect(connection);
    // In this mode the older users are in a store of their own, which has to be there before the
    // conversion starts.
    if (connection == Connection::kAloneInNewer) site_.MoveUsersToOwnStore();
    site_.ConvertSoundly();
    for (const char* name : {"dbadmin", "dbuser.odbx", "convert"}) {
      EXPECT_FALSE(site_.HasDataFile(name)) << name;
    }
    // The common checks and those of the test run in one job on the converted site, so that both
    // can reach its catalogue and system directly.
    site_.Job([&] { ExpectSettingsMoved(), check(); });
  }

  // The older settings must arrive in the groupware's configuration and also disappear from the
  // catalogue. Links are appended after those that the groupware had, so Ours stays in front of
  // Maps.
  static void ExpectSettingsMoved() {
    EXPECT_THAT(Main("Config"),
                AllOf(HasSubstr("Company=Acme"), HasSubstr("UnconfirmedConvertResult=1")));
    // The name of the program in the address changes from db.exe to qx.exe, while the rest of the
    // address stays.
    EXPECT_THAT(Main("Config/MailConfig"), HasSubstr("URL=http://example.com/qx.exe"));
    EXPECT_THAT(ShowMembers(Find(GetCurrentSystem(), "Bookmark/Links")),
                ElementsAre("Name=Ours", "Name=Maps URL=http://maps/"));
    EXPECT_THAT(ShowMembers(Find(GetCurrentSystem(), "Config/ExtraWhiteList")),
                ElementsAre("Desc=Files Name=ftp"));
    for (const char* path : {"MailServer", "AppLinks", "Support/UIDs"}) {
      EXPECT_FALSE(Find(GetDBStore(), path)) << path;
    }
    for (const char* key : {"DenyChangePassword", "ConnectPlexon", "ConnectDir"}) {
      EXPECT_EQ(Text(GetDBStore(), key), "") << key;
    }
    // LoginMethod is all that stays in System. The password limits are gone even in the modes that
    // do not take them over.
    EXPECT_EQ(Show(GetDBStore(), "System"), "LoginMethod=group");
  }

  // For modes one and two, in which the older settings replace the groupware's. A length of 6, an
  // expiry of 90 and a notice of 7 become MinLength, ExpirationDays and AlertDays, and the login
  // method group becomes 1.
  static void ExpectSystemSettingsTaken() {
    EXPECT_THAT(Main("Config/PasswordConstraint"),
                AllOf(HasSubstr("AlertDays=7"), HasSubstr("DenyModify=1"),
                      HasSubstr("ExpirationDays=90"), HasSubstr("MinLength=6")));
    EXPECT_THAT(Main("Config"), HasSubstr("LoginMethod=1"));
    HObject& mail = *Find(GetCurrentSystem(), "Config/MailConfig");
    // Show lists properties by name, so this text also fails if another one turns up in between.
    // The older SMTPAccount held the name itself. That is now SMTPName, and SMTPAccount is just a
    // 1.
    EXPECT_THAT(Show(&mail), HasSubstr("Mail=db@example.com Name=pop-name POP3Port=110 "
                                       "SMTP=smtp.example SMTPAccount=1 SMTPName=smtp-name "
                                       "SMTPPort=587"));
    // Passwords were plain text in the catalogue and must not be readable in the configuration.
    // OpenSecret has to give back the same words.
    EXPECT_THAT(Show(&mail), testing::Not(HasSubstr("secret")));
    EXPECT_EQ(OpenSecret(mail.GetProperty("_Password").GetString()), "pop-secret");
    EXPECT_EQ(OpenSecret(mail.GetProperty("_SMTPPassword").GetString()), "smtp-secret");
  }

  // A profile with all that is taken over.
  void WriteProfile(uint32_t older_id, const char* class_of_times = "Record") const {
    site_.WriteProfile(older_id, [&](HObject& profile) {
      Put(profile, "DB", {{"Rows", 35}});
      // The class is either Record or LargeRecord. Both are filled through AsRecord, so one
      // expectation serves for either form.
      HObject& times =
          Put(profile, "DB/CommentAccessTime/" + std::to_string(library_), {}, class_of_times);
      // Records 3 and 8 get the times 1200000003 and 1200000008, so a time that ends up at the
      // wrong record is noticed.
      for (const int32_t record : {3, 8}) {
        AsRecord(&times)->SetValueAt(record, HValue::TimeStamp(1200000000 + record));
      }
      PutEntry(Put(profile, "Databases", {}, "DWordMap"), library_, {{"VisibleMemo", 1}});
      HObject& links = Put(profile, "MyLinks", {}, "DBMyLinks");
      // Three kinds of link: one to an address, one to a library that exists, and one to library
      // 900, which does not.
      Append(links, {{"Alias", "Trains"}, {"URL", "http://trains/"}}, "DBMyLink");
      Append(links, {{"DID", library_}}, "DBMyLink");
      Append(links, {{"DID", 900}}, "DBMyLink");
    });
  }

  // The older file must be gone and its content must belong to the given user. The ids are
  // separate because mode five moves a profile from one id to another.
  void ExpectProfileTaken(uint32_t user, uint32_t older_id) const {
    EXPECT_FALSE(site_.HasDataFile("users/" + std::to_string(older_id) + ".odbx"));
    site_.Get(user, [&] {
      EXPECT_THAT(Show(*GetCurrentLoginUser(), "Config"), HasSubstr("ListRows=35"));
      HObject& personal = *GetCurrentSystem().GetObject("Personal");
      // The link to the library gets the library's name and an address built from its id. The one
      // to library 900 stays as an entry without properties.
      EXPECT_THAT(
          ShowMembers(Find(personal, "Bookmark/Links")),
          ElementsAre("Name=Trains URL=http://trains/",
                      "Name=Orders URL=qx.exe?page=DBView&did=" + std::to_string(library_), ""));
      // Two older places meet in one entry here: VisibleMemo from Databases and the times from
      // DB/CommentAccessTime, both keyed by the library's id.
      HObject& settings = *Entries(Find(personal, "DB/Libraries")).at(library_);
      EXPECT_EQ(Show(&settings), "DID=" + std::to_string(library_) + " VisibleMemo=1");
      HRecord& times = Require(AsRecord(settings.GetObject("RecordAccessTimes")));
      EXPECT_EQ(times.GetValueCount(), 2);
      EXPECT_EQ(times.GetValueAt(8), HValue::TimeStamp(1200000008));
    });
  }

  Site site_;
  uint32_t library_ = 0;
};

TEST_F(ConnectionMode, OneTakesTheSettingsAndEmptiesTheUsers) {
  WriteProfile(site_.taro);
  Convert(Connection::kSharedWithNewer, [&] {
    ExpectSystemSettingsTaken();
    EXPECT_THAT(Members(GetUsersObject()), IsEmpty());
    EXPECT_THAT(Members(GetCurrentSystem().GetObject("Groups")), IsEmpty());
    // The joined text is none only if Plexon is still there without its Disable, and Sample below
    // it is gone.
    EXPECT_EQ(Main("Plexon") + Main("Plexon/Sample"), "none");
    EXPECT_FALSE(GetAccessChild(GetLibrary(library_), "EditAccess")->IsCurrent());
    EXPECT_EQ(Results(), "CommonLink=1 ExtraWhiteList=1 NotifyURL=1 System=1");
  });
  // Mode one takes no users over, so the older profile has no one to go to and its file stays.
  // Personal is missing from the results for the same reason.
  EXPECT_TRUE(site_.HasDataFile("users/" + std::to_string(site_.taro) + ".odbx"));
}

TEST_F(ConnectionMode, TwoMakesTheOlderUsersAndAdministratorsThoseOfTheGroupware) {
  WriteProfile(site_.taro);
  // Taro's id is also that of an older user. What the groupware kept under it must not pass to
  // that user, so the entry is checked to be gone after the conversion.
  site_.Post("taro",
             [] { GetCurrentSystem().GetObject("Personal")->SetProperty("Diary", "mine"); });
  Convert(Connection::kAloneInNewer, [&] {
    ExpectSystemSettingsTaken();
    std::vector<std::string> accounts;
    for (HObject* user : Members(GetUsersObject())) accounts.push_back(Text(*user, "Account"));
    EXPECT_THAT(accounts, ElementsAre("boss", "taro", "hanako", "jiro"));
    HObject& taro = Require(dbapp::FindUser(site_.taro));
    // The date of the last password change moves from the text PasswordChangeDate to a time stamp,
    // at midnight of that day.
    EXPECT_EQ(taro.GetProperty("_PasswordTimeStamp"),
              HValue::TimeStamp(HDateTime(2009, 4, 1, 0, 0).GetTime()));
    EXPECT_EQ(Text(taro, "PasswordChangeDate"), "");

    EXPECT_THAT(ShowMembers(Find(GetCurrentSystem(), "Config/StartMenus")),
                ElementsAre("Name=Start"));
    for (const char* name : {"Plexon", "Facilities", "FacilityGroups", "Projects"}) {
      EXPECT_NE(Main(name), "none") << name;
    }
    EXPECT_EQ(Main("DBUser"), "none");
    // The list is in the catalogue's order, 72 before 71. The groupware's own entry was thus
    // replaced and not extended.
    EXPECT_EQ(Main("Config/Support/UIDs"), "72 71");
    EXPECT_EQ(Results(),
              "Admin=1 CommonLink=1 ExtraWhiteList=1 NotifyURL=1 Personal=1 Support=1 System=1 "
              "UserGroup=1");
  });
  EXPECT_THAT(site_.Read("xn5/data/admin"),
              AllOf(HasSubstr("5f4dcc3b"), HasSubstr("\n77"), testing::Not(HasSubstr("User")),
                    testing::Not(HasSubstr("Guest"))));
  // Both user stores that the conversion puts out of use are kept under a new name.
  EXPECT_TRUE(site_.HasDataFile("dbuser.odbx.bak") && site_.HasDataFile("plexon.odbx.bak"));
  // Whoever has that id now is somebody else.
  site_.Get(site_.taro,
            [] { EXPECT_EQ(Text(*GetCurrentSystem().GetObject("Personal"), "Diary"), ""); });
  ExpectProfileTaken(site_.taro, site_.taro);
}

TEST_F(ConnectionMode, ThreeKeepsUsersAndSettingsAndAddsTheSupportUsers) {
  WriteProfile(site_.taro);
  // Hanako's access times are in the other record class, so both forms go through the same
  // conversion.
  WriteProfile(site_.hanako, "LargeRecord");
  Convert(Connection::kShared, [&] {
    // The groupware's own 71 stays in front, 72 is added, and the 71 that the catalogue has too is
    // not doubled.
    EXPECT_EQ(Main("Config/Support/UIDs"), "71 72");
    // The groupware keeps its own limit of 8. The catalogue's 6 would show if the settings had
    // been taken over.
    EXPECT_EQ(Main("Config/PasswordConstraint"), "MinLength=8");
    EXPECT_EQ(Results(), "CommonLink=1 ExtraWhiteList=1 NotifyURL=1 Personal=1 Support=1");
  });
  EXPECT_TRUE(site_.Get("boss", [&] { return HasEditAccessById(library_); }));
  ExpectProfileTaken(site_.taro, site_.taro);
  ExpectProfileTaken(site_.hanako, site_.hanako);
}

TEST_F(ConnectionMode, FourLetsNoIdOfTheOtherGroupwareCount) {
  WriteProfile(site_.taro);
  Convert(Connection::kSharedElsewhere, [&] {
    // Here the catalogue's ids belong to another groupware, so 72 is not added. For the same
    // reason the profile below stays where it was, and Personal and Support are missing from the
    // results.
    EXPECT_EQ(Main("Config/Support/UIDs"), "71");
    EXPECT_EQ(Results(), "CommonLink=1 ExtraWhiteList=1 NotifyURL=1");
  });
  EXPECT_FALSE(site_.Get("boss", [&] { return HasEditAccessById(library_); }));
  EXPECT_TRUE(site_.HasDataFile("users/" + std::to_string(site_.taro) + ".odbx"));
}

// Taro had the id that is jiro's now, somebody who has left had taro's, and a user without an
// account hanako's.
TEST_F(ConnectionMode, FiveGivesEachOlderIdToItsCounterpartOrToNobody) {
  const uint32_t older_taro = site_.jiro, gone = site_.taro, nameless = site_.hanako;
  // The store has three users, one of them without a name, and the groups 90 and 91. Taro and
  // Sales have counterparts of the same name in the groupware, whereas gone, nameless and Club
  // have none.
  site_.WriteUserStore(
      {{older_taro, "taro"}, {gone, "gone"}, {nameless}, {90, "Sales", true}, {91, "Club", true}});
  WriteProfile(older_taro);
  const std::vector<HValue> everybody = {gone, older_taro, nameless, 90, 91};
  site_.Edit([&] {
    // Those without a counterpart have the values 15, 15 and 7, and the two that are matched have
    // 3 and 1. An entry that reaches the wrong person therefore shows by its value.
    PutAccess(Root(), "Access", {},
              {{older_taro, 3}, {gone, 15}, {nameless, 15}, {90, 1}, {91, 7}});
    PutItems(CreateLibraryField(library_, HDBFieldType::kUser), "UIDs", everybody);
    HObject& rules = Put(Root(), "Notification/Conditions", {}, "DBNotificationConditionList");
    PutItems(Append(rules, {}, "DBNotificationCondition"), "UIDs", everybody);
    HObject& defaults = Put(Put(Root(), "Default", {}, "DBDefault"), "Map", {}, "DWordMap");
    HObject& senders = Put(Put(Root(), "MailRecord", {}, "DBMailRecordConf"), "Admitted", {},
                           "DBMailRecordAdmittedList");
    for (const HValue& id : everybody) {
      PutEntry(defaults, id.GetDWord(), {{"VID", id}});
      Append(senders, {{"UID", id}}, "DBMailRecordAdmitted");
    }
  });
  Convert(Connection::kAlone, [&] {
    const auto say = [](uint32_t id) { return std::to_string(id); };
    const std::string taro = say(site_.taro), sales = say(site_.sales);
    EXPECT_EQ(Show(GetDBStore(), "Convert/ConvertValidUsers"), say(older_taro) + "=" + taro);
    EXPECT_EQ(Show(GetDBStore(), "Convert/ConvertValidGroups"), "90=" + sales);
    EXPECT_EQ(Show(GetDBStore(), "Convert/ConvertInvalidUsers"), say(gone) + " " + say(nameless));
    EXPECT_EQ(Show(GetDBStore(), "Convert/ConvertInvalidGroups"), "91");

    HRecord& access = *GetDBAccess(Root());
    EXPECT_EQ(access.GetValueCount(), 2);
    // The older id gone equals the present id of taro and had 15. Its entry has to be dropped and
    // taro's 3 put under the same id, so changing ids one after the other without care would mix
    // the two up.
    EXPECT_EQ(access.GetValueAt(site_.taro), HValue(3));
    EXPECT_EQ(access.GetValueAt(site_.sales), HValue(1));
    EXPECT_EQ(Show(*Members(Root().GetObject("Fields")).at(0), "UIDs"), taro + " " + sales);
    // The recipients of a rule keep the matched user but not the matched group. The same goes for
    // the admitted senders below, while the field above keeps both.
    EXPECT_EQ(Show(*Members(Find(Root(), "Notification/Conditions")).at(0), "UIDs"), taro);
    EXPECT_THAT(ShowMembers(Find(Root(), "MailRecord/Admitted")), ElementsAre("UID=" + taro));
    const auto defaults = Entries(Find(Root(), "Default/Map"));
    EXPECT_EQ(defaults.size(), 2u);
    // The key becomes the present id, but the VID inside the entry keeps the older one.
    EXPECT_EQ(Show(defaults.at(site_.taro)), "VID=" + say(older_taro));
    EXPECT_EQ(Show(defaults.at(site_.sales)), "VID=90");
  });
  ExpectProfileTaken(site_.taro, older_taro);
  // The profile lay under the id that is jiro's now, and none of it may reach him.
  EXPECT_EQ(site_.Get("jiro", [] { return Main("Personal/Bookmark/Links"); }), "none");
}

TEST_F(ConnectionMode, FiveLeavesRecordsAndCommentsToThoseWhoWroteThem) {
  const uint32_t older_taro = site_.jiro, gone = site_.taro;
  site_.WriteUserStore({{older_taro, "taro"}, {gone, "gone"}});
  site_.Edit([&] {
    PutAccess(Root(), "Access", {{"Creator", 3}}, {{older_taro, 0}});
    // Gives a record and its one comment the same creator and the record another modifier. The ids
    // are written over those of the user who really added them.
    const auto add = [&](uint32_t creator, uint32_t modifier) {
      HDBRecord& record = dbapp::GetRecord(Root(), test_library::AddRecord(library_, {}));
      HDBRecordComments& comments = GetOrCreateRecordComments(record);
      Put(*comments.GetByOID(comments.AddComment(1, "x", 0)), "", {{"UID", creator}});
      Put(record, "", {{"UID", creator}, {"MID", modifier}});
    };
    // The two records have the roles swapped. The first keeps its creator but loses its modifier,
    // and the second the other way round.
    add(older_taro, gone);
    add(gone, older_taro);
    // The creators were changed directly in the records, so the index has to be built again before
    // the conversion works on it.
    RebuildCreatorIndex(library_);
  });
  Convert(Connection::kAlone, [&] {
    const auto show = [&](uint32_t number) {
      HDBRecord& record = dbapp::GetRecord(Root(), number);
      return Text(record, "UID") + "/" + Text(record, "MID") + "/" +
             Text(*GetRecordComments(record)->GetHead(), "UID");
    };
    const std::string taro = std::to_string(site_.taro);
    // The text is creator, modifier and author of the comment. An id without a counterpart becomes
    // empty, hence two slashes in a row here and a slash at both ends for the second record.
    EXPECT_EQ(show(1), taro + "//" + taro);
    EXPECT_EQ(show(2), "/" + taro + "/");
  });
  // Creators alone may read, so the first record is open to taro and closed to jiro, whose id its
  // creator used to have. The second has no creator left and is closed to both.
  for (const auto& [user, count] : {std::pair{site_.taro, 1}, {site_.jiro, 0}}) {
    site_.Get(user, [&] {
      EXPECT_EQ(dbapp::HasAccessToRecord(HDBRights::kRead, library_, 1, 0), count == 1);
      EXPECT_FALSE(dbapp::HasAccessToRecord(HDBRights::kRead, library_, 2, 0));
      // A user who created nothing may have no entry at all, or one without a copy or an index.
      // Each of these counts as 0 records.
      HMap* own = GetLoginUserCreatorEntry(Root());
      HTarget* copy = own ? AsTarget(own->Seek("Records")) : nullptr;
      auto* records =
          copy ? dynamic_cast<HDBRecordsRelation*>(copy->GetRelation("Index")) : nullptr;
      EXPECT_EQ(records ? records->GetEntryCount() : 0, count);
    });
  }
}

TEST_F(ConnectionMode, FiveTellsThatNobodyIsMatchedWithoutTheOlderUserStore) {
  site_.Connect(Connection::kAlone);
  // The conversion still runs without the older user store, but it has nothing to match ids with.
  // Even boss gets no right to edit the library.
  EXPECT_THAT(site_.Convert().output, HasSubstr("no counterpart: everybody"));
  EXPECT_FALSE(site_.Get("boss", [&] { return HasEditAccessById(library_); }));
}

using OlderProfiles = ConnectionMode;

TEST_F(OlderProfiles, ABrokenOneIsNamedAndSettingsThatAUserHasAlreadyStay) {
  const auto get_name = [](uint32_t id) { return "users/" + std::to_string(id) + ".odbx"; };
  for (const uint32_t user : {site_.hanako, site_.jiro}) WriteProfile(user);
  site_.Write("xn5/data/" + get_name(site_.taro), std::string(4096, 'x'));
  // An empty DB is enough to count as settings of her own. Nothing of the older profile is merged
  // into it, yet her older file is removed like that of a user who was converted.
  site_.Post("hanako", [] { Put(GetCurrentSystem(), "Personal/DB"); });
  site_.Connect(Connection::kShared);

  // Calls the site directly, as the Convert of the fixture is for sound conversions and this one
  // has to end with exit code 1.
  const Conversion conversion = site_.Convert();
  EXPECT_EQ(conversion.exit_code, 1);
  EXPECT_THAT(conversion.output, HasSubstr("(taro)"));
  EXPECT_TRUE(site_.HasDataFile(get_name(site_.taro)));
  EXPECT_FALSE(site_.HasDataFile(get_name(site_.hanako)));
  EXPECT_EQ(site_.Get("hanako", [] { return Main("Personal/DB/Libraries"); }), "none");
  ExpectProfileTaken(site_.jiro, site_.jiro);
}

using ConversionTimeLimit = ConnectionMode;

TEST_F(ConversionTimeLimit, AWalkStopsOnceItHasPassedAndGoesOnFromTheGivenId) {
  const uint32_t second = site_.Edit([] { return test_library::MakeLibrary("Second"); });
  site_.Edit([&] { GetLibraryRoot(second).SetProperty("Version", "8"); });
  for (const uint32_t user : {site_.taro, site_.hanako}) WriteProfile(user);
  site_.Connect(Connection::kShared);
  // The walks are told that they began 10 seconds ago. A limit of 9 has then passed, while one of
  // 10 has just been reached and does not stop them yet.
  const int32_t start = site_.GetTimeStamp() - 10;

  site_.Job([&] {
    // A walk that stops returns the id to go on from, here that of the first library, which is
    // still unconverted. A walk that gets to the end returns 0.
    EXPECT_EQ(GetFinalConverter().ConvertAll(0, start, 9), library_);
    EXPECT_EQ(GetFinalConverter().ConvertAll(second, start, 10), 0u);
    // The second walk began at the second library, so the first one keeps its version 8. In the
    // same way taro, who comes before hanako, keeps the older profile.
    EXPECT_EQ(Text(Root(), "Version") + " " + Text(GetLibraryRoot(second), "Version"), "8 9.0");
    EXPECT_EQ(ConvertPersonalData(0, start, 9), site_.boss);
    EXPECT_EQ(ConvertPersonalData(site_.hanako, start, 10), 0u);
  });
  EXPECT_TRUE(site_.HasDataFile("users/" + std::to_string(site_.taro) + ".odbx"));
  ExpectProfileTaken(site_.hanako, site_.hanako);
}

// One fails in its second step, after the first has written; the other does not even open.
TEST(BrokenLibraries, AreNamedAndLeftAsTheyWereWhileTheOthersAreConverted) {
  const Site site;
  Ids libraries;
  for (const char* name : {"First", "Halfway", "Unreadable", "Last"}) {
    libraries.push_back(site.Edit([&] { return test_library::MakeLibrary(name); }));
  }
  const uint32_t halfway = libraries[1], unreadable = libraries[2];
  site.Edit([&] {
    TakeBackTo(Release::kLumbrix);
    for (const uint32_t id : libraries) PutAccess(GetLibraryRoot(id), "Access", {{"All", 30}});
    // This object is all that sets Halfway apart from the sound libraries, and it makes the
    // conversion fail there. The rights were written by then, so the test can see whether they are
    // put back.
    Put(GetLibraryRoot(halfway), "AdvancedAccess", {}, "Items");
  });
  site.Write("xn5/data/db/" + std::to_string(unreadable) + ".lmbx", std::string(4096, 'x'));
  site.Connect(Connection::kShared);

  const Conversion conversion = site.Convert();
  EXPECT_EQ(conversion.exit_code, 1);
  EXPECT_THAT(conversion.output, AllOf(HasSubstr("Halfway"), HasSubstr("Unreadable")));
  site.Get("boss", [&] {
    EXPECT_THAT(ListIds(GetDBStore().GetObject("BrokenDBs")), ElementsAre(halfway, unreadable));
    // The catalogue reaches 9.0 in spite of the broken libraries. They are listed by id, and the
    // exit code is 1.
    EXPECT_EQ(Text(GetDBStore(), "Version"), "9.0");
    for (const uint32_t id : {libraries[0], libraries[3]}) {
      EXPECT_EQ(Text(GetLibraryRoot(id), "Version"), "9.0");
      EXPECT_EQ(Show(GetLibraryRoot(id), "Access"), "All=7");
    }
    // Entries have no version, and could never be converted later.
    for (const uint32_t id : libraries) {
      EXPECT_EQ(Show(GetLibrary(id), "EditAccess"), std::to_string(site.boss) + "=15");
    }
    // Halfway has neither a new version nor the new rights: its All is still 30, where the sound
    // libraries have 7. The step that succeeded was undone together with the one that failed.
    EXPECT_EQ(Text(GetLibraryRoot(halfway), "Version"), "");
    EXPECT_EQ(Show(GetLibraryRoot(halfway), "Access"), "All=30");
    for (const uint32_t id : libraries) {
      // Nobody may write to a library that was not converted, not even boss, who has full rights
      // on its entry. The comparison is true for First and Last and false for the two others.
      EXPECT_EQ(dbapp::HasAccessToRecord(HDBRights::kWrite, id, 0, 0),
                id != halfway && id != unreadable);
    }
  });
}

}  // namespace
}  // namespace older
