#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "support/installation.h"

// The sample company, grown: more people, and a year of work in every application. All of it is
// entered through the applications' own operations.

// The accounts of those who have joined the sample's seven: "user0", "user1", ...
std::string NameStaff(int32_t number);
inline constexpr int32_t kStaffCount = 293;

// What the staff use together.
struct CommonThings {
  uint32_t mail_server = 0;
  uint32_t work_form = 0;
  uint32_t approver = 0;
  // The one that a report must fill in.
  uint32_t report_item = 0;
  uint32_t library = 0;
  uint32_t title_field = 0;
  uint32_t day_field = 0;
  // An entry of the board and a record, on which everybody comments.
  uint32_t entry = 0;
  uint32_t record = 0;
};

class Company {
 public:
  // 300 people with a year of data each, which takes minutes to enter. With a directory, it is
  // entered only once, kept there, and copied from there.
  static Company MakeLarge(const std::string& kept_directory);
  // user0 has so many items in each application, and user1 is his colleague.
  static Company MakeForOne(int32_t items);

  // user1 leaves user0 twenty things to read, in several applications.
  void AddNews() const;

  Installation& GetSite() const { return *site_; }
  CommonThings GetThings() const;

 private:
  explicit Company(std::unique_ptr<Installation> site) : site_(std::move(site)) {}

  std::unique_ptr<Installation> site_;
};
