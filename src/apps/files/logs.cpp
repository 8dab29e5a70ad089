#include "apps/files/logs.h"

#include <algorithm>

#include "apps/files/shared_file.h"
#include "objectdb/model/container_list.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/login_user.h"

namespace {

constexpr char kCommand[] = "Command";

HCollection* FindLog(HObject& owner) { return AsCollection(owner.GetObject(cabinet::kLogs)); }

// The newest first, whichever way a page has turned the list.
std::vector<HObject*> ListEntries(HObject& owner) {
  std::vector<HObject*> entries;
  for (HListWalk log(FindLog(owner)); HObject* entry = log.Next();) entries.push_back(entry);
  std::ranges::sort(entries, std::greater(), &HObject::GetOID);
  return entries;
}

HTarget& AddEntry(HObject& owner, const char* command, const std::optional<HString>& comment) {
  HObject* log = GetOrCreateObject(&owner, cabinet::kLogs, HInterfaceKind::kCollection,
                                   HContainerList::kClassName);
  HTarget& entry = *AsTarget(NewObjectLike(HTarget::kClassName, log));
  if (!AsCollection(log)->AddTail(&entry)) throw HServerException(kErrorCannotMakeObject);

  entry.SetPropertyTimeStamp(cabinet::kLogTime, GetCurrentSystem().GetRequestTime());
  if (HTarget* user = GetCurrentLoginUser()) {
    entry.SetPropertyDWord("UID", user->GetOID());
    entry.SetProperty("Name", user->GetProperty("Name"));
  }
  entry.SetPropertyText(kCommand, command);
  if (comment) entry.SetPropertyString("Data", *comment);
  return entry;
}

}  // namespace

HTarget& CabinetAddFolderLog(HSharedFolder& folder, const char* command,
                             const std::optional<HString>& data) {
  HTarget& entry = AddEntry(folder, command, data);
  entry.SetProperty("FolderName", folder.GetName());
  return entry;
}

HTarget& CabinetAddFileEventLog(HSharedFolder& folder, HObject& file, const char* command,
                                const std::optional<HString>& comment) {
  HTarget& entry = AddEntry(folder, command, comment);
  CopyProperties(entry, file, {cabinet::kSubject, cabinet::kFileName});
  return entry;
}

HTarget& CabinetAddFileLog(HObject& file, const char* command,
                           const std::optional<HString>& comment, const HString& group) {
  HTarget& entry = AddEntry(file, command, comment);
  CopyProperties(entry, file,
                 {cabinet::kSubject, cabinet::kFileName, cabinet::kSize, cabinet::kOrientation});
  entry.SetProperty("Group", FindOwnGroupName(group));
  return entry;
}

bool CabinetIsVersionLog(HObject& entry) {
  const HValue command = entry.GetProperty(kCommand);
  return IsSameName(command.View(), cabinet::kLogCreate) ||
         IsSameName(command.View(), cabinet::kLogUpdate) ||
         IsSameName(command.View(), cabinet::kLogRollback);
}

namespace cabinet {

HTarget* FindLogEntry(HObject& owner, uint32_t entry_id) {
  HCollection* log = FindLog(owner);
  return log ? AsTarget(log->GetByOID(entry_id)) : nullptr;
}

HObject* FindCurrentVersion(HObject& file) {
  for (HObject* entry : ListEntries(file)) {
    if (CabinetIsVersionLog(*entry)) return entry;
  }
  return nullptr;
}

std::vector<HObject*> ListKeptVersions(HObject& file) {
  std::vector<HObject*> entries = ListEntries(file);
  std::erase_if(entries, [](HObject* entry) { return !IsKeptVersion(*entry); });
  return entries;
}

bool IsKeptVersion(HObject& entry) { return entry.GetProperty(kLogIsKept).GetLong() == 1; }

}  // namespace cabinet
