/*
 * Decides whether users may be mentioned and keeps the mentioned ones in a child of the comment.
 * Checking and writing are separate steps: WriteMentions applies no rule, so callers run
 * CheckMentions first, before they store anything.
 */
#include "apps/comments/mentions.h"

#include "apps/comments/errors.h"
#include "apps/users/membership.h"
#include "foundation/error_codes.h"
#include "objectdb/model/record.h"
#include "objectdb/model/value_list.h"
#include "server/arguments.h"
#include "server/stored.h"

namespace {

constexpr char kMention[] = "Mention";
constexpr char kUsers[] = "Users";
constexpr char kNames[] = "Names";

}  // namespace

std::vector<uint32_t> FindRefusedMentions(std::span<const uint32_t> user_ids,
                                          const MentionRule& allows) {
  std::vector<uint32_t> refused;
  for (const uint32_t id : user_ids) {
    // An unknown id ends the check at once, even when others were refused before it; no "ErrorUID"
    // has been added by then.
    if (!users::FindUser(id)) throw HQXException(comments::kErrorMentionOfNobody);
    // A refused id is listed once: 4, 8, 4 give 4, 8.
    if (!allows(id) && !HasId(refused, id)) refused.push_back(id);
  }
  return refused;
}

void CheckMentions(std::span<const uint32_t> user_ids, const MentionRule& allows) {
  RefuseMentions(FindRefusedMentions(user_ids, allows));
}

void RefuseMentions(std::span<const uint32_t> refused) {
  if (refused.empty()) return;
  // All ids are added before the error is raised, so that the answer can name everyone refused.
  for (const uint32_t id : refused) HCGIArgs::GetInstance().AddValue("ErrorUID", id);
  throw HQXException(comments::kErrorMentionRefused);
}

void WriteMentions(HObject& comment, std::span<const uint32_t> user_ids) {
  if (user_ids.empty()) return;
  HTarget& mention = GetOrCreateChild(comment, kMention);
  HVector& mentioned = GetOrCreateValues(mention, kUsers);
  HRecord& names = GetOrCreateChild<HRecord>(mention, kNames);
  for (const uint32_t id : user_ids) {
    HObject* user = users::FindUser(id);
    // The name is written just when the id is new, so mentioning a user again after a change of
    // name keeps the earlier one.
    if (user && AddOnce(mentioned, id)) names.SetValueAt(id, user->GetProperty("Name"));
  }
}

std::vector<uint32_t> GetMentionedUsers(HObject& comment) {
  HObject* mention = comment.GetObject(kMention);
  return ListIds(mention ? mention->GetObject(kUsers) : nullptr);
}

bool IsMentionedIn(HObject& comment, uint32_t user_id) {
  return HasId(GetMentionedUsers(comment), user_id);
}
