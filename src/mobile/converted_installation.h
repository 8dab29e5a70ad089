#pragma once

#include <iosfwd>
#include <string>

enum class ConversionOutcome { kComplete, kPartlyBroken };

// Makes of an installation with older data a new one in the present form, and tells in the report
// what was done and what is broken. The old one is only read, and must not be in use meanwhile.
//
// The new one appears whole or not at all. It grows in a hidden directory beside its place, which
// the next attempt clears if this one is killed. std::runtime_error when the place is taken or lies
// within the old one, and when the catalogue of libraries cannot be converted; whatever else ends
// the conversion is passed on.
ConversionOutcome ConvertInstallation(const std::string& old_directory,
                                      const std::string& new_directory, std::ostream& report);
