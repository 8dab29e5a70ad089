/*
 * Keeps the login user's one draft of a document, with texts, readers and at most one file, under
 * his personal project root. SaveDraft or LoadDocumentToDraft fills it, the notify functions edit
 * its readers, and PostDraft carries it over to a document and deletes it. Objects change at once,
 * but files are only queued as file steps, which run after the commit; so the paths, which are
 * made from ids, must be taken while the objects are still there.
 */
#include "apps/projects/documents/draft.h"

#include "apps/comments/attach_files.h"
#include "apps/comments/simple_replies.h"
#include "apps/projects/documents/documents.h"
#include "apps/projects/rights.h"
#include "apps/projects/store.h"
#include "apps/users/membership.h"
#include "server/file_steps.h"
#include "server/named_objects.h"
#include "server/paths.h"
#include "server/stored.h"
#include "server/system.h"
#include "server/uploads.h"
#include "system/login_user.h"
#include "system/personal_logic.h"

using namespace projects;

namespace {

constexpr char kDraft[] = "Draft";
constexpr char kFile[] = "File";
constexpr char kSize[] = "Size";
constexpr char kIsNew[] = "IsNew";

HString GetDraftPath(const HObject& file) {
  return HPersonalLogic::GetDraftFilePath(file.GetOID());
}

// The file steps would make it too, but only after the commit.
void MakeFolderOf(const HObject& file) {
  HString folder;
  // Fails the request now, while nothing is committed, and not a file step later.
  if (!GetParentPath(GetDraftPath(file), folder) || !CreateDirectoryPath(folder)) {
    throw HServerException(kErrorInternal);
  }
}

HString GetDocumentPath(const HObject& document) {
  return AttachFileArea(kFileArea).GetPath(document.GetOID());
}

HObject* FindDraft() { return HProjectLogic::GetPersonalProjectRoot().GetObject(kDraft); }

void CopyTexts(HObject& from, HObject& to) {
  CopyProperties(to, from, {kName, kContents, kDisableSimpleReply, kSimpleReplyName});
}

void RemoveFile(HObject& draft) {
  const HObject* file = draft.GetObject(kFile);
  if (!file) return;
  // Queued before the child is removed, because the path needs its id.
  GetFileSteps().AddRemove(GetDraftPath(*file));
  draft.RemoveObject(kFile);
}

HObject& AddFile(HObject& draft, const HString& name, int64_t size) {
  // Both callers have removed an earlier file, so this child is a new one and has no kIsNew left
  // over from an upload.
  HObject& file = GetOrCreateChild(draft, kFile);
  file.SetProperty(kFileName, name);
  file.SetPropertyLong(kSize, static_cast<int32_t>(size));
  MakeFolderOf(file);
  return file;
}

void AddReaders(HObject& holder, std::span<const uint32_t> user_ids) {
  HVector& readers = GetReaders(holder);
  for (const uint32_t id : user_ids) {
    // Keeps the ids distinct: adding 5 and 7 to 3 and 5 gives 3, 5 and 7.
    if (!readers.Contains(id)) readers.Add(id);
  }
}

void SetReaders(HObject& holder, std::span<const uint32_t> user_ids) {
  GetReaders(holder).RemoveAll();
  AddReaders(holder, user_ids);
}

std::vector<uint32_t> KeepMembers(uint32_t project_id, std::vector<uint32_t> user_ids) {
  std::erase_if(user_ids,
                [&](uint32_t id) { return !HProjectLogic::IsProjectMember(project_id, id); });
  return user_ids;
}

void PostFile(HObject& draft, HObject& document, HProjectLogic::DocumentAge age) {
  // The document's old file goes even when the draft has none, since a draft without a file means
  // a document without one. An unchanged file survives because LoadDocumentToDraft has copied it
  // into the draft. The removal is queued before the move below, as both name the same path.
  if (HasValue(document, kFileName)) GetFileSteps().AddRemove(GetDocumentPath(document));
  document.RemoveProperty(kFileName);
  HObject* file = draft.GetObject(kFile);
  if (!file) return;
  // A file that was merely loaded from the existing document is not checked again, so its size
  // cannot stop a change of the text.
  if (age == HProjectLogic::DocumentAge::kNew || file->GetProperty(kIsNew).GetLong() > 0) {
    HPersonalLogic::CheckAttachedFileSize(file->GetProperty(kSize).GetLong());
  }
  GetFileSteps().AddMove(GetDraftPath(*file), GetDocumentPath(document));
  document.SetProperty(kFileName, file->GetProperty(kFileName));
  // Not through RemoveFile, which would also queue the removal of the file that is about to be
  // moved.
  draft.RemoveObject(kFile);
}

}  // namespace

namespace HProjectLogic {

HObject& GetDraft() { return GetOrCreateChild(GetPersonalProjectRoot(), kDraft); }

void SaveDraft(const DraftChange& change, const HProperties& form) {
  HObject& draft = GetDraft();
  draft.SetProperty(kName, change.name);
  draft.SetProperty(kContents, change.contents);
  ApplySimpleReplyConfig(draft, form,
                         form.GetValue("pBID").GetLong() < 1 ? ItemAge::kNew : ItemAge::kExisting);
  // An upload replaces the file even without remove_file; with neither, the draft keeps the one it
  // has.
  if (change.remove_file || change.upload) RemoveFile(draft);
  if (!change.upload) return;
  HObject& file = AddFile(draft, change.upload->GetFileName(), change.upload->GetSize());
  // Makes PostFile check the size even when the document already exists.
  file.SetPropertyLong(kIsNew, 1);
  GetFileSteps().AddNew(&change.upload->file, GetDraftPath(file));
}

void ResetDraft(uint32_t project_id) {
  HObject& draft = GetDraft();
  draft.RemoveProperty(kName);
  draft.RemoveProperty(kContents);
  RemoveFile(draft);
  // The login user is the first reader, but only as a member of the project; otherwise the list
  // starts empty.
  SetReaders(draft, KeepMembers(project_id, {FindLoginUserId()}));
}

void DeleteDraft() {
  // FindDraft creates nothing, so no draft is made just to be deleted.
  HObject* draft = FindDraft();
  if (!draft) return;
  RemoveFile(*draft);
  GetPersonalProjectRoot().RemoveObject(kDraft);
}

void LoadDocumentToDraft(uint32_t project_id, uint32_t document_id) {
  HObject& document = GetDocument(project_id, document_id);
  HObject& draft = GetDraft();
  CopyTexts(document, draft);
  // Readers of the document who are no longer members of the project do not get into the draft.
  SetReaders(draft, KeepMembers(project_id, ListReaders(document)));
  // Before the test below, so that the file of an earlier draft goes even when this document has
  // none.
  RemoveFile(draft);
  if (!HasValue(document, kFileName)) return;
  const HObject& file = AddFile(draft, GetText(document, kFileName),
                                GetAttachedFileSizeByIds(kFileArea, document_id, 0));
  // A copy, so the document keeps its own file if the draft is never posted.
  GetFileSteps().AddCopy(GetDocumentPath(document), GetDraftPath(file));
}

void AddDraftNotifyMaster(const HProperties& form) {
  AddReaders(GetDraft(), ListFormIds(form, "Master"));
}

void SetDraftNotifyMembers(const HProperties& form) {
  // Replaces the list, where AddDraftNotifyMaster adds to it; a form that names nobody empties it.
  SetReaders(GetDraft(), ListFormIds(form, kMembers));
}

void RemoveDraftNotifyMember(const HProperties& form) {
  for (const uint32_t id : ListFormIds(form, "Member")) GetReaders(GetDraft()).Remove(id);
}

void PostDraft(HObject& document, DocumentAge age) {
  // Posting needs a draft that is already there, so none is created here as GetDraft would do.
  HObject& draft = Require(FindDraft());
  if (!HasValue(draft, kName)) throw HServerException(kErrorBlankText);
  CopyTexts(draft, document);
  PostFile(draft, document, age);
  std::vector<uint32_t> readers = ListReaders(draft);
  // Drops users who have ceased to exist since they were put on the draft.
  std::erase_if(readers, [](uint32_t id) { return !users::FindUser(id); });
  SetReaders(document, readers);
  // Last, since texts, file and readers are all taken from the draft.
  DeleteDraft();
}

}  // namespace HProjectLogic
