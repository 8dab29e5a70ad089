#pragma once

#include "foundation/values/vector.h"

// Targets: pages with their queries, as links and forms name them. These answer "To", "Here" and
// "WriteTarget" of the page kit.

// A page with the pairs of names and values behind it. Empty values, and those too long for an
// address, are left out.
HValue MakeTarget(const HArgs& arguments);
// This request's own target with those changes.
HValue MakeOwnTarget(const HArgs& arguments);
// A target as the hidden fields of a form that is sent by GET.
HValue WriteTarget(const HArgs& arguments);
