#pragma once

#include <functional>
#include <string>

#include "../server/request_process.h"
#include "objectdb/stores/database_manager.h"
#include "system/data_system.h"

// The system object with the simplest rules: users log in with the name that the argument "_Name"
// tells, and may not when their property "Forbidden" is set.
class TestSystem : public HQXDataSystem {
 public:
  uint32_t GetLoginFormUserID() override;
  void CheckLoginAllowed(HTarget& user) override;
};

inline HQXDataSystem& System() { return HQXDataSystem::GetInstance(); }

inline constexpr int32_t kRead = HDatabaseEntry::kRead;
inline constexpr int32_t kWrite = HDatabaseEntry::kWrite;

// A form that logs in.
inline constexpr char kAnn[] = "_Login=1&_Name=Ann&Password=secret";

// What a request does as its page, and answers as the page's text.
using Page = std::function<HString()>;

// An installation whose main store holds the users "Ann" and "Bob" with the password "secret".
class BareInstallation : public UserDirectory {
 public:
  BareInstallation();

  // Serves a request whose page does that. The page "Login" says "please log in", that of errors
  // "error" and the number.
  std::string Serve(const Request& request, const Page& page) const {
    return Start(request, page).Wait();
  }
  RequestProcess Start(const Request& request, const Page& page) const;
  // The same from the command line, and without a head.
  std::string Run(const Page& page) const { return Serve({.method = ""}, page); }
};

// Somebody who asks for pages and keeps his cookies meanwhile.
class Browser {
 public:
  explicit Browser(const BareInstallation& installation) : installation_(installation) {}

  // These answer the page's text.
  std::string Get(const Page& page, const std::string& query = "") {
    return Ask({.query = query}, page);
  }
  std::string Post(const std::string& form, const Page& page, const std::string& query = "") {
    return Ask({.method = "POST", .query = query, .body = form}, page);
  }
  // The head of the last answer.
  const std::string& GetHead() const { return head_; }

 private:
  std::string Ask(Request request, const Page& page);

  const BareInstallation& installation_;
  std::map<std::string, std::string> cookies_;
  std::string head_;
};

// For pages: the user of that name, or null.
HTarget* FindUser(const HString& name);

// A page that tells who is logged in.
HString WhoAmI();
