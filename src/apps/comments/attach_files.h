#pragma once

#include <cstdint>
#include <span>

#include "foundation/text/string.h"

class HObject;
class HTarget;

// Events and comments keep their own files: each is an entry of their list "AttachFiles", with
// "FileName", "Size" and, for photographs that must be turned, "ExifOrientation". Its bytes are a
// stored file named by the entry's id. Files change with the commit.

inline constexpr char kAttachFiles[] = "AttachFiles";

// Where the files of one kind of owner lie: a folder below the directory of stored files, such as
// "Project", "Calendar/Comment/3" or "DB/12/Comment".
class AttachFileArea {
 public:
  explicit AttachFileArea(const HString& folder) : folder_(folder) {}
  // The path of an entry's file.
  HString GetPath(uint32_t entry_id) const;

 private:
  HString folder_;
};

// What becomes of a draft file once it is attached.
enum class DraftUse {
  kMove,  // it goes, with its entry
  kCopy,  // it can be attached again
};

// Appends an entry for a draft file of the login user. kErrorFileMissing when it is gone,
// kErrorAttachmentTooLarge for a file above the limit for attachments.
HTarget& AttachDraftFile(HObject& owner, uint32_t draft_id, const AttachFileArea& area,
                         DraftUse use = DraftUse::kMove);
// The same for each id in order. Without ids the owner gets no list.
void AttachDraftFilesTo(HObject& owner, std::span<const uint32_t> draft_ids,
                        const AttachFileArea& area, DraftUse use = DraftUse::kMove);

// Appends an entry whose file the caller puts in place.
HTarget& AddAttachFileEntry(HObject& owner, const HString& name, int32_t size,
                            int32_t orientation = 0);

// Removes the files of all entries, for an owner that is about to go.
void RemoveAttachFiles(HObject& owner, const AttachFileArea& area);
// The name of the first file; empty without one. It stands for a comment without text.
HString GetFirstAttachFileName(HObject& owner);
