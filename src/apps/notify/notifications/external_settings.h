#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/string.h"

class HObject;

// Whether notification mail is taken as notifications, and from whom. The company's settings lie in
// the child "Notify" of "Config", the user's among his own.

// False when the company's "DenyUse" is set.
bool IsExternalNotifyAllowed();

// The links that such mail may carry begin with a protocol, "http://" or "https://", and a domain.
// kErrorBlankText for an empty domain, kErrorDomainExists for a pair that another entry has in any
// case of its letters.
//
// Answers the new entry's id.
uint32_t AddAllowDomain(const HString& protocol, const HString& domain);
// kErrorObjectMissing when there is no such entry.
void ModifyAllowDomain(uint32_t id, const HString& protocol, const HString& domain);
void RemoveAllowDomain(uint32_t id);
// Protocol and domain as one text.
HString GetAllowDomainText(HObject& entry);

// Of the user of this moment. A number that is not above 0 stands for the default.
bool IsNotifyUsed();
void SetUseNotify(bool use);
// For how many days the cleanup spares an entry: 5.
int32_t GetNotifySaveDays();
void SetNotifySaveDays(int32_t days);
// 1000. It is only kept; the cleanup has a fixed limit.
int32_t GetNotifySaveMaxNum();
void SetNotifySaveMaxNum(int32_t count);

namespace notify {

// The text of every allowed domain.
std::vector<HString> ListAllowDomainTexts();

}  // namespace notify
