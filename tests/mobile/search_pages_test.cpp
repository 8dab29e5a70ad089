#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <regex>

#include "support/phone.h"

namespace {

using Texts = std::vector<std::string>;

// A search looks at so many entries in one request, and its page leads on to the rest. Whoever
// follows that finds what a single request would find.
class SearchPages : public ::testing::Test {
 protected:
  SearchPages() { phone.LogIn("taro"); }

  void LookAt(int32_t entries) const {
    const std::regex most("(sub MostSearched\\(\\)\n%   return )\\d+");
    const std::string kit = site.Read("xn5/page/mobile/_kit.html");
    ASSERT_TRUE(std::regex_search(kit, most));
    site.Write("xn5/page/mobile/_kit.html",
               std::regex_replace(kit, most, "$01" + std::to_string(entries)));
  }

  static Texts FindAll(const std::string& page, const std::string& pattern) {
    Texts found;
    const std::regex wanted(pattern);
    for (std::sregex_iterator at(page.begin(), page.end(), wanted), end; at != end; ++at) {
      found.push_back(std::regex_replace(at->str(1), std::regex("&amp;"), "&"));
    }
    return found;
  }

  static bool Contains(const std::string& page, const char* text) {
    return page.find(text) != std::string::npos;
  }

  // The rows of a page and of all that its links lead on to.
  Texts ReadOn(std::string query) {
    Texts rows;
    for (pages = 1; pages < 300; ++pages) {
      const std::string page = phone.Get(query).page;
      const size_t found_before = rows.size();
      for (const std::string& row :
           FindAll(page, R"re(class="row" href="[^"]*&amp;(p=[^"]*)")re")) {
        // The page of reports also lists the searches that were saved.
        if (!row.starts_with("p=reports/search")) rows.push_back(row);
      }
      if (found_before > 0) {
        // A part without hits does not deny those of others, and leads back to them.
        EXPECT_TRUE(rows.size() > found_before || Contains(page, "この範囲には")) << query;
        EXPECT_TRUE(Contains(page, "前のページ") || Contains(page, "はじめから検索")) << query;
      }
      const Texts next = FindAll(page, R"re(class="next" href="[^"]*&amp;(p=[^"]*)")re");
      if (next.empty()) return rows;
      query = next[0];
    }
    ADD_FAILURE() << "it leads on for ever";
    return rows;
  }

  const Installation site{SampleData()};
  Phone phone{site, "Mozilla/5.0 (Linux; Android 14) Chrome/120.0 Mobile Safari/537.36"};
  int pages = 0;
};

TEST_F(SearchPages, LeadOnToAllThatOneRequestWouldFind) {
  struct Search {
    std::string query;
    int32_t most = 2;
  };
  const std::string word = Encode("の");
  std::vector<Search> searches = {
      {"p=address/persons&BID=-1&Word=03"},      {"p=address/companies&BID=-1&Word=03"},
      {"p=folders/search&Text=" + word},         {"p=mail/search&Words=" + word},
      {"p=mail/search&Sort=Size&Words=" + word}, {"p=files/search&Text=" + word},
      {"p=reports/search&Words=" + word},        {"p=schedule/search&Text=" + Encode("会議"), 100},
      {"p=workflow/all&Text=" + Encode("田")},   {"p=workflow/box&Text=" + Encode("田")}};
  for (const std::string& library :
       FindAll(phone.Get("p=db/folder").page, "(p=db/list&amp;DID=\\d+)")) {
    searches.push_back({library + "&Text=" + word});
  }
  for (const auto& [query, most] : searches) {
    SCOPED_TRACE(query);
    LookAt(5000);
    const Texts whole = ReadOn(query);
    EXPECT_FALSE(whole.empty());
    const int pages_of_whole = pages;
    LookAt(most);
    EXPECT_EQ(ReadOn(query), whole);
    EXPECT_TRUE(pages > pages_of_whole || whole.size() <= 2);
  }
}

TEST_F(SearchPages, TheLastPageOfAnAddressBookLeadsBackToTheHits) {
  const std::string search = "p=address/persons&BID=-1&Word=" + Encode("朝霧");  // one of the first
  const Texts whole = ReadOn(search);
  EXPECT_FALSE(whole.empty());
  LookAt(5);
  Texts found;
  for (std::string query = search + "&First=-1"; !query.empty();) {
    const std::string page = phone.Get(query).page;
    for (const std::string& row : FindAll(page, R"re(class="row" href="[^"]*&amp;(p=[^"]*)")re"))
      found.insert(found.begin(), row);
    const Texts previous = FindAll(page, R"re(href="[^"]*&amp;(p=[^"]*)"[^>]*>前のページ)re");
    query = previous.empty() ? "" : previous[0];
  }
  EXPECT_EQ(found, whole);
}

TEST_F(SearchPages, AskForWordsWhereOnlyABoxIsTicked) {
  for (const char* page : {"folders/search", "mail/search"}) {
    EXPECT_TRUE(phone.Get(std::string("p=") + page + "&Unread=1").Shows("探す言葉を入力")) << page;
  }
}

TEST_F(SearchPages, AFormLeadsOnToMoreCompanies) {
  site.WritePage("pick", R"(% include "_kit"
% Gate("Basic")
% Form("pick")
% Companies("会社", "CID", "")
% EndForm()
)");
  const std::string form = "p=pick&CIDWord=03";
  const auto list = [](const std::string& page) {
    return FindAll(page, R"re(name="CID" value="(\d+)")re");
  };
  const Texts whole = list(phone.Post(form + "&Browse=1").page);
  ASSERT_GT(whole.size(), 4u);
  LookAt(3);
  Texts found;
  std::string more = "&Browse=1";
  for (int parts = 0; !more.empty() && parts < 50; ++parts) {
    const std::string page = phone.Post(form + more).page;
    for (const std::string& company : list(page)) found.push_back(company);
    const Texts rest = FindAll(page, R"re(name="CIDRest" value="([^"]+)")re");
    more = rest.empty() ? "" : "&CIDMore=1&CIDRest=" + Encode(rest[0]);
  }
  found.resize(std::min(found.size(), whole.size()));
  EXPECT_EQ(found, whole);
}

}  // namespace
