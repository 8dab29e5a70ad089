#pragma once

// Projects: a period with a leader and members, a tree of themes and tasks, and documents that the
// members discuss. The operations are the functions of HProjectLogic. They check no rights, because
// the import shares them; the command does.
//
//   objects/     the stored classes, with what pages read of them
//   tree/        themes and tasks
//   documents/   documents, their draft and their comments
//   unreached/   the search through all projects, which no page has yet
//
// A project has two ids. Its "PID" is the id of its element in the main store's list "Projects",
// which has its "Name" and relates its members ("Users"; "Projects" on their side). Its own object
// id, in the store "Project", names it as a parent. The root of that store holds:
//
//   Access      while it is empty, no project is private
//   Projects    by PID; each has
//     ThemeSet, TaskSet, DocSet    all that lies in its tree, by id
//     Users                        by user id: his "Tasks", his "Memo" and his unread lists
//     Items, Links, Milestone, Logo
//   Users       by user id: in "Notify" the projects in which he has something unread
//   Finished, Private   what lists of projects must know of each (listing.h)
//
// A user's "Personal" store holds "Project" with his "Draft" of a document and, in "Projects" by
// PID, when he has "Read" what and how he views the tree.
void RegisterProjects();
