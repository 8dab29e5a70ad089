#pragma once

#include <string>
#include <vector>

#include "company.h"
#include "support/local_servers.h"
#include "support/phone.h"

// A file of the source tree, by its path from the top.
std::string GetSourceFile(const std::string& name);

// The web server, chronod and the mail servers of a company, on the loopback, while this lives.
class Servers {
 public:
  explicit Servers(const Company& company);
  ~Servers();

  // Waits until just before a full minute, at which chronod then begins to fetch everybody's mail.
  void StartJobs();

  // One request through the web server. The values are a query or a form, with the session.
  Answer Ask(const std::string& method, const std::string& values) const;
  // The processes that serve a request at this moment.
  std::vector<int> ListRequestProcesses() const;

 private:
  void Start(std::vector<std::string> words);

  ReservedPort http_, pop3_, smtp_;
  std::string site_;
  int web_server_id_ = 0;
  std::vector<RunningProgram> programs_;
};
