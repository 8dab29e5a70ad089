// One converter for each release. Each derives from the one before it, lets that bring an object to
// the previous version, and adds its own step.
//
// An object that has a converter's version is left alone, and a greater one is kErrorNewerFormat.
// So a conversion from some release runs the steps of all later ones, oldest first, and a version
// that no release had is refused before anything is converted. A missing version is the oldest.
//
// On the way the object is marked "10.8", which passes as the present version: one whose conversion
// has failed must never be committed.
#pragma once

#include <type_traits>

#include "dbapp/search/conversion/converter.h"
#include "dbapp/search/conversion/groupware_step.h"
#include "dbapp/search/conversion/release_steps.h"

namespace dbapp {

// Whether the step is still to be done on the object that holds the version.
bool IsStepDue(const ConversionStep& step, HTarget& versioned);
bool IsStepDueForEntries(const ConversionStep& step);
// The step's own work, and the new version.
void FinishLibraryRoot(const ConversionStep& step, HTarget& root);
void FinishCatalogueRoot(const ConversionStep& step, HTarget& catalogue);

template <class Previous, const ConversionStep& kStep>
class ChainedConverter : public Previous {
 public:
  void ConvertLibraryRoot(HTarget& root) override {
    if (!IsStepDue(kStep, root)) return;
    if (kStep.before_earlier_steps) kStep.before_earlier_steps(root);
    if constexpr (kHasPrevious) Previous::ConvertLibraryRoot(root);
    FinishLibraryRoot(kStep, root);
  }

  void ConvertCatalogueRoot(HTarget& catalogue) override {
    if (!IsStepDue(kStep, catalogue)) return;
    if constexpr (kHasPrevious) Previous::ConvertCatalogueRoot(catalogue);
    FinishCatalogueRoot(kStep, catalogue);
  }

  void ConvertCatalogueEntry(HTarget& entry) override {
    if (!IsStepDueForEntries(kStep)) return;
    if constexpr (kHasPrevious) Previous::ConvertCatalogueEntry(entry);
    if (kStep.catalogue_entry) kStep.catalogue_entry(entry);
  }

 private:
  static constexpr bool kHasPrevious = !std::is_abstract_v<Previous>;
};

}  // namespace dbapp

class HDBLumbrixToZelto3 : public dbapp::ChainedConverter<HDBConverter, dbapp::kToZelto3> {};
class HDBZelto3ToZelto4 : public dbapp::ChainedConverter<HDBLumbrixToZelto3, dbapp::kToZelto4> {};
class HDBZelto4ToZelto5 : public dbapp::ChainedConverter<HDBZelto3ToZelto4, dbapp::kToZelto5> {};
class HDBZelto50ToZelto51 : public dbapp::ChainedConverter<HDBZelto4ToZelto5, dbapp::kToZelto51> {};
class HDBZelto51ToZelto6 : public dbapp::ChainedConverter<HDBZelto50ToZelto51, dbapp::kToZelto6> {};
class HDBZelto6ToZelto61 : public dbapp::ChainedConverter<HDBZelto51ToZelto6, dbapp::kToZelto61> {};
class HDBZelto61ToZelto70 : public dbapp::ChainedConverter<HDBZelto6ToZelto61, dbapp::kToZelto7> {};
class HDBZelto70ToZelto80 : public dbapp::ChainedConverter<HDBZelto61ToZelto70, dbapp::kToZelto8> {
};

// The last one marks what it has converted as "9.0".
class HDBZelto80ToPlexon90
    : public dbapp::ChainedConverter<HDBZelto70ToZelto80, dbapp::kToGroupware> {
 public:
  // A root of a later version, up to this program's, passes unchanged.
  void ConvertLibraryRoot(HTarget& root) override;
  // Matches the older product's own users with the groupware's, where the mode asks for that.
  void Prepare(HTarget& catalogue) override;
};

// The converter that brings data of any release into the present form.
HDBConverter& GetFinalConverter();
