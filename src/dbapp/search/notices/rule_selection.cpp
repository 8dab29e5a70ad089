#include "dbapp/search/notices/rule_selection.h"

#include "dbapp/core/library.h"
#include "dbapp/core/records/record.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/search/mail/mail_sender.h"
#include "dbapp/search/notices/settings.h"
#include "server/stored.h"

using namespace dbapp;
using enum HDBMailEventKind;

namespace {

bool Applies(HDBNotificationCondition& rule, HDBMailEventKind kind, HTarget& root,
             HDBRecord* record, std::span<const uint32_t> changed_fields) {
  switch (kind) {
    case kAdded:
      return rule.MatchesRecordAdded(root, *record);
    case kEdited:
      return rule.MatchesRecordEdited(root, *record, changed_fields);
    case kDeleted:
      return rule.MatchesRecordDeleted();
    case kBulkDeleted:
      return rule.MatchesBulkDelete();
    case kBulkEdited:
      return rule.MatchesBulkEdit();
    case kRelookup:
      return rule.MatchesRelookup();
    case kCsvImport:
      return rule.MatchesCsvImport();
    case kCopied:
      return rule.MatchesRecordCopy();
    case kMailImport:
      return rule.MatchesMailImport();
    case kComment:
      return rule.IsCommentCondition();
    case kWorkerAssigned:
      return rule.IsWorkerCondition();
    case kEnd:
      break;
  }
  return false;
}

bool IsFoundByQuery(uint32_t library, HDBNotificationCondition& rule, HDBRecord& record) {
  const auto filter = CreateRuleFilter(library, rule);
  return !filter || filter->Evaluate(&record);
}

bool SendsMail(HTarget& root) {
  return IsNotificationMailEnabled(root) && CreateDBMailServer().smtp;
}

}  // namespace

bool CollectNotificationConditions(MatchingRules& rules, HDBMailEventKind kind, uint32_t library,
                                   HDBRecord* record, std::span<const uint32_t> changed_fields) {
  if (kind > kWorkerAssigned || (!record && (kind == kAdded || kind == kEdited))) return false;
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  const bool sends_mail = SendsMail(root);
  for (auto* rule : ListMembers<HDBNotificationCondition>(GetLibraryNotificationConditions(root))) {
    if (!rule->IsValid() || !Applies(*rule, kind, root, record, changed_fields)) continue;
    if (record && !IsFoundByQuery(library, *rule, *record)) continue;
    rules.alert.push_back(rule);
    if (sends_mail) rules.mail.push_back(rule);
  }
  return true;
}

std::unique_ptr<HDBSearchCondition> dbapp::CreateRuleFilter(uint32_t library,
                                                            HDBNotificationCondition& rule) {
  HDBQuery* query = rule.GetQuery();
  if (!query) return nullptr;
  return Require(HDBLibraryRules::Get()).CreateFromQuery(library, query, /*check_rights=*/false);
}

Recipients Audience::Collect(HDBNotificationCondition& rule, std::span<const uint32_t> always) {
  Recipients recipients;
  for (const uint32_t id : always) AddRecipient(id, recipients.notice, noticed_);
  rule.CollectRecipients(root_, record_, recipients.notice, noticed_, NoticeKind::kNotice);
  rule.CollectRecipients(root_, record_, recipients.mention, mentioned_, NoticeKind::kMention);
  if (!record_) return recipients;
  const auto filter = rule.IsCommentCondition() ? FilterCommentReaders : FilterRecordReaders;
  filter(root_, record_->GetNumber(), recipients.notice);
  filter(root_, record_->GetNumber(), recipients.mention);
  return recipients;
}

std::vector<uint32_t> Audience::ListWithoutNotice(std::vector<uint32_t> users) const {
  std::erase_if(users, [this](uint32_t user) { return !IsNewRecipient(user, noticed_); });
  return users;
}
