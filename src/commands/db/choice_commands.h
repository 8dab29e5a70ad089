// The commands that choose which view, query and form view of the library "DID" a page uses.
//
// A check answers the id, or "all" for doing without one. It takes what it is given, else what the
// stored script names, else the visitor's default, else "all", else the first that he may use. What
// was asked for and is not there is kErrorObjectMissing.
#pragma once

#include "commands/command.h"

// "View": CheckViewID(view, script). kErrorViewDenied for a view that is denied, kErrorNoUsableView
// when the visitor may use none.
class HDBViewCommand : public HCommandBase {
 public:
  HDBViewCommand();
};

// "Query": CheckQueryID(query, script), with kErrorQueryDenied and kErrorNoUsableQuery;
// ExistUsableQuery() and IsUsableQuery(query) only answer.
class HDBQueryCommand : public HCommandBase {
 public:
  HDBQueryCommand();
};

// "FormView": CheckFieldLayoutID(form_view), with kErrorFormViewDenied and kErrorNoUsableFormView.
class HDBFormViewCommand : public HCommandBase {
 public:
  HDBFormViewCommand();
};
