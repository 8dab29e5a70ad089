#pragma once

#include <cstdint>
#include <span>
#include <vector>

class HObject;
struct HFileItem;

// The files of a work: records in its list "Files", with "FileName", "Type", "SubType", "Size" and
// "TimeStamp". One that is the value of a File item belongs to that item, all others are general.
//
// The bytes lie at "WorkFlow"/record for a work that was sent, and at "Personal"/user/record for a
// draft. They come and go with the request's commit.

HObject& WorkFlowAddAttachment(HObject& work, HFileItem& upload);
// The same with a draft file of the login user, which he can attach again. kErrorFileMissing when
// it is gone.
HObject& WorkFlowAddDraftFile(HObject& work, uint32_t draft_id);
// Every upload of the request becomes a general attachment, but those of the fields named here. So
// does every draft file that it names as "DraftAttachment".
void WorkFlowAttachUploads(HObject& work, std::span<const uint32_t> item_fields);

// An id that the work does not have is passed over.
void WorkFlowRemoveAttachment(HObject& work, uint32_t record_id);
// Only the bytes of all: the caller removes the work or its list.
void WorkFlowRemoveWorkFiles(HObject& work);

// Both answer the new record. kErrorObjectMissing for an id that the source does not have,
// kErrorFileMissing when its bytes are gone.
HObject& WorkFlowCopyAttachment(HObject& target, HObject& source, uint32_t record_id);
HObject& WorkFlowMoveAttachment(HObject& target, HObject& source, uint32_t record_id);

namespace workflow {

inline constexpr char kFiles[] = "Files";
// Of a draft that corrects a work: the ids of the work's general attachments that stay.
inline constexpr char kKeptFiles[] = "KeptFiles";

// The ids of the work's records, by what they belong to.
std::vector<uint32_t> ListItemAttachments(HObject& work);
std::vector<uint32_t> ListGeneralAttachments(HObject& work);

}  // namespace workflow
