#include "dbapp/core/records/attachments.h"

#include "apps/comments/attach_files.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record.h"
#include "foundation/files/image_file.h"
#include "server/arguments.h"
#include "server/file_steps.h"
#include "server/stored.h"
#include "server/system.h"
#include "server/uploads.h"

using namespace dbapp;

namespace {

HString GetListKey(uint32_t field) { return HString::Formatted("FileItems_%lu", field); }

}  // namespace

HString dbapp::GetFileItemPath(HDBRecord& record, uint32_t field, HObject& item) {
  return BuildRecordFilePath(GetLibraryIdOf(record), record.GetNumber(), field, item.GetOID());
}

HTarget& dbapp::AddFileItem(HDBRecord& record, uint32_t field, const HValue& name) {
  auto& item = AddMember<HTarget>(GetOrCreateRecordFileItems(record, field));
  item.SetProperty(kFileItemName, name.GetString());
  return item;
}

AttachFileArea dbapp::GetCommentFileArea(uint32_t library) {
  return AttachFileArea(HString::Formatted("DB/%lu/%s", library, kCommentFolder));
}

bool dbapp::IsBatchEntry() { return HCGIArgs::GetInstance().GetValue("BatchEntry").GetLong() != 0; }

HContainerList* GetRecordFileItems(HObject& record, uint32_t field) {
  return FindChild<HContainerList>(record, GetListKey(field).GetText());
}

HContainerList& GetOrCreateRecordFileItems(HObject& record, uint32_t field) {
  return GetOrCreateChild<HContainerList>(record, GetListKey(field).GetText());
}

bool HasRecordFiles(HObject& record, uint32_t field) {
  HContainerList* items = GetRecordFileItems(record, field);
  return items && !items->IsEmpty();
}

HString BuildRecordFilePath(uint32_t library, uint32_t record, uint32_t field, uint32_t file) {
  return HString::Formatted("%s/%lu/%lu-%lu", GetLibraryFileDirectory(library), field, record,
                            file);
}

void SaveUploadedRecordFile(HFileItem& upload, const HString& path) {
  if (IsBatchEntry()) {
    GetFileSteps().AddCopy(upload.file.GetTempPath(), path);
  } else {
    GetFileSteps().AddNew(&upload.file, path);
  }
}

std::vector<int64_t> CopyRecordFiles(HDBRecord& target, uint32_t target_field, HDBRecord& source,
                                     uint32_t source_field) {
  std::vector<int64_t> sizes;
  for (HObject* item : ListMembers<HObject>(GetRecordFileItems(source, source_field))) {
    HTarget& copy = AddFileItem(target, target_field, item->GetProperty(kFileItemName));
    const HString path = GetFileItemPath(source, source_field, *item);
    if (!IsFile(path) && !GetFileSteps().Contains(path)) continue;
    GetFileSteps().AddCopy(path, GetFileItemPath(target, target_field, copy));
    copy.SetProperty(kFileItemSize, item->GetProperty(kFileItemSize));
    sizes.push_back(item->GetProperty(kFileItemSize).GetDWord());
    const HValue noted = item->GetProperty(kFileItemOrientation);
    const int32_t orientation = noted.IsEmpty() ? GetJpegExifOrientation(path) : noted.GetLong();
    if (orientation != 0) copy.SetProperty(kFileItemOrientation, orientation);
  }
  return sizes;
}

void RemoveRecordFiles(HDBRecord& record, uint32_t field) {
  HContainerList* items = GetRecordFileItems(record, field);
  if (!items) return;
  for (HObject* item : ListMembers<HObject>(items)) {
    GetFileSteps().AddRemove(GetFileItemPath(record, field, *item));
  }
  items->RemoveAll();
}

void ImportLegacyRecordFiles(uint32_t library, std::span<const uint32_t> fields,
                             HDBRecord& record) {
  for (const uint32_t field : fields) {
    const HValue name = record.GetValueAt(field);
    if (name.IsEmpty() || HasRecordFiles(record, field)) continue;
    HTarget& item = AddFileItem(record, field, name);
    const HString older = HString::Formatted("%s/%lu/%lu", GetLibraryFileDirectory(library), field,
                                             record.GetNumber());
    const int64_t size = GetFileSizeUtf8(older);
    if (size < 0) continue;
    item.SetPropertyDWord(kFileItemSize, static_cast<uint32_t>(size));
    GetFileSteps().AddMove(older,
                           BuildRecordFilePath(library, record.GetNumber(), field, item.GetOID()));
  }
}
