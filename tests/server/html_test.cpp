#include <gtest/gtest.h>

#include <ctime>

#include "request_process.h"
#include "server/html/html_sanitizer.h"
#include "server/html/html_text.h"
#include "server/unreached/html_viewer.h"

namespace {

std::string Sanitize(const char* html) {
  HHtmlSanitizer sanitizer;
  sanitizer.Sanitize(html);
  return sanitizer.GetResult().GetText();
}

TEST(HtmlText, TurnsIntoPlainTextAndBack) {
  const struct {
    const char* html;
    const char* text;
  } cases[] = {
      {"<p title='a>b'>one<br>two<HR>three", "one\ntwo\nthree"},
      {"a<style>b{}</style><script>'</p>'</script>c", "ac"},
      {"&lt;b&gt;&nbsp;&quot;&amp;lt;&quot;", "<b> \"&lt;\""},
      {"caf&eacute; &#28450;&#x5b57; AT&T", "café 漢字 AT&T"},
      {"1 < 2 <3", "1 < 2 <3"},
      {"<div>one</div><div>t<b>w</b>o</div>\n<p>three</p>", "one\ntwo\nthree"},
      {"<div>one\r\n  <b> two </b> </div>\n\n  <div><br></div>\n<div>three</div>",
       "one two\n\nthree"},
      {"<title>x</title><p>改行した\n  日本語\nand English\ntext",
       "改行した日本語 and English text"},
      {"a<pre>\nb  c\r\n\r\n d</pre> e", "a\nb  c\n\n d\ne"},
      {"<table> <tr><td>a</td> <td>5</td><td>0</td></tr><tr><td>b</td></tr></table>", "a 5 0\nb"},
  };
  for (const auto& test : cases) EXPECT_EQ(HtmlToPlainText(test.html), test.text) << test.html;
  const char* const text = "a  <b>\r\n\n&amp; \"c\"";
  EXPECT_EQ(PlainTextToHtml(text),
            "a&nbsp;&nbsp;&lt;b&gt;<BR>\n<BR>\n&amp;amp;&nbsp;&quot;c&quot;");
  EXPECT_EQ(HtmlToPlainText(PlainTextToHtml(text)), "a  <b>\n\n&amp; \"c\"");
}

TEST(HtmlSanitizer, HarmlessFormattingSurvives) {
  const struct {
    const char* html;
    const char* result;
  } cases[] = {
      {"<P ALIGN=center>a<p>b", "<p align=\"center\">a</p><p>b</p>"},
      {"<ul><li>a<li>b<ul><li>c</ul></ul>", "<ul><li>a</li><li>b<ul><li>c</li></ul></li></ul>"},
      {"<table border=1><tr><td>a</div><td>b<tr><td>c</table>d",
       "<table border=\"1\"><tr><td>a</td><td>b</td></tr><tr><td>c</td></tr></table>d"},
      {"<span style=\"color: rgb(255, 0, 16); position: fixed; font-family: 'ＭＳ ゴシック'\">x",
       "<span style=\"color: #ff0010; font-family: 'ＭＳ ゴシック';\">x</span>"},
      {"<a href='?p=x&amp;y=1' target=top>a</a><img src=http://a.example/b.png alt=\"&quot;\">",
       "<a href=\"?p=x&amp;y=1\">a</a><img src=\"http://a.example/b.png\" alt=\"&quot;\">"},
      {"<b><i>a</b>c</i>", "<b><i>a</i></b>c"},
      {"<custom>a</custom> &lt;b&gt;", "a &lt;b&gt;"},
  };
  for (const auto& test : cases) EXPECT_EQ(Sanitize(test.html), test.result) << test.html;
}

TEST(HtmlSanitizer, WhatIsLeftOutEndsWhereBrowsersEndIt) {
  const struct {
    const char* html;
    const char* result;
  } cases[] = {
      {"<svg/>a", "a"},
      {"<svg><g/><path></svg>a", "a"},
      {"<svg>x<p>a", "<p>a</p>"},
      {"<svg><desc><p>x</p></desc>y</svg>a", "a"},
      {"<!--x--!>a", "a"},
      {"<!--->a", "a"},
      {"<!-->a-->b", "a--&gt;b"},
      {"<!--x>-!>--!>a", "a"},
      {"<!--x--!-->a--!>b", "a--!&gt;b"},
      {"<!x--y>a", "a"},
      {"a<!--x", "a"},
      {"<div><form>x</div>a", "<div></div>a"},
      {"<div><form><div>x</div>y</div>a", "<div></div>a"},
      {"<span><div><form>x</span>y</div>a", "<span><div></div>a</span>"},
      {"<form>x<form>y</form>a", "a"},
      {"<p>a<form>x</p>y</form>b", "<p>a</p>b"},
      {"<table><tr><td><form>x<td>a</table>", "<table><tr><td></td><td>a</td></tr></table>"},
      {"<table><form><tr><td>a</form></table>", "<table><tr><td>a</td></tr></table>"},
      {"<div><object>x</div>y</object>a</div>", "<div>a</div>"},
  };
  for (const auto& test : cases) EXPECT_EQ(Sanitize(test.html), test.result) << test.html;
}

// Tags that never end must neither fill the memory nor take the page's own markup with them.
TEST(HtmlSanitizer, NestingHasAnEnd) {
  std::string html;
  for (int i = 0; i < 100000; ++i) html += "<div><b>";
  const std::string result = Sanitize(html.c_str());
  EXPECT_EQ(result.size(), 50 * (std::string("<div><b></b></div>").size()));
  EXPECT_EQ(Sanitize("<script>x</script>"), "");
}

// Anybody can send such a mail, and while it is read, its reader's mailbox is closed to all others.
TEST(HtmlSanitizer, OfATagWithCountlessAttributesOnlyTheFirstOnesTakeRoom) {
  std::string tag = "<p title=x";
  for (int i = 0; i < 5000; ++i) tag += " a";
  tag += " lang=ja>text";
  EXPECT_EQ(Sanitize(tag.c_str()), "<p title=\"x\">text</p>");
}

TEST(HtmlSanitizer, ManyCommentsTakeNoLongerThanTheirLength) {
  std::string html;
  for (int i = 0; i < 600'000; ++i) html += "<!---->";
  const std::clock_t begin = std::clock();
  EXPECT_EQ(Sanitize(html.c_str()), "");
  constexpr int kMostSeconds = 10;  // looking through the rest for each would take minutes
  EXPECT_LT(std::clock() - begin, kMostSeconds * CLOCKS_PER_SEC);
}

TEST(HtmlViewer, ShowsStoredTextWithLinksAndLines) {
  const UserDirectory directory;
  const auto show = [&](const char* html) {
    const Pages pages{{"i", [html](const HProperties&) { HHtmlViewer().Show(html); }}};
    const std::string answer = Serve(directory, {}, pages);
    return answer.substr(answer.find("\r\n\r\n") + 4);
  };
  EXPECT_EQ(show("<b>see</b>\nhttp://a.example/\n now <a href='http://b.example/'>http://b</a>"),
            "<b>see</b>\n<a href=\"http://a.example/\">http://a.example/</a><br>\n now "
            "<a href=\"http://b.example/\">http://b</a>");
  EXPECT_EQ(show("<pre>a\nb</pre></div></table><img src=x onerror=alert(1)>"),
            "<pre>a\nb</pre><img src=\"x\">");
}

}  // namespace
