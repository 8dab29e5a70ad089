#pragma once

#include <cstdint>

// The older product either had users of its own or was connected to a groupware and used that
// one's. This, and the age of the groupware that takes its data in, decides what becomes of users
// and ids.
enum class ConnectionMode : int32_t {
  // It was connected, and comes into a new groupware. That loses its users and groups, and the ids
  // in the libraries name nobody.
  kJoinsNewGroupware = 1,
  // It had its own users, who replace those of a new groupware. The ids stay right.
  kBringsUsers = 2,
  // It was connected to this very groupware. The ids stay right.
  kSharesUsers = 3,
  // It was connected to another groupware than this older one. The ids name nobody.
  kJoinsOtherGroupware = 4,
  // It had its own users beside those of this older groupware. Ids are mapped (id_mapping.h).
  kMatchesUsers = 5,
};

// Decided at the first call and kept, because the conversion removes what it is read from.
ConnectionMode GetConnectionMode();

namespace dbapp {

// Of the catalogue: whether the older product was connected, and the directory of that groupware.
inline constexpr char kIsConnectedKey[] = "ConnectPlexon";
inline constexpr char kConnectedDirectoryKey[] = "ConnectDir";

}  // namespace dbapp
