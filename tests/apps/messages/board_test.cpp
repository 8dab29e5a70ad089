/*
 * Checks the bulletin board from posting to purging: terms, rights, subscriptions, attachments,
 * imports and paging. A test usually writes as one user within site.Post, moves the clock, and
 * then looks as another user, because what is visible depends on the reader, the box and the time.
 * Expected refusals are compared as error numbers through ErrorOf, which gives 0 where nothing is
 * thrown. Board adds to PostOffice the making of categories and a walk through all pages of the
 * list.
 */
#include "apps/files/shared_file.h"
#include "apps/messages/board/boxes.h"
#include "apps/messages/board/categories.h"
#include "apps/messages/board/subscriptions.h"
#include "apps/messages/board/whats_new.h"
#include "apps/messages/deletion.h"
#include "apps/messages/maintenance.h"
#include "post_office.h"
#include "support/phone.h"
#include "support/random_steps.h"

namespace {

// The fields of one end of a term, in May 2024 unless the day is none.
std::string End(const std::string& end, int day, const std::string& hour = "", int year = 2024) {
  // End("Finish", 2) gives
  // "&SetFinish=1&FinishDate.Year=2024&FinishDate.Month=5&FinishDate.Day=2&FinishTime.Hour=". The
  // leading "&" lets the result be appended to other fields. An empty hour means the whole day: a
  // term then begins with the day's first second or ends with its last.
  return "&Set" + end + "=1&" + end + "Date.Year=" + std::to_string(year) + "&" + end +
         "Date.Month=5&" + end + "Date.Day=" + std::to_string(day) + "&" + end +
         "Time.Hour=" + hour;
}

class Board : public PostOffice {
 protected:
  // The members are form fields such as "UID=3&UID=5"; UID=0 stands for everybody.
  uint32_t AddCategory(const std::string& members) const {
    return site.Post("", [&] { return CreateBulletinCategory("c", Form(members)).GetOID(); });
  }

  // A category that is open to those users alone, at that level.
  uint32_t AddClosedCategory(const Ids& users, AccessLevel level) const {
    const uint32_t id = AddCategory("");
    site.Post("", [&] {
      HProperties levels;
      // Taro manages each closed category, so the tests have a user who can post there whatever
      // level the others get.
      levels.SetValue(std::to_string(taro), int32_t{kManages});
      for (const uint32_t user : users) levels.SetValue(std::to_string(user), int32_t{level});
      StoreBulletinBoxOrCategoryAccess(0, id, levels);
    });
    return id;
  }

  // All pages of the board's list, each from the head that the one before names.
  Ids ListPages(const UserName& user, int32_t rows) const {
    Ids ids;
    // Each page is a request of its own, so the place to go on from is kept outside the loop. Both
    // values are empty at first, which asks for the first page.
    HValue head, head_id;
    do {
      site.Get(user, [&] {
        HBulletinList& list = HBulletinList::Open(messages::kBoardNews.Find(messages::GetBoard()));
        list.SetProperty("Rows", rows);
        list.SetProperty("Head", head);
        list.SetProperty("HID", head_id);
        for (list.GetIterator(); list.HasNext();) ids.push_back(list.Next()->GetOID());
        head = list.GetProperty("Next");
        head_id = list.GetProperty("NID");
        // A page that names a successor must be full; only the last one may be shorter.
        if (!head.IsEmpty()) {
          EXPECT_EQ(list.GetCount(), rows);
        }
      });
    } while (!head.IsEmpty());
    return ids;
  }
};

TEST_F(Board, ChecksTheTermOfAForm) {
  // At the start an hour of 8 on 1 May is already past and 9 is not. Day 257 is 256 + 1 and would
  // pass for the first if it were cut to a byte. Publishing at 18 and finishing on the same day
  // without an hour is in order, since the finish then means the end of that day.
  const std::pair<std::string, int32_t> kCases[] = {
      {End("Publish", 1), 0},
      {End("Publish", 1, "9") + End("Finish", 1, "9"), 0},
      {End("Publish", 2, "18") + End("Finish", 2), 0},
      {End("Publish", 32), 14825},
      {End("Publish", 257), 14825},
      {End("Publish", 2, "25"), 14825},
      {End("Finish", 0), 14826},
      {End("Publish", 1, "", 2023), 14827},
      {End("Publish", 1, "8"), 14828},
      {End("Finish", 1, "", 2023), 14829},
      {End("Finish", 1, "8"), 14830},
      {End("Publish", 3) + End("Finish", 2), 14831},
      {End("Publish", 2, "10") + End("Finish", 2, "9"), 14831},
  };
  for (const auto& [fields, error] : kCases) {
    EXPECT_EQ(ErrorOf([&] { Post("taro", fields); }), error) << fields;
  }
}

TEST_F(Board, ATermIncludesBothItsEnds) {
  const MessageAddress entry = Post("taro", End("Publish", 2) + End("Finish", 3));
  const std::pair<HDateTime, const char*> kStates[] = {{{2024, 5, 1, 23, 59, 59}, "IsMyWaiting"},
                                                       {{2024, 5, 2, 0, 0}, "IsPublishing"},
                                                       {{2024, 5, 3, 23, 59, 59}, "IsPublishing"},
                                                       {{2024, 5, 4, 0, 0}, "IsFinished"}};
  // The moments lie one second to either side of both ends: the entry waits until 1 May 23:59:59,
  // is shown from 2 May 0:00 and is over on 4 May 0:00.
  for (const auto& [moment, state] : kStates) {
    site.SetTime(moment);
    EXPECT_EQ(Read(entry, state), "1") << state;
  }
  // Beyond what a time stamp can hold.
  EXPECT_EQ(Read(Post("taro", End("Publish", 1, "", 2040)), "IsWaiting"), "1");
  EXPECT_EQ(Read(Post("taro", End("Finish", 1, "", 2040)), "IsPublishing"), "1");
}

TEST_F(Board, PagesShowEachVisibleEntryOnceWhileTheClockPassesTheTerms) {
  struct Entry {
    uint32_t id;
    int first_day, last_day;
    bool is_closed, is_own;
  };
  Chance chance;
  const uint32_t closed = AddClosedCategory({}, kReads);
  std::vector<Entry> entries;
  for (int i = 0; i < 60; ++i) {
    // The first day is at most 4 and the last at least 4, so no term ends before it begins, which
    // posting would refuse.
    Entry entry{0, chance.Between(1, 4), chance.Between(4, 7), chance.OneIn(4), false};
    // Hanako has no right in the closed category and could not post there, so only open entries
    // can be her own.
    entry.is_own = !entry.is_closed && chance.OneIn(4);
    entry.id = Post(entry.is_own ? hanako : taro,
                    "CanFollow=1" + End("Publish", entry.first_day) + End("Finish", entry.last_day),
                    0, entry.is_closed ? closed : 0)
                   .id;
    entries.push_back(entry);
    // The clock moves after about one entry in three, so many entries share a second and the pages
    // have to divide them without loss or repetition.
    if (chance.OneIn(3)) site.PassTime(1);
  }
  // By day 8 the last term is over, and only hanako's own entries are left for her to see.
  for (int day = 1; day <= 8; ++day) {
    site.SetTime({2024, 5, day, 12, 0});
    Follow("taro", MessageAddress::Entry(chance.Pick(entries).id), "up");
    Ids visible;
    for (const Entry& e : entries) {
      // The rule written out for hanako as reader: closed entries never, her own at any time, the
      // others from their first to their last day, both included.
      if (!e.is_closed && (e.is_own || (e.first_day <= day && day <= e.last_day))) {
        visible.push_back(e.id);
      }
    }
    // A page of 100 rows holds all 60 entries at once. The small pages, joined, must then give the
    // same entries in the same order.
    const Ids whole = ListPages("hanako", 100);
    EXPECT_THAT(whole, testing::UnorderedElementsAreArray(visible)) << "day " << day;
    EXPECT_EQ(ListPages("hanako", chance.Between(1, 7)), whole);
  }
}

TEST_F(Board, TheBoxSaysWhoMayPostFollowAndBeMentioned) {
  // Reading alone allows hanako neither to post nor to follow, but it is enough for being
  // mentioned. Jiro cannot read here, so mentioning him is refused.
  const uint32_t category = AddClosedCategory({hanako}, kReads);
  const MessageAddress entry = Post("taro", "CanFollow=1", 0, category);
  EXPECT_EQ(ErrorOf([&] { Post("hanako", "", 0, category); }), 10103);
  EXPECT_EQ(ErrorOf([&] { Follow("hanako", entry, "no"); }), 10103);
  EXPECT_EQ(ErrorOf([&] { Follow("taro", entry, "yes", {hanako}); }), 0);
  EXPECT_EQ(ErrorOf([&] { Follow("taro", entry, "no", {jiro}); }), 13983);
  // Where follows are off, the call returns 0 as the id and raises no error.
  EXPECT_EQ(Follow("hanako", Post("taro", ""), "follows are off"), 0u);
  const MessageAddress waiting = Post("taro", "CanFollow=1" + End("Publish", 9));
  // The entry is not published before the 9th. Hanako could not open it yet, so she cannot be
  // mentioned either.
  EXPECT_EQ(ErrorOf([&] { Follow("taro", waiting, "no", {hanako}); }), 13983);
}

TEST_F(Board, NobodyWritesInTheNameOfAGroupThatHeIsNotIn) {
  // Taro belongs to Sales only. A foreign group does not stop the entry; its name is just left
  // out, when posting as well as when editing.
  for (const auto& [group, kept] :
       {std::pair{"Sales", "Sales"}, {"Works", ""}, {"The+Board", ""}}) {
    const std::string field = std::string("&Group=") + group;
    const MessageAddress entry = Post("taro", "CanFollow=1" + field);
    EXPECT_EQ(Read(entry, "Group"), kept);
    site.Post("taro", [&] { EditBulletinMessage(Form("Subject=a" + field), entry.id); });
    // Both fields are joined to check them at once: "SalesSales" for his own group, nothing for
    // the others.
    EXPECT_EQ(Read(entry, "ModifierGroup") + Read(entry, "ContentsModifierGroup"),
              std::string(kept) + kept);
  }
}

TEST_F(Board, OnlyTheWriterEditsAndDeletes) {
  const MessageAddress entry = Post("taro", "Subject=old&Data=text" + End("Publish", 1));
  site.SetTime({2024, 5, 3, 9, 0});
  const auto edit = [&](const char* user, const std::string& fields) {
    return ErrorOf([&] { site.Post(user, [&] { EditBulletinMessage(Form(fields), entry.id); }); });
  };
  EXPECT_EQ(edit("hanako", ""), 14823);
  // By now it is 3 May, so a finish on the 2nd would lie in the past.
  EXPECT_EQ(edit("taro", End("Finish", 2)), 14829);
  EXPECT_EQ(edit("taro", "Subject=new" + End("Publish", 1)), 0);  // that day has passed by now
  // The form had no Data, and an edit replaces the whole text, so the old words are gone and only
  // the subject remains.
  EXPECT_EQ(Read(entry, "Subject") + Read(entry, "Data"), "new");
  EXPECT_EQ(Read(entry, "MTime"), Read(entry, "ContentsMTime"));
  // With this switch off not even the writer may edit.
  site.Post("", [] { messages::GetBoard().SetProperty("CanModify", 0); });
  EXPECT_EQ(edit("taro", ""), 14824);

  EXPECT_EQ(ErrorOf([&] { site.Post("hanako", [&] { messages::DeleteMessage(entry); }); }), 10103);
  site.Post("taro", [&] { messages::DeleteMessage(entry); });
  EXPECT_THAT(ListPages("taro", 10), IsEmpty());
}

TEST_F(Board, MembersAndFollowersOfABoxAreItsSubscribers) {
  const uint32_t sales = site.GetGroupId("Sales");
  // The members are the group Sales, which holds taro and hanako, and ken as a single user.
  const uint32_t category =
      AddCategory("UID=" + std::to_string(sales) + "&UID=" + std::to_string(ken));
  const auto list = [&](uint32_t group, uint32_t category_id) {
    Ids users;
    for (const uint32_t user : {taro, hanako, jiro, ken}) {
      // No entry has been posted yet; 7 is simply an entry's number, the same one that hanako
      // unsubscribes from below.
      if (site.Get(user, [&] { return IsBulletinSubscriber(7, group, category_id, user); })) {
        users.push_back(user);
      }
    }
    return users;
  };
  EXPECT_THAT(list(0, category), ElementsAre(taro, hanako, ken));
  EXPECT_THAT(list(sales, 0), ElementsAre(taro, hanako));
  EXPECT_THAT(list(0, AddCategory("UID=0")), ElementsAre(taro, hanako, jiro, ken));

  // Three changes at once: jiro follows the group and the category by his own choice, hanako
  // leaves entry 7, and the category keeps taro as its only member. So ken drops out with his
  // membership, while jiro stays without one.
  site.Post("jiro", [&] { AddSubscribedGroup(sales), SetSubscribedCategories({category}); });
  site.Post("hanako", [] { UnsubscribeBulletinEntry(7); });
  site.Post("",
            [&] { UpdateBulletinCategory(category, Form("Name=d&UID=" + std::to_string(taro))); });
  EXPECT_THAT(list(0, category), ElementsAre(taro, jiro));
  EXPECT_THAT(list(sales, 0), ElementsAre(taro, jiro));

  // The entry gives the category a box. Deleting the category leaves that box behind without an
  // owner, which the next checks look for.
  Post("taro", "", 0, category);
  site.Post("", [&] {
    EXPECT_FALSE(HasOrphanedBulletinBoxes());
    DeleteBulletinCategory(category);
    EXPECT_TRUE(HasOrphanedBulletinBoxes());
    EXPECT_TRUE(FindBulletinBox(0, category));
  });
  EXPECT_THAT(list(0, category), IsEmpty());
  EXPECT_EQ(ErrorOf([&] { Post("taro", "", 0, category); }), 14814);
}

TEST_F(Board, NumberingOlderFollowsGoesOnWhereItsTimeRanOut) {
  const auto number = [&](int32_t budget) {
    return site.Post("", [&] { return NumberAllBulletinFollows(0, budget); });
  };
  EXPECT_EQ(number(0), NumberingResult::kNothingStored);
  const MessageAddress entries[] = {Post("taro", "CanFollow=1"), Post("taro", "CanFollow=1")};
  for (const MessageAddress& entry : entries) {
    Follow("hanako", entry, "answer");
    // Without the stored number an entry looks like one that was never numbered.
    site.Post("", [&] { GetMessageFor(entry).RemoveProperty("MaxFollowNum"); });
  }
  // A budget of 1 is used up by the first entry, so the second stays for a later call. A budget of
  // 0 sets no such end, and the call below finishes the rest.
  EXPECT_EQ(number(1), NumberingResult::kMoreToDo);
  EXPECT_EQ(Read(entries[0], "MaxFollowNum"), "1");
  EXPECT_EQ(Read(entries[1], "MaxFollowNum"), "");
  EXPECT_EQ(number(0), NumberingResult::kDone);
  EXPECT_EQ(Read(entries[1], "MaxFollowNum"), "1");
}

TEST_F(Board, AnAttachmentIsOnlyForWhomMayReadItsEntry) {
  const MessageAddress entry = MessageAddress::Entry(site.Post("taro", [] {
    AddUpload("File", "entry.txt", "the words of the file");
    return PostBulletinMessage(Form("CanFollow=1" + End("Publish", 5) + End("Finish", 8)), 0, 0);
  }));
  // An entry of taro's without files, used below to ask for a file by way of an entry it does not
  // belong to.
  const std::string other = std::to_string(Post("taro", "CanFollow=1").id);
  site.SetTime({2024, 5, 6, 12, 0});
  const uint32_t follow = site.Post("taro", [&] {
    AddUpload("File", "follow.txt", "the words of the file");
    return messages::AddFollow(entry, Form(""));
  });
  // The entry's own file comes first and the follow's second; the queries below rely on that
  // order.
  const auto [first, second] = site.Get("taro", [&] {
    const auto files = messages::ListThreadFiles(GetMessageFor(entry));
    return std::pair(std::to_string(files.at(0)->GetOID()), std::to_string(files.at(1)->GetOID()));
  });
  const std::string id = std::to_string(entry.id);
  const std::string by_entry = "p=messages/file&BC=1&BID=" + id;
  const std::string by_follow = by_entry + "&FRID=" + std::to_string(follow);
  // Each question logs in on a fresh phone, so no earlier answer or session can influence it.
  const auto gets = [&](const char* account, const std::string& query) {
    Phone phone(site);
    phone.LogIn(account);
    return phone.Get(query).bytes == "the words of the file";
  };
  Phone reader(site);
  reader.LogIn("hanako");
  const Answer page = reader.Get("p=board/view&BID=" + id);
  EXPECT_TRUE(page.Shows("entry.txt") && page.Shows("follow.txt"));

  // Day 2 lies before the term of 5 to 8 May, day 6 within it and day 9 after it. Hanako gets the
  // files only within the term, the writer on all three days.
  for (const auto& [day, is_shown] : {std::pair{2, false}, {6, true}, {9, false}}) {
    site.SetTime({2024, 5, day, 12, 0});
    for (const std::string& query :
         {by_entry + "&Shared=" + first, by_follow + "&Shared=" + second}) {
      EXPECT_EQ(gets("hanako", query), is_shown) << query << " on day " << day;
      EXPECT_TRUE(gets("taro", query)) << query << " on day " << day;
    }
    // Ways that must fail even while the entry is shown: the plain download, another entry, and a
    // follow that does not hold the file.
    for (const std::string& query : {
             "p=files/download&ID=" + first,
             "p=messages/file&BC=1&BID=" + other + "&Shared=" + first,
             by_follow + "&Shared=" + first,
         }) {
      EXPECT_FALSE(gets("hanako", query)) << query << " on day " << day;
    }
    // The right comes from the entry alone; the cabinet itself does not let her read the file.
    EXPECT_FALSE(site.Get("hanako", [&] { return CabinetMayReadFile(std::stoul(first)); }));
  }
}

TEST_F(Board, AMovedEntryTakesItsFilesUnderTheRightsOfItsNewBox) {
  const uint32_t closed = AddClosedCategory({hanako}, kWrites);
  const MessageAddress entry = MessageAddress::Entry(site.Post("taro", [] {
    AddUpload("File", "entry.txt", "content");
    return PostBulletinMessage(Form("CanFollow=1"), 0, 0);
  }));
  // Makes the follow 10 seconds younger than the entry, which the purge below depends on.
  site.PassTime(10);
  site.Post("taro", [&] {
    AddUpload("File", "follow.txt", "content");
    messages::AddFollow(entry, Form(""));
  });
  const auto count_readable = [&](const char* user) {
    return site.Get(user, [&] {
      // Counts the files in the thread whose folder the current user may read, those of follows
      // included.
      return std::ranges::count_if(
          messages::ListThreadFiles(GetMessageFor(entry)),
          [](HTarget* file) { return !cabinet::FindFolderOf(*file)->IsDenied(kReads); });
    });
  };
  EXPECT_EQ(count_readable("jiro"), 2);

  site.Post("", [&] { MoveBulletinMessages(Ids{entry.id}, 0, closed); });
  EXPECT_EQ(count_readable("jiro"), 0);
  EXPECT_EQ(count_readable("hanako"), 2);
  site.Get("taro", [&] {
    const HValue created = GetMessageFor(entry).GetProperty("CTime");
    // The entry is filed in the new box under its old creation time, and nothing of it stays in
    // the old box.
    EXPECT_TRUE(messages::kBoxEntries.Get(*FindBulletinBox(0, closed)).Contains(created, entry.id));
    EXPECT_EQ(messages::kBoxNews.Get(*FindBulletinBox(0, 0)).GetEntryCount(), 0);
  });

  site.PassTime(1);
  const auto purge = [&](PurgeScope scope, int32_t age, PurgeMode mode) {
    return site.Post("", [&] {
      return PurgeOldBulletinMessages(scope, closed, site.GetTimeStamp() - age, mode);
    });
  };
  // The entry is now 11 seconds old but its follow only 1, so with a limit of 5 seconds the thread
  // is still too young.
  EXPECT_EQ(purge(PurgeScope::kBoard, 5, PurgeMode::kRemove), 0);
  // Counting removes nothing, so the next call still finds the entry to remove.
  EXPECT_EQ(purge(PurgeScope::kBoard, 0, PurgeMode::kCount), 1);
  EXPECT_EQ(purge(PurgeScope::kCategory, 0, PurgeMode::kRemove), 1);
  // The files on disk have to go with the entry, the one of the follow too.
  EXPECT_THAT(site.ListFiles("xn5/file"), IsEmpty());
}

TEST_F(Board, AnImportWritesAWholeEntryOrNothing) {
  // The columns of a line are the creation time, writer, group, publishing time, finishing time,
  // subject and text; those at the end may be missing. Bad input is returned as an error number,
  // whereas the limit at the end of the test is thrown.
  const auto import = [&](const std::string& fields, std::vector<HString> line) {
    return site.Post("taro", [&] { return ImportBulletinMessage(Form(fields), line); });
  };
  const HString then = "2020/4/1 9:00";
  EXPECT_EQ(import("", {then}), 14805);
  EXPECT_EQ(import("GID=9999", {then}), 14814);
  EXPECT_EQ(import("GID=0", {"yesterday"}), 10401);
  EXPECT_EQ(import("GID=0", {then, "", "", "soon"}), 14825);
  // The finish is measured against the line's own creation time and not the clock: 1 March 2020
  // lies before 1 April 2020, while a term wholly in the past is no error by itself.
  EXPECT_EQ(import("GID=0", {then, "", "", "", "2020/3/1 9:00"}), 14830);
  EXPECT_EQ(import("GID=0", {then, "", "", "2020/6/1 9:00", "2020/5/1 9:00"}), 14831);
  EXPECT_EQ(import("GID=0" + End("Finish", 32), {then}), 14826);
  // None of the refused lines may leave anything behind.
  EXPECT_EQ(site.Get("taro", [] { return GetMessageTreeSet(MessageKind::kBulletin).GetCount(); }),
            0);

  EXPECT_EQ(import("GID=0", {then, "Old Writer", "Old Group", "", "", "Subject", "Text"}), 0);
  site.Get("hanako", [&] {
    HObject* entry = HMapWalk(&GetMessageTreeSet(MessageKind::kBulletin)).Next();
    // The writer is kept as a name without a user, so UID is empty, and follows are not disabled:
    // "Old Writer" + "" + "0".
    EXPECT_EQ(Text(entry, "Creator") + Text(entry, "UID") + Text(entry, "DisableFollow"),
              "Old Writer0");
    const HValue created = HValue::TimeStamp(HDateTime(2020, 4, 1, 9, 0).GetTime());
    EXPECT_TRUE(
        messages::kBoxEntries.Get(*FindBulletinBox(0, 0)).Contains(created, entry->GetOID()));
  });
  // The one imported entry already fills this limit.
  site.Configure("UpperLimit", "BulletinCount", 1);
  EXPECT_EQ(ErrorOf([&] { import("GID=0", {then}); }), 14835);
}

TEST_F(Board, FindsThePagesAndEntriesAround) {
  Ids ids;
  // Each entry gets a second of its own, so their order is certain. The third is not published
  // before the 9th and must be passed over.
  for (int i = 0; i < 5; ++i, site.PassTime(1)) {
    ids.push_back(Post("taro", i == 2 ? End("Publish", 9) : "").id);
  }
  site.Get("hanako", [&] {
    // Four entries are visible and a page has two. From 1 the page before would start at -1 and is
    // moved to 0; from 3 the next would start at 5, past the end, so there is none. A start of 9
    // lies beyond the list and leads back to 2, the last page.
    for (const auto& [start, previous, next] :
         {std::tuple{0, -1, 2}, {1, 0, 3}, {2, 0, -1}, {3, 1, -1}, {9, 2, -1}}) {
      const BulletinNeighbours pages = PageBulletinWhatsNew(start, 2, {.publishing_only = true});
      EXPECT_EQ(std::pair(pages.previous, pages.next), std::pair(previous, next)) << start;
    }
    // Newest first, the fifth entry comes before the fourth, and the second after it, because the
    // waiting third is skipped.
    const BulletinNeighbours entries = FindBulletinNeighbours(ids[3]);
    EXPECT_EQ(std::pair(entries.previous, entries.next),
              std::pair(int32_t(ids[4]), int32_t(ids[1])));
  });
}

}  // namespace
