#include "support/phone.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>

#include "foundation/text/charset.h"
#include "platform/environment.h"

namespace fs = std::filesystem;

namespace {

// The programs lie one directory above the tests.
std::string GetProgram(const std::string& name) {
  return fs::path(platform::ProgramDirectory()).parent_path() / name;
}

std::vector<char*> MakePointers(std::vector<std::string>& texts) {
  std::vector<char*> pointers;
  for (std::string& text : texts) pointers.push_back(text.data());
  pointers.push_back(nullptr);
  return pointers;
}

std::string FindBetween(const std::string& text, const std::string& begin, const std::string& end) {
  const size_t start = text.find(begin);
  if (start == std::string::npos) return "";
  const size_t from = start + begin.size();
  return text.substr(from, std::min(text.find_first_of(end, from), text.size()) - from);
}

}  // namespace

RunningProgram::RunningProgram(const std::vector<std::string>& words,
                               const std::map<std::string, std::string>& environment,
                               const std::string& input) {
  // The input waits in a file, so that nobody has to write while the program runs.
  std::string name = (fs::temp_directory_path() / "input.XXXXXX").string();
  const int body = mkstemp(name.data());
  fs::remove(name);
  int ends[2];
  if (body < 0 || pipe2(ends, O_CLOEXEC) != 0 ||
      write(body, input.data(), input.size()) != static_cast<ssize_t>(input.size())) {
    throw std::runtime_error("no input for the program");
  }
  lseek(body, 0, SEEK_SET);

  std::vector<std::string> arguments = words;
  std::vector<std::string> variables = {"TZ=Asia/Tokyo", "PATH=/usr/bin:/bin"};
  for (const auto& [variable, value] : environment) variables.push_back(variable + "=" + value);
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, body, 0);
  posix_spawn_file_actions_adddup2(&actions, ends[1], 1);
  const int failure = posix_spawn(&id_, arguments[0].c_str(), &actions, nullptr,
                                  MakePointers(arguments).data(), MakePointers(variables).data());
  posix_spawn_file_actions_destroy(&actions);
  close(body);
  close(ends[1]);
  output_ = ends[0];
  if (failure) throw std::runtime_error("cannot start " + words[0]);
}

std::string RunningProgram::Wait() {
  std::string text;
  char block[4096];
  for (ssize_t size; (size = read(output_, block, sizeof block)) > 0;) text.append(block, size);
  close(output_);
  int status = 0;
  waitpid(id_, &status, 0);
  exit_code_ = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
  return text;
}

Installation::Installation(const std::string& users) : path_(directory_ / "site/") {
  RunningProgram program({GetProgram("newinstall"), path_}, {}, users);
  program.Wait();
  if (program.GetExitCode() != 0) throw std::runtime_error("newinstall failed");
}

void Installation::Write(const std::string& name, const std::string& text) const {
  std::ofstream(path_ + name, std::ios::binary) << text;
}

std::string Installation::Read(const std::string& name) const {
  std::ostringstream text;
  text << std::ifstream(path_ + name, std::ios::binary).rdbuf();
  return text.str();
}

size_t Installation::CountFiles(const std::string& directory) const {
  return static_cast<size_t>(std::distance(fs::directory_iterator(path_ + directory), {}));
}

std::string Installation::Run(const std::string& statements) const {
  Write("xn5/page/chronod/job.html", "% System.Access(\"Job\")\n" + statements);
  return RunningProgram({GetProgram("mobigate"), "-x", "p=job", "rw=1"},
                        {{"X_TARVEX_PLEXON_USER_DIR", path_}}, "")
      .Wait();
}

Answer ReadAnswer(const std::string& text) {
  Answer answer;
  const size_t end = text.find("\r\n\r\n");
  std::istringstream head(text.substr(0, end));
  for (std::string line; std::getline(head, line);) {
    if (line.ends_with('\r')) line.pop_back();
    const size_t colon = line.find(": ");
    if (colon != std::string::npos)
      answer.head.emplace(line.substr(0, colon), line.substr(colon + 2));
  }
  const std::string status = answer.GetHead("Status");
  if (!status.empty()) answer.status = std::stoi(status);
  if (end != std::string::npos) answer.page = ShiftJisToUtf8(text.substr(end + 4)).GetText();
  return answer;
}

std::string Answer::GetHead(const std::string& name) const {
  const auto line = head.find(name);
  return line == head.end() ? "" : line->second;
}

RunningProgram Phone::Start(const std::string& method, const std::string& values) const {
  std::string query = values;
  if (!session.empty()) query += (query.empty() ? "a=" : "&a=") + session;
  std::map<std::string, std::string> environment = {
      {"X_TARVEX_PLEXON_USER_DIR", installation_->GetPath()},
      {"REQUEST_METHOD", method},
      {"HTTP_HOST", "phone.example"},
      {"SCRIPT_NAME", "/mobigate.exe"},
  };
  if (!user_agent_.empty()) environment["HTTP_USER_AGENT"] = user_agent_;
  for (const auto& [name, value] : cookies) {
    std::string& line = environment["HTTP_COOKIE"];
    line += (line.empty() ? "" : "; ") + name + "=" + value;
  }
  if (method == "POST") {
    environment["CONTENT_TYPE"] = "application/x-www-form-urlencoded";
    environment["CONTENT_LENGTH"] = std::to_string(query.size());
    return RunningProgram({GetProgram("mobigate")}, environment, query);
  }
  environment["QUERY_STRING"] = query;
  return RunningProgram({GetProgram("mobigate")}, environment, "");
}

Answer Phone::Send(const std::string& method, const std::string& values) {
  const Answer answer = ReadAnswer(Start(method, values).Wait());
  for (auto [line, end] = answer.head.equal_range("Set-Cookie"); line != end; ++line) {
    const std::string& cookie = line->second;
    const size_t equals = cookie.find('=');
    const std::string name = cookie.substr(0, equals);
    cookies[name] = FindBetween(cookie, "=", ";");
    if (cookie.find("1970") != std::string::npos) cookies.erase(name);
  }
  const std::string next = FindBetween(answer.page + answer.GetHead("Location"), "?a=", "&\"");
  if (!next.empty()) session = next;
  return answer;
}

Answer Phone::Follow(Answer answer) {
  for (int i = 0; i < 4 && answer.status == 302; ++i) {
    const std::string address = answer.GetHead("Location");
    session.clear();  // the address carries it
    answer = Send("GET", address.substr(address.find('?') + 1));
  }
  return answer;
}

Answer Phone::Get(const std::string& query) { return Follow(Send("GET", query)); }
Answer Phone::Post(const std::string& form) { return Follow(Send("POST", form)); }

Answer Phone::LogIn(const std::string& account, const std::string& password) {
  session.clear();
  return Post("p=Login&r=Plexon&_Login=1&_Name=" + account + "&Password=" + password);
}
