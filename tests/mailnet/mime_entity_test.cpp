/*
 * Loads mails from text and checks the headers, parameters, parts and bodies that CMIMEEntity
 * reads from them. Load takes the whole text, GetParts gives the parts of a multipart as entities
 * of the same type, and each of these is asked for its own header and body. Some mails are written
 * by Python, as a judge from outside; the others are small texts that break the rules in ways real
 * mail does. Several tests feed in huge or endless structures and fix the limits at which reading
 * stops.
 */
#include "mailnet/mime_entity.h"

#include <gtest/gtest.h>

#include "support/mail_servers.h"

namespace {

using namespace std::string_literals;

CMIMEEntity Load(std::string text) {
  CMIMEEntity entity;
  entity.Load(std::move(text));
  return entity;
}

// An empty charset leaves the choice to the mail's own header. The result of GetDecodedBody is
// dropped, so a failed conversion shows only in HasConversionFailure.
std::string GetText(CMIMEEntity& entity, std::string_view charset = {}) {
  std::string text;
  entity.GetDecodedBody(text, charset);
  return text;
}

std::string Repeat(const std::string& text, int times) {
  std::string all;
  for (int i = 0; i < times; ++i) all += text;
  return all;
}

// "none" means that there is no such parameter, while an empty name means that there is one whose
// value could not be read.
HString GetFileName(CMIMEEntity& part) {
  return part.GetParameterValue("Content-Disposition", "filename").value_or("none");
}

TEST(MimeEntity, ReadsMailsOfAnotherProgram) {
  std::string photo;
  // Every byte value in turn, 300 times, or 76800 bytes: any byte that is lost, converted or taken
  // for a line break shows up.
  for (int i = 0; i < 256 * 300; ++i) photo += static_cast<char>(i);
  const TempDirectory directory;
  RunProgram({kPython, GetTestFile("mailnet/python_mail.py"), "write", directory / ""});
  // With 80 characters the subject needs several encoded words, which must be joined without
  // blanks between them.
  const std::string subject = Repeat("山の写真を送ります。", 8);

  CMIMEEntity mail = Load(directory.Read("utf-8"));
  EXPECT_EQ(mail.GetHeader("Subject"), HString(subject));
  EXPECT_EQ(mail.GetHeader("from"), HString("山田 花子 <hanako@example.jp>"));
  ASSERT_EQ(mail.GetParts().size(), 3u);
  // The first part is a multipart itself, with the plain text before the HTML.
  auto& texts = mail.GetParts()[0].GetParts();
  ASSERT_EQ(texts.size(), 2u);
  EXPECT_EQ(GetText(texts[0]), "こんにちは\r\n.\r\nended\r\n");
  EXPECT_EQ(GetText(texts[1]), "<p>こんにちは</p>\r\n");
  EXPECT_EQ(GetFileName(mail.GetParts()[1]), "山と川とそのほかの長い名前の写真.jpg");
  EXPECT_EQ(GetFileName(mail.GetParts()[2]), "a \"b\".png");
  for (int i : {1, 2}) {
    std::string data;
    EXPECT_TRUE(mail.GetParts()[i].GetRawBody(data));
    // Compared inside EXPECT_TRUE, so that a failure doesn't print the binary data.
    EXPECT_TRUE(data == photo);
  }

  CMIMEEntity old = Load(directory.Read("iso-2022-jp"));
  EXPECT_EQ(old.GetHeader("Subject"), HString(subject));
  EXPECT_EQ(old.GetHeader("From"), HString("山田 花子 <hanako@example.jp>"));
  ASSERT_EQ(old.GetParts().size(), 2u);
  EXPECT_EQ(GetText(old.GetParts()[0]), "こんにちは\r\n.\r\nended\r\n");
  EXPECT_EQ(GetFileName(old.GetParts()[1]), "山と川.jpg");
  EXPECT_FALSE(mail.HasConversionFailure() || old.HasConversionFailure());
}

TEST(MimeEntity, FindsFieldsByTheirWholeName) {
  // Reply-To ends in the name looked for, To-Do begins with it, and the last To stands in the
  // body; none of them may be found. Upper and lower case make no difference.
  CMIMEEntity mail = Load(
      "Reply-To: a\r\nto: b\r\n\tc\r\nReceived: 1\r\nTo-Do: x\r\nReceived: 2\r\n\r\nTo: body\r\n");
  // FindHeaderField keeps the line break of a folded field, while GetHeader below turns it and the
  // tab into one blank.
  EXPECT_EQ(mail.FindHeaderField("To"), "b\r\n\tc");
  EXPECT_EQ(Load("Subject:\r\n on the next line\r\n\r\n").GetHeader("Subject"),
            HString("on the next line"));
  EXPECT_EQ(mail.GetHeader("To:"), HString("b c"));
  EXPECT_FALSE(mail.GetHeader("Body"));
  // The position carries the search on: each call starts behind the field found before, until
  // nothing is left.
  size_t position = 0;
  EXPECT_EQ(mail.GetHeader("Received", &position), HString("1"));
  EXPECT_EQ(mail.GetHeader("Received", &position), HString("2"));
  EXPECT_FALSE(mail.GetHeader("Received", &position));

  // Without an empty line nothing counts as a header, and the whole text is the body.
  CMIMEEntity no_header = Load("To: a\r\nno empty line");
  EXPECT_FALSE(no_header.GetHeader("To"));
  EXPECT_EQ(no_header.GetBody(), "To: a\r\nno empty line");
}

TEST(MimeEntity, FindsFileNamesHoweverTheyAreWritten) {
  struct Case {
    std::string disposition;
    const char* name;
  };
  // A value without quotes runs to the semicolon and loses the blanks around it. In the case with
  // three pieces, 山 is cut after its second byte, %E5%B1 and then %B1, so the pieces must be
  // joined before the charset is converted. An encoded word that breaks off gives an empty name.
  const Case cases[] = {
      {"attachment; filename=\"a b.txt\"; size=1", "a b.txt"},
      {"attachment; FileName = a b.txt ; size=1", "a b.txt"},
      {"attachment; xfilename=no; filename=a.txt", "a.txt"},
      {"attachment;\r\n filename=\"=?UTF-8?B?5bGx?=\r\n =?UTF-8?B?5bed?=\"", "山川"},
      {"attachment; filename*=UTF-8''%E5%B1%B1.txt", "山.txt"},
      {"attachment; filename*0*=UTF-8'ja'%E5%B1;\r\n filename*1*=%B1; filename*2=\"x.txt\"",
       "山x.txt"},
      {"attachment; filename*0=\"long\"; filename*1=\" name\"", "long name"},
      {"attachment; filename=\"\x1B$B$\"$$\x1B(B.txt\"", "あい.txt"},
      {"attachment; filename=\"C:\\a.txt\"", "C:\\a.txt"},
      {"attachment; filename=\"=?UTF-8?B?5bGx", ""},
      {"attachment", "none"},
  };
  for (const Case& c : cases) {
    CMIMEEntity mail = Load("Content-Disposition: " + c.disposition + "\r\n\r\n");
    EXPECT_EQ(GetFileName(mail), c.name) << c.disposition;
  }
}

TEST(MimeEntity, DecodesBodiesThatAreNotWhatTheySay) {
  struct Case {
    const char* problem;
    std::string mail;
    std::string text;
    bool failed;
  };
  // What the bytes show wins over a missing, unknown or wrong charset. Only a byte that fits
  // nowhere, like the lone 82 in Shift_JIS, counts as a failure. In the broken Base64, 44G and C
  // come together across the line break and give あ; in the quoted-printable text, "=" at the end
  // of a line joins b and c.
  const Case cases[] = {
      {"no charset",
       "A: b\r\n\r\n" + Repeat("\x82\xB1\x82\xF1\x82\xC9\x82\xBF\x82\xCD\x81\x41", 10),
       Repeat("こんにちは、", 10), false},
      {"unknown charset", "Content-Type: text/plain; charset=x-none\r\n\r\nあいう\r\n", "あいう",
       false},
      {"UTF-8 as ASCII", "Content-Type: text/plain; charset=us-ascii\r\n\r\na あ\r\n", "a あ",
       false},
      {"JIS as ASCII", "Content-Type: text/plain; charset=ASCII\r\n\r\na \x1B$B$\"\x1B(B\r\n",
       "a あ", false},
      {"UTF-8 as JIS", "Content-Type: text/plain; charset=\"iso-2022-jp\"\r\n\r\nOK, 山\r\n",
       "OK, 山", false},
      {"wrong bytes", "Content-Type: text/plain; charset=Shift_JIS\r\n\r\nabc\x82\r\n", "abc",
       true},
      {"half-width kana", "Content-Type: text/plain; charset=iso-2022-jp\r\n\r\n\x1B(I1\x1B(B\r\n",
       "ｱ", false},
      {"broken Base64",
       "Content-Type: text/plain; charset=utf-8\r\nContent-Transfer-Encoding: "
       "base64\r\n\r\n44G\r\nC!YWJj\r\nZ",
       "あ", false},
      {"broken quoted-printable",
       "Content-Transfer-Encoding: quoted-printable\r\nContent-Type: text/plain; "
       "charset=utf-8\r\n\r\na=3Db=\r\nc=",
       "a=bc", false},
  };
  for (const Case& c : cases) {
    CMIMEEntity mail = Load(c.mail);
    // Only the beginning is compared, so line ends and whatever follows the broken places are left
    // open.
    EXPECT_EQ(GetText(mail).substr(0, c.text.size()), c.text) << c.problem;
    EXPECT_EQ(mail.HasConversionFailure(), c.failed) << c.problem;
  }
  CMIMEEntity mail = Load("Content-Type: text/plain; charset=utf-8\r\n\r\n\x82\xA0\r\n");
  // A charset given by the caller goes before the one in the header: these two bytes are no UTF-8,
  // but あ in Shift_JIS.
  EXPECT_EQ(GetText(mail, "Shift_JIS"), "あ");
}

TEST(MimeEntity, SplitsMultipartsOneLevelAtATime) {
  const std::string head = "Content-Type: multipart/mixed; boundary=\"b\"\r\n\r\n";
  struct Case {
    const char* problem;
    std::string body;
    std::vector<std::string> texts;
  };
  // The line break before a delimiter belongs to the delimiter, so "one" comes without it. Blanks
  // may follow a delimiter, but "--bc" and an indented "--b" are plain text. In the nested case
  // the inner "--bb" begins like the outer "--b", and the part gives its text unsplit.
  const Case cases[] = {
      {"plain",
       "preamble\r\n--b\r\n\r\none\r\n--b\r\nA: b\r\n\r\ntwo\r\n--b--\r\nepilogue",
       {"one", "two"}},
      {"at once", "--b\r\n\r\none\r\n--b--", {"one"}},
      {"text without header", "--b\r\n\r\none\r\n\r\nstill one\r\n--b--", {"one\r\n\r\nstill one"}},
      {"no end", "--b\r\n\r\none\r\n--b \t\r\n\r\ntwo\r\n", {"one", "two"}},
      {"similar lines", "--b\r\n\r\n--bc\r\n --b\r\n--b--\r\n", {"--bc\r\n --b"}},
      {"no delimiter", "one\r\n", {}},
      {"nested",
       "--b\r\nContent-Type: multipart/mixed; "
       "boundary=bb\r\n\r\n--bb\r\n\r\nx\r\n--bb--\r\n--b--\r\n",
       {"--bb\r\n\r\nx\r\n--bb--"}},
  };
  for (const Case& c : cases) {
    CMIMEEntity mail = Load(head + c.body);
    std::vector<std::string> texts;
    for (CMIMEEntity& part : mail.GetParts()) texts.push_back(GetText(part));
    EXPECT_EQ(texts, c.texts) << c.problem;
  }
  CMIMEEntity loose =
      Load("Content-Type: multipart/mixed; Boundary = b ; x=y\r\n\r\n--b\r\n\r\none\r\n--b--");
  EXPECT_EQ(loose.GetParts().size(), 1u);
  CMIMEEntity no_boundary = Load("Content-Type: multipart/mixed\r\n\r\n--b\r\n\r\nx\r\n--b--");
  EXPECT_TRUE(no_boundary.GetParts().empty());
}

TEST(MimeEntity, EndsNestingWithoutEnd) {
  std::string text;
  // Each level opens a multipart inside the one before and never closes it.
  for (int i = 0; i < 5000; ++i) {
    const std::string boundary = std::to_string(i);
    text +=
        "Content-Type: multipart/mixed; boundary=" + boundary + "\r\n\r\n--" + boundary + "\r\n";
  }
  CMIMEEntity mail = Load(text);
  int depth = 0;
  for (CMIMEEntity* part = &mail; !part->GetParts().empty(); part = &part->GetParts()[0]) ++depth;
  // Below 100 levels GetParts gives nothing more, which keeps the work bounded however deep the
  // mail goes.
  EXPECT_EQ(depth, 100);
}

TEST(MimeEntity, EndsPartsAndPiecesWithoutEnd) {
  // Each delimiter line starts another part, 200000 in all, of which 10000 are kept.
  CMIMEEntity mail =
      Load("Content-Type: multipart/mixed; boundary=b\r\n\r\n" + Repeat("--b\r\n", 200000));
  EXPECT_EQ(mail.GetParts().size(), 10000u);

  std::string pieces;
  for (int i = 0; i < 50000; ++i) pieces += "; filename*" + std::to_string(i) + "=a";
  CMIMEEntity part = Load("Content-Disposition: attachment" + pieces + "\r\n\r\n");
  // Each piece holds one letter, so the length of the name shows that joining ends after 100
  // pieces.
  EXPECT_EQ(GetFileName(part), HString(std::string(100, 'a')));
}

TEST(MimeEntity, PartsOutliveTheirMail) {
  CMIMEEntity part;
  {
    CMIMEEntity mail =
        Load("Content-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\n\r\none\r\n--b--");
    // The mail is gone when the part is read, so the part must hold on to the text it needs by
    // itself.
    part = mail.GetParts()[0];
  }
  EXPECT_EQ(GetText(part), "one");
}

TEST(MimeEntity, HandsOutParametersAsTheyWereSent) {
  const std::string value =
      "attachment; filename=\"=?UTF-8?B?44GC?=\"; part*0=a; part*1=\"b;c\"; x*=UTF-8''%41; "
      "y*1*=%42";
  CMIMEEntity mail = Load("Content-Disposition: " + value +
                          "\r\nContent-Disposition: inline; filename=second\r\n\r\n");
  struct Case {
    const char* name;
    int32_t index;
    bool extended;
    const char* piece;
    const char* whole;
  };
  // An index of -1 asks for a parameter without a number, and extended for one whose name ends in
  // "*". GetParameterRaw gives a single piece; GetHeaderParameter joins plain pieces, here a and
  // "b;c" to "ab;c", but passes over extended ones. Neither decodes, and a "=" after the name does
  // no harm.
  for (const auto& [name, index, extended, piece, whole] : std::initializer_list<Case>{
           {"filename", -1, false, "=?UTF-8?B?44GC?=", "=?UTF-8?B?44GC?="},
           {"filename=", -1, false, "=?UTF-8?B?44GC?=", "=?UTF-8?B?44GC?="},
           {"part", -1, false, "none", "ab;c"},
           {"part", 1, false, "b;c", "ab;c"},
           {"x", -1, true, "UTF-8''%41", "none"},
           {"y", 1, true, "%42", "none"},
       }) {
    EXPECT_EQ(CMIMEEntity::GetParameterRaw(value, name, index, extended).value_or("none"), piece);
    EXPECT_EQ(mail.GetHeaderParameter("Content-Disposition", name).value_or("none"), whole);
  }
  // One position serves both methods and leads from the first field to the second. Only
  // GetParameterValue decodes the name.
  size_t position = 0;
  EXPECT_EQ(mail.GetParameterValue("Content-Disposition", "filename", &position), HString("あ"));
  EXPECT_EQ(mail.GetHeaderParameter("Content-Disposition", "filename", &position), "second");
  EXPECT_FALSE(mail.GetHeaderParameter("Content-Disposition", "filename", &position));
}

TEST(MimeEntity, CountsPartsForTheWholeMail) {
  const auto multipart = [](const std::string& boundary, const std::string& part) {
    std::string text = "Content-Type: multipart/mixed; boundary=" + boundary + "\r\n\r\n";
    for (int i = 0; i < 200; ++i) text += "--" + boundary + "\r\n" + part + "\r\n";
    return text;
  };
  CMIMEEntity mail;
  // Unlimited, this would be 200 outer and 40000 inner parts. No multipart has more than 200, so
  // only a count over the whole mail can stop at 10000.
  mail.Load(multipart("outer", multipart("inner", "")));
  size_t count = mail.GetParts().size();
  for (CMIMEEntity& part : mail.GetParts()) count += part.GetParts().size();
  EXPECT_EQ(count, 10000u);
}

TEST(MimeEntity, TakesAMailOutOfTheMiddleOfABuffer) {
  CMIMEEntity mail;
  // 5 skips the reply line and 15 is a length: ten characters of Subject, two line breaks and the
  // b. The dot that ends the reply stays outside.
  mail.Attach("+OK\r\nSubject: a\r\n\r\nb.\r\n", 5, 15);
  CByteBuffer text = ">";
  mail.AppendText(text);
  // AppendText adds behind what the buffer already holds.
  EXPECT_EQ(text, ">Subject: a\r\n\r\nb");
  EXPECT_EQ(mail.GetBody(), "b");
}

}  // namespace
