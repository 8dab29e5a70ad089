// Which folders the visitor has opened in the listing of the tree. A user's are a list of ids in
// his personal store. A guest's come with the cookie "DBFolder", and are kept only if
// SaveOpenFolderCookie follows the change. Where a list is passed, null stands for the guest's.
#pragma once

#include <cstdint>

#include "foundation/values/value.h"

class HDBFolder;
class HValues;

// Made when it is missing; null when nobody is logged in.
HValues* GetOpenFolders();

void AddOpenFolder(HValues* list, uint32_t folder);
void ClearOpenFolders(HValues* list);
// Opens all folders above this one.
void OpenFolderPath(HValues* list, HDBFolder& folder);
// Whether all of those are open, the root aside.
bool IsFolderPathOpen(HValues* list, HDBFolder& folder);
// Opens every folder that is not hidden and has sub-folders, and no other.
void OpenAllFolders(HValues* list);
// Answers what is selected afterwards: the closed folder if that hides the one that was. "t", the
// top, stays selected.
HValue CloseFolder(HValues* list, const HValue& folder, const HValue& selected);

// The guest's list. The cookie is read once, before anything else is done with it.
void LoadOpenFolderCookie();
void SaveOpenFolderCookie();
void AddOpenFolderCookie(uint32_t folder);
void RemoveOpenFolderCookie(uint32_t folder);
void ClearOpenFolderCookie();
bool IsOpenFolderCookie(uint32_t folder);

namespace dbapp {

// By the user's list or the guest's. It makes nothing.
bool HasVisitorOpened(uint32_t folder);

}  // namespace dbapp
