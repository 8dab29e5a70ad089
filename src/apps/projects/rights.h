#pragma once

#include <cstdint>

#include "apps/projects/listing.h"

// Who may do what with a project. The questions never throw. They are false for a project that does
// not exist and, where they ask about the login user, when nobody is logged in.
namespace HProjectLogic {

// Whether projects can be private at all.
bool IsPrivateAccessEnabled();
bool IsProjectMember(uint32_t project_id, uint32_t user_id);
bool IsFinished(uint32_t project_id);

// Everybody; in a private project its creator and its members.
bool IsAccessReadFor(uint32_t project_id, uint32_t user_id);
bool IsAccessRead(uint32_t project_id);
// The same for a project of which no more is known.
bool MayReadListed(uint32_t project_id, const projects::ListedState& state, uint32_t user_id);
// Its creator and its members. Leading it is not enough.
bool IsAccessModify(uint32_t project_id);
// Its creator and its leader; everybody once the leader is no user any more.
bool IsAccessManage(uint32_t project_id);
// The members of the task, while they may modify the project and that is running.
bool CanWorkOnTask(uint32_t project_id, uint32_t task_id);

}  // namespace HProjectLogic

namespace projects {

// A property of the store's root: projects can be private.
inline constexpr char kAllowsPrivate[] = "Access";

// Each includes the right to read, so that a private project whose leader is gone does not fall to
// strangers.
enum class Right { kRead, kModify, kManage };

// kErrorNotPermitted unless the login user has the right, and kErrorProjectFinished for modifying a
// project that is finished. What a missing project means is left to the operation.
void RequireRight(uint32_t project_id, Right right);

}  // namespace projects
