#pragma once

// Personal messages, the bulletin board and people's own folders. Messages and entries share one
// stored class with its follows and attachments, which the modules beside this one keep.
//
//   personal/        A message lies once, in a shared store. Each participant sees it through an
//                    element of his own folders, his "copy", which only his own requests write:
//                    changes reach him as alerts, or, from the store "Message", as change notices.
//   board/           Entries lie in boxes of the store "Forum", and may have a term.
//   folders/         The folders, with copies and memos, below "Cabinet" of each personal store.
//   notifications/   What mentions, the histories and the start page know of all these.
//
//   "Message"  PrivateMessages   the older personal messages; newer ones are in the members of the
//                                message database, in a set of the same name
//              Users             each user's change notices
//   "Forum"    PublicMessages    every entry
//              Groups            the groups' boxes; "BroadCast" is that for everybody
//              Categories        all categories; "CategoryList" holds those in force
//              PublicWhatsNew    the entries by their latest change; also "Update" and "Waiting"
//              Users             each user's entries ("Sent") and categories
//
// Nothing here checks who may read a message: pages find it through the user's own copy, and an
// entry through HBulletinList.

// Registers the stored classes, the hooks and the two rows of the notifications' table.
void RegisterMessages();
