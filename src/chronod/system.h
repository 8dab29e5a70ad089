#pragma once

// What the service has to do with the system around it: where it stands, the names it is known by,
// and the commands it runs.

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/process.h"

class IniFile;

namespace XN_System {

// The directory of the program and of its configuration, with a "/" at the end.
std::string getDir();
std::string getIniPath();  // of "chronod.ini"

// A path of the configuration: a relative one begins at the program's directory.
std::string makeAbsolute(const std::string& path);

// The same for "basedir", which stays empty when the configuration has none.
std::string getBaseDirectory(const IniFile& configuration);

// The names in a directory that end with the suffix, in order. An unreadable directory has none
// and is logged.
std::vector<std::string> getFiles(const std::string& directory, const std::string& suffix);

// What the configuration calls this installation; nothing when it doesn't.
std::optional<std::string> getApplicationName();

// The name that the service has beside those of other installations on the computer.
inline constexpr const char* kServiceName = "Tarvex_Scheduling_Service";
std::optional<std::string> getServiceName();

// Waits for the end of a command and collects what it writes. True when it has succeeded; other
// ends are logged. A command that takes longer than the time (in seconds; 0 is no limit), or is at
// work when the service stops, is ended with all the processes that it has started.
bool executeProcess(platform::Process& process, std::int32_t timeout,
                    const platform::SignalWatch& stop, std::string& output);

}  // namespace XN_System

// The words of an event's argument text. White space parts them; between single quotes and after a
// backslash it doesn't. An empty word ends the text, and so does white space at its beginning.
std::vector<std::string> SplitArguments(const std::string& text);
