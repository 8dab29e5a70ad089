/*
 * Gives the cabinet tests an installation with five users and the ids they need. Upload and
 * AddFile work on the current request, so they belong inside the work of one, while MakeFolder,
 * MakeFile and ErrorFor open a request of their own. MakeFile joins the two by posting AddFile as
 * taro.
 */
#pragma once

#include <gtest/gtest.h>

#include <initializer_list>
#include <string>
#include <utility>

#include "apps/files/file_changes.h"
#include "foundation/values/properties.h"
#include "server/uploads.h"
#include "support/installation.h"

// Taro and hanako work in sales, jiro does not. The clock stands still.
class FileSite : public testing::Test {
 protected:
  FileSite() { site.SetTime({2024, 5, 1, 9, 0}); }

  // These serve the work of a request.
  static HFileItem& Upload(const HString& file_name, std::string_view bytes) {
    // The number of uploads already present makes the field name unique, so one request can carry
    // several files: with two present the next field is File2.
    const HString field = HString::Formatted("File%d", HMultiPart::GetInstance().GetCount());
    AddUpload(field, file_name, bytes);
    return HMultiPart::GetInstance().Require(field);
  }
  static uint32_t AddFile(uint32_t folder, const HString& name, std::string_view bytes = "text") {
    return CabinetAddUploadedFile({}, Upload(name, bytes), folder);
  }
  static HProperties Rights(std::initializer_list<std::pair<uint32_t, int32_t>> levels) {
    HProperties settings;
    for (const auto& [id, level] : levels) settings.SetValue(std::to_string(id), level);
    return settings;
  }

  // Runs the work as one request of the user; 0 means that it ended without an error.
  template <class Work>
  int32_t ErrorFor(const UserName& user, Work work) const {
    return ErrorOf([&] { site.Post(user, [&] { work(); }); });
  }
  uint32_t MakeFolder(const HString& name, uint32_t parent = 0) const {
    return site.Post("taro", [&] { return CabinetAddFolder(name, "", parent); });
  }
  uint32_t MakeFile(uint32_t folder, const HString& name, std::string_view bytes = "text") const {
    return site.Post("taro", [&] { return AddFile(folder, name, bytes); });
  }
  void SetSwitch(const char* name, int32_t value) const {
    site.Post("", [&] { CabinetGetRoot().SetPropertyLong(name, value); });
  }
  std::string ReadContent(uint32_t id) const {
    return site.Read("xn5/file/Cabinet/" + std::to_string(id));
  }

  // Must stay above the ids, which are initialised from it in the order of declaration.
  Installation site{ListUsers({"taro Sales", "hanako Sales", "jiro", "ken", "yuko"})};
  const uint32_t taro = site.GetUserId("taro");
  const uint32_t hanako = site.GetUserId("hanako");
  const uint32_t jiro = site.GetUserId("jiro");
  const uint32_t sales = site.GetGroupId("Sales");
};
