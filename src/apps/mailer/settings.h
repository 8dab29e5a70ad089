#pragma once

#include <cstdint>

class HCollection;
class HObject;
class HProperties;
class HTarget;
class HVector;

namespace mailer {

// Of Config "Mail".
inline constexpr char kDenyMailCheck[] = "DenyMailCheck";
inline constexpr char kDenyMailLeave[] = "DenyMailLeave";

// Of an account. The settings of the system's own mail have them too, but for the server's id.
inline constexpr char kAddress[] = "Mail";
inline constexpr char kServerId[] = "MailServerID";
inline constexpr char kLoginName[] = "Name";
inline constexpr char kPassword[] = "_Password";
inline constexpr char kSmtpName[] = "SMTPName";
inline constexpr char kSmtpPassword[] = "_SMTPPassword";
inline constexpr char kLeave[] = "Leave";
inline constexpr char kLeaveSpan[] = "LeaveSpan";
inline constexpr char kSuspend[] = "Suspend";

// Of Personal "Mail".
inline constexpr char kAutoNewLine[] = "AutoNewLine";
inline constexpr char kMaxRows[] = "MaxRows";
inline constexpr char kSaveFiles[] = "SaveFiles";
inline constexpr char kMailCheck[] = "MailCheck";
inline constexpr char kMailCheckInterval[] = "MailCheckInterval";
inline constexpr char kSendCard[] = "SendCard";
inline constexpr char kSignatureAboveQuote[] = "SignatureAboveQuotedMessage";

// kErrorNoMailModule unless the module "Mail" is available.
void RequireMailModule();

struct PersonalSettings {
  bool auto_new_line = false;
  // The columns at which lines are wrapped; 0 for the standard.
  int32_t max_rows = 0;
  // A sent mail keeps its attachments.
  bool save_files = false;
  bool use_preview = false;
  bool mail_check = false;
  // In minutes; at least 10 are stored.
  uint32_t mail_check_interval = 0;
  int32_t send_card = 0;
  int32_t signature_above_quoted_message = 0;
  int32_t prefer_plain_part = 0;
};

}  // namespace mailer

// Lists and objects of settings are made when they are missing; single servers and accounts never.
// "Find" answers null for one that is not there, "Get" raises kErrorObjectMissing. Whatever is
// about the logged-in user raises kErrorNobodyLoggedIn for nobody.
namespace HMailLogic {

HTarget& GetConfig();
HTarget& GetSpamFilterConfig();

HCollection& GetMailServers();
// Null when there is none.
HObject* GetMailServer(uint32_t server_id);
// False when there is none.
bool RemoveMailServer(uint32_t server_id);

HCollection& GetMailAccounts(HObject& user);
HCollection& GetUserMailAccounts(uint32_t user_id);
HObject* FindMailAccount(HObject& user, uint32_t account_id);
HObject* FindLoginMailAccount(uint32_t account_id);
HObject& GetUserMailAccount(HObject& user, uint32_t account_id);
HObject& GetLoginMailAccount(uint32_t account_id);
// The user's first account.
HObject& GetMailAccountOrThrow(HObject& user);
HObject& GetLoginFirstMailAccount();

HCollection& GetSignatures(HObject& user);
HCollection& GetLoginSignatures();

// The child "Mail" of the user's personal store, below which all his mail lies.
HTarget& GetPersonalMail();

// Whether the logged-in user has an account that is complete and not suspended.
bool IsMailAvailable();
// Whether users may change their own addresses, servers and passwords.
bool CanModifyAccount();

// The periodic check stays as it is where the installation denies it.
void SetPersonalSettings(const mailer::PersonalSettings& settings);
void SetUsePreview(bool use);
bool GetUsePreview();

// From a form with "MailCheckAtLogin", "DLWarning" and "MailAddressSearch".
void SetSystemSettings(const HProperties& form);
// Answers the setting "DenyMailUse" of older installations, and removes it.
bool TakeLegacyDenyMailUse();

// A user keeps the sources of his last ten notification mails, under the numbers 1 to 10 in turn.
int32_t GetNextNotifyMailID();
void SetNotifyMailLastID(int32_t number);

}  // namespace HMailLogic
