#pragma once

#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"

// What only the desktop makes and reads: agents, the portlets of libraries, and links to libraries.
// They are known here so that a store that holds one can be loaded and converted with all that was
// stored in it.

class HAgent : public HTarget {
 public:
  static constexpr char kClassName[] = "Agent";
  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
};

class HDBWexPortlet : public HTarget {
 public:
  static constexpr char kClassName[] = "DBPortlet";
  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
};

class HDBWexPortlets : public HContainerList {
 public:
  static constexpr char kClassName[] = "DBWexPortlets";
  using HContainerList::HContainerList;
  const char* GetClassName() const override { return kClassName; }
};

class HDBAppLink : public HTarget {
 public:
  // The one stored name that keeps its "H".
  static constexpr char kClassName[] = "HDBAppLink";
  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
};

class HDBAppLinks : public HContainerList {
 public:
  static constexpr char kClassName[] = "DBAppLinks";
  using HContainerList::HContainerList;
  const char* GetClassName() const override { return kClassName; }
};
