// An installation on its way through the conversion, and the files of the older product beside it.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "support/installation.h"

class HObject;

namespace older {

// How the older product stood to the groupware. The numbers are the connection modes.
enum class Connection {
  kSharedWithNewer = 1,  // it used another's users, and the groupware here is of version 9 or later
  kAloneInNewer = 2,     // it had its own users, who become those of such a groupware
  kShared = 3,           // it used the users of this older groupware
  kSharedElsewhere = 4,  // it used those of an older groupware in another directory
  kAlone = 5,            // it had its own users beside those of this older groupware
};

// A user or a group of the older product.
struct Member {
  uint32_t id = 0;
  std::string name = {};  // a user's account, which may be empty
  bool is_group = false;
};

// What the program did.
struct Conversion {
  int exit_code = 0;
  std::string output;
};

// Only "boss" edits libraries; taro is in Sales and Board, hanako in Board, jiro in no group. Their
// mail addresses are "NAME@example.com". The clock stands still.
class Site : public Installation {
 public:
  Site();

  // As one request of "boss".
  template <class Work>
  auto Edit(Work work) const {
    return Post("boss", work);
  }

  // Stores what the mode is told by.
  void Connect(Connection connection) const;
  // Makes "dbuser.odbx" with these users and groups, whose ids are above 3 and all different.
  void WriteUserStore(std::vector<Member> members) const;
  // Makes "dbuser.odbx" of the present users and groups, whom a stranger replaces.
  void MoveUsersToOwnStore() const;
  // Makes "users/ID.odbx", and has its "Profile" filled.
  void WriteProfile(uint32_t older_id, const std::function<void(HObject&)>& fill) const;
  bool HasDataFile(const std::string& name) const;

  // Runs the real program. What it makes, if anything, takes the place of this installation.
  Conversion Convert() const;
  // The same where nothing may be broken.
  void ConvertSoundly() const;

  const uint32_t boss = GetUserId("boss");
  const uint32_t taro = GetUserId("taro");
  const uint32_t hanako = GetUserId("hanako");
  const uint32_t jiro = GetUserId("jiro");
  const uint32_t sales = GetGroupId("Sales");
  const uint32_t board = GetGroupId("Board");

 private:
  std::string GetDataPath(const std::string& name) const { return GetPath() + "xn5/data/" + name; }
  // Opens or makes a store of the data directory, and commits what the work does to its root.
  void WriteStore(const std::string& name, const std::function<void(HObject&)>& work) const;
};

}  // namespace older
