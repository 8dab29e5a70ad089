#include "apps/mail/mailbox/notes.h"

#include "apps/files/errors.h"
#include "apps/files/new_files.h"
#include "apps/files/size_limits.h"
#include "apps/files/trash.h"
#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mail/sending/drafts.h"
#include "apps/notify/stamps.h"
#include "foundation/error_codes.h"
#include "server/arguments.h"
#include "server/sent_arguments.h"
#include "server/stored.h"
#include "system/data_system.h"
#include "system/login_user.h"
#include "system/personal_logic.h"

using namespace mail;

namespace {

HMyFolder& GetNoteFolder(uint32_t id) {
  HMyFolder& folder = HMailLogic::GetFolder(id);
  if (&folder == FindSpecialFolder(kRoot)) throw HServerException(kErrorInternal);
  return folder;
}

void RemoveHiddenFile(uint32_t id) {
  if (CabinetIsFileInHiddenFolder(id)) CabinetRemoveFile(id, CabinetUncheckedRemoval());
}

}  // namespace

void mail::RemoveAllNoteFiles(HTarget& note) {
  for (const uint32_t id : ListIds(note.GetObject(kFileIds))) RemoveHiddenFile(id);
}

namespace HMailLogic {

uint32_t SaveNote(HCGIArgs& form, uint32_t note_id) {
  RequireLoginId();
  const HValue chosen = form.GetValue("SaveFID");
  const bool is_chosen = !chosen.IsEmpty() && chosen != HValue(0);
  uint32_t folder_id = is_chosen ? ResolveFolderID(chosen, mailer::Strictness::kLenient) : 0;
  if (folder_id == 0) folder_id = GetUnsent().GetOID();
  if (note_id == 0) return CreateNote(form, folder_id);
  ModifyNote(note_id, form, folder_id);
  return note_id;
}

uint32_t CreateNote(HCGIArgs& form, uint32_t folder_id) {
  HMyFolder& folder = GetNoteFolder(folder_id);
  CheckElementLimit();
  HTarget& note = NewElement(kNote, notify::GetNow().GetLong());
  CopyComposeValues(note, form);
  AttachNoteFiles(note, form);
  note.SetPropertyDWord(kSize, ComputeNoteSize(note));
  FileNewElement(note, folder);
  return note.GetOID();
}

void ModifyNote(uint32_t note_id, HCGIArgs& form, uint32_t folder_id) {
  HTarget& note = GetElementOrThrow(note_id);
  if (!IsNoteElement(note)) throw HServerException(kErrorObjectMissing);
  HMyFolder& folder = GetNoteFolder(folder_id);
  CopyComposeValues(note, form);
  MoveElement(note, folder);
  note.RemoveRelation(kByChange.peer_name);
  note.SetProperty(kMTime, notify::GetNow());
  AddToListing(folder, kByChange, note);
  AttachNoteFiles(note, form);
  Resize(note, ComputeNoteSize(note));
}

void AttachNoteFiles(HTarget& note, HCGIArgs& form) {
  if (!IsNoteElement(note)) return;
  RemoveNoteFiles(note);
  const std::vector<uint32_t> uploads = GetSentIds(kUploadIds, form);
  if (uploads.empty()) return;
  const uint32_t user_id = RequireLoginId();
  const uint32_t folder_id = cabinet::GetOwnFolderId();
  CheckUserLimit(GetMailUserLimit(user_id));
  if (DraftFilesExceedLimit(uploads, CabinetGetFolderSizeLimit(folder_id))) {
    throw HQXException(cabinet::kErrorAttachmentTooLarge);
  }
  for (const uint32_t id : uploads) {
    HTarget& upload = HPersonalLogic::GetDraftFile(id);
    const uint32_t file_id =
        CabinetAddStoredFile({.group = form.GetValue("Group").GetString()},
                             {kPersonal, user_id, id, GetText(upload, kFileName)}, folder_id);
    if (file_id == 0) continue;
    GetOrCreateValues(note, kFileIds).Add(file_id);
    HPersonalLogic::ForgetDraftFile(id);
  }
}

// The ids come from a form: a hidden file that is not this note's belongs to somebody else.
void RemoveNoteFiles(HTarget& note) {
  HVector* own = AsVector(note.GetObject(kFileIds));
  HObject* draft = GetDBDataSystem().GetRequestDraft(false);
  HObject* saved = draft ? draft->GetObject(kSaveData) : nullptr;
  if (!own || !saved) return;
  for (const uint32_t id : ListIds(saved->GetObject(kRemovedFileIds))) {
    if (!own->Contains(id)) continue;
    RemoveHiddenFile(id);
    own->Remove(id);
  }
}

uint32_t ComputeNoteSize(HTarget& note) {
  uint32_t size = GetText(note, kData).GetLength();
  for (const uint32_t id : ListIds(note.GetObject(kFileIds))) {
    if (!CabinetIsFileRemoved(id)) size += CabinetGetFile(id).GetProperty(kSize).GetDWord();
  }
  return size;
}

}  // namespace HMailLogic
