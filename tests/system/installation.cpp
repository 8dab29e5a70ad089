/*
 * Builds a small installation and serves requests to it, each with a page that the test supplies
 * as a function. The store is made by such a page too, so that it is written under a TestSystem.
 * Browser stands on top: it sends its cookies with each request and takes new ones from the head
 * of the answer.
 */
#include "installation.h"

#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/sqlite_database.h"
#include "server/named_objects.h"
#include "server/response.h"

namespace {

void Say(const HString& text) {
  WriteResponseHead("text/html");
  WriteOutput(text.View());
}

// Runs as a page, where the current system is a TestSystem; with another one the cast throws. The
// constructor below accepts no answer but "made".
HString MakeMainStore() {
  TestSystem& system = dynamic_cast<TestSystem&>(GetCurrentSystem());
  HSQLiteDatabase store;
  system.CreateDatabaseFile(store, "Plexon");
  for (const char* name : {"Plexon", "Config"}) {
    store.SetNamedObject(store.NewObject<HTarget>(), name);
  }
  for (const char* name : {"Users", "Groups"}) {
    store.SetNamedObject(store.NewObject<HContainerList>(), name);
  }
  for (const char* name : {"Ann", "Bob"}) {
    HTarget* user = store.NewObject<HTarget>();
    AsCollection(store.GetNamedObject("Users"))->Add(user);
    user->SetProperty("Name", name);
    HString hash;
    system.HashPassword("secret", hash);
    system.SetPasswordHash(*user, hash);
  }
  return store.Commit() && store.Close() ? "made" : "failed";
}

}  // namespace

// Answers 0 when no user has the name.
uint32_t TestSystem::GetLoginFormUserID() {
  const HString name = HCGIArgs::GetInstance().GetValue("_Name").GetString();
  HTarget* user = ::FindUser(name);
  return user ? user->GetOID() : 0;
}

// What the property holds does not matter, as long as it is not empty.
void TestSystem::CheckLoginAllowed(HTarget& user) {
  if (!user.GetProperty("Forbidden").IsEmpty()) throw HSmartException(16509);
}

BareInstallation::BareInstallation() {
  if (Run(MakeMainStore) != "made") throw std::runtime_error("no installation");
}

RequestProcess BareInstallation::Start(const Request& request, const Page& page) const {
  return RequestProcess::Start<TestSystem>(
      *this, request,
      {
          {"i", [page](const HProperties&) { Say(page()); }},
          {"Login", [](const HProperties&) { Say("please log in"); }},
          {"er",
           [](const HProperties& values) {
             Say("error " + std::string(values.GetValue("ErrorCode").GetString().View()));
           }},
      });
}

std::string Browser::Ask(Request request, const Page& page) {
  std::string& sent = request.variables["HTTP_COOKIE"];
  // Cookies a=1 and b=2 are sent as "a=1; b=2; ".
  for (const auto& [name, value] : cookies_) sent += name + "=" + value + "; ";
  const std::string answer = installation_.Serve(request, page);
  const size_t end = answer.find("\r\n\r\n");
  if (end == std::string::npos) return answer;
  // Two characters more keep the line end of the last header. An answer without a blank line is
  // returned whole, and the former head stays.
  head_ = answer.substr(0, end + 2);

  constexpr std::string_view kSetCookie = "Set-Cookie: ";
  for (size_t line = 0; (line = head_.find(kSetCookie, line)) != std::string::npos;) {
    line += kSetCookie.size();
    const size_t equals = head_.find('=', line);
    // In "Set-Cookie: id=ab; path=/" the value runs from behind the equals sign to the semicolon,
    // which gives "ab"; without attributes it ends at the line end. Attributes are ignored, so a
    // cookie stays until its name is set again.
    const std::string value =
        head_.substr(equals + 1, head_.find_first_of(";\r", equals) - equals - 1);
    cookies_[head_.substr(line, equals - line)] = value;
  }
  return answer.substr(end + 4);
}

HTarget* FindUser(const HString& name) {
  return AsTarget(FindCollectionItemByName(AsCollection(GetUsersObject()), name));
}

HString WhoAmI() {
  HTarget* user = GetCurrentLoginUser();
  return user ? user->GetProperty("Name").GetString() : HString("nobody");
}
