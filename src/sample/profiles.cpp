/*
 * Defines three extra profile items as administrator, then lets the people in kProfiles fill in
 * their own profiles and taro store a personal group. The ids of the new items become argument
 * names of the form, so the definitions come first. An update collects its arguments and uploads
 * inside the same Act call that hands them to UpdateUserProfile. The accounts must already be
 * known to company.User.
 */
#include "apps/address/editing/user_profiles.h"
#include "apps/address/items.h"
#include "apps/users/membership.h"
#include "apps/users/user_logic.h"
#include "objectdb/model/target.h"
#include "sample/pictures.h"
#include "sample/sample.h"
#include "server/arguments.h"
#include "server/uploads.h"
#include "system/personal_groups.h"

namespace sample {

namespace {

struct Profile {
  const char* account;
  const char* office;
  const char* duties;
};

constexpr Profile kProfiles[] = {
    {"taro", "東京本社", "法人営業（製造業・商社）"},
    {"hanako", "東京本社", "人事・労務、備品の手配"},
    {"jiro", "東京本社", "営業部の統括"},
    {"misaki", "大阪支店", "関西エリアの新規開拓"},
    {"ken", "横浜開発センター", "在庫管理システムの開発"},
    {"yuko", "横浜開発センター", "開発部の統括、品質保証"},
};

}  // namespace

void AddProfiles(const Company& company) {
  using namespace AddressLogic;
  HString office, duties, introduction;
  company.Administer([&] {
    const auto add = [&](const char* name, const char* type, const char* menu = "") {
      const ItemDefinition item{.name = company.Text(name), .type = type, .menu = menu};
      return HValue(AddItemDefinition(ItemKind::kUserProfile, item)).GetString();
    };
    // These lines and the offices in kProfiles both go in as they stand, so that a person's choice
    // equals a line of the menu. Passing one of them through company.Text would require the same
    // for the other.
    office = add("勤務地", "Select", "東京本社\n大阪支店\n横浜開発センター");
    duties = add("担当業務", "Text");
    introduction = add("自己紹介シート", "File");
  });

  for (const Profile& profile : kProfiles) {
    company.Act(profile.account, {.days = -60}, [&] {
      HTarget& user = users::GetUser(company.User(profile.account));
      // Sends the current values along, so that the form carries them unchanged beside the new
      // ones.
      for (const char* kept : {"Yomi", "Mail", "Tel"})
        AddArguments({{kept, user.GetProperty(kept)}});
      AddArguments({{office, profile.office}, {duties, company.Text(profile.duties)}});
      if (user.GetOID() == company.User("taro")) {
        AddArguments({{"URL", "https://www.aoba.example/sales/"}});
        AddUpload(introduction, "自己紹介.txt", "営業部の山田です。週末は草野球をしています。\n");
        AddUpload("Image", "yamada.png", DrawPortrait(0x5B8DB8));
        // Finds the upload by the name given one line above, so the upload has to come first.
        UserLogic::SetUserImage(user, HMultiPart::GetInstance().Find("Image"));
      }
      UpdateUserProfile(user.GetOID(), {HCGIArgs::GetInstance(), &HMultiPart::GetInstance()});
    });
  }

  company.Act("taro", {.days = -30}, [&company] {
    PersonalLogic::StoreMyGroup(
        0, {.name = company.Secret("新製品チーム"),
            .users = {company.User("taro"), company.User("ken"), company.User("misaki")}});
  });
}

}  // namespace sample
