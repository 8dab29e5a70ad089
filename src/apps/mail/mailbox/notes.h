#pragma once

#include <cstdint>

class HCGIArgs;
class HTarget;

// A note is a mail that was saved instead of sent. It holds the values of its form (drafts.h). Its
// attachments are files of the user's hidden folder among the shared ones, which its "FileIDs"
// lists, and count towards its "Size".

namespace mail {

// For a note that leaves the store.
void RemoveAllNoteFiles(HTarget& note);

}  // namespace mail

namespace HMailLogic {

// Saves into the folder "SaveFID", or "Unsent" without one, and answers the note's id. Id 0 makes a
// new note.
uint32_t SaveNote(HCGIArgs& form, uint32_t note_id);

// kErrorInternal for the folder "Root", kErrorObjectMissing for an element that is no note;
// kErrorTooManyElements when there is no room for another element.
uint32_t CreateNote(HCGIArgs& form, uint32_t folder_id);
void ModifyNote(uint32_t note_id, HCGIArgs& form, uint32_t folder_id);

// Removes files as below, then moves the uploads "File" to the note. kErrorMailboxFull when the
// mailbox is full, kErrorAttachmentTooLarge for a file above the limit for attached files.
void AttachNoteFiles(HTarget& note, HCGIArgs& form);
// Removes those of its files that the saved draft lists as "DeleteFileIDs".
void RemoveNoteFiles(HTarget& note);

// The bytes of its text and its files.
uint32_t ComputeNoteSize(HTarget& note);

}  // namespace HMailLogic
