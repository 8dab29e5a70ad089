#pragma once

#include <cstdint>
#include <optional>

#include "apps/files/shared_folder.h"

class HTreeSet;

// The store of shared files, and its folders by their ids. Wherever an operation takes a folder's
// id, 0 stands for the root folder. What is asked for with "Get" is made when it is missing, or
// else raises kErrorObjectMissing; "Find" makes nothing and answers null.

namespace cabinet {

// The name of the store, and of the directory of its contents.
inline constexpr char kStore[] = "Cabinet";
inline constexpr char kHiddenRoot[] = "HiddenRoot";
// The other end of a folder's "Files", and of the trash.
inline constexpr char kFolder[] = "Folder";
// The hidden application folder whose keyed subfolders hold each user's own attachments.
inline constexpr char kPersonalFolder[] = "Personal";
// The one whose keyed subfolders hold the attachments of each box of the board.
inline constexpr char kBoardFolder[] = "Forum";

// The store's switches "UseLock" and "UseBack".
bool UsesLocks();
bool KeepsVersions();

HSharedFolder* FindRootFolder();
HSharedFolder* FindFolder(uint32_t folder_id);
HSharedFolder* FindGroupRootFolder(uint32_t group_id);
// The ids of the root folders of all groups, present or not.
std::vector<uint32_t> ListGroupRootFolders();
// The hidden folder for the files of the acting user's memos and mail notes. It is made when it is
// missing, with a list that lets in him alone.
uint32_t GetOwnFolderId();
// A new folder in "Folders", without a name or a parent.
HSharedFolder& NewFolder();

}  // namespace cabinet

HTarget& CabinetGetRoot();
HTreeSet& CabinetGetFolders();
HTreeSet& CabinetGetFiles();

HSharedFolder& CabinetGetRootFolder();
// It is made with an empty access list, which denies everybody.
HSharedFolder& CabinetGetHiddenRoot();
HSharedFolder& CabinetGetFolder(uint32_t folder_id);
HSharedFolder& CabinetGetFolderIn(HCollection& folders, uint32_t folder_id);
// Made for any number: whether the group exists is the caller's question.
HSharedFolder& CabinetGetGroupRootFolder(uint32_t group_id);

// The folder of that id; without one the group's root folder; without either the root folder.
HSharedFolder& CabinetGetTargetFolder(uint32_t group_id, uint32_t folder_id);
uint32_t CabinetResolveFolderId(uint32_t group_id, uint32_t folder_id);
// Whether the group exists, or has been deleted while its root folder still holds something.
bool CabinetIsGroupFolderAvailable(uint32_t group_id);

// An application's folder below the hidden root ("Message", "Forum", "Personal"; ASCII case does
// not matter), or its subfolder for a key such as a box's or a user's id. A new one has no access
// list of its own, and so denies everybody.
HSharedFolder* CabinetFindHiddenFolder(const HString& name, std::optional<uint32_t> key = {});
HSharedFolder& CabinetGetHiddenFolder(const HString& name, std::optional<uint32_t> key = {});
