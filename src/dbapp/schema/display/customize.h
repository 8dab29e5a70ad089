// "Customize" of a library's root, a plain object: what its pages have at the head and the foot,
// which parts of a list they show, and the menu of the list.
#pragma once

#include <cstdint>
#include <string_view>

class HCGIArgs;
class HObject;
class HTarget;

namespace dbapp {
inline constexpr char kCustomizeKey[] = "Customize";
}  // namespace dbapp

// As it is for a new library: everything is shown.
void ResetCustomize(HObject& customize);
// A missing one is made so.
HTarget& GetOrCreateCustomize(HTarget& root);
HTarget& GetOrCreateCustomizeById(uint32_t library);

// From the arguments that are named like its switches, "inline", "Sort" and any number of "Menus".
// What is absent is switched off. The second stamps the root.
void SetCustomizeFromRequest(HObject& customize, HCGIArgs& arguments);
void UpdateCustomize(uint32_t library, HCGIArgs& arguments);

bool IsKnownMenuName(std::string_view name);
