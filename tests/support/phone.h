#pragma once

#include <map>
#include <string>
#include <vector>

#include "support/temp_directory.h"

// An installation of its own, made and served by the real programs.
class Installation {
 public:
  // With users as newinstall reads them.
  explicit Installation(
      const std::string& users = "Taro\ttaro\tsecret-1\tSales\nHana\thana\tsecret-2\n");

  const std::string& GetPath() const { return path_; }
  void Write(const std::string& name, const std::string& text) const;
  std::string Read(const std::string& name) const;
  size_t CountFiles(const std::string& directory) const;
  // Makes a page; "p=NAME" asks for it.
  void WritePage(const std::string& name, const std::string& text) const {
    Write("xn5/page/mobile/" + name + ".html", text);
  }
  // Runs statements as a job that may change the settings and users.
  std::string Run(const std::string& statements) const;

 private:
  TempDirectory directory_;
  std::string path_;
};

// Starts a program and answers all that it wrote.
class RunningProgram {
 public:
  RunningProgram(const std::vector<std::string>& words,
                 const std::map<std::string, std::string>& environment, const std::string& input);
  std::string Wait();
  int GetExitCode() const { return exit_code_; }

 private:
  int id_ = 0;
  int output_ = -1;
  int exit_code_ = -1;
};

struct Answer {
  int status = 200;
  std::multimap<std::string, std::string> head;
  std::string page;

  std::string GetHead(const std::string& name) const;
  bool Shows(const std::string& text) const { return page.find(text) != std::string::npos; }
};
Answer ReadAnswer(const std::string& text);

// A phone with its browser: it keeps cookies, follows redirects, and takes the session from the
// links of the last page.
class Phone {
 public:
  explicit Phone(const Installation& installation, std::string user_agent = "")
      : installation_(&installation), user_agent_(std::move(user_agent)) {}

  // The query of an address, without the session.
  Answer Get(const std::string& query = "");
  Answer Post(const std::string& form);
  Answer LogIn(const std::string& account, const std::string& password);

  // Does not wait for the answer, and changes nothing here.
  RunningProgram Start(const std::string& method, const std::string& values) const;
  // As the web server gets it: no redirect is followed.
  Answer Send(const std::string& method, const std::string& values);

  std::map<std::string, std::string> cookies;
  std::string session;

 private:
  Answer Follow(Answer answer);

  const Installation* installation_;
  std::string user_agent_;
};
