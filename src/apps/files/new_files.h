#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "apps/files/shared_file.h"

class HCGIArgs;
struct HFileItem;

// The ways in which a file comes into a folder.
//
// Each needs a user (kErrorNobodyLoggedIn), a size within the folder's limit (kErrorFileTooLarge,
// kErrorAttachmentTooLarge) and room in the store (kErrorTooManyFiles). A visible folder also needs
// full access (kErrorNoRight) and a display name that is free in it (kErrorNameTaken), and its
// subscribers are told.

// What a user says of a file that he adds or changes.
struct CabinetFileDetails {
  HString subject{};
  HString data{};
  // The name of the group for which he acts.
  HString group{};
  // How many older contents to keep.
  int32_t backs = 0;
  // For the file's log.
  std::optional<HString> comment{};
};

struct CabinetFileContent {
  HString file_name;
  uint32_t size = 0;
  // Of a photograph, 1 to 8; 0 for none.
  int32_t orientation = 0;
};

// A file that lies among the stored files already, such as a draft: {"Personal", user, draft,
// name}.
struct CabinetStoredFile {
  const char* store = nullptr;
  uint32_t id = 0;
  uint32_t second_id = 0;
  HString file_name{};
};

// Makes the record. Putting the content under "Cabinet" and its id is the caller's work.
HTarget& CabinetAddFile(const CabinetFileDetails& details, const CabinetFileContent& content,
                        uint32_t folder_id);

// These answer the new file's id. The upload must live until the commit.
uint32_t CabinetAddUploadedFile(const CabinetFileDetails& details, HFileItem& upload,
                                uint32_t folder_id);
// Moves the source. 0 when it is missing, or when this request moves it already.
uint32_t CabinetAddStoredFile(const CabinetFileDetails& details, const CabinetStoredFile& source,
                              uint32_t folder_id);
// The same for an object with "FileName", "Size", "Type" and "SubType" that stands for a file of
// the user's personal store or of his session; 0 for any other.
uint32_t CabinetAddFileFromObject(const HString& group, HObject& object, uint32_t folder_id);

// Adds the user's draft files that a form names as "File" (kErrorBlankText without one,
// kErrorObjectMissing for an unknown one, kErrorFileMissing when its bytes are gone). "FILE_ID"
// with a draft's id tells the prefix of its fields "Subject", "Data" and "Backs" (kErrorInternal
// without one); "Group" counts for all.
void CabinetAddDraftFiles(HCGIArgs& form, uint32_t folder_id);

// kErrorTooManyFiles when the store holds as many files as it may, trashed ones included.
void CabinetCheckFileCount();

// Reads an attachment whose "FileName" tells plain text, of at most 10 MB, in whatever charset it
// seems to be. False, and no text, for all others and for a path that is unsafe or leads nowhere.
bool ReadAttachedTextFile(HString& text, std::span<const HString> path_parts, HObject& attachment,
                          int64_t size);
