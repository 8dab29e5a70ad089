#include "server/visitor.h"

#include <memory>

#include "foundation/text/scramble.h"
#include "objectdb/model/target.h"
#include "server/cookies.h"
#include "server/system.h"

namespace {

// What a session remembers: the cookie that its phone has sent with it.
constexpr const char* kKnownCookie = "_Cookie";

// Who is logged in, and by which password. Each log-in scrambles that in a way of its own.
HString ReadLogin(HSession& session) {
  HString login;
  UnscrambleText(login, session.GetValues().GetProperty("_Login").GetString());
  return login;
}

}  // namespace

bool IsVisitorsOwn(HSession& session) {
  HTarget& values = session.GetValues();
  const HString known = values.GetProperty(kKnownCookie).GetString();
  HString cookie;
  if (!GetCookieValue(kSessionCookie, cookie)) return known.IsEmpty();
  if (cookie == known) return true;
  if (cookie != session.GetId()) {
    const std::unique_ptr<HSession> other = HSession::Open(cookie);
    if (!other) return known.IsEmpty();
    if (ReadLogin(*other) != ReadLogin(session)) return false;
  }
  values.SetProperty(kKnownCookie, cookie);
  return true;
}

bool IsSessionInAddressOnly() {
  HString cookie;
  return GetCurrentSystem().GetSession() && !GetCookieValue(kSessionCookie, cookie);
}
