#pragma once

#include <cstdint>

#include "foundation/values/properties.h"

struct HFileItem;

// A document is written in the login user's one draft: "Name", "Contents", the settings for simple
// replies, who is to be told ("Notify") and at most one "File", whose bytes lie with his other
// draft files. kErrorInternal when their folder cannot be made.
namespace HProjectLogic {

HObject& GetDraft();

struct DraftChange {
  HString name{};
  HString contents{};
  bool remove_file = false;
  // It takes the place of the file that the draft has.
  HFileItem* upload = nullptr;
};
// The form has the settings for simple replies and, unless the document is new, its id "pBID".
void SaveDraft(const DraftChange& change, const HProperties& form);
// Empties it for a new document, of which he is told himself if he is a member.
void ResetDraft(uint32_t project_id);
void DeleteDraft();
// Fills it with a document, a copy of its file, and those of its readers who are still members.
void LoadDocumentToDraft(uint32_t project_id, uint32_t document_id);

// Who is to be told: adds every "Master", keeps exactly the "Members", drops every "Member".
void AddDraftNotifyMaster(const HProperties& form);
void SetDraftNotifyMembers(const HProperties& form);
void RemoveDraftNotifyMember(const HProperties& form);

enum class DocumentAge { kExisting, kNew };
// Makes the document what the draft is, and deletes the draft. kErrorObjectMissing without one,
// kErrorBlankText without a name; kErrorAttachmentTooLarge for a new file above the limit for
// attachments.
void PostDraft(HObject& document, DocumentAge age);

}  // namespace HProjectLogic
