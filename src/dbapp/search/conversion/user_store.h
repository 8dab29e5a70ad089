// The older product's own users and administrators: the store "dbuser.odbx" and the file "dbadmin"
// of the data directory.
#pragma once

#include "foundation/text/string.h"

namespace dbapp {

HString GetOlderUserStorePath();

// Makes the older user store the main store, so that its users and groups keep their ids. Of the
// groupware's own store only the settings' properties, the start menus and the common links come
// along; both stores stay as they were under their names with ".bak". It commits and closes all
// stores first. kErrorCannotCopyFile or kErrorCannotMoveFile when a file cannot be copied or moved.
// The personal stores of the users who are replaced move to "personal.bak".
void MergeOlderUserStore();

// The older administrators, if there are any, replace the groupware's. kErrorCannotMoveFile when
// their file cannot be moved.
void MoveOlderAdministrators();

// Both files go with the next commit.
void RemoveOlderUserFiles();

}  // namespace dbapp
