#include "apps/comments/comment_thread.h"

#include <gmock/gmock.h>

#include "apps/comments/attach_files.h"
#include "apps/files/size_limits.h"
#include "apps/notify/alerts/spool.h"
#include "apps/notify/notifications/registry.h"
#include "apps/projects/documents/discussion.h"
#include "apps/projects/documents/documents.h"
#include "apps/projects/documents/draft.h"
#include "apps/projects/life_cycle.h"
#include "apps/projects/store.h"
#include "apps/reports/discussion.h"
#include "foundation/logs/log.h"
#include "server/arguments.h"
#include "server/named_objects.h"
#include "server/system.h"
#include "support/installation.h"
#include "system/personal_logic.h"
#include "system/upgrade.h"

namespace {

using comments::NewComment;
using testing::ElementsAre;
using testing::IsEmpty;

// An item of one application, through that application's own operations. Taro has written it, it
// takes simple replies, and hanako may read it while ken may not.
struct Item {
  std::function<HObject&()> get;
  std::function<void(const NewComment&)> add_comment;
  std::function<void(uint32_t comment)> delete_comment;
  std::function<bool(uint32_t comment, const char* kind, ReplyAction)> reply;
};

struct Application {
  // Also the area of its files.
  std::string name;
  notify::Application row;
  Item (*make_item)(uint32_t taro, uint32_t hanako);
};

Item MakeDocument(uint32_t taro, uint32_t hanako) {
  using namespace HProjectLogic;
  projects::GetRoot().SetProperty("Access", 1);
  AddArguments("Name=Launch&Private=1&SimpleReplyConfig=1&SimpleReplyEnable=1");
  AddArguments({{"UID", taro}, {"Members", hanako}});
  const HProperties& form = HCGIArgs::GetInstance();
  const uint32_t project = EntryProjectWithLogo(form, {{2024, 5, 1}, {2024, 5, 1}}, nullptr);
  SaveDraft({.name = "Title"}, form);
  const uint32_t id = EntryDocument(project, GetProject(project).GetOID(), "");
  return {[=]() -> HObject& { return GetDocument(project, id); },
          [=](const NewComment& comment) { AddComment(project, id, comment); },
          [=](uint32_t comment) { DeleteComment(project, id, comment); },
          [=](uint32_t comment, const char* kind, ReplyAction action) {
            return SimpleReply(project, id, comment, kind, action);
          }};
}

Item MakeReport(uint32_t, uint32_t hanako) {
  using namespace HReportLogic;
  AddArguments("SSID=report&Subject=Title&SetDate=da.2024.5.1&Private=1");
  AddArguments({{"SimpleReplyConfig", 1}, {"SimpleReplyEnable", 1}, {"Member", hanako}});
  CallCommand("Report", "SetDraft");
  const uint32_t id = CallCommand("Report", "Entry").GetDWord();
  return {[=]() -> HObject& { return reports::GetReport(id); },
          [=](const NewComment& comment) { AddComment(id, comment); },
          [=](uint32_t comment) { DeleteComment(id, comment); },
          [=](uint32_t comment, const char* kind, ReplyAction action) {
            return SimpleReply(id, comment, kind, action);
          }};
}

class CommentThread : public testing::TestWithParam<Application> {
 protected:
  uint32_t Add(
      const NewComment& comment, const std::function<void()>& fill_form = [] {}) {
    return site.Post("hanako", [&] {
      fill_form();
      item.add_comment(comment);
      return comments::FindNewestComment(item.get())->GetOID();
    });
  }
  void Delete(uint32_t comment) {
    site.Post("hanako", [&] { item.delete_comment(comment); });
  }
  uint32_t Upload(const std::string& bytes) {
    return site.Post("hanako", [&] {
      AddUpload("File", "note.txt", bytes);
      return CallCommand("Util", "Upload").GetDWord();
    });
  }

  static std::vector<std::string> List(HObject* list, const char* key) {
    std::vector<std::string> texts;
    for (HListWalk walk(AsCollection(list)); HObject* object = walk.Next();) {
      texts.push_back(object->GetProperty(key).GetString().GetText());
    }
    return texts;
  }
  auto ListComments(const char* key) {
    return site.Get("taro", [&] { return List(item.get().GetObject("Comments"), key); });
  }
  std::vector<std::string> ReadFiles() const {
    std::vector<std::string> contents;
    for (const std::string& file : site.ListFiles(area)) contents.push_back(site.Read(area + file));
    return contents;
  }
  // What taro is told of reactions: subject and text.
  std::vector<std::string> ListReplyAlerts() {
    return site.Post("taro", [] {
      ReadNotifySpool();
      HObject* alerts = &HPersonalLogic::GetPersonalRoot();
      for (const char* child : {"PrivateAlert", "SimpleReply", "Notifications"}) {
        alerts = alerts ? alerts->GetObject(child) : nullptr;
      }
      std::vector<std::string> texts = List(alerts, "Subject"), data = List(alerts, "Data");
      for (size_t i = 0; i < texts.size(); ++i) texts[i] += "/" + data[i];
      return texts;
    });
  }

  Installation site{ListUsers({"taro", "hanako", "ken"})};
  const uint32_t taro = site.GetUserId("taro");
  const std::string area = "xn5/file/" + GetParam().name + "/";
  const Item item =
      site.Post("taro", [&] { return GetParam().make_item(taro, site.GetUserId("hanako")); });
};

TEST_P(CommentThread, NumbersAreNeverGivenTwice) {
  Add({"one"});
  Delete(Add({"two"}));
  Add({"three"});
  EXPECT_THAT(ListComments("Number"), ElementsAre("3", "1"));

  // As comments were stored before they had numbers.
  site.Post("taro", [&] { item.get().RemoveProperty("MaxCommentNum"); });
  Add({"four"});
  EXPECT_THAT(ListComments("Number"), ElementsAre("3", "2", "1"));
  site.Get("taro", [&] {
    HMap* numbers = AsMap(AsTarget(&item.get())->GetRelation("CommentNumbers"));
    EXPECT_EQ(numbers->Seek(2)->GetProperty("Contents"), HValue("three"));
  });
}

TEST_P(CommentThread, ARefusedCommentLeavesNothing) {
  const uint32_t large = Upload(std::string(2000, 'x'));
  site.Post("taro", [] {
    AddArguments({{"AttachedFileLimit", 1}});
    CabinetSetAttachedFileLimit(HCGIArgs::GetInstance());
  });
  const struct {
    NewComment comment;
    HValue file;
    int32_t error;
  } cases[] = {{{""}, "", 14804},
               {{"text"}, 99999, 10302},
               {{"text"}, large, 14906},
               {{.contents = "text", .mentions = {99999}}, "", 13984},
               {{.contents = "text", .mentions = {taro, site.GetUserId("ken")}}, "", 13983}};
  for (const auto& form : cases) {
    EXPECT_EQ(ErrorOf([&] { Add(form.comment, [&] {
                              AddArguments({{"File", form.file}});
                            }); }),
              form.error);
  }
  EXPECT_EQ(ErrorOf([&] { Delete(99999); }), 501);
  EXPECT_THAT(ListComments("Number"), IsEmpty());
}

TEST_P(CommentThread, FilesComeOnceFromTheDraftAndGoWithTheComment) {
  const uint32_t first = Upload("first"), second = Upload("second");
  const uint32_t comment = Add({}, [&] {
    AddArguments({{"File", first}, {"File", second}, {"File", first}});
  });
  EXPECT_THAT(ReadFiles(), testing::UnorderedElementsAre("first", "second"));
  EXPECT_THAT(site.ListFiles("xn5/file/Personal"), IsEmpty());
  Delete(comment);
  EXPECT_THAT(ReadFiles(), IsEmpty());
}

TEST_P(CommentThread, AMentionIsWithdrawnWithItsComment) {
  const auto list_mentions = [&] {
    return site.Post("taro", [&] {
      ReadNotifySpool();
      std::vector<uint32_t> ids;
      for (HObject* entry : notify::ListNotifications(GetParam().row)) {
        ids.push_back(entry->GetProperty("FID").GetDWord());
      }
      return ids;
    });
  };
  const uint32_t comment = Add({.contents = "Look", .mentions = {taro}});
  EXPECT_THAT(list_mentions(), ElementsAre(comment));
  Delete(comment);
  EXPECT_THAT(list_mentions(), IsEmpty());
}

TEST_P(CommentThread, TheAuthorLearnsOfSimpleReplies) {
  const uint32_t comment = site.Post("taro", [&] {
    item.add_comment({"Mine"});
    return comments::FindNewestComment(item.get())->GetOID();
  });
  const auto reply = [&](uint32_t target, const char* kind,
                         ReplyAction action = ReplyAction::kGive) {
    return site.Post("hanako", [&] { return item.reply(target, kind, action); });
  };
  EXPECT_FALSE(reply(99999, "ok"));
  EXPECT_EQ(ErrorOf([&] { reply(0, "angry"); }), 10201);
  EXPECT_TRUE(reply(0, "ok") && reply(0, "sad") && reply(comment, "good"));
  EXPECT_THAT(ListReplyAlerts(), testing::UnorderedElementsAre("Title/", "/Mine"));
  reply(0, "", ReplyAction::kWithdraw);
  EXPECT_THAT(ListReplyAlerts(), ElementsAre("/Mine"));

  site.Post("taro", [&] { item.get().SetProperty(kDisableSimpleReply, 1); });
  EXPECT_EQ(ErrorOf([&] { reply(comment, "ok"); }), 10103);
}

TEST_P(CommentThread, AnUpgradeMakesTheOneFileOfAnOlderCommentAList) {
  const uint32_t kept = Add({"kept"}), lost = Add({"lost"});
  Add({"without a file"});
  site.Write(area + std::to_string(kept), "bytes");
  site.Post("taro", [&] {
    for (const uint32_t id : {kept, lost}) {
      comments::FindComment(item.get(), id)->SetProperty("FileName", "old.txt");
    }
    GetCurrentSystem().GetObject("Config")->SetProperty("SchemeVer", 8);
  });
  site.Job([&] {
    LogSetFile(kLogMain, (site.GetPath() + "conversion.log").c_str());
    LogEnable(kLogMain, true);
    UpgradeStoredFormats();
    LogEnable(kLogMain, false);
    LogChannelClose(kLogMain);
  });

  EXPECT_THAT(ListComments("FileName"), ElementsAre("", "", ""));
  EXPECT_THAT(site.Read("conversion.log"),
              testing::HasSubstr("H" + GetParam().name +
                                 "Logic.ConvertFollowAttachFiles: File does not exist. ID=" +
                                 std::to_string(lost) + " ts."));
  site.Get("taro", [&] {
    HObject* files = comments::FindComment(item.get(), kept)->GetObject(kAttachFiles);
    EXPECT_THAT(List(files, "Size"), ElementsAre("5"));
    EXPECT_THAT(site.ListFiles(area),
                ElementsAre(std::to_string(AsCollection(files)->GetHead()->GetOID())));
    EXPECT_THAT(List(comments::FindComment(item.get(), lost)->GetObject(kAttachFiles), "Size"),
                ElementsAre("0"));
  });
}

INSTANTIATE_TEST_SUITE_P(
    Of, CommentThread,
    testing::Values(Application{"Project", notify::Application::kProject, MakeDocument},
                    Application{"Report", notify::Application::kReport, MakeReport}),
    [](const auto& info) { return info.param.name; });

}  // namespace
