#pragma once

#include <cstdint>

#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"

// Whose mails a database application takes in as records: a user ("UID"), or everybody whose
// address contains a text ("Address").
//
// `users` is the table of users by id; without it no user is admitted.
class HDBMailRecordAdmitted : public HTarget {
 public:
  static constexpr char kClassName[] = "DBMailRecordAdmitted";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }

  virtual bool AdmitsAddress(const char* address, HCollection* users);
};

class HDBMailRecordAdmittedList : public HContainerList {
 public:
  static constexpr char kClassName[] = "DBMailRecordAdmittedList";

  using HContainerList::HContainerList;
  const char* GetClassName() const override { return kClassName; }

  virtual bool AdmitsAnyAddress(const char* address, HCollection* users);

  // These answer the entry, which may be there already. A user who does not exist throws
  // kErrorObjectMissing, one without a mail address kErrorSenderWithoutAddress, an empty address
  // kErrorEmptySenderAddress.
  HDBMailRecordAdmitted* AddUser(uint32_t user_id, HCollection* users);
  HDBMailRecordAdmitted* AddAddress(const char* address);
  void RemoveUsers();

 private:
  HDBMailRecordAdmitted* AddEntry(const char* property, const HValue& value);
};
