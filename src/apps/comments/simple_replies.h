#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "foundation/values/properties.h"

class HObject;

// A simple reply is a reaction with one touch to an item or to one of its comments. The target
// keeps who has replied, in order ("SimpleReplyUsers"), and the kind of each ("SimpleReplyValues").
// The item says whether it takes replies at all, and what their button is called.

inline constexpr char kDisableSimpleReply[] = "DisableSimpleReply";
inline constexpr char kSimpleReplyName[] = "SimpleReplyName";

// The installation's name for the button.
HString GetDefaultSimpleReplyName();
// "", "good", "ok", "smile" and "sad", in any case.
bool IsSimpleReplyType(std::string_view kind);

// Stores the settings of a form. A form without "SimpleReplyConfig" has none: a new item then takes
// no replies, and another stays as it is.
enum class ItemAge { kExisting, kNew };
void ApplySimpleReplyConfig(HObject& item, const HProperties& form, ItemAge age);

// kErrorNoRight when the item takes no replies, kErrorBadValue for an unknown kind.
void CheckSimpleReply(HObject& item, std::string_view kind);

enum class ReplyAction { kGive, kWithdraw };
// What the target's author is to be told.
enum class ReplyAlert {
  kNone,
  kPost,      // one more user has replied
  kWithdraw,  // no reply is left
};

// Stores the login user's reply, or takes it back. A second reply only changes the kind.
// kErrorNobodyLoggedIn when nobody is logged in.
ReplyAlert StoreSimpleReply(HObject& target, const HString& kind, ReplyAction action);
// Who has replied, the first first.
std::vector<uint32_t> GetSimpleReplyUsers(HObject& target);
