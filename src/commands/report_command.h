#pragma once

#include "commands/command.h"

// "Report" on pages. What a method reads from the request stands behind it.
//
// The draft that "SSID" and "DRKey" name:
//   GetDraft(), ClearDraft(), CheckDraft()
//   HasDraftContent()      whether its user would lose something by another InitDraft
//   InitDraft()            to change "RID", from the template "SID", for the event "EID" on "Date",
//                          or about the company "CID"; both reports must be readable
//   SetDraft()             "Subject", "Partner", "SetDate", "SetTime", "EndTime", and the form of
//                          apps/reports/draft.h
//   SetDraftMember(), SetDraftNotify()    remove every "OUT", then add every "SUID"
//   SetDraftCompany()                     the same with "SCID"
//   TakeDraftFile(item)    the file of an item, anew from the report "RID", which must be readable
//   Entry()                "Private"; "EID" and "Date" unless there is "SID"; answers the id
//
// For who may read the report "RID" (kErrorNotReadable):
//   Read(), Subscribe()
//   AddComment()           "Comment", "Group", "File"
//   DeleteComment()        "CommentID"; only his own (kErrorNotOwnComment)
//
// For its participants (kErrorNotParticipant):
//   Modify()               with the draft that was begun for this report (kErrorObjectMissing)
//   Public()
//   AddNotify(), RemoveNotify()    every "Notify"
//   Delete()               only its author, as long as he is a user
//
// For everybody:
//   IsAccess(report), AccessRead(report)    the second raises kErrorNotReadable
//   IsParticipant(report), MayDelete(report)
//   SearchScheduleDate(report)              so does this
//   IsNoUpdateNotify(report), Unsubscribe(), CleanNotifiedData()
//   SetException(), IsException(day, event)
//   SetPersonalView(), SetPersonalArg(name, value), GetPersonalArg(name), ClearPersonalArgs()
//   SetSearchCondition()   "OR", and "CC" conditions as in apps/reports/searches.h
class HReportCommand : public HCommandBase {
 public:
  HReportCommand();
};
