#pragma once

#include <span>

#include "commands/command.h"

// "Job" on pages: the operations of an administrator, who has no pages on phones. Only jobs reach
// it (kErrorNotAnAdministrator in a request), and they ask no right. docs/operating.md tells how it
// is used; the tables in this folder name the methods, with what each takes.
//
// A method that takes a form gets names and values in turn, or a list of each. People, groups and
// all else go by their ids. An operation that refuses ends the job, and nothing of it is stored.
//
//   User(account), Group(name)   the id; kErrorObjectMissing when nobody and nothing has that
//   Subject(group, everybody)    whom rights are for: that group's id, or "All" if everybody is 1
//   Switch(value)                that 1 or 0; anything else is refused, also nothing
//   Refuse(reason)               ends the job, which says why
//   ActAs(user)                  whatever follows is done by him, or for 0 by nobody, also what
//                                phones' commands do; a job can change the personal data of a
//                                hundred users
//   Rows(file, least), Rest(row, place), Secret()   what the administrator hands over; see input.h
class HJobCommand : public HObject {
 public:
  HJobCommand();

  // kErrorObjectMissing for an unknown method. Whatever the others change is stored, in whichever
  // store it lies.
  HValue CallMethod(const char* name, const HArgs& arguments) override;
};

namespace jobs {

using Methods = std::span<const Named<HCommandBase::Method>>;

// Users and groups.
Methods GetPeopleMethods();
// Mail servers and accounts, filters, and who gets notices by mail.
Methods GetMailMethods();
// Facilities, holidays, board, shared folders, address book, workflow.
Methods GetOfficeMethods();
// The databases that users design.
Methods GetLibraryMethods();

}  // namespace jobs
