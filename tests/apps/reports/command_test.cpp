/*
 * Sends report commands as different users of a test site and checks what is refused, what is
 * stored and who gets to hear of it. A report starts as a draft: InitDraft opens it, the SetDraft
 * methods change it, and Entry or Modify stores it. Tests write reports along this path, act on
 * them as somebody else and read the result back. The methods of one Send or Refusal share a form,
 * and a later one meets what the earlier ones left.
 */
#include "apps/address/books.h"
#include "apps/address/cards.h"
#include "apps/notify/history/histories.h"
#include "apps/notify/history/notice_history.h"
#include "apps/reports/delivery.h"
#include "apps/reports/discussion.h"
#include "apps/reports/draft.h"
#include "apps/reports/life_cycle.h"
#include "apps/reports/notices.h"
#include "apps/users/user_logic.h"
#include "office.h"
#include "server/stored.h"
#include "support/phone.h"
#include "system/data_system.h"
#include "system/login_user.h"

namespace {

using namespace HReportLogic;
using testing::ElementsAre;
using testing::IsEmpty;

class ReportCommand : public ReportOffice {
 protected:
  // By taro, with hanako as a member and jiro notified. Ken has subscribed while he could.
  uint32_t WriteForAll(bool is_private) {
    // Those to notify follow the members, so hanako is taken off that list again to leave her a
    // member only; jiro gets his rights through the list alone.
    const uint32_t id = Write("taro", User("Member", "hanako"));
    Send("taro", Field("RID", id) + User("Notify", "hanako"), {"RemoveNotify"});
    Send("taro", Field("RID", id) + User("Notify", "jiro"), {"AddNotify"});
    // This has to come before MakePrivate, after which ken would be refused with 16702.
    Send("ken", Field("RID", id), {"Subscribe"});
    if (is_private) site.Post("taro", [&] { MakePrivate(id); });
    return id;
  }
  Ids ListInDraft(const std::string& account, const char* list) {
    return site.Get(account, [&] {
      AddArguments("SSID=report");
      return reports::IdList(GetReportDraft(), list).Get();
    });
  }
};

TEST_F(ReportCommand, EachMethodAsksItsRight) {
  enum Right { kAnybody, kReader, kParticipant, kAuthor };
  const struct {
    const char* method;
    Right right;
    const char* field = "RID";
  } kMethods[] = {
      {"InitDraft", kReader},   {"InitDraft", kReader, "SID"},   {"Read", kReader},
      {"AccessRead", kReader},  {"Subscribe", kReader},          {"Unsubscribe", kAnybody},
      {"AddComment", kReader},  {"SearchScheduleDate", kReader}, {"Modify", kParticipant},
      {"Public", kParticipant}, {"AddNotify", kParticipant},     {"RemoveNotify", kParticipant},
      {"Delete", kAuthor}};
  constexpr int32_t kAllowed = 1;
  for (const bool is_private : {false, true}) {
    const uint32_t id = WriteForAll(is_private);
    for (const std::string who : {"yuko", "ken", "jiro", "hanako", "taro"}) {
      const bool takes_part = who != "yuko" && who != "ken";
      // Modify needs a draft, and without one would fail for another reason than a missing right.
      if (takes_part) Send(who, Field("RID", id), {"InitDraft"});
      // For ken and a private report this gives {1, 16702, 16703, 16703}: he may unsubscribe but
      // has lost the right to read, and his subscription does not make him a participant.
      const int32_t outcomes[] = {kAllowed, takes_part || !is_private ? kAllowed : 16702,
                                  takes_part ? kAllowed : 16703, who == "taro" ? kAllowed : 16703};
      for (const auto& [method, right, field] : kMethods) {
        const auto call_and_undo = [&] {
          AddArguments("SSID=report&Comment=Well" + Field(field, id));
          CallCommand("Report", method, {id});
          // Reached only if the command raised nothing; leaving the request by an exception
          // discards its changes, so that the next call finds the report as it was.
          throw HServerException(kAllowed);
        };
        EXPECT_EQ(ErrorOf([&] { site.Post(who, call_and_undo); }), outcomes[right])
            << who << " " << method << (is_private ? " private" : " public");
      }
    }
  }
}

TEST_F(ReportCommand, ACommentIsItsAuthorsAndAnOrphanItsParticipants) {
  const uint32_t id = WriteForAll(false);
  const uint32_t comment = site.Post("ken", [&] { return AddComment(id, {.contents = "Well"}); });
  const std::string form = Field("RID", id) + Field("CommentID", comment);
  EXPECT_EQ(Refusal("taro", form, {"DeleteComment"}), 14809);
  site.Post("taro", [&] { MakePrivate(id); });
  // Ken wrote the comment, but the right to read the report is asked first, and he no longer has
  // it.
  EXPECT_EQ(Refusal("ken", form, {"DeleteComment"}), 16702);

  // With taro's record gone the report has no author left, and its participants may delete it; ken
  // as a mere subscriber still may not.
  site.Post("taro", [&] { AsCollection(GetUsersObject())->RemoveByOID(site.GetUserId("taro")); });
  EXPECT_EQ(Refusal("ken", form, {"Delete"}), 16703);
  EXPECT_EQ(Refusal("hanako", form, {"Delete"}), 0);
  // Deleting a report that is already gone is accepted, while Public on it ends with 501.
  EXPECT_EQ(Refusal("hanako", form, {"Delete"}), 0);
  EXPECT_EQ(Refusal("hanako", form, {"Public"}), 501);
}

TEST_F(ReportCommand, OnlyACheckedDraftOfThisReportIsStored) {
  const uint32_t first = Write("taro");
  const uint32_t second = Write("taro");
  EXPECT_EQ(Refusal("taro", "", {"ClearDraft", "Entry"}), 10204);
  EXPECT_EQ(Refusal("taro", Field("RID", first), {"ClearDraft", "Modify"}), 501);
  Send("taro", Field("RID", first), {"InitDraft"});
  EXPECT_EQ(Refusal("taro", Field("RID", second), {"Modify"}), 501);
  EXPECT_EQ(Refusal("taro", Field("RID", first), {"SetDraft", "Modify"}), 10204);

  site.Configure("UpperLimit", "ReportCount", 3);
  Write("taro");
  // Three are allowed: the first two and the one just written fill the limit, so the fourth is
  // refused.
  EXPECT_EQ(ErrorOf([&] { Write("taro"); }), 16723);
}

TEST_F(ReportCommand, TheFormDecidesWhatADraftNeeds) {
  using enum reports::ItemUse;
  const std::string answer = "&" + std::to_string(AddItem("Type=String&Necessary=1")) + "=x";
  // A disabled item is not asked for, though it is marked as necessary; otherwise the cases with
  // only answer would end in 10204.
  AddItem("Type=String&Necessary=1&Disable=1");
  // Each case sets the two built-in items anew and sends one form. An answer alone is enough while
  // both are optional, a year and month with SetDate=x give 10401, and a missing necessary part
  // gives 10204. An end of 9:00 before a start of 18:00 gives 10404, but the same fields pass once
  // Time is disabled.
  const struct {
    reports::ItemUse partner, time;
    std::string form;
    int32_t error;
  } kCases[] = {
      {kOptional, kOptional, answer, 0},
      {kOptional, kOptional, "", 10204},
      {kOptional, kOptional, answer + "&SetDate.Year=2024&SetDate.Month=2&SetDate=x", 10401},
      {kNecessary, kOptional, answer, 10204},
      {kNecessary, kNecessary, answer + "&Partner=P", 10204},
      {kNecessary, kNecessary, answer + "&Partner=P&EndTime=tm.9.0.0", 0},
      {kOptional, kOptional, answer + "&SetTime=tm.18.0.0&EndTime=tm.9.0.0", 10404},
      {kDisabled, kDisabled, answer + "&SetTime=tm.18.0.0&EndTime=tm.9.0.0", 0},
  };
  for (const auto& [partner, time, form, error] : kCases) {
    site.Post("taro",
              [&] { SetFormBuiltInItem("Partner", partner), SetFormBuiltInItem("Time", time); });
    EXPECT_EQ(ErrorOf([&] { Write("taro", form); }), error) << form;
  }
}

TEST_F(ReportCommand, AnItemOfTheFormIsChecked) {
  // A menu of %0D%0A holds only a line break and so no choice, which gives 10204, whereas a%0Ab
  // gives the two choices a and b.
  for (const auto& [fields, error] : {std::pair{"Type=check", 0},
                                      {"Type=Date", 16704},
                                      {"Type=String&Name=", 10204},
                                      {"Type=Text&Cols=40&Rows=0", 10201},
                                      {"Type=Text&Cols=abc&Rows=3", 10201},
                                      {"Type=Select&Menu=%0D%0A", 10204},
                                      {"Type=Select&Menu=a%0Ab", 0}}) {
    EXPECT_EQ(ErrorOf([&] { AddItem(fields); }), error) << fields;
  }
}

TEST_F(ReportCommand, AChangedItemKeepsItsType) {
  const uint32_t id = AddItem("Type=Select&Menu=a%0Ab&Necessary=1");
  site.Post("taro", [&] {
    // The form asks for another type, which is ignored; it lacks Necessary, which is thereby
    // cleared, and its single choice replaces the two of the old menu.
    AddArguments("Type=File&Name=Result&Menu=c");
    ModifyFormItem(id, Form());
    EXPECT_EQ(ErrorOf([&] { ModifyFormItem(id + 100, Form()); }), 501);
  });
  site.Get("taro", [&] {
    HObject& item = *GetFormItems().GetByOID(id);
    EXPECT_EQ(item.GetProperty("Name"), HValue("Result"));
    EXPECT_EQ(item.GetProperty("Type"), HValue("Select"));
    EXPECT_FALSE(HasFlag(item, "Necessary"));
    EXPECT_EQ(AsVector(item.GetObject("Menu"))->GetCount(), 1);
  });
}

TEST_F(ReportCommand, ANewListToNotifyGivesAndTakesAPrivateReport) {
  const uint32_t id = Send("taro", Completed("Private=1" + User("SUID", "jiro")),
                           {"InitDraft", "SetDraftNotify", "SetDraft", "Entry"})
                          .GetDWord();
  const auto is_new_to = [&](const char* account) {
    return site.Get(account,
                    [&] { return reports::GetUnreadList(site.GetUserId(account)).Contains(id); });
  };
  ASSERT_TRUE(is_new_to("jiro"));

  const bool may_still_read = site.Post("jiro", [&] {
    // The form replaces the whole list: jiro is not on it and so loses the private report, ken
    // gains it, and 99999 belongs to nobody and is dropped. SetNotify answers whether the caller
    // himself may still read.
    AddArguments({{"Notify", site.GetUserId("ken")}, {"Notify", 99999}});
    return SetNotify(id, Form());
  });
  EXPECT_FALSE(may_still_read);
  EXPECT_FALSE(is_new_to("jiro"));
  EXPECT_TRUE(is_new_to("ken"));
  EXPECT_THAT(
      site.Get("taro", [&] { return reports::IdList(reports::GetReport(id), "Subscribes").Get(); }),
      ElementsAre(site.GetUserId("taro"), site.GetUserId("ken")));
}

TEST_F(ReportCommand, ThoseToNotifyFollowMembersAndCompaniesUntilTheyAreChosen) {
  const uint32_t company = AddCompany("Asahi");
  const uint32_t hanako = site.GetUserId("hanako"), jiro = site.GetUserId("jiro");
  site.Post("taro", [&] {
    reports::IdList(*AddressLogic::FindCard(company), "Users").Assign(Ids{jiro, FindLoginUserId()});
  });
  Send("taro", Field("CID", company), {"InitDraft"});
  EXPECT_THAT(ListInDraft("taro", "Notify"), ElementsAre(jiro));
  Send("taro", Field("SUID", hanako), {"SetDraftMember", "SetDraft"});
  EXPECT_THAT(ListInDraft("taro", "Notify"), ElementsAre(hanako, jiro));
  // Hanako remains a member, yet once taken off by hand she is not added again by SetDraft.
  Send("taro", Field("OUT", hanako), {"SetDraftNotify", "SetDraft"});
  EXPECT_THAT(ListInDraft("taro", "Notify"), ElementsAre(jiro));
  // Jiro was there only through the company and goes with it.
  site.Post("taro", [&] { AddArguments("SSID=report"), RemoveDraftCompany(company); });
  EXPECT_THAT(ListInDraft("taro", "Notify"), IsEmpty());
}

TEST_F(ReportCommand, AClosedCompanyIsKeptButNeverAdded) {
  // The access form names taro alone, so that hanako cannot see the cards of this book.
  const uint32_t book = site.Post("taro", [&] {
    AddArguments("All=0&" + std::to_string(site.GetUserId("taro")) + "=100");
    const uint32_t id = AddressLogic::AddBook("Closed");
    AddressLogic::SetBookAccess(id, false, Form());
    return id;
  });
  const uint32_t company = AddCompany("Hidden", "", book);
  const uint32_t id = Write("taro", Field("CID", company) + User("Member", "hanako"));
  // Three fields name the company directly, and the fourth copies a report that has it; none may
  // bring it into hanako's new draft.
  for (const std::string& form : {Field("CID", company), Field("SCID", company),
                                  Field("Company", company), Field("SID", id)}) {
    Send("hanako", form, {"InitDraft", "SetDraftCompany", "SetDraft"});
    EXPECT_THAT(ListInDraft("hanako", "Companies"), IsEmpty()) << form;
  }
  // On an edit the company is already in the report, so hanako may take it out and put it back
  // without being able to see it.
  Send("hanako", Field("RID", id) + Field("OUT", company) + Field("SCID", company),
       {"InitDraft", "SetDraftCompany", "SetDraft"});
  EXPECT_THAT(ListInDraft("hanako", "Companies"), ElementsAre(company));

  for (const auto& [who, count] : {std::pair{"taro", 1}, {"hanako", 0}}) {
    site.Get(who, [&] {
      HObject* rows = reports::GetRoot().GetRelation("Calendar")->GetObject("RowSet");
      AsVector(rows->GetObject("SearchItems"))->Add("Company");
      rows->SetProperty("SearchText", "hidden");
      EXPECT_EQ(std::ssize(ListRows(rows)), count) << who;
    });
  }
}

TEST_F(ReportCommand, AnEditLeavesThoseWhoAreGoneWithTheirNames) {
  const uint32_t asahi = AddCompany("Asahi"), fuji = AddCompany("Fuji");
  const uint32_t id = Write("taro", Field("Company", asahi) + Field("Company", fuji) +
                                        User("Member", "ken") + User("Member", "hanako"));
  site.Post("taro", [&] {
    UserLogic::DeleteUser(site.GetUserId("ken"));
    AddressLogic::DeleteCompany(asahi);
  });
  // Ken and asahi no longer exist when the draft is filled from the report, so their names can
  // come only from what the report itself keeps; the edit puts them after those still there.
  Send("taro", Completed(Field("RID", id)), {"InitDraft", "SetDraft", "Modify"});
  site.Get("taro", [&] {
    std::vector<std::string> names;
    for (const char* list : {"Members", "Companies"}) {
      for (HObject* entry : ListMembers(reports::GetReport(id).GetObject(list))) {
        names.push_back(entry->GetProperty("Name").GetString().GetText());
      }
    }
    EXPECT_THAT(names, ElementsAre("hanako", "taro", "ken", "Fuji ", "Asahi "));
  });
}

TEST_F(ReportCommand, TheCompanysPageListsWhatOneMayRead) {
  const uint32_t company = AddCompany("Asahi");
  Write("taro", "Subject=OpenVisit" + Field("CID", company));
  Write("taro", "Subject=ClosedVisit&Private=1" + Field("CID", company));
  for (const std::string who : {"taro", "ken"}) {
    Phone phone(site);
    phone.LogIn(who);
    const Answer page = phone.Get("p=address/company" + Field("ID", company));
    EXPECT_TRUE(page.Shows("OpenVisit")) << page.page;
    EXPECT_EQ(page.Shows("ClosedVisit"), who == "taro");
  }
}

TEST_F(ReportCommand, TheHistoryTellsWhatWasNewOnOpening) {
  const uint32_t id = WriteForAll(false);
  // The operation, the modifier and whether it was an edit; empty when nothing is recorded.
  const auto open = [&](const char* who) {
    // The clock moves before and after, so that a reading and the next change do not share a time
    // stamp.
    site.PassTime(60);
    const std::string told = site.Post(who, [&]() -> std::string {
      // The history entry must be made before Read, which marks the report as read and would leave
      // nothing new to record.
      HNoticeHistory* entry = AddReportHistory(GetMentionHistoryList(), {.id = id});
      Read(id);
      if (!entry) return "";
      return HString::Formatted("%ld %s%s", entry->GetProperty("HistoryOperation").GetLong(),
                                entry->GetProperty("HistoryModifier").GetString(),
                                HasFlag(*entry, "ContentChanged") ? " edit" : "")
          .GetText();
    });
    site.PassTime(60);
    return told;
  };
  EXPECT_EQ(open("yuko"), "");
  EXPECT_EQ(open("taro"), "");
  EXPECT_EQ(open("hanako"), "0 taro");
  EXPECT_EQ(open("hanako"), "");
  site.Post("ken",
            [&] { AddComment(id, {.contents = "Well", .mentions = {site.GetUserId("yuko")}}); });
  EXPECT_EQ(open("hanako"), "1 ken");
  EXPECT_EQ(open("yuko"), "1 ken");
  Send("jiro", Field("RID", id), {"InitDraft", "Modify"});
  EXPECT_EQ(open("hanako"), "1 jiro edit");
  Send("taro", Field("RID", id) + User("Notify", "hanako"), {"AddNotify"});
  EXPECT_EQ(open("hanako"), "6 ken");
}

TEST_F(ReportCommand, ReadingCleansTheUnreadListAfterAHundredReadings) {
  const uint32_t id = WriteForAll(false);
  const auto read_with_count = [&](int32_t count) {
    // Setting the count by hand brings it to the limit with a single reading. At 98 it goes to 99
    // and the unread list stays; at 100 it goes back to 0 and the list is cleaned.
    site.Post("hanako", [&] { GetPersonalReport().SetProperty("Check", count); });
    site.Get("hanako", [&] {
      HQXDataSystem::GetInstance().TryToWriteStore("Personal");
      AddArguments({{"RID", id}});
      CallCommand("Report", "Read");
    });
    return site.Get("hanako", [] {
      return std::pair(GetPersonalReport().GetProperty("Check").GetLong(),
                       reports::GetUnreadList(FindLoginUserId()).IsEmpty());
    });
  };
  EXPECT_EQ(read_with_count(98), std::pair(99, false));
  EXPECT_EQ(read_with_count(99), std::pair(99, false));
  EXPECT_EQ(read_with_count(100), std::pair(0, true));
}

TEST_F(ReportCommand, ManagersAreEverybodyOrTheNamed) {
  const auto is_manager = [&](const char* who) { return site.Get(who, IsManager); };
  for (const Management management : {Management::kRestricted, Management::kOpen}) {
    // SetManagers is called directly, so the second round works although the first has left taro
    // no manager.
    site.Post("taro",
              [&] { AddArguments(User("Managers", "jiro")), SetManagers(management, Form()); });
    EXPECT_TRUE(is_manager("jiro"));
    EXPECT_EQ(is_manager("taro"), management == Management::kOpen);
  }
}

}  // namespace
