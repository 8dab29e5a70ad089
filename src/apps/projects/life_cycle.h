#pragma once

#include <cstdint>

#include "apps/projects/objects/spans.h"
#include "foundation/values/properties.h"

class HProject;
struct HFileItem;

// Making, changing, finishing and deleting projects. A refused form changes nothing.
//
// The form has "Name", "Private" and the leader's id in "UID"; he does not become a member by that.
// kErrorBlankText when the name or the leader is empty, kErrorObjectMissing when the leader is no
// user, kErrorBadDate for a bad period.
namespace HProjectLogic {

// Every field that is named by a user's id makes him a member. Answers the PID.
uint32_t EntryProject(const HProperties& form, const projects::Period& period);
// The members are those whose field is not empty. Themes and tasks move into the new period.
void ModifyProject(uint32_t project_id, const HProperties& form, const projects::Period& period);

// The same for a form that sends its members as "Members", a "Memo" and perhaps a logo; "Remove"
// takes the old one away. kErrorNotAnImage for a logo that is no picture. Entering is
// kErrorCannotMakeObject unless both stores are open for writing.
uint32_t EntryProjectWithLogo(const HProperties& form, const projects::Period& period,
                              HFileItem* logo);
void ModifyProjectWithLogo(uint32_t project_id, const HProperties& form,
                           const projects::Period& period, HFileItem* logo);

// A project with nothing but its creator, for an import to fill. Answers the PID.
uint32_t NewProject();

// The new leader becomes a member too. kErrorNoLeader for the id 0.
void ChangeLeader(uint32_t project_id, uint32_t user_id);
// Forgets what was new to somebody who leaves, and tells him of no document any more. He stays a
// member of his tasks.
void RemoveMember(HProject& project, uint32_t user_id);

// Nobody is flagged with a finished project, but the unread lists wait for it to be resumed.
void FinishProject(uint32_t project_id, const HDate& date);
void FinishProjectToday(uint32_t project_id);
void ResumeProject(uint32_t project_id);
// With all that lies in it, and its files. One that is gone is no error.
void DeleteProject(uint32_t project_id);

void SetMemo(uint32_t project_id, const HString& text);
void SetMemberMemo(uint32_t project_id, uint32_t user_id, const HString& text);
// Without an upload the project has no logo any more.
void SetLogo(uint32_t project_id, HFileItem* logo);

}  // namespace HProjectLogic
