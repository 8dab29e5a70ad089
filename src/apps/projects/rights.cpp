/*
 * Answers who may read, modify or manage a project, from its creator, its leader and the members
 * related to it. The questions build on each other and return false where RequireRight throws.
 * RequireRight combines them for the login user.
 */
#include "apps/projects/rights.h"

#include "apps/projects/errors.h"
#include "apps/projects/store.h"
#include "apps/users/membership.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace projects;

namespace {

bool IsCreatorOrMember(HProject& project, uint32_t user_id) {
  return GetId(project, kUserId) == user_id ||
         HProjectLogic::IsProjectMember(project.GetProjectId(), user_id);
}

}  // namespace

namespace HProjectLogic {

bool IsPrivateAccessEnabled() { return HasValue(GetRoot(), kAllowsPrivate); }

bool IsProjectMember(uint32_t project_id, uint32_t user_id) {
  // The user's side of the relation: a list of projects asks about one user again and again.
  HObject* user = users::FindUser(user_id);
  HContainerList* own = user ? FindRelation(*user, kProjects) : nullptr;
  return own && own->ContainsOID(project_id);
}

bool IsFinished(uint32_t project_id) {
  HProject* project = FindProject(project_id);
  return project && HasValue(*project, kFinish);
}

bool IsAccessReadFor(uint32_t project_id, uint32_t user_id) {
  HProject* project = FindProject(project_id);
  return project && MayReadListed(project_id, ListedState::Of(*project), user_id);
}

bool MayReadListed(uint32_t project_id, const ListedState& state, uint32_t user_id) {
  // The tests end with the membership lookup, which is skipped when an earlier one decides. The
  // creator is read after the first test has shown that there is one.
  return !state.private_creator || !IsPrivateAccessEnabled() || *state.private_creator == user_id ||
         IsProjectMember(project_id, user_id);
}

bool IsAccessRead(uint32_t project_id) {
  return FindLoginUserId() != 0 && IsAccessReadFor(project_id, FindLoginUserId());
}

bool IsAccessModify(uint32_t project_id) {
  HProject* project = FindProject(project_id);
  return project && FindLoginUserId() != 0 && IsCreatorOrMember(*project, FindLoginUserId());
}

bool IsAccessManage(uint32_t project_id) {
  HProject* project = FindProject(project_id);
  const uint32_t login = FindLoginUserId();
  if (!project || login == 0) return false;
  const uint32_t leader = GetId(*project, kLeaderId);
  // With the leader's account gone, any login user passes here. RequireRight also asks for the
  // right to read, which keeps a private project to its creator and members.
  return login == leader || login == GetId(*project, kUserId) || !users::FindUser(leader);
}

bool CanWorkOnTask(uint32_t project_id, uint32_t task_id) {
  // Must come first: a member record outlives the membership and may still list tasks. It also
  // proves that the project exists, so GetProject below cannot throw.
  if (!IsAccessModify(project_id) || IsFinished(project_id)) return false;
  HObject* member = FindMemberRecord(GetProject(project_id), FindLoginUserId());
  HContainerList* tasks = member ? FindRelation(*member, kTasks) : nullptr;
  return tasks && tasks->ContainsOID(task_id);
}

}  // namespace HProjectLogic

void projects::RequireRight(uint32_t project_id, Right right) {
  using namespace HProjectLogic;
  // A missing project passes without an error, so the caller has to deal with it.
  if (!FindProject(project_id)) return;
  if (!IsAccessRead(project_id) || (right == Right::kModify && !IsAccessModify(project_id)) ||
      (right == Right::kManage && !IsAccessManage(project_id))) {
    throw HQXException(kErrorNotPermitted);
  }
  // Tested after the rights, so somebody without them gets kErrorNotPermitted even for a finished
  // project. Managing a finished project stays possible.
  if (right == Right::kModify && IsFinished(project_id)) throw HQXException(kErrorProjectFinished);
}
