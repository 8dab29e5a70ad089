/*
 * Checks what work on a project's documents means for its readers: posting, editing, commenting
 * and deleting by one user change the unread lists, mentions, flags and history of another. Steps
 * run as requests in the name of a user, so what one step leaves for the next lies in the site's
 * stores, such as a draft that is saved in one request and posted in another. The helpers of the
 * fixture move the clock on before their request, which gives their news distinct times. The tests
 * then read the lists as the user concerned.
 */
#include "apps/files/size_limits.h"
#include "apps/notify/alerts/spool.h"
#include "apps/notify/history/histories.h"
#include "apps/notify/notifications/counts.h"
#include "apps/notify/notifications/reading.h"
#include "project_site.h"
#include "server/stored.h"

namespace {

class ProjectDocuments : public ProjectSite {
 protected:
  uint32_t Write(const char* name, const Ids& readers = {}) {
    site.PassTime(60);
    return site.Post("taro", [&] { return MakeDocument(root, name, readers); });
  }
  uint32_t Comment(const char* user, uint32_t document, const Ids& mentions = {}) {
    site.PassTime(60);
    const uint32_t id = site.Post(user, [&] {
      return AddComment(project, document, {.contents = "Look", .mentions = mentions});
    });
    // Each mentioned user reads his spool in a request of his own, so the tests look at mentions
    // after that.
    for (const uint32_t mentioned : mentions) site.Post(mentioned, [] { ReadNotifySpool(); });
    return id;
  }
  // Loads the document and writes the same draft back, so the edit itself is the news. The parent
  // passed is the root, so a document that lay deeper would move there.
  void Edit(uint32_t document) {
    site.PassTime(60);
    site.Post("taro", [&] {
      LoadDocumentToDraft(project, document);
      ModifyDocument(project, document, root, "");
    });
  }
  // What the history notes of an item that is opened: the operation, who, and the parameters.
  std::string Open(uint32_t id, uint32_t kind = 0, const char* who = "hanako") {
    site.PassTime(60);
    return site.Post(who, [&]() -> std::string {
      // The entry has to be made before the reading time is set. An item that is already read
      // gives no entry, so the other order would answer an empty string.
      HNoticeHistory* entry = AddNoticeHistory("Project", {project, id, kind});
      SetReadTime(project, id);
      if (!entry) return "";
      return TextOf(*entry, "HistoryOperation") + " " + TextOf(*entry, "HistoryModifier") +
             (HasValue(*entry, "IsModify") ? " edit" : "") +
             (HasValue(*entry, "Start") ? " started" : "");
    });
  }
};

TEST_F(ProjectDocuments, AFileGoesThroughTheDraftAndBack) {
  site.Post("taro", [] { SaveDraft({.name = "Paper", .upload = Upload("old.txt", "old")}, {}); });
  site.Post("taro", [] {
    SaveDraft({.name = "Paper", .upload = Upload("new.txt", std::string(2000, 'n'))}, {});
  });
  const uint32_t id = site.Post("taro", [&] { return EntryDocument(project, root, ""); });
  // Posting has taken the draft's file out of the personal folder, and the replaced old.txt is
  // gone from there as well.
  EXPECT_THAT(site.ListFiles("xn5/file/Personal"), IsEmpty());

  // The limit holds only for new files.
  site.Post("taro", [] { CabinetSetAttachedFileLimit(FormOf({{"AttachedFileLimit", 1}})); });
  site.Post("taro", [&] { LoadDocumentToDraft(project, id); });
  // The draft holds the stored file of 2000 characters. Posted as a new document it is refused
  // under the limit of 1, but the refusal leaves the draft usable, and the next request writes it
  // back to its own document.
  EXPECT_EQ(Refusal("taro", [&] { EntryDocument(project, root, ""); }), 14906);
  site.Post("taro", [&] { ModifyDocument(project, id, root, ""); });
  EXPECT_EQ(ReadFile(id), std::string(2000, 'n'));

  site.Post("taro", [&] { LoadDocumentToDraft(project, id); });
  site.Post("taro", [&] {
    LockDocument(project, id);
    SaveDraft({.name = "Paper", .remove_file = true}, FormOf({{"pBID", id}}));
    ModifyDocument(project, id, root, "");
    EXPECT_FALSE(HasValue(GetDocument(project, id), "FileName") ||
                 HasValue(GetDocument(project, id), "EID"));
  });
  EXPECT_THAT(site.ListFiles("xn5/file"), IsEmpty());
}

TEST_F(ProjectDocuments, PostingNeedsADraftWithANameAndAParent) {
  // No draft has been saved yet, which gives 501, the same error as a parent that does not exist.
  EXPECT_EQ(Refusal("taro", [&] { EntryDocument(project, root, ""); }), 501);
  EXPECT_EQ(Refusal("taro", [&] { MakeDocument(root, ""); }), 10204);
  EXPECT_EQ(Refusal("taro", [&] { MakeDocument(99999, "Paper"); }), 501);
}

TEST_F(ProjectDocuments, ReadersAreChosenInTheDraftOrLater) {
  const uint32_t id = site.Post("taro", [&] {
    ResetDraft(project);
    SaveDraft({.name = "Paper"}, {});
    // The id 99999 belongs to no user and is dropped, and jiro is taken out again, so two readers
    // are left.
    AddDraftNotifyMaster(
        FormOf({{"Master", hanako}, {"Master", taro}, {"Master", jiro}, {"Master", 99999}}));
    RemoveDraftNotifyMember(FormOf({{"Member", jiro}}));
    const uint32_t made = EntryDocument(project, root, "");
    EXPECT_THAT(ListReaders(GetDocument(project, made)), ElementsAre(taro, hanako));
    return made;
  });
  site.Post("taro", [&] {
    // Fields named by user ids replace the former readers: hanako loses her flag and jiro gets the
    // news. ken is not a member of the project and is left out.
    SetDocumentNotify(project, id,
                      FormOf({{HValue(jiro).GetString(), 1}, {HValue(ken).GetString(), 1}}));
    EXPECT_THAT(ListReaders(GetDocument(project, id)), ElementsAre(jiro));
  });
  EXPECT_FALSE(IsFlagged(hanako));
  EXPECT_THAT(ListNew("jiro", "DocNotified"), ElementsAre(id));
}

TEST_F(ProjectDocuments, DeletingACommentLeavesAnUnreadEditUnread) {
  const uint32_t id = Write("Paper", {hanako});
  Open(id);
  const uint32_t first = Comment("jiro", id);
  // The comment was the only news since hanako's reading, so deleting it makes the document read
  // again.
  site.Post("jiro", [&] { DeleteComment(project, id, first); });
  EXPECT_THAT(ListNew("hanako", "DocNotified"), IsEmpty());

  Edit(id);
  const uint32_t second = Comment("jiro", id);
  // Here the time falls back to that of the edit, which is still later than her reading, so the
  // document stays unread.
  site.Post("jiro", [&] { DeleteComment(project, id, second); });
  EXPECT_THAT(ListNew("hanako", "DocNotified"), ElementsAre(id));
}

TEST_F(ProjectDocuments, MentionsStandAmongUnreadDocumentsByTheirTime) {
  const uint32_t early = Write("Early"), both = Write("Both", {hanako}), late = Write("Late");
  Comment("taro", early, {hanako});
  const uint32_t plain = Write("Plain", {hanako});
  Comment("taro", both, {hanako});
  const uint32_t comment = Comment("taro", late, {hanako});
  // The newest news comes first, and a mention counts as news: Early was written first but
  // mentioned after Late was written. Both is new to her as reader and by mention, yet is listed
  // once.
  EXPECT_THAT(ListNew("hanako", "DocNotified"), ElementsAre(late, both, plain, early));
  EXPECT_THAT(ListNew("hanako", "DocMentionNotified"), ElementsAre(late, both, early));

  site.Post("taro", [&] { DeleteComment(project, late, comment); });
  EXPECT_THAT(ListNew("hanako", "DocMentionNotified"), ElementsAre(both, early));
}

TEST_F(ProjectDocuments, AMentionHoldsWhileItsUserMayReadTheProject) {
  const uint32_t id = Write("Paper");
  Comment("taro", id, {ken});
  const auto count = [] {
    // The list of ids and the validating count must agree before and after the project is closed
    // to ken, who reads it without being a member.
    HObject* list = CallCommand("Personal", "GetNotifiedProjectIds").GetObject();
    EXPECT_EQ(IdsOf(list).size(),
              CountProjectNotifications({.check = NotificationCheck::kValidate}));
    return CountProjectNotifications({});
  };
  EXPECT_EQ(site.Post("ken", count), 1);
  site.Post("taro", [&] { GetProject(project).SetProperty("Private", 1); });
  EXPECT_EQ(site.Post("ken", count), 0);
}

TEST_F(ProjectDocuments, AMentionThatIsReadEntersTheHistory) {
  const uint32_t id = Write("Paper");
  const uint32_t comment = Comment("jiro", id, {hanako});
  site.Post("hanako", [&] {
    ReadMentionNotifications("Project", project, id);
    HObject& entry = *GetMentionHistoryList().GetTail();
    // The entry carries the name of the project, that of the document, the text of the comment and
    // its writer. HistoryAID2 holds the id of the comment.
    EXPECT_THAT((std::vector{TextOf(entry, "HistorySubject"), TextOf(entry, "HistoryData"),
                             TextOf(entry, "CommentData"), TextOf(entry, "HistoryModifier")}),
                ElementsAre("Launch", "Paper", "Look", "jiro"));
    EXPECT_THAT((Ids{GetId(entry, "PID"), GetId(entry, "DID"), GetId(entry, "HistoryAID2")}),
                ElementsAre(project, id, comment));
  });
}

TEST_F(ProjectDocuments, OpeningNewsEntersTheHistory) {
  EXPECT_EQ(Open(Write("Not for her")), "");
  const uint32_t id = Write("Paper", {hanako});
  EXPECT_EQ(Open(id), "0 taro");
  EXPECT_EQ(Open(id), "");
  Comment("jiro", id);
  EXPECT_EQ(Open(id), "1 jiro");
  Edit(id);
  EXPECT_EQ(Open(id), "1 taro edit");

  const uint32_t mentioning = Write("Mentioning");
  Comment("jiro", mentioning, {hanako});
  // hanako is not a reader and comes by the mention, so the entry tells of the document's making
  // by taro, not of jiro's comment.
  EXPECT_EQ(Open(mentioning), "0 taro");

  const uint32_t task = site.Post("taro", [&] {
    return MakeTask(root, "Task", {taro, hanako, jiro});
  });
  EXPECT_EQ(Open(task, 1), "0 taro");
  // Open has just set the reading time. A start at that same time would count as read.
  site.PassTime(60);
  site.Post("jiro", [&] { StartTaskToday(project, task); });
  EXPECT_EQ(Open(task, 1), "1 jiro started");
  EXPECT_EQ(Open(task, 1, "taro"), "1 jiro started");
}

}  // namespace
