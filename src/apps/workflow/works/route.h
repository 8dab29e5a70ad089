#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/string.h"

class HCollection;
class HObject;

// The rules that read a route. A route is a list of steps. A step has a "Name", a kind and its
// "Members"; a member has "UID" and "User" and, once he has acted, "Result", "Comment" and
// "TimeStamp". A member with the id 0 is a place without a user: its step is passed over.
//
// When a member is added or replaced, a change is noted in his "Histories" and in the work's
// "ChangedMembers". Its "UID" names the user who was taken out, until whose "Confirm" it is open.
namespace workflow {

// A step's "ParallelType". The numbers are stored.
enum class StepKind : int32_t {
  kSerial = 0,    // one member
  kParallel = 1,  // all must act
  kGroup = 2,     // one approval is enough
  kEnquete = 3,   // nobody can act
  kConfirm = 4,   // all only confirm
};
inline constexpr char kStepKind[] = "ParallelType";
// Marks a step whose people the form fixes; see rights.h.
inline constexpr char kForcesDefaults[] = "ForceUseDefault";
// Marks a member of such a step whom the applicant has named.
inline constexpr char kNamedByApplicant[] = "NamedByApplicant";
StepKind GetKind(HObject& step);

// A member's "Result". A step's own is "Next", "SentBack" or "Done".
inline constexpr char kResult[] = "Result";
inline constexpr char kApproves[] = "Approve";
inline constexpr char kRejects[] = "Reject";
inline constexpr char kSendsBack[] = "SentBack";
inline constexpr char kConfirms[] = "Confirm";

inline constexpr char kHistories[] = "Histories";
inline constexpr char kChangedMembers[] = "ChangedMembers";
inline constexpr char kChangeConfirmed[] = "Confirm";

// The step's members up to the first place without a user.
std::vector<HObject*> ListUsersOf(HObject& step);
bool IsPassedOver(HObject& step);
// Whether the route has gone on from this step.
bool IsPassed(HObject& step);

// All changes of the work's members, the earliest first.
std::vector<HObject*> ListChanges(HObject& work);
// Those of this member in which that user was taken out, and which he has not confirmed.
std::vector<HObject*> ListOpenChanges(HObject& member, uint32_t user_id);
// Steps of earlier releases are their own one member. They get it from what they hold themselves.
void GiveOlderStepsMembers(HCollection& route);
// The users of all steps, and those who were replaced there. An id may come more than once.
std::vector<uint32_t> ListUsersOnRoute(HObject& work);

// Whether the running work needs an action of this user, now or once it reaches him.
bool NeedsUser(HObject& work, uint32_t user_id);

enum class AllowedAction : int32_t { kNothing = -1, kJudge = 0, kConfirm = 2 };

struct StepOutcome {
  bool is_done = true;
  bool is_rejected = false;
  bool is_sent_back = false;
  // One approval has passed a group's step.
  bool is_next = false;
};

// What a user has to do with one member of a step.
struct Concern {
  uint32_t member_id = 0;
  // He was taken out there, and has not confirmed that.
  bool is_changed = false;
  // He has taken note of what was done on his behalf.
  bool is_confirmed = false;
};

}  // namespace workflow

// The step at which the route waits for this user; null when it waits for others, or for nobody.
HObject* WorkFlowFindPendingStep(HCollection& route, uint32_t user_id);
// The step at which the route stands; null when all are passed.
HObject* WorkFlowFindCurrentStep(HCollection& route);
workflow::AllowedAction WorkFlowGetAllowedAction(HObject& work, HObject& step, uint32_t user_id);

// Judges a step after an action, and stores its result.
workflow::StepOutcome WorkFlowEvaluateStep(HObject& step);
// Derives the status from the route, stores it and answers it. A withdrawn work keeps its own.
const char* WorkFlowUpdateStatus(HObject& work);

// What pages ask. An id that names nothing is kErrorObjectMissing.
workflow::Concern WorkFlowGetCurrentMember(uint32_t work_id, uint32_t step_id, uint32_t user_id);
// With kReached, only up to the first step that is still open or was rejected.
enum class WorkFlowSteps { kAll, kReached };
bool WorkFlowStepsContainUser(uint32_t work_id, uint32_t user_id, WorkFlowSteps steps);
// The names of those whom the work waits for, or of him who has ended it.
HString WorkFlowGetWaitingText(uint32_t work_id, int32_t most_names);
// Whether that is the logged-in user, and he alone.
bool WorkFlowIsLoginUserConcerned(uint32_t work_id);
