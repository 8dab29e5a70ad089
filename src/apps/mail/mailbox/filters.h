#pragma once

#include <cstdint>

#include "apps/mail/mailbox/conditions.h"

class HCollection;
class HMyFolder;
class HTarget;

// Where new mail goes. Spam goes to the folder of the user's spam filter, all else to that of his
// first filter that holds, or to the inbox. Forwarding rules send copies on.
//
// A rule is stored from a form with "Name" and its conditions, and keeps nothing of what it was.
// Folder 0 stands for a new folder of that name. kErrorObjectMissing for an unknown id,
// kErrorBlankText for a name that is no text.

namespace mail {

// The children of a forwarding rule: whom it sends to.
inline constexpr char kForwardUsers[] = "UIDs";
inline constexpr char kForwardAddresses[] = "Addresses";

// Whether a mail may have this field of the header several times. Its values are stored as
// "Received:0", "Received:1" and so on, and their number as "Received:Count".
bool IsRepeatedField(const HString& name);
HString GetOccurrenceKey(const HString& name, int32_t index);
HString GetOccurrenceCountKey(const HString& name);

}  // namespace mail

namespace HMailLogic {

// Both put a new mail with its "Size" into a folder, and count it. CheckSpam answers false, and
// does nothing, for a mail that is none, and for a user whose spam filter has no folder.
bool CheckSpam(HTarget& mail, const filters::Rule& system_filter);
void FileIncomingMail(HTarget& mail);
HMyFolder& FindFilterFolder(HObject& mail);
// Null for a rule without one, and for the trash while that is not in use.
HMyFolder* GetFilterFolder(HTarget& rule);

// kErrorTooManyConditions for more than 1000 conditions, unless the filter had as many before.
uint32_t AddFilter(const HProperties& form, uint32_t folder_id);
void ModifyFilter(uint32_t filter_id, const HProperties& form, uint32_t folder_id);
void StoreFilter(HTarget& filter, const HProperties& form, uint32_t folder_id);
bool RemoveFilter(uint32_t filter_id);

// A new one files into the trash, if that is in use.
HTarget& GetPersonalSpamFilter();
bool IsPersonalSpamFilterValid();
// In a spam filter one condition is enough, and those without a field are dropped. The system's may
// name any field of the header. The user's has the same limit as a filter:
// kErrorTooManySpamConditions.
void StoreSystemSpamFilter(const HProperties& form);
void StorePersonalSpamFilter(const HProperties& form, uint32_t folder_id);
// The step that both share.
void StoreSpamFilter(HTarget& filter, filters::Rule rule);
// Does nothing for a sender without a whole address, which would catch the mail of others too.
void AddSenderToSpamFilter(uint32_t element_id);
// The same, and the mail moves to the filter's folder; kErrorObjectMissing without one.
void MarkAsSpam(uint32_t element_id);
// Removes the conditions of the user's spam filter that look for a part of this mail's "From".
void RemoveSenderFromSpamFilter(HObject& mail);

// The form also has "uidCount" with "uid0"…, and "addressCount" with "address0"….
// kErrorTooManyForwardRules for more than 20 rules, kErrorTooManyForwardConditions for more than
// 1000 conditions.
HCollection& GetAutoForwardRules();
uint32_t AddAutoForwardRule(const HProperties& form);
void ModifyAutoForwardRule(uint32_t rule_id, const HProperties& form);
void StoreAutoForwardRule(HTarget& rule, const HProperties& form);
bool RemoveAutoForwardRule(uint32_t rule_id);
// Whether it has conditions and recipients.
bool IsAutoForwardRuleValid(HObject& rule);

}  // namespace HMailLogic
