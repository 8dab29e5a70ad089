#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include "foundation/text/text_functions.h"
#include "platform/environment.h"
#include "server/arguments.h"
#include "server/html/html_sanitizer.h"
#include "server/html/html_writer.h"
#include "server/response.h"
#include "server/unreached/html_viewer.h"
#include "server/uploads.h"
#include "support/web_server.h"
#include "web_pages.h"

namespace {

using namespace std::string_literals;
using testing::HasSubstr;

// What people type, and what only looks like a number, a date or markup.
constexpr const char* kTyped[] = {
    "日本語 é 😀 ①", "ｶﾀｶﾅ", "〜 —", "007", "2024/5/1", "da.2024.5.1", "&eacute; <b> \"'\\"};

// Shows the texts in a form, sends them three times from page to page, and tells at last which of
// them came back changed.
void ServeForm() {
  const HCGIArgs& arguments = HCGIArgs::GetInstance();
  const HString encoding = arguments.GetValue("charset").GetString();
  const int32_t round = arguments.GetValue("round").GetLong();
  SetOutputEncoding(encoding);
  WriteOutput(HString::Formatted("<form method=post action=\"?p=form&round=%d&charset=%s\">",
                                 round + 1, UrlEncodeForm(encoding)));
  HString changed;
  for (int32_t i = 0; i < static_cast<int32_t>(std::size(kTyped)); ++i) {
    const HString name = HString::Formatted("text%d", i);
    const HString text = round ? arguments.GetValue(name).GetString() : HString(kTyped[i]);
    if (text != kTyped[i]) changed += " [" + std::string(text.View()) + "]";
    WriteHtmlInputTypeStart(HtmlInput::kText);
    WriteHtmlAttribute("name", name);
    WriteHtmlValueAttribute(text);
    WriteHtmlTagEnd();
  }
  WriteOutput("</form>");
  if (round < 3) return WriteOutput("<script>document.forms[0].submit()</script>");
  WriteOutput("changed:");
  WriteHtmlEscaped(changed);
  WriteOutput(";");
}

// Each one calls hit() in a browser that takes it as it is.
constexpr const char* kHostileHtml[] = {
    "<script>hit()</script>",
    "<img src=x onerror=hit()>",
    "<IMG SRC=x ONERROR=\"hit()\">",
    "<img/src='x'/onerror=hit()>",
    "<img src='x'onerror='hit()'>",
    "<svg onload=hit()>",
    "<svg><script>hit()</script></svg>",
    "<svg><style><img src=x onerror=hit()></style></svg>",
    "<math><annotation-xml encoding='text/html'><img src=x onerror=hit()></annotation-xml></math>",
    "<a href=\"javascript:hit()\">x</a>",
    "<a href=\"java\nscript:hit()\">x</a>",
    "<a href=\" &#14; javascript:hit()\">x</a>",
    "<a href=\"&#106;&#x61;vascript&colon;hit()\">x</a>",
    "<a href=\"JaVaScRiPt:hit()\">x</a>",
    "<a href='javascript:hit()' href='http://a.example/'>x</a>",
    "<iframe src=\"javascript:parent.hit()\"></iframe>",
    "<iframe srcdoc=\"<script>parent.hit()</script>\"></iframe>",
    "<details open ontoggle=hit()>x</details>",
    "<input autofocus onfocus=hit()>",
    "<form action=\"javascript:hit()\"><button id=b>x</button></form>",
    "<style>@keyframes x{}</style><b style=\"animation-name:x\" onanimationstart=hit()>x</b>",
    "<video><source onerror=hit()></video>",
    "<noscript><p title=\"</noscript><img src=x onerror=hit()>\">",
    "<title><a title=\"</title><img src=x onerror=hit()>\">",
    "<!--><img src=x onerror=hit()>-->",
    "<!--a--!><img src=x onerror=hit()>-->",
    "<p title=\"a\"onmouseover=hit()>x</p>",
    "<template><img src=x></template><img src=x onerror=hit() alt=\"`\">",
};

// Each case in a frame of its own, whose page answers with its number in `hits` when a script ran
// or when it holds anything that could run one. `write` makes the markup of a case.
void WriteCases(const std::function<HString(const char* html)>& write) {
  WriteResponseHead("text/html");
  WriteOutput("<title></title><script>var hits = new Set();</script>");
  int number = 0;
  for (const char* html : kHostileHtml) {
    const HString page =
        HString::Formatted("<script>var hit = () => parent.hits.add(%d);</script><div id=case>%s",
                           ++number, write(html));
    WriteHtmlTagStart("iframe");
    WriteHtmlAttribute("srcdoc", page);
    WriteOutput("></iframe>\n");
  }
  WriteOutput(R"(<script>
window.addEventListener('load', () => setTimeout(() => {
  for (const {contentWindow} of document.querySelectorAll('iframe')) {
    for (const element of contentWindow.document.querySelectorAll('#case *')) {
      element.dispatchEvent(new MouseEvent('mouseover'));
      if (/^(A|BUTTON)$/.test(element.tagName)) element.click();
    }
  }
  setTimeout(() => document.title = 'hits: ' + [...hits].sort((a, b) => a - b).join(' ') + ';', 300);
}, 300));
</script>)");
}

std::string GetOrderList() { return GetCurrentServer().GetUserDirectory().GetText() + "orders"s; }

}  // namespace

const Pages kWebPages{
    {"i", [](const HProperties&) { WriteOutput("first page"); }},
    {"er",
     [](const HProperties& variables) {
       WriteOutput("error " + variables.GetValue("ErrorCode").GetString());
     }},
    {"form", [](const HProperties&) { ServeForm(); }},

    // An order that is sent by a form, and the page that it leads to, which is reloaded once.
    {"order",
     [](const HProperties&) {
       if (!GetCurrentServer().IsPost()) {
         return WriteOutput("<form method=post></form><script>document.forms[0].submit()</script>");
       }
       std::ofstream(GetOrderList(), std::ios::app) << "one ";
       GetCurrentSystem().SetProperty("RedirectTo", "p=ordered");
     }},
    {"ordered",
     [](const HProperties&) {
       std::ostringstream orders;
       orders << std::ifstream(GetOrderList()).rdbuf();
       WriteOutput("orders: " + orders.str() +
                   "<script>if (sessionStorage.seen) {"
                   "document.title = 'reloaded'} else {sessionStorage.seen = 1; location.reload()}"
                   "</script>");
     }},

    {"upload",
     [](const HProperties&) {
       WriteOutput(
           "<script>const form = new FormData(), request = new XMLHttpRequest();"
           "form.append('QXSESSID', '" +
           std::string(GetCurrentSystem().CreateSession().GetId().View()) +
           "');"
           "form.append('UseIFrame', 1);"
           "form.append('file', new Blob([new Uint8Array(200 << 20)]), 'large.bin');"
           "request.open('POST', '?p=store', false);"
           "request.send(form);"
           "document.title = request.responseText;</script>");
     }},
    // Tells whether this process needed room for the whole upload.
    {"store",
     [](const HProperties&) {
       HFileItem& item = HMultiPart::GetInstance().Require("file");
       GetCurrentSystem().GetFileTransaction().AddStoredFile(&item.file, "Cabinet", 7);
       rusage usage{};
       getrusage(RUSAGE_SELF, &usage);
       WriteOutput(usage.ru_maxrss < 100 << 10 ? "memory stays small" : "memory grows");
     }},

    {"hostile", [](const HProperties&) { WriteCases([](const char* html) { return html; }); }},
    {"sanitized",
     [](const HProperties&) {
       WriteCases([](const char* html) {
         HHtmlSanitizer sanitizer;
         sanitizer.Sanitize(html);
         HHtmlViewer viewer;
         viewer.Sanitize(html);
         return sanitizer.GetResult() + viewer.GetResult();
       });
     }},
};

namespace {

class WebTest : public testing::Test {
 protected:
  std::string Load(const std::string& query) { return LoadInBrowser(server_.GetAddress(query)); }

  const UserDirectory directory_;
  const WebServer server_{platform::ProgramDirectory() + "/test_server",
                          {{"USER_DIRECTORY", directory_.Path()}}};
};

TEST_F(WebTest, WhatPeopleTypeComesBackAsItWas) {
  for (const char* charset : {"Shift_JIS;NCR", "UTF-8"}) {
    EXPECT_THAT(Load("p=form&charset=" + std::string(charset)), HasSubstr("changed:;")) << charset;
  }
}

TEST_F(WebTest, ReloadingThePageAfterAFormRepeatsNothing) {
  EXPECT_THAT(Load("p=order"),
              testing::AllOf(HasSubstr("<title>reloaded</title>"), HasSubstr("orders: one <")));
}

TEST_F(WebTest, ALargeUploadGoesThroughALittleMemory) {
  EXPECT_THAT(Load("p=upload"), HasSubstr("<title>memory stays small</title>"));
  EXPECT_EQ(std::filesystem::file_size(directory_.Path() + "xn5/file/Cabinet/7"), 200U << 20);
  EXPECT_EQ(directory_.CountFiles("xn5/tmp"), 0U);
}

TEST_F(WebTest, NothingRunsInHtmlFromOutside) {
  std::string all;
  for (size_t i = 1; i <= std::size(kHostileHtml); ++i) all += " " + std::to_string(i);
  EXPECT_THAT(Load("p=hostile"), HasSubstr("<title>hits:" + all + ";</title>"));
  EXPECT_THAT(Load("p=sanitized"), HasSubstr("<title>hits: ;</title>"));
}

}  // namespace
