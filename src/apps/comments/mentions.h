#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

class HObject;

// A comment may name users, who are then alerted. Its child "Mention" keeps their ids ("Users") and
// the names that they had then ("Names").

// Whether the user may be mentioned: mostly, whether he may read the item.
using MentionRule = std::function<bool(uint32_t user_id)>;

// The users whom the rule refuses. kErrorMentionOfNobody for an id that is no user's.
std::vector<uint32_t> FindRefusedMentions(std::span<const uint32_t> user_ids,
                                          const MentionRule& allows);
// Unless there are none, each becomes an argument "ErrorUID" of the request, and
// kErrorMentionRefused follows.
void RefuseMentions(std::span<const uint32_t> refused);
// Both in one.
void CheckMentions(std::span<const uint32_t> user_ids, const MentionRule& allows);

// Notes the users on the comment, each once; unknown ids are passed over. Nothing for an empty
// list. Alerts and the input history are the caller's.
void WriteMentions(HObject& comment, std::span<const uint32_t> user_ids);

std::vector<uint32_t> GetMentionedUsers(HObject& comment);
bool IsMentionedIn(HObject& comment, uint32_t user_id);
