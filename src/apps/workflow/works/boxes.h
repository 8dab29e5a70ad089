#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

class HCollection;
class HObject;

// Every user has four boxes of works. All operations here are about the logged-in user's:
// kErrorNobodyLoggedIn without one.
namespace workflow {

enum class Box {
  kSent,      // what he has sent, the newest first
  kReceived,  // what has reached him, the newest first
  kHandle,    // what waits for him, by serial number
  kVerify,    // results of his own works that he has still to take note of
  kEnd,
};

// The box of that stored name, in any case.
std::optional<Box> FindBoxByName(std::string_view name);
// A box among a user's boxes (WorkFlowGetWorkBox). The first answers null for one that was never
// used, the second raises kErrorObjectMissing then, the third makes it.
HObject* FindBox(HObject& boxes, Box box);
HCollection& RequireBox(HObject& boxes, Box box);
HCollection& GetBox(HObject& boxes, Box box);
// The same as FindBox by the user's id; it does not even make his boxes.
HCollection* FindBoxOf(uint32_t user_id, Box box);
// Puts the work into a user's box; false when it is there already.
bool AddToBox(HObject& boxes, Box box, HObject& work);

}  // namespace workflow

bool WorkFlowIsInHandleBox(uint32_t work_id);
// Takes the works out of "Verify".
void WorkFlowFinishVerify(std::span<const uint32_t> work_ids);
// Takes a work out of "Sent" or "Recept". It stays as it is for everybody else.
bool WorkFlowRemoveFromBox(uint32_t work_id, workflow::Box box);
