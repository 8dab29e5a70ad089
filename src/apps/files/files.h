#pragma once

// Shared files: the folders of the company and of its groups, and below a hidden root the
// attachments of messages, bulletin entries, memos and mail notes. All lie in the store "Cabinet",
// whose root holds:
//
//   "Folders", "Files"     the sets that own every folder and every file, trashed ones too
//   "Root", "HiddenRoot"   the roots of the company's tree and of the hidden one
//   "Groups"               the root of each group's tree, by the group's id
//   "Trush"                the trash: removed files, the oldest first
//   "Users"                by user id, his unseen changes and the files that he has added
//   "Dusts", "UseLock", "UseBack"   days in the trash; whether files are locked, and versions kept
//
// A file's content lies under "Cabinet" and the file's id, a kept version under the id of its log
// entry. Contents move with the request's file steps, so only when it commits.
//
// The operations check the right to change. They check no reading: whoever shows or sends a folder
// or a file asks its "DenyRead", or CabinetMayReadFile.

// Registers the stored classes, the notice history's builder, and who may read what lies under
// "Cabinet".
void RegisterFiles();
