/*
 * Serves three complete example pages, a log-in form, a day of a calendar and an error page, and
 * compares parts of the resulting HTML. The pages work together: the day page sends a visitor
 * without a user to the log-in page, which leads back by the query it has kept, and a thrown error
 * ends in the error page. SetUp writes them under the names by which the server looks for them.
 */
#include <gtest/gtest.h>

#include "site.h"

namespace {

// Pages as phones get them.
constexpr char kLogin[] = R"(% if Login and System.IsPost
%   set System.RedirectTo = "a=" & a & "&" & Next
%   stop
% end
% Command.ContentType()
<html><head><title>ログイン</title></head><body>
<form method="post" action="{{ System.MobileServer }}">
<input type="hidden" name="p" value="Login"><input type="hidden" name="r" value="Plexon">
<input type="hidden" name="Next" value="{{ System.RequestQuery }}">
名前 <input type="text" name="_Name"><br>
パスワード <input type="password" name="Password"><br>
<input type="submit" name="_Login" value="ログイン">
</form></body></html>
)";

// System.Access comes first because it breaks off the page when nobody is logged in. The x in
// x.DateValue is another name of Command in TestSystem. Link returns a plain "&", which the double
// braces escape, whereas the text before EID is copied as it stands and so has to contain the
// escaped form already.
constexpr char kDay[] = R"(% System.Access("Login")
% Command.ContentType()
% if not Command.Calendar.IsValidDate(Date)
%   set Date = Today
% end
% set Map = Calendar.SharedCalendar
% if Map
%   set Map.SID = Login.OID
% end
<html><body>
<b>{{ x.DateValue(Date, "ymdjp") }}</b><br>
% for Event in Map[Date]
<a href="{{ Link("vsEV", Date) }}&amp;EID={{ Event.OID }}">{{ Event.Time }} {{ Event.Title }}</a><br>
% else
予定はありません。<br>
% end
<a href="{{ Link("vsDL", Date - 1) }}">前の日</a> <a href="{{ Link("vsDL", Date + 1) }}">次の日</a>
</body></html>
% sub Link(Page, Day)
%   return System.MobileServer & "?a=" & a & "&p=" & Page & "&Date=" & Day
% end
)";

constexpr char kError[] = R"(% Command.ContentType()
<html><body>
% if ErrorCode == 13983
次のユーザーはこの内容を閲覧できません。<br>
%   for UID in Command.Util.GetMultiVariable("ErrorUID")
・{{ Users[UID].Name }}<br>
%   end
% elif ErrorCode == 10101 or ErrorCode == 10202
名前またはパスワードが正しくありません。<br>
% else
エラー {{ ErrorCode }} ({{ ErrorLine }})<br>
% end
</body></html>
)";

bool Contains(const std::string& text, const std::string& part) {
  return text.find(part) != std::string::npos;
}

class ExamplePages : public ::testing::Test {
 protected:
  void SetUp() override {
    site.Write("Login", kLogin);
    site.Write("vsDL", kDay);
    site.Write("er", kError);
  }
  const Site site;
};

TEST_F(ExamplePages, ListOneDayWithLinksToTheDaysAround) {
  const std::string page = site.Get("vsDL", "user=1&a=12&Date=da.2024.5.2");
  EXPECT_TRUE(Contains(page,
                       "<b>2024年5月2日</b><br>\n"
                       "<a href=\"mobigate.exe?a=12&amp;p=vsEV&amp;Date=da.2024.5.2&amp;EID="))
      << page;
  EXPECT_TRUE(Contains(page,
                       "\">8:00 Trip</a><br>\n"
                       "<a href=\"mobigate.exe?a=12&amp;p=vsDL&amp;Date=da.2024.5.1\">前の日</a> "
                       "<a href=\"mobigate.exe?a=12&amp;p=vsDL&amp;Date=da.2024.5.3\">次の日</a>\n"
                       "</body></html>\n"))
      << page;
  // 30 February is no valid date, so the page falls back to Today, while the events of the test
  // calendar all lie in May 2024.
  EXPECT_TRUE(Contains(site.Get("vsDL", "user=1&Date=da.2024.2.30"), "予定はありません。"));
}

TEST_F(ExamplePages, AskForTheUserAndLeadBackToThePage) {
  // The query is kept as it was sent: %22 must not be decoded, or the link back would change its
  // meaning.
  EXPECT_TRUE(Contains(site.Get("vsDL", "Date=da.2024.5.2&x=%22"),
                       "name=\"Next\" value=\"p=vsDL&amp;Date=da.2024.5.2&amp;x=%22\""));
  EXPECT_EQ(site.Get("Login", "user=1&a=12&Next=p%3DvsDL", "POST"), "");
  // The head belongs to the answer of the latest Get, so this has to follow the POST directly.
  EXPECT_TRUE(Contains(site.GetHead(), "?a=12&p=vsDL")) << site.GetHead();
}

TEST_F(ExamplePages, ExplainErrorsWithTheUsersConcerned) {
  const std::string refused = "% Command.Throw(Code)\n";
  // Ann and Bob have the ids 3 and 4 because TestSystem creates them right after the list of
  // people; 99 belongs to nobody and leaves an empty name. The ErrorCode=1 from the request must
  // not replace the code that was thrown.
  EXPECT_TRUE(
      Contains(site.Run(refused, "Code=13983&ErrorUID=3&ErrorUID=99&ErrorUID=4&ErrorCode=1"),
               "<br>\n・Ann<br>\n・<br>\n・Bob<br>\n"));
  EXPECT_TRUE(Contains(site.Run(refused, "Code=10202"), "正しくありません"));
  EXPECT_TRUE(Contains(site.Run(refused, "Code=7"), "エラー 7 ("));
}

}  // namespace
