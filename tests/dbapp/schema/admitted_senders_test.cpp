/*
 * Checks which mail addresses a list of admitted senders lets in. An entry names either a user,
 * whose address is looked up in the list of users, or a part of an address. The list is filled,
 * stored and loaded again before the matching is checked.
 */
#include "dbapp/schema/exchange/admitted_senders.h"

#include <gtest/gtest.h>

#include "objectdb/memory_database.h"

namespace {

TEST(AdmittedSenders, AreUsersByTheirAddressAndOthersByAPartOfIt) {
  MemoryDatabase store;
  RegisterClasses<HDBMailRecordAdmitted, HDBMailRecordAdmittedList>();
  auto* users = store.NewObject<HContainerList>();
  store.GetRoot()->SetObject("Users", users);
  HTarget* ann = store.NewObject<HTarget>();
  users->Add(ann);
  ann->SetPropertyText("Mail", "ann@example.com");
  HTarget* bob = store.NewObject<HTarget>();
  users->Add(bob);

  auto* list =
      static_cast<HDBMailRecordAdmittedList*>(store.CreateObject("DBMailRecordAdmittedList"));
  store.GetRoot()->SetObject("Admitted", list);
  EXPECT_FALSE(list->AdmitsAnyAddress("", users));
  list->Add(store.CreateObject("DBMailRecordAdmitted"));  // names nobody
  // An empty part would be found in every address, so an entry without content has to match none.
  EXPECT_FALSE(list->AdmitsAnyAddress("ann@example.com", users));

  const HDBMailRecordAdmitted* user = list->AddUser(ann->GetOID(), users);
  // Adding the same user again returns the entry that exists. Addresses are trimmed and compared
  // without regard to case, so the count stays at 3 with the blank entry.
  EXPECT_EQ(list->AddUser(ann->GetOID(), users), user);
  const HDBMailRecordAdmitted* partner = list->AddAddress(" @partner.example ");
  EXPECT_EQ(list->AddAddress("@PARTNER.example"), partner);
  EXPECT_EQ(list->GetCount(), 3);
  // Bob exists but has no address; 99 is no user at all, which is a different exception.
  EXPECT_THROW(list->AddUser(bob->GetOID(), users), HQXException);
  EXPECT_THROW(list->AddUser(99, users), HServerException);
  EXPECT_THROW(list->AddAddress(" "), HQXException);

  const uint32_t users_id = users->GetOID();
  list = store.Reload(list);
  users = dynamic_cast<HContainerList*>(store.GetObject(users_id));
  EXPECT_TRUE(list->AdmitsAnyAddress("Ann@Example.com", users));
  // Without the users there is no address to look up, while entries for a part of an address still
  // work.
  EXPECT_FALSE(list->AdmitsAnyAddress("Ann@Example.com", nullptr));
  EXPECT_TRUE(list->AdmitsAnyAddress("carl@partner.example", nullptr));
  // The case matters for a part of an address, unlike for a user's own.
  EXPECT_FALSE(list->AdmitsAnyAddress("carl@PARTNER.example", nullptr));
  list->RemoveUsers();
  EXPECT_FALSE(list->AdmitsAnyAddress("ann@example.com", users));
  EXPECT_EQ(list->GetCount(), 2);
}

}  // namespace
