/*
 * Copies settings that the older product kept in its catalogue into the "Config" and "Bookmark"
 * objects of the system. The TakeOver functions each handle a group of settings and flag it
 * through MarkConvertResult; they read the older entries without changing them.
 * RemoveOlderSettings deletes older entries afterwards and therefore has to run last. Tables of
 * RenamedKey drive the copying wherever only the name of a key differs.
 */
#include "dbapp/search/conversion/settings_takeover.h"

#include <span>

#include "apps/mailer/settings.h"
#include "dbapp/core/access/access_list.h"
#include "dbapp/core/design_part.h"
#include "dbapp/core/library.h"
#include "dbapp/search/conversion/connection_mode.h"
#include "dbapp/search/conversion/results.h"
#include "server/system.h"
#include "system/secrets.h"

using namespace dbapp;

namespace {

constexpr char kMailServer[] = "MailServer";
constexpr char kMailConfig[] = "MailConfig";
constexpr char kLinks[] = "AppLinks";
constexpr char kWhiteList[] = "ExtraWhiteList";
constexpr char kSupport[] = "Support";
constexpr char kSupportUsers[] = "UIDs";
constexpr char kDenyPasswordChange[] = "DenyChangePassword";
constexpr char kLoginMethod[] = "LoginMethod";

struct RenamedKey {
  const char* older;
  // Defaults to the older name, so {"SMTP"} copies "SMTP" to "SMTP", while {"SMTPPORT",
  // "SMTPPort"} renames.
  const char* present = older;
};

constexpr RenamedKey kPasswordRules[] = {
    {"PasswordLimitLength", "MinLength"},
    {"PasswordLimitValue", "ExpirationDays"},
    {"PasswordLimitNoticeValue", "AlertDays"},
};

constexpr RenamedKey kMailSettings[] = {
    {"SMTP"},
    {"SMTPPORT", "SMTPPort"},
    {"Address", mailer::kAddress},
    {"POPBeforeSMTP"},
    {"WaitingTimeBeforeSMTP"},
    {"POP3"},
    {"POP3PORT", "POP3Port"},
    {"APOP"},
    {"Account", mailer::kLoginName},
    {"SMTPAuth"},
    {"SMTPType"},
    {"SMTPAccount", mailer::kSmtpName},
};

// Any other word means 0.
constexpr Named<int32_t> kLoginMethods[] = {{"Group", 1}, {"Text", 2}};

HTarget& GetOrCreateConfig() { return GetOrCreateChild<HTarget>(GetCurrentSystem(), "Config"); }

HTarget& GetOrCreateConfigPart(const char* name) {
  return GetOrCreateChild<HTarget>(GetOrCreateConfig(), name);
}

void CopyRenamed(HObject& target, HObject& source, std::span<const RenamedKey> keys) {
  // Copies every key of the table, also one that the source lacks, so a value already in the
  // target does not survive.
  for (const auto& [older, present] : keys) target.SetProperty(present, source.GetProperty(older));
}

// A plain object with these properties for each member of the source.
void AppendCopies(HObject& list, HObject* source, std::initializer_list<const char*> keys) {
  for (HObject* member : ListMembers<HObject>(source)) {
    CopyProperties(AddMember<HTarget>(list), *member, keys);
  }
}

HTarget& GetOrCreatePasswordRules() {
  constexpr char kRules[] = "PasswordConstraint";
  // Only rules that are made here get the time stamps; those that exist keep theirs.
  if (auto* present = FindChild<HTarget>(GetOrCreateConfig(), kRules)) return *present;
  HTarget& rules = GetOrCreateConfigPart(kRules);
  SetDBTimeStamp(rules, "CTime");
  SetDBTimeStamp(rules);
  return rules;
}

void TakeOverLoginRules(HTarget& catalogue) {
  HTarget& settings = GetCatalogueSettings();
  HTarget& rules = GetOrCreatePasswordRules();
  // The ban on changing passwords lies in the catalogue itself, the limits in its settings, so
  // both are read.
  rules.SetProperty("DenyModify", catalogue.GetProperty(kDenyPasswordChange));
  CopyRenamed(rules, settings, kPasswordRules);
  const HString word = settings.GetProperty(kLoginMethod).GetString();
  // "Group" is stored as 1 and "Text" as 2. Anything else finds no entry, and the null pointer
  // turns into 0.
  const int32_t* method = FindNamed(kLoginMethods, word.View());
  GetOrCreateConfig().SetPropertyLong(kLoginMethod, method ? *method : 0);
}

void TakeOverMailServer(HObject& server) {
  HTarget& config = GetOrCreateConfigPart(kMailConfig);
  CopyRenamed(config, server, kMailSettings);
  for (const char* key : {mailer::kPassword, mailer::kSmtpPassword}) {
    // Passwords are not in the table because they cannot be copied as they are: each is opened and
    // sealed anew for the mail settings.
    config.SetProperty(key, SealSecret(OpenSecret(server.GetProperty(key).GetString())));
  }
  // In the older settings this key held the account's name, which CopyRenamed has put under
  // mailer::kSmtpName. In the present ones it is a flag, so it is set after the copying.
  SetFlag(config, "SMTPAccount", true);
}

void TakeOverNotifyAddress(HObject* older) {
  if (older && HasFlag(*older, "NotifyURL")) {
    HString address = older->GetProperty("NotifyURLString").GetString();
    // The program has another name now, so an address ending in "db.exe?page=DBView" comes to end
    // in "qx.exe?page=DBView".
    address.Replace("db.exe", "qx.exe");
    GetOrCreateConfigPart(kMailConfig).SetProperty("URL", address);
  }
  // Flagged even when there was no address to take over, unlike the links and the white list.
  MarkConvertResult("NotifyURL");
}

void TakeOverLinks(HObject* older) {
  // Returns before anything is created, so without older links there is neither an empty
  // "Bookmark" nor a flag.
  if (ListMembers<HObject>(older).empty()) return;
  auto& bookmark = GetOrCreateChild<HTarget>(GetCurrentSystem(), "Bookmark");
  AppendCopies(GetOrCreateChild<HContainerList>(bookmark, "Links"), older, {"Name", "URL"});
  MarkConvertResult("CommonLink");
}

void TakeOverWhiteList(HObject* older) {
  // The test is for the list itself, so one without members still counts as taken over.
  if (!older) return;
  AppendCopies(GetOrCreateChild<HContainerList>(GetOrCreateConfig(), kWhiteList), older,
               {"Name", "Desc"});
  MarkConvertResult("ExtraWhiteList");
}

}  // namespace

void dbapp::TakeOverSystemSettings(HTarget& catalogue) {
  TakeOverLoginRules(catalogue);
  if (HObject* server = catalogue.GetObject(kMailServer)) TakeOverMailServer(*server);
  MarkConvertResult("System");
}

void dbapp::TakeOverSupportUsers(HTarget& catalogue) {
  HObject* older = catalogue.GetObject(kSupport);
  const std::vector<uint32_t> ids = ListIds(older ? older->GetObject(kSupportUsers) : nullptr);
  if (ids.empty()) return;
  auto& users = GetOrCreateChild<HValues>(GetOrCreateConfigPart(kSupport), kSupportUsers);
  // Adds to the support users who are entered already, without naming anybody twice.
  for (const uint32_t id : ids) AddOnce(users, id);
  MarkConvertResult("Support");
}

void dbapp::TakeOverAddresses(HTarget& catalogue) {
  TakeOverNotifyAddress(catalogue.GetObject("MailNotifyURL"));
  TakeOverLinks(catalogue.GetObject(kLinks));
  // The white list is read from the catalogue's settings, unlike the other two; without settings
  // it is passed over.
  if (HTarget* settings = FindCatalogueSettings()) {
    TakeOverWhiteList(settings->GetObject(kWhiteList));
  }
}

// Call it only after the take-overs, which read the mail server, the links, the password rules and
// the support users that are deleted here.
void dbapp::RemoveOlderSettings(HTarget& catalogue) {
  for (const char* child : {kMailServer, kLinks, kWhiteList}) catalogue.RemoveObject(child);
  for (const char* key : {kDenyPasswordChange, kIsConnectedKey, kConnectedDirectoryKey}) {
    catalogue.RemoveProperty(key);
  }
  if (HTarget* settings = FindCatalogueSettings()) {
    for (const RenamedKey& rule : kPasswordRules) settings->RemoveProperty(rule.older);
  }
  // Only the ids go; whatever else the support object holds is kept.
  if (HObject* support = catalogue.GetObject(kSupport)) support->RemoveObject(kSupportUsers);
}
