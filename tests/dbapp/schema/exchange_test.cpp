#include "dbapp/schema/catalogue/trash.h"
#include "dbapp/schema/exchange/mail_record.h"
#include "dbapp/schema/exchange/record_copier.h"
#include "dbapp/schema/unreached/feed.h"
#include "library_design.h"
#include "mobile/local_request.h"
#include "support/mail_servers.h"

using namespace dbapp;
using namespace test_library;
using testing::ElementsAre;

namespace {

class RecordCopiers : public LibraryDesign {
 protected:
  RecordCopiers() {
    Edit([&] {
      destination_ = MakeLibrary("Archive");
      GetOrCreateRecordCopiers(Root()).AddNew().SetDestination(destination_);
    });
  }

  HDBRecordCopier& Copier() { return *GetRecordCopiers(Root())->ListParts().at(0); }
  uint32_t AddThere(const char* type) {
    return CreateLibraryField(destination_, GetFieldTypeCode(type)).GetOID();
  }

  uint32_t destination_ = 0;
};

TEST_F(RecordCopiers, PairFieldsWhoseTypesFitAndEachOnlyOnce) {
  Edit([&] {
    for (const auto& [source, destination, error] : {std::tuple{"String", "Number", 0},
                                                     {"Text", "String", 13940},
                                                     {"Radio", "Select", 13940},
                                                     {"Calc", "Number", 0},
                                                     {"CountButton", "Number", 13940},
                                                     {"TimeCalc", "Text", 13940}}) {
      const uint32_t here = AddField(source), there = AddThere(destination);
      EXPECT_EQ(ErrorOf([&] { Copier().AddFieldPair(here, there); }), error) << source;
    }
    const HDBRecordCopier::FieldPair pair = Copier().ListFieldPairs().at(1);
    EXPECT_EQ(Copier().GetSourceFieldOf(pair.destination), &Field(pair.source));
    EXPECT_EQ(ErrorOf([&] { Copier().AddFieldPair(pair.source, AddThere("Text")); }), 13943);
    EXPECT_EQ(ErrorOf([&] { Copier().AddFieldPair(AddField("Number"), pair.destination); }), 13943);
    EXPECT_EQ(ErrorOf([&] { Copier().AddFieldPair(9999, pair.destination); }), 501);
  });
  EXPECT_EQ(ErrorOf([&] { site_.Post("taro", [&] { Copier().SetDestination(destination_); }); }),
            13947);
}

TEST_F(RecordCopiers, TellWhyTheyCannotCopy) {
  const uint32_t here = Edit([&] { return AddField("String"); });
  const uint32_t there = Edit([&] { return AddThere("String"); });
  EXPECT_FALSE(Edit([&] { return Copier().EnableCopy(); }));
  Edit([&] { Copier().AddFieldPair(here, there); });
  EXPECT_TRUE(site_.Get("boss", [&] { return HasFlag(Copier(), "EnableCopy"); }));
  EXPECT_FALSE(site_.Get("taro", [&] { return HasFlag(Copier(), "EnableCopy"); }));

  const auto other = [&]() -> HTarget& { return GetLibraryRoot(destination_); };
  const std::pair<std::function<void()>, int32_t> kCases[] = {
      {[&] { MarkLibraryDeleted(destination_); }, 13944},
      {[&] { Copier().SetProperty("DID", 9999); }, 13944},
      {[&] { GetOrCreateFields(Root()).RemoveByOID(here); }, 13945},
      {[&] { GetOrCreateFields(other()).RemoveByOID(there); }, 13946},
      {[&] { OpenOnlyTo(Field(here), "taro"); }, 13876},
      {[&] { OpenOnlyTo(GetField(other(), there), "taro"); }, 13876},
      {[&] { OpenOnlyTo(other(), "taro"); }, 13876},
      {[&] { OpenOnlyTo(*GetLibraryFolder(destination_), "taro"); }, 13876},
      {[&] { Field(here).SetProperty("Type", "Text"); }, 13940},
      {[] {}, 0},
  };
  for (const auto& test : kCases) {
    const auto change_and_check = [&] {
      test.first();
      Copier().CheckReadyToCopy();
    };
    EXPECT_EQ(ErrorOf([&] { Edit(change_and_check); }), test.second) << &test - kCases;
  }
}

TEST_F(RecordCopiers, FollowTheirDestinationToItsNewIdOrGo) {
  Edit([&] {
    RemapCopierDestinations(library_, Numbers{9999, destination_}, Numbers{1, library_});
    EXPECT_EQ(Copier().GetDestinationId(), library_);
    RemapCopierDestinations(library_, Numbers{library_}, {});
    EXPECT_TRUE(GetRecordCopiers(Root())->IsEmpty());
  });
}

using Feeds = LibraryDesign;

TEST_F(Feeds, EachHasAKeyOfItsOwn) {
  Edit([&] {
    HDBFeeds& feeds = GetOrCreateFeeds(Root());
    HDBFeed& feed = feeds.AddNew();
    HDBFeed& copy = feeds.AddNew();
    feed.SetUniqueName(feeds, "News");
    feed.SetMaxViewItem(500);
    feed.CopyTo(feeds, copy);
    EXPECT_THAT(copy.GetKey().GetText(),
                testing::MatchesRegex("[0-9a-z]{33}" + std::to_string(copy.GetOID())));
    EXPECT_NE(copy.GetKey().Left(33), feed.GetKey().Left(33));
    EXPECT_EQ(copy.GetMaxViewItem(), 100);
    EXPECT_EQ(copy.GetName(), "News - 1");
    EXPECT_EQ(ErrorOf([&] { copy.SetUniqueName(feeds, "News"); }), 13630);
  });
}

class MailRecords : public LibraryDesign {
 protected:
  HDBMailRecordConf& Settings() { return GetOrCreateLibraryMailRecordConf(Root()); }
};

TEST_F(MailRecords, EachPartOfAMailNeedsItsKindOfFieldAndADraftDropsThoseThatAreGone) {
  Edit([&] {
    const uint32_t line = AddField("String"), text = AddField("Text"), date = AddField("Date");
    EXPECT_EQ(ErrorOf([&] { Settings().SetFromFieldID(text); }), 13681);
    EXPECT_EQ(ErrorOf([&] { Settings().SetDateFieldID(date); }), 13683);
    EXPECT_EQ(ErrorOf([&] { Settings().AddFieldHeader(date, "To"); }), 13684);
    EXPECT_EQ(ErrorOf([&] { Settings().SetMailSourceFieldID(text); }), 13687);
    EXPECT_TRUE(Settings().HasNoField());
    Settings().SetSubjectFieldID(line);
    Settings().SetContentFieldID(text);
    Settings().AddFieldHeader(line, "To");
    Settings().AddFieldHeader(text, "Cc");
    Settings().SetPOP3Password("secret");
    GetOrCreateFields(Root()).RemoveByOID(text);

    AddArguments({{"DID", library_}});
    auto& draft = GetOrCreateChild<HDBMailRecordConfDraft>(GetDBStore(), "Draft");
    draft.CopyFrom(Settings());
    EXPECT_EQ(draft.GetSubjectFieldID(), line);
    EXPECT_EQ(draft.GetContentFieldID(), 0u);
    EXPECT_EQ(draft.GetFieldHeader(line), "To");
    EXPECT_EQ(draft.GetFieldHeader(text), "");
    EXPECT_EQ(draft.GetPOP3Password(), "secret");
    EXPECT_LT(draft.GetProperty("_POP3Password").GetString().Find("secret"), 0);
  });
}

TEST_F(MailRecords, AdmittedUsersCountOnlyWhileTheirIdsMeanTheSame) {
  Edit([&] {
    for (const uint32_t id : {taro_, hanako_, jiro_}) {
      FindUser(id)->SetProperty("Mail",
                                FindUser(id)->GetProperty("Name").GetString() + "@a.example");
    }
    Settings().AddAdmittedUser(taro_);
    Settings().AddAdmittedAddress(" b.example ");
    EXPECT_TRUE(Settings().IsAdmitted("TARO@a.example"));
  });
  GiveIdsANewMeaning();
  Edit([&] {
    EXPECT_FALSE(Settings().IsAdmitted("taro@a.example"));
    Settings().AddAdmittedUser(hanako_);
    Settings().AddAdmittedUser(jiro_);
    for (const char* sender : {"hanako@a.example", "jiro@a.example", "x@b.example"}) {
      EXPECT_TRUE(Settings().IsAdmitted(sender)) << sender;
    }
    EXPECT_FALSE(Settings().IsAdmitted("taro@a.example"));
  });
}

TEST_F(MailRecords, TheIdsOfMailsLeftOnTheServerStaySorted) {
  Edit([&] {
    for (const char* id : {"b", "d", "a", "b", "c", "B"}) Settings().AddNotDeletedMailUID(id);
    for (const char* id : {"c", "bb", "z"}) Settings().RemoveNotDeletedMailUID(id);
    EXPECT_THAT(Settings().GetNotDeletedMailUIDList(), ElementsAre("B", "a", "b", "d"));
  });
}

TEST_F(MailRecords, TheLogInIsTriedAtARealServer) {
  const MailServers servers;
  const ReservedPort silent;
  const auto log_in = [&](const std::string& port, const char* password) {
    return Edit([&] {
      Settings().SetPOP3Server("127.0.0.1");
      Settings().SetPOP3Port(port);
      Settings().SetPOP3Account("hanako");
      Settings().SetPOP3Password(password);
      return ErrorOf([&] { Settings().TestPOP3Login(); });
    });
  };
  EXPECT_EQ(log_in(servers.pop3.ToString(), "himitsu"), 0);
  EXPECT_EQ(log_in(servers.pop3.ToString(), "wrong"), 11102);
  EXPECT_EQ(log_in(silent.ToString(), "himitsu"), 1101);
  EXPECT_EQ(log_in("70000", "himitsu"), 13893);
}

}  // namespace
