/*
 * Checks the list of objects, the list of plain values and the record with numbered values. A
 * fixture places an empty list under the root, and its tests compare the order of the objects as a
 * string of their ids. Much of it concerns walks during which elements are moved, inserted or
 * removed. Lists are also reloaded to see what is stored and what is forgotten.
 */
#include "objectdb/model/container_list.h"

#include <gtest/gtest.h>

#include "memory_database.h"
#include "objectdb/model/record.h"
#include "objectdb/model/value_list.h"

namespace {

class ContainerList : public ::testing::Test {
 protected:
  void SetUp() override {
    list = store.NewObject<HContainerList>();
    // Gives the list its place under the root, so that it is stored with it and a reload can find
    // it again.
    store.GetRoot()->SetObject("List", list);
  }
  HTarget* NewObject() { return store.NewObject<HTarget>(); }
  void Fill(int count) {
    for (; count > 0; --count) ASSERT_TRUE(list->Add(NewObject()));
  }
  // Joins the ids without separators, which can be read back only while each has one digit. A test
  // that needs ids above 9 has to compare them in another way.
  std::string Walk() {
    std::string oids;
    for (HIterator* it = list->GetIterator(); it->HasNext();)
      oids += std::to_string(it->Next()->GetOID());
    return oids;
  }

  MemoryDatabase store;
  HContainerList* list = nullptr;  // object 2; the first member is object 3
};

TEST_F(ContainerList, OwnsItsObjectsAndKeepsTheirOrder) {
  Fill(3);
  EXPECT_TRUE(list->AddHead(NewObject()));
  EXPECT_EQ(Walk(), "6345");
  // Object 4 is in the list and the root has its place already, so Add, which would take
  // ownership, refuses both. AddLink takes the root without owning it.
  EXPECT_FALSE(list->Add(store.GetObject(4)));
  EXPECT_FALSE(list->Add(store.GetRoot()));
  EXPECT_TRUE(list->AddLink(store.GetRoot()));
  EXPECT_TRUE(list->Detach(store.GetRoot()));
  EXPECT_TRUE(list->Remove(store.GetObject(4)));
  EXPECT_FALSE(store.ContainsOID(4));
  EXPECT_EQ(list->GetHead()->GetOID(), 6u);
  EXPECT_EQ(list->GetTail()->GetOID(), 5u);

  list = store.Reload(list);
  // The body starts at 8 + 6 + 4 = 18, the class name being "List". It holds the count 3 and the
  // ids 6, 3 and 5. The length of 16 is given because of the zero bytes.
  EXPECT_EQ(store.records.at(2).substr(18), std::string("\3\0\0\0\6\0\0\0\3\0\0\0\5\0\0\0", 16));
  EXPECT_EQ(Walk(), "635");
  store.GetRoot()->RemoveObject("List");
  store.Commit();
  EXPECT_EQ(store.records.size(), 1u);
}

TEST_F(ContainerList, MovesItsObjects) {
  Fill(3);
  // Objects not named come first, then the named ones in the order given; the unknown 99 is passed
  // over. So 3, 4, 5 becomes 4, 5, 3.
  EXPECT_TRUE(list->SetOrder({5, 3, 99}));
  EXPECT_EQ(Walk(), "453");
  EXPECT_FALSE(list->SetOrder({}));
  EXPECT_FALSE(list->MoveUp(4));
  EXPECT_FALSE(list->MoveDown(3));
  EXPECT_FALSE(list->MoveToTail(99));
  EXPECT_TRUE(list->MoveUp(3));
  EXPECT_EQ(Walk(), "435");
  EXPECT_TRUE(list->MoveToTail(4));
  EXPECT_EQ(Walk(), "354");
  EXPECT_TRUE(list->MoveToHead(4));
  EXPECT_TRUE(list->MoveDown(4));
  EXPECT_EQ(Walk(), "345");
}

TEST_F(ContainerList, WalksOnWhileItsObjectsGo) {
  for (const bool reverse : {false, true}) {
    list->RemoveAll();
    Fill(4);
    list->SetPropertyLong("reverse", reverse);
    std::vector<uint32_t> oids;
    for (HIterator* it = list->GetIterator(); it->HasNext();) {
      oids.push_back(it->Next()->GetOID());
      EXPECT_TRUE(list->RemoveByOID(oids.back()));
    }
    EXPECT_EQ(oids.size(), 4u);
    EXPECT_EQ(oids.front() > oids.back(), reverse);
    EXPECT_TRUE(list->IsEmpty());
    EXPECT_THROW(list->Next(), HInvalidArgumentException);
  }
  list = store.Reload(list);
  // The direction belongs to the loaded list and is not stored with it.
  EXPECT_FALSE(list->IsReverse());
}

TEST_F(ContainerList, LetsItsClassKeepAnOrder) {
  struct InTheMiddle : HContainerList {
    using HContainerList::HContainerList;
    // The position is 0, 1, 1 and 2 for counts of 0 to 3. Objects 4 and 5 go in one after the
    // other, 6 goes between them, and 7 between 6 and 5, which gives 4, 6, 7, 5.
    bool Add(HObject* object) override { return InsertAt(GetCount() - GetCount() / 2, object); }
  };
  list = store.NewObject<InTheMiddle>();
  store.GetRoot()->SetObject("Sorted", list);
  Fill(2);
  EXPECT_EQ(list->GetIterator()->Next()->GetOID(), 4u);
  Fill(2);  // the walk goes on where it was
  // Objects 6 and 7 have come in right after 4, but 5 was already next in the walk and remains so.
  EXPECT_EQ(list->Next()->GetOID(), 5u);
  EXPECT_EQ(Walk(), "4675");
}

TEST_F(ContainerList, PassesOverObjectsThatCannotBeLoaded) {
  Fill(3);
  list = store.Reload(list);
  store.records.erase(3);
  store.records.erase(5);
  EXPECT_EQ(Walk(), "4");
  // An object that cannot be loaded keeps its place: it counts, it shows as null at the head, and
  // it can still be removed from there.
  EXPECT_EQ(list->GetCount(), 3);
  EXPECT_EQ(list->GetHead(), nullptr);
  EXPECT_TRUE(list->RemoveHead());
}

TEST(ValueList, KeepsValuesButNeitherNothingNorObjects) {
  MemoryDatabase store;
  HValues* values = store.NewObject<HValues>();
  store.GetRoot()->SetObject("Values", values);
  for (const HValue& value : {HValue(5), HValue(""), HValue(5), HValue("5")})
    EXPECT_TRUE(values->Add(value));
  EXPECT_FALSE(values->Add(HValue()));
  EXPECT_FALSE(values->Add(HValue(static_cast<HObject*>(values))));
  EXPECT_TRUE(values->InsertAt(0, 1));
  EXPECT_TRUE(values->InsertAt(99, 2));
  EXPECT_FALSE(values->SetAt(6, 1));
  // The list is 1, 5, "", 5, "5", 2 by now. Removing the number 5 takes out both of its copies but
  // not the text "5", which leaves four values with "5" at index 2.
  values->Remove(values->GetAt(1));
  values = store.Reload(values);
  EXPECT_EQ(values->GetCount(), 4);
  EXPECT_EQ(values->Find("5"), 2);
  EXPECT_FALSE(values->Contains(5));
  EXPECT_EQ(AsVector(values)->GetAt(1), HValue(""));
  EXPECT_EQ(values->GetAt(4), HValue());
}

TEST(Record, KeepsValuesUnderNumbers) {
  MemoryDatabase store;
  HRecord* record = store.NewObject<HRecord>();
  store.GetRoot()->SetObject("Record", record);
  record->SetPropertyLong("A", 1);
  for (uint32_t index : {5, 1, 3}) EXPECT_TRUE(record->SetValueAt(index, index));
  EXPECT_TRUE(record->SetValueAt(1, ""));
  // Storing nothing removes the value, so it fails for number 7, which has none. An empty text is
  // a value and stays.
  EXPECT_TRUE(record->SetValueAt(5, HValue()));
  EXPECT_FALSE(record->SetValueAt(7, HValue()));
  record = store.Reload(record);
  EXPECT_EQ(record->GetProperty("A").GetLong(), 1);
  EXPECT_EQ(AsRecord(record)->GetValueCount(), 2);
  EXPECT_TRUE(record->HasValueAt(1));
  EXPECT_EQ(record->GetValueAt(3), HValue(3));
  EXPECT_FALSE(record->HasValueAt(5));
}

TEST_F(ContainerList, EveryWalkMeetsEachRemainingElementOnce) {
  Fill(6);
  std::string met;
  // The limit ends the loop if objects moved to the tail were met again and again.
  for (HIterator* it = list->GetIterator(); it->HasNext() && met.size() < 20;) {
    const uint32_t oid = it->Next()->GetOID();
    met += std::to_string(oid);
    list->MoveToTail(oid);
  }
  EXPECT_EQ(met, "345678");

  met.clear();
  list->SetProperty("Reverse", 1);
  for (HListWalk walk(list); HObject* object = walk.Next();) {
    met += std::to_string(object->GetOID());
    list->Remove(object);
    // Object 5 leaves before the walk reaches it, so it must not be met. After the first round
    // this call finds nothing to detach.
    list->Detach(store.GetObject(5));
  }
  EXPECT_EQ(met, "87643");
}

TEST_F(ContainerList, AWalkOverValuesMayRemoveThem) {
  HValues* values = store.NewObject<HValues>();
  for (int32_t number : {1, 2, 2, 3, 4, 5}) values->Add(number);
  std::string met;
  for (const auto walk = values->GetIterator(); walk->HasNext();) {
    met += walk->Next().GetString().View();
    values->RemoveAt(0);
    // The 4 goes in the first round, ahead of the walk, while RemoveAt takes out the value just
    // met. Both equal 2s are still met, one after the other.
    values->Remove(4);
  }
  EXPECT_EQ(met, "12235");
}

}  // namespace
