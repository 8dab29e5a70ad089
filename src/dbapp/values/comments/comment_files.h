// The files of a comment on a record: entries of its list "AttachFiles", whose bytes come and go
// when the request commits. A request brings them as the ids of draft files in its arguments
// "File", or else as its one upload of that name.
#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HObject;

// "DB/library/Comment/entry" below the folder of stored files.
HString CommentAttachmentPath(uint32_t library, uint32_t entry);

// Gives the comment the request's files, if there are any. With the argument "BatchEntry" they are
// copied, so that further comments can have them too. kErrorAttachmentTooLarge for one that is too
// large, kErrorFileMissing for a draft file that is used up.
void AttachCommentFiles(uint32_t library, HObject& comment);
// For a comment that is about to go.
void RemoveCommentFiles(uint32_t library, HObject& comment);

namespace dbapp {
bool HasRequestCommentFiles();
}  // namespace dbapp
