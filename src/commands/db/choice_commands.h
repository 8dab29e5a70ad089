// The commands that choose which view, query and form view of the library "DID" a page uses.
//
// A check answers the id, or "all" for doing without one. It takes what it is given, else what the
// stored script names, else the visitor's default, else "all", else the first that he may use. What
// was asked for and is not there is HServerException 501.
#pragma once

#include "commands/command.h"

// "View": CheckViewID(view, script). HQXException 13751 for a view that is denied, 13753 when the
// visitor may use none.
class HDBViewCommand : public HCommandBase {
 public:
  HDBViewCommand();
};

// "Query": CheckQueryID(query, script), with 13741 and 13742; ExistUsableQuery() and
// IsUsableQuery(query) only answer.
class HDBQueryCommand : public HCommandBase {
 public:
  HDBQueryCommand();
};

// "FormView": CheckFieldLayoutID(form_view), with 13852 and 13853.
class HDBFormViewCommand : public HCommandBase {
 public:
  HDBFormViewCommand();
};
