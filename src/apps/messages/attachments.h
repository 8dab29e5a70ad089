#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "apps/messages/message_form.h"
#include "apps/messages/message_stores.h"

// The files of messages, entries and follows are shared files in hidden folders, named by
// "FileIDs"; a follow's uploaded file by "FileID". Each has an access record of its own. Older
// attachments are objects in a message's "Files", or a follow's "FileName", and lie under their
// object's id in the folder of the store.

// The hidden folder of the attachments of all personal messages.
HTarget& GetMessageAttachmentFolder();

// Whether the login user needs the right to a file in order to remove it.
enum class FileRights { kChecked, kSkipped };
// Removes what an edit form names, as far as it is attached to this message: shared files by
// "DeleteFileIDs", older attachments by "DeleteFiles".
void RemoveAttachmentsFromForm(HTarget& message, MessageKind kind, const MessageForm& form,
                               FileRights rights);

namespace messages {

// Where new attachments go, and who may use them. The login user always has every right.
struct FileTarget {
  uint32_t folder = 0;
  std::vector<uint32_t> readers = {};
  std::vector<uint32_t> owners = {};
};

// The target for files that the sender and the receivers of a personal message may read.
FileTarget GetFileTargetOf(HObject& message);

// kErrorAttachmentTooLarge when one of the draft files is too large for the folder.
void CheckDraftSizes(std::span<const uint32_t> draft_ids, uint32_t folder_id);
// Attach the form's files to the holder's "FileIDs". kErrorAttachmentTooLarge for one above the
// limit, kErrorObjectMissing for an unknown draft and kErrorFileMissing for one whose bytes are
// gone.
void AttachDrafts(HObject& holder, const MessageForm& form, const FileTarget& target);
// The uploads, or without any the drafts.
void AttachFiles(HObject& holder, const MessageForm& form, const FileTarget& target);
// The drafts, or without any the first upload, which becomes the follow's "FileID".
void AttachFollowFiles(HObject& follow, const MessageForm& form, const FileTarget& target);
// Makes a shared file of a draft file, whose entry is then free. 0 when its bytes are gone.
uint32_t AddDraftToFolder(uint32_t draft_id, uint32_t folder_id, const HString& group);

// The shared files of a message or follow that still exist, and those of a message with all its
// follows.
std::vector<HTarget*> ListAttachedFiles(HObject& holder);
std::vector<HTarget*> ListThreadFiles(HObject& message);
// The name of the first; empty without one.
HString GetFirstFileName(HObject& holder);
// The length of "FileIDs".
int32_t CountFileIds(HObject& message);

// Lets the users read the files of a message and its follows, or shuts them out.
void GrantThreadFiles(HObject& message, std::span<const uint32_t> user_ids);
void WithdrawThreadFiles(HObject& message, std::span<const uint32_t> user_ids);

// Takes the ids of files that are gone, or in the shared files' trash, out of "FileIDs".
void ForgetRemovedFiles(HObject& holder);
// Removes the holder's shared files, as far as they lie in hidden folders.
void RemoveAttachedFiles(HObject& holder, FileRights rights, MessageActor actor);
// Remove all files, the older ones too, of a follow or of a message with its follows.
void RemoveFollowFiles(HObject& follow, MessageKind kind, MessageActor actor);
void RemoveThreadFiles(HObject& message, MessageKind kind, MessageActor actor);

}  // namespace messages
