#pragma once

#include "commands/command.h"

// "Project" on pages. All but Entry, GetReadableIds and IsModifiedContents concern the project
// "PID" of the request, and all need the right to read it (kErrorNotPermitted). What else a method
// reads stands behind it; a form's period is "SetDate" and "EndDate".
//
//   Entry()                          the form of apps/projects/life_cycle.h; answers the PID
//   GetReadableIds(projects, finished, except)    the PIDs of those in a list that he may read and
//                                    that are finished or not, without those of another list
//   IsAccessRead(), IsAccessModify(), IsAccessManage()    these only answer
//   IsModifiedContents(project, document)
//   Read(task or document)
//
// With the right to manage it:
//   Modify(), Finish(), Resume(), Delete()
//
// With the right to modify it, while it is running (kErrorProjectFinished):
//   EntryTheme(), EntryTask()        the forms of apps/projects/tree/; they answer the id
//   ModifyTheme(), DeleteTheme()     "AID"
//   ModifyTask(), DeleteTask()       "TID"; the first also "Start" and "Finish"; no member leaves
//   AddComment()                     "DID", "Comment", "Group", "File"; answers the id
//   DeleteComment()                  "DID", "CID"; only the user's own (kErrorNotOwnComment)
//   Update()
//
// For the members of the task "TID":
//   StartTask(), FinishTask(), SetTaskStatus()    the last reads "Late"
class HProjectCommand : public HCommandBase {
 public:
  HProjectCommand();
};
