#include "system/personal_logic.h"

#include <algorithm>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/files/file.h"
#include "foundation/files/image_file.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"
#include "objectdb/trees/large_record.h"
#include "objectdb/trees/number_maps.h"
#include "server/paths.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/file_limits.h"
#include "system/system_hooks.h"

namespace {

constexpr int32_t kFileTooLarge = 14906;
constexpr int32_t kDay = 86400;

constexpr const char* kPersonalFiles = "Personal";

uint32_t GetUserId() { return GetCurrentLoginUser()->GetOID(); }

HTarget& DescribeFile(const HString& name, int64_t size, int32_t orientation) {
  HTarget& entry = HPersonalLogic::GetFreeFileEntry();
  entry.SetPropertyString("FileName", name);
  entry.SetPropertyDWord("Size", static_cast<uint32_t>(size));
  entry.SetPropertyTimeStamp("TimeStamp", GetCurrentSystem().GetRequestTime());
  if (orientation) entry.SetPropertyLong("ExifOrientation", orientation);
  return entry;
}

HCollection& GetDraftFiles() {
  return GetOrCreateList(HPersonalLogic::GetPersonalDraft(), "Files");
}

bool IsKeptByDraft(uint32_t file_id) {
  return std::ranges::any_of(GetSystemHooks().keeps_draft_file,
                             [file_id](auto keeps) { return keeps(file_id); });
}

void RemoveExpiredFiles(HCollection& files) {
  HSystem& system = GetCurrentSystem();
  for (HObject* file : ListMembers(&files)) {
    const uint32_t id = file->GetOID();
    if (!HasStayedFor(*file, "TimeStamp", kDay) || IsKeptByDraft(id)) continue;
    system.GetFileTransaction().RemoveStoredFile(kPersonalFiles, GetUserId(), id);
    files.RemoveByOID(id);
  }
}

}  // namespace

HTarget& HPersonalLogic::GetPersonalRoot() {
  HTarget* root = AsTarget(GetCurrentSystem().GetObject("Personal"));
  if (!root) throw HServerException(kErrorObjectMissing);
  return *root;
}

HTarget& HPersonalLogic::GetPersonalDraft() { return GetOrCreateChild(GetPersonalRoot(), "Draft"); }

HTarget& HPersonalLogic::GetPersonalConfig() {
  return GetOrCreateChild(GetPersonalRoot(), "Config");
}

HTarget& HPersonalLogic::GetTimeCardDay(const HDate& date) {
  HTarget& calendar = GetOrCreateChild(GetPersonalRoot(), "Calendar");
  HObject* days = GetOrCreateObject(&calendar, "TimeCard", HInterfaceKind::kMap, "TimeCardMap");
  if (HTarget* day = AsTarget(AsMap(days)->Seek(date))) return *day;
  HPersist* day = NewObjectLike("TimeCard", days);
  if (!AsMap(days)->Add(date, day)) throw HServerException(kErrorObjectMissing);
  day->SetPropertyDate("Date", date);
  return *AsTarget(day);
}

HTarget& HPersonalLogic::GetFreeFileEntry() {
  HCollection& files = GetDraftFiles();
  RemoveExpiredFiles(files);
  return AddMember(files);
}

void HPersonalLogic::ForgetDraftFile(uint32_t id) { GetDraftFiles().RemoveByOID(id); }

uint32_t HPersonalLogic::StoreUploadedFile(HUploadTempFile& upload, const HString& kind,
                                           const HString& name) {
  platform::FileStatus status;
  if (StatUtf8Path(upload.GetTempPath(), status) != 0) throw HServerException(kErrorObjectMissing);
  const auto size = static_cast<int64_t>(status.size);
  const bool is_limited = !IsSameName(kind.View(), "Mail") && !IsSameName(kind.View(), "Form");
  if (is_limited) CheckAttachedFileSize(size);
  const uint32_t entry =
      DescribeFile(name, size, GetJpegExifOrientation(upload.GetTempPath())).GetOID();
  GetCurrentSystem().GetFileTransaction().AddStoredFile(&upload, kPersonalFiles, GetUserId(),
                                                        entry);
  return entry;
}

uint32_t HPersonalLogic::ReuseFile(const HString& name, const HString& kind, uint32_t id,
                                   uint32_t second_id) {
  const auto* may_read = FindNamed(GetSystemHooks().may_read_file, kind.View());
  if (!may_read || !(*may_read)(id, second_id)) throw HServerException(kErrorNoRight);
  const int64_t size = GetAttachedFileSizeByIds(kind, id, second_id);
  const int32_t orientation = GetStoredImageOrientation(kind, id, second_id);
  const uint32_t entry = DescribeFile(name, size, orientation).GetOID();
  GetCurrentSystem().GetFileTransaction().CopyStoredFileTo(kind, id, second_id, kPersonalFiles,
                                                           GetUserId(), entry);
  return entry;
}

HTarget& HPersonalLogic::GetDraftFile(uint32_t id) {
  auto* file = FindMember<HTarget>(&GetDraftFiles(), id);
  if (!file) throw HServerException(kErrorFileMissing);
  return *file;
}

HString HPersonalLogic::GetDraftFilePath(uint32_t id) {
  HString path;
  MakeDataPath(path, kPersonalFiles, GetUserId(), id);
  return path;
}

void HPersonalLogic::CheckAttachedFileSize(int64_t bytes) {
  const int64_t limit = CabinetGetFileSizeLimit(FileLimit::kAttached);
  if (limit > 0 && bytes > limit) throw HQXException(kFileTooLarge);
}

HTarget& HPersonalLogic::GetDatabaseSettings(uint32_t library) {
  HTarget& applications = GetOrCreateChild(GetPersonalRoot(), "DB");
  HObject* libraries =
      GetOrCreateObject(&applications, "Libraries", HInterfaceKind::kMap, HDWordMap::kClassName);
  if (HTarget* settings = AsTarget(AsMap(libraries)->Seek(library))) return *settings;
  HPersist* settings = NewObjectLike(HTarget::kClassName, libraries);
  if (!AsMap(libraries)->Add(library, settings)) throw HServerException(kErrorObjectMissing);
  settings->SetPropertyDWord("DID", library);
  return *AsTarget(settings);
}

HValue HPersonalLogic::GetRecordAccessTime(uint32_t library, uint32_t record) {
  HRecord* times = AsRecord(GetDatabaseSettings(library).GetObject("RecordAccessTimes"));
  return times ? times->GetValueAt(record) : HValue();
}

void HPersonalLogic::SetRecordAccessTime(uint32_t library, uint32_t record) {
  HObject* times = GetOrCreateObject(&GetDatabaseSettings(library), "RecordAccessTimes",
                                     HInterfaceKind::kRecord, HBTreeRecord::kClassName);
  AsRecord(times)->SetValueAt(record, HValue::TimeStamp(GetCurrentSystem().GetRequestTime()));
}

HValue HPersonalLogic::GetViewAccessTime(uint32_t library) {
  return GetDatabaseSettings(library).GetProperty("ViewAccessTime");
}

HValue HPersonalLogic::GetSmartViewField(uint32_t library) {
  return GetDatabaseSettings(library).GetProperty("SmartViewField");
}

void HPersonalLogic::SetSmartViewField(uint32_t library, const HValue& field) {
  GetDatabaseSettings(library).SetProperty("SmartViewField", field);
}
