#pragma once

// The people of the company: their administration (user_logic.h), the search among them
// (user_search.h) and the list of administrators (administrators.h).
//
// All of it lies in the main store:
//
//   "Users"                  a user: "Name", "Account", "Yomi", "Mail", "URL", "Tel", "ImageFile"
//     "Items", "Files"       his values of the profile items, by item id, and their files
//     relation "Groups"      the groups that he belongs to
//     relation "Group"       the group, or personal group, that he sees first
//   "Groups"                 a group: "Name", "Yomi", "Mail", "URL", "Tel", "Fax", "Version"
//     relations "Users", "Tops", "Parent", "Children"
//     "Bookmark" "Links"     the links that its members share
//   "Config" "DeleteGroups"  the groups that were deleted
//   "Config" "UserList"      "Items": the definitions of the profile items

// Offers "QXAdmin" to pages.
void RegisterUsers();
