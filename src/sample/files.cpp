/*
 * Fills the shared file cabinet of the sample company with folders, files, versions, locks and
 * subscriptions, each entered as a certain user at a past moment. Contents reach the cabinet as
 * uploads of the current request, which a helper creates and hands on. Locking and versions are
 * switched on before any file is added. The id of the open folder is kept, because the last step
 * goes back to it to replace a file.
 */
#include <array>
#include <initializer_list>

#include "apps/files/file_changes.h"
#include "apps/files/file_list.h"
#include "apps/files/logs.h"
#include "apps/files/subscriptions.h"
#include "apps/files/trash.h"
#include "apps/files/versions.h"
#include "foundation/values/properties.h"
#include "sample/sample.h"
#include "server/uploads.h"

namespace sample {

namespace {

using namespace std::string_view_literals;

// A PNG of 48 by 48 blue points.
constexpr std::string_view kPicture =
    "\x89\x50\x4e\x47\x0d\x0a\x1a\x0a\x00\x00\x00\x0d\x49\x48\x44\x52\x00\x00\x00\x30\x00\x00"
    "\x00\x30\x01\x03\x00\x00\x00\x6d\xcc\x6b\xc4\x00\x00\x00\x03\x50\x4c\x54\x45\x1f\x4e\x79"
    "\xf7\x23\x72\x84\x00\x00\x00\x0d\x49\x44\x41\x54\x78\xda\x63\x60\x18\x05\xd4\x04\x00\x01"
    "\x50\x00\x01\x34\xb8\x3a\xd9\x00\x00\x00\x00\x49\x45\x4e\x44\xae\x42\x60\x82"sv;

// Each name serves three times: as the subject, as the file name with ".txt" and as the first line
// of the text.
constexpr const char* kForms[] = {
    "休暇届",       "出張申請書",     "交通費精算書",   "備品購入依頼書",
    "住所変更届",   "名刺作成依頼書", "研修参加申込書", "慶弔届",
    "時間外勤務届", "在宅勤務申請書", "社用車使用届",   "押印依頼書",
};

// The file is uploaded under this name and later looked up by it, so both must use the same
// constant.
constexpr char kOldList[] = "内線番号表（旧）.txt";

// A level for one user or one group; the ids of both are used alike as keys of the settings.
struct Grant {
  uint32_t user_or_group;
  AccessLevel level;
};

// Stores the level of everybody under "All" and each grant under its id as text. With 0 for
// everybody, only those in the grants have a right from here.
void SetRights(uint32_t folder, int32_t everybody, std::initializer_list<Grant> grants) {
  HProperties settings;
  settings.SetValue("All", everybody);
  for (const auto& [id, level] : grants) {
    settings.SetValue(HString::Formatted("%lu", id), int32_t{level});
  }
  CabinetStoreFolderAccess(folder, settings);
}

HFileItem& Upload(const HString& file_name, std::string_view bytes) {
  // The number of uploads so far makes the name, so several files of one request don't collide:
  // after two of them the next field is "File2".
  const HString field = HString::Formatted("File%d", HMultiPart::GetInstance().GetCount());
  AddUpload(field, file_name, bytes);
  return HMultiPart::GetInstance().Require(field);
}

// Replaces the contents of a file as a user would with locking switched on: he takes the lock
// first and then hands in the new version.
void Update(uint32_t file, const HString& comment, HFileItem& upload) {
  CabinetLockFile(file);
  CabinetUpdateFile(file, "", comment, upload);
}

// Everybody may do everything here, and taro has subscribed to it.
uint32_t AddOpenFolder(const Company& company) {
  // Set inside the step below and needed after it, for the subscription and for the caller.
  uint32_t folder = 0;
  company.Act("hanako", {-40, 10}, [&] {
    folder = CabinetAddFolder(company.Text("社内資料"), company.Text("全員が編集できます。"), 0);
    const uint32_t forms = CabinetAddFolder(company.Text("申請書式"), "", folder);
    CabinetAddFolder(company.Text("旧書式"), company.Text("使用しないでください。"), forms);
    for (const HString name : kForms) {
      const HString text = company.Text(name + "\n\n氏名：\n所属：\n日付：\n");
      CabinetAddUploadedFile({.subject = company.Text(name)}, Upload(name + ".txt", text), forms);
    }
    // Without a subject, unlike the others: it is found again by its file name.
    CabinetAddUploadedFile({}, Upload(kOldList, "総務 120\n"), folder);
    CabinetAddUploadedFile({.subject = company.Text("会社ロゴ")}, Upload("logo.png", kPicture),
                           folder);
  });
  // Recursive, so that the folders of forms below are covered too.
  company.Act("taro", {-30, 9}, [&] { CabinetSubscribeFolderById(folder, {.recursive = true}); });
  return folder;
}

// Removes the old list with a comment that says where its contents went, and adds the seating plan
// that takes its place in the same folder.
void ReplaceOldList(const Company& company, uint32_t folder) {
  company.Act("hanako", {-1, 16, 20}, [&] {
    HObject* old_list = CabinetFindFileByName(CabinetGetFolder(folder).GetFiles(), kOldList);
    CabinetRemoveFile(old_list->GetOID(), {.comment = company.Text("座席表にまとめました。")});
    CabinetAddUploadedFile(
        {.subject = company.Text("座席表"),
         .data = company.Text(
             "来月からの座席と内線番号です。\n誤りがあれば総務部までお知らせください。"),
         .group = company.Text("総務部")},
        Upload("座席表.txt", "窓側：営業部（110）\n中央：総務部（120）\n奥：開発部（130）\n"),
        folder);
  });
}

// Only the general affairs write here, and the administrator has subscribed the head office.
void AddRules(const Company& company) {
  uint32_t folder = 0;
  uint32_t rules = 0;
  company.Act("hanako", {-35, 14}, [&] {
    folder = CabinetAddFolder(company.Text("規程集"), company.Text("総務部が管理しています。"), 0);
    // Everybody may read, but only this group may change something.
    SetRights(folder, kReads, {{company.Group("総務部"), kManages}});
    CabinetSetAdminSubscribes(CabinetGetFolder(folder), std::array{company.Group("本社")});
    rules = CabinetAddUploadedFile({.subject = company.Text("就業規則"), .backs = 3},
                                   Upload("就業規則.txt", "始業は9時とする。\n"), folder);
  });
  // Kept from one step to a later one, which returns to this version.
  uint32_t second_version = 0;
  company.Act("hanako", {-20, 10}, [&] {
    Update(rules, company.Text("在宅勤務の条項を追加"),
           Upload("就業規則.txt", "始業は9時とする。\n在宅勤務は週2日までとする。\n"));
    // This must be asked right after the update, while the second version is still the current
    // one; after the next update the answer would be the third.
    second_version = cabinet::FindCurrentVersion(CabinetGetFile(rules))->GetOID();
  });
  company.Act("hanako", {-3, 15}, [&] {
    Update(rules, company.Text("始業時刻の変更案"), Upload("就業規則.txt", "始業は10時とする。\n"));
  });
  // Takes back the proposal of the third version: the start at 10 gives way to the second version,
  // with the start at 9 and the clause on working from home.
  company.Act("hanako", {-2, 9, 30}, [&] { CabinetRollbackFile(rules, second_version, ""); });
}

// A folder closed to everybody but two users, one of whom creates it and adds its only file.
void AddClosedFolder(const Company& company) {
  company.Act("jiro", {-25, 17}, [&] {
    const uint32_t folder = CabinetAddFolder(company.Secret("部長会資料"), "", 0);
    SetRights(folder, 0, {{company.User("jiro"), kManages}, {company.User("yuko"), kManages}});
    CabinetAddUploadedFile(
        {.subject = company.Secret("来期の人員計画")},
        Upload("人員計画.txt", company.Secret("営業部2名、開発部3名を採用する。\n")), folder);
  });
}

// Works in the root folder of the sales group instead of adding one at the top, and opens it to
// that group alone.
void AddSalesFolder(const Company& company) {
  const uint32_t sales = company.Group("営業部");
  uint32_t prices = 0;
  company.Act("taro", {-15, 13}, [&] {
    const uint32_t folder = CabinetGetGroupRootFolder(sales).GetOID();
    SetRights(folder, 0, {{sales, kManages}});
    const uint32_t offers = CabinetAddFolder(company.Secret("提案書"), "", folder);
    CabinetAddUploadedFile(
        {.subject = company.Secret("みなと商事向け提案書"), .group = company.Text("営業部")},
        Upload("提案書.txt", company.Secret("導入費用は120万円です。\n")), offers);
    prices = CabinetAddUploadedFile(
        {.subject = company.Secret("価格表"), .data = company.Secret("社外に出さないでください。")},
        Upload("価格表.csv", company.Secret("標準プラン,48000\n")), folder);
  });
  // Nobody releases this lock afterwards, so the price list stays locked by a user other than the
  // one who added it.
  company.Act("misaki", {-1, 11}, [&] { CabinetLockFile(prices); });
}

}  // namespace

// Enters everything in the cabinet, the settings first: the later steps lock files and return to
// earlier versions.
void AddSharedFiles(const Company& company) {
  company.Administer([] {
    HTarget& settings = CabinetGetRoot();
    settings.SetPropertyLong("UseLock", 1);
    settings.SetPropertyLong("UseBack", 1);
    settings.SetPropertyLong("Dusts", 30);
  });
  const uint32_t open_folder = AddOpenFolder(company);
  AddRules(company);
  AddClosedFolder(company);
  AddSalesFolder(company);
  // Last, because an earlier moment would drop its notice as one from the future.
  ReplaceOldList(company, open_folder);
}

}  // namespace sample
