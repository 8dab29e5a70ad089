/*
 * Stores personal groups on behalf of the logged-in user and checks the links this makes on both
 * sides, then the errors for bad input and the objects that hold a day of the time card. The
 * fixture fills named tables in a memory database and makes Ann the visitor, whom the code under
 * test takes as the owner.
 */
#include "system/personal_groups.h"

#include <gtest/gtest.h>

#include "apps/objects/users.h"
#include "foundation/exception.h"
#include "objectdb/model/relation.h"
#include "system/personal_logic.h"
#include "visited_system.h"

namespace {

// Ann is logged in; she and Bob are the users, and there is one facility.
class PersonalGroupsTest : public testing::Test {
 protected:
  PersonalGroupsTest() {
    RegisterCommonClasses();
    ann_ = Add<HUser>("Users");
    bob_ = Add<HUser>("Users");
    room_ = Add<HTarget>("Facilities");
    system_.store.SetNamedObject(system_.store.NewObject<HTarget>(), "Personal");
    system_.visitor = ann_;
  }
  template <class T>
  T* Add(const char* table) {
    MemoryDatabase& store = system_.store;
    // The first object of a table creates the table, so the constructor can add to it without any
    // order of setup.
    if (!store.GetNamedObject(table)) {
      store.SetNamedObject(store.NewObject<HContainerList>(), table);
    }
    T* object = store.NewObject<T>();
    AsCollection(store.GetNamedObject(table))->Add(object);
    return object;
  }
  static bool IsLinked(HTarget* object, const char* relation, HObject* other) {
    HCollection* others = AsCollection(object->GetRelation(relation));
    // An object that never got this relation counts as not linked.
    return others && others->Contains(other);
  }

  VisitedSystem system_;
  HUser* ann_;
  HUser* bob_;
  HTarget* room_;
};

TEST_F(PersonalGroupsTest, HaveMembersThatKnowThem) {
  // ID 0 makes a new group. The member 4711 is nobody's ID and is passed over without an error.
  HObject& group = PersonalLogic::StoreMyGroup(
      0, {.name = "Lunch", .users = {bob_->GetOID(), 4711}, .facilities = {room_->GetOID()}});
  EXPECT_EQ(group.GetProperty("Name"), HValue("Lunch"));
  EXPECT_EQ(group.GetProperty("ismygroup"), HValue(1));
  EXPECT_TRUE(AsCollection(ann_->GetObject("MyGroups"))->Contains(&group));
  EXPECT_TRUE(IsLinked(bob_, "UserGroups", &group));
  EXPECT_TRUE(IsLinked(room_, "FacilityGroups", &group));
  // The group wasn't stored as the top one, so Ann has no such link yet.
  EXPECT_EQ(ann_->GetRelation("Group"), nullptr);

  // Storing under an existing ID changes the same object and replaces its members as a whole: Bob
  // goes, and so does the room, because no facilities are given this time.
  PersonalLogic::StoreMyGroup(group.GetOID(),
                              {.name = "Tea", .users = {ann_->GetOID()}, .is_top = true});
  EXPECT_EQ(group.GetProperty("Name"), HValue("Tea"));
  EXPECT_TRUE(IsLinked(ann_, "UserGroups", &group));
  EXPECT_FALSE(IsLinked(bob_, "UserGroups", &group));
  EXPECT_FALSE(IsLinked(room_, "FacilityGroups", &group));
  // The mark as top group is kept as a link in each direction.
  EXPECT_EQ(ann_->GetRelation("Group"), &group);
  EXPECT_EQ(AsTarget(&group)->GetRelation("Top"), ann_);
}

TEST_F(PersonalGroupsTest, AreRefusedWithoutAUserOrAReadableName) {
  const auto store = [](uint32_t id, const char* name) {
    try {
      PersonalLogic::StoreMyGroup(id, {.name = name});
    } catch (const HServerException& exception) {
      return exception.GetCode();
    }
    // Zero means that nothing was thrown.
    return 0;
  };
  // The byte 0xff can't occur in UTF-8, so the name is unreadable.
  EXPECT_EQ(store(0, "\xff"), 10204);
  EXPECT_EQ(store(4711, "Lunch"), 501);
  // Comes last, since the other refusals are to be seen with a user logged in.
  system_.visitor = nullptr;
  EXPECT_EQ(store(0, "Lunch"), 10102);
}

TEST_F(PersonalGroupsTest, ATimeCardHasOneObjectForEachDay) {
  HTarget& day = HPersonalLogic::GetTimeCardDay(HDate(2024, 5, 1));
  EXPECT_EQ(day.GetProperty("Date"), HValue(HDate(2024, 5, 1)));
  // Addresses are compared: asking again must find the object made before, not build an equal one.
  EXPECT_EQ(&HPersonalLogic::GetTimeCardDay(HDate(2024, 5, 1)), &day);
  EXPECT_NE(&HPersonalLogic::GetTimeCardDay(HDate(2024, 5, 2)), &day);
}

}  // namespace
