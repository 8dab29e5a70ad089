#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/string.h"
#include "foundation/values/value.h"

class HObject;
class HTarget;

// The settings for phones: those of the installation, the object "Smart" of the main store, and
// each user's own, his child "Smart", with the account and the password that he logs in with on
// phones.
//
// Where settings are asked for with `create`, missing ones are made. Without a place for them, or
// for an unknown user, that is kErrorObjectMissing.
class SmartLogic {
 public:
  SmartLogic() = delete;

  // The installation's. New ones offer every application.
  static HTarget* GetSystemSettings(bool create = true);
  static int32_t GetSetting(const char* name);
  static void SetSetting(const char* name, int32_t value);
  static void SetBasicAuthID(const HString& id);
  // 0 switches automatic log-in off.
  static void SetAutoLoginExpirationDays(int32_t days);
  // Nothing when the settings leave it to the standard.
  static HValue GetAutoLoginExpirationDays();
  // The applications offered on phones: all that are not in the list are switched off.
  static void SetApplicationFlags(const std::vector<HString>& offered);
  // The same for the client application, whose notifications are always on.
  static HTarget* GetRavikAvailApp();
  static void SetRavikAvailApp(const std::vector<HString>& offered);
  static bool IsRavikAppAvailable(const char* name);

  // A user's.
  static HTarget* GetUserSettings(HObject* user, bool create = false);
  static HTarget* GetUserSettingsById(uint32_t user_id, bool create = false);
  static HValue GetUserMobileMail(HObject* user);
  // The first user with exactly that account name; null when there is none. kErrorObjectMissing for
  // an empty name.
  static HTarget* FindUserByMobileAccount(const HString& name);

  // Whether the user may not use phones. Nobody may who has no settings.
  static bool IsUserForbidden(uint32_t user_id);
  // Replaces the list of the users who may not; unknown ids are left out.
  static void SetForbiddenUsers(const std::vector<uint32_t>& user_ids);

  // What a form says about a user's account on phones.
  struct Account {
    HString name = {};
    HString mail = {};
    HString mail_retype = {};
    HString password = {};
    HString password_retype = {};
    bool forbid = false;
    // Whoever manages the accounts of others need not know the present password, which otherwise is
    // the request's argument "Current".
    bool skip_current = false;
  };
  // True when the name changed. kErrorPhoneAccountTaken when another user has the name,
  // kErrorMailsDiffer when the addresses differ; for passwords see HGeneralSystem::ChangePassword.
  static bool SetMobileAccount(uint32_t user_id, const Account& account);

  // The address that phones reach the program at; what follows a "?" or "&" is cut off.
  // kErrorWrongAccessAddress for one that does not lead to the program.
  static void SetAccessURL(const HString& url);

  // The following answer false when something is missing, or raise that when asked to.
  // kErrorNoAccessAddress without an access address, kErrorNoPhoneAccount for a user without an
  // account.
  static bool GetMobileBaseURL(HString& url, bool raise = false);
  // The address that fills in the user's account name on the log-in page.
  static bool GetLoginURL(HObject* user, HString& url, bool raise = false);
  // What that address tells about the user.
  static bool GetLoginAccountParameter(HObject* user, HString& parameter);

  // The settings file of the client application for the user with that log-in id. False when the
  // request does not tell where this server is.
  static bool BuildClientSettings(const HString& login_id, HString& file);
};
