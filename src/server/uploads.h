#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "foundation/exception.h"
#include "foundation/files/file.h"
#include "foundation/text/string.h"
#include "foundation/values/items.h"

// What the form tells of an uploaded file.
struct HFileItemHead {
  HString name;       // of the form's field
  HString file_name;  // as it was sent, without folders
  HString main_type;  // "image" and "jpeg"; both empty when no type was sent
  HString subtype;
  uint32_t size = 0;
};

// One uploaded file. Its temporary file lives until the end of the request, because the steps that
// put it in its place follow the commit.
struct HFileItem : HFileItemHead {
  HUploadTempFile file;
  // Why the file could not be written; nothing is left of it then.
  int32_t failure = kFileErrorNone;

  // Takes the name as the form gives it, without folders and control characters. Of a name too long
  // for any file system, the end stays.
  void SetFileName(const HString& sent);
  const HString& GetFileName() const { return file_name; }
  uint32_t GetSize() const { return size; }
  // Whether it stands for a field in which no file was chosen.
  bool IsBlank() const { return file_name.IsEmpty() && size == 0; }
  // Passes over what comes behind a failure, so that the rest of the form can be read.
  void Append(std::string_view bytes);
};

// The uploaded files of the request, in the order of the form, apart from its arguments.
class HMultiPart {
 public:
  static HMultiPart& GetInstance();

  int32_t GetCount() const { return items_.GetCount(); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

  // The file of that field, or null. ASCII case does not matter.
  HFileItem* Find(std::string_view name) const;
  // The same for a field that is named by a number.
  HFileItem* GetFileItemByNumber(uint32_t number) const;
  // The file of that field; kErrorFileMissing without one.
  HFileItem& Require(std::string_view name) const;

  // Adds a file, to be written by HFileItem::Append; its names are still bytes as they were sent.
  // FinishFile then closes it, and forgets a field that was left blank, and a file that could not
  // be written.
  HFileItem& AddFile(const HString& name, const HString& file_name, const HString& type);
  void FinishFile();
  // Throws for a file that could not be written: kErrorDiskFull, naming its field, where it found
  // no room. Only behind the log-in can the error page lead back to the form.
  void CheckWritten() const;
  bool HasFailed() const { return failure_ != kFileErrorNone; }
  // Forgets the uploads; the files that nobody has moved are deleted.
  void RemoveAll();
  // Goes back to the uploads as they were when these were copied from them.
  void Restore(std::span<const HFileItemHead> heads);

 private:
  HItems<HFileItem> items_;
  int32_t failure_ = kFileErrorNone;
  HString failed_name_;
};
