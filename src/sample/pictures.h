#pragma once

#include <cstdint>
#include <string>

namespace sample {

// A PNG file of a head and shoulders, on a ground of that colour (0xRRGGBB).
std::string DrawPortrait(uint32_t colour);

}  // namespace sample
