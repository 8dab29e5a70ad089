/*
 * Checks the B-tree maps, sets and relations over an in-memory database. The first test applies
 * random changes to a map and to a sorted vector and compares the two in both directions; the
 * others pin down single rules on small maps. Objects get rising ids, the root having 1 and the
 * first named child 2, and several tests compute node ids from that. Reload returns the map to go
 * on with, so its result replaces the old pointer, and the counter of reads shows what had to be
 * fetched again.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <random>
#include <vector>

#include "memory_database.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/number_maps.h"
#include "objectdb/trees/time_maps.h"

namespace {

// A stored object of that class as a named child of the root.
template <class T>
T* NewChild(HDatabase& database, const char* name) {
  T* object = database.NewObject<T>();
  // Naming the object gives it a place in the database. A map without such a place refuses Add, as
  // RefusesWhatIsNotItsOwn shows, so the tests start here.
  EXPECT_TRUE(database.SetNamedObject(object, name));
  return object;
}

// One map entry as the model keeps it. The defaulted comparison lets whole vectors of entries be
// compared, so a wrong order among equal keys is noticed through the ids.
struct Entry {
  int32_t key;
  uint32_t oid;
  bool operator==(const Entry&) const = default;
};

// All entries in one direction, walked with a cursor.
std::vector<Entry> Walk(HTimeStampMap& map, bool backward) {
  std::vector<Entry> entries;
  HBTreeCursor<HTimeStampItem> cursor(map);
  // The same flag must go to SeekStart and Move: it chooses the end to start from and the
  // direction of each step. Get gives null past the last entry, and at once for an empty map.
  for (cursor.SeekStart(backward); cursor.Get(); cursor.Move(backward)) {
    entries.push_back({cursor.Get()->key, cursor.Get()->oid});
  }
  return entries;
}

}  // namespace

TEST(BTreeMap, KeepsWhatAPlainListKeeps) {
  // Each run takes another seed. The trace prints it with a failure, so putting that number here
  // repeats the run.
  const uint32_t seed = std::random_device()();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  // Gives 0 to limit - 1. The limit must not be zero, as the remainder would then be undefined.
  const auto any = [&](size_t limit) { return static_cast<size_t>(random() % limit); };

  MemoryDatabase database;
  auto* map = NewChild<HTimeStampMap>(database, "Map");
  std::vector<Entry> model;
  const auto insert = [&](const Entry& entry) {
    // Puts the entry behind those of the same key, so equal keys stay in order of arrival. With
    // keys 3, 5, 5, 8 a new 5 goes to index 3, before the 8.
    model.insert(std::ranges::upper_bound(model, entry.key, {}, &Entry::key), entry);
  };
  // Keys run from -20 to 19. So few of them make many duplicates, and the negative ones test that
  // keys are ordered as signed numbers.
  const auto new_key = [&] { return static_cast<int32_t>(any(40)) - 20; };

  const auto check = [&] {
    // A failed ASSERT leaves just this lambda, not the test. Callers therefore wrap the call in
    // ASSERT_NO_FATAL_FAILURE to stop as well.
    ASSERT_EQ(map->GetProperty("Count").GetLong(), static_cast<int32_t>(model.size()));
    ASSERT_EQ(Walk(*map, false), model);
    ASSERT_EQ(Walk(*map, true), std::vector(model.rbegin(), model.rend()));
  };

  for (int step = 0; step < 6000; ++step) {
    // The map grows to some hundred entries, shrinks to a few, and grows again.
    const bool grows = step / 1500 % 2 == 0;
    const size_t choice = any(100);
    // An empty model must take this branch, since the others draw an index below its size. While
    // growing, 70 of 100 choices add and 10 remove; while shrinking, 20 add and 60 remove.
    if (model.empty() || choice < (grows ? 70u : 20u)) {
      HTarget* object = database.NewObject<HTarget>();
      const int32_t key = new_key();
      ASSERT_TRUE(map->Add(HValue::TimeStamp(key), object));
      insert({key, object->GetOID()});
    } else if (choice < 80) {
      const size_t at = any(model.size());
      // A copy, because the erase below would leave a reference pointing at another entry, and key
      // and id are still needed for the map.
      const Entry entry = model[at];
      model.erase(model.begin() + static_cast<std::ptrdiff_t>(at));
      ASSERT_TRUE(map->Remove(HValue::TimeStamp(entry.key), entry.oid));
      // The map owns what Add put into it, so removing the entry also removes the object from the
      // database.
      ASSERT_FALSE(database.ContainsOID(entry.oid));
    } else if (choice < 95) {
      const size_t at = any(model.size());
      const Entry entry = model[at];
      const int32_t key = new_key();
      ASSERT_TRUE(map->ChangeKey(HValue::TimeStamp(entry.key), entry.oid, HValue::TimeStamp(key)));
      // A change to the same key succeeds but leaves the entry where it is among its equals. A
      // different key moves it behind the entries that already have that key.
      if (key != entry.key) {
        model.erase(model.begin() + static_cast<std::ptrdiff_t>(at));
        insert({key, entry.oid});
      }
    } else if (choice == 95) {
      map = database.Reload(map);
    } else {
      const int32_t key = new_key();
      const auto [first, last] = std::ranges::equal_range(model, key, {}, &Entry::key);
      const auto found = map->FindFirst(HValue::TimeStamp(key));
      ASSERT_EQ(found.has_value(), first != last);
      if (found) {
        // FindFirst gives the latest arrival whichever direction an earlier step has set with
        // SetReverse.
        ASSERT_EQ(found->oid, (last - 1)->oid) << "the last that came";
      }
      HBTreeCursor<HTimeStampItem> cursor(*map);
      map->SetReverse(any(2) == 0);
      const bool is_there = map->SeekKey(cursor, HValue::TimeStamp(key));
      // Forward, SeekKey stops at the first entry not below the key; in reverse, at the last one
      // not above it. With keys 3, 5, 5, 8 and a search for 6, first and last are both index 3:
      // forward finds the 8, reverse the second 5. It fails if nothing lies on that side.
      const bool expected = map->IsReverse() ? last != model.begin() : first != model.end();
      ASSERT_EQ(is_there, expected);
      if (is_there) {
        ASSERT_EQ(cursor.Get()->oid, (map->IsReverse() ? last - 1 : first)->oid);
      }
    }
    // The full comparison walks the whole map twice, so it runs at every hundredth step.
    if (step % 100 != 0) continue;
    ASSERT_NO_FATAL_FAILURE(check());
  }

  // Three levels of nodes, and away again one by one.
  while (model.size() < 9000) {
    HTarget* object = database.NewObject<HTarget>();
    const int32_t key = static_cast<int32_t>(any(2000));
    ASSERT_TRUE(map->Add(HValue::TimeStamp(key), object));
    insert({key, object->GetOID()});
  }
  map = database.Reload(map);
  ASSERT_NO_FATAL_FAILURE(check());
  while (!model.empty()) {
    const size_t at = any(model.size());
    // The map goes first here, because the arguments are read from the model entry that the next
    // line erases.
    ASSERT_TRUE(map->Remove(HValue::TimeStamp(model[at].key), model[at].oid));
    model.erase(model.begin() + static_cast<std::ptrdiff_t>(at));
    // From 9000 entries this checks at 8500, 8000 and so on down to 0, so the emptied map is
    // compared too.
    if (model.size() % 500 != 0) continue;
    ASSERT_NO_FATAL_FAILURE(check());
  }

  map->RemoveAll();
  database.Commit();
  // Nodes have records of their own, so one left behind would be counted here. The commit has to
  // come first, since records of removed objects stay until then.
  EXPECT_EQ(database.records.size(), 2u) << "all but the root and the map are gone";
}

TEST(BTreeMap, SplitsAFullNodeInTheMiddle) {
  MemoryDatabase database;
  auto* map = NewChild<HDWordMap>(database, "Map");
  for (uint32_t key = 1; key <= 101; ++key) map->Add(key, database.NewObject<HTarget>());

  std::vector<HDWordNode*> nodes;
  // The ids come in rising order, so nodes appear as they were created: the first leaf, the one
  // split off from it, then their parent. The limit of 1000 is well above the 106 objects here.
  for (const uint32_t oid : database.ListOIDs(1, 1000)) {
    if (auto* node = dynamic_cast<HDWordNode*>(database.GetObject(oid))) nodes.push_back(node);
  }
  ASSERT_EQ(nodes.size(), 3u);
  EXPECT_EQ(nodes[0]->items.size(), 50u);
  EXPECT_EQ(nodes[1]->items.size(), 51u);
  EXPECT_EQ(nodes[2]->level, 1);
  // The left leaf keeps keys 1 to 50 and the right one has 51 to 101. The parent's second item
  // carries the smallest key of the right leaf.
  EXPECT_EQ(nodes[2]->items[1].key, 51u);
}

TEST(BTreeMap, StoresItsNodesInTheirOldForm) {
  MemoryDatabase database;
  auto* map = NewChild<HDWordMap>(database, "Map");
  HTarget* object = database.NewObject<HTarget>();
  map->Add(0xFFFFFFFF, object);
  database.Commit();
  // The root is 1, the map 2 and the object 3; the first Add then creates the node, which gets the
  // next id, 4.
  const uint32_t node = object->GetOID() + 1;
  const auto body = [&](uint32_t oid) {
    const std::string& record = database.records[oid];
    const size_t name_length = static_cast<unsigned char>(record[8]);
    // The body follows the length, the id and the class name with its six-byte prefix. For
    // "DWordMap" it starts at 8 + 6 + 8 = 22. One byte is read as the name's length, which is
    // enough for names this short.
    return record.substr(8 + 6 + name_length);
  };
  using namespace std::string_literals;
  ASSERT_EQ(node, 4u);
  // The suffix keeps the zero bytes, where a plain literal would end at the first one. The 4 is
  // the node's id; in the node's own body below, the 3 is the object's id and the four FF bytes
  // are the key.
  EXPECT_EQ(body(map->GetOID()), "\1\0\0\0\4\0\0\0"s);
  EXPECT_EQ(body(node), "\1\0\0\0\3\0\0\0\xFF\xFF\xFF\xFF\0\0\0\0"s);
}

TEST(BTreeMap, WalksFromTheGreatestKeyDownOnceItMay) {
  MemoryDatabase database;
  auto* map = NewChild<HDWordMap>(database, "Map");
  // The keys are added out of order, and the largest would be -1 as a signed number. Its place
  // after 2 in the forward walk shows an unsigned comparison.
  for (const uint32_t key : {1u, 0xFFFFFFFFu, 2u}) {
    HTarget* object = database.NewObject<HTarget>();
    object->SetProperty("Key", key);
    ASSERT_TRUE(map->Add(key, object));
  }
  EXPECT_THROW(map->Next(), HToolsException);
  EXPECT_FALSE(map->GetIterator()->HasNext()) << "nobody has set CanIterate";

  const auto keys = [&] {
    std::vector<uint32_t> found;
    for (HIterator* it = map->GetIterator(); it->HasNext();) {
      found.push_back(it->Next()->GetProperty("Key").GetDWord());
    }
    return found;
  };
  // Property names are found whatever their case: other tests set the same property as
  // "CanIterate".
  map->SetProperty("caniterate", 1);
  EXPECT_EQ(keys(), (std::vector{0xFFFFFFFFu, 2u, 1u}));
  map->SetProperty("Reverse", 0);
  EXPECT_EQ(keys(), (std::vector{1u, 2u, 0xFFFFFFFFu}));
}

TEST(BTreeMap, LetsItsWalkRemoveWhatItMeets) {
  MemoryDatabase database;
  auto* map = NewChild<HTimeStampMap>(database, "Map");
  // Seven objects share a key, except for the three under 71, the last one.
  for (int i = 0; i < 500; ++i) map->Add(HValue::TimeStamp(i / 7), database.NewObject<HTarget>());
  map->SetProperty("CanIterate", 1);
  map->SetProperty("CanDeactivate", 1);

  int met = 0;
  for (HIterator* it = map->GetIterator(); it->HasNext(); ++met) {
    HObject* object = it->Next();
    // The walk runs from the latest entry back, so the object met at this point was added as
    // number 499 - met. The first has key 499 / 7 = 71, the fourth 496 / 7 = 70.
    const int32_t key = (499 - met) / 7;
    // Every other one goes, and now and then the store frees what it can.
    if (met % 2 == 0) {
      ASSERT_TRUE(map->Remove(HValue::TimeStamp(key), object->GetOID()));
    }
    // CanDeactivate is set, so this commit may free objects in the middle of the walk. It falls on
    // even counts, just after a removal, when the walk has most to keep track of.
    if (met % 50 == 0) database.Commit();
  }
  EXPECT_EQ(met, 500);
  EXPECT_EQ(map->GetEntryCount(), 250);
}

TEST(BTreeMap, KeepsTheObjectsThatItsWalkHandsOut) {
  MemoryDatabase database;
  auto* map = NewChild<HDWordMap>(database, "Map");
  for (uint32_t key = 1; key <= 100; ++key) map->Add(key, database.NewObject<HTarget>());
  map = database.Reload(map);
  map->SetProperty("CanIterate", 1);
  map->SetProperty("CanDeactivate", 1);
  const HObjectPointer used(map->Seek(50));

  std::vector<uint32_t> oids;
  HObjectPointer remembered;
  HObjectPointer variable;  // as a page's loop has it
  map->GetIterator();
  // Moves the walk just started to key 90. The default direction is downwards, so keys 90 to 1
  // follow, which makes 90 objects.
  map->SeekKey(90);
  EXPECT_EQ(map->GetCurrentObject().key, 90u);
  while (map->HasNext()) {
    variable.Set(map->Next());
    ASSERT_NE(variable.Get(), nullptr);
    oids.push_back(variable.Get()->GetOID());
    if (oids.size() == 10) remembered = variable;
  }
  EXPECT_EQ(oids.size(), 90u);
  EXPECT_THROW(map->GetCurrentObject(), HToolsException);
  EXPECT_NE(used.Get(), nullptr);
  EXPECT_NE(remembered.Get(), nullptr);
  // From here a read would mean that an object handed out had been freed, even one that no pointer
  // in this test still holds.
  database.reads = 0;
  for (const uint32_t oid : oids) database.GetObject(oid);
  EXPECT_EQ(database.reads, 0);
}

TEST(BTreeMap, RefusesWhatIsNotItsOwn) {
  MemoryDatabase database;
  MemoryDatabase elsewhere;
  HTarget* object = database.NewObject<HTarget>();
  HDWordMap* unstored = database.NewObject<HDWordMap>();
  EXPECT_FALSE(unstored->Add(1, object));
  auto* map = NewChild<HDWordMap>(database, "Map");
  EXPECT_FALSE(map->Add("1", object)) << "a text is no number";
  // Ids belong to one database, so an object of another one is refused.
  EXPECT_FALSE(map->Add(1, elsewhere.NewObject<HTarget>()));
  EXPECT_FALSE(map->Add(1, nullptr));
  EXPECT_TRUE(map->Add(1, object));
  EXPECT_FALSE(map->Add(2, object)) << "it is stored already";
  EXPECT_EQ(map->GetEntryCount(), 1);
}

TEST(BTreeMap, UniqueKeysStayUnique) {
  MemoryDatabase database;
  auto* map = NewChild<HDWordMap>(database, "Map");
  HTarget* one = database.NewObject<HTarget>();
  HTarget* two = database.NewObject<HTarget>();
  map->Add(1, one);
  map->Add(2, two);
  EXPECT_FALSE(map->Add(1, database.NewObject<HTarget>()));
  EXPECT_FALSE(map->AddLink(1, two));
  // Key 2 is taken, so the change is refused and the entry stays under 1, where the next line
  // finds it.
  EXPECT_FALSE(map->ChangeKey(1, one->GetOID(), 2));
  EXPECT_EQ(map->Seek(1), one);
  EXPECT_TRUE(map->ChangeKey(1, one->GetOID(), 3));
  EXPECT_EQ(map->Seek(3), one);
  EXPECT_EQ(map->Seek(1), nullptr);
  EXPECT_TRUE(map->RemoveByKey(2));
  EXPECT_EQ(map->GetEntryCount(), 1);
}

TEST(BTreeMap, LinksLeaveObjectsWithTheirOwner) {
  MemoryDatabase database;
  auto* map = NewChild<HTimeStampMap>(database, "Map");
  HTarget* object = NewChild<HTarget>(database, "Elsewhere");
  const HValue key = HValue::TimeStamp(5);
  EXPECT_TRUE(map->AddLink(key, object));
  // The same object under the same key is refused a second time, although this map allows several
  // objects under one key.
  EXPECT_FALSE(map->AddLink(key, object));
  EXPECT_TRUE(map->Detach(key, object));
  EXPECT_FALSE(map->Detach(key, object));
  EXPECT_EQ(map->GetEntryCount(), 0);
  EXPECT_EQ(database.GetNamedObject("Elsewhere"), object);
}

TEST(BTreeMap, ReportsANodeThatIsGone) {
  MemoryDatabase database;
  auto* map = NewChild<HDWordMap>(database, "Map");
  HTarget* object = database.NewObject<HTarget>();
  map->Add(1, object);
  // The node has the id after the object's. The reload makes the map fetch it anew, and the search
  // must then throw instead of answering that the key is absent.
  database.RemoveOID(object->GetOID() + 1);
  map = database.Reload(map);
  EXPECT_THROW(map->ContainsKey(1), HToolsException);
}

TEST(MultiDWordMap, LinksAnyNumberOfStoredObjects) {
  MemoryDatabase database;
  auto* map = NewChild<HMultiDWordMap>(database, "Map");
  HTarget* first = NewChild<HTarget>(database, "First");
  HTarget* second = NewChild<HTarget>(database, "Second");
  // Unlike the maps that own their objects, this one links to them, so it takes just those that
  // already have a place in the database.
  EXPECT_FALSE(map->Add(7, database.NewObject<HTarget>())) << "not stored";
  EXPECT_TRUE(map->Add(7, first));
  EXPECT_TRUE(map->Add(7, second));

  HCollection* found = AsCollection(map->Seek(7));
  found->GetIterator();
  EXPECT_EQ(found->GetCount(), 2);
  EXPECT_EQ(found->GetHead(), second) << "the later one first";
  // Key 7 has two objects, so the key does not say which one to remove; Remove with an id does.
  EXPECT_THROW(map->RemoveByKey(7), HToolsException);
  EXPECT_TRUE(map->Remove(7, first->GetOID()));
  EXPECT_TRUE(database.ContainsOID(first->GetOID()));
}

// Whoever changes many objects of one key takes them out in their order, or from the latest down.
TEST(BTreeMap, FindsTheOldestAndTheLatestOfOneKeyWithoutTheOthers) {
  MemoryDatabase database;
  auto* map = NewChild<HTimeStampMap>(database, "Map");
  std::vector<uint32_t> oids;
  for (int i = 0; i < 10000; ++i) {
    HTarget* object = database.NewObject<HTarget>();
    map->Add(HValue::TimeStamp(7), object);
    oids.push_back(object->GetOID());
  }
  for (const uint32_t oid : {oids.front(), oids.back()}) {
    map = database.Reload(map);
    // Counting starts after the reload, so the reads are those of Remove alone. The limit of 6
    // rules out going through the nodes of all 10000 equal keys, for the oldest as for the latest.
    database.reads = 0;
    EXPECT_TRUE(map->Remove(HValue::TimeStamp(7), oid));
    EXPECT_LE(database.reads, 6) << oid;
  }
}

TEST(DateMap, KeepsSeveralObjectsOfADay) {
  MemoryDatabase database;
  auto* map = NewChild<HDateMap>(database, "Map");
  const HDate day(2024, 2, 29);
  HTarget* first = database.NewObject<HTarget>();
  HTarget* second = database.NewObject<HTarget>();
  // A time stamp is no date, so this map refuses it as a key; the object stays free and can be
  // added under a day next.
  EXPECT_FALSE(map->Add(HValue::TimeStamp(0), first));
  EXPECT_TRUE(map->Add(day, first));
  EXPECT_TRUE(map->Add(day, second));
  map = database.Reload(map);
  EXPECT_EQ(map->ListKey(day).size(), 2u);
  EXPECT_EQ(map->FindFirst(day)->key, day);
}

TEST(TreeSet, IsACollectionThatOwnsItsMembers) {
  MemoryDatabase database;
  auto* set = NewChild<HTreeSet>(database, "Set");
  EXPECT_EQ(AsMap(set), nullptr);
  HCollection* members = AsCollection(set);
  HTarget* first = database.NewObject<HTarget>();
  HTarget* second = database.NewObject<HTarget>();
  EXPECT_FALSE(members->Contains(first));
  EXPECT_TRUE(members->Add(first));
  EXPECT_TRUE(members->Add(second));
  EXPECT_FALSE(members->Add(second));

  HIterator* it = members->GetIterator();
  ASSERT_TRUE(it->HasNext());
  EXPECT_EQ(it->Next(), second) << "the newest first";
  // The id is taken while the object exists, because Remove deletes it.
  const uint32_t oid = first->GetOID();
  EXPECT_TRUE(members->Remove(first));
  // The removed object was the one the walk would have given next, so the walk has to notice and
  // end.
  EXPECT_FALSE(it->HasNext());
  EXPECT_FALSE(database.ContainsOID(oid));
  EXPECT_EQ(members->GetByOID(oid), nullptr);
  EXPECT_EQ(members->GetCount(), 1);
}

TEST(RelationMap, KeepsTheKeyInTheMembersReference) {
  MemoryDatabase database;
  HTarget* owner = NewChild<HTarget>(database, "Owner");
  HTarget* member = NewChild<HTarget>(database, "Member");
  ASSERT_TRUE(
      owner->CreateRelation("Index", database.NewObject<HTimeStampRelation>(), "Owner", kKeyed));
  HMap* map = AsMap(owner->GetRelation("Index"));
  ASSERT_TRUE(map->Add(HValue::TimeStamp(1), member));
  EXPECT_EQ(member->GetRelation("Owner"), owner);
  // The member's reference holds one key, so a second entry for it in this map is refused.
  EXPECT_FALSE(map->AddLink(HValue::TimeStamp(2), member));

  HRelationItem* item = nullptr;
  ASSERT_TRUE(map->ChangeKey(HValue::TimeStamp(1), member->GetOID(), HValue::TimeStamp(9)));
  // The reference is asked for after the change of key, so it shows that the map has carried the
  // new key over to the member.
  member->GetRelationOfKind("Owner", kMemberOfMap, &item);
  EXPECT_EQ(item->key, HValue::TimeStamp(9));

  // From the member's side the entry is found by that key.
  ASSERT_TRUE(member->RemoveRelation("Owner"));
  EXPECT_EQ(QueryRelationPart(owner->GetRelation("Index")) != nullptr, true);
  EXPECT_FALSE(map->ContainsKey(HValue::TimeStamp(9)));

  ASSERT_TRUE(map->Add(HValue::TimeStamp(3), member));
  // Removing the index also clears the reference in the member, but the member itself stays, as a
  // relation does not own it.
  ASSERT_TRUE(owner->RemoveRelation("Index"));
  EXPECT_EQ(member->GetRelation("Owner"), nullptr);
  EXPECT_EQ(database.GetNamedObject("Member"), member);
}

TEST(RelationSet, LinksMembersFromEitherSide) {
  MemoryDatabase database;
  HTarget* owner = NewChild<HTarget>(database, "Owner");
  HTarget* member = NewChild<HTarget>(database, "Member");
  ASSERT_TRUE(
      owner->CreateRelation("Members", database.NewObject<HRelationSet>(), "Owner", kOneToMany));
  // Here the link is made from the member's side and must appear in the owner's set. The removal
  // below goes the other way and must clear the member's reference.
  ASSERT_TRUE(member->CreateRelation("Owner", owner, "Members", kMemberOfList));
  HCollection* members = AsCollection(owner->GetRelation("Members"));
  EXPECT_TRUE(members->Contains(member));
  EXPECT_TRUE(members->Remove(member));
  EXPECT_EQ(member->GetRelation("Owner"), nullptr);
}

TEST(BTreeMap, ASetTakesEachMemberOnce) {
  struct SetOfStored : HTreeSet {
    using HTreeSet::HTreeSet;
    // Accepts whatever comes, so the refusal of the second Add can only come from the set's own
    // check for duplicates.
    bool AcceptNew(HPersist*, const HValue&) override { return true; }
  };
  MemoryDatabase database;
  auto* set = NewChild<SetOfStored>(database, "Set");
  EXPECT_TRUE(set->Add(database.GetRoot()));
  EXPECT_FALSE(set->Add(database.GetRoot()));
  EXPECT_EQ(set->GetCount(), 1);
}

TEST(BTreeMap, AWalkMayOutliveItsMapButCannotGoOn) {
  MemoryDatabase database;
  auto* map = NewChild<HTimeStampMap>(database, "Map");
  for (const int32_t key : {1, 2}) map->Add(HValue::TimeStamp(key), database.NewObject<HTarget>());
  HMapWalk ended(map);
  while (ended.Next()) continue;
  HMapWalk halfway(map);
  ASSERT_TRUE(halfway.Next());

  database.CommitAndContinue();
  // A finished walk goes on answering null, while one stopped halfway throws, so that a lost map
  // is not taken for the end of the entries.
  EXPECT_EQ(ended.Next(), nullptr);
  EXPECT_THROW(halfway.Next(), HToolsException);
}
