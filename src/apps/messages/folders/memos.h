#pragma once

#include <cstdint>
#include <span>

#include "apps/files/size_limits.h"
#include "apps/messages/message_form.h"

class HTarget;

// A memo is a note that the login user keeps in one of his folders. Its attachments lie in a hidden
// folder of his own among the shared files, and their space may be limited.

struct MemoText {
  HString subject{};
  HString data{};
  HString html_data{};
};

// Answers the new element's id. kErrorBlankText without a subject, kErrorObjectMissing for an
// unknown folder, kErrorInternal for the root.
uint32_t AddMemo(const MemoText& text, uint32_t folder_id);
// kErrorObjectMissing for an element that is no memo.
void ModifyMemo(uint32_t id, const MemoText& text);
// The same from a form's "Subject", "Data" and "HtmlData", with its draft files.
uint32_t AddMemoFromRequest(const MessageForm& form, uint32_t folder_id);
void ModifyMemoFromRequest(uint32_t id, const MessageForm& form);
// kErrorMemoSpaceUsedUp when his memos take more than their limit already, kErrorAttachmentTooLarge
// for a file that is too large.
void AttachMemoFiles(HTarget& memo, const MessageForm& form);
inline bool IsUploadTooLarge(std::span<const uint32_t> draft_ids, int64_t limit) {
  return DraftFilesExceedLimit(draft_ids, limit);
}

// The bytes of the attachments. They are counted anew only when files may have changed since; a
// stored sum stops at the largest number. An element that is no memo has none.
int32_t GetMemoSize(uint32_t id);
int32_t GetMemoTotalSize();
void RecountMemoSize(HObject& memo);
void RecountAllMemoSizes();

// Limits are megabytes; 0 or less is none. A user's own limit replaces the installation's, and a
// negative one gives that back.
int32_t GetMemoLimit(uint32_t user_id);
void SetDefaultMemoLimit(int32_t megabytes);
void SetUserMemoLimit(uint32_t user_id, int32_t megabytes);
// A line of a table: the user's id, anything, his limit. It counts only with numbers in both.
void ApplyMemoLimitLine(std::span<const HString> fields);
// Whether his memos take more than so many bytes; for 0, than his limit.
bool IsMemoLimitExceeded(int64_t limit = 0);
