// The files of File fields. For each such field a record has a list of plain objects with
// "FileName", "Size" and, for photographs that must be turned, "ExifOrientation". Files come, move
// and go when the request commits.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "foundation/text/string.h"

class AttachFileArea;
class HContainerList;
class HDBRecord;
class HObject;
class HTarget;
class HValue;
struct HFileItem;

namespace dbapp {

// Of an item. Draft files have the same keys.
inline constexpr char kFileItemName[] = "FileName";
inline constexpr char kFileItemSize[] = "Size";
inline constexpr char kFileItemOrientation[] = "ExifOrientation";

// Appends an item whose file the caller puts in place, and tells where that is.
HTarget& AddFileItem(HDBRecord& record, uint32_t field, const HValue& name);
HString GetFileItemPath(HDBRecord& record, uint32_t field, HObject& item);

// The files of comments lie side by side in this folder of the library's, named by their entries.
inline constexpr char kCommentFolder[] = "Comment";
AttachFileArea GetCommentFileArea(uint32_t library);

// Whether the request's argument "BatchEntry" asks to keep its files for further records.
bool IsBatchEntry();

}  // namespace dbapp

// Null for a record that never had a file in that field.
HContainerList* GetRecordFileItems(HObject& record, uint32_t field);
HContainerList& GetOrCreateRecordFileItems(HObject& record, uint32_t field);
bool HasRecordFiles(HObject& record, uint32_t field);

// "DB/library/field/record-file" below the folder of stored files; `file` is the id of the item.
HString BuildRecordFilePath(uint32_t library, uint32_t record, uint32_t field, uint32_t file);

// With the argument "BatchEntry" the upload is copied, so that further records can have it too.
void SaveUploadedRecordFile(HFileItem& upload, const HString& path);
// Adds the source's files to those of another record, of any library, and answers their sizes. Of a
// file that is gone only the name is copied, and no size is told.
std::vector<int64_t> CopyRecordFiles(HDBRecord& target, uint32_t target_field, HDBRecord& source,
                                     uint32_t source_field);
inline void CopyRecordFiles(HDBRecord& target, HDBRecord& source, uint32_t field) {
  CopyRecordFiles(target, field, source, field);
}
void RemoveRecordFiles(HDBRecord& record, uint32_t field);

// Older libraries kept one file for each field, with its name as the value. This makes an item of
// it, unless the field has some.
void ImportLegacyRecordFiles(uint32_t library, std::span<const uint32_t> fields, HDBRecord& record);
