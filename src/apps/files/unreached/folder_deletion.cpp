#include "apps/files/unreached/folder_deletion.h"

#include <unordered_set>

#include "apps/files/errors.h"
#include "apps/files/file_list.h"
#include "apps/files/folders.h"
#include "apps/files/trash.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/logs/operation_log.h"
#include "objectdb/stores/database.h"
#include "objectdb/trees/number_maps.h"
#include "server/resources.h"
#include "system/data_system.h"

namespace {

using enum CabinetDeletionResult;

constexpr int32_t kFilesPerCommit = 1000;
constexpr int32_t kSecondsPerRequest = 60;

// It keeps ids only, since a commit ends every object.
class TreeDeletion {
 public:
  TreeDeletion(CabinetFolderDeletion what, int64_t deadline, int32_t& counter)
      : what_(what), deadline_(deadline), counter_(counter) {}

  CabinetDeletionResult Empty(uint32_t folder_id) {
    entered_.insert(folder_id);
    if (!DeleteFiles(folder_id)) {
      HSharedFolder& folder = CabinetGetFolder(folder_id);
      const bool is_left = what_.recursive ? folder.HasContents() : !folder.GetFiles().IsEmpty();
      return is_left ? kSomethingLeft : kDoneAtDeadline;
    }
    return what_.recursive ? EmptyChildren(folder_id) : kDone;
  }

 private:
  // False when the time has run out.
  bool DeleteFiles(uint32_t folder_id) {
    for (const uint32_t file_id : CabinetGetFolder(folder_id).GetFileIds()) {
      // Between two commits another request may have moved or removed it.
      HTarget* file = CabinetFindFile(file_id);
      if (!file || cabinet::FindFolderOf(*file) != &CabinetGetFolder(folder_id)) continue;
      CabinetDeleteFileCompletely(*file);
      ++counter_;
      if (CurrentTimeStamp() >= deadline_) return false;
      if (counter_ >= kFilesPerCommit) Commit();
    }
    return true;
  }

  CabinetDeletionResult EmptyChildren(uint32_t folder_id) {
    while (const uint32_t child_id = FindNextChild(folder_id)) {
      const CabinetDeletionResult result = Empty(child_id);
      if (result != kDone) {
        return what_.remove_folders || FindNextChild(folder_id) ? kSomethingLeft : result;
      }
      HSharedFolder& child = CabinetGetFolder(child_id);
      if (what_.remove_folders && !CabinetIsFolderNameEmpty(child) && !child.HasContents()) {
        CabinetGetFolders().Remove(&child);
      }
    }
    return kDone;
  }

  // 0 when every child has been entered.
  uint32_t FindNextChild(uint32_t folder_id) const {
    for (const uint32_t child_id : CabinetGetFolder(folder_id).GetChildIds()) {
      if (!entered_.contains(child_id)) return child_id;
    }
    return 0;
  }

  void Commit() {
    HQXDataSystem& system = HQXDataSystem::GetInstance();
    const HDatabase* store = system.GetDatabase(cabinet::kStore);
    if (!store || !store->IsOpen()) throw HServerException(kErrorStoreUnavailable);
    if (store->GetAccessMode() > HDatabase::kReadOnly) system.CommitAndClose();
    counter_ = 0;
  }

  CabinetFolderDeletion what_;
  int64_t deadline_;
  int32_t& counter_;
  std::unordered_set<uint32_t> entered_;
};

}  // namespace

CabinetDeletionResult CabinetDeleteFolderContents(uint32_t folder_id, CabinetFolderDeletion what,
                                                  int64_t deadline, int32_t& counter) {
  HSharedFolder& folder = CabinetGetFolder(folder_id);
  if (&folder == cabinet::FindRootFolder()) what.recursive = false;
  return TreeDeletion(what, deadline, counter).Empty(folder.GetOID());
}

bool CabinetDeleteFolder(uint32_t folder_id, CabinetFolderDeletion what) {
  HSharedFolder* folder = folder_id == 0 ? &CabinetGetRootFolder() : cabinet::FindFolder(folder_id);
  const bool is_root = folder == cabinet::FindRootFolder();
  if (!folder || folder->IsHidden() || (is_root && what.recursive)) {
    throw HQXException(cabinet::kErrorCannotEmptyFolder);
  }
  const int64_t deadline = int64_t{CurrentTimeStamp()} + kSecondsPerRequest;
  cabinet::PurgeExpiredTrash();

  const HResourceNode labels("Logger.Cabinet.Delete");
  HString text = HString::Formatted("(%s)%ld(%s)%s(%s)%d", labels.GetString("CID"), folder_id,
                                    labels.GetString("FolderName"),
                                    is_root ? labels.GetString("RootFolder") : folder->GetName(),
                                    labels.GetString("Recursive"), what.recursive ? 1 : 0);
  int32_t counter = 0;
  const bool is_left =
      CabinetDeleteFolderContents(folder_id, what, deadline, counter) == kSomethingLeft;
  text.AppendFormat("(%s)%d", labels.GetString("Remain"), is_left ? 1 : 0);
  OperationLog::NotifyAs("Cabinet", "Delete", "DeleteFolder", text);
  return is_left;
}
