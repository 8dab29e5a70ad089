/*
 * Checks what three users may do with a message of taro's: hanako, who still receives it, jiro,
 * who was dropped, and ken, who was not a receiver. The fixture builds this situation, and tables
 * give the expected error by user. One test calls commands and compares Describe before and after,
 * another searches the pages for words from before and after the drop, and the last looks at what
 * a history entry quotes.
 */
#include "apps/messages/notifications/histories.h"
#include "apps/messages/personal/confirmation.h"
#include "apps/messages/personal/draft.h"
#include "apps/messages/personal/receivers.h"
#include "apps/notify/history/histories.h"
#include "post_office.h"
#include "support/phone.h"

namespace {

// Taro has written to hanako and jiro, and has dropped jiro. Ken is a stranger, with a message of
// his own.
class ForeignIds : public EitherStore {
 protected:
  ForeignIds() {
    address = Send("taro", {hanako, jiro}, "Subject=before&UseConfirm=1", "plan.txt");
    follow = Follow("taro", address, "early");
    site.Post("taro", [&] { DropMessageReceivers(CopyOf(address).GetOID(), address, Ids{jiro}); });
    // A second lies between the drop and what follows, so the new subject and the second follow
    // are later than the end of jiro's share.
    site.PassTime(1);
    site.Post("taro", [&] { messages::EditMessage(address, Form("Subject=afterwards")); });
    Follow("taro", address, "afterwards");
    const MessageAddress own = Send("ken", {ken}, "");
    for (const uint32_t user : {hanako, jiro, ken}) {
      Deliver(user);
      // Ken's entry is the copy of his own message, so his calls carry an existing id that has
      // nothing to do with address.
      copies[user] = site.Get(user, [&] { return CopyOf(user == ken ? own : address).GetOID(); });
    }
  }

  // All that the others would notice of a change.
  std::string Describe() const {
    return site.Get("taro", [&] {
      HTarget& message = GetMessageFor(address);
      return Text(&message, "Subject") + Text(&message, "UserCount") +
             std::to_string(HasUserReadMessage(message, jiro) || HasUserReadMessage(message, ken)) +
             testing::PrintToString(Walk(message.GetObject("Follows"), "Data"));
    });
  }

  struct Errors {
    int32_t stranger, dropped, receiver;
  };
  std::map<uint32_t, int32_t> ByUser(const Errors& errors) const {
    return {{ken, errors.stranger}, {jiro, errors.dropped}, {hanako, errors.receiver}};
  }

  MessageAddress address;
  uint32_t follow = 0;
  std::map<uint32_t, uint32_t> copies;
};

TEST_P(ForeignIds, NoMethodChangesWhatIsNotTheUsers) {
  constexpr int32_t kAllowed = -1;
  // The order of the rows matters, as each works on what the earlier ones left. Confirm gives 0 at
  // first and 501 in the last row, after both DeleteElements rows have taken the copies away. A 0
  // does not mean that something was changed: Describe must stay the same there too.
  const std::tuple<const char*, const char*, Errors> kCases[] = {
      {"Message", "Delete", {10103, 10103, 10103}},
      {"Message", "ModifyMessage", {14817, 14817, 14817}},
      {"Message", "AddReceiver", {14816, 14816, 14816}},
      {"Message", "Follow", {10103, 14802, kAllowed}},
      {"Message", "DeleteFollow", {10103, 14809, 14809}},
      {"Message", "Draft", {10103, 0, 0}},
      {"Message", "Confirm", {0, 0, 0}},
      {"Message", "Unsubscribe", {0, 14818, 0}},
      {"MyFolder", "ModifyMemo", {501, 501, 501}},
      {"MyFolder", "DeleteElements", {0, 0, 0}},
      {"MyFolder", "DeleteElements", {0, 0, 0}},  // for good this time
      {"Message", "Confirm", {501, 501, 501}},
  };
  const std::string before = Describe();
  for (const auto& [command, method, errors] : kCases) {
    for (const auto& [user, error] : ByUser(errors)) {
      // Hanako may follow, and that would change the text with which the later calls are compared.
      if (error == kAllowed) continue;
      const auto call = [&] {
        AddArguments({{"DBID", address.database},
                      {"MID", address.id},
                      {"EID", copies[user]},
                      {"FRID", follow},
                      {"UID", ken},
                      {"R", 1},
                      {"Subject", "x"},
                      {"Data", "x"}});
        CallCommand(command, method, {1});
      };
      EXPECT_EQ(ErrorOf([&] { site.Post(user, call); }), error) << method << " as " << user;
      EXPECT_EQ(Describe(), before) << method << " as " << user;
    }
  }
}

TEST_P(ForeignIds, NoPageShowsMoreThanTheUsersOwnCopyAllows) {
  const std::pair<const char*, Errors> kPages[] = {
      {"view", {10103, 0, 0}},           {"view&Head=2000000000", {10103, 0, 0}},
      {"view&Head=-1", {10103, 0, 0}},   {"readers", {10103, 0, 0}},
      {"write", {10103, 0, 0}},          {"follow", {10103, 14802, 0}},
      {"edit", {10103, 14817, 14817}},   {"receivers", {10103, 14816, 14816}},
      {"delete", {10103, 10103, 10103}}, {"file&ID=1", {10103, 10103, 501}},
  };
  for (const auto& [account, user] : {std::pair{"ken", ken}, {"jiro", jiro}, {"hanako", hanako}}) {
    Phone phone(site);
    phone.LogIn(account);
    for (const auto& [page, errors] : kPages) {
      // Copy, IsOut and MayEdit are sent alike for all three users, so the answers have to differ
      // by what is stored and not by what is asked.
      const Answer answer = phone.Get(
          "p=messages/" + std::string(page) + "&mDBID=" + std::to_string(address.database) +
          "&mDID=" + std::to_string(address.id) + "&Copy=1&IsOut=0&MayEdit=1");
      EXPECT_EQ(answer.error, ByUser(errors)[user]) << page << " as " << account;
      // The word is the new subject as well as the text of the second follow, so a page that
      // quotes either to jiro fails, even where he gets no error.
      EXPECT_EQ(answer.Shows("afterwards"), user == hanako && answer.error == 0)
          << page << " as " << account;
      if (std::string_view(page).starts_with("view")) {
        EXPECT_EQ(answer.Shows("early"), user != ken) << page << " as " << account;
      }
    }
  }
}

TEST_P(ForeignIds, ADroppedUsersHistoryQuotesNothingLater) {
  site.Post(jiro, [&] {
    const HValue created = CopyOf(address).GetProperty("CTime");
    HNoticeHistory* entry =
        AddMessageHistory(GetMentionHistoryList(),
                          {.id = address.id, .second_id = address.database, .time = created});
    // The message has another subject by now, so this one cannot come from its present state.
    EXPECT_EQ(Text(entry, "HistorySubject"), "before");
    EXPECT_NE(Text(entry, "HistoryData"), "afterwards");
  });
}

INSTANTIATE_TEST_SUITE_P(, ForeignIds, testing::Values(Store::kMember, Store::kOlder), NameStore);

}  // namespace
