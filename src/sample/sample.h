#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "foundation/text/string.h"
#include "foundation/values/date_time.h"
#include "mobile/local_request.h"

// The sample data: a small company, entered through the system's own operations by its own people.
// Each application has one file here, and one line in company.cpp.
//
//   taro    山田 太郎    営業部, 本社      hanako  佐藤 花子    総務部, 本社
//   jiro    鈴木 次郎    営業部, 本社      misaki  高橋 美咲    営業部
//   ken     田中 健      開発部            yuko    伊藤 裕子    開発部, 本社
//   guest   ゲスト       belongs to no group, takes part in nothing
//
// jiro leads the sales, yuko the development. The password of taro is "demo-taro", and so on.
namespace sample {

// A moment counted from the day on which the data is made: {-3, 14, 30} is three days ago at 14:30.
struct When {
  int32_t days = 0;
  int32_t hour = 9;
  int32_t minute = 0;
};

class Company {
 public:
  // With `with_markup` every free text carries some, to prove that pages escape it.
  Company(std::string directory, bool with_markup);

  // One form that this person sends at that moment, or now when the moment is still to come. The
  // empty account is nobody.
  void Act(std::string_view account, const When& when, const std::function<void()>& work) const;
  void Act(std::string_view account, const std::function<void()>& work) const;
  // What an administrator has set, long ago, when nobody was logged in.
  void Administer(const std::function<void()>& work) const;

  uint32_t User(std::string_view account) const;
  uint32_t Group(std::string_view name) const;
  HString GetUserName(std::string_view account) const { return names_.at(User(account)); }
  void NoteUser(std::string_view account, uint32_t id, const HString& name) {
    users_.emplace(account, id);
    names_.emplace(id, name);
  }
  void NoteGroup(std::string_view name, uint32_t id) { groups_.emplace(name, id); }

  // The date so many days from today.
  HDate Day(int32_t days) const;

  // Every free text and name passes through one of these two: Text what everybody may read, Secret
  // what guest may not, which gets the mark "【秘】".
  HString Text(std::string_view text) const;
  HString Secret(std::string_view text) const;

 private:
  std::string directory_;
  bool with_markup_;
  int32_t now_ = CurrentTimeStamp();
  std::map<std::string, uint32_t, std::less<>> users_;
  std::map<std::string, uint32_t, std::less<>> groups_;
  std::map<uint32_t, HString> names_;
};

// Fills an installation. std::runtime_error when it has users already.
void MakeCompany(const std::string& directory, bool with_markup);

void AddPeople(Company& company);
void AddMessages(const Company& company);
void AddSharedFiles(const Company& company);
void AddToDos(const Company& company);
void AddProfiles(const Company& company);
// The companies of the public part have the codes 00001 to 00023.
void AddAddressBook(const Company& company);
// Everybody but guest has an account on the servers of tools/serve-mail. The environment can move
// those: DEMO_POP3_PORT and DEMO_SMTP_PORT.
void AddMail(const Company& company);
void AddSchedule(const Company& company);
void AddNotifications(const Company& company);
void AddWorkFlow(const Company& company);
void AddProjects(const Company& company);
void AddReports(const Company& company);
void AddLibraries(const Company& company);
void AddSalesLibraries(const Company& company, uint32_t folder);

}  // namespace sample
