/*
 * Exercises the life of a message from sending to removal: who may read its files, what a dropped
 * receiver still sees, how follows and edits change it, how readers are counted, and how purges
 * and upgrades treat it. A test sends a message, acts on it as several users through site.Post or
 * site.Get, and checks the stored message or the users' own copies. Copies are brought up to date
 * by Deliver, so a step that uses CopyOf for a receiver needs a delivery first. PassTime sets
 * changes apart where their order in time matters; where it is missing, they may share a second.
 * The tests of Messages run once for each of two stores, those of MessageStores without a
 * parameter.
 */
#include <filesystem>

#include "apps/files/shared_file.h"
#include "apps/messages/attachments.h"
#include "apps/messages/deletion.h"
#include "apps/messages/folders/element_flags.h"
#include "apps/messages/folders/trash.h"
#include "apps/messages/maintenance.h"
#include "apps/messages/personal/confirmation.h"
#include "apps/messages/personal/frozen_copies.h"
#include "apps/messages/personal/read_status.h"
#include "apps/messages/personal/receivers.h"
#include "apps/messages/writing.h"
#include "post_office.h"
#include "server/stored.h"

namespace {

// Adds the helpers that the parameterised tests share. They take a MessageAddress and leave the
// kind of store to the base class, so that one test body serves both stores.
class Messages : public EitherStore {
 protected:
  // Which of the files of the message and its follows he may download.
  Texts ListReadableFiles(const UserName& user, const MessageAddress& address) const {
    // CabinetMayReadFile is given no user, so it has to be asked inside the request of the user in
    // question. The names keep the order of ListThreadFiles, on which the ElementsAre checks rely.
    return site.Get(user, [&] {
      Texts names;
      for (HTarget* file : messages::ListThreadFiles(GetMessageFor(address))) {
        if (CabinetMayReadFile(file->GetOID())) names.push_back(Text(file, "FileName"));
      }
      return names;
    });
  }

  // The ids are the complete new list, not an addition: whoever is missing from it is dropped. It
  // acts as taro through his own copy, so it suits only messages that he has sent and still holds.
  void SetReceivers(const MessageAddress& address, const Ids& ids) const {
    site.Post("taro", [&] { ApplyDraftReceivers(CopyOf(address).GetOID(), address, ids); });
  }

  // The delivery comes first because ConfirmMessage works on the user's copy, which CopyOf can
  // find only once it has arrived.
  void Confirm(const UserName& user, const MessageAddress& address) const {
    Deliver(user);
    site.Post(user, [&] { ConfirmMessage(CopyOf(address)); });
  }

  // Gives the names in the order of the read status as this user sees it, with "?" behind those
  // who have no time of reading. "taro?" is thus a taro who has not read the message. The user
  // matters: a dropped receiver gets another list than the sender.
  Texts ListReaders(const UserName& user, const MessageAddress& address, const char* sort = "",
                    bool reverse = false) const {
    return site.Get(user, [&] {
      HMessageStatusFileManager& readers = GetMessageReadStatus(address);
      // Both properties are set in every call, also to their defaults, and before GetIterator, so
      // that the rows come in the order asked for.
      readers.SetProperty("Sort", sort);
      readers.SetProperty("Reverse", reverse);
      Texts rows;
      for (readers.GetIterator(); readers.HasNext();) {
        HObject& row = *readers.Next();
        rows.push_back(Text(messages::FindUser(GetId(row, "UID")), "Name") +
                       (row.GetProperty("TimeStamp").IsEmpty() ? "?" : ""));
      }
      return rows;
    });
  }

  // For id 12 this gives "xn5/file/Message/12/", or "xn5/file/Message/Confirmed/3/12/" if the
  // address is distributed with database 3. The closing slash lets the tests append the name of a
  // marker directly.
  std::string GetMarkerFolder(const MessageAddress& address) const {
    return "xn5/file/Message/" +
           (address.IsDistributed() ? "Confirmed/" + std::to_string(address.database) + "/" : "") +
           std::to_string(address.id) + "/";
  }
};

TEST_P(Messages, FilesAreForThoseWhoTakePartNow) {
  // A field that is named like a user must not open the file to him.
  const MessageAddress address =
      Send("taro", {hanako}, "All=100&" + std::to_string(ken) + "=100", "plan.txt");
  // Two uploads come under the same field, but a follow takes one file: answer.txt is expected
  // below and second.txt is not.
  site.Post("hanako", [&] {
    AddUpload("File", "answer.txt", "content");
    AddUpload("File", "second.txt", "content");
    messages::AddFollow(address, Form(""));
  });
  EXPECT_THAT(ListReadableFiles("hanako", address), ElementsAre("plan.txt", "answer.txt"));
  EXPECT_THAT(ListReadableFiles("jiro", address), IsEmpty());
  EXPECT_THAT(ListReadableFiles("ken", address), IsEmpty());

  // With hanako replaced by jiro, she loses access even to answer.txt, which she attached herself,
  // while he gains the files from before his time.
  SetReceivers(address, {jiro});
  EXPECT_THAT(ListReadableFiles("hanako", address), IsEmpty());
  EXPECT_THAT(ListReadableFiles("jiro", address), ElementsAre("plan.txt", "answer.txt"));
}

TEST_P(Messages, AnEditRemovesOnlyTheMessagesOwnFilesAndAttachesDrafts) {
  const MessageAddress foreign = Send("jiro", {ken}, "", "foreign.txt");
  const MessageAddress own = Send("taro", {hanako}, "EditableByReceivers=1", "old.txt");
  const std::string draft = Upload("hanako", "new.txt", "content");
  // One request names a file of each message for deletion. Only the file of the edited message may
  // go; an id that belongs to another message must have no effect.
  site.Post("hanako", [&] {
    std::string fields = "Subject=changed&File=" + draft;
    for (const MessageAddress& address : {foreign, own}) {
      // The field is repeated, once for each message, and carries the id of the first file in the
      // message's list.
      fields += "&DeleteFileIDs=" +
                std::to_string(ListIds(GetMessageFor(address).GetObject("FileIDs"))[0]);
    }
    messages::EditMessage(own, Form(fields));
  });
  EXPECT_THAT(ListReadableFiles("taro", own), ElementsAre("new.txt"));
  EXPECT_THAT(ListReadableFiles("ken", foreign), ElementsAre("foreign.txt"));
  // The form of the edit does not mention this setting, so the value given at sending has to
  // survive the edit by a receiver.
  EXPECT_EQ(Read(own, "EditableByReceivers"), "1");
  EXPECT_EQ(Read(own, "ContentsModifier"), "hanako");
  EXPECT_EQ(ErrorOf([&] { Send("hanako", {taro}, "File=" + draft); }), 10302);  // it is used up
}

TEST_P(Messages, ARefusedMessageLeavesNothing) {
  // With a limit of 1, the upload of 1025 bytes further down is refused; it is one byte more than
  // 1024.
  site.Post("taro", [] {
    GetOrCreateChild(*GetCurrentSystem().GetObject("Config"), "Cabinet")
        .SetProperty("AttachedFileLimit", 1);
  });
  // An empty list and a list of nothing but unknown ids end in the same error, as unknown ids do
  // not count as receivers.
  EXPECT_EQ(ErrorOf([&] { Send("taro", {}, "", "a.txt"); }), 14801);
  EXPECT_EQ(ErrorOf([&] { Send("taro", {9999}, "", "a.txt"); }), 14801);
  EXPECT_EQ(ErrorOf([&] { Send("taro", {hanako}, "File=9999"); }), 10302);
  EXPECT_EQ(ErrorOf([&] {
              // The upload and the creation share one request, so the refusal has to undo what the
              // upload has already written.
              site.Post("taro", [&] {
                AddUpload("File", "large.txt", std::string(1025, 'x'));
                CreatePrivateMessage(Form(""), Ids{hanako});
              });
            }),
            14906);
  // Neither an uploaded file nor a notice may remain from the four refused attempts.
  EXPECT_THAT(site.ListFiles("xn5/file"), IsEmpty());
  EXPECT_THAT(site.ListFiles("xn5/data/notify"), IsEmpty());

  // One valid receiver is enough: the unknown 9999 is left out and the repeated hanako is kept
  // once.
  const MessageAddress address = Send("taro", {9999, hanako, hanako}, "");
  site.Get("taro",
           [&] { EXPECT_EQ(ListIds(GetMessageFor(address).GetObject("UIDs")), Ids{hanako}); });
}

TEST_P(Messages, ADroppedReceiverSeesTheMessageAsItWas) {
  const MessageAddress address =
      Send("taro", {hanako, jiro, ken}, "Subject=first&UseConfirm=1", "plan.txt");
  // The id is kept to show later that the frozen copy still ends with this follow and not with
  // jiro's late one.
  const uint32_t seen = Follow("hanako", address, "early");
  Confirm("ken", address);
  // Hanako is dropped first and ken next, so the two need different frozen copies: hers still
  // counts ken as a receiver. Sharing the second, the drops cannot be told apart by time.
  SetReceivers(address, {jiro, ken});
  SetReceivers(address, {jiro});  // within the same second
  site.PassTime(5);
  site.Post("taro", [&] { messages::EditMessage(address, Form("Subject=second")); });
  Follow("jiro", address, "late");

  // For a dropped receiver FindVisibleMessage gives the frozen copy. Subject, last follow and file
  // names must be those from before the edit and the late follow.
  site.Get("hanako", [&] {
    HTarget& frozen = *messages::FindVisibleMessage(address, hanako);
    EXPECT_EQ(Text(&frozen, "Subject"), "first");
    EXPECT_EQ(GetId(frozen, "LastFollowID"), seen);
    EXPECT_EQ(messages::RecordValue(frozen, "FileNames", 1).GetString(), "plan.txt");
    EXPECT_EQ(messages::RecordValue(frozen, "LastFollowDatas", hanako).GetString(), "early");
    EXPECT_NE(messages::FindVisibleMessage(address, ken), &frozen);
  });
  // Hanako's list is that of the moment she was dropped: ken had confirmed, and she counts as a
  // reader through her follow. The sender's list holds the present receivers, with jiro read
  // through his late follow.
  EXPECT_THAT(ListReaders("hanako", address), ElementsAre("taro?", "hanako", "jiro?", "ken"));
  EXPECT_THAT(ListReaders("taro", address), ElementsAre("taro?", "jiro"));

  // Once hanako and ken are receivers again they see the live message, so no frozen copy may be
  // left.
  SetReceivers(address, {jiro, hanako, ken});
  site.Get("taro", [&] {
    EXPECT_EQ(Text(GetMessageFor(address).GetObject("DeleteMessages"), "Count"), "0");
  });
}

TEST_P(Messages, ADroppedReceiversCopyNeverTakesALaterSubject) {
  const MessageAddress address = Send("taro", {hanako, jiro, ken}, "Subject=first");
  const uint32_t follow = Follow("taro", address, "early");
  Deliver("hanako");  // jiro's copy comes only afterwards
  // Both are dropped at once, but hanako already has a copy and jiro has none. Each way must lead
  // to the old subject.
  SetReceivers(address, {ken});
  site.PassTime(5);
  site.Post("taro", [&] {
    messages::EditMessage(address, Form("Subject=second"));
    messages::DeleteFollow(address, follow);  // which takes "MTime" back before the dropping
  });
  // Comparing "MTime" with the time of the dropping would not do here: after the deleted follow it
  // looks older, although the subject has changed since.
  for (const char* user : {"hanako", "jiro"}) {
    Deliver(user);
    EXPECT_EQ(site.Get(user, [&] { return Text(&CopyOf(address), "Subject"); }), "first") << user;
  }
}

TEST_P(Messages, WhoIsAddedAgainAndDroppedBeforeADeliveryStillGetsTheLastCopy) {
  const MessageAddress address = Send("taro", {taro, hanako}, "");
  // Delivers first, so that a copy still on its way arrives and can be removed. It then takes one
  // copy away for good, not into the trash.
  const auto remove_copy = [&](const char* user) {
    Deliver(user);
    site.Post(user, [&] { RemoveFolderElement(CopyOf(address).GetOID()); });
  };
  remove_copy("hanako");
  // Hanako is named anew after removing her copy and dropped again with no delivery in between, so
  // one last copy is still due to her.
  SetReceivers(address, {taro, hanako});
  SetReceivers(address, {taro});
  // Taro comes twice because a message to himself gives him a sent and a received copy. Hanako's
  // last copy arrives in the delivery of this very call; with its removal nobody holds the message
  // and it has to vanish.
  for (const char* user : {"taro", "taro", "hanako"}) remove_copy(user);
  EXPECT_EQ(Read(address, "Creator"), "(no object)");
}

TEST_P(Messages, WhoHasLeftTheCompanyKeepsNoMessage) {
  const MessageAddress address = Send("taro", {hanako, jiro}, "");
  for (const char* user : {"hanako", "taro"}) Deliver(user);
  // Jiro leaves without ever having fetched his copy. That outstanding copy must not keep the
  // message alive once the others have removed theirs.
  site.Post("", [&] { AsCollection(GetUsersObject())->RemoveByOID(jiro); });
  for (const char* user : {"hanako", "taro"}) {
    // Checked before each removal, so the message has to last exactly until the last remaining
    // copy is gone.
    EXPECT_NE(Read(address, "Creator"), "(no object)");
    site.Post(user, [&] { RemoveFolderElement(CopyOf(address).GetOID()); });
  }
  EXPECT_EQ(Read(address, "Creator"), "(no object)");
}

TEST_P(Messages, AddingReceiversLeavesThoseAloneWhoHaveDeletedTheMessage) {
  const MessageAddress address = Send("taro", {hanako, jiro}, "EditableByReceivers=1");
  for (const char* user : {"taro", "jiro", "hanako"}) Deliver(user);
  for (const char* user : {"taro", "jiro"}) {
    site.Post(user, [&] { DeleteFolderElement(CopyOf(address).GetOID()); });
  }
  // Jiro is named again but stays in "DeleteUIDs": adding receivers must not undo his deletion.
  // Ken, who is new, appears only among the receivers.
  site.Post("hanako", [&] {
    messages::AddFurtherReceivers(CopyOf(address).GetOID(), address, Ids{jiro, ken});
    EXPECT_THAT(ListIds(GetMessageFor(address).GetObject("UIDs")), ElementsAre(hanako, ken, jiro));
    EXPECT_THAT(ListIds(GetMessageFor(address).GetObject("DeleteUIDs")), ElementsAre(taro, jiro));
  });
  // SetReceivers goes through taro's copy, which he has deleted above, and is therefore refused.
  EXPECT_EQ(ErrorOf([&] { SetReceivers(address, {hanako}); }), 14816);  // through the trash
}

TEST_P(Messages, OfTwoOwnCopiesInTheTrashTheSecondStillKeepsTheMessage) {
  const MessageAddress address = Send("taro", {taro}, "Subject=to+myself");
  Deliver("taro");
  site.Post("taro", [&] {
    // The ids are read out before anything is deleted, so the pointers in copies are not needed
    // afterwards.
    const MessageCopies copies = CollectFolderElementsOfMessage(address);
    const uint32_t sent = copies.sent->GetOID(), received = copies.received->GetOID();
    // The first deletion of a copy puts it into the trash and the second removes it from there.
    // After sent, received, sent, the received copy still lies in the trash and keeps the message;
    // its own second deletion ends it.
    for (const uint32_t id : {sent, received, sent}) DeleteFolderElement(id);
    EXPECT_TRUE(FindMessageFor(address));
    DeleteFolderElement(received);
    EXPECT_FALSE(FindMessageFor(address));
  });
}

TEST_P(Messages, ReadersAreMarkersUntilAFollowFoldsThemIn) {
  const MessageAddress address = Send("taro", {hanako, jiro, ken}, "UseConfirm=1");
  const std::string folder = GetMarkerFolder(address);
  // Jiro confirms twice, 60 seconds apart, yet his marker keeps the first time, 09:00:00. Ken's
  // single one carries 09:01:00. A marker is an empty file named by user id and time.
  Confirm("jiro", address);
  site.PassTime(60);
  Confirm("jiro", address);
  Confirm("ken", address);
  EXPECT_THAT(site.ListFiles(folder),
              testing::UnorderedElementsAre(std::to_string(jiro) + ".20240501090000",
                                            std::to_string(ken) + ".20240501090100"));
  // By time the newest reader comes first and those without a time come last. The property name
  // works as "timestamp" here and as "TimeStamp" below.
  const Texts by_time{"ken", "jiro", "taro?", "hanako?"};
  EXPECT_EQ(ListReaders("taro", address, "timestamp"), by_time);
  EXPECT_THAT(ListReaders("taro", address, "", true),
              ElementsAre("ken", "jiro", "hanako?", "taro?"));

  // None of these names is a valid marker: user 0, no number at all, and a time that is too short.
  // The follow must take in the two real markers and leave these three files alone.
  for (const char* stray : {"0.20240501090000", "x", "7.2024"}) site.Write(folder + stray, "");
  Follow("jiro", address, "done");
  EXPECT_EQ(site.ListFiles(folder).size(), 3u);
  EXPECT_EQ(Read(address, "ReaderCount"), "2");
  // The times now come from the message instead of the markers, and the order must be the same as
  // before the folding.
  EXPECT_EQ(ListReaders("taro", address, "TimeStamp"), by_time);
}

TEST_P(Messages, NoMarkIsLostWhenTheSenderCountsAmongTheReaders) {
  const MessageAddress address = Send("taro", {hanako, jiro}, "UseConfirm=1");
  // The sender's confirmation counts too, so the three readers are taro, hanako through her
  // follow, and jiro through the marker written by hand.
  Confirm("taro", address);
  Follow("hanako", address, "first");
  // This marker has a user id but no time. The next follow still has to count it.
  site.Write(GetMarkerFolder(address) + std::to_string(jiro), "");  // of the older form
  Follow("hanako", address, "second");
  EXPECT_EQ(Read(address, "GetReaderCount"), "3");
  // With all markers folded in, the empty folder goes as well.
  EXPECT_FALSE(std::filesystem::exists(site.GetPath() + GetMarkerFolder(address)));
}

TEST_P(Messages, DeletingTheNewestFollowGoesBackToTheChangeBeforeIt) {
  const MessageAddress address = Send("taro", {hanako, jiro}, "Subject=a");
  const std::string created = Read(address, "CTime");
  site.PassTime(10);
  // Counted from the sending, the changes lie at 10 seconds (first follow), 20 (edit) and 30
  // (second follow), so each step back has a distinct time to return to.
  const uint32_t first = Follow("hanako", address, "first");
  site.PassTime(10);
  site.Post("taro", [&] { messages::EditMessage(address, Form("Subject=b")); });
  site.PassTime(10);
  const uint32_t second = Follow("jiro", address, "second");
  Deliver("taro");
  // Gives the error number of the attempt, or 0 if the follow was deleted.
  const auto remove = [&](const char* user, uint32_t id) {
    return ErrorOf([&] { site.Post(user, [&] { messages::DeleteFollow(address, id); }); });
  };

  // Even the sender may not delete a follow that jiro wrote; jiro himself may.
  EXPECT_EQ(remove("taro", second), 14809);
  EXPECT_EQ(remove("jiro", second), 0);
  // The change before the second follow is taro's edit and not hanako's earlier follow, so the
  // modifier goes back to taro.
  EXPECT_EQ(Read(address, "Modifier"), "taro");
  Deliver("taro");
  // Taro's copy had already taken over the time of the second follow, so the next delivery must
  // set it back too.
  EXPECT_EQ(site.Get("taro", [&] { return Text(&CopyOf(address), "MTime"); }),
            Read(address, "ContentsMTime"));
  // With no follow left, the time of change is that of creation again and there is no modifier.
  EXPECT_EQ(remove("hanako", first), 0);
  EXPECT_EQ(Read(address, "MTime"), created);
  EXPECT_EQ(Read(address, "Modifier"), "");

  // Both earlier follows are gone, yet the new one gets number 3: numbers are not given out twice.
  Follow("hanako", address, "third");
  site.Get("taro",
           [&] { EXPECT_EQ(Text(GetMessageFor(address).GetObject("LastFollow"), "No"), "3"); });
  EXPECT_EQ(ErrorOf([&] { Follow("hanako", address, "+%E3%80%80"); }), 14804);
}

TEST_P(Messages, APurgeDeletesAHundredOldMessagesAtATime) {
  site.Post("taro", [&] {
    // Calls the creating function of the tested store directly, so that the 103 messages can be
    // sent within one request.
    const auto send = store == Store::kMember ? CreatePrivateMessage : SendStoredMessage;
    for (int i = 0; i < 103; ++i) send(Form(""), Ids{hanako});
  });
  const MessageAddress answered = Send("taro", {hanako}, "");
  const MessageAddress with_file = Send("taro", {hanako}, "", "old.txt");
  site.PassTime(100);
  // The follow makes this message as young as the boundary itself, which must be enough to spare
  // it. Of the 105 messages, 104 remain to be purged: the 103 and the one with a file.
  Follow("hanako", answered, "still alive");
  const int32_t boundary = site.GetTimeStamp();
  const auto purge = [&](PurgeMode mode) {
    const MessagePurge done = site.Post("", [&] { return PurgeOldMessages(boundary, mode); });
    return std::pair(done.count, done.more);
  };

  // In a site.Get nothing may be removed, even in the removing mode.
  EXPECT_EQ(site.Get("", [&] { return PurgeOldMessages(boundary, PurgeMode::kRemove); }).count, 0);
  // With 104 messages waiting the count is 1, and at the end it is 0: this mode tells whether
  // there is work, not how much.
  EXPECT_EQ(purge(PurgeMode::kCount), std::pair(1, false));
  // 100 of the 104 go in the first run, which reports that more are left; the second takes the
  // other 4.
  EXPECT_EQ(purge(PurgeMode::kRemove), std::pair(100, true));
  EXPECT_EQ(purge(PurgeMode::kRemove), std::pair(4, false));
  EXPECT_EQ(purge(PurgeMode::kCount), std::pair(0, false));
  EXPECT_EQ(Read(answered, "Creator"), "taro");
  EXPECT_EQ(Read(with_file, "Creator"), "(no object)");
  EXPECT_THAT(site.ListFiles("xn5/file"), IsEmpty());
}

TEST_P(Messages, OlderFollowsGetNumbersAndListsOfFiles) {
  const MessageAddress address = Send("taro", {hanako}, "");
  site.Post("hanako", [&] {
    AddUpload("File", "single.txt", "content");
    messages::AddFollow(address, Form("Data=a"));
    messages::AddFollow(address, {HCGIArgs::GetInstance()});
    HTarget& message = GetMessageFor(address);
    // Takes away the numbering that AddFollow has just written, so that the message looks like one
    // from before follows had numbers.
    message.RemoveProperty("MaxFollowNum");
    message.RemoveRelation("FollowNumbers");
    message.GetObject("LastFollow")->RemoveProperty("No");
  });
  EXPECT_EQ(site.Post("", [] { return NumberAllMessageFollows(0, 0); }), NumberingResult::kDone);
  // Runs the upgrade as if the data were at version 8. Afterwards "FileID" is empty on both
  // follows, yet the file must still be found through the thread.
  site.UpgradeFrom(8);
  site.Get("taro", [&] {
    HTarget& message = GetMessageFor(address);
    EXPECT_THAT(Walk(message.GetObject("Follows"), "No"), ElementsAre("2", "1"));
    EXPECT_THAT(Walk(message.GetObject("Follows"), "FileID"), ElementsAre("", ""));
  });
  EXPECT_THAT(ListReadableFiles("taro", address), ElementsAre("single.txt"));
}

// Runs every test of Messages for both stores; NameStore supplies the part of the test name that
// tells the runs apart.
INSTANTIATE_TEST_SUITE_P(, Messages, testing::Values(Store::kMember, Store::kOlder), NameStore);

using MessageStores = PostOffice;

TEST_F(MessageStores, TheSendersRowNamesThePresentReceivers) {
  const MessageAddress address = Send("taro", {taro, hanako}, "EditableByReceivers=1");
  for (const char* user : {"taro", "hanako"}) Deliver(user);
  // Delivers to taro before reading, as his row follows a change of receivers only with a
  // delivery. The result is the name shown and the count, such as "hanako 2".
  const auto row = [&] {
    Deliver("taro");
    return site.Get("taro", [&] {
      HTarget* sent = CollectFolderElementsOfMessage(address).sent;
      return Text(sent, "Receivers") + " " + Text(sent, "ReceiversCount");
    });
  };
  // Taro is a receiver himself, so he is counted but not named. Adding jiro and ken makes 4 with
  // hanako still named; dropping hanako and ken leaves taro and jiro, hence "jiro 2".
  EXPECT_EQ(row(), "hanako 2");
  site.PassTime(5);
  site.Post("hanako", [&] {
    messages::AddFurtherReceivers(CopyOf(address).GetOID(), address, Ids{jiro, ken});
  });
  EXPECT_EQ(row(), "hanako 4");
  site.Post("taro", [&] {
    DropMessageReceivers(CopyOf(address).GetOID(), address, Ids{hanako, ken});
  });
  EXPECT_EQ(row(), "jiro 2");
}

// Its alert would else replace that of the edit, and show the comment as the latest news.
TEST_F(MessageStores, NewReceiversLeaveTheSenderTheNewsOfAnEdit) {
  const MessageAddress address = Send("taro", {hanako}, "Data=first&EditableByReceivers=1");
  Deliver("hanako");
  Follow("hanako", address, "comment");
  // Taro takes in the comment first. The edit and the new receivers then reach him together in the
  // last delivery, where the text of the edit has to win.
  Deliver("taro");
  site.PassTime(5);
  site.Post("hanako", [&] { messages::EditMessage(address, Form("Data=second")); });
  site.PassTime(5);
  site.Post("hanako",
            [&] { messages::AddFurtherReceivers(CopyOf(address).GetOID(), address, Ids{jiro}); });
  Deliver("taro");
  EXPECT_EQ(site.Get("taro", [&] { return Text(&CopyOf(address), "AlertData"); }), "second");
}

TEST_F(MessageStores, CopiesOfMessagesWithTheSameIdAndTimeAreToldApart) {
  const MessageAddress first = Send("taro", {hanako}, "Subject=first&UseConfirm=1");
  const MessageAddress second = Send("taro", {hanako}, "Subject=second&UseConfirm=1");
  // Without equal ids the test would prove nothing, so it stops here if they differ.
  ASSERT_EQ(first.id, second.id);
  Deliver("hanako");
  site.Post("hanako", [&] {
    ConfirmMessage(CopyOf(first));
    EXPECT_FALSE(IsElementConfirmed(CopyOf(second)));
  });
  // Withdrawing the second message must take away its copy alone, although the first shares its
  // id.
  site.Post("taro", [&] { messages::WithdrawMessage(second); });
  Deliver("hanako");
  site.Get("hanako", [] {
    EXPECT_THAT(ListSubjects(GetPersonalFixedFolder(FixedFolder::kInbox)), ElementsAre("first"));
  });
}

TEST_F(MessageStores, ACopyNeverShowsACommentAsTheWordsOfSomebodyElse) {
  // Delivers before reading, and joins the modifier with the text shown, so a text under the wrong
  // name makes the comparison fail.
  const auto get_shown = [&](const MessageAddress& address) {
    Deliver("hanako");
    return site.Get("hanako", [&] {
      return Text(&CopyOf(address), "Modifier") + ": " + Text(&CopyOf(address), "AlertData");
    });
  };
  const auto edit = [&](const MessageAddress& address, const char* text) {
    site.PassTime(5);
    site.Post("taro", [&] {
      messages::EditMessage(address, Form(std::string("Subject=plan&Data=") + text));
    });
  };
  // A copy that was never read goes on showing the message's own text, here "taro: second", while
  // a read one shows the newest comment under its writer's name.
  for (const bool is_read : {false, true}) {
    const MessageAddress address = Send("taro", {hanako, jiro}, "Subject=plan&Data=first");
    EXPECT_EQ(get_shown(address), "taro: first");
    if (is_read) site.Post("hanako", [&] { MarkFolderElementRead(CopyOf(address)); });
    edit(address, "second");
    site.PassTime(5);
    const uint32_t follow = Follow("jiro", address, "comment");  // its alert replaces the edit's
    EXPECT_EQ(get_shown(address), is_read ? "jiro: comment" : "taro: second");
    site.Post("jiro", [&] { messages::DeleteFollow(address, follow); });
    EXPECT_EQ(get_shown(address), "taro: second");

    site.PassTime(5);
    Follow("jiro", address, "again");
    get_shown(address);
    // Marked unread again, the copy has to return to the message's own text, even though it has
    // already shown a comment and another follows.
    site.Post("hanako", [&] { MarkFolderElementUnread(CopyOf(address)); });
    site.PassTime(5);
    Follow("jiro", address, "more");
    // Only the text is checked here; the name before it is left open.
    EXPECT_THAT(get_shown(address), testing::EndsWith(": second")) << is_read;
  }

  const MessageAddress address = Send("taro", {hanako, jiro}, "Data=first");
  get_shown(address);
  site.Post("hanako", [&] { MarkFolderElementRead(CopyOf(address)); });
  site.PassTime(5);
  Follow("jiro", address, "one");
  const uint32_t follow = Follow("jiro", address, "two");  // in the same second
  EXPECT_EQ(get_shown(address), "jiro: two");
  // Both follows bear the same time, so going back from "two" to "one" cannot rest on time alone.
  site.Post("jiro", [&] { messages::DeleteFollow(address, follow); });
  EXPECT_EQ(get_shown(address), "jiro: one");
}

TEST_F(MessageStores, APhoneSendsNeitherHtmlNorALink) {
  site.Post("taro", [&] {
    // The result of Form is not used: the call fills the request from which the commands below
    // take their fields.
    Form("MM=1&Data=text&HtmlData=html&URL=link&UID=" + std::to_string(hanako));
    CallCommand("Message", "Draft", {1});
    CallCommand("Message", "Send", {});
    // Sending through the command returns no address, so it is read from the first element in
    // taro's folders, the copy of the message just sent.
    const auto address = MessageAddress::OfCopy(*HMapWalk(&GetPersonalFolderElements()).Next());
    Form("Data=text&HtmlData=html&URL=link");
    AddArguments({{"DBID", address.database}, {"MID", address.id}});
    CallCommand("Message", "Follow", {});
    HObject* message = &GetMessageFor(address);
    // The three texts joined equal "text" only if the HTML and the link are empty, in the message
    // as well as in its follow.
    for (HObject* written : {message, message->GetObject("LastFollow")}) {
      EXPECT_EQ(Text(written, "Data") + Text(written, "HtmlData") + Text(written, "URL"), "text");
    }
  });
}

TEST_F(MessageStores, ClearingTheNoticesDeliversNothingAgain) {
  // Has to be set before Send, which goes by it in choosing the store.
  store = Store::kOlder;
  Send("taro", {hanako}, "Subject=once");
  Deliver("hanako");
  site.Get("hanako", ClearUserMessageProfile);  // it marks both stores itself
  Deliver("hanako");
  site.Get("hanako", [&] {
    EXPECT_THAT(ListSubjects(GetPersonalFixedFolder(FixedFolder::kInbox)), ElementsAre("once"));
    // No notice may remain in either place, neither in the user list of the older store nor in
    // hanako's own cabinet, or the message would arrive a second time.
    EXPECT_TRUE(GetMessageUserList(hanako, "RIDs").IsEmpty());
    EXPECT_THAT(ListIds(GetPersonalCabinet().GetObject("RIDs")), IsEmpty());
  });
}

TEST_F(MessageStores, AnUpgradeTakesInWhatOlderMessagesTellTheirReaders) {
  store = Store::kOlder;
  Send("taro", {hanako, jiro}, "Subject=once");
  // There is no Deliver in this test: the upgrade itself has to bring the messages into the
  // inboxes and empty the older lists.
  site.UpgradeFrom(9);
  for (const uint32_t reader : {hanako, jiro}) {
    site.Get(reader, [&] {
      EXPECT_THAT(ListSubjects(GetPersonalFixedFolder(FixedFolder::kInbox)), ElementsAre("once"));
      EXPECT_TRUE(GetMessageUserList(reader, "RIDs").IsEmpty());
    });
  }
}

TEST_F(MessageStores, TheLimitCountsTheMessagesOfAllMembers) {
  site.Configure("UpperLimit", "MessageCount", 2);
  Send("taro", {hanako}, "");
  Send("taro", {hanako}, "");
  // Two messages fill the limit of 2, so the third is refused.
  EXPECT_EQ(ErrorOf([&] { Send("taro", {hanako}, ""); }), 14834);
}

TEST_F(MessageStores, ASavedFormReplacesTheOneBefore) {
  site.Post("taro", [&] {
    SaveMessageForm(Form("Subject=mail&UID=5&UID=6&UseConfirm=1&OptionText-0=yes&File=7"));
    // The reference is taken once and read again after the second save, so that save has to change
    // the same object.
    HObject& saved = *HPersonalLogic::GetPersonalRoot().GetObject("Message")->GetObject("SaveData");
    EXPECT_EQ(ListIds(saved.GetObject("UIDs")), (Ids{5, 6}));
    EXPECT_EQ(ListIds(saved.GetObject("FileIDs")), Ids{7});
    SaveMessageForm(Form("BC=1&Subject=entry&CID=3"));
    // The second form names no receivers, and those of the first must not linger.
    EXPECT_THAT(ListIds(saved.GetObject("UIDs")), IsEmpty());
    EXPECT_EQ(Text(&saved, "UseConfirm") + Text(&saved, "DisableFollow"), "1");

    // Unlike the saved form, a memo is an element of its own in the folder of unsent messages, and
    // it keeps the intended receivers.
    HTarget& memo = GetFolderElement(SaveMessageAsMemo(Form("Subject=later&UID=5")));
    EXPECT_EQ(GetElementFolder(memo), &GetPersonalFixedFolder(FixedFolder::kUnsent));
    EXPECT_EQ(Text(&memo, "DataType"), "Message");
    EXPECT_EQ(ListIds(memo.GetObject("UIDs")), Ids{5});
  });
}

}  // namespace
