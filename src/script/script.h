#pragma once

#include "foundation/properties.h"
#include "foundation/string.h"
#include "foundation/value.h"

// The runner of page files: literal text with a small language of names, calls, conditions, loops,
// includes and subs, which reaches everything by name from the system object. One per process.
class HScript {
 public:
  HScript() = delete;

  // Finds, compiles and runs a page with these variables; those of an earlier run are forgotten.
  // HServerException 302 for a page that is missing or may not be asked for, 101 for a fault in
  // its text, 501 for a call on something that is no object. What a page's calls throw passes
  // through unchanged.
  static void Run(const HString& page, const HProperties& variables);

  // The value of a page name for code that a page called: a variable, a request argument (also a
  // date merged from its split fields), a property of the system object. Objects count as no
  // value. Works also when no page runs.
  static HValue GetValue(const char* name);

  // File, line and reason of the last page's failure, such as "vsDL.html:12"; empty when it went
  // well.
  static HString GetErrorText();
};

// Makes the page server run its pages through HScript; once, at start-up.
void RegisterScriptEngine();
