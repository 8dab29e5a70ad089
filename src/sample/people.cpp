/*
 * Creates the departments and then the people, all within one call to Administer, and notes their
 * ids in the Company object for lookup by a short key. Departments go first because AddPerson
 * finds a person's groups through company.Group. The keys are the literals of the tables, while
 * the names stored for display pass through company.Text.
 */
#include <vector>

#include "apps/users/membership.h"
#include "apps/users/user_logic.h"
#include "objectdb/model/record.h"
#include "sample/sample.h"
#include "system/smart_logic.h"

namespace sample {

namespace {

struct Department {
  const char* name;
  const char* reading;
  const char* tel;
};

constexpr Department kDepartments[] = {
    {"営業部", "えいぎょうぶ", "03-5550-0110"},
    {"総務部", "そうむぶ", "03-5550-0120"},
    {"開発部", "かいはつぶ", "03-5550-0130"},
    {"本社", "ほんしゃ", "03-5550-0100"},
};

struct Person {
  const char* account;
  const char* name;
  const char* reading;
  const char* tel;
  // The first is the one that he sees first.
  const char* groups[2];
};

// Group names must be spelled as in kDepartments, since they are the keys of the lookup.
constexpr Person kPeople[] = {
    {"taro", "山田 太郎", "やまだ たろう", "03-5550-0111", {"営業部", "本社"}},
    {"hanako", "佐藤 花子", "さとう はなこ", "03-5550-0121", {"総務部", "本社"}},
    {"jiro", "鈴木 次郎", "すずき じろう", "03-5550-0112", {"営業部", "本社"}},
    {"misaki", "高橋 美咲", "たかはし みさき", "03-5550-0113", {"営業部"}},
    {"ken", "田中 健", "たなか けん", "03-5550-0131", {"開発部"}},
    {"yuko", "伊藤 裕子", "いとう ゆうこ", "03-5550-0132", {"開発部", "本社"}},
    {"guest", "ゲスト", "げすと", "", {}},
};

void AddPerson(Company& company, const Person& person) {
  const HString account = person.account;
  const HString password = HString("demo-") + account;
  UserLogic::UserForm form{.profile = {.name = company.Text(person.name),
                                       .account = account,
                                       .reading = person.reading,
                                       .mail = account + "@aoba.example",
                                       .tel = person.tel,
                                       .password = password,
                                       .retype = password}};
  for (const char* group : person.groups) {
    // Unused places in the array are null: misaki has one group, guest has none.
    if (group) form.groups.push_back(company.Group(group));
  }
  // The first group becomes the top one, 営業部 for taro. The check keeps front() away from an empty
  // list, as with guest.
  if (!form.groups.empty()) form.top_group = form.groups.front();
  const uint32_t id = UserLogic::AddUser(form);
  SmartLogic::SetMobileAccount(id, {.name = account, .skip_current = true});
  // Notes the name as the user's record holds it, read back after AddUser, and not the one from
  // the table.
  company.NoteUser(person.account, id, users::GetUser(id).GetProperty("Name").GetString());
}

}  // namespace

void AddPeople(Company& company) {
  company.Administer([&company] {
    for (const auto& [name, reading, tel] : kDepartments) {
      company.NoteGroup(
          name, UserLogic::AddGroup({.name = company.Text(name), .reading = reading, .tel = tel}));
    }
    for (const Person& person : kPeople) AddPerson(company, person);
  });
}

}  // namespace sample
