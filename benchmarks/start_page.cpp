// How long a phone waits for the program: whole processes, as the web server starts them. The start
// page of a logged-in user stands beside an empty process with the same libraries, and beside PHP
// with a page that reads one row (packages php-cgi and php-sqlite3).
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <spawn.h>
#include <sqlite3.h>
#include <sys/wait.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include "platform/environment.h"

namespace fs = std::filesystem;

namespace {

using Texts = std::vector<std::string>;

const fs::path kBuild = fs::path(platform::ProgramDirectory()).parent_path();
const fs::path kFiles = fs::temp_directory_path() / ("start-page-" + std::to_string(getpid()));

std::vector<char*> MakePointers(Texts& texts) {
  std::vector<char*> pointers;
  for (std::string& text : texts) pointers.push_back(text.data());
  pointers.push_back(nullptr);
  return pointers;
}

// Runs a program to its end; false when it fails.
bool Run(Texts words, Texts environment, const fs::path& input, const fs::path& output) {
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_addopen(&actions, 0, input.c_str(), O_RDONLY, 0);
  posix_spawn_file_actions_addopen(&actions, 1, output.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
  pid_t id = 0;
  int status = 1;
  if (posix_spawnp(&id, words[0].c_str(), &actions, nullptr, MakePointers(words).data(),
                   MakePointers(environment).data()) == 0) {
    waitpid(id, &status, 0);
  }
  posix_spawn_file_actions_destroy(&actions);
  return status == 0;
}

Texts MakeRequest(const std::string& method, const std::string& query, size_t length = 0) {
  return {"X_TARVEX_PLEXON_USER_DIR=" + (kFiles / "site").string(),
          "REQUEST_METHOD=" + method,
          "QUERY_STRING=" + query,
          "CONTENT_TYPE=application/x-www-form-urlencoded",
          "CONTENT_LENGTH=" + std::to_string(length),
          "HTTP_HOST=phone.example",
          "SCRIPT_NAME=/mobigate.exe",
          "HTTP_USER_AGENT=DoCoMo/2.0 P903i(c100;TB;W24H12)"};
}

std::string Read(const fs::path& path) {
  std::ostringstream text;
  text << std::ifstream(path, std::ios::binary).rdbuf();
  return text.str();
}

// An installation of 200 users; answers the session of one who has logged in.
std::string LogIn() {
  fs::create_directories(kFiles);
  std::atexit([] { fs::remove_all(kFiles); });
  std::ofstream users(kFiles / "users");
  for (int i = 0; i < 200; ++i)
    users << "User " << i << "\tuser" << i << "\tsecret\tGroup " << i % 9 << "\n";
  users.close();
  Run({kBuild / "newinstall", kFiles / "site"}, {}, kFiles / "users", "/dev/null");

  const std::string form = "p=Login&r=Plexon&_Login=1&_Name=user150&Password=secret";
  std::ofstream(kFiles / "form") << form;
  Run({kBuild / "mobigate"}, MakeRequest("POST", "", form.size()), kFiles / "form",
      kFiles / "answer");
  const std::string answer = Read(kFiles / "answer");
  const size_t session = answer.find("?a=");
  return session == std::string::npos ? "" : answer.substr(session + 1, 42);
}

void Measure(benchmark::State& state, const Texts& words, const Texts& environment,
             const std::string& expected) {
  const fs::path answer = kFiles / "answer";
  if (!Run(words, environment, "/dev/null", answer) ||
      Read(answer).find(expected) == std::string::npos) {
    state.SkipWithError("no such answer");
    return;
  }
  for (auto _ : state) Run(words, environment, "/dev/null", "/dev/null");
}

void EmptyProcess(benchmark::State& state) {
  Measure(state, {kBuild / "mobigate", "-v"}, {}, "10841");
}

void StartPage(benchmark::State& state) {
  static const std::string session = LogIn();
  Measure(state, {kBuild / "mobigate"}, MakeRequest("GET", session), "User 150");
}

void PhpPage(benchmark::State& state) {
  const std::string store = kFiles / "rows.db", page = kFiles / "page.php";
  sqlite3* rows = nullptr;
  sqlite3_open(store.c_str(), &rows);
  sqlite3_exec(rows,
               "CREATE TABLE IF NOT EXISTS users (id INTEGER PRIMARY KEY, name TEXT);"
               "INSERT OR IGNORE INTO users VALUES (150, 'User 150')",
               nullptr, nullptr, nullptr);
  sqlite3_close(rows);
  std::ofstream(page) << R"php(<?php
$store = new SQLite3(__DIR__ . '/rows.db', SQLITE3_OPEN_READONLY);
$name = $store->querySingle('SELECT name FROM users WHERE id = 150');
?><html><body><b><?= htmlspecialchars($name) ?></b></body></html>
)php";
  Measure(state, {"/usr/bin/php-cgi"},
          {"REDIRECT_STATUS=1", "REQUEST_METHOD=GET", "SCRIPT_FILENAME=" + page},
          "<b>User 150</b>");
}

BENCHMARK(StartPage)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(EmptyProcess)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(PhpPage)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
