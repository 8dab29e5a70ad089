/*
 * Checks how a database keeps, loads, removes and forgets objects, and how the class registry
 * turns a stored class name into an object. Tests look directly at the map of records behind the
 * store and damage it to see what loading refuses. Removal takes effect at once for callers but
 * reaches the records at the commit. The registry is shared by the whole process, so tests that
 * change it put it back.
 */
#include "objectdb/stores/database.h"

#include <gtest/gtest.h>

#include "memory_database.h"
#include "objectdb/model/container_list.h"

namespace {

class Database : public ::testing::Test {
 protected:
  HTarget* AddChild(const char* name) {
    HTarget* child = store.NewObject<HTarget>();
    EXPECT_TRUE(store.GetRoot()->SetObject(name, child));
    return child;
  }

  MemoryDatabase store;
};

TEST_F(Database, KeepsEachObjectAsLengthIdClassNameAndBody) {
  AddChild("Config")->SetPropertyText("A", "x");
  store.Commit();
  // The length 0x32 is 50 and counts the whole record, its own four bytes included. Length, id and
  // class name take 4 + 4 + 12 = 20 bytes, the body the other 30. The size is given because a
  // literal would end at the first zero byte.
  EXPECT_EQ(store.records.at(2), std::string("\x32\0\0\0"
                                             "\2\0\0\0"
                                             "\6\0\xFE\xFF\0\0Object"
                                             "\1\0\0\0"
                                             "\1\0\xFE\xFF\0\0A"
                                             "\3\0\0\0"
                                             "\1\0\xFE\xFF\0\0x"
                                             "\0\0\0\0"
                                             "\0\0\0\0",
                                             50));
}

TEST_F(Database, LoadsAnObjectOnceAndRefusesRecordsThatDoNotFit) {
  AddChild("A");
  AddChild("B");
  AddChild("C");
  store.CommitAndReload();
  store.records[5] = store.records[2];        // the record of another id
  store.records[3].push_back('\0');           // longer than it says
  // The new name has as many letters as "Object", so all lengths still fit and the record fails by
  // its class alone. The name starts at 8 + 6 = 14.
  store.records[4].replace(14, 6, "Orphan");  // a class that nobody registered
  store.reads = 0;
  bool newly_loaded = false;
  HPersist* object = store.GetObject(2, &newly_loaded);
  EXPECT_TRUE(object && newly_loaded);
  // The second call is answered with the object already in memory, so it clears the flag and the
  // count of reads stays at 1.
  EXPECT_EQ(store.GetObject(2, &newly_loaded), object);
  EXPECT_FALSE(newly_loaded);
  EXPECT_EQ(store.reads, 1);
  // Ids 0 and 6 have no record at all; the other three have one that was damaged above.
  for (uint32_t oid : {0, 3, 4, 5, 6}) EXPECT_EQ(store.GetObject(oid), nullptr) << oid;
}

TEST_F(Database, ForgetsRemovedObjectsBeforeTheirRecordsGo) {
  AddChild("A");
  AddChild("B");
  store.CommitAndReload();
  const auto lifetime = store.GetLifetime();
  EXPECT_FALSE(store.IsModified());
  EXPECT_TRUE(store.RemoveOID(2));
  EXPECT_FALSE(store.RemoveOID(2));
  EXPECT_TRUE(store.IsModified());
  AddChild("New");
  store.NewObject<HTarget>();  // never part of anything, so it is never stored

  EXPECT_FALSE(store.ContainsOID(2));
  EXPECT_EQ(store.GetObject(2), nullptr);
  EXPECT_TRUE(store.records.contains(2));
  EXPECT_EQ(store.ListOIDs(0, 10), (std::vector<uint32_t>{1, 3, 4}));
  // The first argument is where to start and the second how many ids to give at most. Object 2 is
  // removed, so 3 is the first one found.
  EXPECT_EQ(store.ListOIDs(2, 1), (std::vector<uint32_t>{3}));

  // Drops what is in memory, including the unsaved "New", but not the note that object 2 is
  // removed. The lifetime goes on too; it ends with the reload below.
  store.ClearLoaded();
  EXPECT_FALSE(store.ContainsOID(2));
  EXPECT_FALSE(lifetime.expired());
  EXPECT_TRUE(store.CommitAndReload());
  EXPECT_TRUE(lifetime.expired());
  // The root and object 3 are left: object 2 was removed, and "New" was dropped before it could be
  // saved. Its id 4 still counts as used.
  EXPECT_EQ(store.records.size(), 2u);
  EXPECT_EQ(store.GetLastOID(), 4u);  // ids do not come back
}

TEST_F(Database, AnswersNothingWhileClosed) {
  HTarget* child = AddChild("A");
  const HObjectPointer pointer(child);
  store.Commit();
  store.Close();
  // The pointer outlives the closing but gives null from then on, so its holder has to check it.
  EXPECT_EQ(pointer.Get(), nullptr);
  EXPECT_EQ(store.GetRoot(), nullptr);
  EXPECT_EQ(store.GetNamedObject("A"), nullptr);
  EXPECT_EQ(store.GetObject(1), nullptr);
  EXPECT_FALSE(store.RemoveNamedObject("A"));
  EXPECT_FALSE(store.SetNamedObject(store.NewObject<HTarget>(), "B"));
  EXPECT_TRUE(store.ListOIDs(0, 10).empty());
  store.Reopen();
  // Names of children are found whatever their case, unlike the class names in the registry. The
  // child is there because it was committed before the store was closed.
  EXPECT_NE(store.GetNamedObject("a"), nullptr);
}

TEST(ClassRegistry, KnowsClassesByTheirExactNames) {
  MemoryDatabase store;
  for (const char* name : {"Object",
                           "Items",
                           "Record",
                           "List",
                           "Relation",
                           "TimeStampMap",
                           "TimeStampNode",
                           "TimeStampRelation",
                           "StringMap",
                           "StringNode",
                           "DateMap",
                           "DateNode",
                           "DateRelation",
                           "DWordMap",
                           "DWordNode",
                           "TreeSet",
                           "RelationSet",
                           "DWordRelation",
                           "UniqueStringMap",
                           "UniqueStringRelation",
                           "LargeRecord",
                           "LargeRecordNode",
                           "DBIndexNode",
                           "DBIndexRelationNode"}) {
    const HPersist* object = store.CreateObject(name);
    // A class that is not registered gives null here, which the comparison reports as a failure
    // instead of crashing.
    EXPECT_STREQ(object ? object->GetClassName() : nullptr, name);
  }
  for (const char* name : {"object", "", "Nothing", "MultiDWordMap", "Folder", "SpotMap"}) {
    EXPECT_EQ(store.CreateObject(name), nullptr) << name;
  }

  HObjectRegisterBase::SetStrictCreation(true);
  EXPECT_THROW(store.CreateObject("Nothing"), HToolsException);
  // Strict creation is a static setting, so leaving it on would make later tests throw where they
  // expect null.
  HObjectRegisterBase::SetStrictCreation(false);

  struct Impostor final : HObjectRegisterBase {
    HPersist* CreateObject(HDatabase* database) const override {
      return new HContainerList(database);
    }
    const char* GetClassName() const override { return "Object"; }
  };
  // Static, because the registry keeps the address and the object must outlive its use there.
  static const Impostor impostor;
  HObjectRegisterBase::Register(&impostor);
  EXPECT_EQ(AsTarget(store.CreateObject("Object")), nullptr);
  // The class registered last under a name is the one used, so registering the usual classes again
  // puts "Object" back in place of the impostor.
  RegisterObjectDatabaseClasses();
  EXPECT_NE(AsTarget(store.CreateObject("Object")), nullptr);
}

TEST(ClassRegistry, FindsEachOfManyClassesWhileOthersComeAndGo) {
  struct Numbered final : HObjectRegisterBase {
    HPersist* CreateObject(HDatabase* database) const override { return new HTarget(database); }
    const char* GetClassName() const override { return name.c_str(); }
    std::string name;
  };
  MemoryDatabase store;
  // The vector has its full size from the start, because the registry keeps the addresses of its
  // elements and growing would move them.
  std::vector<Numbered> classes(1000);
  for (size_t i = 0; i < classes.size(); ++i) {
    // The name is set before the registration, since that is what the class is filed under.
    classes[i].name = "Class" + std::to_string(i);
    HObjectRegisterBase::Register(&classes[i]);
  }
  for (const Numbered& entry : classes) {
    EXPECT_NE(store.CreateObject(entry.GetClassName()), nullptr) << entry.name;
    // Taken out one by one while the rest stay, so each later class must still be found with gaps
    // around it. By the end none is left to point into the vector.
    HObjectRegisterBase::Unregister(&entry);
    EXPECT_EQ(store.CreateObject(entry.GetClassName()), nullptr) << entry.name;
  }
  EXPECT_NE(store.CreateObject("Object"), nullptr);
}

}  // namespace
