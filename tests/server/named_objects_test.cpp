/*
 * Checks in this process, without serving a request, how named objects and relations are found or
 * made in a session's values and how members of a collection are looked up. Each test gets a fresh
 * directory, server, system and session from the fixture. The functions report failure by
 * throwing, so GetErrorOf turns an exception into a code to compare.
 */
#include "server/named_objects.h"

#include <gtest/gtest.h>

#include "foundation/exception.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/relation.h"
#include "objectdb/model/target.h"
#include "request_process.h"
#include "server/thrown.h"

namespace {

// The code of the error that the action ends in; 0 without one.
template <class Action>
int32_t GetErrorOf(const Action& action) {
  try {
    action();
    return 0;
  } catch (...) {
    return GetErrorCode(std::current_exception());
  }
}

class NamedObjectsTest : public testing::Test {
 protected:
  NamedObjectsTest() { RegisterObjectDatabaseClasses(); }

  const UserDirectory directory_;
  // The server reads its path from directory_, so directory_ must be declared, and thus built,
  // before it.
  TestServer server_{directory_.Path()};
  HSystem system_;
  const std::unique_ptr<HSession> session_ = HSession::Create();
};

TEST_F(NamedObjectsTest, WhatIsMissingIsMadeOnlyWithAClass) {
  HTarget& root = session_->GetValues();
  EXPECT_EQ(GetErrorOf([&] { GetOrCreateObject(&root, "List", kAnyView); }), 501);
  EXPECT_EQ(GetErrorOf([&] { GetOrCreateObject(&root, "List", kAnyView, "NoSuchClass"); }), 502);
  HObject* list = GetOrCreateObject(&root, "List", HInterfaceKind::kCollection, "List");
  EXPECT_EQ(GetOrCreateObject(&root, "List", kAnyView), list);
  // An object that exists but is of another kind than asked for gives 501, like a missing one.
  EXPECT_EQ(GetErrorOf([&] { GetOrCreateObject(&root, "List", HInterfaceKind::kMap); }), 501);

  EXPECT_EQ(
      GetErrorOf([&] { GetOrCreateRelation(&root, "Groups", kOneToOne, "User", "Relation"); }),
      501);
  HObject* groups = GetOrCreateRelation(&root, "Groups", kOneToMany, "User", "Relation");
  EXPECT_EQ(GetOrCreateRelation(&root, "Groups", kOneToMany), groups);
  EXPECT_EQ(GetErrorOf([&] { NewObjectLike("Object", &system_); }), 502);
}

TEST_F(NamedObjectsTest, MembersAreFoundByIdAndByExactName) {
  HTarget& root = session_->GetValues();
  HObject* holder = GetOrCreateObject(&root, "Groups", HInterfaceKind::kCollection, "List");
  HCollection* groups = AsCollection(holder);
  uint32_t ids[2];
  for (uint32_t& id : ids) {
    // Both members get the same name, so only their ids tell them apart.
    HPersist* group = NewObjectLike("Object", &root);
    group->SetProperty("Name", "Sales");
    groups->Add(group);
    id = group->GetOID();
  }
  EXPECT_EQ(GetCollectionOf(holder, ids[1], HInterfaceKind::kTarget)->GetOID(), ids[1]);
  EXPECT_EQ(GetErrorOf([&] { GetCollectionOf(holder, 99999, kAnyView); }), 501);
  // Given the id of the first match, the search answers the second one.
  EXPECT_EQ(FindCollectionItemByName(groups, "Sales", "Name", ids[0])->GetOID(), ids[1]);
  EXPECT_EQ(FindCollectionItemByName(groups, "sales"), nullptr);
}

}  // namespace
