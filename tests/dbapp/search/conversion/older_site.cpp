/*
 * Sets up an installation of the groupware with the data of an older product beside it, and runs
 * the conversion program on it. The constructor makes the users and their mail addresses, Connect
 * stores the marks that tell the connection mode, and the writing methods lay down stores in the
 * same data directory. Convert then puts the converted files in the place of the originals, so
 * that later requests see the result. MoveUsersToOwnStore takes "boss" out of the groupware, so
 * his requests must come before it or after the conversion.
 */
#include "older_site.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "dbapp/core/library.h"
#include "objectdb/stores/sqlite_database.h"
#include "older_objects.h"
#include "server/stored.h"
#include "server/system.h"
#include "support/program.h"

namespace fs = std::filesystem;

namespace older {

Site::Site() : Installation(ListUsers({"boss", "taro Sales Board", "hanako Board", "jiro"})) {
  SetTime({2010, 5, 10, 9, 0});
  Edit([] {
    for (HObject* user : Members(GetUsersObject())) {
      user->SetProperty("Mail", user->GetProperty("Account").GetString() + "@example.com");
    }
  });
}

void Site::Connect(Connection connection) const {
  using enum Connection;
  // Two marks tell most modes apart: kAloneInNewer stores 9000 and 0, kShared 8100 and 1.
  // kSharedElsewhere differs from kShared only by the directory.
  const bool is_newer = connection == kSharedWithNewer || connection == kAloneInNewer;
  const bool is_alone = connection == kAloneInNewer || connection == kAlone;
  Edit([&] {
    Put(GetCurrentSystem(), "Config", {{"Ver", is_newer ? 9000 : 8100}});
    Put(GetDBStore(), "",
        {{"ConnectPlexon", is_alone ? 0 : 1},
         {"ConnectDir", connection == kSharedElsewhere ? "C:/elsewhere" : ""}});
  });
}

void Site::WriteStore(const std::string& name, const std::function<void(HObject&)>& work) const {
  const HString path(GetDataPath(name));
  fs::create_directories(fs::path(path.GetText()).parent_path());
  Job([&] {
    HSQLiteDatabase store;
    // An existing store is opened and added to. MoveUsersToOwnStore depends on this, as it copies
    // the file before it edits it.
    const bool is_open = HasDataFile(name) ? store.Open(path, HDatabase::kReadWrite)
                                           : store.Create(path, HDatabase::kReadWrite);
    if (!is_open) throw std::runtime_error(name + " does not open");
    work(*store.GetRoot());
    if (!store.Commit() || !store.Close()) throw std::runtime_error(name + " is not written");
  });
}

void Site::WriteUserStore(std::vector<Member> members) const {
  // The loop below adds and drops entries until one reaches the wanted id, and ids only rise. If 9
  // came before 5, the next entry would get 10 and none with the id 5 would be found. Users and
  // groups draw on the same ids, so they are sorted together.
  std::ranges::sort(members, {}, &Member::id);
  WriteStore("dbuser.odbx", [&](HObject& root) {
    HObject& users = Put(root, "Users", {}, "List");
    HObject& groups = Put(root, "Groups", {}, "List");
    for (const Member& member : members) {
      HObject& list = member.is_group ? groups : users;
      // A store hands out its ids in order, and none twice.
      while (Append(list).GetOID() < member.id) AsCollection(&list)->RemoveTail();
      HObject& entry = Require(FindMember<HObject>(&list, member.id));
      entry.SetProperty("Name", member.is_group ? member.name.c_str() : "A name of his own");
      if (!member.is_group) entry.SetProperty("Account", member.name.c_str());
    }
  });
}

void Site::MoveUsersToOwnStore() const {
  // Throws if the target exists, so this cannot follow WriteUserStore.
  fs::copy_file(GetDataPath("plexon.odbx"), GetDataPath("dbuser.odbx"));
  WriteStore("dbuser.odbx", [](HObject& root) {
    for (const char* name : {"Plexon", "Config", "Facilities", "FacilityGroups", "Bookmark"}) {
      root.RemoveObject(name);
    }
    Put(root, "DBUser");
    for (HObject* user : Members(root.GetObject("Users"))) {
      user->SetPropertyDate("PasswordChangeDate", {2009, 4, 1});
    }
  });
  WriteStore("plexon.odbx", [](HObject& root) {
    for (const char* list : {"Users", "Groups"}) AsCollection(root.GetObject(list))->RemoveAll();
    Append(*root.GetObject("Users"), {{"Name", "stranger"}, {"Account", "stranger"}});
  });
}

void Site::WriteProfile(uint32_t older_id, const std::function<void(HObject&)>& fill) const {
  WriteStore("users/" + std::to_string(older_id) + ".odbx",
             [&](HObject& root) { fill(Put(root, "Profile")); });
}

bool Site::HasDataFile(const std::string& name) const { return fs::exists(GetDataPath(name)); }

Conversion Site::Convert() const {
  // The path ends in a slash, which the first parent_path takes off: "/a/site/" gives "/a/site",
  // and the result goes to "/a/converted" beside it.
  const fs::path path = fs::path(GetPath()).parent_path();
  const fs::path converted = path.parent_path() / "converted";
  RunningProgram program({GetProgram("convertinstall"), path, converted}, {}, "");
  std::string output = program.Wait();
  if (fs::exists(converted)) {
    fs::remove_all(path);
    fs::rename(converted, path);
  }
  return {program.GetExitCode(), std::move(output)};
}

void Site::ConvertSoundly() const {
  const Conversion conversion = Convert();
  EXPECT_EQ(conversion.exit_code, 0) << conversion.output;
}

}  // namespace older
