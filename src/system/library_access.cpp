#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/files/directory.h"
#include "foundation/files/file.h"
#include "foundation/values/named_table.h"
#include "objectdb/model/target.h"
#include "server/arguments.h"
#include "server/paths.h"
#include "system/data_system.h"
#include "system/errors.h"
#include "system/system_hooks.h"

namespace {

constexpr struct {
  DatabaseRight right;
  std::string_view word;
  int32_t error;
} kRights[] = {
    {kMayRead, "Read", kErrorMayNotReadRecord},
    {kMayWrite, "Write", kErrorMayNotWriteRecord},
    {kMayCreate, "Create", kErrorMayNotCreateRecord},
    {kMayDelete, "Delete", kErrorMayNotDeleteRecord},
};

}  // namespace

bool HQXDataSystem::HasDatabaseAccess(int32_t right, uint32_t library, uint32_t record,
                                      uint32_t user) const {
  const auto has_access = GetSystemHooks().has_database_access;
  return has_access && has_access(right, library, record, user);
}

void HQXDataSystem::CheckDatabaseAccess(int32_t right, uint32_t library, uint32_t record,
                                        uint32_t user) const {
  // A question for nothing must not pass for a right.
  if (!(right & (kMayRead | kMayWrite | kMayCreate | kMayDelete)))
    throw HServerException(kErrorInternal);
  for (const auto& each : kRights) {
    if ((right & each.right) && !HasDatabaseAccess(each.right, library, record, user)) {
      throw HQXException(each.error);
    }
  }
}

void HQXDataSystem::CheckDatabaseAccessOfRequest(int32_t right, uint32_t record,
                                                 uint32_t user) const {
  const uint32_t library = HCGIArgs::GetInstance().GetValue("DID").GetDWord();
  CheckDatabaseAccess(right, library, record, user);
}

int32_t HQXDataSystem::RequireAccess(const HString& word) {
  for (const auto& each : kRights) {
    if (!IsSameName(each.word, word.View())) continue;
    const uint32_t record = HCGIArgs::GetInstance().GetValue("RID").GetDWord();
    HTarget* user = GetLoginUser();
    CheckDatabaseAccessOfRequest(each.right, record, user ? user->GetOID() : 0);
    return 1;
  }
  return HGeneralSystem::RequireAccess(word);
}

bool HQXDataSystem::RemoveThumbnail(const HString& name, bool retry) const {
  if (name.IsEmpty() || !IsSafePathPart(name.View())) return false;
  const HString path = GetThumbnailDirectory() + "/" + name.GetText();
  return !IsFile(path) || RemoveFileRetry(path, retry ? 10 : 1, 100);
}

void DeleteLibraryFiles(uint32_t id) {
  HSystem& system = GetCurrentSystem();
  system.RemoveAfterCommit(system.MakeDatabasePath("DB", id, "lmbx"));
  const HString folder = HString::Formatted("/DB/%lu", id);
  system.RemoveAfterCommit(GetFileDirectory() + folder.GetText());
  system.RemoveAfterCommit(GetThumbnailDirectory() + folder.GetText());
}
