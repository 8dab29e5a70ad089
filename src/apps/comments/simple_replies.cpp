#include "apps/comments/simple_replies.h"

#include <algorithm>

#include "apps/comments/errors.h"
#include "foundation/error_codes.h"
#include "objectdb/model/record.h"
#include "objectdb/model/value_list.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/login_user.h"

namespace {

constexpr char kUsers[] = "SimpleReplyUsers";
constexpr char kKinds[] = "SimpleReplyValues";

HString GetChosenName(const HProperties& form) {
  const HString chosen = form.GetValue("SimpleReplyNameSelect").GetString();
  return chosen.IsEmpty() ? form.GetValue("SimpleReplyNameDirect").GetString() : chosen;
}

}  // namespace

HString GetDefaultSimpleReplyName() {
  HObject* config = GetCurrentSystem().GetObject("Config");
  const HValue name = config ? config->GetProperty(kSimpleReplyName) : HValue();
  return name.IsEmpty() ? HString("いいね！") : name.GetString();
}

bool IsSimpleReplyType(std::string_view kind) {
  constexpr std::string_view kKnown[] = {"", "good", "ok", "smile", "sad"};
  return std::ranges::any_of(kKnown, [kind](auto known) { return IsSameName(known, kind); });
}

void ApplySimpleReplyConfig(HObject& item, const HProperties& form, ItemAge age) {
  const bool has_settings = !form.GetValue("SimpleReplyConfig").IsEmpty();
  if (!has_settings && age == ItemAge::kExisting) {
    item.SetPropertyLong(kDisableSimpleReply, item.GetProperty(kDisableSimpleReply).GetLong());
    item.SetPropertyString(kSimpleReplyName, item.GetProperty(kSimpleReplyName).GetString());
    return;
  }
  const bool enabled = has_settings && form.GetValue("SimpleReplyEnable").GetLong() != 0;
  item.SetPropertyLong(kDisableSimpleReply, !enabled);
  if (enabled) {
    item.SetPropertyString(kSimpleReplyName, GetChosenName(form));
  } else if (age == ItemAge::kNew) {
    item.SetPropertyString(kSimpleReplyName, GetDefaultSimpleReplyName());
  }
}

void CheckSimpleReply(HObject& item, std::string_view kind) {
  if (HasFlag(item, kDisableSimpleReply)) {
    throw HServerException(comments::kErrorRepliesDisabled);
  }
  if (!IsSimpleReplyType(kind)) throw HServerException(comments::kErrorUnknownReplyKind);
}

ReplyAlert StoreSimpleReply(HObject& target, const HString& kind, ReplyAction action) {
  const uint32_t user = RequireLoginUserId();
  HVector& users = GetOrCreateValues(target, kUsers);
  HRecord& kinds =
      *AsRecord(GetOrCreateObject(&target, kKinds, HInterfaceKind::kRecord, HRecord::kClassName));

  if (action == ReplyAction::kWithdraw) {
    users.Remove(user);
    kinds.RemoveValueAt(user);
    return users.IsEmpty() ? ReplyAlert::kWithdraw : ReplyAlert::kNone;
  }
  kinds.SetValueAt(user, kind);
  // The list tells who has replied: the empty kind looks like no reply in the record.
  return AddOnce(users, user) ? ReplyAlert::kPost : ReplyAlert::kNone;
}

std::vector<uint32_t> GetSimpleReplyUsers(HObject& target) {
  return ListIds(target.GetObject(kUsers));
}
