#include "apps/reports/answers.h"

#include "apps/comments/attach_files.h"
#include "foundation/files/directory.h"
#include "foundation/files/file_transaction.h"
#include "server/file_steps.h"
#include "server/paths.h"
#include "server/system.h"
#include "server/uploads.h"
#include "system/login_user.h"
#include "system/personal_logic.h"

namespace {

constexpr char kFiles[] = "Files";
constexpr char kFileName[] = "FileName";
constexpr char kDraftArea[] = "Personal";

}  // namespace

namespace reports {

void Answers::TakeFrom(Answers source, const FormItems& items, FileUse use) {
  for (const FormItem& item : items) {
    if (item.is_file) {
      TakeFile(source, item.id, use);
    } else {
      record_.SetValueAt(item.id, source.record_.GetValueAt(item.id));
    }
  }
}

void Answers::Upload(uint32_t item_id, HFileItem& upload) {
  Remove(item_id);
  GetFileSteps().AddNew(&upload.file, AddFile(item_id, upload.GetFileName(), upload.GetSize()));
}

void Answers::CopyDraftFile(uint32_t item_id, uint32_t file_id) {
  HObject& file = HPersonalLogic::GetDraftFile(file_id);
  Remove(item_id);
  const HString path =
      AddFile(item_id, file.GetProperty(kFileName), file.GetProperty("Size").GetDWord());
  GetFileSteps().AddCopy(HPersonalLogic::GetDraftFilePath(file_id), path);
}

void Answers::Remove(uint32_t item_id) {
  if (HObject* file = FindFile(item_id)) {
    GetFileSteps().AddRemove(GetPath(*file));
    ForgetFile(*file);
  }
  if (record_.HasValueAt(item_id)) record_.RemoveValueAt(item_id);
}

void Answers::RemoveFiles() {
  for (HObject* file : ListMembers(record_.GetObject(kFiles))) {
    GetFileSteps().AddRemove(GetPath(*file));
    ForgetFile(*file);
  }
}

HObject* Answers::FindFile(uint32_t item_id) const {
  return FindMember(record_.GetObject(kFiles), record_.GetValueAt(item_id).GetDWord());
}

HString Answers::GetPath(const HObject& file) const {
  return place_ == Place::kDraft ? HPersonalLogic::GetDraftFilePath(file.GetOID())
                                 : AttachFileArea(kStore).GetPath(file.GetOID());
}

int64_t Answers::GetSize(const HObject& file) const {
  return place_ == Place::kDraft
             ? GetAttachedFileSizeByIds(kDraftArea, FindLoginUserId(), file.GetOID())
             : GetAttachedFileSizeByIds(kStore, file.GetOID(), 0);
}

HString Answers::AddFile(uint32_t item_id, const HValue& name, int64_t size) {
  HObject& file = AddMember(GetOrCreateList(record_, kFiles));
  file.SetProperty("TimeStamp", notify::GetNow());
  file.SetProperty(kFileName, name);
  if (place_ == Place::kDraft) {
    file.SetPropertyLong("Size", static_cast<int32_t>(size));
    HReportLogic::PrepareDraftFileDirectory();
  }
  record_.SetValueAt(item_id, file.GetOID());
  return GetPath(file);
}

void Answers::ForgetFile(HObject& file) {
  GetOrCreateChild<HContainerList>(record_, kFiles).Remove(&file);
}

void Answers::TakeFile(Answers source, uint32_t item_id, FileUse use) {
  Remove(item_id);
  HObject* file = source.FindFile(item_id);
  if (!file) return;
  const HString path = AddFile(item_id, file->GetProperty(kFileName), source.GetSize(*file));
  if (use == FileUse::kCopy) {
    GetFileSteps().AddCopy(source.GetPath(*file), path);
    return;
  }
  GetFileSteps().AddMove(source.GetPath(*file), path);
  source.ForgetFile(*file);
  source.record_.RemoveValueAt(item_id);
}

}  // namespace reports

HString HReportLogic::PrepareDraftFileDirectory() {
  HString path;
  if (!MakeDataPath(path, kDraftArea, FindLoginUserId()) || !CreateDirectoryPath(path)) {
    throw HServerException(kErrorInternal);
  }
  return HString::Formatted("%s/%lu", kDraftArea, FindLoginUserId());
}
