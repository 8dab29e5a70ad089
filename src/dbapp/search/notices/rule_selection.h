// Which of a library's rules an event concerns, and whom these name.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/search/mail/mail_writer.h"
#include "dbapp/search/notices/record_alerts.h"

class HDBRecord;

struct MatchingRules {
  std::vector<HDBNotificationCondition*> alert;
  // The same rules while the library's mail is switched on and has a server; else none.
  std::vector<HDBNotificationCondition*> mail;
};

// Appends the valid rules that apply, in their order. With a record, a rule's query must find it.
// False for a kind that there is not, and for an addition or an edit without its record.
bool CollectNotificationConditions(MatchingRules& rules, HDBMailEventKind kind, uint32_t library,
                                   HDBRecord* record = nullptr,
                                   std::span<const uint32_t> changed_fields = {});

namespace dbapp {

// The test of a rule's query, whoever asks; null when the rule lets every record through.
std::unique_ptr<HDBSearchCondition> CreateRuleFilter(uint32_t library,
                                                     HDBNotificationCondition& rule);

// Those who hear of one event. Over all of its rules, each gets one notice and one mention at most.
class Audience {
 public:
  // Without a record, the rules' entries that a record would answer name nobody.
  Audience(HTarget& root, HDBRecord* record) : root_(root), record_(record) {}

  // Whom the rule names and no earlier one has. `always` are users or groups who get its notice
  // without being named. Only those are told who may read the record, and of a comment only those
  // who may read it.
  Recipients Collect(HDBNotificationCondition& rule, std::span<const uint32_t> always = {});

  // For users whose mention comes from elsewhere.
  void SpareMention(std::span<const uint32_t> users) {
    mentioned_.insert(users.begin(), users.end());
  }
  // Those of the users who are still to get a notice.
  std::vector<uint32_t> ListWithoutNotice(std::vector<uint32_t> users) const;

 private:
  HTarget& root_;
  HDBRecord* record_;
  SeenRecipients noticed_;
  SeenRecipients mentioned_;
};

}  // namespace dbapp
