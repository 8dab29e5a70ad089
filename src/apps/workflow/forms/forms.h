#pragma once

#include <cstdint>
#include <span>

#include "foundation/values/value.h"

class HCollection;
class HObject;

// Forms and their folders. A form has a "Name", its "Items" (items.h) and a route (steps.h). With
// "Files" its works take any attachments, otherwise only those of their File items.
//
// Whoever calls these has asked the right to do so, but for deleting. An id that names nothing is
// kErrorObjectMissing, an empty name kErrorBlankText; a change without a logged-in user is
// kErrorNobodyLoggedIn.

struct WorkFlowFolderFields {
  HValue name;
  // Unknown ones are passed over; the others leave the folder that they were in.
  std::span<const uint32_t> form_ids = {};
  std::span<const uint32_t> manager_ids = {};
};
uint32_t WorkFlowCreateFolder(const WorkFlowFolderFields& fields);
void WorkFlowModifyFolder(uint32_t folder_id, const WorkFlowFolderFields& fields);
// Its forms stay, in no folder.
bool WorkFlowRemoveFolder(uint32_t folder_id);

struct WorkFlowFormFields {
  HValue name;
  // 0 for none.
  uint32_t folder_id = 0;
  HValue explanation{};
};
uint32_t WorkFlowCreateForm(const WorkFlowFormFields& fields);
// With its items and its route.
uint32_t WorkFlowCopyForm(uint32_t form_id, const WorkFlowFormFields& fields);
void WorkFlowSetFormName(uint32_t form_id, const WorkFlowFormFields& fields);
void WorkFlowSetFormDetail(uint32_t form_id, const HValue& detail);
void WorkFlowSetFormSubject(uint32_t form_id, const HValue& standard, const HValue& comment,
                            const HValue& necessary);
void WorkFlowSetFormFolder(HObject& form, uint32_t folder_id);
// Notes who has changed the form, and when.
void WorkFlowStampForm(HObject& form);

enum class WorkFlowDirection { kUp, kDown };
// One place in a folder or, for 0, among all forms; withdrawn ones don't count. False when the form
// stays where it is.
bool WorkFlowMoveForm(WorkFlowDirection direction, uint32_t form_id, uint32_t folder_id);

// True when the form is gone; one that has works is only withdrawn. kErrorNotPermitted unless the
// user is a manager.
bool WorkFlowDeleteForm(uint32_t form_id);

namespace workflow {

// The same for an administrator, who needs no right and may be nobody.
bool RemoveForm(uint32_t form_id);

inline constexpr char kFormWithdrawn[] = "Deleted";
inline constexpr char kWorks[] = "Works";

HCollection& GetWorksOf(HObject& form);
// kErrorFormWithdrawn for one that is withdrawn.
HObject& GetOfferedForm(uint32_t form_id);
// One place; false at the end of the list.
bool MoveInList(HCollection& list, uint32_t id, WorkFlowDirection direction);

}  // namespace workflow
