#include "dbapp/search/notices/events.h"

#include "apps/comments/mentions.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/core/records/search_result.h"
#include "dbapp/schema/reactions/record_comments.h"
#include "dbapp/schema/tasks/task_root.h"
#include "dbapp/search/mail/mail_sender.h"
#include "dbapp/search/notices/rule_selection.h"

using namespace dbapp;
using Kind = HDBMailEventKind;
using Rule = HDBNotificationCondition;

namespace {

HTarget& GetRoot(uint32_t library) { return GetLibraryRoot(library, LibraryMode::kAsOpen); }

// An address gets one mail of an event, from the first rule that names it.
void SendMails(const MatchingRules& rules, const LibraryMailEvent& event, uint32_t creator = 0) {
  HDBStringBinarySearchTree seen(HDBStringBinarySearchTree::Repeats::kRefuse);
  for (Rule* rule : rules.mail) {
    LibraryMailEvent told = event;
    if (rule->IsWorkerCondition()) told.kind = Kind::kWorkerAssigned;
    if (rule->IsCommentCondition()) told.kind = Kind::kComment;
    SendConditionMail(HDBNotificationMailWriter(told, *rule), creator, event.worker, seen);
  }
}

// The user of this moment has done it just now, to records that cannot be asked.
HInternalAlertData MakeAlertWithoutRecord(uint32_t library, uint32_t record, Rule& rule) {
  HInternalAlertData alert;
  AddressAlert(alert, library, record, rule.GetType());
  alert.modifier = notify::GetActingPerson();
  alert.modification_time = alert.creation_time = notify::ToSeconds(notify::GetNow());
  alert.subject = rule.GetInternalSubject();
  return alert;
}

// An event about a record that exists, and perhaps about one of its comments.
class RecordEvent {
 public:
  RecordEvent(uint32_t library, HDBRecord& record, HTarget* comment)
      : library_(library),
        root_(GetRoot(library)),
        record_(record),
        comment_(comment),
        audience_(root_, &record) {}

  void TellOfChange(Kind kind, const RecordChange& change) {
    if (change.is_worker_assigned) Select(Kind::kWorkerAssigned);
    Select(kind, change.changed_fields);
    if (comment_) Select(Kind::kComment);
    for (Rule* rule : rules_.alert) PostChange(kind, *rule);
    if (comment_) TellMentioned(GetMentionedUsers(*comment_), comment_);
    Mail(kind);
  }

  void TellOfComment(const RecordCommentChange& change) {
    Select(Kind::kComment);
    audience_.SpareMention(change.mentioned);
    for (Rule* rule : rules_.alert) PostComment(*rule);
    TellMentioned({change.mentioned.begin(), change.mentioned.end()},
                  change.is_deletion ? nullptr : comment_);
    if (!change.is_deletion) Mail(Kind::kComment);
  }

 private:
  void Select(Kind kind, std::span<const uint32_t> changed_fields = {}) {
    CollectNotificationConditions(rules_, kind, library_, &record_, changed_fields);
  }

  // Until it is told otherwise, the record's creator counts as the modifier.
  HInternalAlertData MakeAlert(Rule& rule) {
    HInternalAlertData alert;
    FillRecordAlert(alert, library_, record_, rule.GetType());
    alert.modifier = alert.creator;
    alert.modification_time = alert.creation_time;
    alert.subject = rule.GetInternalSubject();
    if (rule.IsCommentCondition()) {
      AddCommentKeyLine(alert, comment_);
      if (comment_)
        alert.data =
            notify::MakeExcerpt(comment_->GetProperty(HDBRecordComment::kText).GetString());
    } else if (rule.GetType() == NotificationRuleType::kValue) {
      if (HDBField* field = FindLibraryField(root_, rule.GetFieldId()))
        alert.data = field->GetProperty("Name").GetString();
    }
    return alert;
  }

  void PostChange(Kind kind, Rule& rule) {
    HInternalAlertData alert = MakeAlert(rule);
    AlertEvent event = AlertEvent::kRecordAdded;
    if (kind == Kind::kEdited) {
      event = AlertEvent::kRecordModified;
      alert.SetModifier(record_, HDBRecord::kModifierId, HDBRecord::kModifierName,
                        HDBRecord::kChangeTime);
    }
    const bool is_about_comment = rule.IsCommentCondition();
    PostRecordAlert(is_about_comment ? AlertEvent::kRecordCommented : event, AlertSubtype::kNone,
                    alert, audience_.Collect(rule), is_about_comment ? comment_ : nullptr);
  }

  void PostComment(Rule& rule) {
    HInternalAlertData alert = MakeAlert(rule);
    Recipients recipients = audience_.Collect(rule);
    if (comment_) {
      alert.SetModifier(*comment_, HDBRecordComment::kWriterId, "Creator", "CTime");
    } else {
      // The last comment has gone. A mention without one would say that the record was added.
      recipients.mention.clear();
    }
    PostRecordAlert(AlertEvent::kRecordCommented, AlertSubtype::kNone, alert, recipients, comment_);
  }

  void TellMentioned(std::vector<uint32_t> users, HTarget* comment) {
    PostCommentMentionAlerts(library_, record_, comment,
                             audience_.ListWithoutNotice(std::move(users)));
  }

  void Mail(Kind kind) {
    if (rules_.mail.empty()) return;
    SendMails(rules_,
              {.kind = kind,
               .library = library_,
               .record = record_.GetNumber(),
               .comment = comment_ ? comment_->GetOID() : 0,
               .worker = FindTaskWorkerId(root_, record_)},
              record_.GetCreatorId());
  }

  const uint32_t library_;
  HTarget& root_;
  HDBRecord& record_;
  HTarget* const comment_;
  Audience audience_;
  MatchingRules rules_;
};

void NotifyChange(Kind kind, const RecordChange& change) {
  HTarget& root = GetRoot(change.library);
  HDBRecord* record = FindLibraryRecord(root, change.record);
  if (!record) return;
  RecordEvent(change.library, *record, FindRecordComment(root, change.record, change.comment))
      .TellOfChange(kind, change);
}

void NotifyBulk(const LibraryMailEvent& event, AlertSubtype subtype) {
  MatchingRules rules;
  CollectNotificationConditions(rules, event.kind, event.library);
  PostBulkAlerts(event.library, rules.alert, subtype);
  SendMails(rules, event);
}

}  // namespace

void NotifyRecordAdded(const RecordChange& change) { NotifyChange(Kind::kAdded, change); }

void NotifyRecordEdited(const RecordChange& change) { NotifyChange(Kind::kEdited, change); }

void NotifyRecordDeleted(const RecordDeletion& deletion) {
  MatchingRules rules;
  CollectNotificationConditions(rules, Kind::kDeleted, deletion.library);
  Audience audience(GetRoot(deletion.library), nullptr);
  const uint32_t concerned[] = {deletion.creator, deletion.worker};
  for (Rule* rule : rules.alert) {
    HInternalAlertData alert = MakeAlertWithoutRecord(deletion.library, deletion.record, *rule);
    alert.creator = {.id = deletion.creator, .name = deletion.creator_name};
    alert.creation_time = notify::ToSeconds(deletion.creation_time);
    PostRecordAlert(AlertEvent::kRecordDeleted, AlertSubtype::kNone, alert,
                    audience.Collect(*rule, concerned));
  }
  SendMails(rules,
            {.kind = Kind::kDeleted,
             .library = deletion.library,
             .record = deletion.record,
             .worker = deletion.worker},
            deletion.creator);
}

void NotifyCommentWritten(const RecordCommentChange& change) {
  HTarget& root = GetRoot(change.library);
  HDBRecord* record = FindLibraryRecord(root, change.record);
  HTarget* comment = FindRecordComment(root, change.record, change.comment);
  if (!record || (change.comment != 0 && !comment)) return;
  RecordEvent(change.library, *record, comment).TellOfComment(change);
}

void NotifyRecordsDeleted(uint32_t library) {
  NotifyBulk({.kind = Kind::kBulkDeleted, .library = library}, AlertSubtype::kNone);
}

void NotifyRecordsEdited(uint32_t library, const BulkEditFigures& figures) {
  NotifyBulk({.kind = Kind::kBulkEdited,
              .library = library,
              .count = figures.count,
              .field = figures.field,
              .find_text = figures.find_text,
              .replace_text = figures.replace_text,
              .is_set_value = figures.sets_value},
             AlertSubtype::kModify);
}

void NotifyRelookup(uint32_t library, uint32_t relation) {
  NotifyBulk({.kind = Kind::kRelookup, .library = library, .relation = relation},
             AlertSubtype::kModify);
}

void NotifyCsvImport(uint32_t library, int32_t count) {
  NotifyBulk({.kind = Kind::kCsvImport, .library = library, .count = count}, AlertSubtype::kAdd);
}

void NotifyMailImport(uint32_t library, int32_t count) {
  NotifyBulk({.kind = Kind::kMailImport, .library = library, .count = count}, AlertSubtype::kAdd);
}

void NotifyRecordsCopied(uint32_t library, uint32_t source_library, int32_t count) {
  NotifyBulk(
      {.kind = Kind::kCopied, .library = library, .source_library = source_library, .count = count},
      AlertSubtype::kAdd);
}

void PostBulkAlerts(uint32_t library, std::span<Rule* const> rules, AlertSubtype subtype) {
  Audience audience(GetRoot(library), nullptr);
  for (Rule* rule : rules) {
    PostRecordAlert(AlertEvent::kLibraryChanged, subtype, MakeAlertWithoutRecord(library, 0, *rule),
                    audience.Collect(*rule));
  }
}
