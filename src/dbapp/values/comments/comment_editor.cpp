#include "dbapp/values/comments/comment_editor.h"

#include "apps/comments/mentions.h"
#include "apps/notify/alerts/mention_alerts.h"
#include "dbapp/core/access/access_list.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/indexes/time_indexes.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record_update.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/reactions/record_comments.h"
#include "dbapp/schema/tasks/task_activities.h"
#include "dbapp/values/comments/comment_files.h"
#include "dbapp/values/comments/comment_settings.h"
#include "dbapp/values/record_events.h"
#include "foundation/text/text_checks.h"
#include "server/arguments.h"

using namespace dbapp;

namespace {

constexpr char kNextNumber[] = "NextCommentNumber";  // of the record
constexpr char kWriteTime[] = "CTime";               // of a comment
constexpr int32_t kFirstNumber = 1;

bool HasContent(const HString& text) { return !IsBlankText(text) || HasRequestCommentFiles(); }

bool IsWrittenByVisitor(HTarget& comment) {
  const uint32_t visitor = GetVisitorId();
  return visitor != 0 && comment.GetProperty(HDBRecordComment::kWriterId).GetDWord() == visitor;
}

int32_t TakeCommentNumber(HDBRecord& record) {
  const HValue next = GetRecordComments(record) ? record.GetProperty(kNextNumber) : HValue();
  const int32_t number = next.IsEmpty() ? kFirstNumber : next.GetLong();
  record.SetProperty(kNextNumber, number + 1);
  return number;
}

// The step of a task stays in the history when its comment goes.
void RemoveCommentActivity(HTarget& root, HDBRecordComment& comment) {
  HObject* activity = comment.GetRelation("Activity");
  if (activity && IsSameName(activity->GetProperty("Type").GetString(), kCommentActivity)) {
    RemoveTaskActivity(root, activity->GetOID());
  }
}

}  // namespace

uint32_t AddRecordComment(uint32_t library, uint32_t record, const NewRecordComment& comment) {
  if (!HasContent(comment.text)) throw HServerException(kErrorBlankText);
  HTarget& root = GetLibraryRoot(library);
  HTarget& settings = GetRecordCommentConfig(root);
  if (!IsRecordCommentEnabled(root)) throw HQXException(kErrorCommentsOff);
  if (!IsPartWritable(settings)) throw HQXException(kErrorMayNotComment);
  CheckMentions(comment.mentioned, [&](uint32_t user) {
    return HasAccessToRecord(HDBRights::kRead, library, record, user) &&
           IsReadPermitted(settings, user);
  });
  return HDBRecordCommentEditor(library, record).AddComment(comment);
}

void DeleteRecordComment(uint32_t library, uint32_t record, uint32_t key) {
  HTarget& root = GetLibraryRoot(library);
  if (!IsRecordCommentEnabled(root)) throw HQXException(kErrorCommentsOff);
  HTarget& comment = Require(FindRecordComment(root, record, key));
  if (!HasEditAccessById(library) && !IsWrittenByVisitor(comment)) {
    throw HQXException(kErrorNotOwnComment);
  }
  HDBRecordCommentEditor(library, record).DeleteComment(key);
}

uint32_t dbapp::AddCommentOfChange(uint32_t library, uint32_t record, const HString& text) {
  if (!HasContent(text)) return 0;
  HDWordArray mentioned;
  CollectArgIDs("TUID", HCGIArgs::GetInstance(), mentioned);
  return AddRecordComment(library, record,
                          {.text = text,
                           .mentioned = {mentioned.begin(), mentioned.end()},
                           .notify = false,
                           .skip_activity = true});
}

uint32_t HDBRecordCommentEditor::AddComment(const NewRecordComment& input) {
  HTarget& root = GetLibraryRoot(library_);
  HDBRecord& record = GetRecord(root, record_);
  const int32_t number = TakeCommentNumber(record);
  HDBRecordComments& comments = GetOrCreateRecordComments(record);
  if (!GetCommentNumbers(record)) BuildCommentNumbers(record, comments);

  const uint32_t key = comments.AddComment(static_cast<uint32_t>(number), input.text, input.reply);
  HDBRecordComment& comment = Require(comments.GetLatestComment());
  GetOrCreateCommentNumbers(record).Add(number, &comment);
  // The files first: the alert of a comment without text shows the name of one.
  AttachCommentFiles(library_, comment);
  RecordCommentMentions(comment, input.mentioned);
  UpdateCommentTimeIndex(root, record, comment.GetProperty(kWriteTime));

  RecordLog::Get().OnCommentAdded(library_, record_, number);
  if (!input.skip_activity) {
    AddTaskActivity(library_, record_, {.type = kCommentActivity, .comment = key});
  }
  if (input.notify) {
    RecordNotifier::Get().OnCommentChanged(
        {.library = library_, .record = record_, .comment = key, .mentioned = input.mentioned});
  }
  return key;
}

void HDBRecordCommentEditor::DeleteComment(uint32_t key) {
  HTarget& root = GetLibraryRoot(library_);
  HDBRecord& record = GetRecord(root, record_);
  HDBRecordComments& comments = Require(GetRecordComments(record));
  HDBRecordComment& comment = Require(comments.FindPart(key));
  const uint32_t number = comment.GetNumber();
  const std::vector<uint32_t> mentioned = GetMentionedUsers(comment);

  RemoveCommentFiles(library_, comment);
  RemoveCommentActivity(root, comment);
  if (!mentioned.empty()) {
    RecordNotifier::Get().OnMentionsWithdrawn(library_, record_, key, number, mentioned);
  }
  comments.RemoveComment(key);

  HDBRecordComment* latest = comments.GetLatestComment();
  UpdateCommentTimeIndex(root, record, latest ? latest->GetProperty(kWriteTime) : HValue());
  if (!latest) record.SetProperty(kNextNumber, kFirstNumber);
  RecordNotifier::Get().OnCommentChanged({.library = library_,
                                          .record = record_,
                                          .comment = latest ? latest->GetOID() : 0,
                                          .is_deletion = true,
                                          .mentioned = mentioned});
  RecordLog::Get().OnCommentDeleted(library_, record_, static_cast<int32_t>(number));
}

void HDBRecordCommentEditor::RecordCommentMentions(HTarget& comment,
                                                   const std::vector<uint32_t>& users) {
  if (users.empty()) return;
  WriteMentions(comment, users);
  RecordNotifier::Get().OnMentioned(library_, record_, comment.GetOID(), users);
  if (GetVisitorId() != 0) AddMentionInputHistory(users);
}

bool HasCommentTimeIndex(HTarget& root) { return root.GetObject(kCommentTimeIndexKey); }

HDBIndexMap& GetCommentTimeIndex(HTarget& root) {
  return GetOrCreateChild<HDBIndexMap>(root, kCommentTimeIndexKey);
}

void UpdateCommentTimeIndex(HTarget& root, HDBRecord& record, const HValue& time) {
  const RecordUpdate update(root, record);
  const HValue old_time = record.GetProperty(HDBRecord::kCommentTime);
  HDBIndexMap& index = GetCommentTimeIndex(root);
  if (time.IsEmpty()) {
    index.Remove(old_time, record.GetOID());
  } else {
    PutIntoIndex(index, record, old_time.IsEmpty() ? OldIndexKey(kNewEntry) : old_time, time);
  }
  record.SetProperty(HDBRecord::kCommentTime, time);
}
