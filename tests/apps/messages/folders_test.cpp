/*
 * Tests a user's personal folders: the folder tree, the filters that sort delivered messages, the
 * trash and its cleaning, memos and their limit, and the search over all of it. Folder functions
 * work on the store of the user whose request is running, so nearly every step sits inside
 * site.Post or site.Get with a user's name. A message reaches a receiver's folders only when
 * Deliver runs for him, and filters are applied at that moment. The search tests compare random
 * pages and parts with the result of one undivided search.
 */
#include <functional>

#include "apps/files/trash.h"
#include "apps/messages/folders/filters.h"
#include "apps/messages/folders/memos.h"
#include "apps/messages/folders/search.h"
#include "apps/messages/folders/trash.h"
#include "apps/messages/personal/receivers.h"
#include "post_office.h"
#include "server/named_objects.h"
#include "support/program.h"
#include "support/random_steps.h"

namespace {

using Folders = PostOffice;

// Works only inside a request, since the folder is looked up for the user who is logged in.
uint32_t IdOf(FixedFolder which) { return GetPersonalFixedFolder(which).GetOID(); }

TEST_F(Folders, FormATreeBelowTheRoot) {
  site.Post("taro", [] {
    const uint32_t top = AddPersonalFolder("top <b>", "", 0);
    const uint32_t child = AddPersonalFolder("child", "", top);
    const uint32_t grandchild = AddPersonalFolder("grandchild", "", child);
    // Moving a folder below its own descendant would cut a ring off from the root, so the call
    // refuses and changes nothing.
    EXPECT_FALSE(MovePersonalFolder(top, grandchild));
    EXPECT_FALSE(MovePersonalFolder(IdOf(FixedFolder::kInbox), top));
    // A name of blanks counts as no name.
    EXPECT_EQ(ErrorOf([&] { ModifyPersonalFolder(child, " ", "", 0); }), 10204);
    EXPECT_TRUE(MovePersonalFolder(grandchild, top));

    // This switches off top and everything below it. The next line switches on child alone, so
    // grandchild, which now lies beside child, stays off.
    SetPersonalFolderSubscribed(GetPersonalFolder(top), false, FolderScope::kWithSubfolders);
    SetPersonalFolderSubscribed(GetPersonalFolder(child), true);
    EXPECT_FALSE(IsPersonalFolderSubscribed(grandchild));
    IncrementFolderUnreadCount(GetPersonalFolder(child));
    int32_t lines = 0;
    // Names are escaped for HTML, a subfolder is indented by one space, and the unread count of 1
    // stands behind the name. The list holds top and child, but not grandchild.
    EXPECT_EQ(messages::FormatFolderOptions(GetPersonalFolder(child), {child, true}, lines),
              HString::Formatted("<option value=%lu>top &lt;b&gt;  \n"
                                 "<option value=%lu selected>&nbsp;child * (1)\n",
                                 top, child));

    // The memo lies one level below the folder that gets deleted. The folders themselves
    // disappear, while their contents must end up in the trash.
    const uint32_t memo = AddMemo({"kept"}, grandchild);
    EXPECT_EQ(DeletePersonalFolder(IdOf(FixedFolder::kInbox), {}), deletion::Progress::kRefused);
    EXPECT_EQ(DeletePersonalFolder(top, {}), deletion::Progress::kDone);
    EXPECT_EQ(ErrorOf([&] { GetPersonalFolder(grandchild); }), 501);
    EXPECT_TRUE(IsFolderElementInTrash(GetFolderElement(memo)));
  });
}

TEST_F(Folders, AreNamedByIdOrByTheirFixedName) {
  site.Post("taro", [] {
    const auto resolve = [](const HValue& name) {
      return ResolvePersonalFolderId(name, UnknownFolder::kIsZero);
    };
    // Fixed names are matched without regard to case.
    EXPECT_EQ(resolve("tRASH"), IdOf(FixedFolder::kTrash));
    EXPECT_EQ(resolve(0), IdOf(FixedFolder::kInbox));
    // A number is taken as an id without a look at whether the folder exists. The same digits as
    // text are taken for a name, which is unknown, and the second argument decides between 0 and
    // an error.
    EXPECT_EQ(resolve(123), 123u);
    EXPECT_EQ(resolve("123"), 0u);
    EXPECT_EQ(ErrorOf([] { ResolvePersonalFolderId("123", UnknownFolder::kIsError); }), 501);
    // An element is only what the map of elements holds.
    EXPECT_FALSE(FindFolderElement(IdOf(FixedFolder::kInbox)));
  });
}

TEST_F(Folders, TheFirstFilterThatMatchesChoosesTheFolder) {
  // Writes the fields of condition n, for example
  // "&Type0=Subject&Expr0=CO&Text0=report&ConditionCount=2". Every condition repeats the count of
  // 2, so a filter built with it needs exactly two of them.
  const auto condition = [](int n, const char* type, const char* op, const char* text) {
    return std::string(HString::Formatted("&Type%d=%s&Expr%d=%s&Text%d=%s&ConditionCount=%d", n,
                                          type, n, op, n, text, 2)
                           .GetText());
  };
  const std::string never = condition(1, "Subject", "CO", "never");
  // Not containing an empty text holds for any subject, so a filter with this as its second
  // condition shows the result of the first alone.
  const std::string always = condition(1, "Subject", "NCO", "");
  // All conditions must hold unless OR=1 is given. BE minds the case, so "re:" misses "Re:", while
  // "sa" and "TARO" show that the operator and a user's name do not. For To it is enough that one
  // of the receivers fits. An empty type makes a condition fail, an unknown operator leaves the
  // other conditions in force, and containing an empty text is not a match.
  const std::pair<std::string, bool> kCases[] = {
      {condition(0, "Subject", "CO", "report") + condition(1, "From", "sa", "TARO"), true},
      {condition(0, "Subject", "CO", "report") + never, false},
      {condition(0, "Subject", "CO", "report") + never + "&OR=1", true},
      {condition(0, "Subject", "BE", "re:") + always, false},
      {condition(0, "Subject", "BE", "Re:") + always, true},
      {condition(0, "To", "SA", "jiro") + always, true},
      {condition(0, "To", "NCO", "jiro") + always, false},
      {condition(0, "To", "NSA", "ken") + always, true},
      {condition(0, "", "CO", "report") + always, false},
      {condition(0, "Subject", "XX", "report") + always + "&OR=1", true},
      {"&ConditionCount=1&Type0=Subject&Expr0=CO&Text0=", false},
  };
  for (const auto& [fields, matches] : kCases) {
    // With 0 as its folder, the filter puts what it matches into a folder that bears its own name,
    // f. A message that does not match stays in a folder whose Name is empty.
    const uint32_t filter =
        site.Post("hanako", [&] { return AddFilter(Form("Name=f" + fields), 0); });
    const MessageAddress address = Send("taro", {hanako, jiro}, "Subject=Re:+weekly+report");
    Deliver("hanako");
    site.Post("hanako", [&] {
      HTarget* folder = GetElementFolder(CopyOf(address));
      EXPECT_EQ(Text(folder, "Name"), matches ? "f" : "") << fields;
      // Without this the filters of earlier cases would still be asked first.
      RemoveFilter(filter);
    });
  }
  site.Post("hanako", [&] {
    // The trash cannot be a filter's target, 1001 conditions are too many, and "+" is a form's way
    // to write a blank, so that name is empty.
    EXPECT_EQ(ErrorOf([] { AddFilter(Form("Name=f"), IdOf(FixedFolder::kTrash)); }), 14606);
    EXPECT_EQ(ErrorOf([] { AddFilter(Form("Name=f&ConditionCount=1001"), 0); }), 14608);
    EXPECT_EQ(ErrorOf([] { AddFilter(Form("Name=+"), 0); }), 10204);
  });
}

TEST_F(Folders, AFilterThatCannotReadTheMessageYetKeepsItsDeliveryWaiting) {
  site.Post("hanako",
            [] { AddFilter(Form("Name=f&ConditionCount=1&Type0=To&Expr0=CO&Text0=jiro"), 0); });
  const MessageAddress address = Send("taro", {hanako, jiro}, "Subject=report");
  // The receivers have to be read from the message, whose store is held here. Delivering without
  // them could choose the wrong folder for good, so the message waits, and the second Deliver
  // files it correctly.
  WhileBusy(address, [&] { Deliver("hanako"); });
  site.Get("hanako", [] { EXPECT_EQ(GetPersonalFolderElements().GetEntryCount(), 0); });
  Deliver("hanako");
  site.Get("hanako", [&] { EXPECT_EQ(Text(GetElementFolder(CopyOf(address)), "Name"), "f"); });
}

TEST_F(Folders, AnOlderFilterNeedsAllThatItNames) {
  const MessageAddress address = Send("taro", {hanako}, "Subject=weekly+report");
  site.Post("taro", [&] {
    // Each field that is filled must match, and at least one has to be filled: SubjectExpr alone
    // matches nothing. "weekly report" contains "report" but does not begin with it. Names match
    // in part and in any case, as "HANA" does for hanako.
    for (const auto& [fields, matches] : {std::pair{"Subject=report&SubjectExpr=CO&From=tar", true},
                                          {"Subject=report&SubjectExpr=BE", false},
                                          {"SubjectExpr=CO&To=HANA", true},
                                          {"SubjectExpr=CO&From=tar&To=jiro", false},
                                          {"SubjectExpr=CO", false}}) {
      HObject& filter = *NewObjectLike("Object", &GetPersonalCabinet());
      Form(std::string(fields) + "&Message=1")
          .CopyTo(filter, {"Message", "Subject", "SubjectExpr", "From", "To"});
      EXPECT_EQ(MatchLegacyFilter(CopyOf(address), filter), matches) << fields;
    }
  });
}

TEST_F(Folders, TheTrashIsCleanedOfWhatHasLainThereForItsDays) {
  // The memo is made in another folder first, because only deleting it from there puts it into the
  // trash.
  const auto throw_away = [&](const char* subject) {
    site.Post("taro", [&] { DeleteFolderElement(AddMemo({subject}, IdOf(FixedFolder::kUnsent))); });
  };
  const auto clean = [&](TrashCleaning cleaning) {
    return site.Post("taro", [&] {
      CleanPersonalTrash(cleaning);
      return ListSubjects(GetPersonalFixedFolder(FixedFolder::kTrash));
    });
  };
  const MessageAddress address = Send("taro", {hanako}, "Subject=message");
  site.Post("taro", [&] { DeleteFolderElement(CopyOf(address).GetOID()); });
  throw_away("old");
  site.PassTime(2 * 86400);
  throw_away("young");
  site.PassTime(4 * 86400);
  // "old" has lain here for six days and "young" for four. The message is as old as "old" but is
  // spared by this kind of cleaning.
  EXPECT_THAT(clean(TrashCleaning::kMemosOnly), ElementsAre("young", "message"));
  // The two checks lie on both sides of an edge: 300 seconds after the last cleaning the message
  // is still there, and one second later it goes.
  site.PassTime(300);
  EXPECT_THAT(clean(TrashCleaning::kMessagesToo), ElementsAre("young", "message"));
  site.PassTime(1);
  EXPECT_THAT(clean(TrashCleaning::kMessagesToo), ElementsAre("young"));

  site.Post("taro", [] {
    // The value 11 is refused, so the settings change only with the 7 below. After that, a deleted
    // memo no longer passes through the trash.
    EXPECT_EQ(ErrorOf([] { SetPersonalTrashSettings(Form("Dusts=11")); }), 10201);
    SetPersonalTrashSettings(Form("Dusts=7"));
  });
  throw_away("without a trash");
  EXPECT_THAT(clean(TrashCleaning::kMessagesToo), ElementsAre("young"));
}

TEST_F(Folders, AJobCleansEverybodysTrashButNotWhileTheClockRunsAhead) {
  const MessageAddress address = Send("taro", {hanako}, "Subject=message");
  Deliver("hanako");
  site.Post("jiro", [] { DeleteFolderElement(AddMemo({"memo"}, IdOf(FixedFolder::kUnsent))); });
  for (const char* user : {"taro", "hanako"}) {
    // Both the sender and the receiver throw away their copy, so in the end nobody keeps the
    // message.
    site.Post(user, [&] { DeleteFolderElement(CopyOf(address).GetOID()); });
  }
  const auto clean = [&](int32_t days) {
    site.PassTime(days * 86400);
    // The job runs as a separate process and finds the installation through the environment
    // variable. Waiting for its end ensures that the counts below see its work.
    RunningProgram({GetProgram("mobigate"), "-x", "static", "p=hourly/message_trash"},
                   {{"X_TARVEX_PLEXON_USER_DIR", site.GetPath()}}, "")
        .Wait();
  };
  const auto count = [&](const char* user) {
    return site.Get(user, [] { return GetTrashDeletesMap().GetEntryCount(); });
  };
  constexpr int kYear = 365;
  // Counted from the deletion, the job runs on day 4, day 369, day 4 again and day 5. The leap of
  // a year must not empty anything, although by the clock all of it would be long overdue.
  for (const int days : {4, kYear, -kYear, 1}) {
    clean(days);
    for (const char* user : {"taro", "hanako", "jiro"}) EXPECT_EQ(count(user), 1) << user << days;
  }
  // One store that is damaged takes away only itself.
  site.Write("xn5/data/personal/" + std::to_string(jiro) + ".odbx", "damaged");
  // Now it is day 6, and what was deleted is due.
  clean(1);
  for (const char* user : {"taro", "hanako"}) EXPECT_EQ(count(user), 0) << user;
  // With the last copy cleaned away, the message itself is gone as well.
  site.Get("taro", [&] { EXPECT_FALSE(FindMessageFor(address)); });
  // Ken has done nothing, and the job must not create a store for him by looking for his trash.
  EXPECT_FALSE(site.ListFiles("xn5/data/personal").contains(std::to_string(ken) + ".odbx"));
}

TEST_F(Folders, MemosMayTakeExactlyTheirLimit) {
  site.Post("", [&] {
    SetDefaultMemoLimit(4096);
    // The third column is taro's limit, here 1 MiB. The second line has a number that cannot be
    // read and must leave that limit as it is.
    ApplyMemoLimitLine(std::vector<HString>{std::to_string(taro), "taro", "1"});
    ApplyMemoLimitLine(std::vector<HString>{std::to_string(taro), "taro", "2x"});
  });
  // The clock stands still, so every count falls into the second of the change before it.
  const auto attach = [&](const char* user, size_t bytes) {
    const std::string fields = "Subject=m&File=" + Upload(user, "f.bin", std::string(bytes, 'x'));
    return site.Post(user,
                     [&] { return AddMemoFromRequest(Form(fields), IdOf(FixedFolder::kUnsent)); });
  };
  const uint32_t large = attach("taro", 1024 * 1024);
  // A full 1048576 bytes do not exceed the limit yet, so one more byte is let in: the check looks
  // at what is already stored. With 1048577 the next memo is refused.
  attach("taro", 1);
  EXPECT_EQ(ErrorOf([&] { attach("taro", 1); }), 14601);
  site.Post("taro", [&] {
    // Removing the memo gives its space back and deletes its file, so one file is left on disk.
    RemoveFolderElement(large);
    EXPECT_EQ(GetMemoTotalSize(), 1);
  });
  EXPECT_EQ(site.CountFiles("xn5/file/Cabinet"), 1u);
  // Hanako has no line of her own and falls under the default limit.
  attach("hanako", 10);
  EXPECT_FALSE(site.Post("hanako", [] { return IsMemoLimitExceeded(); }));
}

TEST_F(Folders, AChangedMemoComesFirstAndCountsTheFilesThatItHasNow) {
  const std::string first = "Subject=first&File=" + Upload("taro", "a.txt", "123");
  const uint32_t memo = site.Post("taro", [&] {
    const uint32_t id = AddMemoFromRequest(Form(first), IdOf(FixedFolder::kUnsent));
    AddMemo({.subject = "second"}, IdOf(FixedFolder::kUnsent));
    // The size is that of the attached files alone: 3 bytes for "123", and nothing for the
    // subject.
    EXPECT_EQ(GetMemoSize(id), 3);
    return id;
  });
  // Separates the change from the creation of "second", so that the order checked below rests on
  // the later time.
  site.PassTime(10);
  const std::string changed = "Subject=changed&File=" + Upload("taro", "b.txt", "12345");
  site.Post("taro", [&] {
    // The old file goes before the new one is attached. The size must then be counted anew as 5,
    // not added up to 8.
    CabinetRemoveFile(ListIds(GetFolderElement(memo).GetObject("FileIDs")).at(0), {});
    ModifyMemoFromRequest(memo, Form(changed));
  });
  site.Post("taro", [&] {
    EXPECT_THAT(ListSubjects(GetPersonalFixedFolder(FixedFolder::kUnsent)),
                ElementsAre("changed", "second"));
    EXPECT_EQ(ListIds(GetFolderElement(memo).GetObject("FileIDs")).size(), 1u);
    EXPECT_EQ(GetMemoSize(memo), 5);
  });
}

TEST_F(Folders, NewSubscriptionsReplaceAllThatWereThere) {
  site.Post("taro", [] {
    const uint32_t kept = AddPersonalFolder("kept", "", 0);
    const uint32_t left = AddPersonalFolder("left", "", 0);
    // The inbox is not named and so loses its subscription. The trash is named, but does not get
    // one.
    SetPersonalSubscriptions(std::vector<HString>{"unsent", "trash"}, Ids{kept});
    Ids subscribed = {IdOf(FixedFolder::kInbox), IdOf(FixedFolder::kUnsent),
                      IdOf(FixedFolder::kTrash), kept, left};
    // Leaves only the folders that are subscribed now, in the order listed above.
    std::erase_if(subscribed, std::not_fn(IsPersonalFolderSubscribed));
    EXPECT_THAT(subscribed, ElementsAre(IdOf(FixedFolder::kUnsent), kept));
  });
}

class FolderSearch : public PostOffice {
 protected:
  using Settings = std::vector<std::pair<const char*, HValue>>;
  // The three places are settings that can be handed straight to the next search; an empty one
  // means that there is nothing in that direction.
  struct Page {
    Texts hits;
    Settings previous, next, rest;
  };

  // A hit is told as the subject of an element, or as the text of a follow.
  Page Search(const Settings& settings, const Settings& place = {}) const {
    return site.Get("taro", [&] {
      HMyFolderSearchCollection& search = GetPersonalFolderSearch();
      for (const char* field : {"SB", "dt", "FR", "TO"}) search.GetSearchItems().Add(field);
      // The place is set last, so its values win over settings of the same name. The test of the
      // switches uses this to replace the word to search for.
      for (const Settings& some : {settings, place}) {
        for (const auto& [name, value] : some) search.SetProperty(name, value);
      }
      Page page;
      for (search.GetIterator(); search.HasNext();) {
        HObject* hit = search.Next();
        const bool is_follow = Text(hit, "ElementType") == "Follow";
        page.hits.push_back(Text(hit->GetObject("HitElement"), is_follow ? "Data" : "Subject"));
      }
      const auto place_at = [&](const char* folder, const char* position) {
        // A negative position means that there is no such page. Otherwise the folder and the
        // position together say where the next search begins.
        if (search.GetProperty(position).GetLong() < 0) return Settings();
        return Settings{{"HFID", search.GetProperty(folder)},
                        {"Head", search.GetProperty(position)}};
      };
      page.previous = place_at("PFID", "Prev");
      page.next = place_at("NFID", "Next");
      page.rest = place_at("RFID", "Rest");
      return page;
    });
  }
};

TEST_F(FolderSearch, FindsWhatTheSwitchesAskFor) {
  const MessageAddress left = Send("jiro", {taro, ken}, "Subject=left&Data=plain");
  Follow("ken", left, "apple+before");
  // Taro stops being a receiver here, so he keeps the follow written before and must never find
  // "apple after".
  site.Post("jiro", [&] { DropMessageReceivers(CopyOf(left).GetOID(), left, Ids{taro}); });
  Follow("ken", left, "apple+after");
  site.PassTime(1);
  const MessageAddress sent = Send("taro", {hanako}, "Subject=sent&Data=an+APPLE");
  Follow("hanako", sent, "apple+one");
  Follow("hanako", sent, "apple+two");
  Deliver("taro");
  site.Post("taro", [] { AddMemo({"memo", "apple pie"}, AddPersonalFolder("own", "", 0)); });

  // With IFLW at 0 a message is listed once by its subject, even if only a follow has the word, as
  // for "left". NoFollow looks at the messages alone and NoContents at the follows alone. Several
  // words must all occur but may lie in different fields: "hana" is found in the receiver and "an"
  // in the text. An empty text finds nothing.
  const std::pair<Settings, Texts> kCases[] = {
      {{{"MS", 1}, {"MM", 1}}, {"apple before", "sent", "apple two", "apple one", "memo"}},
      {{{"MM", 1}}, {"memo"}},
      {{{"MS", 1}, {"MM", 1}, {"Unread", 1}}, {"apple before"}},
      {{{"MS", 1}, {"IFLW", 0}}, {"left", "sent"}},
      {{{"MS", 1}, {"NoFollow", 1}}, {"sent"}},
      {{{"MS", 1}, {"NoContents", 1}, {"Reverse", 1}}, {"apple before", "apple one", "apple two"}},
      {{{"MS", 1}, {"SearchNum", 1}}, {"apple before"}},
      {{{"MS", 1}, {"SearchText", "hana an"}}, {"sent"}},
      {{{"MS", 1}, {"MM", 1}, {"SearchText", "TARO"}}, {"left", "sent", "memo"}},
      {{{"MS", 1}, {"SearchText", ""}}, {}},
  };
  for (const auto& [settings, hits] : kCases) {
    EXPECT_EQ(Search({{"SearchText", "apple"}}, settings).hits, hits);
  }
}

TEST_F(FolderSearch, FindsWhatTheFolderKeepsOfAMessageWhoseStoreIsBusy) {
  const MessageAddress address = Send("jiro", {taro}, "Subject=plan&Data=apple");
  // The copy has to be in the folder before the store is held, as it is all that the search can
  // read then. It knows the subject and the sender but not the text, so "apple" is not found.
  Deliver("taro");
  WhileBusy(address, [&] {
    EXPECT_THAT(Search({{"SearchText", "jiro"}, {"MS", 1}}).hits, ElementsAre("plan"));
    EXPECT_THAT(Search({{"SearchText", "apple"}, {"MS", 1}}).hits, IsEmpty());
  });
}

TEST_F(FolderSearch, ThePagesJoinedEqualTheUnpagedResult) {
  Chance chance;
  int number = 0;
  // The running number makes each text unique, so a hit that is lost, repeated or out of place
  // shows up in the comparison.
  const auto text = [&] { return (chance.OneIn(2) ? "apple" : "pear") + std::to_string(++number); };
  Ids folders = site.Post("taro", [&] {
    Ids ids{IdOf(FixedFolder::kInbox), IdOf(FixedFolder::kTrash), AddPersonalFolder("a", "", 0)};
    // Every second folder goes below the one made just before it, which gives SubFolder something
    // to descend into.
    for (int i = 0; i < 4; ++i) ids.push_back(AddPersonalFolder("b", "", i % 2 ? ids.back() : 0));
    return ids;
  });
  for (int i = 0; i < 40; ++i) {
    store = chance.OneIn(3) ? Store::kOlder : Store::kMember;
    const MessageAddress address = Send("hanako", {taro}, "Subject=" + text());
    for (int follows = chance.Below(4); follows > 0; --follows) Follow("hanako", address, text());
    Deliver("taro");
    site.Post("taro", [&] {
      if (chance.OneIn(2)) MarkMessageElementRead(address, CopyOf(address).GetProperty("CTime"));
      // The choice includes the trash and nested folders, so hits are spread over places that the
      // switches include or leave out.
      MoveFolderElements(Ids{CopyOf(address).GetOID()}, chance.Pick(folders));
      if (chance.OneIn(3)) AddMemo({text()}, chance.Pick(folders));
    });
    // Its copy stays for now, and must not hide what lies behind it.
    if (i % 9 == 0)
      site.Post("hanako", [&] {
        GetMessageTreeSetFor(address.database, address.kind).RemoveByOID(address.id);
      });
    // About half of the messages share their second with the next one, so a page may break between
    // equal times.
    if (chance.OneIn(2)) site.PassTime(1);
  }

  for (int round = 0; round < 40 && !HasFailure(); ++round) {
    Settings settings{{"SearchText", "apple"}, {"MS", 1}};
    for (const char* name : {"MM", "SubFolder", "WN", "Reverse", "IFLW"}) {
      settings.emplace_back(name, chance.OneIn(2));
    }
    for (const char* name : {"Unread", "ElementMode", "NoContents", "NoFollow"}) {
      settings.emplace_back(name, chance.OneIn(5));
    }
    if (chance.OneIn(3)) settings.emplace_back("FID", chance.Pick(folders));
    // The result without Rows is the measure for both ways of dividing it below.
    const Texts whole = Search(settings).hits;

    settings.emplace_back("Rows", chance.Between(2, 9));
    Page page = Search(settings);
    EXPECT_THAT(page.previous, IsEmpty());
    Texts joined = page.hits;
    while (!page.next.empty()) {
      // The next page is fetched from the old page's place before that page is replaced, and the
      // old hits are kept. Going back from the new page must give exactly these again.
      const Texts before = std::exchange(page, Search(settings, page.next)).hits;
      EXPECT_EQ(Search(settings, page.previous).hits, before);
      joined.insert(joined.end(), page.hits.begin(), page.hits.end());
    }
    EXPECT_EQ(joined, whole) << "round " << round;

    // Replaces Rows, which was added last, so nothing may be appended between the two. The search
    // is now cut by SearchNum and goes on from the rest instead of the next page.
    settings.back() = {"SearchNum", chance.Between(1, 20)};
    joined.clear();
    Settings from;
    do {
      const Page part = Search(settings, from);
      joined.insert(joined.end(), part.hits.begin(), part.hits.end());
      // The end is told by an empty rest and not by missing hits, so the loop goes on for as long
      // as there is a place to resume from.
      from = part.rest;
    } while (!from.empty());
    EXPECT_EQ(joined, whole) << "in parts, round " << round;
  }
}

}  // namespace
