#pragma once

#include "objectdb/model/relation.h"

// Short lists whose Add puts an object at its place. An object without a usable key is refused;
// members without one are passed over.

// Persons by "Key", in the order of the indexes; of equal ones, the first that came stays first.
class HAddressPersonList : public HRelationList {
 public:
  static constexpr char kClassName[] = "AddressPersonList";
  using HRelationList::HRelationList;
  const char* GetClassName() const override { return kClassName; }
  bool Add(HObject* person) override;
};

// Companies by "CompanyKey", in the order of values.
class HAddressCompanyList : public HRelationList {
 public:
  static constexpr char kClassName[] = "AddressCompanyList";
  using HRelationList::HRelationList;
  const char* GetClassName() const override { return kClassName; }
  bool Add(HObject* company) override;
};

// Entries by "SetDate", the newest first; within a day, the last that came.
class HAddressDateList : public HContainerList {
 public:
  static constexpr char kClassName[] = "AddressDateList";
  static constexpr char kDate[] = "SetDate";
  using HContainerList::HContainerList;
  const char* GetClassName() const override { return kClassName; }
  bool Add(HObject* entry) override;
};
