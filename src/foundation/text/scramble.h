// A reversible scrambling of short texts into letters, with a check letter: for ids that go through
// a browser and come back. It hides a text from casual reading and notices damage. It is no
// encryption: whoever knows the system can read and forge it.
#pragma once

#include <string_view>

#include "foundation/text/string.h"

// Encodes a text of up to 234 bytes. `start` chooses one of 24 variants, -1 a random one. False,
// with `out` as it was, for a longer text.
bool ScrambleText(HString& out, std::string_view text, int start = -1);

// True when the check letter fits; when it doesn't, `out` may hold damaged text.
bool UnscrambleText(HString& out, std::string_view scrambled, int* start = nullptr);
