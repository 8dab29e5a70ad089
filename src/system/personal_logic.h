#pragma once

#include <cstdint>

#include "foundation/text/string.h"
#include "foundation/values/value.h"

class HCollection;
class HObject;
class HTarget;
class HUploadTempFile;

// What belongs to the user of this moment: his settings, drafts and read marks, all in his personal
// store. Whatever is asked for is made when it is missing. kErrorObjectMissing when nobody is
// logged in.
//
// A request that only reads keeps nothing of this, unless it marks "Personal" for writing before it
// opens.
class HPersonalLogic {
 public:
  HPersonalLogic() = delete;

  static HTarget& GetPersonalRoot();
  static HTarget& GetPersonalDraft();
  static HTarget& GetPersonalConfig();

  // The day of his time card, which tells its "Date".
  static HTarget& GetTimeCardDay(const HDate& date);

  // Files that were uploaded for a form still being filled in. An entry tells "FileName", "Size",
  // "TimeStamp" and, for photographs that must be turned, "ExifOrientation"; the bytes lie under
  // "Personal", the user's id and the entry's.
  //
  // An entry goes when its file is used, and else after a day, unless a draft that is kept names it
  // (SystemHooks::keeps_draft_file). No later one gets its id, so an old form can send no other
  // file than the one that it was filled in with.
  //
  // A new entry to fill in.
  static HTarget& GetFreeFileEntry();
  // Removes an entry whose bytes the caller has moved away.
  static void ForgetDraftFile(uint32_t id);
  // Keeps an upload, which must live until the commit, and answers its entry's id.
  // kErrorAttachmentTooLarge for a file above the limit for attached files. What goes into a mail
  // ("Mail") has other limits, and the fields of a request or a report ("Form") have none.
  static uint32_t StoreUploadedFile(HUploadTempFile& upload, const HString& kind,
                                    const HString& name);
  // The same with a copy of a stored file: its kind, and one or two ids. kErrorNoRight when the
  // user may not read it.
  static uint32_t ReuseFile(const HString& name, const HString& kind, uint32_t id,
                            uint32_t second_id = 0);
  // The entry with that id, kErrorFileMissing when it is gone, and the path of its bytes.
  static HTarget& GetDraftFile(uint32_t id);
  static HString GetDraftFilePath(uint32_t id);
  // kErrorAttachmentTooLarge for a size above the limit for attached files.
  static void CheckAttachedFileSize(int64_t bytes);

  // The user's settings for a library.
  static HTarget& GetDatabaseSettings(uint32_t library);
  // When he last looked at a record, and at the lists of the library; empty for never.
  static HValue GetRecordAccessTime(uint32_t library, uint32_t record);
  static void SetRecordAccessTime(uint32_t library, uint32_t record);
  static HValue GetViewAccessTime(uint32_t library);
  // The field that he sees first on phones.
  static HValue GetSmartViewField(uint32_t library);
  static void SetSmartViewField(uint32_t library, const HValue& field);

  // His notices about a library, in no particular order.
  static HCollection& GetRecordNotices(uint32_t library);
  // What he was told of a record, or of the library itself (record 0).
  static HTarget* FindRecordNotice(uint32_t library, uint32_t record);
  // An empty notice among those of the library. Its "RNumber" tells the record.
  static HTarget& NewRecordNotice(uint32_t library);
  static void RemoveRecordNotice(uint32_t library, uint32_t record);
};
