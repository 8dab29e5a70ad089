#pragma once

#include <cstdint>

#include "apps/projects/objects/spans.h"
#include "foundation/values/properties.h"

class HProject;

// A theme's form is a plan (see ReadPlan for its fields and errors) with the leader's id "LID":
// kErrorBlankText without one, kErrorObjectMissing when he is no user. A refused form changes
// nothing.
namespace HProjectLogic {

// With "Child", the new theme gets copies of all that lies below the theme "AID", moved into its
// period; kErrorCopyTooLarge for more than 1,000 themes and tasks. Answers its id.
uint32_t EntryTheme(uint32_t project_id, const HProperties& form, const projects::Period& period);
// What lies below it moves into the new period. kErrorOutsideParent too for a parent that is the
// theme itself or lies below it.
void ModifyTheme(uint32_t project_id, uint32_t theme_id, const HProperties& form,
                 const projects::Period& period);
// With all that lies below it. One that is gone is no error.
void DeleteTheme(uint32_t project_id, uint32_t theme_id);

// Copies the themes and tasks below one node, but no documents, to below another. The theme that is
// left out may be that other one.
void CopyChildren(HProject& project, HObject& source, HObject& target, uint32_t left_out_id);
void CopyThemeValues(HObject& source, HObject& copy);

}  // namespace HProjectLogic
