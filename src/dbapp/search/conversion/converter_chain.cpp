/*
 * Decides by version numbers whether a step is due, and records that it has been done. The
 * templates in the header go down through IsStepDue until a step is no longer due, then come back
 * up through the Finish functions. The last converter adds its own treatment of newer roots and
 * the matching of users.
 */
#include "dbapp/search/conversion/converter_chain.h"

#include "dbapp/core/errors.h"
#include "dbapp/schema/catalogue/library_files.h"
#include "dbapp/search/conversion/connection_mode.h"
#include "dbapp/search/conversion/id_mapping.h"
#include "foundation/exception.h"
#include "foundation/page_state.h"

using namespace dbapp;

namespace {

double GetVersion(HTarget& versioned) { return versioned.GetProperty(kVersionKey).GetDouble(); }

void MarkVersion(const ConversionStep& step, HTarget& versioned) {
  const bool is_last = step.version == kGroupwareVersion;
  versioned.SetPropertyText(kVersionKey, is_last ? kGroupwareVersionText : kPresentVersionText);
}

}  // namespace

// Equal means done: for the step to 9, a version of 8 is due, 9 is not, and 9.5 throws.
bool dbapp::IsStepDue(const ConversionStep& step, HTarget& versioned) {
  const double version = GetVersion(versioned);
  if (version > step.version) throw HQXException(kErrorNewerFormat);
  return version < step.version;
}

bool dbapp::IsStepDueForEntries(const ConversionStep& step) {
  return IsStepDue(step, GetDBStore());
}

void dbapp::FinishLibraryRoot(const ConversionStep& step, HTarget& root) {
  if (step.library_root) step.library_root(root);
  MarkVersion(step, root);
  SetDBTimeStamp(root);
}

void dbapp::FinishCatalogueRoot(const ConversionStep& step, HTarget& catalogue) {
  if (step.catalogue_root) step.catalogue_root(catalogue);
  MarkVersion(step, GetDBStore());  // the step may have closed the store
}

void HDBZelto80ToPlexon90::ConvertLibraryRoot(HTarget& root) {
  const double version = GetVersion(root);
  // IsStepDue would refuse whatever is above 9, so newer roots have to be caught before the chain.
  if (version > kGroupwareVersion) return CheckDataVersion(version);
  ChainedConverter::ConvertLibraryRoot(root);
}

void HDBZelto80ToPlexon90::Prepare(HTarget& catalogue) {
  // This also throws for a catalogue that is too new, before a library is touched.
  if (!IsStepDue(kToGroupware, catalogue)) return;
  if (GetConnectionMode() == ConnectionMode::kMatchesUsers) MatchOlderUsersAndGroups();
}

HDBConverter& GetFinalConverter() { return GetPageState<HDBZelto80ToPlexon90>(); }
