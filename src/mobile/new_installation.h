#pragma once

#include <iosfwd>
#include <string>
#include <vector>

#include "foundation/text/string.h"

// Somebody who can log in on phones from the beginning.
struct FirstUser {
  HString name;
  HString account;
  HString password;
  std::vector<HString> groups;
};

// Reads users, one a line: name, account, password, then any number of groups, separated by tabs.
// std::runtime_error names the line that is no user.
std::vector<FirstUser> ReadFirstUsers(std::istream& lines);

// Makes an installation in a directory, which may exist: the files of the model, the stores, and in
// them the users with their groups. The address is the one that people reach it at; it may be
// empty, but then the system's mails have no links. It appears whole or not at all.
// std::runtime_error when there is one already, or says what else went wrong.
void MakeInstallation(const std::string& directory, const std::string& model,
                      const std::vector<FirstUser>& users, const std::string& address = {});
