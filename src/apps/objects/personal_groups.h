#pragma once

#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"

// A group that one user has made for himself, of users and facilities. His groups lie in his child
// "MyGroups".
class HMyGroup : public HTarget {
 public:
  static constexpr char kClassName[] = "MyGroup";
  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
  // Also "IsMyGroup", 1: how pages tell them from other groups.
  HValue GetProperty(const char* name) override;
};

class HMyGroups : public HContainerList {
 public:
  static constexpr char kClassName[] = "MyGroups";
  using HContainerList::HContainerList;
  const char* GetClassName() const override { return kClassName; }
};
