#pragma once

#include <cstdint>

#include "apps/reports/form.h"

struct HFileItem;

namespace reports {

// What becomes of the files of the answers that are taken over.
enum class FileUse { kCopy, kMove };

// The answers of a report or a draft to the form's items, with their files. A file is an entry of
// the list "Files" with "FileName", "TimeStamp" and, in a draft, "Size". Its bytes lie under the
// entry's id, among the files of reports or those of the login user, and change with the commit.
class Answers {
 public:
  static Answers OfReport(HRecord& report) { return {report, Place::kReport}; }
  static Answers OfDraft(HRecord& draft) { return {draft, Place::kDraft}; }

  // Replaces the answers to these items by the other's.
  void TakeFrom(Answers source, const FormItems& items, FileUse use);
  // Replaces an answer by an upload, which must live until the commit.
  void Upload(uint32_t item_id, HFileItem& upload);
  // The same with a draft file of the login user, which stays one. kErrorFileMissing when it is
  // gone.
  void CopyDraftFile(uint32_t item_id, uint32_t file_id);
  // Removes an answer, and its file if it names one.
  void Remove(uint32_t item_id);
  void RemoveFiles();

 private:
  enum class Place { kReport, kDraft };

  Answers(HRecord& record, Place place) : record_(record), place_(place) {}

  HObject* FindFile(uint32_t item_id) const;
  HString GetPath(const HObject& file) const;
  int64_t GetSize(const HObject& file) const;
  // Makes the item's answer a new file, and tells where its bytes belong.
  HString AddFile(uint32_t item_id, const HValue& name, int64_t size);
  // The bytes are the caller's.
  void ForgetFile(HObject& file);
  void TakeFile(Answers source, uint32_t item_id, FileUse use);

  HRecord& record_;
  Place place_;
};

}  // namespace reports

namespace HReportLogic {

// Makes the folder of the login user's draft files, and answers its name below the directory of
// stored files. kErrorInternal when it cannot be made.
HString PrepareDraftFileDirectory();

}  // namespace HReportLogic
