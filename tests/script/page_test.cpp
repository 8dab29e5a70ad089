/*
 * Tests pages as a whole: text, statements, subs, includes, the search for a page and the
 * reporting of faults. A test serves a small page through Site and compares the complete answer,
 * and where the visitor sees just a code, it reads the reason from the log. Two tests go further:
 * one loads an answer in a browser, the other compiles the subs of the installation's real pages
 * directly, without any request.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "platform/environment.h"
#include "platform/file_system.h"
#include "script/page_compiler.h"
#include "script/page_error.h"
#include "site.h"
#include "support/web_server.h"

TEST(Page, WritesItsTextAndRunsItsStatementsInOrder) {
  const Site site;
  // An include shares the variables of its page. Seen is still missing when first read and counts
  // as 0, so it becomes 1, and the page below must take its elif branch.
  site.Write("inc/_head", "<h1>{{ Title }}</h1>\r\n% set Seen = Seen + 1\n");
  // Lines of statements leave nothing in the answer, not even their line ends, and the byte order
  // mark disappears too. Twice shows the order of writing: its text "(9)" goes out during the
  // call, its returned value only afterwards, hence "a (9)" before "aa". The else of a loop runs
  // only if the list had no elements, and keywords may be written in capitals.
  EXPECT_EQ(site.Run("\xEF\xBB\xBF% set Title = \"Days & weeks\"\n"
                     "%\n"
                     "  % # a comment\n"
                     "% include \"inc/_head\"\n"
                     "\t%% is a literal one\r\n"
                     "%   if Seen == 2\n"
                     "never\n"
                     "% elif Seen == 1\r\n"
                     "once {{ \"{{\" }}{{= Title }}{{ Missing }}.\n"
                     "% else\n"
                     "never\n"
                     "% END\n"
                     "% for Word in Store.Words\n"
                     "{{ Word }} {{ Twice(Word, 9) }}\n"
                     "% else\n"
                     "never\n"
                     "% end\n"
                     "% for Nobody in Missing\n"
                     "never\n"
                     "% else\n"
                     "none\n"
                     "% end\n"
                     "% sub Twice(Text, Mark)\n"
                     "({{ Mark }})\n"
                     "%   return Text & Text\n"
                     "never\n"
                     "% end\n"
                     "% Command.Write(\"<br>\")\n"
                     "% set Store.Note = \"kept\"\n"
                     "{{ Store.Note }}\n"
                     "% remove Store.Note\n"
                     "% if Store.Note\n"
                     "never\n"
                     "% end\n"
                     "last % line"),
            "<h1>Days &amp; weeks</h1>\r\n"
            "\t% is a literal one\r\n"
            "once {{Days & weeks.\n"
            "a (9)\naa\n"
            "2 (9)\n22\n"
            "none\n"
            "<br>kept\n"
            "last % line");
}

TEST(Page, ShowsTextOfTheRequestAsTextInABrowser) {
  const Site site;
  // The field t tries to leave the attribute and to start a script that changes the title. The
  // page's own script copies the attribute into a paragraph, which shows whether the browser read
  // the original characters back out of the escaped form.
  const std::string answer = site.Run(
      "<title>untouched</title><a id=\"link\" title=\"{{ t }}\">{{ t }}</a>\n"
      "<p id=\"copy\"></p><script>copy.textContent = link.title</script>",
      "t=%22%3E%3Cscript%3Edocument.title%3D'owned'%3C/script%3E%26");
  const TempDirectory directory;
  const std::string page = LoadInBrowser("file://" + directory.Write("page.html", answer));
  // A browser that writes out its document again leaves quotation marks in text unescaped, so the
  // first character appears plain here.
  const std::string text = "\"&gt;&lt;script&gt;document.title='owned'&lt;/script&gt;&amp;";
  EXPECT_NE(page.find("<title>untouched</title>"), std::string::npos) << page;
  EXPECT_NE(page.find("\">" + text + "</a>"), std::string::npos) << page;
  EXPECT_NE(page.find("<p id=\"copy\">" + text + "</p>"), std::string::npos) << page;
}

// The calendar yields its latest event first: Trip of 2 May, then Lunch, then Meeting, the reverse
// of the order in which TestSystem adds them. The inner loop may walk Words during a walk over
// People because they are different lists, and P keeps Cid after its loop.
TEST(Page, WalksListsOfEveryKind) {
  const Site site;
  EXPECT_EQ(
      site.Run("% for P in Store.People\n"
               "{{ P.Name }}{{ P.OID == Store.People[P.OID].OID }}\n"
               "%   for W in Store.Words\n"
               "{{ W }}\n"
               "%   end\n"
               "% end\n"
               "{{ P.Name }}\n"
               "% for Entry in Store.SharedCalendar\n"
               "{{ Entry.Title }}\n"
               "% end\n"
               "% set Store.People.Reverse = 1\n"
               "% for P in Store.People\n"
               "{{ P.Name }}\n"
               "% end\n"),
      "Ann1\na\n2\nBob1\na\n2\nCid1\na\n2\nCid\nTrip\nLunch &amp; walk\nMeeting\nCid\nBob\nAnn\n");
}

// Inner sees the variables of the page, not those of its caller: A and B are 1 and X is missing,
// which together with PageValue gives "111". Outer has its own A = 2, B = "a" and X = 5. Its
// parameter Missing got no argument, yet it still hides the request field of that name. After the
// call the page finds its A and B unchanged.
TEST(Page, GivesSubsVariablesOfTheirOwn) {
  const Site site;
  EXPECT_EQ(
      site.Run("% set A = 1\n"
               "% set B = 1\n"
               "{{ Outer(5) }},{{ A }}{{ B }}{{ X }}\n"
               "% sub Outer(X, Missing)\n"
               "%   set A = 2\n"
               "%   for B in Store.Words\n"
               "%     return Inner() & \",\" & A & B & X & Missing & Command.PageValue(\"A\")\n"
               "%   end\n"
               "% end\n"
               "% sub Inner()\n"
               "%   return A & B & X & Command.PageValue(\"A\")\n"
               "% end\n",
               "Missing=sent"),
      "111,2a52,11\n");
}

TEST(Page, NestsSubsAHundredDeep) {
  const Site site;
  // Count(99) calls itself down to Count(0), which makes exactly 100 calls and the result 100.
  // With N=100 there would be 101, one more than allowed.
  const std::string sub =
      "{{ Count(N) }}\n% sub Count(Rest)\n%   if Rest\n%     return Count(Rest - 1) + 1\n"
      "%   end\n%   return 1\n% end\n";
  EXPECT_EQ(site.Run(sub, "N=99"), "100\n");
  EXPECT_EQ(site.Run(sub, "N=100"), "error 101");
}

TEST(Page, EndsEverywhereAtStop) {
  const Site site;
  // A stop inside an include ends the including page and its loop as well, so the second word is
  // never reached.
  site.Write("inc/_end", "b\n% stop\nc");
  EXPECT_EQ(site.Run("% for W in Store.Words\na\n%   include \"inc/_end\"\n% end\n"), "a\nb\n");
  // The stop takes effect in the middle of an expression: Command.Throw is not called, and the
  // text written before remains.
  EXPECT_EQ(site.Run("a{{ Quit() & Command.Throw(1) }}\n% sub Quit()\n%   stop\n% end\n"), "a");
}

TEST(Page, LeavesOutWhatNeedsAStoreThatIsAway) {
  const Site site;
  // When a try block fails with 401 or 102, all it has written is taken back, so "lost" and the
  // first name vanish. The else branch walks the same list again, which works only if the
  // broken-off walk has released it. Ask catches its own 102 and then throws the requested code
  // outside its try; Ask(0) returns from within the try and causes no failure.
  EXPECT_EQ(site.Run("first\n"
                     "% try\n"
                     "lost\n"
                     "%   for P in Store.People\n"
                     "{{ P.Name & Ask(401) }}\n"
                     "%   end\n"
                     "% else\n"
                     "%   for P in Store.People\n"
                     "{{ P.Name }}\n"
                     "%   end\n"
                     "% end\n"
                     "% try\n"
                     "{{ Ask(0) }}\n"
                     "% else\n"
                     "never\n"
                     "% end\n"
                     "% try\n"
                     "never {{ Ask(102) }}\n"
                     "% end\n"
                     "last\n"
                     "% sub Ask(Code)\n"
                     "%   try\n"
                     "%     if not Code\n"
                     "%       return \"there\"\n"
                     "%     end\n"
                     "%     Command.Throw(102)\n"
                     "%   end\n"
                     "%   Command.Throw(Code)\n"
                     "% end\n"),
            "first\nAnn\nBob\nCid\nthere\nlast\n");
  EXPECT_NE(site.GetFailure().find("left out: test.html:"), std::string::npos) << site.GetFailure();
  // A try holds back only certain codes: 10103 passes through it and ends the page.
  EXPECT_EQ(site.Run("% try\n%   Command.Throw(10103)\n% else\nnever\n% end\n"), "error 10103");
}

TEST(Page, IsFoundOnlyWhereRequestsMayLook) {
  const Site site;
  // Files in inc are meant for include statements, so a request for one of them must fail like a
  // request for a missing page.
  site.Write("inc/_part", "part");
  site.Write("sub/page", "sub");
  site.WriteFile("shared/xn5/page/mobile/common.html", "common");
  site.WriteFile("xn5/page/secret.html", "secret");
  // %5C is a backslash, which a request may use between folder and page.
  EXPECT_EQ(site.Get("sub%5Cpage"), "sub");
  EXPECT_EQ(site.Get("common"), "common");
  for (const char* page : {"../secret", "sub%5C..%5C..%5Csecret", "inc/_part", "inc%5C_part", "er",
                           "missing", "COMMON", "a%0Ab"}) {
    EXPECT_EQ(site.Get(page), "error 302") << page;
  }
  // The line break sent as %0A is logged as "?", so that a page name cannot begin a new line in
  // the log.
  EXPECT_EQ(site.GetFailure(), "page not found: a?b");
}

TEST(Page, TellsTheLogAndNobodyElseWhereItFailed) {
  // A page, the place and reason that the log must give for it, and the code that is all the
  // visitor learns.
  struct Fault {
    const char* text;
    const char* failure;
    int code = 101;
  };
  // Behind "from" follow the places of the includes and calls that led to the fault, innermost
  // first. A place that repeats directly is named once, as in the sub that calls only itself; for
  // A and B, which call each other, the list ends after four places.
  const Fault faults[] = {
      {"\n{{ 1 + }}", "test.html:2: unexpected }}"},
      {"{{ 1 +\n}}", "test.html:1: unexpected end of line"},
      {"{{ \"a }}", "test.html:1: unexpected end of line"},
      {"{{ \"\\q\" }}", "test.html:1: unexpected \\q"},
      {"{{ 1 == 1 == 1 }}", "test.html:1: unexpected =="},
      {"{{ and }}", "test.html:1: unexpected and"},
      {"{{ あ }}", "test.html:1: unexpected あ"},
      {"{{ 2147483648 }}", "test.html:1: number too large"},
      {"\n\xFF", "test.html:2: not UTF-8"},
      {"% if 1\n% for A in B\n% end\n", "test.html:1: missing end"},
      {"% end", "test.html:1: unexpected end"},
      {"% if 1\n% else\n% elif 1\n% end", "test.html:3: unexpected elif"},
      {"% for A in B\n% sub X()\n% end\n% end", "test.html:2: unexpected sub"},
      {"% return 1", "test.html:1: unexpected return"},
      {"{{ A() }}\n% sub A()\n%   if 1\n%   end\n%   set = 1\n% end",
       "test.html:5: unexpected =, from test.html:1"},
      {"% sub A()\n%   if 1\n", "test.html:2: missing end"},
      {"% sub A()\n% sub B()\n% end", "test.html:2: unexpected sub"},
      {"% Command", "test.html:1: unexpected end of line"},
      {"% set Command.Show() = 1", "test.html:1: unexpected ="},
      {"% set Login = 1", "test.html:1: unexpected Login"},
      {"% set Store._md5 = 1", "test.html:1: hidden name: _md5"},
      {"% include Name", "test.html:1: unexpected Name"},
      {"\n% Comand.Mail.Send()", "test.html:2: no object: Comand.Mail", 501},
      {"% set Missing.Name = 1", "test.html:1: no object: Missing", 501},
      {"% remove Missing.Name", "test.html:1: no object: Missing", 501},
      {"{{ Foo(1) }}", "test.html:1: unknown sub: Foo"},
      {"{{ Foo(1) }}\n% sub Foo()\n% end", "test.html:1: too many arguments: Foo"},
      {"% include \"test\"", "test.html:1: nested too deeply, from test.html:1"},
      {"{{ A() }}\n% sub A()\n% A()\n% end",
       "test.html:3: nested too deeply, from test.html:3, from test.html:1"},
      {"% include \"inc/_fault\"", "inc/_fault.html:2: unexpected end, from test.html:1"},
      {"% include \"inc/_throw\"", "inc/_throw.html:3, from test.html:1", 1103},
      {"% A()\n% sub A()\n% B()\n% end\n% sub B()\n% A()\n% end",
       "test.html:6: nested too deeply, from test.html:3, from test.html:6, from test.html:3, "
       "from test.html:6"},
      {"% include \"../x\"", "test.html:1: page not found: ../x", 302},
      {"% for A in 1\n% end", "test.html:1: not a list"},
      {"% for A in Store\n% end", "test.html:1: not a list"},
      {"% for A in Store.People\n% for B in Store.People\n% end\n% end",
       "test.html:2: list is already being walked"},
  };
  const Site site;
  site.Write("inc/_fault", "\n% end");
  site.Write("inc/_throw", "\n\n{{ Command.Throw(1103) }}");
  // One site serves all the faults, so its log grows with each of them and GetFailure has to pick
  // out the latest entry.
  for (const Fault& fault : faults) {
    EXPECT_EQ(site.Run(fault.text), "error " + std::to_string(fault.code)) << fault.text;
    EXPECT_EQ(site.GetFailure(), fault.failure) << fault.text;
  }
}

// A sub is compiled at its first call, so nobody might meet its faults for long.
TEST(Page, IsSoundInEverySubOfTheInstallation) {
  const std::string directory = platform::ProgramDirectory() + "/../installation/xn5/page";
  int32_t subs = 0;
  for (const auto& file : std::filesystem::recursive_directory_iterator(directory)) {
    if (file.path().extension() != ".html") continue;
    Page page;
    ASSERT_FALSE(platform::ReadWholeFile(file.path(), page.text));
    // Compile finds the subs without compiling their bodies, which is why each gets a compiler of
    // its own below. A fault in the page itself is not caught here and ends the test as a failure.
    PageCompiler(page).Compile();
    for (Page::Sub& sub : page.subs) {
      // Declared outside the try so that the catch can still ask it for the line it had reached.
      PageCompiler compiler(page);
      try {
        compiler.CompileSub(sub);
      } catch (const PageError& error) {
        ADD_FAILURE() << file.path() << ":" << compiler.GetLine() << ": " << error.GetReason();
      }
      ++subs;
    }
  }
  // Without this the test would also pass if it found no pages at all.
  EXPECT_GT(subs, 100);
}

TEST(Page, OutlivesTheObjectsThatItKnows) {
  const Site site;
  // Variables may hold objects that vanish. Once deleted, Bob counts as false and has an empty
  // name; after the reload, People and Day are gone in the same way, and only a fresh path through
  // Store leads to the list again. The first line, "Bob30", is the name, the count 3 and a 0 for
  // "not Day".
  EXPECT_EQ(site.Run("% for Person in Store.People\n"
                     "%   if Person.Name == \"Bob\"\n"
                     "%     set Bob = Person\n"
                     "%   end\n"
                     "% end\n"
                     "% set People = Store.People\n"
                     "% set Day = Store.SharedCalendar[Date]\n"
                     "{{ Bob.Name }}{{ People.Count }}{{ not Day }}\n"
                     "% Command.Delete(Bob)\n"
                     "{{ not Bob }}{{ Bob.Name }}\n"
                     "% Command.Reload()\n"
                     "{{ not People }}{{ not Day }}{{ Store.People.Count }}\n",
                     "Date=da.2024.5.1"),
            "Bob30\n1\n113\n");
  // A loop cannot go on over a list that the reload has taken away, so this is an error and not a
  // quiet end.
  EXPECT_EQ(site.Run("% for A in Store.People\n% Command.Reload()\n% end"), "error 101");
  EXPECT_EQ(site.GetFailure(), "test.html:1: list is gone");
  // Arguments are evaluated before the method is called, so P is already gone when Show is looked
  // for.
  EXPECT_EQ(site.Run("% set P = Store.People\n{{ P.Show(Command.Reload()) }}"), "error 501");
}

TEST(Page, GivesWayToTheLogInPage) {
  const Site site;
  site.Write("Login", "log in{{ Seen }}");
  // ThrowPage breaks off with the name of a page instead of a code. What was written before is
  // dropped, and Seen does not reach the log-in page.
  EXPECT_EQ(site.Run("text\n% set Seen = 1\n% Command.ThrowPage()\n"), "log in");
}
