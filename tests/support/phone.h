#pragma once

#include <map>
#include <string>
#include <vector>

#include "support/installation.h"
#include "support/program.h"

struct Answer {
  int status = 200;
  // The code that the error page tells; 0 on every other page.
  int error = 0;
  std::multimap<std::string, std::string> head;
  // The body as it was sent, and as UTF-8.
  std::string bytes;
  std::string page;

  std::string GetHead(const std::string& name) const;
  bool Shows(const std::string& text) const { return page.find(text) != std::string::npos; }
};
Answer ReadAnswer(const std::string& text);

// A text as the value of an argument.
std::string Encode(const std::string& text);

struct SentFile {
  std::string field;
  std::string name;  // without one, the bytes are the text of the field
  std::string bytes;
};

// A phone with its browser, served by the real program: it keeps cookies, follows redirects, and
// takes the session from the links or forms of the last page.
class Phone {
 public:
  explicit Phone(const Installation& installation, std::string user_agent = "")
      : installation_(&installation), user_agent_(std::move(user_agent)) {}

  // The query of an address, without the session.
  Answer Get(const std::string& query = "");
  Answer Post(const std::string& form);
  Answer Upload(const std::string& form, const std::vector<SentFile>& files);
  Answer LogIn(const std::string& account, const std::string& password);
  // With the password that test users and those of the sample data have.
  Answer LogIn(const std::string& account) { return LogIn(account, "demo-" + account); }

  // Does not wait for the answer, and changes nothing here. The words of another program, such as a
  // debugger, may go before those of ours.
  RunningProgram Start(const std::string& method, const std::string& values,
                       std::vector<std::string> words = {}) const;
  // As the web server gets it: no redirect is followed.
  Answer Send(const std::string& method, const std::string& values);

  std::map<std::string, std::string> cookies;
  std::map<std::string, int64_t> cookie_ends;  // of those that outlive the browser
  std::string session;

 private:
  std::map<std::string, std::string> MakeEnvironment(const std::string& method) const;
  std::string AddSession(const std::string& values) const;
  Answer Receive(RunningProgram program);
  Answer Follow(Answer answer);

  const Installation* installation_;
  std::string user_agent_;
};
