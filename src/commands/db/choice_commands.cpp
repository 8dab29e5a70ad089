/*
 * Decides which view, query or form view a page works with in the library that the request names.
 * The three kinds share one procedure, and a PartKind supplies the functions and error codes in
 * which they differ. A part named by the page or by a stored script goes through CheckWanted,
 * which refuses what is denied. With nothing named, ChooseUnasked tries one candidate after
 * another and fails only when none is left.
 */
#include "commands/db/choice_commands.h"

#include "commands/db/library_request.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/errors.h"
#include "dbapp/schema/forms/form_view.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/schema/views/defaults.h"
#include "dbapp/schema/views/scripts.h"
#include "dbapp/schema/views/view.h"

using namespace dbapp;

namespace {

// What differs between views, queries and form views.
struct PartKind {
  HObject* (*get_list)(uint32_t library);
  // Whether the visitor may work with the library without choosing a part, which is what the
  // answer "all" stands for.
  bool (*may_do_without)(uint32_t library);
  // Answers 0 where there is no default.
  uint32_t (*get_default)(uint32_t library);
  // The last argument settles whether a part that is not there raises an error or merely counts as
  // unusable.
  bool (*is_usable)(uint32_t library, uint32_t part, OnMissingPart on_missing);
  uint32_t (HDBScript::*get_from_script)();  // null where scripts name none
  int32_t error_denied;
  int32_t error_none_usable;
};

constexpr PartKind kViews{
    .get_list = [](uint32_t library) -> HObject* { return GetLibraryViews(library); },
    .may_do_without = CanUseLibraryViews,
    .get_default = GetDefaultViewID,
    .is_usable = IsViewUsable,
    .get_from_script = &HDBScript::GetViewID,
    .error_denied = kErrorViewDenied,
    .error_none_usable = kErrorNoUsableView,
};

constexpr PartKind kQueries{
    .get_list = [](uint32_t library) -> HObject* { return GetLibraryQueries(library); },
    .may_do_without = CanUseLibraryQueries,
    .get_default = GetDefaultQueryID,
    .is_usable = IsUsableQuery,
    .get_from_script = &HDBScript::GetQueryID,
    .error_denied = kErrorQueryDenied,
    .error_none_usable = kErrorNoUsableQuery,
};

constexpr PartKind kFormViews{
    .get_list = [](uint32_t library) -> HObject* { return GetLibraryFormViews(library); },
    .may_do_without = CanUseLibraryFieldLayouts,
    .get_default = GetDefaultFormViewID,
    .is_usable = IsFormViewUsable,
    .get_from_script = nullptr,
    .error_denied = kErrorFormViewDenied,
    .error_none_usable = kErrorNoUsableFormView,
};

// 0 when there is none.
uint32_t FindFirstUsable(const PartKind& kind, uint32_t library) {
  // The order of the list decides. A part that is gone or denied is passed over, since kAnswerNo
  // keeps it from ending the search.
  for (HObject* part : ListMembers<HObject>(kind.get_list(library))) {
    if (kind.is_usable(library, part->GetOID(), OnMissingPart::kAnswerNo)) return part->GetOID();
  }
  return 0;
}

HValue CheckWanted(const PartKind& kind, uint32_t library, const HValue& wanted) {
  // An "all" that the visitor may not have falls through to the same error as a denied part.
  // Nothing else is put in its place, because it was asked for.
  if (IsAll(wanted)) {
    if (kind.may_do_without(library)) return kAll;
  } else if (kind.is_usable(library, wanted.GetDWord(), OnMissingPart::kRaise)) {
    return wanted.GetDWord();
  }
  throw HQXException(kind.error_denied);
}

HValue ChooseUnasked(const PartKind& kind, uint32_t library) {
  const uint32_t usual = kind.get_default(library);
  // The default is only a suggestion: if it has been deleted or denied since, the search goes on
  // without an error.
  if (usual != 0 && kind.is_usable(library, usual, OnMissingPart::kAnswerNo)) return usual;
  // This comes before the search for a first usable part, so a visitor who may do without one gets
  // "all" and not an arbitrary part.
  if (kind.may_do_without(library)) return kAll;
  if (const uint32_t first = FindFirstUsable(kind, library)) return first;
  throw HQXException(kind.error_none_usable);
}

HValue Choose(const PartKind& kind, const HArgs& arguments) {
  const uint32_t library = GetSentLibrary();
  if (!arguments[0].IsEmpty()) return CheckWanted(kind, library, arguments[0]);
  // The test for null also guards the call through the member pointer below. Form views have no
  // such function, so a script passed for them is ignored.
  if (!kind.get_from_script || arguments[1].IsEmpty()) return ChooseUnasked(kind, library);
  HDBScript& script =
      Require(Require(GetLibraryScripts(library)).FindScript(arguments[1].GetDWord()));
  const uint32_t named = (script.*kind.get_from_script)();
  // A script that names no part means "all", and this is checked like a wish of the page. A
  // visitor who may not do without a part is therefore refused here and does not get his default.
  return CheckWanted(kind, library, named != 0 ? HValue(named) : HValue(kAll));
}

// An entry in a method table is a plain function that takes only the arguments, so the kind has to
// be fixed at compile time.
template <const PartKind& kKind>
HValue Check(const HArgs& arguments) {
  return Choose(kKind, arguments);
}

HValue ExistUsableQuery(const HArgs&) {
  const uint32_t library = GetSentLibrary();
  // The list is searched only for a visitor who may not do without a query.
  return TrueOrEmpty(CanUseLibraryQueries(library) || FindFirstUsable(kQueries, library) != 0);
}

HValue MayUseQuery(const HArgs& arguments) {
  const uint32_t library = GetSentLibrary();
  // A query that does not exist gives the empty value here, where CheckQueryID would raise an
  // error.
  return TrueOrEmpty(IsAll(arguments[0]) ? CanUseLibraryQueries(library)
                                         : IsUsableQuery(library, arguments[0].GetDWord(),
                                                         OnMissingPart::kAnswerNo));
}

constexpr Named<HCommandBase::Method> kViewMethods[] = {{"CheckViewID", Check<kViews>}};

constexpr Named<HCommandBase::Method> kQueryMethods[] = {
    {"CheckQueryID", Check<kQueries>},
    {"ExistUsableQuery", ExistUsableQuery},
    {"IsUsableQuery", MayUseQuery},
};

constexpr Named<HCommandBase::Method> kFormViewMethods[] = {
    {"CheckFieldLayoutID", Check<kFormViews>},
};

}  // namespace

HDBViewCommand::HDBViewCommand() : HCommandBase(kViewMethods) {}
HDBQueryCommand::HDBQueryCommand() : HCommandBase(kQueryMethods) {}
HDBFormViewCommand::HDBFormViewCommand() : HCommandBase(kFormViewMethods) {}
