#pragma once

#include "commands/command.h"

// "File" on pages. Its methods check the right to change, but no reading, and they accept hidden
// folders and any group's number: those tests are the page's. "PID" is a folder's id, or "G" and a
// group's id for that group's root folder; without it the root folder is meant.
//
//   Modify            "ID", "Subject", "Data", "Group", "Backs", "Log", "PID"
//   Delete            "ID", "Log"
//   Unlock, UpdateAccessTime   "ID"
//   MoveFile          "ID", "PID"
//   GetFolder         answers the folder "FID", else the root of the group "GID", else the root
//                     folder; it makes none
//   AddFolder         "Name", "Memo" below that folder; answers the new id
//   ModifyFolder      "FID", "Name", "Memo", and "PID" unless it is to stay where it is
//   MoveFolder        "FID", "PID"
//   DeleteFolder      "FID", when it is empty
//
// The last three do not tell when they are refused.
//
//   GetSearch()                 an HFileSearch
//   GetSharedFile(id)           a live file, with "DenyRead" and "DenyFull"
//   GetFileType(file), GetFileSubType(file)   its own, or those of its name
//   GetSizeKB(bytes)            rounded up
//   IsInformed(id)              whether another has recently changed a file that he subscribes to
//   GetUnseenFiles()            the ids of those that he may read and has not seen, newest first
//   GetListAfterMove(thing, target)   which access list would count for a file or folder there,
//                               "own", "folder" or "either"; an empty text when everybody may use
//                               it
//   ConvertGroupID(text)        12 for "G12"; no value for other texts
//   IsGroupFolderAvailable(id)  whether the group exists, or has left files or folders
//   EnumParentFolders(folder, indent)   writes options for the way down to the folder
//   CheckHierarchyToRoot(id)    kErrorFolderLoop when the way up from the folder is a loop
class HFileCommand : public HCommandBase {
 public:
  HFileCommand();
};
