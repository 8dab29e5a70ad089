#include "server/html/html_writer.h"

#include <gtest/gtest.h>

#include "request_process.h"
#include "server/response.h"

namespace {

class HtmlWriterTest : public testing::Test {
 protected:
  // What the writer adds to a page.
  std::string Write(const std::function<void()>& write) {
    const Pages pages{{"i", [&](const HProperties&) { write(); }}};
    const std::string answer = Serve(directory_, {}, pages);
    return answer.substr(answer.find("\r\n\r\n") + 4);
  }

  UserDirectory directory_;
};

TEST_F(HtmlWriterTest, TextsAreEscapedWhereTheyCouldBecomeMarkup) {
  EXPECT_EQ(Write([] { WriteHtmlEscaped("<a b='1'>&\"\u00A0\r\n\r"); }),
            "&lt;a b='1'&gt;&amp;&quot;&nbsp;\n\r");
  EXPECT_EQ(Write([] { WriteHtmlEscaped("&eacute;'", false, true); }), "&eacute;&#39;");
  EXPECT_EQ(Write([] {
              WriteHtmlInputWithName(HtmlInput::kRadio, "name", 12);
              WriteHtmlValueAttribute("\" onclick=\"x");
              WriteHtmlNumberAttribute("size", 0);
              WriteHtmlTagEnd();
              WriteHtmlOption("1", "<b>", true);
              WriteHtmlOption("a&b");
            }),
            "<input type=radio name=\"12\" value=\"&quot; onclick=&quot;x\">"
            "<option value=\"1\" selected>&lt;b&gt;</option>\n<option>a&amp;b</option>\n");
}

TEST_F(HtmlWriterTest, LinesKeepTheRoomOfTheirBlanks) {
  const std::string blank = "&nbsp;";
  EXPECT_EQ(Write([] { WriteHtmlText(" a b  c\r\n"); }), blank + "a b " + blank + "c");
  EXPECT_EQ(Write([] { WriteHtmlText("漢字ab\tc\td", 1); }),
            "漢字ab" + blank + "c" + blank + blank + blank + blank + blank + blank + blank + "d");
  EXPECT_EQ(Write([] { WriteTextAsHtml("a\r\n\r\nb\n"); }), "a<br>\n<br>\nb<br>\n");
  EXPECT_EQ(Write([] { WriteTextAsHtml(""); }), "<br>\n");
}

TEST_F(HtmlWriterTest, AddressesInTextsBecomeLinks) {
  const auto link = [](const std::string& address) {
    return "<a href=\"" + address + "\">" + address + "</a>";
  };
  const struct {
    const char* text;
    std::string html;
  } cases[] = {
      {"see http://a.example/x?y=1&z=2.", "see " + link("http://a.example/x?y=1&amp;z=2") + "."},
      {"(HTTPS://a.example/b_(c))日本", "(" + link("HTTPS://a.example/b_(c)") + ")日本"},
      {"(http://a.example/)", "(" + link("http://a.example/") + ")"},
      {"http://a.example/\"><script>", link("http://a.example/") + "&quot;&gt;&lt;script&gt;"},
      {"xhttp://a http:// javascript:x a@b @b.c", "xhttp://a http:// javascript:x a@b @b.c"},
      {"to a.b@c.example.", "to a.b@c.example."},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(Write([&] { WriteHtmlText(test.text); }), test.html) << test.text;
  }
}

// A stored date must be sent again as it was, even when the page offers other years and minutes.
TEST_F(HtmlWriterTest, SelectsOfferTheValueTheyShow) {
  const std::string years =
      Write([] { WriteYearSelect("D", HDate(2019, 5, 1), true, 2024, 2025); });
  EXPECT_EQ(years.substr(0, years.find("</select>")),
            "<select name=\"D.Year\" title=\"年\">\n<option value=\"\">--</option>\n"
            "<option value=\"2019\" selected>2019年</option>\n"
            "<option value=\"2024\">2024年</option>\n<option value=\"2025\">2025年</option>\n");
  const std::string latest_first =
      Write([] { WriteYearSelect("D", HDate(2019, 5, 1), false, 2021, 2020); });
  EXPECT_LT(latest_first.find("2021"), latest_first.find("2020"));
  EXPECT_LT(latest_first.find("2020"), latest_first.find("2019"));
  const std::string times =
      Write([] { WriteHourMinuteSelects("T", HTime(24, 7), false, 0, 30, "class=t"); });
  EXPECT_NE(
      times.find(
          "<option value=\"24\" selected>24時</option>\n</select>\n"
          "<select name=\"T.Minute\" title=\"分\" class=t>\n<option value=\"0\">00分</option>\n"
          "<option value=\"7\" selected>07分</option>\n"
          "<option value=\"30\">30分</option>\n</select>\n"),
      std::string::npos)
      << times;
}

}  // namespace
