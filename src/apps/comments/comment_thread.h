#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "apps/comments/mentions.h"
#include "apps/comments/simple_replies.h"
#include "foundation/text/string.h"

class HInternalAlertData;
class HMap;

// The comments on a project's document or on a daily report. The item's list "Comments" owns them,
// the newest first. Each tells "Number", "UID", "User", "TimeStamp", "Contents", "Group" and
// "Reply", and may have files, mentions and simple replies. The item's relation "CommentNumbers"
// finds a comment by its number; "MaxCommentNum" is the highest one given, and none is given twice.
//
// Rights, the item's own stamps and who learns of a comment are the application's.
namespace comments {

inline constexpr char kComments[] = "Comments";

// What all threads of one application have in common.
struct ThreadKind {
  // Where the files of its comments lie.
  const char* file_area;
  // The name under which a comment knows its item.
  const char* peer_name;
  // What its lines in the log begin with.
  const char* log_prefix;
};

// The thread of one item.
struct Thread {
  ThreadKind kind;
  HObject& item;
  // "p-PROJECT-DOCUMENT" or "r-REPORT".
  HString alert_key;
  // What the alert of a simple reply calls the item.
  HString title;
  MentionRule may_be_mentioned;
  std::function<void(HInternalAlertData& alert, HObject& comment)> init_mention_alert;
};

struct NewComment {
  HValue contents{};
  HString group{};
  // The number of the comment that it answers; 0 for none.
  int32_t reply = 0;
  std::vector<uint32_t> mentions{};
};

// kErrorEmptyComment unless the comment has a text, or the request names draft files in "File".
void CheckNotEmpty(const NewComment& comment);
// Adds the login user's comment with those files, and alerts whom it mentions. Beside
// kErrorEmptyComment there are the errors of CheckMentions and AttachDraftFile.
HObject& AddComment(const Thread& thread, const NewComment& comment);
// Deletes a comment with its files and withdraws its mentions. kErrorObjectMissing when it is not
// there.
void DeleteComment(const Thread& thread, uint32_t comment_id);

// Null when there is none.
HObject* FindComment(HObject& item, uint32_t comment_id);
HObject* FindNewestComment(HObject& item);
// kErrorObjectMissing for a missing comment, kErrorNotOwnComment for somebody else's.
void RequireOwnComment(HObject& item, uint32_t comment_id);
// Whether a comment that is later than that time mentions the user.
bool IsMentionedSince(HObject& item, uint32_t user_id, int32_t time);

HMap& GetCommentNumbers(const ThreadKind& kind, HObject& item);
// Numbers the comments from 1 on, the oldest first.
void RenumberComments(const ThreadKind& kind, HObject& item);
// Removes the files of all comments, for an item that is about to go.
void RemoveFilesOfComments(const ThreadKind& kind, HObject& item);

// Notes the users on the comment, alerts them, and remembers them as the login user's latest.
void PostMentions(const Thread& thread, HObject& comment, std::span<const uint32_t> user_ids);
void WithdrawMentions(const Thread& thread, HObject& comment);
// The builder of a mention alert, once the application has found its item: `subject` is what the
// alert is listed under.
void InitCommentMentionAlert(HInternalAlertData& alert, const HString& alert_key, uint32_t item_id,
                             HObject& comment, const HString& subject);

// Stores the login user's simple reply to a comment, or with id 0 to the item, and tells its
// author. False when there is no such comment. The errors are those of CheckSimpleReply.
bool ReplySimply(const Thread& thread, uint32_t comment_id, const HString& kind,
                 ReplyAction action);

// Comments of the older form have one file, "FileName", stored under their own id. Makes it the one
// entry of their "AttachFiles", and unloads them where it can. A file that is gone is logged.
void ConvertCommentFiles(const ThreadKind& kind, HObject& item);

}  // namespace comments
