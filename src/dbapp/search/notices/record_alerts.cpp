/*
 * Builds the alerts about records and comments and writes them to the spool, as notices for one
 * list of users and as mentions for another. An alert is addressed first, which sets its first two
 * lines; the key of a comment is appended after that. Turning an alert into a mention changes it,
 * so the order of these steps counts. The access checks at the end serve to thin out the lists of
 * users.
 */
#include "dbapp/search/notices/record_alerts.h"

#include "apps/comments/attach_files.h"
#include "apps/notify/alerts/mention_alerts.h"
#include "dbapp/core/access/access_list.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/reactions/record_comments.h"
#include "server/stored.h"

using namespace dbapp;
using enum NotificationRuleType;

namespace {

// UpdateRecordNotice reads the library and the record back from these two fields.
void SetNoticeKey(HInternalAlertData& alert, uint32_t library, uint32_t record) {
  alert.app_name = "Library";
  alert.db_key = library;
  alert.SetItemID(record);
}

// The text, or the name of the first file of a comment that has only files.
HString GetCommentExcerpt(HObject& comment) {
  const HString text = comment.GetProperty(HDBRecordComment::kText).GetString();
  return notify::MakeExcerpt(text.IsEmpty() ? GetFirstAttachFileName(comment) : text);
}

// The last letter of the key of a mention that is about no comment; 0 for none.
char GetChangeLetter(NotificationRuleType type, bool record_exists) {
  // Without the record only three types give a letter: kValue gives 'm' while the record exists,
  // but 0 once it is missing.
  if (!record_exists)
    return type == kAdded ? 'a' : type == kEdited ? 'm' : type == kDeleted ? 'd' : 0;
  if (type == kEdited || type == kValue || type == kFieldChanged) return 'm';
  return type == kReminder ? 'r' : 'a';
}

}  // namespace

// Starts the alert's lines afresh through AddressAlert, so a comment's key line must be added
// afterwards.
void FillRecordAlert(HInternalAlertData& alert, uint32_t library, HObject& record,
                     NotificationRuleType type) {
  AddressAlert(alert, library, record.GetProperty(HDBRecord::kNumber).GetDWord(), type);
  alert.SetCreator(record, HDBRecord::kCreatorId, HDBRecord::kCreatorName,
                   HDBRecord::kCreationTime);
}

void InitLibraryMentionAlert(HInternalAlertData& alert, uint32_t library, uint32_t number,
                             HObject* comment) {
  HDBRecord* record = FindLibraryRecord(GetLibraryRoot(library, LibraryMode::kAsOpen), number);
  HString key;
  if (record && comment) {
    // This makes the type kComment and cuts the lines back to two, whatever rule the alert came
    // from.
    DescribeComment(alert, library, *record, *comment);
    key =
        MakeMentionKey(library, number, comment->GetProperty(HDBRecordComment::kNumber).GetDWord());
  } else if (const char letter = GetChangeLetter(GetRuleType(alert, kAdded), record)) {
    // The number 0 and the letter keep this apart from the key of a comment: an edit of record 12
    // in library 5 gives "c-5-12-0-m", its comment 3 gives "c-5-12-3".
    key = MakeMentionKey(library, number, 0) + '-' + letter;
  }
  InitMentionAlert(alert, key, comment ? comment->GetOID() : 0);
}

void PostCommentMentionAlerts(uint32_t library, HObject& record, HObject* comment,
                              std::span<const uint32_t> users) {
  HInternalAlertData alert;
  if (comment) {
    const uint32_t number = record.GetProperty(HDBRecord::kNumber).GetDWord();
    InitLibraryMentionAlert(alert, library, number, comment);
    // The alert goes out as a notice, so it needs the library and record as its address again,
    // whatever the mention has put there.
    SetNoticeKey(alert, library, number);
  } else {
    FillRecordAlert(alert, library, record, kComment);
  }
  // Without a comment this writes 0, which sends UpdateRecordNotice to FollowRemainingComments.
  AddCommentKeyLine(alert, comment);
  WriteAlertSpoolFile(AlertEvent::kRecordCommented, AlertSubtype::kNone, alert, users);
}

void FilterRecordReaders(HTarget& root, uint32_t record, std::vector<uint32_t>& users) {
  const uint32_t library = GetLibraryIdOf(root);
  std::erase_if(users, [&](uint32_t user) { return !MayReadRecord(library, record, user); });
}

void FilterCommentReaders(HTarget& root, uint32_t record, std::vector<uint32_t>& users) {
  FilterRecordReaders(root, record, users);
  std::erase_if(users, [&](uint32_t user) { return !MayReadComments(root, user); });
}

// The number is cast without a check of its range; IsUsable does that before an alert changes a
// notice.
NotificationRuleType dbapp::GetRuleType(const HInternalAlertData& alert,
                                        NotificationRuleType otherwise) {
  const HString line = alert.GetLine(kRuleTypeLine);
  return line.IsEmpty() ? otherwise : static_cast<NotificationRuleType>(HValue(line).GetDWord());
}

void dbapp::AddressAlert(HInternalAlertData& alert, uint32_t library, uint32_t record,
                         NotificationRuleType type) {
  SetNoticeKey(alert, library, record);
  // Assigned and not appended, in the order of kPostingTimeLine and kRuleTypeLine.
  alert.lines = {notify::GetNow().GetString(),
                 HString::Formatted("%lu", static_cast<uint32_t>(type))};
}

void dbapp::DescribeComment(HInternalAlertData& alert, uint32_t library, HObject& record,
                            HObject& comment) {
  FillRecordAlert(alert, library, record, kComment);
  // The writer and time of the comment count as the modification, while the creator stays that of
  // the record. Notices are compared by this time.
  alert.SetModifier(comment, HDBRecordComment::kWriterId, "Creator", "CTime");
  // A subject that the caller has chosen stays.
  if (alert.subject.IsEmpty()) alert.subject = kNumberAsSubject;
  alert.data = GetCommentExcerpt(comment);
}

void dbapp::AddCommentKeyLine(HInternalAlertData& alert, HObject* comment) {
  alert.lines.push_back(HString::Formatted("%lu", comment ? comment->GetOID() : 0));
}

void dbapp::PostRecordAlert(AlertEvent event, AlertSubtype subtype, HInternalAlertData alert,
                            const Recipients& recipients, HObject* comment) {
  // The notice must be written before the alert becomes a mention. The alert is taken by value, so
  // the caller's own stays as it was.
  WriteAlertSpoolFile(event, subtype, alert, recipients.notice);
  if (recipients.mention.empty()) return;
  InitLibraryMentionAlert(alert, alert.db_key.GetDWord(), alert.GetItemID(), comment);
  PostMentionAlerts(alert, recipients.mention);
}

HString dbapp::MakeMentionKey(uint32_t library, uint32_t record, uint32_t comment_number) {
  return HString::Formatted("c-%lu-%lu-%lu", library, record, comment_number);
}

bool dbapp::MayReadComments(HTarget& root, uint32_t user) {
  HObject* settings = root.GetObject(kCommentSettingsKey);
  // A library without such a list lets everyone read its comments.
  return !settings || IsReadPermitted(*settings, user);
}

bool dbapp::MayReadRecord(uint32_t library, uint32_t record, uint32_t user) {
  // The check may throw either type. Caught here, a failure costs one user his alert and does not
  // break off the filtering of the others.
  try {
    return HasAccessToRecord(HDBRights::kRead, library, record, user);
  } catch (const HException&) {
    return false;
  } catch (int32_t) {
    return false;
  }
}
