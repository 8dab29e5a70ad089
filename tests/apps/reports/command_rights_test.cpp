/*
 * Tries report commands as five users and checks with which error each is refused. One table tells
 * what right a method needs, the other what each user gets for each right, first on a public and
 * then on a private report. The fixture writes one report and gives everybody a draft of it; Try
 * then runs a command and always ends in an exception, so that the next try finds the same report.
 * The other tests cover copying a private report, deleting one whose author has gone, and storing
 * without a fitting draft.
 */
#include "apps/users/user_logic.h"
#include "report_desk.h"

namespace {

// The values before kNeedsCount are indexes into Outcome::errors, so their order has to match the
// columns of kOutcomes.
enum Needs { kReading, kTakingPart, kAuthorship, kOwnComment, kNeedsCount };

constexpr std::pair<const char*, Needs> kMethods[] = {
    {"AccessRead", kReading},      {"Read", kReading},      {"InitDraft", kReading},
    {"AddComment", kReading},      {"Subscribe", kReading}, {"SearchScheduleDate", kReading},
    {"Modify", kTakingPart},       {"Public", kTakingPart}, {"AddNotify", kTakingPart},
    {"RemoveNotify", kTakingPart}, {"Delete", kAuthorship}, {"DeleteComment", kOwnComment},
};

// Taro is the author and hanako a member, who has commented. Jiro is told of the report, misaki has
// subscribed to it while it was public, and ken is a stranger.
struct Outcome {
  bool is_private;
  const char* user;
  int32_t errors[kNeedsCount];
};
constexpr Outcome kOutcomes[] = {
    {false, "ken", {0, 16703, 16703, 14809}},
    {false, "misaki", {0, 16703, 16703, 14809}},
    {false, "jiro", {0, 0, 16703, 14809}},
    {false, "hanako", {0, 0, 16703, 0}},
    {false, "taro", {0, 0, 0, 14809}},
    {true, "ken", {16702, 16703, 16703, 16702}},
    {true, "misaki", {16702, 16703, 16703, 16702}},
    {true, "jiro", {0, 0, 16703, 14809}},
    {true, "hanako", {0, 0, 16703, 0}},
    {true, "taro", {0, 0, 0, 14809}},
};

class ReportRights : public ReportDesk {
 protected:
  ReportRights() {
    Call(misaki, report, "Subscribe");
    Call(hanako, report, "AddComment", {{"Comment", "Mine"}});
    // Hers is the only comment added so far, so the first ID is the one to keep.
    comment = site.Get(taro, [&] { return ListIds(FindReport(report)->GetObject("Comments"))[0]; });
    // Everybody has a draft of the report, made while he could read it.
    for (const uint32_t user : everybody) Begin(user, report);
  }

  void MakePrivate() const {
    // Misaki is on neither list, so her subscription alone no longer lets her read.
    Fill(taro, report, {.members = {hanako}, .readers = {jiro}, .is_private = true});
    Call(taro, report, "Modify");
    Begin(taro, report);
  }

  // It commits nothing, so that every try meets the same report.
  int32_t Try(uint32_t user, const char* method) const {
    // Thrown once the command has returned, hence it shows that the command itself raised nothing;
    // it must differ from the error codes in the table.
    constexpr int32_t kWentThrough = 1;
    const int32_t error = ErrorOf([&] {
      site.Post(user, [&] {
        AddArguments({{"Comment", "Hello"}, {"CommentID", comment}, {"Notify", ken}});
        CallForReport(report, method);
        throw HServerException(kWentThrough);
      });
    });
    return error == kWentThrough ? 0 : error;
  }

  const uint32_t report = Write(taro, {.members = {hanako}, .readers = {jiro}});
  uint32_t comment = 0;
};

TEST_F(ReportRights, EveryMethodAsksForItsRight) {
  for (const bool is_private : {false, true}) {
    // Nothing makes the report public again, so the public rows have to come first.
    if (is_private) MakePrivate();
    for (const Outcome& outcome : kOutcomes) {
      if (outcome.is_private != is_private) continue;
      for (const auto& [method, needs] : kMethods) {
        EXPECT_EQ(Try(site.GetUserId(outcome.user), method), outcome.errors[needs])
            << method << " by " << outcome.user << (is_private ? ", private" : "");
      }
    }
  }
}

TEST_F(ReportRights, APrivateReportIsNoTemplateForAStranger) {
  MakePrivate();
  EXPECT_EQ(ErrorOf([&] { Begin(ken, 0, {{"SID", report}}); }), 16702);
  EXPECT_EQ(ErrorOf([&] { Begin(jiro, 0, {{"SID", report}}); }), 0);
}

TEST_F(ReportRights, TheReportOfSomebodyWhoHasLeftFallsToItsParticipants) {
  ASSERT_TRUE(site.Post(ken, [&] { return UserLogic::DeleteUser(taro); }));
  EXPECT_EQ(Try(misaki, "Delete"), 16703);
  EXPECT_EQ(Try(jiro, "Delete"), 0);
}

TEST_F(ReportRights, AnEmptyOrForeignDraftIsNotStored) {
  const uint32_t other = Write(taro, {.members = {taro}});
  Call(taro, 0, "ClearDraft");
  EXPECT_EQ(ErrorOf([&] { Call(taro, 0, "Entry"); }), 10204);
  Call(taro, report, "ClearDraft");
  EXPECT_NE(ErrorOf([&] { Call(taro, report, "Modify"); }), 0);

  Begin(taro, report);
  const auto modify_other = [&] {
    // The draft belongs to report while RID names the other one, so Modify has to refuse it.
    AddArguments({{"SSID", "report"}, {"DRKey", report}, {"RID", other}});
    CallCommand("Report", "Modify");
  };
  EXPECT_EQ(ErrorOf([&] { site.Post(taro, modify_other); }), 501);
}

}  // namespace
