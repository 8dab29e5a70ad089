/*
 * Stores the scripts of a library and tests whether a visitor may use one. A script only refers to
 * its view, query and sort field by id, so each test looks them up again under the script's own
 * root. Adding and updating both get the list from GetScriptsToChange, which stamps the root, and
 * then share SetScriptSettings.
 */
#include "dbapp/schema/views/scripts.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/indexes/sort_definitions.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/schema/views/view.h"
#include "foundation/text/text_checks.h"

using namespace dbapp;

namespace {

constexpr char kScripts[] = "Scripts";

// Property names that pages read, each with the test that answers it. Other names fall through to
// the stored properties.
constexpr Named<bool (HDBScript::*)()> kTests[] = {
    {"Deny", &HDBScript::IsDenied},
    {"CheckAlive", &HDBScript::IsAlive},
};

HDBView* FindView(HTarget& root, uint32_t id) {
  return FindMember<HDBView>(GetLibraryViewsOf(root), id);
}

HDBQuery* FindQuery(HTarget& root, uint32_t id) {
  return FindMember<HDBQuery>(GetLibraryQueriesOf(root), id);
}

HDBScripts& GetScriptsToChange(uint32_t library) {
  return GetOrCreateChild<HDBScripts>(StampLibraryRoot(library), kScripts);
}

}  // namespace

HValue HDBScript::GetProperty(const char* name) {
  if (const auto* test = FindNamed(kTests, name)) return TrueOrEmpty((this->**test)());
  return HTarget::GetProperty(name);
}

bool HDBScript::IsDenied() { return !MayUseView() || !MayUseQuery() || !MaySort(); }

// Id 0 counts as alive because nothing was chosen that could vanish. The sort field and the
// visitor's rights play no part.
bool HDBScript::IsAlive() {
  return (GetViewID() == 0 || FindView(GetOwnRoot(), GetViewID())) &&
         (GetQueryID() == 0 || FindQuery(GetOwnRoot(), GetQueryID()));
}

bool HDBScript::MayUseView() {
  // Without a view of its own, the script needs the library's general right to use views. A view
  // that is gone denies the script instead of raising an error.
  if (GetViewID() == 0) return CanUseViews(GetOwnRoot());
  HDBView* view = FindView(GetOwnRoot(), GetViewID());
  return view && !view->IsDenied();
}

bool HDBScript::MayUseQuery() {
  if (GetQueryID() == 0) return CanUseQueries(GetOwnRoot());
  HDBQuery* query = FindQuery(GetOwnRoot(), GetQueryID());
  return query && !query->IsDenied();
}

bool HDBScript::MaySort() {
  // Only a number refers to something with rights of its own. A word, or no sort field, passes.
  if (GetSortField().GetType() != HValue::kLong) return true;
  HTarget& root = GetOwnRoot();
  const uint32_t id = ReadId(kSortField);
  // The id may be that of a sort definition or of a field, so definitions are tried first. An id
  // that is neither denies the script.
  if (FindSortDefinition(root, id)) return AreSortFieldsReadable(root, id);
  HDBField* field = FindLibraryField(root, id);
  return field && IsReadPermitted(*field);
}

HDBScripts* GetScriptsOf(HTarget& root) { return FindChild<HDBScripts>(root, kScripts); }

HDBScripts* GetLibraryScripts(uint32_t library) {
  return GetScriptsOf(GetLibraryRoot(library, LibraryMode::kAsOpen));
}

void SetScriptSettings(HDBScripts& scripts, HDBScript& script, const ScriptSettings& settings) {
  // The script's own id is passed along so that keeping its name is not taken for a clash. The
  // check precedes all the setters, so a refused name leaves the old settings as they were.
  CheckPartName(scripts, settings.name, kErrorScriptNameTaken, script.GetOID());
  script.SetName(settings.name);
  script.SetQueryID(settings.query);
  script.SetViewID(settings.view);
  // The form in which the value is stored decides how MaySort treats it: "42" is stored as the
  // number 42 and checked as an id, other text is stored as a word, and empty text removes the
  // property.
  if (settings.sort_field.IsEmpty()) {
    script.RemoveSortField();
  } else if (IsDigits(settings.sort_field)) {
    script.SetSortFieldID(HValue(settings.sort_field).GetDWord());
  } else {
    script.SetSortFieldName(settings.sort_field);
  }
  script.SetOrder(settings.order);
}

HDBScript& AddLibraryScript(uint32_t library, const ScriptSettings& settings) {
  HDBScripts& scripts = GetScriptsToChange(library);
  HDBScript& script = scripts.AddNew();
  SetScriptSettings(scripts, script, settings);
  return script;
}

void UpdateLibraryScript(uint32_t library, uint32_t script, const ScriptSettings& settings) {
  HDBScripts& scripts = GetScriptsToChange(library);
  SetScriptSettings(scripts, Require(scripts.FindScript(script)), settings);
}

void RemoveLibraryScript(uint32_t library, uint32_t script) {
  GetScriptsToChange(library).RemoveByOID(script);
}
