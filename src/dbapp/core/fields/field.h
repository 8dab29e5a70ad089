#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "dbapp/core/fields/field_type.h"
#include "dbapp/core/fields/type_names.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"

class HDBFieldRelation;
class HDBIndexMap;
class HDBRecord;

// The definition of a field. Records keep their values under its object id. Besides "Type", "Name"
// and "Comment" it holds the settings of its type, which field_settings.h tells.
class HDBField : public HTarget {
 public:
  static constexpr char kClassName[] = "DBField";
  static constexpr char kType[] = "Type";
  static constexpr char kSort[] = "Sort";              // users may sort by it
  static constexpr char kValidIndex[] = "ValidIndex";  // its index was built, for whatever reason
  static constexpr char kIndex[] = "Index";
  static constexpr char kOptions[] = "Options";  // the choices, as a list of texts
  static constexpr char kUsers[] = "UIDs";       // the users and groups that a User field offers
  static constexpr char kRelatedField[] = "RFID";
  static constexpr char kLookupRelation[] = "LookupRelation";
  // The relation to the process management that uses it (schema/tasks).
  static constexpr char kTaskRoot[] = "TaskRoot";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }

  // Pages also read "EnableRead" and "EnableWrite", 1 or 0, and what the type is like: "ShownAs",
  // "EnteredAs" and "OrderedBy" (field_type.h),
  HValue GetProperty(const char* name) override;
  // and the children "ChangableTypes", a list of names, and "LookupField".
  HObject* GetObject(const char* name) override;
  void PutProperty(const char* name, const HValue& value) override;
  void RemoveProperty(const char* name) override;

  HDBFieldType GetTypeCode();
  bool IsChangeableTo(std::string_view type_name);
  bool IsNecessary();
  bool IsNotDuplicate();
  bool IsUsedByTasks() { return GetRelation(kTaskRoot); }
  int32_t GetDecimals() { return GetProperty("Decimal").GetLong(); }

  // The relation through which it takes its values from another library, or null.
  HDBFieldRelation* GetLookupRelation();
  // The field that it shows there; null also when the visitor cannot follow the relation.
  HDBField* GetLookupSourceField();

  // The pieces of "Ext" between its ";", empty ones too.
  std::vector<HString> GetAllowedExtensions();
  // kErrorExtensionNotAllowed unless the name has one of them, or there are none.
  void CheckExtension(const HString& file_name);

  // Whether it keeps an index, which whoever changes a value must then keep in step.
  bool HasSortIndex();
  HDBIndexMap* FindIndex();
  // Enter a new record with its value, move one from the value that it had, and take one out. These
  // and the next two raise kErrorObjectMissing without an index.
  void UpdateIndex(HDBRecord& record);
  void UpdateIndexFrom(HDBRecord& record, const HValue& old_value);
  void RemoveFromIndex(HDBRecord& record);

  // For a field whose values must be unique, once the record's value is in the index:
  // kErrorDuplicateValue, with the argument "DuplicateField", when another record has it too. Empty
  // values never count.
  void CheckNotDuplicate(HDBRecord& record);
  // The same for all records. Unless the field is to be named to the user, the error is
  // kErrorExistingDuplicates, and kErrorDuplicateRunningNumbers for running numbers.
  enum class Report { kCodeOnly, kNameField };
  void CheckIndexDuplicates(Report report);

 private:
  HObject* ListChangeableTypes();

  HDBFieldType type_ = HDBFieldType::kUnknown;
  std::optional<HDBFieldTypeNames> changeable_types_;
};

// The fields of a library, in the order in which forms show and calculations use them.
class HDBFields : public HContainerList {
 public:
  static constexpr char kClassName[] = "DBFields";

  using HContainerList::HContainerList;
  const char* GetClassName() const override { return kClassName; }
};

// Null when the library has no such field.
HDBField* FindLibraryField(HTarget& root, uint32_t field);

// HDBField::CheckIndexDuplicates, naming the field, for each of these ids that is one.
void CheckFieldsIndexDuplicates(uint32_t library, std::span<const uint32_t> fields);

// Whether a User field offers the user, by himself or through a group; the second goes by his name.
bool FieldUsersContain(HDBField& field, HTarget& user);
bool FieldUsersContainName(HDBField& field, const HString& name);

// The years that a date's input offers, from the settings "StartYear" and "EndYear": unless they
// are numbers, from 2000 to seven years from now.
int32_t DateFieldStartYear(const HValue& setting);
int32_t DateFieldEndYear(const HValue& setting);

// The id in a key such as "F12"; 0 for any other text.
uint32_t ParseFieldKey(std::string_view key);
// What is shown in the place of a hidden text.
const char* GetMaskText(std::string_view text);

namespace dbapp {

inline constexpr char kFieldsKey[] = "Fields";

HDBFields& GetOrCreateFields(HTarget& root);
// kErrorObjectMissing when the library has no such field.
HDBField& GetField(HTarget& root, uint32_t field);
// All fields in their order, and those of some types.
std::vector<HDBField*> ListFields(HTarget& root);
std::vector<HDBField*> ListFields(HTarget& root, FieldTypes types);
std::vector<uint32_t> ListFieldIds(HTarget& root, FieldTypes types);

}  // namespace dbapp
