#pragma once

#include "foundation/values/value.h"

// How yes and no are stored and told to pages: as 1, or as the empty value, which removes a
// property that it is set to. HValue(false) is 0, and so is not empty.
inline HValue TrueOrEmpty(bool yes) { return yes ? HValue(1) : HValue(); }
