#pragma once

#include "foundation/text/string.h"

class HSession;

// Whose session a request may have.
//
// Addresses go from hand to hand with the id of a session in them, and phones tell them to other
// sites. So once a phone has sent the cookie of its session back, an address that names this
// session counts only together with the cookie of a session of the same user. Two tabs can have
// two.

// The cookie that carries the id beside the address.
inline constexpr char kSessionCookie[] = "QXSESSID";

// Whether the visitor who names the session in an address may have it.
bool IsVisitorsOwn(HSession& session);
// Whether the phone of this request keeps no cookies, so that whoever knows the address of one of
// its pages is its user.
bool IsSessionInAddressOnly();
// Whether there is a session of that id that has not expired.
bool IsLivingSession(const HString& id);
