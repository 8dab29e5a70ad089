#include "dbapp/values/comments/comment_files.h"

#include <vector>

#include "apps/comments/attach_files.h"
#include "dbapp/core/records/attachments.h"
#include "foundation/files/image_file.h"
#include "objectdb/model/target.h"
#include "server/arguments.h"
#include "server/sent_arguments.h"
#include "server/uploads.h"
#include "system/personal_logic.h"

namespace {

constexpr char kFile[] = "File";

void AttachUpload(uint32_t library, HObject& comment, HFileItem& upload) {
  HPersonalLogic::CheckAttachedFileSize(upload.GetSize());
  HTarget& entry =
      AddAttachFileEntry(comment, upload.GetFileName(), static_cast<int32_t>(upload.GetSize()),
                         GetJpegExifOrientation(upload.file.GetTempPath()));
  SaveUploadedRecordFile(upload, CommentAttachmentPath(library, entry.GetOID()));
}

}  // namespace

HString CommentAttachmentPath(uint32_t library, uint32_t entry) {
  return dbapp::GetCommentFileArea(library).GetPath(entry);
}

void AttachCommentFiles(uint32_t library, HObject& comment) {
  if (const std::vector<uint32_t> drafts = GetSentIds(kFile); !drafts.empty()) {
    const DraftUse use = dbapp::IsBatchEntry() ? DraftUse::kCopy : DraftUse::kMove;
    AttachDraftFilesTo(comment, drafts, dbapp::GetCommentFileArea(library), use);
  } else if (HFileItem* upload = HMultiPart::GetInstance().Find(kFile)) {
    AttachUpload(library, comment, *upload);
  }
}

void RemoveCommentFiles(uint32_t library, HObject& comment) {
  RemoveAttachFiles(comment, dbapp::GetCommentFileArea(library));
}

bool dbapp::HasRequestCommentFiles() {
  return HMultiPart::GetInstance().Find(kFile) || !GetSentIds(kFile).empty();
}
