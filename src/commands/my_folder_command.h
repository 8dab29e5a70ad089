#pragma once

#include "commands/command.h"

// "MyFolder" on pages: the user's own folders. The request names a folder by "FID", its parent or a
// target by "PID", and elements by "EID". Where elements go, a fixed folder's name serves too.
//
//   Add, Modify, Move          "Name", "Memo"; the first answers the new folder's id
//   Delete(withdraw, more)     the folder with all that is in it
//   DeleteAllElements(folder, with subfolders, delete them, more)   answers whether it went through
//   MoveElements, DeleteElements(withdraw)   every "EID"
//   RemoveElement(id, withdraw)   for good; answers whether it is gone
//   AddMemo, ModifyMemo        "Subject", "Data"; the first answers the new element's id
//   GetSearch                  an HMyFolderSearchCollection
//   EnumParentFolders(folder)  writes it and those above it as options
//   CanUseTrash, GetTrashDays
//   CleanTrashes               everybody's, in a job
//
// `more` is the name of a request argument, which becomes 1 when the time ran out, and else 0.
class HMyFolderCommand : public HCommandBase {
 public:
  HMyFolderCommand();
};
