#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "foundation/text/string.h"
#include "foundation/values/lists.h"
#include "foundation/values/value.h"

class HObject;
class HProperties;
class HTarget;
class HUserSearch;
struct HFileItem;

// Creates, changes and deletes users and groups. Whoever calls it has asked the right to do so.
//
// An id that names no user or group is kErrorObjectMissing, a link that the store refuses
// kErrorInternal, a blank name kErrorBlankText; a reading that is none is kErrorNotAReading, a web
// address that no link may have kErrorLinkScheme. An operation that raises may have changed the
// object already: the failed request drops that.
namespace UserLogic {

struct UserProfile {
  HString name = {};
  HString account = {};
  HString reading = {};
  HString mail = {};
  HString url = {};
  HString tel = {};
  // Both empty, or the placeholders of a form, leave the password as it is.
  HString password = {};
  HString retype = {};
};

// All that the administration's form says about a user.
struct UserForm {
  UserProfile profile;
  uint32_t top_group = 0;
  std::vector<uint32_t> groups = {};
  // Refuses an account that another user has.
  bool check_account = false;
  // An upload, which must live until the commit.
  HFileItem* picture = nullptr;
  bool remove_picture = false;
};

// Answers the new user's id. His account on phones is SmartLogic::SetMobileAccount's business.
uint32_t AddUser(const UserForm& form);
// True when a text of the profile or the password has changed.
bool EditUser(uint32_t user_id, const UserForm& form);
bool DeleteUser(uint32_t user_id);
// True when no user is left.
bool DeleteAllUsers();

// The steps of these. A user without anything, at the end of the table.
HTarget& NewUser(HObject* users);
// True when something has changed. kErrorPasswordRequired for a new user without a password where
// the rules ask for one.
bool SetUserProfile(HTarget& user, const UserProfile& profile);
// kErrorAccountTaken when another user has his account.
void CheckAccountUnique(HObject* users, HTarget& user);
// Takes the upload as his picture or, without one, removes the picture on request. kErrorNotAnImage
// for a file that is no picture.
void SetUserImage(HTarget& user, HFileItem* picture, bool remove = false);
// Makes him a member of exactly these groups; ids that are no group are passed over.
void SetUserGroups(HTarget& user, std::span<const uint32_t> group_ids);
// Chooses the group, or the personal group of his, that he sees first; 0 for none. Answers the id
// that is in force.
uint32_t SetUserTopGroup(HTarget& user, uint32_t group_id);
void SetUserGroupsAndTop(uint32_t user_id, uint32_t top_group, std::span<const uint32_t> group_ids);

// Whether and when he is told of a day's events. A value that is no valid time removes that time.
void SetPushConfig(HTarget& user, bool schedule_of_one_day, const HValue& today,
                   const HValue& tomorrow);

// The first user with exactly that name; 0 for none and for an empty name.
uint32_t FindUserIdByName(const HString& name);

// Appends the user of that id, or the members of the group of that id, unless they are there
// already. Other ids add nothing.
void AddMemberIds(uint32_t id, std::vector<uint32_t>& user_ids);
// The same for each of several ids.
void ExpandMemberIds(std::span<const uint32_t> ids, std::vector<uint32_t>& user_ids);

// The page's one search among users, begun anew over this list. Null for what is no stored list.
HUserSearch* GetUserSearch(HObject* list);

struct GroupProfile {
  HString name = {};
  HString reading = {};
  HString mail = {};
  HString url = {};
  HString tel = {};
  HString fax = {};
};

// These two answer the new group's id.
uint32_t AddGroup(const GroupProfile& profile);
uint32_t AddGroupNamed(const HString& name);
// Also keeps the request's argument "GGFK", if it has one.
void EditGroup(uint32_t group_id, const GroupProfile& profile);
// The same for the name alone.
void RenameGroup(uint32_t group_id, const HString& name);
// A group without anything, at the end of the table.
HTarget& NewGroup(HObject* groups);
void SetGroupProfile(HTarget& group, const GroupProfile& profile);
// Makes exactly these users its members, in this order.
void SetGroupUsers(uint32_t group_id, std::span<const uint32_t> user_ids);
// The group loses its members and its place among the groups, and moves to "DeleteGroups": what
// names it can still tell its name.
void DeleteGroup(uint32_t group_id);
void DeleteAllGroups();

// Changes the group that a row names, or adds one: id, name, reading, mail, web address, telephone,
// fax. Answers 0, or the code of the refusal with nothing changed.
int32_t ImportGroupRow(const HStringList& row);

// The links that a group shares, from the fields that HSystemLogic::SetLinkFields reads.
// kErrorNoRight unless the logged-in user is a member. The first answers the link's id.
uint32_t AddGroupLink(uint32_t group_id, const HProperties& form);
void EditGroupLink(uint32_t group_id, uint32_t link_id, const HProperties& form);

}  // namespace UserLogic
