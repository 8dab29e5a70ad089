#pragma once

#include <string>
#include <vector>

#include "company.h"
#include "support/local_servers.h"
#include "support/phone.h"

// A file of the source tree, by its path from the top.
std::string GetSourceFile(const std::string& name);

// The web servers, chronod and the mail servers of a company, on the loopback, while this lives.
//
// Each visitor has a web server of his own. A single one starts its programs one after the other,
// so that most requests would wait there and few would meet at the stores.
class Servers {
 public:
  Servers(const Company& company, int32_t visitors);
  ~Servers();

  // Waits until just before a full minute, at which chronod then begins to fetch everybody's mail.
  void StartJobs();

  // One request through that visitor's web server. The values are a query or a form, with the
  // session.
  Answer Ask(int32_t visitor, const std::string& method, const std::string& values) const;
  // The processes that serve a request at this moment.
  std::vector<int> ListRequestProcesses() const;

 private:
  void Start(std::vector<std::string> words);

  ReservedPort pop3_, smtp_;
  std::vector<ReservedPort> http_;
  std::string site_;
  std::vector<int> web_server_ids_;
  std::vector<RunningProgram> programs_;
};
