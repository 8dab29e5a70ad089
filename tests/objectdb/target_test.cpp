/*
 * Checks how an HTarget keeps properties and child objects, and when it may leave memory or must
 * be deleted. The fixture gives each test a fresh in-memory store and its root; objects hung below
 * the root become stored ones. Reloading a target yields a new pointer, which the tests use from
 * then on. HObjectPointer serves as the witness: it turns null once its object is gone, and while
 * it holds an object it can keep that object loaded.
 */
#include "objectdb/model/target.h"

#include <gtest/gtest.h>

#include "memory_database.h"

namespace {

class Target : public ::testing::Test {
 protected:
  HTarget* NewObject() { return store.NewObject<HTarget>(); }

  MemoryDatabase store;
  // Needs the store, so it must stay declared after it: members are initialised in the order of
  // declaration.
  HTarget* root = store.GetRoot();
};

TEST_F(Target, KeepsPropertiesOfEveryTypeInOrder) {
  root->SetPropertyText("Name", "a");
  root->SetProperty("Size", 2.5);
  root->SetPropertyDWord("Owner", 4000000000u);
  root->SetPropertyTimeStamp("Time", 86400);
  root->SetPropertyDate("Day", HDate(2019, 5, 1));
  root->SetPropertyText("Note", "");
  // Names ignore case, so this changes the value but keeps the first spelling and the first place
  // in the list.
  root->SetProperty("NAME", "b");                                  // the same property
  root->SetProperty("Self", HValue(static_cast<HObject*>(root)));  // refused
  // An empty text given to SetProperty removes the property, whereas SetPropertyText above keeps
  // Note as an empty string.
  root->SetProperty("Day", "");                                    // removed
  root = store.Reload(root);

  std::string all;
  for (const auto& [hash, name, value] : root->GetProperties()) {
    all += name.GetText() + std::string("=") + value.GetString().GetText() + ";";
  }
  // Owner is shown as a signed 32-bit number: 4000000000 - 4294967296 = -294967296. GetDWord below
  // gives the unsigned value back.
  EXPECT_EQ(all, "Name=b;Size=2.500000;Owner=-294967296;Time=ts.86400;Note=;");
  EXPECT_EQ(root->GetProperty("owner").GetDWord(), 4000000000u);
  EXPECT_EQ(root->GetProperty("Note").GetType(), HValue::kString);
  EXPECT_EQ(root->GetProperty("Day").GetType(), HValue::kNone);
}

TEST_F(Target, GivesEachNameToOneSortOfMember) {
  HTarget* child = NewObject();
  EXPECT_TRUE(root->SetObject("Child", child));
  // The child object already has this name, whatever its case, so no property comes of it.
  root->SetPropertyLong("child", 1);
  EXPECT_EQ(root->GetProperty("Child").GetType(), HValue::kNone);
  root->SetPropertyLong("Objects", 1);  // properties may have any name
  EXPECT_EQ(root->GetProperty("Objects").GetLong(), 1);
  root->SetPropertyLong("Number", 1);
  // Number is taken by a property; the next three are refused to objects in any case; an empty or
  // null name is no name.
  for (const char* name :
       {"Number", "objects", "Properties", "relations", "", static_cast<const char*>(nullptr)}) {
    EXPECT_FALSE(root->SetObject(name, NewObject())) << (name ? name : "(null)");
  }
  EXPECT_FALSE(root->SetObject("Again", child));  // it has an owner
  MemoryDatabase other;
  EXPECT_FALSE(root->SetObject("Foreign", other.NewObject<HTarget>()));
}

TEST_F(Target, StoresAdoptedObjectsWithTheirParent) {
  HTarget* parent = NewObject();
  HTarget* child = NewObject();
  EXPECT_TRUE(parent->SetObject("Child", child));
  // The parent is not stored yet, so neither is the child. Hanging the parent below the root gives
  // both their ids.
  EXPECT_EQ(child->GetOID(), 0u);
  EXPECT_TRUE(root->SetObject("Parent", parent));
  EXPECT_NE(child->GetOID(), 0u);
  root = store.Reload(root);
  EXPECT_NE(root->GetObject("Parent")->GetObject("Child"), nullptr);
}

TEST_F(Target, RemovesWhatItOwnsButNotWhatWasDetached) {
  HTarget* child = NewObject();
  root->SetObject("Child", child);
  child->SetObject("Kept", NewObject());
  child->SetObject("Lost", NewObject());
  // Detaching takes the object from its parent without deleting it, so it outlives the parent
  // below.
  const HObjectPointer kept(child->DetachObject("Kept"));
  const HObjectPointer lost(child->GetObject("Lost"));
  const HObjectPointer pointer(child);
  EXPECT_TRUE(root->SetObject("Child", NewObject()));  // the new one takes the old one's place
  // The old child is deleted together with Lost, which it still owned.
  EXPECT_EQ(pointer.Get(), nullptr);
  EXPECT_EQ(lost.Get(), nullptr);
  EXPECT_NE(kept.Get(), nullptr);
  const HObjectPointer present(root->GetObject("Child"));
  EXPECT_TRUE(root->RemoveObject("child"));
  EXPECT_FALSE(root->RemoveObject("child"));
  EXPECT_EQ(present.Get(), nullptr);
}

TEST_F(Target, LeavesMemoryOnlyWhenNobodyNeedsIt) {
  root->SetObject("Child", NewObject());
  AsTarget(root->GetObject("Child"))->SetObject("Grandchild", NewObject());
  root = store.Reload(root);
  HTarget* child = AsTarget(root->GetObject("Child"));
  HTarget* grandchild = AsTarget(child->GetObject("Grandchild"));

  grandchild->SetPropertyLong("A", 1);
  // A change further down makes the ancestor count as changed too, and it may not be unloaded
  // before the commit.
  EXPECT_FALSE(child->IsUpToDate());
  EXPECT_FALSE(child->Unload());
  store.Commit();
  grandchild->AddRef();
  EXPECT_FALSE(child->Unload());
  // Release answers how many references remain. The one taken by AddRef was enough to keep the
  // whole branch loaded.
  EXPECT_EQ(grandchild->Release(), 1);  // the parent's
  {
    const HObjectPointer held(grandchild);
    EXPECT_FALSE(child->Unload());
  }
  const HObjectPointer pointer(grandchild);
  const HObjectPointer copy = pointer;
  EXPECT_EQ(copy.Get(), grandchild);
  store.CommitAndReload();
  // The pointer does not carry over to the newly loaded object; it becomes null, though it still
  // pointed at the grandchild before.
  EXPECT_EQ(pointer.Get(), nullptr);

  root = store.GetRoot();
  child = AsTarget(root->GetObject("Child"));
  // Loads the grandchild again before the count starts, so that unloading the child has something
  // below it to take along.
  child->GetObject("Grandchild");
  store.reads = 0;
  EXPECT_TRUE(child->Unload());
  EXPECT_EQ(root->GetObject("Child")->GetObject("Grandchild")->GetProperty("A").GetLong(), 1);
  // One read for the child and one for the grandchild, as the root stayed in memory.
  EXPECT_EQ(store.reads, 2);
}

TEST_F(Target, StaysWholeWhileAPointerHoldsIt) {
  HTarget* parent = NewObject();
  parent->SetObject("Child", NewObject());
  parent->MakePersistent();
  parent = store.Reload(parent);  // by its id: no collection item knows it
  const uint32_t child = parent->GetObject("Child")->GetOID();

  HObjectPointer held(parent);
  EXPECT_FALSE(parent->Unload());
  ASSERT_EQ(held.Get(), parent);
  // The refusal must come before anything is dropped: the child below is still loaded as well.
  EXPECT_NE(store.FindLoaded(child), nullptr);
  held.Set(nullptr);
  EXPECT_TRUE(parent->Unload());
  EXPECT_EQ(store.FindLoaded(child), nullptr);
}

TEST_F(Target, RefusesAnAncestorAsItsChild) {
  HTarget* top = NewObject();
  HTarget* middle = NewObject();
  HTarget* bottom = NewObject();
  ASSERT_TRUE(top->SetObject("Child", middle) && middle->SetObject("Child", bottom));
  // Middle and bottom already have an owner, but top has none, so only its place above bottom can
  // rule it out.
  for (HTarget* ancestor : {top, middle, bottom}) EXPECT_FALSE(bottom->SetObject("Up", ancestor));
}

class Note : public HTarget {
 public:
  static constexpr char kClassName[] = "Note";

  // Sets a property on loading too, so the stored state must replace it and the object must not
  // count as modified afterwards.
  explicit Note(HDatabase* database) : HTarget(database) { SetPropertyText("State", "new"); }
  const char* GetClassName() const override { return kClassName; }
};

TEST_F(Target, ComesBackAsItWasStoredWhateverItsConstructorSets) {
  // Lets the store make a Note again from the class name in its record.
  RegisterClasses<Note>();
  Note* note = store.NewObject<Note>();
  root->SetObject("Note", note);
  note->SetPropertyText("State", "read");
  note = store.Reload(note);
  EXPECT_FALSE(note->IsModified());
  EXPECT_EQ(note->GetProperty("State").GetString(), "read");
  note->SetPropertyText("State", "done");
  EXPECT_EQ(store.Reload(note)->GetProperty("State").GetString(), "done");
}

}  // namespace
