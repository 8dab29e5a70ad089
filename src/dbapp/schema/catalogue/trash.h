// A deleted library lies in the trash with all its data, until it is restored or purged.
#pragma once

#include <cstdint>

// Notes who has deleted it and when, and takes it off the list of reminders.
void MarkLibraryDeleted(uint32_t library);
// Brings it back where it was, or into the given folder (0: the root) when its own is gone. A name
// that is taken there meanwhile throws kErrorNameTakenInFolder. Outside hosted mode it loses its
// reminders. Nothing happens to a library that is not in the trash.
void RestoreLibrary(uint32_t folder, uint32_t library);

// How many days it can be restored; at least one.
int32_t GetDeletedLibraryKeepDays();
void SetDeletedLibraryKeepDays(int32_t days);

// Whether it has been there longer than that.
bool IsDeletionExpired(uint32_t library);
// Removes the entry; its store and its files go after the commit.
void PurgeLibrary(uint32_t library);
// Deletes one library, and purges all whose time has come.
void DeleteLibraryAndPurgeExpired(uint32_t library);

// Purges every library, live ones too, for at most three minutes. It commits for good and closes
// all stores after every ten.
struct PurgeResult {
  int32_t purged = 0;
  bool has_more = false;
};
PurgeResult PurgeAllLibraries();

namespace dbapp {

// A line of the operation log: "Create" or "Delete", with the library's id and name.
void LogLibraryOperation(const char* operation, uint32_t library);

}  // namespace dbapp
