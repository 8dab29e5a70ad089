// Makes data of older releases, of which the project has none: it takes present data and undoes one
// step of the conversion after another. The data must hold only what that release could express.
#pragma once

#include <cstdint>
#include <map>

class HTarget;

namespace older {

enum class Release { kLumbrix, k3, k4, k5, k51, k6, k61, k7, k8 };

// What the release stores as "Version"; the oldest stores none, which is the empty text.
const char* GetVersionText(Release release);

// For each user and group the id that the older product knew him by; the same where none is given.
using OlderIds = std::map<uint32_t, uint32_t>;

// Within a request: the catalogue with all its libraries and templates.
void TakeBackTo(Release release, const OlderIds& ids = {});

}  // namespace older
