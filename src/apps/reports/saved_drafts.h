#pragma once

#include <cstdint>

#include "apps/reports/answers.h"

// Drafts that the login user keeps for another day. Each is stamped like a report and tells
// "DraftReport". One that is written for an event names it in "SID", and the relation
// "DraftEventMap" finds it by that id.
namespace HReportLogic {

HCollection& GetSavedDrafts();
// Null for an unknown id.
HReport* FindSavedDraft(uint32_t draft_id);

// Makes the request's draft a saved one, and answers its id. kErrorObjectMissing when it was loaded
// from one; kErrorEventMissing when its event is gone, kErrorEventReported when that has a report.
uint32_t SaveDraft();
// Moves the request's draft back into the saved one from which it was loaded; kErrorObjectMissing
// for any other.
void UpdateSavedDraft(uint32_t draft_id);
// Copies it into the request's draft. While the two are linked, entering the report deletes the
// saved one. kErrorObjectMissing for an unknown id.
enum class DraftLink { kNone, kKeep };
void LoadSavedDraft(uint32_t draft_id, DraftLink link);
// Nothing for an unknown id.
void DeleteSavedDraft(uint32_t draft_id);

// Replaces the content of one draft by that of another, as far as the form has it enabled.
void CopyDraft(HReport& source, HReport& target, reports::FileUse use);

}  // namespace HReportLogic

namespace reports {

bool IsSavedDraft(HObject& report);
// Takes a saved draft out of "DraftEventMap".
void UnfileFromEvent(HReport& saved);

}  // namespace reports
