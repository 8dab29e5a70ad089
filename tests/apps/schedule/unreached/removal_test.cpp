/*
 * Removes the events of a departing user in timed, resumable pieces, and kills the process once on
 * the way, to see that an event, its notice and its comment go together. The fixture's constructor
 * builds the data, the removals run as jobs, and CheckWhole then reads the stored state back in a
 * request of jiro's own. A cursor carries the position from one call to the next.
 */
#include "apps/schedule/events/belongings.h"
#include "apps/schedule/events/follows.h"
#include "apps/schedule/notices/follow_notices.h"
#include "apps/schedule/notices/read_marks.h"
#include "apps/schedule/schedule_test.h"
#include "apps/schedule/unreached/user_removal.h"
#include "objectdb/stores/sqlite_database.h"
#include "support/processes.h"

namespace {

// Jiro is to leave. Every tenth of his 250 events has a comment, and his notices name them all.
class UserRemoval : public ScheduleTest {
 protected:
  UserRemoval() {
    site.Post("taro", [&] {
      for (int32_t i = 0; i < 250; ++i) {
        const HDate day = May(1 + i / 8);
        // The first 240 are single events, eight to a day from May 1 to May 30; the last ten recur
        // monthly.
        own.push_back(Add("own", i < 240 ? At(day) : Every({Rule::kMonthly, 15}, day), {{jiro}}));
        if (i % 10 == 0 && i < 240) AddFollow({day, own.back(), "comment"});
        if (i % 25 == 0) Add("shared", At(day), {{jiro, i % 2 ? ken : sales}});
      }
      Add("of ken", Every({Rule::kDaily}, May(1)), {{ken}});
    });
    for (int i = 0; i < 6; ++i) site.Post("jiro", [] { ReadNotifySpool(); });
  }

  // Answers how many of his own are left. Each has all that it had, or nothing.
  int32_t CheckWhole() {
    return site.Get("jiro", [&] {
      int32_t left = 0;
      for (size_t i = 0; i < own.size(); ++i) {
        HCalendarEvent* event = FindStoredEvent(own[i]);
        left += event != nullptr;
        EXPECT_EQ(FindEventById(own[i]).has_value(), event != nullptr) << i;
        EXPECT_EQ(FindFollowNotice(own[i]) != nullptr, event != nullptr) << i;
        EXPECT_TRUE(!event || i % 10 != 0 || i >= 240 || ResolveEventFollow(*event)) << i;
      }
      // Eleven others must outlast the removal: ten shared ones, for i = 0, 25, ..., 225, and the
      // daily one of ken.
      EXPECT_EQ(GetSharedCalendarMap().GetCount(), left + 11);
      return left;
    });
  }

  Ids own;
};

TEST_F(UserRemoval, LeavesNothingHalfRemovedWhenItIsKilled) {
  const auto remove = [&] {
    site.Job([&] {
      RemovalCursor cursor;
      EXPECT_FALSE(RemoveUserEvents(jiro, cursor));
    });
  };
  ASSERT_EQ(CheckWhole(), 250);
  ASSERT_TRUE(RunAndKill(KillPoint::kBeforeCommit, 2, remove));
  // At least one commit came before the kill, so some events are gone, yet the rest must still be
  // whole.
  EXPECT_THAT(CheckWhole(), testing::AllOf(testing::Gt(100), testing::Lt(250)));
  remove();
  EXPECT_EQ(CheckWhole(), 0);
}

TEST_F(UserRemoval, GoesOnWhereItsTimeRanOut) {
  RemovalCursor cursor;
  const auto remove = [&](int32_t seconds) {
    return site.Job([&] { return RemoveUserEvents(jiro, cursor, std::chrono::seconds(seconds)); });
  };
  // Without time each call looks at one event. The first is removed, and the second is shared.
  EXPECT_TRUE(remove(0));
  EXPECT_EQ(cursor.event_id, 0u);
  for (int32_t i = 0; i < 4; ++i) EXPECT_TRUE(remove(0));
  // Five calls have now looked at five events. One was shared, so four of his own are gone and 250
  // - 4 = 246 are left.
  EXPECT_EQ(CheckWhole(), 246);
  EXPECT_FALSE(remove(180));
  EXPECT_EQ(CheckWhole(), 0);
  EXPECT_EQ(ErrorAs("taro", [&] { RemoveUserEvents(room, cursor); }), 14307);
}

TEST_F(UserRemoval, ClearsNoticesInAnotherUsersStore) {
  site.Post("taro", [&] {
    HSQLiteDatabase store;
    EXPECT_TRUE(ClearUserEventNotices(jiro, own[0], store));
    EXPECT_TRUE(store.Commit());
  });
  site.Get("jiro", [&] {
    EXPECT_FALSE(FindFollowNotice(own[0]));
    EXPECT_TRUE(FindFollowNotice(own[1]));
  });
}

}  // namespace
