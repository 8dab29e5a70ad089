#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "apps/mail/mime/received_mail.h"

// Files on their way into a mail, and mails that came as attachments. An entry of a list of files
// tells "FileName", "TimeStamp", "Size" and for a photograph "ExifOrientation"; its bytes lie under
// its id, from the commit on.

namespace mail {

struct Attachment {
  HString name;
  std::string bytes;
};

// Describes these bytes in an entry.
void DescribeFile(HObject& entry, std::string_view bytes);

// The list of the user's uploads, and that of the files that were prepared for his next mail.
HCollection& GetUploads();
HCollection& GetPreparedFiles();

}  // namespace mail

namespace HMailLogic {

// Both answer the id of the new entry, or 0 for no bytes: a free one among the uploads, or one at
// the end of the list.
uint32_t SaveUploadFile(std::string_view bytes, const HString& name);
uint32_t SaveSentFile(HCollection& list, std::string_view bytes, const HString& name);
// The size of an entry's file; kErrorFileMissing when there is none.
int64_t StatUploadFile(uint32_t entry_id);

// Makes uploads of the attachments of a received mail, and answers their ids as the list Personal
// "Mail" "ForwardFileIDs". Null for any other element.
HVector* CollectForwardFiles(uint32_t element_id, bool skip_inline);

// Makes the calendar text the last prepared file, "schedule.ics", and gives the next mail its
// subject in Personal "Mail" "Draft". False for an empty text.
bool PrepareScheduleForward(std::string_view calendar);
// Removes all prepared files but those of a mail that is kept.
void ClearPreparedFiles();
// The same file as an upload.
uint32_t SaveCalendarUpload(std::string_view calendar);

// The mail that is attached at that path of a received mail, as a mail of its own; null when there
// is none. It joins the list Personal "Draft" "IncludedMails". In a store that is only read it
// lives for the request, without any file.
HMail* GetIncludedMail(uint32_t element_id, std::string_view path);
// Its two steps.
std::optional<CMIMEEntity> GetIncludedMessagePart(HMail& mail, std::string_view path);
HMail& IncludeMessage(CMIMEEntity message);
void ClearIncludedMails();

}  // namespace HMailLogic
