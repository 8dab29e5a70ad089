// Brings an installation whose libraries come from an older product into the present form. The
// program convertinstall does that on a copy; a run that was cut off cannot be taken up again,
// because the entries of the catalogue have no version and would be converted twice.
//
//   converter.h         the walk over libraries, templates and catalogue
//   converter_chain.h   one converter for each release, and the rule of versions
//   release_steps.h     what changed from Lumbrix to Zelto 8
//   groupware_step.h    from Zelto 8 into the groupware, by connection_mode.h; it uses
//                       id_mapping.h, user_store.h and settings_takeover.h
//   personal_data.h     the users' links, list settings and reading marks
//   results.h           what a run notes about itself
//   import.h            libraries and templates that come in as files, of any release
#pragma once

#include <cstdint>

#include "foundation/text/string.h"

// Whether the catalogue's "Version" is below 9. A catalogue without one is older data exactly when
// one of its libraries or templates has none either.
bool NeedsConversion();

// "Ver" of the groupware's settings, and "Version" of the catalogue; 0 for what is missing.
uint32_t GetConfigVer();
double GetStoreVersion();

// The directory that exists while a conversion runs.
HString GetConvertDirectory();

// The whole conversion, if one is needed; the answer is always 1. It commits for good, first of all
// what the caller has changed, and every stored object dies. A library, a template or a user that
// cannot be converted is noted as broken, and the run goes on. kErrorCannotCreateFolder when the
// work directory cannot be made, kErrorObjectMissing without the groupware's settings.
int32_t RunConversion();
