/*
 * Enters, changes, moves and deletes the documents of a project, and keeps the list of who is told
 * of them. Text, file and readers of a new or changed document come from the login user's draft:
 * Publish posts it, stamps the document and then makes it new to its readers. Deletion clears the
 * files and unread marks before the document leaves its set. The operations that change something
 * end by touching or updating the project, or leave that to the caller who passed it in.
 */
#include "apps/projects/documents/documents.h"

#include "apps/notify/stamps.h"
#include "apps/projects/documents/discussion.h"
#include "apps/projects/documents/draft.h"
#include "apps/projects/tree/tree.h"
#include "apps/projects/unread.h"
#include "server/named_objects.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/login_user.h"
#include "system/stamps.h"

using namespace projects;
using namespace HProjectLogic;

namespace {

// When its text or its readers were last changed.
constexpr char kNotifyChangeTime[] = "NMTime";
constexpr char kEditorId[] = "EID";
constexpr char kEditTime[] = "ETime";

HObject& GetParent(HProject& project, uint32_t id) {
  // Looks for a branch first and then for a task; an id that is neither makes GetNode throw.
  HObject* branch = FindBranch(project, id);
  return branch ? *branch : GetNode(project, kTask, id);
}

void Publish(HProject& project, HObject& document, DocumentAge age, const HString& group) {
  // Goes first because it brings the readers who are notified below, and because it throws for a
  // missing draft or a blank name before anything is stamped.
  PostDraft(document, age);
  StampModifier(document);
  document.SetProperty("MGroup", group);
  NotifyDocumentReaders(project, document);
  TouchProject(project);
}

void RemoveEditMark(HObject& document) {
  document.RemoveProperty(kEditorId);
  document.RemoveProperty(kEditTime);
}

}  // namespace

namespace HProjectLogic {

HObject& GetDocument(uint32_t project_id, uint32_t document_id) {
  return GetNode(GetProject(project_id), kDocument, document_id);
}

bool IsDocumentContentsNotify(uint32_t project_id, uint32_t document_id) {
  return GetDocument(project_id, document_id).GetProperty("ContentsNotify").GetLong() != 0;
}

uint32_t EntryDocument(uint32_t project_id, uint32_t parent_id, const HString& group) {
  HProject& project = GetProject(project_id);
  // The parent is looked up before AddNode runs, so a missing one throws before a node is made.
  HObject& document = AddNode(project, kDocument, GetParent(project, parent_id));
  StampCreator(document);
  // ModifyDocument leaves this alone, while Publish writes "MGroup" each time: entered for group A
  // and changed for B, a document has A here and B there.
  document.SetProperty("CGroup", group);
  Publish(project, document, DocumentAge::kNew, group);
  return document.GetOID();
}

void ModifyDocument(uint32_t project_id, uint32_t document_id, uint32_t parent_id,
                    const HString& group) {
  HProject& project = GetProject(project_id);
  HObject& document = GetNode(project, kDocument, document_id);
  // Called even when the parent stays the same.
  MoveNode(document, kDocument, GetParent(project, parent_id));
  Publish(project, document, DocumentAge::kExisting, group);
  // EntryDocument leaves this unset, so it tells of changes after the entry.
  document.SetProperty(kNotifyChangeTime, notify::GetNow());
  RemoveEditMark(document);
}

void DeleteDocument(uint32_t project_id, uint32_t document_id) {
  HProject& project = GetProject(project_id);
  HObject* document = FindNode(project, kDocument, document_id);
  // Nothing was deleted, so the project is not touched either.
  if (!document) return;
  RemoveDocument(project, *document);
  TouchProject(project);
}

void RemoveDocumentData(HProject& project, HObject& document) {
  UnnotifyAll(project, kUnreadDocuments, document.GetOID());
  // PostFile sets and removes the name together with the stored file, so the name tells whether
  // there is one.
  if (HasValue(document, kFileName)) {
    GetCurrentSystem().GetFileTransaction().RemoveStoredFile(kFileArea, document.GetOID());
  }
  comments::RemoveFilesOfComments(kDocumentThreads, document);
}

void SetDocumentNotify(uint32_t project_id, uint32_t document_id, const HProperties& form) {
  std::vector<uint32_t> chosen;
  for (const HObject* user : ListRelated(GetListElement(project_id), kUsers)) {
    // Just the presence of a value counts: a field that holds 0 chooses the user too.
    if (!form.GetValueByNumber(user->GetOID()).IsEmpty()) chosen.push_back(user->GetOID());
  }
  SetDocumentNotifyUsers(project_id, document_id, chosen);
}

void SetDocumentNotifyUsers(uint32_t project_id, uint32_t document_id,
                            std::span<const uint32_t> user_ids) {
  HProject& project = GetProject(project_id);
  HObject& document = GetNode(project, kDocument, document_id);
  HVector& readers = GetReaders(document);
  // Only members are looked at: a reader who is not one stays as he is, and a chosen id that
  // belongs to none is ignored.
  for (const HObject* user : ListRelated(GetListElement(project_id), kUsers)) {
    const uint32_t id = user->GetOID();
    // With readers 1 and 2 and the choice 2 and 3, 1 is removed, 3 is added and sees the document
    // as new, and 2 is skipped, so his unread mark stays as it was.
    if (readers.Contains(id) == HasId(user_ids, id)) continue;
    if (readers.Contains(id)) {
      readers.Remove(id);
      Unnotify(project, id, kUnreadDocuments, document_id);
    } else {
      readers.Add(id);
      NotifyDocument(id, project, document);
    }
  }
  document.SetProperty(kNotifyChangeTime, notify::GetNow());
  TouchProject(project);
}

void LockDocument(uint32_t project_id, uint32_t document_id) {
  HObject& document = GetDocument(project_id, document_id);
  // Replaces a mark that another user has set, as none is looked for.
  document.SetPropertyDWord(kEditorId, FindLoginUserId());
  document.SetProperty(kEditTime, notify::GetNow());
  UpdateProject(project_id);
}

void UnlockDocument(uint32_t project_id, uint32_t document_id) {
  // Removes the mark whoever has set it.
  RemoveEditMark(GetDocument(project_id, document_id));
  UpdateProject(project_id);
}

}  // namespace HProjectLogic

namespace projects {

HObject* FindDocument(uint32_t project_id, uint32_t document_id) {
  HProject* project = FindProject(project_id);
  return project ? FindNode(*project, kDocument, document_id) : nullptr;
}

void RemoveDocument(HProject& project, HObject& document) {
  // First, while the document is still in its set, since this reads its id, its file name and its
  // comments.
  RemoveDocumentData(project, document);
  FindSet(project, kDocument)->Remove(&document);
}

}  // namespace projects
