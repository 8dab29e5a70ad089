#include "apps/files/sizes.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "apps/files/logs.h"
#include "apps/files/shared_file.h"
#include "apps/files/trash.h"
#include "objectdb/model/container_list.h"
#include "objectdb/stores/database.h"
#include "server/named_objects.h"
#include "system/data_system.h"
#include "system/login_user.h"
#include "system/personal_logic.h"

namespace {

constexpr uint64_t kMegabyte = uint64_t{1} << 20;
constexpr uint64_t kGigabyte = uint64_t{1} << 30;

struct Halves {
  const char* low;
  const char* high;
};
constexpr Halves kFileSize{"_FileSizeLowPart", "_FileSizeHighPart"};
constexpr Halves kTrashSize{"_TrushFileSizeLowPart", "_TrushFileSizeHighPart"};

std::optional<uint64_t> ReadHalves(HSharedFolder& folder, const Halves& keys) {
  const HValue low = folder.GetProperty(keys.low);
  const HValue high = folder.GetProperty(keys.high);
  if (low.IsEmpty() || high.IsEmpty()) return std::nullopt;
  return uint64_t{high.GetDWord()} << 32 | low.GetDWord();
}

void WriteHalves(HSharedFolder& folder, const Halves& keys, uint64_t size) {
  folder.SetPropertyDWord(keys.low, static_cast<uint32_t>(size));
  folder.SetPropertyDWord(keys.high, static_cast<uint32_t>(size >> 32));
}

void WriteTotalSize(HSharedFolder& folder, uint64_t size) {
  constexpr uint64_t kLargest = std::numeric_limits<int32_t>::max();
  folder.SetPropertyLong(HFolder::kTotalSize, static_cast<int32_t>(std::min(size, kLargest)));
}

uint64_t Apply(uint64_t size, uint64_t bytes, CabinetSizeChange change) {
  return change == CabinetSizeChange::kAdd ? size + bytes : size - std::min(size, bytes);
}

// His memos compare this time with their own to know when their sizes must be counted again.
void NoteChangeOfOwnFolder(HSharedFolder& folder) {
  const uint32_t user_id = FindLoginId();
  if (user_id == 0 || CabinetFindHiddenFolder(cabinet::kPersonalFolder, user_id) != &folder) return;
  HObject* own_folders = GetOrCreateObject(&HPersonalLogic::GetPersonalRoot(), "Cabinet",
                                           HInterfaceKind::kTarget, HTarget::kClassName);
  own_folders->SetPropertyTimeStamp("FTime", GetCurrentSystem().GetRequestTime());
}

// Frees the files that it has loaded: a store may hold more than memory does.
uint64_t SumStoredSizes(const std::vector<uint32_t>& file_ids) {
  HDatabase& store = *CabinetGetRoot().GetDatabase();
  uint64_t sum = 0;
  for (const uint32_t id : file_ids) {
    bool newly_loaded = false;
    HPersist* file = store.GetObject(id, &newly_loaded);
    if (!file) continue;
    sum += CabinetGetFileStoredSize(*file);
    if (newly_loaded) file->Unload();
  }
  return sum;
}

}  // namespace

uint64_t CabinetGetFileStoredSize(HObject& file) {
  uint64_t size = file.GetProperty(cabinet::kSize).GetDWord();
  for (HObject* entry : cabinet::ListKeptVersions(file)) {
    size += entry->GetProperty(cabinet::kSize).GetDWord();
  }
  return size;
}

bool CabinetHasSizeParts(HSharedFolder& folder) {
  return ReadHalves(folder, kFileSize).has_value();
}

uint64_t CabinetGetFolderFileSize(HSharedFolder& folder) {
  return ReadHalves(folder, kFileSize).value_or(folder.GetProperty(HFolder::kTotalSize).GetDWord());
}

void CabinetSetFolderFileSize(HSharedFolder& folder, uint64_t size) {
  WriteHalves(folder, kFileSize, size);
  WriteTotalSize(folder, size);
}

void CabinetAdjustFolderSize(HSharedFolder& folder, uint64_t bytes, CabinetSizeChange change) {
  const uint64_t size = Apply(CabinetGetFolderFileSize(folder), bytes, change);
  if (&folder == cabinet::FindRootFolder() && !CabinetHasSizeParts(folder)) {
    WriteTotalSize(folder, size);
  } else {
    CabinetSetFolderFileSize(folder, size);
  }
  NoteChangeOfOwnFolder(folder);
}

uint64_t CabinetGetTrashSize() {
  return ReadHalves(CabinetGetRootFolder(), kTrashSize).value_or(0);
}

void CabinetSetTrashSize(uint64_t size) { WriteHalves(CabinetGetRootFolder(), kTrashSize, size); }

void CabinetAdjustTrashSize(uint64_t bytes, CabinetSizeChange change) {
  CabinetSetTrashSize(Apply(CabinetGetTrashSize(), bytes, change));
}

uint64_t CabinetGetFolderTreeSize(HSharedFolder& folder) {
  uint64_t size = CabinetGetFolderFileSize(folder);
  for (const uint32_t id : folder.GetDescendantIds()) {
    size += CabinetGetFolderFileSize(CabinetGetFolder(id));
  }
  if (&folder != cabinet::FindRootFolder()) return size;
  for (const uint32_t id : cabinet::ListGroupRootFolders()) {
    size += CabinetGetFolderTreeSize(CabinetGetFolder(id));
  }
  return size + CabinetGetTrashSize();
}

void CabinetRecountFolderSize(HSharedFolder& folder) {
  CabinetSetFolderFileSize(folder, SumStoredSizes(folder.GetFileIds()));
}

void CabinetRecountFolderTree(HSharedFolder& folder) {
  for (const uint32_t id : folder.GetDescendantIds())
    CabinetRecountFolderSize(CabinetGetFolder(id));
  CabinetRecountFolderSize(folder);
}

void CabinetRecountAllSizes() {
  CabinetRecountFolderTree(CabinetGetRootFolder());
  for (const uint32_t id : cabinet::ListGroupRootFolders()) {
    CabinetRecountFolderTree(CabinetGetFolder(id));
  }
  CabinetSetTrashSize(SumStoredSizes(cabinet::GetTrash().GetOIDs()));
  HQXDataSystem::GetInstance().CommitAndClose();
}

HString FormatStorageSize(uint64_t bytes) {
  if (bytes >= kGigabyte) {
    return HString::Formatted("%.2fGB", static_cast<double>(bytes) / kGigabyte);
  }
  return HString::Formatted("%ldMB", static_cast<int32_t>((bytes + kMegabyte - 1) / kMegabyte));
}

HString CabinetFolderSizeText(uint32_t folder_id, CabinetFolderScope scope) {
  HSharedFolder& folder = CabinetGetFolder(folder_id);
  return FormatStorageSize(scope == CabinetFolderScope::kWithSubfolders
                               ? CabinetGetFolderTreeSize(folder)
                               : CabinetGetFolderFileSize(folder));
}

HString CabinetTrashSizeText() { return FormatStorageSize(CabinetGetTrashSize()); }
