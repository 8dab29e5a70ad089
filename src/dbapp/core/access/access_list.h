// Who may do what with a library or one of its parts.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "foundation/values/named_table.h"
#include "foundation/values/vector.h"
#include "objectdb/model/record.h"

// Rights are bits. A set of them is granted by an entry that has every one.
struct HDBRights {
  // To a library and its parts.
  static constexpr int32_t kRead = 1;
  static constexpr int32_t kWrite = 2;
  static constexpr int32_t kCreate = 4;
  static constexpr int32_t kDelete = 8;
  static constexpr int32_t kReadWrite = kRead | kWrite;  // all that fields and comments know
  static constexpr int32_t kFull = 15;

  // In the whole installation.
  static constexpr int32_t kCreateFolders = 1;
  static constexpr int32_t kCreateLibraries = 2;

  // To the advanced operations of a library.
  static constexpr int32_t kExportCsv = 1;
  static constexpr int32_t kReplace = 2;
  static constexpr int32_t kDeleteAll = 4;
  static constexpr int32_t kReLookup = 8;
  static constexpr int32_t kExportXml = 16;
  static constexpr int32_t kCopyRecords = 32;
  static constexpr int32_t kDownloadAttachments = 64;
  static constexpr int32_t kFirstAdvanced = 31;  // those that older data grants as one
  static constexpr int32_t kAllAdvanced = 127;
};

class HDBBaseAccess;

// "IDs" of an access list: the users and groups that it names.
class HDBAccessIDs : public HObject, public HVector {
 public:
  explicit HDBAccessIDs(HDBBaseAccess& list) : list_(list) {}

  HView GetInterface(HInterfaceKind kind) override;
  int32_t GetCount() const override;
  HValue GetAt(int32_t index) const override;

 private:
  HDBBaseAccess& list_;
};

// An access list: the rights of everybody ("All"), of every user, of visitors who are not logged
// in, of the creator of a record, and under their ids those of single users and groups.
//
// A conversion of older data gives ids a new meaning. A list from before that is not current: it
// names nobody until it is written anew.
class HDBBaseAccess : public HRecord {
 public:
  static constexpr char kAll[] = "All";
  static constexpr char kUser[] = "User";
  static constexpr char kGuest[] = "Guest";
  static constexpr char kCreator[] = "Creator";

  using HRecord::HRecord;

  // Pages also read "IsValid", "IsUserValid" (whether it is current) and "Count",
  HValue GetProperty(const char* name) override;
  // and the child "IDs".
  HObject* GetObject(const char* name) override;
  void PutProperty(const char* name, const HValue& value) override;
  void RemoveProperty(const char* name) override;

  int32_t GetValueCount() override { return IsCurrent() ? HRecord::GetValueCount() : 0; }
  HValue GetValueAt(uint32_t id) override;
  void RemoveAllValues() override;

  // The one decision about rights. User 0 is the visitor: a guest while nobody is logged in, and on
  // a command line nothing is denied to him. "Creator" plays no part here.
  bool IsDenied(int32_t rights, uint32_t user = 0);
  // Whether the user's own entry, or that of one of his groups, grants the rights.
  bool IsUserGranted(int32_t rights, uint32_t user);
  bool IsLoginUserGranted(int32_t rights);

  // Whether "Creator" has any right at all, and whether a valid list grants him these.
  bool HasCreatorRights() { return GetRights(kCreator) != 0; }
  bool IsCreatorGranted(int32_t rights) { return Grants(kCreator, rights) && IsValid(); }

  bool IsCurrent();
  // Whether there is anybody to whom it grants something.
  bool IsValid();

  // Gives everybody these rights, and nobody any other.
  void ResetTo(int32_t rights);

 protected:
  // For the names that tell pages whether some rights are denied to the visitor.
  HValue GetDenialOrProperty(std::span<const Named<int32_t>> denials, const char* name);

 private:
  int32_t GetRights(const char* subject) { return HRecord::GetProperty(subject).GetLong(); }
  bool Grants(const char* subject, int32_t rights) {
    return (GetRights(subject) & rights) == rights;
  }
  bool GrantsToUserOrGroup(int32_t rights, HTarget* user);
  bool NamesSomebody();
  bool GrantsAnything();
  void Forget() { is_current_.reset(), is_valid_.reset(); }

  HDBAccessIDs ids_{*this};
  std::optional<bool> is_current_;
  std::optional<bool> is_valid_;
};

// "Access" of a library's root, a folder, a field, a view, a query and the like.
class HDBAccess : public HDBBaseAccess {
 public:
  static constexpr char kClassName[] = "DBAccess";
  static constexpr char kKey[] = "Access";  // what its owner calls it

  using HDBBaseAccess::HDBBaseAccess;
  const char* GetClassName() const override { return kClassName; }
  // Unless all four rights are granted.
  bool DeniesAll(uint32_t user = 0) { return IsDenied(HDBRights::kFull, user); }
  // Pages ask "Deny" and "DenyFull" (unless all four are granted), "DenyRead", "DenyWrite",
  // "DenyCreate", "DenyDelete", "LoginDeny", "DenyCreatorRead", "DenyCreatorWrite",
  // "DenyCreatorDelete" and "IsCreatorValid".
  HValue GetProperty(const char* name) override;
};

// Who may create folders and libraries.
class HDBCreateAccess : public HDBBaseAccess {
 public:
  static constexpr char kClassName[] = "DBCreateAccess";

  using HDBBaseAccess::HDBBaseAccess;
  const char* GetClassName() const override { return kClassName; }
  // Pages ask "DenyCreateFolder" and "DenyCreateLibrary".
  HValue GetProperty(const char* name) override;
};

// Who may use the advanced operations of a library.
class HDBAdvancedAccess : public HDBBaseAccess {
 public:
  static constexpr char kClassName[] = "DBAdvancedAccess";

  using HDBBaseAccess::HDBBaseAccess;
  const char* GetClassName() const override { return kClassName; }
  // Pages ask "DenyCSVExport", "DenyReplace", "DenyDeleteAll", "DenyReLookup", "DenyXMLExport",
  // "DenyRecordCopy" and "DenyDownloadAttach".
  HValue GetProperty(const char* name) override;
};

// Who may do without a stored query, a view or a form view: search freely, see all columns, see all
// fields.
class HDBAllAccess : public HTarget {
 public:
  static constexpr char kClassName[] = "DBAllAccess";
  static constexpr char kQuery[] = "Query";
  static constexpr char kView[] = "View";
  static constexpr char kFieldLayout[] = "FieldLayout";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }

  HDBAccess* GetQueryAccess();
  HDBAccess* GetViewAccess();
  HDBAccess* GetFieldLayoutAccess();
  HDBAccess& GetOrCreateQueryAccess();
  HDBAccess& GetOrCreateViewAccess();
  HDBAccess& GetOrCreateFieldLayoutAccess();
};

// Where the lists lie. One that is of another class counts as missing; where it would be created,
// that is kErrorObjectMissing. A new list grants nothing.
HDBAccess* GetAccessChild(HObject& owner, const char* name);
HDBAccess& GetOrCreateAccessChild(HObject& owner, const char* name);
// The child "Access".
HDBAccess* GetDBAccess(HObject& owner);
HDBAccess& GetOrCreateDBAccess(HObject& owner);
HDBAccess& GetOrCreateFieldAccess(HTarget& root, uint32_t field);

// Below "System" of the store "DB"; the second pair finds that itself.
HDBCreateAccess* GetCreateAccess(HObject& settings);
HDBCreateAccess& GetOrCreateCreateAccess(HObject& settings);
HDBCreateAccess* GetDBCreateAccess();
HDBCreateAccess& GetOrCreateDBCreateAccess();

HDBAdvancedAccess* GetAdvancedAccess(HTarget& root);
HDBAdvancedAccess* GetLibraryAdvancedAccess(uint32_t library);
// A new one grants everything to everybody. A plain list of older data is replaced by one that
// grants the operations of its time to all whom it named; any other class is
// kErrorCannotMakeObject.
HDBAdvancedAccess& GetOrCreateAdvancedAccess(HTarget& root);
HDBAdvancedAccess& GetOrCreateLibraryAdvancedAccess(uint32_t library);

HDBAllAccess* GetAllAccess(HTarget& root);
HDBAllAccess& GetOrCreateAllAccess(HTarget& root);
HDBAllAccess* GetLibraryAllAccess(uint32_t library);
HDBAllAccess& GetOrCreateLibraryAllAccess(uint32_t library);

namespace dbapp {

// "System" of the store "DB": the settings that hold for all libraries.
HTarget* FindCatalogueSettings();
HTarget& GetCatalogueSettings();

// Whether the id is that of a user or of a group.
bool IsUserOrGroup(uint32_t id);

}  // namespace dbapp
