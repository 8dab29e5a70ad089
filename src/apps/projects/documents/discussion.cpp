/*
 * Ties the general comment thread to the documents of a project. GetThread gathers what a thread
 * needs: the document, its alert key and title, and callbacks that tell who may be mentioned and
 * fill a mention's alert. The operations hand that thread, or just kDocumentThreads and the
 * document, to the comments functions. Adding and deleting a comment then also adjust the readers'
 * unread marks and the project.
 */
#include "apps/projects/documents/discussion.h"

#include "apps/comments/attach_files.h"
#include "apps/projects/documents/documents.h"
#include "apps/projects/notices.h"
#include "apps/projects/rights.h"
#include "apps/projects/store.h"
#include "apps/projects/unread.h"
#include "objectdb/trees/map_walk.h"

using namespace projects;

namespace projects {

// Project 12 and document 7 give "p-12-7".
HString MakeAlertKey(uint32_t project_id, uint32_t document_id) {
  return HString::Formatted("p-%lu-%lu", project_id, document_id);
}

comments::Thread GetThread(uint32_t project_id, uint32_t document_id) {
  HObject& document = HProjectLogic::GetDocument(project_id, document_id);
  // Both callbacks capture the ids by value, because they go out with the thread and are called
  // after this function has returned.
  const auto may_read = [=](uint32_t user_id) {
    return HProjectLogic::IsAccessReadFor(project_id, user_id);
  };
  const auto init_alert = [=](HInternalAlertData& alert, HObject& comment) {
    InitProjectMentionAlert(alert, project_id, document_id, comment.GetOID(), &comment);
  };
  return {.kind = kDocumentThreads,
          .item = document,
          .alert_key = MakeAlertKey(project_id, document_id),
          .title = GetText(document, kName),
          .may_be_mentioned = may_read,
          .init_mention_alert = init_alert};
}

}  // namespace projects

namespace HProjectLogic {

uint32_t AddComment(uint32_t project_id, uint32_t document_id,
                    const comments::NewComment& comment) {
  // Checked before the document is looked up, so an empty comment changes nothing.
  comments::CheckNotEmpty(comment);
  const comments::Thread thread = GetThread(project_id, document_id);
  const uint32_t comment_id = comments::AddComment(thread, comment).GetOID();
  NotifyDocumentReaders(GetProject(project_id), thread.item);
  UpdateProject(project_id);
  return comment_id;
}

void DeleteComment(uint32_t project_id, uint32_t document_id, uint32_t comment_id) {
  const comments::Thread thread = GetThread(project_id, document_id);
  comments::DeleteComment(thread, comment_id);
  HProject& project = GetProject(project_id);
  // Read after the comment is gone, so that it includes what the deletion did to this property;
  // the readers' marks are set back to this time.
  const HValue last_event = thread.item.GetProperty("LastModified");
  for (const uint32_t user_id : ListReaders(thread.item)) {
    GetUnreadList(project, user_id, kUnreadDocuments).SetBack(document_id, last_event);
  }
  TouchProject(project);
}

bool ExistsDocumentComment(uint32_t project_id, uint32_t document_id, uint32_t comment_id) {
  HObject* document = FindDocument(project_id, document_id);
  // The search goes first: a missing project or document answers false before the rights are
  // asked.
  return document && IsAccessRead(project_id) && comments::FindComment(*document, comment_id);
}

bool SimpleReply(uint32_t project_id, uint32_t document_id, uint32_t comment_id,
                 const HString& kind, ReplyAction action) {
  // The right comes first, so a user without it gets the error whether or not the document is
  // there. FindNode then guards GetThread, which throws for a missing document where this answers
  // false.
  RequireRight(project_id, Right::kModify);
  return FindNode(GetProject(project_id), kDocument, document_id) &&
         comments::ReplySimply(GetThread(project_id, document_id), comment_id, kind, action);
}

void ConvertFollowAttachFiles() {
  for (HMapWalk all(&GetProjectMap()); auto* project = dynamic_cast<HProject*>(all.Next());) {
    for (HMapWalk walk(FindSet(*project, kDocument)); HObject* document = walk.Next();) {
      comments::ConvertCommentFiles(kDocumentThreads, *document);
      // Unloaded as soon as it is converted; the project follows only when the walk through its
      // documents has ended.
      AsPersist(document)->Unload();
    }
    project->Unload();
  }
}

void RenumberComments(HObject& document) { comments::RenumberComments(kDocumentThreads, document); }

HMap& GetCommentNumbers(HObject& document) {
  return comments::GetCommentNumbers(kDocumentThreads, document);
}

void AttachDraftFiles(HObject& comment, std::span<const uint32_t> draft_ids) {
  // Files of comments lie in the same area as the documents' own.
  AttachDraftFilesTo(comment, draft_ids, AttachFileArea(kFileArea));
}

void RemoveAttachedFiles(HObject& comment) {
  RemoveAttachFiles(comment, AttachFileArea(kFileArea));
}

void PostCommentMentions(uint32_t project_id, uint32_t document_id, HObject& comment,
                         std::span<const uint32_t> user_ids) {
  // The whole thread is passed, as it carries the check of who may be mentioned.
  comments::PostMentions(GetThread(project_id, document_id), comment, user_ids);
}

void PostCommentMentionDeleteAlerts(uint32_t project_id, uint32_t document_id, HObject& comment) {
  comments::WithdrawMentions(GetThread(project_id, document_id), comment);
}

bool IsMentioned(HObject& comment, uint32_t user_id) { return IsMentionedIn(comment, user_id); }

bool IsMentionedSince(uint32_t project_id, uint32_t document_id, uint32_t user_id, int32_t time) {
  // A missing document is an error here, not false.
  return comments::IsMentionedSince(GetDocument(project_id, document_id), user_id, time);
}

}  // namespace HProjectLogic
