#pragma once

#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"

// Everybody who can log in, and the groups they belong to. Both lie in the main store, in the
// tables "Users" and "Groups", and are known everywhere by their ids. A user's "Groups" and a
// group's "Users" are the two ends of one relation.

class HUser : public HTarget {
 public:
  static constexpr char kClassName[] = "User";
  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
  // Also "MailAccount", the part of "Mail" before its first "@".
  HValue GetProperty(const char* name) override;
};

class HGroup : public HTarget {
 public:
  static constexpr char kClassName[] = "Group";
  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
};

class HUsers : public HContainerList {
 public:
  static constexpr char kClassName[] = "Users";
  using HContainerList::HContainerList;
  const char* GetClassName() const override { return kClassName; }
};

class HGroups : public HContainerList {
 public:
  static constexpr char kClassName[] = "Groups";
  using HContainerList::HContainerList;
  const char* GetClassName() const override { return kClassName; }
};

// Whether notification mail goes to the address of the user's phone.
bool IsNotifySmart(HObject& user);
void SetNotifySmart(HObject& user, bool notify);

// The persistent classes of this folder.
void RegisterCommonClasses();
