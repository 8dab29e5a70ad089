#pragma once

#include <cstdint>

// The form of all data that this program stores, as "Ver" and "SchemeVer" of "Config" tell it.
inline constexpr int32_t kStoredVersion = 10800;
inline constexpr int32_t kStoredScheme = 9;

// Brings the data of an older installation into that form: runs the steps that are due and notes
// each with what it changed, so that an upgrade that was cut off goes on where it stopped. For the
// set-up program alone, while nobody uses the installation.
void UpgradeStoredFormats();
