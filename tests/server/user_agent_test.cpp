#include "server/user_agent.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

// Today's browsers begin with the names of old ones, which pages work around.
TEST(UserAgent, BrowsersOfTodayAreNotTakenForOldOnes) {
  const struct {
    const char* agent;
    bool msie5, msie5_or_later, netscape4, netscape4_or_later;
  } cases[] = {
      {"Mozilla/4.0 (compatible; MSIE 5.0; Windows 98)", true, true, false, false},
      {"Mozilla/4.0 (compatible; MSIE 8.0; Windows NT 6.0)", false, true, false, false},
      {"Mozilla/4.78 [ja] (Win98; U)", false, false, true, true},
      {"Mozilla/5.0 (Windows; U) Gecko/20020823 Netscape/7.0", false, false, false, true},
      {"Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 Chrome/120.0", false, false, false,
       false},
  };
  for (const auto& test : cases) {
    setenv("HTTP_USER_AGENT", test.agent, 1);
    EXPECT_EQ(UserAgentIsMSIE5(false), test.msie5) << test.agent;
    EXPECT_EQ(UserAgentIsMSIE5(true), test.msie5_or_later) << test.agent;
    EXPECT_EQ(UserAgentIsNetscape4(false), test.netscape4) << test.agent;
    EXPECT_EQ(UserAgentIsNetscape4(true), test.netscape4_or_later) << test.agent;
  }
  unsetenv("HTTP_USER_AGENT");
  EXPECT_FALSE(UserAgentIsSafari());
}

TEST(UserAgent, NoPhoneAsksForKeysWithoutAMinus) {
  const auto has_decimal_keys = [](const char* agent) {
    setenv("HTTP_USER_AGENT", agent, 1);
    return GetNumberKeys().find("decimal") != std::string_view::npos;
  };
  EXPECT_TRUE(has_decimal_keys("Mozilla/5.0 (Linux; Android 14) Chrome/120.0 Mobile"));
  EXPECT_FALSE(has_decimal_keys("Mozilla/5.0 (iPhone; CPU iPhone OS 17_0) AppleWebKit/605.1"));
  unsetenv("HTTP_USER_AGENT");
}

}  // namespace
