/*
 * Builds mails with COutgoingMessage, writes them out and reads them back, with Python or with
 * CMIMEEntity, to see that everything survives the trip. A message is filled through its setters,
 * several of which refuse unfit text by returning false, and WriteMessage then hands the mail over
 * in pieces. The tests also look at the written text itself: for hidden recipients, for header
 * lines brought in by a value, and for the encoding chosen.
 */
#include "mailnet/outgoing_message.h"

#include <gtest/gtest.h>

#include "mailnet/mime_entity.h"
#include "support/mail_servers.h"

namespace {

std::string Write(const COutgoingMessage& message) {
  std::string text;
  message.WriteMessage("host.example.jp", [&](std::string_view piece) {
    // Pieces arrive in order and may be cut anywhere, so they are only joined; true asks for the
    // next one.
    text += piece;
    return true;
  });
  return text;
}

std::string ReadWithPython(const std::string& mail) {
  const TempDirectory directory;
  return RunProgram(
      {kPython, GetTestFile("mailnet/python_mail.py"), "read", directory.Write("mail", mail)});
}

// 76800 bytes with every value in turn, the size that the Python script reports back.
std::string MakePhoto() {
  std::string photo;
  for (int i = 0; i < 256 * 300; ++i) photo += static_cast<char>(i);
  return photo;
}

TEST(OutgoingMessage, ReadsBackWholeInAnotherProgram) {
  const std::string subject =
      "山の写真を送ります。長い題名はいくつもの部分に分けられますが、文字は切れません。";
  for (const char* charset : {"ISO-2022-JP", "UTF-8"}) {
    COutgoingMessage message;
    EXPECT_TRUE(message.SetCharset(charset));
    message.SetFrom("山田 花子 <hanako@example.jp>");
    message.SetReplyTo("Hanako 山田 <hanako@example.jp>");
    message.AddTo("taro@example.jp, 鈴木<jiro@example.jp>, Saburo <saburo@example.jp>");
    message.AddBcc("secret@example.jp");
    message.SetSubject(subject);
    // 2000 and 1200 letters in one line are more than the 998 that SMTP allows, so the body has to
    // be encoded and must come back unbroken. The script shortens such runs to "x*2000".
    message.SetBody("<p>こんにちは</p>\n" + std::string(2000, 'x'), "text/html",
                    "こんにちは\n.\n" + std::string(1200, 'y'));
    message.AddAttachment(MakePhoto(), "image/jpeg", "山と川とそのほかの長い名前の写真.jpg");
    // A type with a line break would add a header line, so it is replaced by
    // application/x-unknown, while the odd file name has to survive.
    message.AddAttachment(MakePhoto(), "text/x\r\nBcc: a@b", "a \"b\" \\ c.bin");
    const std::string mail = Write(message);
    EXPECT_EQ(mail.find("secret"), mail.npos);
    EXPECT_NE(mail.find(std::string("; charset=") + charset), mail.npos);
    EXPECT_EQ(ReadWithPython(mail),
              "From: 山田 花子 <hanako@example.jp>\n"
              "Reply-To: Hanako 山田 <hanako@example.jp>\n"
              "To:  <taro@example.jp>\nTo: 鈴木 <jiro@example.jp>\nTo: Saburo <saburo@example.jp>\n"
              "Subject: " +
                  subject +
                  "\n"
                  "multipart/mixed\nmultipart/alternative\n"
                  "text/plain こんにちは\n.\ny*1200\n"
                  "text/html <p>こんにちは</p>\nx*2000\n"
                  "image/jpeg 山と川とそのほかの長い名前の写真.jpg 76800 True\n"
                  "application/x-unknown a \"b\" \\ c.bin 76800 True\n");
  }
}

TEST(OutgoingMessage, EncodesNoMailThatItCarries) {
  const std::string plain = "Subject: inner\r\n\r\n.dot\r\n" + std::string(998, 'x');
  const struct {
    std::string mail;
    std::string type;
  } cases[] = {
      {plain, "message/rfc822"},
      {plain + "y", "application/octet-stream"},
      {"Subject: 内\r\n\r\n", "application/octet-stream"},
      {"Subject: a\n\nb", "application/octet-stream"},
  };
  for (const auto& [mail, type] : cases) {
    COutgoingMessage message;
    message.SetBody("see", "text/plain");
    message.AddAttachment(mail, "message/rfc822", "inner.eml");
    CMIMEEntity outer;
    outer.Load(Write(message));
    ASSERT_EQ(outer.GetParts().size(), 2u);
    CMIMEEntity& part = outer.GetParts()[1];
    // Only the beginning is compared, since parameters may follow the type.
    EXPECT_EQ(part.FindHeaderField("Content-Type")->substr(0, type.size()), type);
    EXPECT_EQ(part.FindHeaderField("Content-Transfer-Encoding"),
              type == "message/rfc822" ? "7bit" : "base64");
    EXPECT_EQ(part.GetParameterValue("Content-Disposition", "filename"), "inner.eml");
    std::string bytes;
    part.GetRawBody(bytes);
    EXPECT_EQ(bytes, mail);
  }
}

TEST(OutgoingMessage, TurnsToUtf8WhenItsCharsetLacksACharacter) {
  COutgoingMessage message;
  message.SetCharset("ISO-2022-JP");
  // ISO-2022-JP has no half-width kana, so setting this subject is what changes the charset.
  message.SetSubject("ｶﾅ");
  EXPECT_EQ(message.GetCharset().GetName(), "UTF-8");
  EXPECT_FALSE(message.SetCharset("no-such-charset"));
  // A known name with a line break behind it is refused as well, and a refusal leaves the charset
  // as it was.
  EXPECT_FALSE(message.SetCharset("ISO-2022-JP\r\n"));
  EXPECT_EQ(message.GetCharset().GetName(), "UTF-8");
}

TEST(OutgoingMessage, KeepsEveryTextInItsHeaderLine) {
  COutgoingMessage message;
  EXPECT_TRUE(message.SetFrom("hanako@example.jp"));
  EXPECT_FALSE(message.SetFrom("\"x\r\nEvil: 1\" <a@example.jp>"));
  EXPECT_FALSE(message.AddXHeader("Name: 1\r\nEvil", "x"));
  // The same value is refused here but taken under the name Other below, where it must be written
  // so that no new line begins with Evil. A break followed by blanks only folds the line and is
  // written out unchanged.
  EXPECT_FALSE(message.AddXHeader("Tarvex-Notify-Text", "x\r\nEvil: 1"));
  EXPECT_TRUE(message.AddXHeader("Tarvex-Notify-Text", "x\r\n  y"));
  EXPECT_TRUE(message.AddXHeader("Other", "x\r\nEvil: 1"));
  EXPECT_FALSE(message.SetReferences("<1@x>\r\n\r\nEvil: 1"));
  EXPECT_FALSE(message.SetInReplyTo("<1@x>\nEvil: 1"));
  EXPECT_TRUE(message.SetReferences("<1@x>\r\n <2@x>"));
  message.SetSubject("x\r\nEvil: 1");
  const std::string mail = Write(message);
  // Searching for the line feed alone finds lines begun by CR LF and by a bare LF.
  EXPECT_EQ(mail.find("\nEvil"), mail.npos) << mail;
  EXPECT_NE(mail.find("\r\nX-Tarvex-Notify-Text: x\r\n  y\r\n"), mail.npos) << mail;
  EXPECT_NE(mail.find("\r\nReferences: <1@x>\r\n <2@x>\r\n"), mail.npos) << mail;
}

TEST(OutgoingMessage, KeepsLongParagraphsWhole) {
  std::string paragraph;
  for (int i = 0; i < 400; ++i) paragraph += "山";
  // 2500 bytes, and 400 characters of three bytes each in UTF-8: both too long for one line on the
  // wire, so the line breaks put in for the transport must vanish again. The lone CR becomes CR
  // LF, and the last line gets one.
  for (const std::string& text : {std::string(2500, 'a'), paragraph}) {
    COutgoingMessage message;
    message.SetBody(text + "\r\nb\rc", "text/plain");
    CMIMEEntity mail;
    mail.Load(Write(message));
    std::string body;
    EXPECT_TRUE(mail.GetDecodedBody(body));
    EXPECT_EQ(body, text + "\r\nb\r\nc\r\n");
  }
}

TEST(OutgoingMessage, SaysThatItNamesNobody) {
  for (const char* visible : {"", "taro@example.jp"}) {
    COutgoingMessage message;
    // An empty text adds nobody, so the first round has only the hidden recipient. In the second,
    // a visible Cc is enough to leave the placeholder out.
    message.AddCc(visible);
    message.AddBcc("secret@example.jp");
    const bool names_nobody =
        Write(message).find("To: undisclosed-recipients:;") != std::string::npos;
    EXPECT_EQ(names_nobody, *visible == '\0') << visible;
  }
}

TEST(OutgoingMessage, DatesItselfInTheTimeZoneAskedFor) {
  COutgoingMessage message;
  // The zone is written as hours and minutes in one number, unlike the seconds of
  // FormatRfc822Date: -330 is -0330, and 1300 is out of range.
  EXPECT_FALSE(message.SetTimeZone(1300));
  EXPECT_TRUE(message.SetTimeZone(-330));
  const std::string mail = Write(message);
  // The date is on the first line, so the six characters before the first line break are its zone.
  EXPECT_EQ(mail.substr(mail.find("\r\n") - 6, 6), " -0330");
}

}  // namespace
