/*
 * Stores the comments of a record, maps comment numbers to them, and handles simple replies. The
 * comments are a child list of the record; a comment has both an object id, by which a reply finds
 * it, and a number, which goes into alert keys and the number relation. A simple reply passes the
 * permission checks, is stored on its comment, and only then may cause or withdraw an alert.
 */
#include "dbapp/schema/reactions/record_comments.h"

#include "apps/comments/attach_files.h"
#include "apps/notify/notifications/simple_replies.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "objectdb/trees/number_maps.h"

using namespace dbapp;

namespace {

constexpr char kCommentNumbers[] = "CommentNumbers";

// Its text, or else the name of its first file.
HString Summarize(HDBRecordComment& comment) {
  const HValue text = comment.GetProperty(HDBRecordComment::kText);
  return text.IsEmpty() ? GetFirstAttachFileName(comment) : text.GetString();
}

}  // namespace

// Only "LatestComment" is answered; any other name, or null, gives null without asking a base
// class.
HObject* HDBRecordComments::GetObject(const char* name) {
  return name && IsSameName(name, "LatestComment") ? GetLatestComment() : nullptr;
}

// The comment is filled in before it enters the list, and it goes to the head, ahead of the older
// ones. The caller chooses the number, which is not checked against those in use; the result is
// the object id, not that number.
uint32_t HDBRecordComments::AddComment(uint32_t number, const HString& text, int32_t reply) {
  auto& comment = RequireClass<HDBRecordComment>(NewObjectLike(HDBRecordComment::kClassName, this));
  comment.SetPropertyDWord(HDBRecordComment::kNumber, number);
  SetDBUserStamp(comment, HDBRecordComment::kWriterId, "Creator");
  SetDBTimeStamp(comment, "CTime");
  comment.SetPropertyString(HDBRecordComment::kText, text);
  comment.SetPropertyLong("Reply", reply);
  if (!AddHead(&comment)) throw HServerException(kErrorCannotMakeObject);
  return comment.GetOID();
}

HDBRecordComments* GetRecordComments(HTarget& record) {
  return FindChild<HDBRecordComments>(record, HDBRecord::kComments);
}

HDBRecordComments& GetOrCreateRecordComments(HTarget& record) {
  return GetOrCreateChild<HDBRecordComments>(record, HDBRecord::kComments);
}

// An unknown record gives null here, just like a record without comments.
HDBRecordComments* GetRecordCommentsById(uint32_t library, uint32_t number) {
  HDBRecord* record = FindLibraryRecord(GetLibraryRoot(library, LibraryMode::kAsOpen), number);
  return record ? GetRecordComments(*record) : nullptr;
}

HDWordRelation* GetCommentNumbers(HTarget& record) {
  return dynamic_cast<HDWordRelation*>(record.GetRelation(kCommentNumbers));
}

HDWordRelation& GetOrCreateCommentNumbers(HTarget& record) {
  return RequireClass<HDWordRelation>(
      GetOrCreateRelation(&record, kCommentNumbers, kKeyed, "Record", HDWordRelation::kClassName));
}

// Only adds: entries that the relation already has are not cleared first.
HDWordRelation& BuildCommentNumbers(HTarget& record, HDBRecordComments& comments) {
  HDWordRelation& numbers = GetOrCreateCommentNumbers(record);
  for (HDBRecordComment* comment : comments.ListParts()) numbers.Add(comment->GetNumber(), comment);
  return numbers;
}

bool SetSimpleReply(uint32_t library, uint32_t record, uint32_t key, const HString& kind,
                    ReplyAction action) {
  HTarget& root = GetLibraryRoot(library);
  // Created when missing, because the right to comment and the permitted kinds are both checked
  // against this object.
  auto& settings = GetOrCreateChild<HTarget>(root, kCommentSettingsKey);
  if (!IsRecordCommentEnabled(root)) throw HQXException(kErrorCommentsOff);
  if (!IsPartWritable(settings)) throw HQXException(kErrorMayNotComment);
  CheckSimpleReply(settings, kind);
  auto* comment = FindMember<HDBRecordComment>(GetRecordCommentsById(library, record), key);
  // All checks have passed by now, so false means only that the comment or its record was not
  // found.
  if (!comment) return false;

  // Comment 3 of record 12 in library 5 gives "c-5-12-3". Posting and withdrawing must use the
  // same key, so it is built once for both.
  const HString item = HString::Formatted("c-%lu-%lu-%lu", library, record, comment->GetNumber());
  const uint32_t writer = comment->GetProperty(HDBRecordComment::kWriterId).GetDWord();
  // Storing decides whether an alert is due; for a result other than these two nothing is sent.
  // The users are read afterwards, so the alert reflects the reply just stored.
  const ReplyAlert alert = StoreSimpleReply(*comment, kind, action);
  if (alert == ReplyAlert::kWithdraw) PostSimpleReplyDeleteAlert(item, key, writer);
  if (alert == ReplyAlert::kPost) {
    PostSimpleReplyAlert({.item_key = item,
                          .item_id = key,
                          .users = GetSimpleReplyUsers(*comment),
                          .text = Summarize(*comment),
                          .owner = writer,
                          .label = settings.GetProperty(kSimpleReplyName).GetString()});
  }
  return true;
}
