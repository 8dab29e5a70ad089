#pragma once

#include "commands/command.h"

// "Address" on pages. Phones only read the address book.
//
//   AccessRead()         ends the page with kErrorCardNotReadable unless the user may read the
//   person or company of
//                        the request's "ID"; an id that names no card passes
//   LeaveOutLegalForms() lets this page look for companies by their names without "株式会社" and
//                        its like
//   GetUserSearch(list)  pages through a list of users and searches it; see users/user_search.h
class HAddressCommand : public HCommandBase {
 public:
  HAddressCommand();
};
