#pragma once

#include <optional>
#include <vector>

#include "apps/files/shared_folder.h"

// The "Logs" of folders and files, the oldest entry first. An entry tells its "TimeStamp", its
// "Command", the user's "UID" and "Name" when one acts, and as "Data" a comment when one is given.

namespace cabinet {

inline constexpr char kLogs[] = "Logs";
inline constexpr char kLogTime[] = "TimeStamp";

// The commands. Of folders and files:
inline constexpr char kLogCreate[] = "Create";
inline constexpr char kLogRename[] = "Rename";
// Of files; "Text" is a comment without another change.
inline constexpr char kLogUpdate[] = "Update";
inline constexpr char kLogRollback[] = "Rollback";
inline constexpr char kLogText[] = "Text";
// Of folders:
inline constexpr char kLogFileRemove[] = "FileRemove";
inline constexpr char kLogFileRestore[] = "FileRestore";

// 1 on an entry of a file whose content is kept under the entry's id.
inline constexpr char kLogIsKept[] = "Back";

// The entry of that id in the log of a folder or a file, or null.
HTarget* FindLogEntry(HObject& owner, uint32_t entry_id);
// The entry that describes the file's present content, or null.
HObject* FindCurrentVersion(HObject& file);
// The entries whose contents are kept, the newest first.
std::vector<HObject*> ListKeptVersions(HObject& file);
bool IsKeptVersion(HObject& entry);

}  // namespace cabinet

// The entry also tells the "FolderName" of this moment.
HTarget& CabinetAddFolderLog(HSharedFolder& folder, const char* command,
                             const std::optional<HString>& data = {});
// An entry of the folder about one of its files, with the file's "Subject" and "FileName".
HTarget& CabinetAddFileEventLog(HSharedFolder& folder, HObject& file, const char* command,
                                const std::optional<HString>& comment = {});
// The entry also tells the file's "Subject", "FileName", "Size" and "ExifOrientation" of this
// moment, and the "Group" unless that is empty.
HTarget& CabinetAddFileLog(HObject& file, const char* command,
                           const std::optional<HString>& comment = {}, const HString& group = {});

// Whether an entry of a file records a content: "Create", "Update" or "Rollback".
bool CabinetIsVersionLog(HObject& entry);
