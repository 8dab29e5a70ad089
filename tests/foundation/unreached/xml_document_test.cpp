#include "foundation/unreached/xml_document.h"

#include <gtest/gtest.h>

#include "platform/clock.h"
#include "support/temp_directory.h"

namespace {

TEST(XmlDocument, AnswersXPathQueries) {
  const TempDirectory directory;
  HXmlDocument document;
  EXPECT_EQ(document.CountNodes("//*"), 0);
  ASSERT_TRUE(document.LoadFromFile(
      directory.Write("a.xml",
                      "\xEF\xBB\xBF<?xml version=\"1.0\"?><!-- designs -->"
                      "<list><d id='1'>青</d><d id='2'><n>赤&amp;白</n></d></list>")));
  EXPECT_EQ(document.CountNodes("/list/d"), 2);
  EXPECT_EQ(document.CountNodes("/list/["), 0);
  EXPECT_EQ(document.CountNodes("count(/list/d)"), 0);

  HString text = "before";
  EXPECT_FALSE(document.GetXPathText("/list/d", text)) << "two nodes";
  EXPECT_EQ(text, "before");
  EXPECT_TRUE(document.GetXPathText("/list/d[@id='2']", text));
  EXPECT_EQ(text, "赤&白");
  EXPECT_TRUE(document.GetXPathText("/list/d[1]/@id", text));
  EXPECT_EQ(text, "1");
}

TEST(XmlDocument, KnowsNamespacesUnderAPrefix) {
  HXmlDocument document;
  ASSERT_TRUE(document.LoadFromString("<a xmlns='urn:x'><b>1</b></a>"));
  EXPECT_TRUE(document.RegisterNamespace("x", "urn:x"));
  EXPECT_EQ(document.CountNodes("/x:a/x:b"), 1);
}

TEST(XmlDocument, ReadsBrokenTextAsFarAsItGoesAndNothingBesides) {
  HXmlDocument document;
  ASSERT_TRUE(document.LoadFromString("<a><b>1</b><b>2"));
  EXPECT_EQ(document.CountNodes("//b"), 2);

  const TempDirectory directory;
  const std::string secret = directory.Write("secret", "hidden");
  HString text;
  document.LoadFromString("<!DOCTYPE a [<!ENTITY e SYSTEM 'file://" + secret + "'>]><a>&e;</a>");
  document.GetXPathText("/a", text);
  EXPECT_EQ(text.Find("hidden"), -1);

  for (const char* none : {"", "no markup", "\xFF<a/>"})
    EXPECT_FALSE(document.LoadFromString(none)) << none;
  EXPECT_EQ(document.CountNodes("//*"), 0);
}

TEST(XmlDocument, EntitiesCannotMakeAShortTextEndless) {
  std::string types = "<!ENTITY e0 '0123456789'>";
  for (int i = 1; i <= 8; ++i) {
    types += "<!ENTITY e" + std::to_string(i) + " '";
    for (int copy = 0; copy < 10; ++copy) types += "&e" + std::to_string(i - 1) + ";";
    types += "'>";
  }
  const std::int64_t start = platform::MonotonicNanoseconds();
  HXmlDocument document;
  HString text;
  for (const auto& [element, place] :
       {std::pair{"<a>&e8;</a>", "/a"}, {"<a b='&e8;'/>", "/a/@b"}}) {
    document.LoadFromString("<!DOCTYPE a [" + types + "]>" + element);
    document.GetXPathText(place, text);
    EXPECT_LT(text.GetLength(), 1 << 20) << element;
  }
  EXPECT_LT((platform::MonotonicNanoseconds() - start) / 1'000'000'000, 5);

  ASSERT_TRUE(document.LoadFromString("<!DOCTYPE a [" + types + "]><a>&e1;</a>"));
  EXPECT_TRUE(document.GetXPathText("/a", text));
  EXPECT_EQ(text.GetLength(), 100);
}

}  // namespace
