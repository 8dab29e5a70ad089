/*
 * Ties stored objects to each other in an in-memory database and checks that a link made, moved or
 * cut from one side shows on the other. NewObject hangs an object under the root by name, so that
 * GetObject can find it again after CommitAndReload. Links between two objects come from
 * CreateRelation, while those with many members go through a list that CreateRelation first ties
 * to its owner. Objects are fetched by name again after a reload, because earlier pointers belong
 * to the state before it.
 */
#include "objectdb/model/relation.h"

#include <gtest/gtest.h>

#include "memory_database.h"

namespace {

class Relation : public ::testing::Test {
 protected:
  // The expectation is not fatal: when the root refuses the name, the test is marked as failed but
  // still gets its object.
  HTarget* NewObject(const char* name) {
    HTarget* object = store.NewObject<HTarget>();
    EXPECT_TRUE(store.GetRoot()->SetObject(name, object));
    return object;
  }
  HTarget* GetObject(const char* name) { return AsTarget(store.GetNamedObject(name)); }
  // The list is tied to its owner before anything is added, because it needs the peer's relation
  // name to enter the owner on the other side.
  HRelationList* NewList(HTarget* owner, const char* name, const char* peer_name, int32_t kind) {
    HRelationList* list = store.NewObject<HRelationList>();
    EXPECT_TRUE(owner->CreateRelation(name, list, peer_name, kind));
    return list;
  }
  // Whether the object holds the other one in that relation list.
  bool Lists(HTarget* object, const char* name, HTarget* other) {
    // The relation must exist and be a list, since the collection is used without a check.
    return AsCollection(object->GetRelation(name))->Contains(other);
  }

  MemoryDatabase store;
};

TEST_F(Relation, OfTwoObjectsHoldsOnBothSides) {
  HTarget* a = NewObject("A");
  HTarget* b = NewObject("B");
  HTarget* c = NewObject("C");
  EXPECT_TRUE(a->CreateRelation("Deputy", b, "Chief", kOneToOne));
  // The relation was made as "Chief", so this lookup shows that case does not matter in names.
  EXPECT_EQ(b->GetRelation("chief"), a);
  EXPECT_FALSE(c->CreateRelation("Deputy", b, "Chief", kOneToOne));  // b has a chief
  EXPECT_EQ(c->GetRelation("Deputy"), nullptr);
  EXPECT_EQ(b->GetRelation("Chief"), a);

  // A second "Deputy" replaces the first: B loses its chief without any call on B, and C takes its
  // place.
  EXPECT_TRUE(a->CreateRelation("Deputy", c, "Chief", kOneToOne));
  EXPECT_EQ(b->GetRelation("Chief"), nullptr);
  store.CommitAndReload();
  EXPECT_EQ(GetObject("A")->GetRelation("Deputy"), GetObject("C"));
  EXPECT_EQ(GetObject("C")->GetRelation("Chief"), GetObject("A"));
  // Removing A must also clear the entry in C, which would otherwise point to an object that is
  // gone.
  store.RemoveNamedObject("A");
  EXPECT_EQ(GetObject("C")->GetRelation("Chief"), nullptr);

  HTarget* self = NewObject("Self");
  // Both ends lie in one object here, so removal has to undo a link whose other side is the very
  // object being removed.
  EXPECT_TRUE(self->CreateRelation("Me", self, "Me too", kOneToOne));
  EXPECT_TRUE(store.RemoveNamedObject("Self"));
}

TEST_F(Relation, OfACompanyToItsPersonsIsKeptFromEitherSide) {
  HTarget* company = NewObject("Company");
  HTarget* ann = NewObject("Ann");
  HTarget* bob = NewObject("Bob");
  HRelationList* persons = NewList(company, "Persons", "Company", kOneToMany);
  EXPECT_TRUE(persons->Add(ann));
  EXPECT_FALSE(persons->Add(ann));
  // AddLink and Detach would change the list alone, so both are refused while the list belongs to
  // a relation.
  EXPECT_FALSE(persons->AddLink(bob)) << "bob would not know";
  EXPECT_FALSE(persons->Detach(ann));
  EXPECT_EQ(ann->GetRelation("Company"), company);
  // The same link made from the member's side: the list must already exist under the company, and
  // bob is entered in it.
  EXPECT_TRUE(bob->CreateRelation("Company", company, "Persons", kMemberOfList));
  EXPECT_TRUE(persons->Contains(bob));

  store.CommitAndReload();
  company = GetObject("Company");
  ann = GetObject("Ann");
  bob = GetObject("Bob");
  EXPECT_TRUE(ann->RemoveRelation("Company"));
  EXPECT_FALSE(Lists(company, "Persons", ann));
  EXPECT_TRUE(Lists(company, "Persons", bob));
  EXPECT_TRUE(store.RemoveNamedObject("Company"));
  EXPECT_EQ(bob->GetRelation("Company"), nullptr);
  EXPECT_TRUE(store.ContainsOID(bob->GetOID()));
  store.Commit();
  EXPECT_EQ(store.records.size(), 3u);  // the root, Ann and Bob: the list went with its company
}

TEST_F(Relation, OfManyToManyHasAListOnEachSide) {
  HTarget* group = NewObject("Group");
  HTarget* ann = NewObject("Ann");
  HRelationList* members = NewList(group, "Members", "Groups", kManyToMany);
  EXPECT_FALSE(members->Add(ann));  // who has no list of groups cannot be a member
  EXPECT_TRUE(members->IsEmpty());
  NewList(ann, "Groups", "Members", kManyToMany);
  EXPECT_TRUE(members->Add(ann));
  EXPECT_TRUE(Lists(ann, "Groups", group));
  // Removing the group from Ann's list also takes her out of the group's list, so either side can
  // end the membership.
  EXPECT_TRUE(AsCollection(ann->GetRelation("Groups"))->Remove(group));
  EXPECT_TRUE(members->IsEmpty());
}

TEST_F(Relation, RefusesWhatCannotBeLinked) {
  HTarget* a = NewObject("A");
  HTarget* b = NewObject("B");
  // The name now belongs to a plain property, and a relation may not take it over.
  a->SetPropertyLong("Number", 1);
  EXPECT_FALSE(a->CreateRelation("Number", b, "X", kOneToOne));
  // This name is refused although the test has stored nothing under it.
  EXPECT_FALSE(a->CreateRelation("Relations", b, "X", kOneToOne));
  EXPECT_FALSE(a->CreateRelation("X", b, "", kOneToOne));
  EXPECT_FALSE(a->CreateRelation("X", b, "X", kMemberOfMap));
  EXPECT_FALSE(a->CreateRelation("X", b, "X", kMemberOfList));  // b has no such list
  EXPECT_FALSE(a->CreateRelation("X", b, "X", kOneToMany));     // b is no list
  // The new object has not been attached to the root or to any other object.
  EXPECT_FALSE(a->CreateRelation("X", store.NewObject<HTarget>(), "X", kOneToOne));
  HRelationList* list = NewList(b, "List", "X", kOneToMany);
  // The list already serves b as "List" and cannot belong to a second owner.
  EXPECT_FALSE(a->CreateRelation("X", list, "X", kOneToMany));
  // A list is accepted through CreateRelation only, not as an ordinary child object.
  EXPECT_FALSE(a->SetObject("X", store.NewObject<HRelationList>()));
}

TEST_F(Relation, ListKeepsItsOwnerInMemory) {
  NewList(NewObject("Company"), "Persons", "Company", kOneToMany);
  NewObject("Ann");
  store.CommitAndReload();
  HTarget* company = GetObject("Company");
  HCollection* persons = AsCollection(company->GetRelation("Persons"));
  {
    // Holding the list is enough to keep its owner loaded, so adding through the list can still
    // enter the company in Ann.
    const HObjectPointer page(company->GetRelation("Persons"));
    EXPECT_FALSE(company->Unload());
    EXPECT_TRUE(persons->Add(GetObject("Ann")));
  }
  store.Commit();
  const HObjectPointer pointer(company);
  // This extra reference blocks unloading and is given back by the Release below; the pointer
  // keeps its own.
  pointer.Get()->AddRef();
  EXPECT_FALSE(company->Unload());
  company->Release();
  // Comparing addresses shows that the company stayed the same object in memory and was not loaded
  // a second time.
  EXPECT_EQ(GetObject("Ann")->GetRelation("Company"), company);
}

}  // namespace
