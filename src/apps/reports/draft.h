#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "apps/reports/store.h"

class HMultiPart;

// A report is never edited in place. Pages fill a draft over several requests, and then enter it or
// write it back. Users and companies that no longer exist are dropped from it in silence, and so is
// a new company whose card the login user may not read.
namespace reports {

// The child of the request's draft.
inline constexpr char kRequestDraft[] = "ReportDraft";
// The event that a draft is written for, and on which of its days.
inline constexpr char kDraftEventId[] = "EID";
inline constexpr char kDraftEventDate[] = "Date";
// Set once "Notify" is the user's own choice. Until then it follows members and companies.
inline constexpr char kKeepsNotify[] = "Modify";
// The saved draft from which it was loaded.
inline constexpr char kSavedDraftId[] = "rDID";
// With the id of a "File" item behind it: the report's file that the draft has copied, or
// kOwnFile once the user has uploaded or removed one.
inline constexpr char kFileOrigin[] = "File";
inline constexpr char kOwnFile[] = "own";
// Whether that is the file which the draft has copied and still has.
bool HasCopiedFile(HReport& draft, uint32_t item_id, const HValue& file_id);
// The group whose people the pages offer.
inline constexpr char kChosenGroup[] = "CGID";

// Those that name a card.
std::vector<uint32_t> KeepCompanies(std::vector<uint32_t> ids);
// Whether the company may be added to a draft.
bool MayNameCompany(uint32_t company_id);

}  // namespace reports

namespace HReportLogic {

// kErrorInternal when the request has no draft.
HReport& GetReportDraft();

// Whether it has a subject, a text or a file that the form has not given it.
bool HasDraftContent();

// Removes the files and all that the user has entered, but for "DisableSimpleReply".
void ClearDraftContent(HReport& draft);
void ClearDraft();

// Each clears the draft first, and falls back on the first when its source is missing. An event
// that the login user may not change counts as missing: it could not be linked to his report.
//
// For today, with the login user as its member and the form's defaults.
void InitDraft(uint32_t company_id = 0);
// With the day, times, company, users and privacy of an event.
void InitDraftFromEvent(uint32_t event_id, const HDate& day);
// A draft that will change the report also takes the answers to disabled items.
enum class DraftPurpose { kChange, kTemplate };
void InitDraftFromReport(uint32_t report_id, DraftPurpose purpose);
// Takes the file of one item anew from the report that the draft changes, or loses it as well.
void TakeDraftFile(uint32_t report_id, uint32_t item_id);

struct DraftHead {
  HString subject{};
  HString partner{};
  HDate date{};
  HTime start{};
  HTime end{};
};
// Stores one form, and clears what it does not send. Its fields are every "Member" and "Company",
// the answers under their items' ids, "Group", "CGID", "Private" and the settings of simple
// replies. A file stays until another is uploaded, or a field "Remove" names its item. "Draft" with
// an item's id names a draft file that its upload has become; of several the latest counts.
void SetDraft(const DraftHead& head, const HProperties& form, const HMultiPart& uploads);

// Replaces those to notify by every "Notify" of the form.
void SetDraftNotify(const HProperties& form);
// The users in charge of a company come and go with it, unless they are named for another reason.
void AddDraftCompany(uint32_t company_id);
void RemoveDraftCompany(uint32_t company_id);
bool IsUserInCompanies(uint32_t user_id, std::span<const uint32_t> company_ids);
// All but the login user.
void AddCompanyUsersToNotify(reports::IdList notify, HObject& card);

// kErrorBlankText for something necessary that is missing, kErrorBadDate for the date,
// kErrorBadTime for the times.
enum class MemberRule { kOptional, kNecessary };
void CheckDraft(MemberRule members);

}  // namespace HReportLogic
