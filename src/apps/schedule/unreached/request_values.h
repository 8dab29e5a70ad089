#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "foundation/text/string.h"
#include "foundation/values/properties.h"

// Small readers for the forms and the pictures of calendar pages.

// The texts of all arguments of that name; the second kind leaves out numbers, dates and their
// like.
enum class ArgumentTypes { kAny, kTextsOnly };
std::vector<HString> CollectArgStrings(const char* name, const HProperties& arguments,
                                       ArgumentTypes types = ArgumentTypes::kAny);
// The first text that is nothing but digits, as a number.
int32_t FirstNumericItem(std::span<const HString> texts, int32_t otherwise);
// The names that are nothing but digits and have a value, as numbers.
std::vector<uint32_t> CollectNumericItems(const HProperties& items);

// Where the files of a theme lie: a directory of the server, and their address below it.
struct ResourceBase {
  HString directory;
  HString path;
};
// The address of a file: the target itself when that is a whole address, or an absolute path that
// exists; else the target below the base if it exists there; else the fallback below the base.
// Empty without any of these.
HString ResolveResourceUrl(const ResourceBase& base, const HString& target,
                           const HString& fallback);
