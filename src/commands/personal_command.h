#pragma once

#include "commands/command.h"

// "Personal" on pages: what is the user's own in every application.
//
//   GetPrivateMessages, GetPublicMessages   his news of messages and of the board
//   ReuseFile(name, kind, id, second id)    makes a draft file of a stored one that he may read,
//   and
//                                           answers its id; the copy is there after the commit
//   GetSmartViewField(library), SetSmartViewField(library, field)
class HPersonalCommand : public HCommandBase {
 public:
  HPersonalCommand();
};
