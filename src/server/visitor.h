#pragma once

#include "foundation/text/string.h"

class HSession;

// Whose session a request may have.
//
// Addresses go from hand to hand with the id of a session in them, and phones tell them to other
// sites. So the phone that a session is made for also gets a key, which no address shows. Once it
// has sent that back, the id counts only together with the key of a session of the same user. Two
// tabs can have two. Before, it counts for whoever keeps no cookies of another user or session:
// phones that drop cookies never send a key. Where the phone has sent a log-in token, it does not
// count for somebody without any: the phone has logged out since, in another tab.

// The cookie that carries the id beside the address, and the one with the key.
inline constexpr char kSessionCookie[] = "QXSESSID";
inline constexpr char kKeyCookie[] = "QXSESSKEY";

// Gives the visitor both cookies of a new session.
void GiveSessionCookies(HSession& session);
// Takes both away.
void DeleteSessionCookies();
// Whether the visitor who names the session may have it.
bool IsVisitorsOwn(HSession& session);
// Whether the phone of this session keeps no cookies, so that whoever knows the address of one of
// its pages is its user. Not without a session.
bool IsSessionInAddressOnly(const HSession* session);
