#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>

#include "foundation/text/string.h"
#include "foundation/values/value.h"
#include "server/request.h"

// A request that a program makes of an installation by itself, with C++ in the place of a page:
// how the sample data is entered, and how tests reach the applications. It has no session, and it
// never restarts.
struct LocalRequest {
  // The user directory.
  std::string directory;
  // A POST writes every store that it opens. The others only write what they mark; a command line
  // is denied nothing.
  RequestMethod method = RequestMethod::kPost;
  // Who is logged in; 0 for nobody.
  uint32_t user_id = 0;
  // The moment at which the clock stands meanwhile; 0 for the real time.
  int32_t time_stamp = 0;
};

// Does the work and commits it. What the work throws is passed on, and nothing is stored then. One
// such request follows another; they cannot be nested.
void RunLocalRequest(const LocalRequest& request, const std::function<void()>& work);

// The following serve the work.

// Adds arguments to the request, as a form sends them. A name may come several times.
struct RequestArgument {
  HString name;
  HValue value;
};
void AddArguments(std::initializer_list<RequestArgument> arguments);
// The same from the query of an address: "ID=5&Date=da.2024.5.1&Name=a+b".
void AddArguments(std::string_view query);
// Adds an uploaded file, as if the form's field of that name had carried it.
void AddUpload(const HString& field, const HString& file_name, std::string_view bytes);

// What a page does by `Command.ToDo.Entry(...)`. kErrorObjectMissing for an unknown command.
HValue CallCommand(const char* command, const char* method,
                   std::initializer_list<HValue> arguments = {});
