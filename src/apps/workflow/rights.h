#pragma once

#include <cstdint>
#include <span>

class HObject;

// Who manages what, and who reads a work. All questions are about the logged-in user; an id that
// names nothing is kErrorObjectMissing.

// Everybody is a manager until management is restricted.
bool WorkFlowIsManager();
bool WorkFlowIsFolderManager(uint32_t folder_id);
// True for a form outside every folder, and for a work without a form.
bool WorkFlowIsFormManager(uint32_t form_id);
bool WorkFlowIsWorkManager(uint32_t work_id);

// Restricts management to these users; the folders keep only those of their managers.
// kOpen lets everybody manage, and leaves the folders as they are.
enum class WorkFlowManagement { kOpen, kRestricted };
void WorkFlowSetManagers(WorkFlowManagement management, std::span<const uint32_t> user_ids = {});
// Makes every manager a manager of every folder: how data from before folders had any is upgraded.
void WorkFlowGrantFolderManagers();
// Makes him a manager of exactly these folders, or of nothing at all.
void WorkFlowSetUserFolders(uint32_t user_id, bool is_manager,
                            std::span<const uint32_t> folder_ids);

namespace workflow {

// A manager, who also manages the folder of the work's form.
bool ManagesWork(HObject& work);

// Its applicant, the members of its route, those who were replaced there, and whoever holds it.
bool TakesPart(HObject& work, uint32_t user_id);

// The one rule for reading a work: the user takes part in it, or manages it.
bool MayRead(HObject& work);
// The work of that id; kErrorNoRight when the user may not read it.
HObject& GetReadableWork(uint32_t work_id);

// Whether the user has to leave the members of this step of a draft or a running work as they are.
// So it is where the form says that they cannot be replaced, unless he manages that form. Once they
// have all left, the applicant names others, and may still change his mind.
bool HasFixedMembers(HObject& work, HObject& step);
// Asked before these users, or nobody, join a step, or others leave it. kErrorStepFixed where the
// members are fixed; and whoever names others in their place names neither the applicant nor
// nobody.
void CheckNewMembers(HObject& work, HObject& step, std::span<const uint32_t> user_ids);

// kErrorNotPermitted for anybody but a manager, or the work's applicant.
void RequireManager();
void RequireApplicant(HObject& work);

}  // namespace workflow
