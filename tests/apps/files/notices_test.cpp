/*
 * Tests which users are told of a change to a file, for how long, and what opening the file does
 * to the notice. Subscriptions and the administrator's list decide who is told. ListNotices reads
 * the list stored for a user, ListUnseen what still counts for him as unseen, so an opened file
 * can be in the first and not in the second. The clock moves only when a test moves it, which
 * makes the ages exact.
 */
#include "apps/files/notices.h"

#include "apps/files/subscriptions.h"
#include "apps/files/trash.h"
#include "file_site.h"
#include "objectdb/model/map.h"
#include "server/arguments.h"
#include "server/named_objects.h"

namespace {

using Ids = std::vector<uint32_t>;

// In seconds, seven days and 18 hours. A change of exactly this age still counts.
constexpr int32_t kWindow = 669600;

class FileNotices : public FileSite {
 protected:
  Ids ListNotices(uint32_t user) const {
    return site.Get(user,
                    [&] { return ListIds(CabinetGetUserState(user).GetObject("NotifyFiles")); });
  }
  Ids ListUnseen(uint32_t user) const { return site.Get(user, cabinet::ListUnseenFiles); }
  void Subscribe(uint32_t user, uint32_t folder_id, CabinetSubscription change = {}) const {
    site.Post(user, [&] { CabinetSubscribeFolderById(folder_id, change); });
  }
  void SetAdminSubscribers(Ids ids) const {
    site.Post("", [&] { CabinetSetAdminSubscribes(CabinetGetFolder(top), ids); });
  }
  // The operation of the entry that opening the file makes in his history; -1 for none.
  int32_t Open(uint32_t user, uint32_t file) const {
    // The entry is asked for first, while the change is still unseen, and the access time is
    // updated after that. Opening the file again then yields -1.
    return site.Post(user, [&] {
      HObject* entry =
          CallCommand("History", "AddPersonalNoticeHistory", {"File", file}).GetObject();
      CabinetUpdateAccessTime(file);
      return entry ? entry->GetProperty("HistoryOperation").GetLong() : -1;
    });
  }

  // The order matters: below is made inside top, so top has to be initialised first.
  const uint32_t top = MakeFolder("Top");
  const uint32_t below = MakeFolder("Below", top);
};

TEST_F(FileNotices, SubscribersWhoMayReadAreToldOfOthersChangesNewestFirst) {
  // All three subscribe while the folder is still open to them. The list stored next shuts jiro
  // out, so his subscription alone brings him nothing.
  for (const uint32_t user : {taro, hanako, jiro}) Subscribe(user, top);
  site.Post("", [&] { CabinetStoreFolderAccess(top, Rights({{sales, kManages}})); });
  const uint32_t first = MakeFile(top, "first");
  MakeFile(below, "not subscribed to");
  // A folder made after the subscription inherits it from its parent, whereas Below, which existed
  // already, was not included.
  const uint32_t inherited = MakeFile(MakeFolder("New", top), "inherited");
  // Both files carry the same time, so the order is that of the changes and not of their time
  // stamps.
  EXPECT_EQ(ListNotices(hanako), (Ids{inherited, first}));
  EXPECT_EQ(ListNotices(taro), Ids{});
  EXPECT_EQ(ListNotices(jiro), Ids{});

  site.Post("taro", [&] { CabinetRenameFile(first, "renamed", ""); });
  // Another change brings a file that is already listed to the front instead of listing it twice.
  EXPECT_EQ(ListNotices(hanako), (Ids{first, inherited}));
  site.Post("taro", [&] { CabinetRemoveFile(inherited); });
  EXPECT_EQ(ListNotices(hanako), Ids{first});
  Subscribe(hanako, top, {.subscribe = false});
  EXPECT_EQ(ListNotices(hanako), Ids{});
}

TEST_F(FileNotices, TheAdministratorsListCountsForAWholeTree) {
  // An entry is a user, a group or 0 for everybody. Taro is in Sales but makes the files himself,
  // so {sales} leaves hanako alone. With {jiro, 0} jiro is named twice over and must still be told
  // once.
  const std::pair<Ids, std::set<uint32_t>> kCases[] = {
      {{}, {}}, {{sales}, {hanako}}, {{jiro}, {jiro}}, {{jiro, 0}, {hanako, jiro}}};
  for (const auto& [entries, told] : kCases) {
    SetAdminSubscribers(entries);
    const uint32_t file = MakeFile(MakeFolder("New", below), "file");
    for (const uint32_t user : {hanako, jiro}) {
      EXPECT_EQ(std::ranges::count(ListNotices(user), file), told.count(user));
      EXPECT_EQ(site.Get(user, [&] { return CabinetIsFileInformed(file); }), told.contains(user));
    }
  }
  site.Post("taro", [&] {
    AddArguments({{"UID", taro}});
    CabinetSetFolderAdminSubscribes(0, top, HCGIArgs::GetInstance());
    // The list from the last case is still there, without taro.
    EXPECT_EQ(ListIds(CabinetGetFolder(top).GetObject("AdminSubscribes")), (Ids{0, jiro}));
  });
}

TEST_F(FileNotices, AChangeCountsFromItsSecondToTheEndOfTheWindow) {
  Subscribe(hanako, top);
  const int32_t start = site.GetTimeStamp();
  const uint32_t file = MakeFile(top, "file");
  // A clock set one second before the change does not show it yet.
  for (const auto& [age, counts] :
       {std::pair{-1, false}, {0, true}, {kWindow, true}, {kWindow + 1, false}}) {
    site.SetTimeStamp(start + age);
    EXPECT_EQ(ListUnseen(hanako), counts ? Ids{file} : Ids{}) << age;
  }

  site.SetTimeStamp(start + kWindow);
  // The first file is now exactly as old as the window allows, so adding a notice keeps it.
  const uint32_t second = MakeFile(top, "second");
  Open(hanako, second);
  EXPECT_EQ(ListNotices(hanako), (Ids{second, file}));
  site.PassTime(1);
  const uint32_t third = MakeFile(top, "third");
  // One second later it is too old and is dropped as the third is added. The second stays in this
  // list although it has been opened.
  EXPECT_EQ(ListNotices(hanako), (Ids{third, second}));

  site.PassTime(kWindow);
  // The third is exactly one window old and the second one second more, so opening the third
  // leaves a single read mark.
  Open(hanako, third);
  site.Get(hanako, [] {
    EXPECT_EQ(AsRecord(CabinetGetPersonalFileSettings().GetObject("Read"))->GetValueCount(), 1);
  });
}

TEST_F(FileNotices, OpeningAFileMovesItsChangeIntoTheHistoryOnce) {
  for (const uint32_t user : {taro, hanako}) Subscribe(user, top);
  const uint32_t file = MakeFile(top, "file");
  // Jiro has not subscribed and taro made the change himself, so neither has a notice to move.
  // Hanako gets 0 for the creation and later 1 for the renaming.
  EXPECT_EQ(Open(jiro, file), -1);
  EXPECT_EQ(Open(taro, file), -1);
  EXPECT_EQ(Open(hanako, file), 0);
  EXPECT_EQ(ListUnseen(hanako), Ids{});
  EXPECT_EQ(Open(hanako, file), -1);

  // Without this step the renaming would fall into the same second as the opening before it.
  site.PassTime(1);
  site.Post("jiro", [&] { CabinetRenameFile(file, "by jiro", ""); });
  EXPECT_EQ(ListUnseen(hanako), Ids{file});
  EXPECT_EQ(Open(hanako, file), 1);

  site.PassTime(1);
  site.Post("hanako", [&] { CabinetRenameFile(file, "by herself", ""); });
  EXPECT_EQ(Open(hanako, file), -1);
}

TEST_F(FileNotices, AViewSettingStaysUntilAnotherIsGiven) {
  site.Post("taro", [&] { CabinetSetFolderViewSettings(top, "icons", "large"); });
  site.Post("taro", [&] {
    CabinetSetFolderViewSettings(top, "list", "");
    HObject& settings = *AsMap(CabinetGetPersonalFileSettings().GetObject("Folders"))->Seek(top);
    EXPECT_EQ(settings.GetProperty("View"), HValue("list"));
    // The second call gave a new view only, so the size from the first request is kept.
    EXPECT_EQ(settings.GetProperty("IconSize"), HValue("large"));
  });
}

}  // namespace
