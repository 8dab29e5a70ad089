#pragma once

#include "commands/command.h"

// "Command" on pages: its children are the command objects of the applications. It has a few
// methods of its own. Those that write into the page answer no value.
//
//   ViewText(text, final_break)       writes a text with its lines
//   StrLeft(text, count, dots)        answers the first characters, and dots behind a text that was
//                                     cut
//   Multiply(a, b)
//   ContentType(type)                 begins the answer; HTML without a type
//   Meta("NoCache")                   writes what the head of every page tells phones
//   Copyright()                       nothing
//   GetMobileAccount(parameter)       answers the account that a log-in address carries as "sa"
//   GetLoginURL()                     answers the log-in address of the logged-in user
//   GetLoginURLAccount()              answers what that address carries
//   EnumParentFoldersMenu(folder, selected_id, counter, limit, mark)
//                                     answers options for a personal folder and those above it
//   ChangePassword(page)              takes the form of a password page
class HMobileCommand : public HCommandBase {
 public:
  HMobileCommand();

  // The command object of that name, or null.
  HObject* GetObject(const char* name) override { return FindCommand(name); }
};
