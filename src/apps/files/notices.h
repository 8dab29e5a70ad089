#pragma once

#include <cstdint>
#include <vector>

#include "apps/files/shared_file.h"

class HMap;

// What subscribers learn of changes, and what they have seen.
//
// Each user has a state in the store, whose "NotifyFiles" lists the files that others have added or
// changed, the newest first. Reading takes no file off that list: the times at which he read files
// lie in "Read" of "File" in his personal store. Both keep only what is recent, which is at most 7
// days and 18 hours old.

// The states by user id, and one of them. They are made when missing.
HMap& CabinetGetUserStates();
HTarget& CabinetGetUserStateIn(HMap& states, uint32_t user_id);
HTarget& CabinetGetUserState(uint32_t user_id);

enum class CabinetNotice { kAnnounce, kWithdraw };

// Puts the file first in the user's list, or only takes it out, and drops what is old from the
// list's end. Nobody is told of his own change.
void CabinetAddNotifyFile(HTarget& file, uint32_t user_id, CabinetNotice notice);
// The same for every subscriber who may read the file's folder.
void CabinetNotifySubscribers(HTarget& file, CabinetNotice notice);
// Takes the file out of the list of one user, or of all subscribers of its folder.
void CabinetRemoveNotifyFile(HTarget& file, uint32_t user_id);
void CabinetClearNotifyFile(HTarget& file);

// Whether the acting user subscribes to the file, and somebody else has recently added or changed
// it. kErrorObjectMissing for an unknown id other than 0.
bool CabinetIsFileInformed(uint32_t file_id);

// The acting user's "File" in his personal store.
HTarget& CabinetGetPersonalFileSettings();
// Notes that he has read the file now.
void CabinetUpdateAccessTime(uint32_t file_id);
// Keeps how he wants a folder shown, as "View" and "IconSize"; an empty text changes nothing.
void CabinetSetFolderViewSettings(uint32_t folder_id, const HString& view,
                                  const HString& icon_size);

namespace cabinet {

// Tells the subscribers of a visible folder that the file is new or has changed.
void AnnounceChange(const LiveFile& live);
// Whether the acting user has read the file since its last change.
bool HasSeenChange(HTarget& file);
// The files of his list of which he is informed, that he may read and has not seen, newest first.
// It writes nothing.
std::vector<uint32_t> ListUnseenFiles();

}  // namespace cabinet
