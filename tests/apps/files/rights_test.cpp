/*
 * Tests that the rights to files hold on each way to them: pages, copies, mail attachments, direct
 * operations, moves and searches. The fixture makes one file for each kind of place and notes in
 * rows who may read it, and the tests on reading compare what each account gets with that table.
 * The tests on changes use the ids that the fixture keeps, and expect an error or an unchanged
 * cabinet. The order in which the fixture builds is part of the setup, since some steps build on
 * the state left by earlier ones.
 */
#include <map>

#include "apps/files/logs.h"
#include "apps/files/trash.h"
#include "apps/files/versions.h"
#include "apps/mail/accounts/accounts.h"
#include "apps/mail/layout.h"
#include "apps/mail/sending/send_mail.h"
#include "file_site.h"
#include "server/arguments.h"
#include "server/stored.h"
#include "support/mail_servers.h"
#include "support/phone.h"
#include "system/personal_logic.h"

namespace {

using Accounts = std::set<std::string>;

// Taro writes, hanako receives, jiro was dropped, ken reads the box, yuko is a stranger.
class FileRights : public FileSite {
 protected:
  // The text is also the name under which the file is uploaded by Add, which lets a test look for
  // it in a mail or on a page.
  struct Row {
    const char* what;
    uint32_t id;
    Accounts readers;
  };

  FileRights() {
    // Switched on before any file is made, as the last row needs a version that is kept when its
    // file is updated.
    SetSwitch("UseBack", 1);
    site.Post("taro", [&] {
      AddVisibleFiles();
      AddAttachments();
    });
    site.Post("taro", [&] {
      // The id is taken before the update, because afterwards another version is the current one.
      // The replaced version has no readers, not even taro, who manages the file.
      const uint32_t version = cabinet::FindCurrentVersion(CabinetGetFile(closed_file))->GetOID();
      // The same name and bytes are used again, so the row of the closed file stays true after the
      // update.
      CabinetUpdateFile(closed_file, "", "", Upload("in a closed tree", "secret"));
      rows.push_back({"a kept version", version, {}});
    });
  }

  // Must run inside a request, whose user adds the file. One version is kept for each file, which
  // the update in the constructor and the check of the form fields rely on.
  uint32_t Add(const char* what, uint32_t folder, Accounts readers) {
    const uint32_t id = CabinetAddUploadedFile({.backs = 1}, Upload(what, "secret"), folder);
    rows.push_back({what, id, std::move(readers)});
    return id;
  }

  void AddVisibleFiles() {
    closed = CabinetAddFolder("Closed", "", 0);
    CabinetStoreFolderAccess(closed, Rights({{taro, kManages}, {sales, kReads}}));
    // The list stored for this folder gives jiro full access, yet he is not among the readers of
    // the file in it, because the list of Closed decides.
    below_closed = CabinetAddFolder("Below", "", closed);
    // Only the list of the top-level folder counts.
    CabinetStoreFolderAccess(below_closed, Rights({{jiro, kManages}}));
    closed_file = Add("in a closed tree", below_closed, {"taro", "hanako"});
    // A file's own list adds to that of its folder: ken comes in, while taro and hanako keep the
    // access they have through Closed.
    CabinetStoreFileAccess(Add("with a list of its own", closed, {"taro", "hanako", "ken"}),
                           Rights({{ken, kReads}}));

    open = CabinetAddFolder("Open", "", 0);
    open_file = Add("open to all", open, {"taro", "hanako", "jiro", "ken", "yuko"});
    // Takes the readers of the row before, so it has to follow the file that is open to all. They
    // are passed by value and thus copied before rows grows.
    Add("of a group without a list", CabinetGetGroupRootFolder(sales).GetOID(),
        rows.back().readers);
    trashed = Add("in the trash", open, {});
    CabinetRemoveFile(trashed);

    // The root's list covers the files directly in the root. Open has no list of its own and
    // remains open to everybody.
    Add("in the root", 0, {"taro"});
    CabinetStoreFolderAccess(0, Rights({{taro, kManages}}));
  }

  void AddAttachments() {
    attachment =
        Add("of a message", CabinetGetHiddenFolder("Message").GetOID(), {"taro", "hanako"});
    // The second call replaces the list instead of adding to it, so jiro loses the access that he
    // had for a moment.
    CabinetStoreFileAccess(attachment,
                           Rights({{taro, kManages}, {hanako, kReads}, {jiro, kReads}}));
    CabinetStoreFileAccess(attachment, Rights({{taro, kManages}, {hanako, kReads}}));

    const uint32_t box = CabinetGetHiddenFolder("Forum", 7).GetOID();
    CabinetStoreFolderAccess(box, Rights({{ken, kReads}}));
    // Its entry has a term, and decides.
    CabinetStoreFileAccess(Add("of an entry", box, {}), Rights({{taro, kManages}}));

    // Depends on the user of the request, here taro, whose own folder it is.
    memos = cabinet::GetOwnFolderId();
    Add("of a memo", memos, {"taro"});
  }

  Phone LogIn(const std::string& account) const {
    Phone phone(site);
    if (!account.empty()) phone.LogIn(account);
    return phone;
  }

  // The base fixture has no id for ken. This one is set before the constructor's body runs, which
  // needs it for the lists.
  const uint32_t ken = site.GetUserId("ken");
  std::vector<Row> rows;
  // Filled in by the constructor. Until then they are 0, which the cabinet functions take for the
  // root.
  uint32_t closed = 0, below_closed = 0, open = 0, memos = 0;
  uint32_t closed_file = 0, open_file = 0, trashed = 0, attachment = 0;
};

TEST_F(FileRights, OnlyItsReadersGetAContentByThePageOrAsACopy) {
  for (const std::string account : {"taro", "hanako", "jiro", "ken", "yuko", ""}) {
    Phone phone = LogIn(account);
    for (const Row& row : rows) {
      SCOPED_TRACE(account + ", " + row.what);
      const bool may_read = row.readers.contains(account);
      // The bytes are compared rather than an error code, so a page that fails but still hands out
      // the content would be noticed.
      EXPECT_EQ(
          phone.Send("GET", "p=files/download&ID=" + std::to_string(row.id)).bytes == "secret",
          may_read);
      EXPECT_EQ(site.Get(account, [&] { return CabinetMayReadFile(row.id); }), may_read);
      // Copying into the user's own files is a second way to the content and has to agree with the
      // table as well.
      EXPECT_EQ(ErrorFor(account, [&] { HPersonalLogic::ReuseFile("copy", "Cabinet", row.id); }),
                may_read ? 0 : 10103);
    }
  }
  // With 1 as the last argument even taro is refused, although the file is open to all.
  EXPECT_EQ(ErrorFor("taro", [&] { HPersonalLogic::ReuseFile("copy", "Cabinet", open_file, 1); }),
            10103);
}

TEST_F(FileRights, AMailCarriesOnlyTheFilesThatItsSenderMayRead) {
  const TempDirectory sink;
  const ReservedPort port;
  // The mails go to a real process that stores them in the temporary directory. It has to be
  // reachable before the first account sends.
  const auto server_process =
      StartServer({kPython, GetTestFile("support/smtp_sink.py"), port.ToString(), sink.Path()});
  WaitForServer(port);
  const uint32_t server_id = site.Post("", [&] {
    HTarget& server = AddMember(HMailLogic::GetMailServers());
    server.SetProperty(mailer::kSmtpHost, "127.0.0.1");
    server.SetProperty(mailer::kSmtpPort, uint16_t{port});
    return server.GetOID();
  });

  int32_t sent = 0;
  for (const std::string account : {"taro", "hanako", "jiro", "ken", "yuko"}) {
    site.Post(account, [&] {
      const uint32_t id = HMailLogic::CreateMailAccount(site.GetUserId(account));
      HMailLogic::GetLoginMailAccount(id).SetProperty(mailer::kAddress, "from@example.com");
      HMailLogic::GetLoginMailAccount(id).SetProperty(mailer::kServerId, server_id);
      AddArguments({{"MailAccountID", id}, {"To", "to@example.com"}, {"Subject", "files"}});
      // Each account asks for all the files, including those it may not read. The mail is still
      // sent and simply lacks these.
      for (const Row& row : rows) AddArguments({{"AttachedFileIDs", row.id}});
      HMailLogic::SendMail(HCGIArgs::GetInstance());
    });
    // One mail per account is expected, so the numbers follow the order of the accounts: taro's is
    // 1.eml and yuko's 5.eml.
    const std::string mail = sink.Read(std::to_string(++sent) + ".eml");
    for (const Row& row : rows) {
      EXPECT_EQ(mail.find(row.what) != std::string::npos, row.readers.contains(account))
          << account << ", " << row.what;
    }
  }
}

// Sends forms and page requests with ids that the account may not use. An existing file or folder
// without the needed right gives 10103; a hidden, trashed or unknown id gives 501, even to taro,
// who manages the attachment.
TEST_F(FileRights, NoPageTakesAForeignHiddenOrTrashedId) {
  const auto id = [](uint32_t number) { return std::to_string(number); };
  struct Case {
    std::string account;
    std::string form;
    int error;
  };
  std::vector<Case> cases;
  for (const std::string form : {"p=files/edit&Save=1&Subject=x", "p=files/edit&Unlock=1",
                                 "p=files/delete&Delete=1", "p=files/move&Move=1"}) {
    const std::string start = form + "&PID=" + id(open) + "&ID=";
    for (const char* account : {"hanako", "jiro", "ken", "yuko"}) {
      // Hanako may read this file, but these forms change something and need full access, so she
      // is refused like the strangers.
      cases.push_back({account, start + id(closed_file), 10103});
    }
    for (const char* account : {"taro", "hanako", "yuko"}) {
      cases.push_back({account, start + id(attachment), 501});
      cases.push_back({account, start + id(trashed), 501});
    }
  }
  for (const std::string form :
       {"p=files/folder_edit&Save=1&Name=x", "p=files/folder_edit&New=1&Save=1&Name=x",
        "p=files/delete&Delete=1", "p=files/move&Move=1"}) {
    const std::string start = form + "&PID=" + id(open);
    cases.push_back({"hanako", start + "&FID=" + id(below_closed), 10103});
    cases.push_back({"jiro", start + "&FID=" + id(below_closed), 10103});
    cases.push_back({"taro", start + "&FID=" + id(memos), 501});
    cases.push_back({"taro", start + "&GID=9999", 501});
  }
  for (const std::string& what : {"ID=" + id(open_file), "FID=" + id(open)}) {
    const std::string start = "p=files/move&Move=1&" + what + "&PID=";
    cases.push_back({"hanako", start + id(closed), 10103});
    cases.push_back({"hanako", start, 10103});
    // The target is no better when the hidden id is written with a letter behind it or a zero
    // before it, or when it is the id of a file instead of a folder.
    for (const std::string& target : {id(memos), id(memos) + "x", "0" + id(memos), id(open_file)}) {
      cases.push_back({"taro", start + target, 501});
    }
    cases.push_back({"taro", start + "G9999", 501});
  }
  for (const std::string page : {"p=files/folder", "p=files/history", "p=files/search&Text=e"}) {
    // Jiro has full access in this folder's own list, which does not count below a closed
    // top-level folder.
    cases.push_back({"jiro", page + "&FID=" + id(below_closed), 10103});
    cases.push_back({"taro", page + "&FID=" + id(memos), 501});
    cases.push_back({"taro", page + "&GID=9999", 501});
  }
  cases.push_back({"jiro", "p=files/file&ID=" + id(closed_file), 10103});
  cases.push_back({"taro", "p=FileView&fFID=" + id(attachment), 501});

  std::map<std::string, Phone> phones;
  for (const char* account : {"taro", "hanako", "jiro", "ken", "yuko"}) {
    phones.emplace(account, LogIn(account));
  }
  // Read after all the logins, so that only the requests below can make a difference.
  const std::string before = site.Read("xn5/data/cabinet.odbx");
  // Two empty results would be equal too, and the comparison at the end would prove nothing.
  ASSERT_FALSE(before.empty());
  for (const auto& [account, form, error] : cases) {
    EXPECT_EQ(phones.at(account).Send("POST", form).error, error) << account << ": " << form;
  }
  // Compared outside the macro, so a failure does not print the whole database.
  EXPECT_TRUE(site.Read("xn5/data/cabinet.odbx") == before);
}

TEST_F(FileRights, AFormThatChangesANameMovesNothingAndKeepsTheVersions) {
  Phone phone = LogIn("taro");
  // Adds a version count and a target folder to both forms. The target is one that a move would
  // refuse with 501, so an error of 0 already shows that it is not used.
  const std::string target = "&Save=1&Backs=0&PID=" + std::to_string(memos);
  EXPECT_EQ(phone.Post("p=files/edit&Subject=new&ID=" + std::to_string(open_file) + target).error,
            0);
  EXPECT_EQ(phone.Post("p=files/folder_edit&Name=New&FID=" + std::to_string(open) + target).error,
            0);
  site.Get("taro", [&] {
    const auto [file, folder] = cabinet::GetLiveFile(open_file);
    EXPECT_EQ(cabinet::GetDisplayName(file), "new");
    // Still the number given by Add, not the 0 from the form.
    EXPECT_EQ(file.GetProperty(cabinet::kBacks), HValue(1));
    EXPECT_EQ(folder.GetPath(), "New");
  });
}

// Hanako may only read in Closed but has full access in Open, so each refusal comes from the one
// side that she does not manage: the source when something is pulled out, the target when it is
// pushed in.
TEST_F(FileRights, TheOperationsAskFullAccessToWhatTheyChangeAndToWhereItGoes) {
  const std::pair<const char*, std::function<void()>> kRefused[] = {
      {"pull a file", [&] { CabinetMoveFile(closed_file, open); }},
      {"pull an attachment", [&] { CabinetMoveFile(attachment, open); }},
      {"pull a folder", [&] { CabinetMoveFolder(below_closed, open); }},
      {"push a file", [&] { CabinetMoveFile(open_file, closed); }},
      {"push it by a change", [&] { CabinetModifyFile(open_file, {}, closed); }},
      {"push a folder", [&] { CabinetModifyFolder(open, "Open", "", closed); }},
      {"add a file", [&] { AddFile(closed, "new"); }},
      {"add a folder", [&] { CabinetAddFolder("new", "", closed); }},
      {"rename a file", [&] { CabinetRenameFile(closed_file, "new", ""); }},
      {"rename a folder", [&] { CabinetRenameFolder(closed, "new"); }},
      {"write a memo", [&] { CabinetSetFolderMemo(closed, "new"); }},
      {"update", [&] { CabinetUpdateFile(closed_file, "", "", Upload("new", "new")); }},
      {"remove", [&] { CabinetRemoveFile(closed_file); }},
      {"restore", [&] { CabinetRestoreFile(closed, trashed, ""); }},
      {"delete a folder", [&] { CabinetDeleteEmptyFolder(closed); }},
      {"repair", [&] { CabinetRepairFolderTree(closed); }},
  };
  for (const auto& [what, work] : kRefused) EXPECT_EQ(ErrorFor("hanako", work), 10103) << what;
  // A request without an account gets a different error, even in a folder that is open to all.
  EXPECT_EQ(ErrorFor("", [&] { AddFile(open, "new"); }), 10102);
  EXPECT_EQ(ErrorFor("", [&] { CabinetRemoveFile(open_file); }), 10102);
}

TEST_F(FileRights, AFileKeepsItsOwnListWhenMovedButNotWhenModifiedIntoAnotherFolder) {
  const auto ken_reads = [&] {
    return site.Get("ken", [&] { return CabinetMayReadFile(attachment); });
  };
  site.Post("taro", [&] {
    // Ken has no access to Closed, so after the move only the file's own list can let him read.
    CabinetStoreFileAccess(attachment, Rights({{taro, kManages}, {ken, kReads}}));
    CabinetMoveFile(attachment, closed);
  });
  EXPECT_TRUE(ken_reads());
  // Changing the folder through a modification drops that list. What holds from then on is the
  // list of Closed, where ken is missing.
  site.Post("taro", [&] { CabinetModifyFile(attachment, {}, below_closed); });
  EXPECT_FALSE(ken_reads());
}

TEST_F(FileRights, ThePageTellsBeforeAMoveWhoseRightsWillHold) {
  const std::string everybody = "移動すると、全員が閲覧", as_before = "今と同じように全員が",
                    own = "このフォルダ自体", of_target = "移動先のフォルダのアクセス権が適用",
                    either = "権も残ります";
  site.Post("taro", [&] {
    // This list has no effect while the folder lies in Closed, but decides once it is moved to the
    // top level. Plain has no list, so the same move opens it to everybody.
    CabinetStoreFolderAccess(below_closed, Rights({{taro, kManages}}));
    CabinetMoveFile(attachment, closed);
  });
  const uint32_t plain = MakeFolder("Plain", closed), also_open = MakeFolder("Also open");
  const struct {
    const char* argument;
    uint32_t id;
    uint32_t target;
    // Refers to the strings above, which must outlive the table.
    const std::string& told;
    bool is_open;
  } kMoves[] = {
      {"ID", attachment, below_closed, either, false},
      {"ID", open_file, closed, of_target, false},
      {"ID", open_file, open, everybody, true},
      {"ID", open_file, also_open, as_before, true},
      {"FID", below_closed, 0, own, false},
      {"FID", plain, 0, everybody, true},
      {"FID", plain, closed, of_target, false},
  };
  Phone phone = LogIn("taro");
  for (const auto& move : kMoves) {
    SCOPED_TRACE(std::string(move.argument) + " to " + std::to_string(move.target));
    const std::string query = std::string("&") + move.argument + "=" + std::to_string(move.id);
    const std::string target = std::to_string(move.target);
    // The page is asked before the move, and the move is then carried out to check that what it
    // told comes true.
    EXPECT_TRUE(phone.Get("p=files/move" + query + "&At=" + target).Shows(move.told));
    phone.Post("p=files/move&r=Plexon&Move=1" + query + "&PID=" + target);
    // Yuko is in no group and on no list, so whatever she may use is open to everybody.
    site.Get("yuko", [&] {
      const bool may_use = std::string(move.argument) == "ID"
                               ? !cabinet::IsFileDenied(CabinetGetFile(move.id), kManages)
                               : !CabinetGetFolder(move.id).IsDenied(kManages);
      EXPECT_EQ(may_use, move.is_open);
    });
  }
}

TEST_F(FileRights, ASearchShowsNothingOfAClosedTree) {
  // The root's list names taro alone. Without it, the difference between the two answers comes
  // from the list of Closed.
  site.Post("taro", [] { CabinetGetRootFolder().RemoveObject("Access"); });
  const std::string query = "p=files/search&Text=closed";
  const Answer reader = LogIn("hanako").Get(query);
  // Case does not matter in the search, which finds the folder by its name as well as the file.
  EXPECT_TRUE(reader.Shows("Closed") && reader.Shows("in a closed tree"));
  const Answer stranger = LogIn("jiro").Get(query);
  EXPECT_TRUE(stranger.Shows("見つかりませんでした"));
}

}  // namespace
