#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "foundation/text/string.h"

class HMyFolder;
class HTarget;
class HVector;

// The folders whose new mail a user is told of. The trash and "Root" never are.

namespace mail {

enum class Reach { kFolderAlone, kWithSubfolders };

// Those that exist. It changes nothing.
std::vector<HMyFolder*> ListSubscribedFolders();

}  // namespace mail

namespace HMailLogic {

// "inbox", "sent" and "unsent" for those three, and the ids of all others. At first it holds
// "inbox" and "sent".
HVector& GetSubscribe();

// The folders below a special one are never reached.
void SetSubscribed(HMyFolder& folder, bool on, mail::Reach reach = mail::Reach::kFolderAlone);
// Replaces them all.
void SetSubscriptions(std::span<const HString> names, std::span<const uint32_t> ids);

bool IsSubscribed(uint32_t folder_id);
bool IsElementFolderSubscribed(HTarget& element);

}  // namespace HMailLogic
