#pragma once

#include <cstdint>

#include "apps/comments/comment_thread.h"
#include "apps/projects/keys.h"

// The comments on a document, and simple replies to both. They are a comment thread, whose header
// tells the rest; whoever may read the project may be mentioned.
namespace projects {

inline constexpr comments::ThreadKind kDocumentThreads{kFileArea, "Document", "HProjectLogic"};

HString MakeAlertKey(uint32_t project_id, uint32_t document_id);
// kErrorObjectMissing for a missing document.
comments::Thread GetThread(uint32_t project_id, uint32_t document_id);

}  // namespace projects

namespace HProjectLogic {

// The document is new to its readers again. Answers the comment's id.
uint32_t AddComment(uint32_t project_id, uint32_t document_id, const comments::NewComment& comment);
// Who has read everything but this comment has read the document.
void DeleteComment(uint32_t project_id, uint32_t document_id, uint32_t comment_id);
// Whether the comment is there, and the login user may read it.
bool ExistsDocumentComment(uint32_t project_id, uint32_t document_id, uint32_t comment_id);

// To a comment, or with id 0 to the document; false when that is missing. kErrorNotPermitted
// without the right to modify the project, kErrorProjectFinished when it is finished.
bool SimpleReply(uint32_t project_id, uint32_t document_id, uint32_t comment_id,
                 const HString& kind, ReplyAction action);

// Gives the comments of all documents their lists of files, with one project in memory at a time.
void ConvertFollowAttachFiles();

// The thread's own operations, for a document.
void RenumberComments(HObject& document);
HMap& GetCommentNumbers(HObject& document);
void AttachDraftFiles(HObject& comment, std::span<const uint32_t> draft_ids);
void RemoveAttachedFiles(HObject& comment);
void PostCommentMentions(uint32_t project_id, uint32_t document_id, HObject& comment,
                         std::span<const uint32_t> user_ids);
void PostCommentMentionDeleteAlerts(uint32_t project_id, uint32_t document_id, HObject& comment);
bool IsMentioned(HObject& comment, uint32_t user_id);
bool IsMentionedSince(uint32_t project_id, uint32_t document_id, uint32_t user_id, int32_t time);

}  // namespace HProjectLogic
