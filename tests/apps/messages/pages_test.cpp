/*
 * Tests the phone pages of letters, folders and the board as hanako sees them. The tests fill the
 * stores through the helpers of the base class, ask for pages over one phone session and pick
 * titles, numbers and check boxes out of the text with regular expressions. Where a page changes
 * something, the outcome is mostly read back from the store or from a second page. The member page
 * keeps the last text fetched through it, so a test can look at it again.
 */
#include <regex>

#include "apps/messages/folders/memos.h"
#include "apps/messages/folders/trash.h"
#include "post_office.h"
#include "server/stored.h"
#include "support/phone.h"

namespace {

class MessagePages : public PostOffice {
 protected:
  MessagePages() { phone.LogIn("hanako"); }

  // The numbers of the texts "<word><number>;" on a page and on all that its "next" links lead to.
  std::vector<int> ReadAllPages(std::string query, const std::string& word) {
    const std::regex item(word + R"((\d+);)");
    const std::regex next(R"re(class="next" href="[^"]*&amp;(p=[^"]*)")re");
    std::vector<int> numbers;
    // The next query is taken from link before page is overwritten, which matters because the
    // match points into page. The loop ends at a page without a next link.
    for (std::smatch link;; query = std::regex_replace(link.str(1), std::regex("&amp;"), "&")) {
      page = phone.Get(query).page;
      for (std::sregex_iterator at(page.begin(), page.end(), item), end; at != end; ++at) {
        // A row with a check box says its title twice.
        if (numbers.empty() || numbers.back() != std::stoi(at->str(1))) {
          numbers.push_back(std::stoi(at->str(1)));
        }
      }
      if (!std::regex_search(page, link, next)) return numbers;
    }
  }

  // Both ends are included when the steps meet them: CountDown(25, 1, 2) gives 25, 23 and so on
  // down to 1.
  static std::vector<int> CountDown(int first, int last = 1, int step = 1) {
    std::vector<int> numbers;
    for (int number = first; number >= last; number -= step) numbers.push_back(number);
    return numbers;
  }

  Phone phone{site};
  std::string page;
};

TEST_F(MessagePages, LongListsAreReadInPagesWithoutAGap) {
  const MessageAddress thread = Post("taro", "CanFollow=1");
  for (int i = 1; i <= 25; ++i) {
    // %3B is an encoded semicolon, so a title reads "letter7;" and the pattern in ReadAllPages can
    // tell where its number ends.
    const std::string number = std::to_string(i) + "%3B";
    Send("taro", {hanako}, "Subject=letter" + number);
    Post("taro", "Subject=entry" + number + (i % 2 ? "&Data=odd" : ""));
    Follow("taro", thread, "follow" + number);
    // Up to four rounds share a second, 1 to 4 for instance, so the order has to hold among equal
    // times too.
    if (i % 4 == 0) site.PassTime(1);
    Deliver("hanako");
  }
  EXPECT_EQ(ReadAllPages("p=folders/list", "letter"), CountDown(25));
  // The second page starts at 15, so the first holds the ten from 25 to 16.
  EXPECT_EQ(ReadAllPages("p=folders/list&Jump=2", "letter"), CountDown(15));
  EXPECT_EQ(ReadAllPages("p=folders/search&Text=letter", "letter"), CountDown(25));
  const auto read_time = [&](const std::string& query) {
    std::smatch row;
    // The text needs a variable of its own, because row points into it until str(1) copies the
    // time out.
    const std::string list = phone.Get(query).page;
    return std::regex_search(list, row, std::regex("letter25;[^]*?side\">([^<]+)")) ? row.str(1)
                                                                                    : "";
  };
  // Two failed searches would both give an empty text and agree, so this rules that out first.
  EXPECT_NE(read_time("p=folders/list"), "");
  EXPECT_EQ(read_time("p=folders/search&Text=letter"), read_time("p=folders/list"));
  EXPECT_EQ(ReadAllPages("p=board/list&GID=g", "entry"), CountDown(25));
  EXPECT_EQ(ReadAllPages("p=board/list&Text=ODD", "entry"), CountDown(25, 1, 2));
  EXPECT_EQ(ReadAllPages("p=board/view&BID=" + std::to_string(thread.id), "follow"), CountDown(25));
}

TEST_F(MessagePages, ASecondLookAtTheStartPageChangesNoStore) {
  for (const Store kind : {Store::kMember, Store::kOlder}) {
    store = kind;
    Follow("taro", Send("taro", {hanako}, "Subject=plan&UseConfirm=1"), "more", {hanako});
  }
  Post("taro", "Subject=news");
  phone.Get("p=i");
  const auto read_stores = [&] {
    std::map<std::string, std::string> stores;
    for (const std::string& name : site.ListFiles("xn5/data")) {
      if (name.ends_with(".odbx")) stores[name] = site.Read("xn5/data/" + name);
    }
    return stores;
  };
  // Taken after the first look, which may still write, for instance when it brings in what was
  // waiting.
  const auto before = read_stores();
  EXPECT_TRUE(phone.Get("p=i").Shows("news"));
  // Comparing inside EXPECT_TRUE keeps the raw contents of the stores out of the output on
  // failure.
  EXPECT_TRUE(read_stores() == before);
}

TEST_F(MessagePages, AMessageToTheSamePeopleLeavesTheKeptDraftAlone) {
  const MessageAddress plan = Send("taro", {hanako, jiro}, "Subject=plan");
  phone.Post("p=messages/write&r=Plexon&Keep=1&Subject=later&Data=half&UID=" + std::to_string(ken));
  const auto list_chosen = [&](const std::string& query) {
    page = phone.Get("p=messages/write" + query).page;
    std::set<uint32_t> chosen;
    const std::regex box(R"re(name="UID" value="(\d+)" checked)re");
    for (std::sregex_iterator at(page.begin(), page.end(), box), end; at != end; ++at) {
      chosen.insert(static_cast<uint32_t>(std::stoul(at->str(1))));
    }
    return chosen;
  };
  const std::string query =
      "&mDBID=" + std::to_string(plan.database) + "&mDID=" + std::to_string(plan.id);
  // Answering plan offers its sender and its other receiver, but neither hanako herself nor ken
  // from the draft. The set is sorted, so taro's number has to be below jiro's.
  EXPECT_THAT(list_chosen(query), ElementsAre(taro, jiro));
  EXPECT_THAT(page, testing::Not(testing::HasSubstr("half")));
  phone.Post("p=messages/write&r=Plexon&Send=1&Subject=answer" + query +
             "&UID=" + std::to_string(taro));
  Deliver("taro");
  EXPECT_THAT(
      site.Get("taro", [] { return ListSubjects(GetPersonalFixedFolder(FixedFolder::kInbox)); }),
      ElementsAre("answer"));
  EXPECT_THAT(list_chosen(""), ElementsAre(ken));
  EXPECT_THAT(page, testing::HasSubstr("half"));
}

TEST_F(MessagePages, AFolderMovesAnywhereButIntoItself) {
  const auto add = [&](const char* name, uint32_t parent) {
    return site.Post("hanako", [&] { return AddPersonalFolder(name, "", parent); });
  };
  const uint32_t top = add("<top>", 0), inner = add("inner", top), other = add("other", 0);
  site.Post("hanako", [&] { AddMemo({"note"}, inner); });
  const auto move = [&](uint32_t folder, uint32_t target) {
    // Success is told by the parent found afterwards, not by the page's answer.
    phone.Post("p=folders/edit&r=Plexon&Move=1&FID=" + std::to_string(folder) +
               "&PID=" + std::to_string(target));
    return site.Get("hanako",
                    [&] { return GetPersonalFolder(folder).GetParent()->GetOID() == target; });
  };
  for (const std::string name : {"edit", "list"}) {
    page = phone.Get("p=folders/" + name + "&FID=" + std::to_string(inner)).page;
    EXPECT_THAT(page, testing::ContainsRegex("<option value=" + std::to_string(top) +
                                             "( selected)?>&lt;top&gt;"));
  }
  // inner lies in top, so this move would close a ring and leave both without a way to the root.
  EXPECT_FALSE(move(top, inner));
  EXPECT_TRUE(move(inner, other));
}

TEST_F(MessagePages, AFileThatIsTooLargeIsToldTheLimit) {
  site.Post("hanako", [] {
    GetOrCreateChild(*GetCurrentSystem().GetObject("Config"), "Cabinet")
        .SetProperty("AttachedFileLimit", 2);
  });
  const Answer answer = phone.Upload("p=messages/write&r=Plexon&UseIFrame=1&Send=1",
                                     {{"File", "photo.jpg", std::string(3000, 'x')}});
  EXPECT_EQ(answer.error, 14906);
  EXPECT_TRUE(answer.Shows("1つのファイルは 2 KB までです"));
}

TEST_F(MessagePages, EmptyingAFolderTellsWhenItsMinuteIsOver) {
  // The command's own result is 1 in both outcomes; whether something is left is written to the
  // argument whose name it was given.
  const auto empty = [] {
    EXPECT_EQ(CallCommand("MyFolder", "DeleteAllElements", {"unsent", 0, 0, "More"}), HValue(1));
    return HCGIArgs::GetInstance().GetValue("More");
  };
  site.Post("hanako", [&] {
    EXPECT_EQ(empty(), HValue(0));
    AddMemo({"left over"}, GetPersonalFixedFolder(FixedFolder::kUnsent).GetOID());
    EXPECT_EQ(CallCommand("MyFolder", "DeleteAllElements", {"unsent", 0, 0}), HValue(0));
    // With the clock a minute ahead, the same request reports that there is more to do. The next
    // request starts with fresh time and finishes, and the memo is then found in the trash.
    StopClock(CurrentTimeStamp() + 60);
    EXPECT_EQ(empty(), HValue(1));
  });
  site.Post("hanako", [&] {
    EXPECT_EQ(empty(), HValue(0));
    EXPECT_THAT(ListSubjects(GetPersonalFixedFolder(FixedFolder::kTrash)),
                ElementsAre("left over"));
  });
}

}  // namespace
