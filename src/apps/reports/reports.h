#pragma once

// Daily reports: what somebody did on a day or on a visit, with the companies and colleagues
// concerned, the answers to the installation's form, and comments. The operations are the functions
// of HReportLogic. They act for the login user and, unless they say so, check no right to the
// report; the command does.
//
// The root of the store "Report" holds:
//
//   Reports     all reports by id; see report.h
//   Calendar    a relation: the same by their "SetDate"
//   Form        the built-in items "Partner" and "Time", and the list "Items"; see form.h
//   Queries     saved searches
//   Users       by user id: what he has "Received" and "Sent", and his unread list
//   Managers    user ids; they count while the root's "Authorize" is set
//
// A user's "Personal" store holds "Report", with when he has "Read" what, his saved drafts
// ("DraftReports", "DraftEventMap"), the events that need no report ("Exceptions"), and the
// settings of his lists ("View", "Argument", "Search"). The report that he is writing is the child
// "ReportDraft" of the request's draft.
void RegisterReports();
