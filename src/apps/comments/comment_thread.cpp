/*
 * Keeps three things in step for an item: its list of comments, the relation that finds them by
 * number, and the highest number given. Files, mentions and simple replies are tied to the
 * comments through their ids and numbers, so a comment has to be in the list and numbered before
 * anything is attached to it or anybody is alerted. Deleting runs the other way round, with the
 * comment leaving the list last. Thread carries what differs between applications: the item, its
 * alert key, the mention rule and the builder of the alert.
 */
#include "apps/comments/comment_thread.h"

#include "apps/comments/attach_files.h"
#include "apps/comments/errors.h"
#include "apps/notify/alerts/mention_alerts.h"
#include "apps/notify/notifications/simple_replies.h"
#include "foundation/logs/log.h"
#include "objectdb/model/relation.h"
#include "objectdb/model/target.h"
#include "objectdb/trees/number_maps.h"
#include "server/arguments.h"
#include "server/paths.h"
#include "server/sent_arguments.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/login_user.h"

namespace comments {
namespace {

constexpr char kNumber[] = "Number";
constexpr char kMaxNumber[] = "MaxCommentNum";
constexpr char kAuthorId[] = "UID";
constexpr char kAuthor[] = "User";
constexpr char kTimeStamp[] = "TimeStamp";
constexpr char kContents[] = "Contents";
constexpr char kFileName[] = "FileName";

HCollection* FindComments(HObject& item) { return AsCollection(item.GetObject(kComments)); }

HObject& GetComment(HObject& item, uint32_t comment_id) {
  return Require(FindComment(item, comment_id));
}

// Withdrawing finds an alert by the key under which it was posted, so both must use the same alert
// key and number: "r-12" and comment 3 give "r-12-3". Renumbering in between changes the key.
HString MakeMentionKey(const HString& alert_key, HObject& comment) {
  return HString::Formatted("%s-%lu", alert_key, comment.GetProperty(kNumber).GetDWord());
}

HObject& AddNumberedComment(const ThreadKind& kind, HObject& item) {
  // An item without a highest number has never been numbered. Its old comments must get theirs
  // before the new one joins the list, or that one would be counted among them. Four old comments
  // become 1 to 4, and the new one gets 5.
  if (item.GetProperty(kMaxNumber).IsEmpty()) RenumberComments(kind, item);
  HCollection& comments = GetOrCreateList(item, kComments);
  HPersist* comment = NewObjectLike(HTarget::kClassName, &item);
  const int32_t number = item.GetProperty(kMaxNumber).GetLong() + 1;
  // The head is the place of the newest comment, on which FindNewestComment and RenumberComments
  // rely. If the list or the relation refuses the comment, the error comes before the highest
  // number is changed.
  if (!comments.AddHead(comment) || !GetCommentNumbers(kind, item).Add(number, comment)) {
    throw HServerException(kErrorCannotMakeObject);
  }
  item.SetPropertyLong(kMaxNumber, number);
  comment->SetPropertyLong(kNumber, number);
  return *comment;
}

HString GetTextOrFileName(HObject& comment) {
  const HString text = comment.GetProperty(kContents).GetString();
  return text.IsEmpty() ? GetFirstAttachFileName(comment) : text;
}

void ConvertCommentFile(const ThreadKind& kind, HObject& comment) {
  const int64_t size = GetAttachedFileSizeByIds(kind.file_area, comment.GetOID(), 0);
  // The entry takes over the old name before that is removed, and its id is the name to which the
  // stored file moves below.
  HTarget& entry = AddAttachFileEntry(comment, comment.GetProperty(kFileName).GetString(),
                                      static_cast<int32_t>(size));
  // ConvertCommentFiles picks comments by this property, so without it a second run does not add a
  // second entry.
  comment.RemoveProperty(kFileName);
  try {
    GetCurrentSystem().GetFileTransaction().MoveStoredFileToId(kind.file_area, comment.GetOID(),
                                                               entry.GetOID());
  } catch (const HServerException& error) {
    // A missing file must not stop the conversion of the other comments: it is logged and the
    // entry stays. Other errors go on to the caller.
    if (error.GetCode() != kErrorFileMissing) throw;
    LogWrite(kLogMain, "%s.ConvertFollowAttachFiles: File does not exist. ID=%lu %s",
             kind.log_prefix, comment.GetOID(), comment.GetProperty(kTimeStamp).GetString());
  }
}

}  // namespace

void CheckNotEmpty(const NewComment& comment) {
  if (comment.contents.IsEmpty() && GetSentIds("File").empty()) {
    throw HQXException(kErrorEmptyComment);
  }
}

HObject& AddComment(const Thread& thread, const NewComment& comment) {
  CheckNotEmpty(comment);
  // This and the checks around it come before the comment is made, so that a refusal leaves no
  // comment behind and uses up no number.
  CheckMentions(comment.mentions, thread.may_be_mentioned);
  const notify::Person author = notify::GetActingPerson();
  if (author.id == 0) throw HServerException(kErrorNobodyLoggedIn);

  HObject& added = AddNumberedComment(thread.kind, thread.item);
  added.SetPropertyDWord(kAuthorId, author.id);
  added.SetPropertyString(kAuthor, author.name);
  added.SetProperty(kTimeStamp, notify::GetNow());
  added.SetProperty(kContents, comment.contents);
  added.SetPropertyString("Group", FindOwnGroupName(comment.group));
  added.SetPropertyLong("Reply", comment.reply);
  AttachDraftFilesTo(added, GetSentIds("File"), AttachFileArea(thread.kind.file_area));
  // Comes last, because InitCommentMentionAlert reads the number, author, time and text from the
  // comment.
  PostMentions(thread, added, comment.mentions);
  return added;
}

void DeleteComment(const Thread& thread, uint32_t comment_id) {
  HObject& comment = GetComment(thread.item, comment_id);
  // The key and the users to withdraw from are read from the comment, and the file paths from its
  // entries, so both steps need it while it still exists.
  WithdrawMentions(thread, comment);
  RemoveAttachFiles(comment, AttachFileArea(thread.kind.file_area));
  // The list cannot be null here, since GetComment has found the comment in it. The highest number
  // stays as it is, so the number of a deleted comment is not given to the next one.
  FindComments(thread.item)->RemoveByOID(comment_id);
}

HObject* FindComment(HObject& item, uint32_t comment_id) {
  HCollection* list = FindComments(item);
  return list ? list->GetByOID(comment_id) : nullptr;
}

HObject* FindNewestComment(HObject& item) {
  HCollection* list = FindComments(item);
  return list ? list->GetHead() : nullptr;
}

void RequireOwnComment(HObject& item, uint32_t comment_id) {
  const uint32_t author = GetComment(item, comment_id).GetProperty(kAuthorId).GetDWord();
  if (author != notify::GetActingPerson().id) throw HQXException(kErrorNotOwnComment);
}

bool IsMentionedSince(HObject& item, uint32_t user_id, int32_t time) {
  // By ids, because a page may have turned the list round.
  auto* list = dynamic_cast<HContainerList*>(item.GetObject(kComments));
  if (!list) return false;
  // The ids are taken to run from the newest comment to the oldest, so the first one that is not
  // later than `time` ends the search. With time 100 and comments at 130, 110, 100 and 90, the
  // mentions of the first two are looked at; one at exactly 100 does not count.
  for (const uint32_t id : list->GetOIDs()) {
    HObject* comment = list->GetByOID(id);
    if (!comment || notify::GetSeconds(*comment, kTimeStamp) <= time) break;
    if (IsMentionedIn(*comment, user_id)) return true;
  }
  return false;
}

HMap& GetCommentNumbers(const ThreadKind& kind, HObject& item) {
  return RequireClass<HDWordRelation>(GetOrCreateRelation(
      &item, "CommentNumbers", kKeyed, kind.peer_name, HDWordRelation::kClassName));
}

void RenumberComments(const ThreadKind& kind, HObject& item) {
  HMap& numbers = GetCommentNumbers(kind, item);
  numbers.RemoveAll();  // it would refuse a comment or a number that it holds
  HCollection* list = FindComments(item);
  // The highest number becomes the count, so gaps left by deleted comments close: 1, 2, 5 turn
  // into 1, 2, 3. Numbers kept elsewhere, such as in "Reply" or in an alert key, are not adjusted.
  int32_t number = list ? list->GetCount() : 0;
  item.SetPropertyLong(kMaxNumber, number);
  // Counts down, because the list begins with the newest: of three comments the head gets 3 and
  // the last one 1.
  for (HListWalk walk(list); HObject* comment = walk.Next(); --number) {
    comment->SetPropertyLong(kNumber, number);
    numbers.Add(number, comment);
  }
}

void RemoveFilesOfComments(const ThreadKind& kind, HObject& item) {
  for (HListWalk walk(FindComments(item)); HObject* comment = walk.Next();) {
    RemoveAttachFiles(*comment, AttachFileArea(kind.file_area));
  }
}

void PostMentions(const Thread& thread, HObject& comment, std::span<const uint32_t> user_ids) {
  if (user_ids.empty()) return;
  // Noted on the comment first, since WithdrawMentions later reads from there whose alerts to take
  // back.
  WriteMentions(comment, user_ids);
  HInternalAlertData alert;
  thread.init_mention_alert(alert, comment);
  PostMentionAlerts(alert, user_ids);
  AddMentionInputHistory(user_ids);
}

void WithdrawMentions(const Thread& thread, HObject& comment) {
  const std::vector<uint32_t> users = GetMentionedUsers(comment);
  if (users.empty()) return;
  PostMentionDeleteAlerts(MakeMentionKey(thread.alert_key, comment), comment.GetOID(), users);
}

void InitCommentMentionAlert(HInternalAlertData& alert, const HString& alert_key, uint32_t item_id,
                             HObject& comment, const HString& subject) {
  InitMentionAlert(alert, MakeMentionKey(alert_key, comment), item_id);
  alert.subject = subject;
  notify::AddCommentLines(alert);
  alert.SetModifier(comment, kAuthorId, kAuthor, kTimeStamp);
  alert.data = notify::MakeExcerpt(comment.GetProperty(kContents).GetString());
}

bool ReplySimply(const Thread& thread, uint32_t comment_id, const HString& kind,
                 ReplyAction action) {
  // The item is checked even when the reply goes to one of its comments.
  CheckSimpleReply(thread.item, kind.View());
  HObject* target = comment_id ? FindComment(thread.item, comment_id) : &thread.item;
  if (!target) return false;

  const uint32_t author = target->GetProperty(kAuthorId).GetDWord();
  // Stored before the alert is built, because the alert lists the users as they stand after this
  // reply. The result tells whether an alert is to be posted or withdrawn; for other results
  // nobody is told.
  const ReplyAlert due = StoreSimpleReply(*target, kind, action);
  if (due == ReplyAlert::kWithdraw) {
    PostSimpleReplyDeleteAlert(thread.alert_key, comment_id, author);
  } else if (due == ReplyAlert::kPost) {
    // For the item itself the alert has the title and no text. For a comment it has the text, or
    // the name of the first file, and no subject.
    PostSimpleReplyAlert({.item_key = thread.alert_key,
                          .item_id = comment_id,
                          .users = GetSimpleReplyUsers(*target),
                          .subject = comment_id ? HString() : thread.title,
                          .text = comment_id ? GetTextOrFileName(*target) : HString(),
                          .owner = author,
                          .label = thread.item.GetProperty(kSimpleReplyName).GetString()});
  }
  return true;
}

void ConvertCommentFiles(const ThreadKind& kind, HObject& item) {
  for (HListWalk walk(FindComments(item)); HObject* comment = walk.Next();) {
    if (!comment->GetProperty(kFileName).IsEmpty()) ConvertCommentFile(kind, *comment);
    // Done for each comment, converted or not, before the next is visited, so that a long thread
    // need not stay in memory as a whole.
    AsPersist(comment)->Unload();
  }
}

}  // namespace comments
