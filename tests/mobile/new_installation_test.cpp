#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/environment.h"
#include "support/phone.h"

namespace fs = std::filesystem;

namespace {

const std::string kBuild = fs::path(platform::ProgramDirectory()).parent_path();

int MakeInstallationAt(const std::string& path, const std::string& users,
                       const std::string& address = "") {
  RunningProgram program({kBuild + "/newinstall", path, address}, {}, users);
  program.Wait();
  return program.GetExitCode();
}

TEST(NewInstallation, UsersSharingAGroupBelongToOne) {
  const Installation site(
      "\xEF\xBB\xBF Taro \ttaro \tsecret-1\tSales\t HQ\r\n\nHana\thana\tsecret-2\tHQ\n");
  EXPECT_EQ(site.Run("% for U in Users\n{{ U.Name }}:{{ U.Account }}:{{ U.Smart.Name }} \n% end\n"
                     "% for G in Groups\n{{ G.Name }}\n% end\n"),
            "Taro:taro:taro \nHana:hana:hana \nSales\nHQ\n");
  EXPECT_EQ(site.Run("{{ System.Modules.Basic }}{{ System.Modules.Mail }}"), "11");
}

TEST(NewInstallation, AppearsWholeOrNotAtAll) {
  const TempDirectory directory;
  const std::string path = directory / "site";
  for (const char* users : {"Taro\ttaro\n", "Taro\ttaro\tsecret-1\nHana\ttaro\tsecret-2\n",
                            "\xff\ttaro\tsecret-1\n", "Taro\ttaro\tshorter\n"}) {
    EXPECT_EQ(MakeInstallationAt(path, users), 1) << users;
    EXPECT_TRUE(!fs::exists(path) || fs::is_empty(path)) << users;
  }
  EXPECT_EQ(MakeInstallationAt(path, "", "phone.example"), 1);
  EXPECT_EQ(MakeInstallationAt(path, "", "https://phone.example/"), 0);
  EXPECT_THAT(directory.Read("site/qx.ini"), testing::HasSubstr("\nURL=https://phone.example/\n"));
  const auto written = fs::last_write_time(path + "/xn5/data/plexon.odbx");
  EXPECT_EQ(MakeInstallationAt(path, "Taro\ttaro\tsecret-1\n"), 1);
  EXPECT_EQ(fs::last_write_time(path + "/xn5/data/plexon.odbx"), written);
}

TEST(Mobigate, PrintsTheNumberOfItsBuildOnACommandLineOnly) {
  RunningProgram program({kBuild + "/mobigate", "-v"}, {}, "");
  EXPECT_EQ(program.Wait(), "10841");
  EXPECT_EQ(program.GetExitCode(), 0);
  for (const char* word : {"-V", "-v"}) {
    std::map<std::string, std::string> environment = {{"X_TARVEX_PLEXON_USER_DIR", "/nowhere"}};
    if (word == std::string("-v")) environment["REQUEST_METHOD"] = "GET";
    const std::string answer = RunningProgram({kBuild + "/mobigate", word}, environment, "").Wait();
    EXPECT_NE(answer.find("User directory is not found."), std::string::npos) << answer;
  }
}

// What is missing is made for the moment: here the settings for phones, which every module asks
// for.
TEST(Pages, OpenOnANewInstallationAndChangeNoStore) {
  const Installation site;
  site.Run("% remove System.Smart\n");
  site.WritePage("modules", "% System.Access(\"Login\")\n{{ System.Modules.Basic }}");
  Phone phone(site);
  phone.LogIn("taro", "secret-1");
  const auto read_stores = [&site] {
    std::map<std::string, std::string> stores;
    for (const auto& entry : fs::recursive_directory_iterator(site.GetPath() + "xn5/data")) {
      const std::string name = fs::relative(entry.path(), site.GetPath());
      if (entry.path().extension() == ".odbx") stores[name] = site.Read(name);
    }
    return stores;
  };
  const auto stores = read_stores();
  EXPECT_GE(stores.size(), 10u);
  for (const auto& entry : fs::directory_iterator(site.GetPath() + "xn5/page/mobile")) {
    const std::string name = entry.path().stem();
    if (entry.path().extension() != ".html" || name[0] == '_' || name == "er" ||
        name == "outside") {
      continue;
    }
    const Answer answer = phone.Send("GET", "p=" + name);
    EXPECT_EQ(answer.GetHead("X-Tarvex-Error"), "") << name;
    EXPECT_FALSE(answer.GetHead("X-Tarvex-User").empty()) << name;
    EXPECT_TRUE(read_stores() == stores) << name;
  }
  EXPECT_EQ(phone.Send("GET", "p=modules").page, "1");
}

}  // namespace
