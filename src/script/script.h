// The runner of page files: literal text with a small language, which reaches everything by name
// from the system object.
//
//   <b>{{ Login.Name }}</b>                  the value as text, safe between tags and in attributes
//   {{= Command.Html(ID) }}                  the value as it is, for methods that answer ready HTML
//   % set Title = "Day " & Day               a line that begins with "%" is a statement and writes
//   % # a comment                            nothing; "%%" writes one "%"
//
//   set Name = value                         a variable, of the running sub or else of the page
//   set Object.Name = value                  a property of an object, or a child for an object
//   remove Object.Name
//   Object.Method(value, ...)                a call for its effect
//   include "inc/_head"                      another page at this place, with the same variables
//   if value / elif value / else / end
//   for Name in list / else / end            "else" is for a list without elements
//   try / else / end                         what shows something that may be away. When a store
//   that
//                                            it reads does not open, nothing of it is written, and
//                                            "else" stands in its place
//   sub Name(Name, ...) / return value / end
//   stop                                     ends the whole page
//
// In rising order, values are made by "or", "and", "not", one comparison (== != < <= > >=), "&" for
// texts, "+" and "-", and paths such as Users[UID].Name, Map[Date][ID] or ["Text" & 5]. No value,
// "" and 0 are false. Names and words ignore the case of letters. Texts know \" \\ \n \r \t.
//
// A name stands for the first of these: System, Login, Today, String and Math; a variable; an
// argument of the request; a date or time that the request sends in fields such as "Name.Year"; a
// property of System; a child of System. Before a "." or "[" only objects count, so that no request
// can replace one. Names that begin with "_" are closed to pages.
#pragma once

#include "foundation/text/string.h"
#include "foundation/values/properties.h"
#include "foundation/values/value.h"

// All of it is static: a process serves one request.
class HScript {
 public:
  HScript() = delete;

  // Finds, compiles and runs a page with these variables; those of an earlier run are forgotten.
  // kErrorPageMissing for a page that is missing or may not be asked for, kErrorInternal for a
  // fault in its text, kErrorObjectMissing for a call on something that is no object. What a page's
  // calls throw passes through unchanged.
  static void Run(const HString& page, const HProperties& variables);

  // The value of a page name for code that a page called: a variable, a request argument (also a
  // date merged from its split fields), a property of the system object, or a path such as
  // "Login.Name". Objects count as no value. Works also when no page runs.
  static HValue GetValue(const char* name);

  // File, line and reason of the last page's failure, such as "vsDL.html:12"; empty when it went
  // well.
  static HString GetErrorText();
};

// Makes the page server run its pages through HScript; once, at start-up.
void RegisterScriptEngine();
