#pragma once

#include <cstdint>
#include <vector>

#include "apps/workflow/drafts/values.h"
#include "foundation/values/value.h"

// The work that the logged-in user is composing (WorkFlowGetDraftWork). It is made from a form,
// corrected, given its members, and then sent (sending.h). These read the request's arguments, and
// raise what values.h tells.

// Begins anew from the form "ID", with "Subject" and the items' values, which are checked when the
// request says "Submit". With "ListsKeptFiles" a correction keeps only the general attachments that
// "KeptFiles" name. The route has the form's default members, or those of the earlier work
// "WID", which the user must be allowed to read. With "ReSend" the draft corrects that work, if it
// was sent back to him. "wDID" names a saved draft that the form was filled from. "Entry" names the
// form that was filled in: who goes back to it keeps the members whom he has chosen meanwhile.
//
// kErrorFormWithdrawn for a withdrawn form, kErrorNoRoute for one without a route,
// kErrorNoDecisionStep for one that nobody decides, kErrorNotPermitted for correcting another's
// work. kErrorBadValue for correcting a work on another form than its own.
void WorkFlowCreateWork();

// Reads "Subject" and the values again. "Submit2" lets necessary values be missing.
void WorkFlowModifyDraftWork(workflow::Checks checks);
// The same without checks. The first also removes all attachments of a work that takes general
// ones; the second the files of the items whose "FC" field is set.
void WorkFlowClearAllFiles();
void WorkFlowClearFileItem();

void WorkFlowDiscardDraftWork();

struct WorkFlowMemberEdit {
  enum Mode {
    kRemove,    // the users leave the step
    kAdd,       // they join it
    kReplace,   // they are all its members
    kKeepOnly,  // the same, but those who are members already stay what they are
  };
  Mode mode = kAdd;
  // With a 0 among them the step gets only a place without a user. A serial step takes the first.
  std::vector<uint32_t> user_ids = {};
  // What such a place is called.
  HValue passed_over_text{};
  // Such a place in the deciding step is kErrorNoDecider.
  bool checks_decision = true;
};
// False, and nothing changed, without users or for a step that the draft does not have.
bool WorkFlowSetDraftStepMembers(uint32_t step_id, WorkFlowMemberEdit edit);
// Replaces the members of every step for which the request has arguments "In" + its id.
void WorkFlowSetRouteMembersFromRequest(bool checks_decision);

namespace workflow {

// Whether the request goes on correcting a work that was sent back.
bool IsCorrecting(HObject& draft_work);
// A new member of a step. One whose user does not exist gets no "UID", so he cannot be sent.
HObject& AddMember(HObject& step, uint32_t user_id, const HValue& passed_over_text);
// kErrorBlankText when the form wants a subject and this is none.
void CheckSubject(HObject& form, const HValue& subject);

}  // namespace workflow
