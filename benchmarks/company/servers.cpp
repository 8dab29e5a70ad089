/*
 * Runs the local servers of a company as child processes and plays the browser towards them. The
 * constructor hands the mail ports to the company's site, starts the mail server and then one web
 * server per visitor, and waits for each before it goes on. A visitor's number is his index in
 * http_, which Ask uses to choose the port. ListRequestProcesses looks below the recorded web
 * servers for their children, and the destructor ends whatever was started.
 */
#include "servers.h"

#include <csignal>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "items.h"

namespace fs = std::filesystem;

std::string GetSourceFile(const std::string& name) {
  return fs::canonical(GetProgram("installation")).parent_path() / name;
}

Servers::Servers(const Company& company, int32_t visitors)
    : http_(visitors), site_(company.GetSite().GetPath()) {
  company.GetSite().Post("", [&] { UseMailServers(company.GetThings(), pop3_, smtp_); });

  std::vector<std::string> mail{GetSourceFile("tools/serve-mail"), pop3_.ToString(),
                                smtp_.ToString()};
  // The staff names follow the two ports as further arguments of the mail server.
  for (int32_t number = 0; number < kStaffCount; ++number) mail.push_back(NameStaff(number));
  Start(mail);
  WaitForServer(pop3_);
  for (const ReservedPort& port : http_) {
    Start({GetSourceFile("tools/serve-installation"), site_, port.ToString(), GetProgram("")});
    web_server_ids_.push_back(programs_.back().GetProcessId());
    WaitForServer(port);
  }
}

Servers::~Servers() {
  // All are told to stop before the first is waited for, so that they shut down side by side.
  for (const RunningProgram& program : programs_) kill(program.GetProcessId(), SIGTERM);
  for (RunningProgram& program : programs_) program.Wait();
}

// Polls until second 57 of a minute, which leaves the program about three seconds to start. A call
// at second 58 waits for 59 seconds.
void Servers::StartJobs() {
  while (platform::Now().seconds % 60 != 57) platform::Sleep(100);
  Start({GetSourceFile("tools/serve-jobs"), site_, GetProgram("")});
}

void Servers::Start(std::vector<std::string> words) {
  // The kernel sends SIGTERM to the program when its parent dies, so no server is left behind if
  // the destructor never runs. setpriv replaces itself with the program, which thereby keeps the
  // process id.
  words.insert(words.begin(), {"/usr/bin/setpriv", "--pdeathsig", "TERM"});
  programs_.emplace_back(words, std::map<std::string, std::string>(), "");
}

// HTTP/1.0 without keep-alive lets the end of the connection mark the end of the answer, so the
// loop simply reads until nothing more comes.
Answer Servers::Ask(int32_t visitor, const std::string& method, const std::string& values) const {
  const bool is_post = method == "POST";
  std::string text =
      method + " /mobigate.exe" + (is_post ? "" : "?" + values) +
      " HTTP/1.0\r\nHost: phone.example\r\n"
      "User-Agent: Mozilla/5.0 (Linux; Android 14) Chrome/120.0 Mobile Safari/537.36\r\n";
  if (is_post) {
    text += "Content-Type: application/x-www-form-urlencoded\r\nContent-Length: " +
            std::to_string(values.size()) + "\r\n";
  }
  text += "\r\n" + (is_post ? values : "");

  const int connection = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  const sockaddr_in address = GetLoopbackAddress(http_[visitor]);
  if (connect(connection, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
      write(connection, text.data(), text.size()) != std::ssize(text)) {
    throw std::runtime_error("the web server takes no request");
  }
  text.clear();
  char block[16384];
  for (ssize_t size; (size = read(connection, block, sizeof block)) > 0;) text.append(block, size);
  close(connection);

  Answer answer = ReadAnswer(text);
  // In "HTTP/1.0 200 OK" the three digits start at position 9. An answer without that beginning,
  // such as an empty one, gets status 0.
  answer.status = text.starts_with("HTTP/1.0 ") ? std::stoi(text.substr(9, 3)) : 0;
  return answer;
}

std::vector<int> Servers::ListRequestProcesses() const {
  std::vector<int> ids;
  for (const int server : web_server_ids_) {
    const std::string id = std::to_string(server);
    // The main thread of a process has the id of the process, hence the same number twice in the
    // path. For a server that has ended the file cannot be read and adds no ids.
    std::ifstream children("/proc/" + id + "/task/" + id + "/children");
    ids.insert(ids.end(), std::istream_iterator<int>(children), {});
  }
  return ids;
}
