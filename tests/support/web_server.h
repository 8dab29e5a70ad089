#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <string>

#include "local_servers.h"
#include "temp_directory.h"

// A real web server on this machine, for as long as it lives, that starts a program for each
// request to "/mobigate.exe".
class WebServer {
 public:
  WebServer(const std::string& program, const std::map<std::string, std::string>& environment) {
    directory_.Write("www/.keep", "");
    std::filesystem::create_symlink(program, directory_ / "www/mobigate.exe");
    std::string variables;
    for (const auto& [name, value] : environment) {
      variables += "\"" + name + "\" => \"" + value + "\", ";
    }
    const std::string configuration =
        directory_.Write("lighttpd.conf",
                         "server.modules = (\"mod_setenv\", \"mod_cgi\")\n"
                         "server.bind = \"127.0.0.1\"\nserver.port = " +
                             port_.ToString() + "\nserver.document-root = \"" + directory_ / "www" +
                             "\"\nserver.upload-dirs = (\"" + directory_ / "" +
                             "\")\nserver.errorlog = \"" + directory_ / "error.log" +
                             "\"\ncgi.assign = (\".exe\" => \"\")\n"
                             "setenv.set-environment = (" +
                             variables + ")\n");
    process_ = StartServer({"/usr/sbin/lighttpd", "-D", "-f", configuration});
    WaitForServer(port_);
  }

  std::string GetAddress(const std::string& query) const {
    return "http://127.0.0.1:" + port_.ToString() + "/mobigate.exe?" + query;
  }

 private:
  const TempDirectory directory_;
  const ReservedPort port_;
  std::unique_ptr<platform::Process> process_;
};

// The page at an address as a real browser has it when all its scripts have run, and those of the
// pages that they led to.
inline std::string LoadInBrowser(const std::string& address) {
  const TempDirectory profile;
  return RunProgram({"chromium-headless-shell", "--no-sandbox", "--disable-gpu",
                     "--disable-dev-shm-usage", "--log-level=3", "--user-data-dir=" + profile / "",
                     "--virtual-time-budget=20000", "--dump-dom", address});
}
