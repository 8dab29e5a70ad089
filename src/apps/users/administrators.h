#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "foundation/text/string.h"
#include "foundation/values/vector.h"
#include "objectdb/model/object.h"

// Who administers the installation, and their common password: the text file "admin" of the data
// directory, which pages know as "QXAdmin". While it names nobody who exists, nobody is denied.
//
//   5f4dcc3b…:1556636400   the password's hash, and when it was set
//   All, User, Guest       a line each for everybody, every user, and visitors not logged in
//   12                     a line for the id of each user and group
//
// The file is read at the first question, and each answer is kept for the rest of the page. A
// missing file is an empty list; one that cannot be read, or has no byte, is HToolsException 3.
class HQXAdmin : public HObject {
 public:
  struct List {
    bool all = false;
    bool user = false;
    bool guest = false;
    std::vector<uint32_t> ids;
    HString password_hash;
    int32_t password_time_stamp = 0;
  };

  // "Deny", "IsValid" and "CheckPassword" are 1 or empty. "All", "User", "Guest" and an id are 100
  // where the list has them.
  HValue GetProperty(const char* name) override;
  // "IDs" lists the ids.
  HObject* GetObject(const char* name) override;

  // What the file says; changes to it are kept by Save.
  List& Load();
  // Replaces the file at once and whole. HToolsException 3 when that fails.
  void Save();

  bool Contains(uint32_t id);
  HString GetPasswordHash() { return Load().password_hash; }
  int32_t GetPasswordTimeStamp() { return Load().password_time_stamp; }

  // Whether the list names anybody who exists.
  bool IsValid();
  // Whether the visitor of this request is no administrator.
  bool IsDenied();
  // Whether his session has given the password, if there is one.
  bool CheckPassword();
  bool IsLoggedIn() { return !IsDenied() && CheckPassword(); }

  // Takes the request's argument "Password". kErrorNotAnAdministrator for a visitor who is denied,
  // kErrorWrongPassword for a wrong or missing password.
  void AdminLogin();
  // False when that is the password already.
  bool SetPassword(const HString& password);
  // Notes in the session that it has given this password.
  void StoreSessionAdmin(const HString& password);

 private:
  class HQXAdminIDs : public HObject, public HVector {
   public:
    explicit HQXAdminIDs(HQXAdmin& owner) : owner_(owner) {}
    HView GetInterface(HInterfaceKind kind) override;
    int32_t GetCount() const override;
    HValue GetAt(int32_t index) const override;

   private:
    HQXAdmin& owner_;
  };

  bool NamesSomebody();
  bool AdmitsVisitor();
  bool SessionKnowsPassword();

  HQXAdminIDs ids_view_{*this};
  std::optional<List> list_;
  std::optional<bool> is_valid_;
  std::optional<bool> is_denied_;
  std::optional<bool> has_password_;
};
