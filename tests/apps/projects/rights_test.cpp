/*
 * A table of outcomes is checked against the project commands: who may call what, while the
 * project is public, private or finished. Become brings the shared project into a state, Try calls
 * one command as one user and undoes it, and the error is compared with the entry for the right
 * which that command needs. The remaining tests cover the commands that merely answer whether a
 * right exists, and the cases of a deleted project, a deleted leader and simple replies.
 */
#include "apps/projects/rights.h"

#include "apps/users/user_logic.h"
#include "foundation/values/flag.h"
#include "project_site.h"

namespace {

// The values index Outcome::errors, so a new right needs its place in every row of kOutcomes as
// well.
enum class Needs { kReading, kManaging, kModifying, kBeingInTask, kOwnComment };
enum class State { kPublic, kPrivate, kFinished };

constexpr std::pair<const char*, Needs> kMethods[] = {
    {"Read", Needs::kReading},
    {"IsModifiedContents", Needs::kReading},
    {"Modify", Needs::kManaging},
    {"Finish", Needs::kManaging},
    {"Resume", Needs::kManaging},
    {"Delete", Needs::kManaging},
    {"Update", Needs::kModifying},
    {"EntryTheme", Needs::kModifying},
    {"ModifyTheme", Needs::kModifying},
    {"DeleteTheme", Needs::kModifying},
    {"EntryTask", Needs::kModifying},
    {"ModifyTask", Needs::kModifying},
    {"DeleteTask", Needs::kModifying},
    {"AddComment", Needs::kModifying},
    {"StartTask", Needs::kBeingInTask},
    {"FinishTask", Needs::kBeingInTask},
    {"SetTaskStatus", Needs::kBeingInTask},
    {"DeleteComment", Needs::kOwnComment},
};

// Taro has made the project and is no member, jiro leads it and is none either. Hanako is its
// member, works on its task and has written its comment. Ken is a stranger.
struct Outcome {
  State state;
  const char* user;
  // In the order of Needs.
  int32_t errors[5];
};
// Managing and modifying are separate rights: in a public project jiro, who leads it, may finish
// it but not add a theme, and for hanako it is the other way round. Once the project is finished,
// modifying gives hanako 16207, while ken, who never had that right, still gets 16206.
constexpr Outcome kOutcomes[] = {
    {State::kPublic, "ken", {0, 16206, 16206, 16206, 16206}},
    {State::kPublic, "hanako", {0, 16206, 0, 0, 0}},
    {State::kPublic, "jiro", {0, 0, 16206, 16206, 16206}},
    {State::kPublic, "taro", {0, 0, 0, 16206, 14809}},
    {State::kPublic, "", {16206, 16206, 16206, 16206, 16206}},
    {State::kPrivate, "ken", {16206, 16206, 16206, 16206, 16206}},
    {State::kPrivate, "hanako", {0, 16206, 0, 0, 0}},
    {State::kPrivate, "jiro", {16206, 16206, 16206, 16206, 16206}},
    {State::kPrivate, "taro", {0, 0, 0, 16206, 14809}},
    {State::kFinished, "ken", {0, 16206, 16206, 16206, 16206}},
    {State::kFinished, "hanako", {0, 16206, 16207, 16206, 16207}},
    {State::kFinished, "jiro", {0, 0, 16206, 16206, 16206}},
    {State::kFinished, "taro", {0, 0, 16207, 16206, 16207}},
};

class ProjectRights : public ProjectSite {
 protected:
  ProjectRights() {
    site.Post("taro", [&] {
      theme = MakeTheme(root, "Theme");
      task = MakeTask(root, "Task", {hanako});
      // A task that has not started refuses to be finished, so without this FinishTask could not
      // go through for hanako.
      StartTask(project, task, Day(2));
      document = MakeDocument(root, "Paper");
    });
    // A request of her own, because the comment has to be hanako's for kOwnComment to mean
    // anything.
    comment = site.Post("hanako", [&] { return AddComment(project, document, {"mine"}); });
  }

  // Sets leader, members and privacy anew each time, so the states can follow each other in any
  // order. Taro can do this from every state, since as the maker he keeps the right to manage.
  void Become(State state) const {
    site.Post("taro", [&] {
      const HValue privacy = TrueOrEmpty(state == State::kPrivate);
      ModifyProjectWithLogo(
          project, FormOf({{"Name", "Launch"}, {"UID", jiro}, {"Private", privacy}}, {hanako}),
          Days(1, 31), nullptr);
      // Resuming also undoes a finish left by an earlier state.
      state == State::kFinished ? FinishProjectToday(project) : ResumeProject(project);
    });
  }

  HValue Call(const char* method) const {
    // One set of arguments serves all the methods in kMethods, so a method added there may need
    // its own argument here.
    AddArguments({{"PID", project},
                  {"AID", theme},
                  {"TID", task},
                  {"DID", document},
                  {"CID", comment},
                  {"Pos", root},
                  {"Name", "New"},
                  {"UID", taro},
                  {"LID", taro},
                  {"Comment", "Hello"},
                  {"SetDate", Day(1)},
                  {"EndDate", Day(31)}});
    return CallCommand("Project", method, {project, document});
  }

  // It commits nothing, so that every try meets the same project.
  int32_t Try(const char* user, const char* method) const {
    // Thrown once the call has succeeded, to abandon the request. It must differ from every error
    // that a command can raise, or a refusal would be taken for success.
    constexpr int32_t kWentThrough = 1;
    const int32_t error = Refusal(user, [&] {
      Call(method);
      throw HServerException(kWentThrough);
    });
    return error == kWentThrough ? 0 : error;
  }

  std::string AskRights(const char* user) const {
    return site.Get(user, [&] {
      std::string rights;
      for (const std::string right : {"Read", "Modify", "Manage"}) {
        // A command answers no with an empty value. The fixed order of the questions makes the
        // joined text comparable.
        if (!Call(("IsAccess" + right).c_str()).IsEmpty()) rights += right;
      }
      return rights;
    });
  }

  uint32_t theme = 0, task = 0, document = 0, comment = 0;
};

TEST_F(ProjectRights, EveryMethodAsksForItsRight) {
  for (const auto& [state, user, errors] : kOutcomes) {
    Become(state);
    for (const auto& [method, needs] : kMethods) {
      EXPECT_EQ(Try(user, method), errors[static_cast<int>(needs)])
          << method << " by '" << user << "' in state " << static_cast<int>(state);
    }
  }
}

TEST_F(ProjectRights, TheQuestionsOnlyAnswer) {
  Become(State::kPrivate);
  EXPECT_EQ(AskRights("taro"), "ReadModifyManage");
  EXPECT_EQ(AskRights("hanako"), "ReadModify");
  // The question about managing is answered apart from reading: jiro gets a yes here, though
  // kOutcomes refuses him every managing method while the project is private.
  EXPECT_EQ(AskRights("jiro"), "Manage");
  EXPECT_EQ(AskRights("ken"), "");

  // Privacy counts only while the root has this property. Without it ken reads the private
  // project, but a request without a user still does not.
  site.Post("taro", [] { GetRoot().RemoveProperty("Access"); });
  EXPECT_EQ(AskRights("ken"), "Read");
  EXPECT_EQ(AskRights(""), "");

  site.Post("taro", [&] { DeleteProject(project); });
  EXPECT_EQ(AskRights("taro"), "");
  // Deleting what is already gone is no error, even for a stranger, whereas other methods end in
  // 501.
  EXPECT_EQ(Try("ken", "Delete"), 0);
  EXPECT_EQ(Try("ken", "Modify"), 501);
  EXPECT_EQ(Try("ken", "StartTask"), 501);
}

TEST_F(ProjectRights, AProjectWithoutItsLeaderFallsToThoseWhoMayReadIt) {
  Become(State::kPrivate);
  site.Post("taro", [&] { UserLogic::DeleteUser(jiro); });
  // With jiro in place the table refuses hanako this same call.
  EXPECT_EQ(Try("hanako", "Delete"), 0);
  EXPECT_EQ(Try("ken", "Delete"), 16206);
}

TEST_F(ProjectRights, SimpleRepliesAreForMembersOfARunningProject) {
  const auto reply = [&] { SimpleReply(project, document, 0, "ok", ReplyAction::kGive); };
  EXPECT_EQ(Refusal("hanako", reply), 0);
  // The project is still public here, so ken may read it. Being no member is what stops him.
  EXPECT_EQ(Refusal("ken", reply), 16206);
  Become(State::kFinished);
  EXPECT_EQ(Refusal("hanako", reply), 16207);
}

}  // namespace
