#pragma once

#include <cstdint>

#include "server/system.h"
#include "system/password_hash.h"

// The system object of the groupware: the main store with its users, groups and settings; log-in,
// passwords and access.
class HGeneralSystem : public HSystem {
 public:
  // Pages also read "ProductID".
  HValue GetProperty(const char* name) override;
  // The named objects of the main store ("Users", "Groups", "Config"…) and "Login", the logged-in
  // user. The main store opens on first use.
  HObject* GetObject(const char* name) override;
  bool SetObject(const char* name, HObject* object) override;
  bool RemoveObject(const char* name) override;
  // Pages call "Access".
  HValue CallMethod(const char* name, const HArgs& arguments) override;

  StateRestorer SaveState() override;

  bool IsLoggedIn() override;
  // Kept by id and looked up each time the main store was closed meanwhile.
  HTarget* GetLoginUser() override;
  // His id, for which the main store need not be open; 0 for nobody.
  uint32_t GetLoginUserId() const { return acting_user_id_ ? acting_user_id_ : login_user_id_; }
  // Administrators do not log in on phones: always null.
  HTarget* GetLoginAdministrator() { return nullptr; }

  // The hour at which a working day begins; 4 unless set, -1 without the company's object.
  int32_t GetDayChangeHour();
  // Closes the main store in mid-request and frees its lock; it opens again on next use.
  virtual void CloseDatabase() = 0;
  // The object that holds the company's settings in the main store ("Plexon"); null without it.
  HTarget* GetMainRoot();

  // Log-in: first the forms of this request, then the session, then what phones keep.
  void InitLogin() override;
  // Handles "_Logout", "_Login" and "_Update"; false when the request carries none of them.
  bool ProcessLoginForm();
  // Logs in from the session; never raises for a key that does not fit.
  bool AutoLogin();
  // Logs in without a password, for a user who is known otherwise. False for an unknown user, one
  // without a password or one who is not allowed.
  bool LoginByUserId(uint32_t user_id);
  // Makes the log-in key and the session. kErrorNobodyLoggedIn when nobody is logged in,
  // kErrorInternal without a key.
  void StartLoginSession(const HString& password, bool is_hash, bool keep_session);
  // Once per request: the head lines that tell the front server who is logged in.
  void WriteLoginStateHeaders();

  // The rules of phones override these.
  virtual uint32_t GetLoginFormUserID() = 0;
  virtual void CheckLoginFormPassword(HTarget& user);
  virtual void OnLoginFormAccepted(HTarget&) {}
  // Raises the error of a user who may not log in here, before any session, token or cookie.
  virtual void CheckLoginAllowed(HTarget&) {}
  virtual void OnLoginFormDone(bool) {}
  virtual bool OnAutoLoginMissing() { return false; }
  virtual void OnLogout() {}
  // Id 0 logs out.
  virtual void UserLogin(uint32_t user_id, const HString& key, bool keep_session);
  virtual void OnDeleteUser(HTarget&) {}
  virtual void OnDeleteAllUsers() {}

  // "Login", "Admin", "Job", or a right to a record ("Read", "Write", "Create", "Delete"). Any
  // other word is kErrorInternal, so that a misspelt check never passes.
  virtual int32_t RequireAccess(const HString& word);
  // Throws the text "Login", which shows that page, when nobody is logged in.
  virtual int32_t RequireLogin();
  // Nobody is an administrator here: always kErrorNotAnAdministrator.
  void RequireAdministrator();

  // Passwords. The hash is small hexadecimal letters; false for an empty password.
  bool HashPassword(const HString& password, HString& hash) const;
  void SetPasswordHashPolicy(const HPasswordHashPolicy& policy) { hash_policy_ = &policy; }
  const HPasswordHashPolicy& GetPasswordHashPolicy() const { return *hash_policy_; }
  virtual HString GetPasswordHash(HTarget& holder);
  virtual int32_t GetPasswordTimeStamp(HTarget& holder);
  // Stores the hash and stamps it with "now".
  virtual void SetPasswordHash(HTarget& holder, const HString& hash);
  // Raises the error of a new password that the rules refuse, before it is stored.
  virtual void CheckNewPassword(const HString&) {}
  // False when nothing is to change. kErrorBadValue for more than 64 bytes, kErrorPasswordsDiffer
  // when the two differ.
  bool PreparePasswordChange(const HString& password, const HString& retype, HString& hash) const;
  // 1 when the password changed. `current` may be null; kErrorWrongPassword when it is given and
  // wrong, and kErrorTooManyTries for a while when it has been wrong too often.
  virtual int32_t ChangePassword(HTarget& user, const HString& password, const HString& retype,
                                 const HString* current);
  // The form of a page: "Password", "Retype", "Current"; "Cancel" answers 0.
  virtual int32_t ChangePasswordForm(const HString& page);

  // A job acts for this user until the guard goes.
  class ActingUser {
   public:
    ActingUser(HGeneralSystem& system, uint32_t user_id);
    ~ActingUser();
    ActingUser(const ActingUser&) = delete;
    ActingUser& operator=(const ActingUser&) = delete;

   private:
    HGeneralSystem& system_;
    uint32_t previous_;
  };
  // Such a job's own step to the next user; 0 for the request's own user.
  void SetActingUser(uint32_t user_id);

 protected:
  // The main store, which opens on first use; kErrorCannotOpenStore when it cannot.
  virtual HDatabase& OpenMainStore() = 0;
  void SetLoginUser(uint32_t user_id);

 private:
  // The named object of the main store; null when it is missing.
  HObject* GetMainObject(const char* name);
  void LoginFromForm();
  HTarget* FindUser(uint32_t user_id);
  bool MayLogin(HTarget& user);
  void CheckCurrentPassword(HTarget& user, const HString& typed);

  uint32_t login_user_id_ = 0;
  uint32_t acting_user_id_ = 0;
  // The user of the last look-up, until the main store closes.
  HObjectPointer user_;
  bool state_headers_written_ = false;
  const HPasswordHashPolicy* hash_policy_ = &kMd5Passwords;
};

// The system object of this process as HGeneralSystem; kErrorInternal when there is none.
HGeneralSystem& GetCurrentGeneralSystem();
// The table of groups, which offers a collection view; kErrorObjectMissing when it is missing.
HObject* GetGroupsObject();
