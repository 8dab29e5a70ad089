#pragma once

#include <cstdint>

#include "apps/address/editing/card_form.h"

class HRecord;

// A card is entered over several pages. What has been typed so far lies in the user's personal
// store, in his one draft of a person and his one draft of a company. They have the fields and
// files of cards, and "BID", the book that was chosen; a person's also "CompanyID", "Private" and
// "Group". Nothing but a picture is checked before a card is made of them.
namespace AddressLogic {

HRecord& GetPersonDraft();
HRecord& GetCompanyDraft();

// The draft loses every field, item and file.
void ClearPersonDraft(HRecord& draft);
void ClearCompanyDraft(HRecord& draft);

// Empty the draft, and fill it from the card if the id names one. kErrorCardNotReadable for a card
// that the user may not read, here and from the next two.
HRecord& StartPersonDraft(uint32_t person_id);
HRecord& StartCompanyDraft(uint32_t company_id);
void CopyPersonToDraft(HRecord& draft, HRecord& person);
void CopyCompanyToDraft(HRecord& draft, HRecord& company);

// Take the fields of a form, with its removals and uploads.
void FillPersonDraft(HRecord& draft, const CardForm& form);
void FillCompanyDraft(HRecord& draft, const CardForm& form);
// The same for the user's drafts. kErrorPrivateCardInBook for a private person whose form names a
// book.
HRecord& PersonDraftFromRequest(uint32_t company_id, bool is_private, const CardForm& form);
HRecord& CompanyDraftFromRequest(const CardForm& form);

// Chooses the drafted person's company. 0 also empties the draft of a company.
void SetDraftCompany(uint32_t company_id);

}  // namespace AddressLogic

namespace address {

inline constexpr char kDraftCompany[] = "CompanyID";

}  // namespace address
