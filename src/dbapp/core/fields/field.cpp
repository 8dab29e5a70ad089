/*
 * Answers what a field is and may do, from its stored settings, and guards the values that records
 * keep under its id. Some properties and children are worked out when read, and the rest go to
 * HTarget. The type is kept as a code in type_, which every change of "Type" through this class
 * resets. For unique values the order matters: the index takes the record's value first, and
 * CheckNotDuplicate then looks for a second entry. The free functions find and list the fields of
 * a library on top of this.
 */
#include "dbapp/core/fields/field.h"

#include <algorithm>

#include "dbapp/core/access/rights.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/indexes/field_index.h"
#include "dbapp/core/indexes/index_map.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record.h"
#include "foundation/files/image_file.h"
#include "server/arguments.h"
#include "server/stored.h"
#include "server/system.h"

using namespace dbapp;

namespace {

constexpr int32_t kFirstYear = 2000;
constexpr int32_t kYearsAhead = 7;

bool IsTypeKey(const char* name) { return name && IsSameName(name, HDBField::kType); }

// A TimeCalc field has the order of what it calculates.
HDBFieldType GetTypeOfOrder(HDBField& field) {
  const HDBFieldType type = field.GetTypeCode();
  return type == HDBFieldType::kTimeCalc ? GetTimeCalcValueKindOf(field) : type;
}

void NameDuplicateField(HDBField& field) {
  // The exception carries only an error code, so the field is left in the request's arguments, and
  // this has to run before the throw.
  HCGIArgs& arguments = HCGIArgs::GetInstance();
  arguments.SetValue("DuplicateField", field.GetProperty("Name"));
  arguments.SetValue("DuplicateFieldID", field.GetOID());
}

}  // namespace

HValue HDBField::GetProperty(const char* name) {
  // These names are found before the stored properties, so a value stored under one of them would
  // never be read back here.
  static constexpr Named<HValue (*)(HDBField&)> kProperties[] = {
      {"EnableRead", [](HDBField& field) { return HValue(IsPartReadable(field) ? 1 : 0); }},
      {"EnableWrite", [](HDBField& field) { return HValue(IsPartWritable(field) ? 1 : 0); }},
      {"ShownAs", [](HDBField& field) { return HValue(GetShownName(field.GetTypeCode())); }},
      {"EnteredAs", [](HDBField& field) { return HValue(GetEnteredName(field.GetTypeCode())); }},
      {"OrderedBy", [](HDBField& field) { return HValue(GetOrderName(GetTypeOfOrder(field))); }},
  };
  if (const auto* get = FindNamed(kProperties, name)) return (*get)(*this);
  return HTarget::GetProperty(name);
}

HObject* HDBField::GetObject(const char* name) {
  static constexpr Named<HObject* (*)(HDBField&)> kChildren[] = {
      {"ChangableTypes", [](HDBField& field) { return field.ListChangeableTypes(); }},
      {"LookupField", [](HDBField& field) -> HObject* { return field.GetLookupSourceField(); }},
  };
  if (const auto* get = FindNamed(kChildren, name)) return (*get)(*this);
  return HTarget::GetObject(name);
}

void HDBField::PutProperty(const char* name, const HValue& value) {
  if (IsTypeKey(name)) {
    // Writing the same type again ends here, without a write and with the cached code intact.
    if (value == HTarget::GetProperty(kType)) return;
    // Forgets the code, so that the next GetTypeCode reads the new text.
    type_ = HDBFieldType::kUnknown;
  }
  HTarget::PutProperty(name, value);
}

void HDBField::RemoveProperty(const char* name) {
  if (IsTypeKey(name)) type_ = HDBFieldType::kUnknown;
  HTarget::RemoveProperty(name);
}

HDBFieldType HDBField::GetTypeCode() {
  // Read on first use. A text that maps to kUnknown is not remembered and is looked up again on
  // each call.
  if (type_ == HDBFieldType::kUnknown) type_ = GetFieldTypeCode(GetProperty(kType).GetString());
  return type_;
}

bool HDBField::IsChangeableTo(std::string_view type_name) {
  const HDBFieldType type = GetFieldTypeCode(type_name);
  // The text must also equal the name that its code maps back to, so another spelling is refused
  // even if GetFieldTypeCode takes it.
  return MayChangeType(GetTypeCode(), type) && type_name == GetFieldTypeName(type);
}

// The field owns the list, and each call destroys the previous one and builds it anew, so a
// pointer from an earlier call must not be used further.
HObject* HDBField::ListChangeableTypes() { return &changeable_types_.emplace(GetTypeCode()); }

bool HDBField::IsNecessary() { return HasFlag(*this, "Necessary"); }

bool HDBField::IsNotDuplicate() {
  return HasFlag(*this, "NotDuplicate") || HasFlag(*this, "NotDuplicateInternal");
}

HDBFieldRelation* HDBField::GetLookupRelation() {
  return dynamic_cast<HDBFieldRelation*>(GetRelation(kLookupRelation));
}

HDBField* HDBField::GetLookupSourceField() {
  HDBFieldRelation* relation = GetLookupRelation();
  if (!relation || !relation->IsUsable()) return nullptr;
  // IsUsable has already required a root, which is why it is dereferenced without a test.
  return FindLibraryField(*relation->GetRelatedRoot(), GetProperty(kRelatedField).GetDWord());
}

std::vector<HString> HDBField::GetAllowedExtensions() {
  const HString setting = GetProperty("Ext").GetString();
  std::vector<HString> extensions;
  // The pieces are views into setting, which must therefore outlive the loop. "jpg;;png" gives
  // "jpg", an empty piece and "png", while "jpg;" gives only "jpg", as nothing is left after the
  // separator.
  for (std::string_view rest = setting.View(); !rest.empty();) {
    const std::string_view piece = rest.substr(0, rest.find(';'));
    extensions.emplace_back(piece);
    // The last piece has no separator behind it, and removing more than is left would be
    // undefined.
    rest.remove_prefix(std::min(piece.size() + 1, rest.size()));
  }
  return extensions;
}

void HDBField::CheckExtension(const HString& file_name) {
  const std::vector<HString> allowed = GetAllowedExtensions();
  if (allowed.empty()) return;
  HString extension;
  // Holds extension by reference, since GetFileExtension fills it only in the condition below. A
  // name without an extension is refused even if the list has an empty piece.
  const auto is_same = [&](const HString& each) { return IsSameName(each, extension); };
  if (!GetFileExtension(file_name, extension) || extension.IsEmpty() ||
      std::ranges::none_of(allowed, is_same)) {
    throw HQXException(kErrorExtensionNotAllowed);
  }
}

bool HDBField::HasSortIndex() {
  return GetTypeCode() != HDBFieldType::kCurTimeCalc && DBGetSortIndex(*this);
}

HDBIndexMap* HDBField::FindIndex() { return FindChild<HDBIndexMap>(*this, kIndex); }

void HDBField::UpdateIndex(HDBRecord& record) {
  // kNewEntry stands in the place of the old value, as the record has no entry yet that would have
  // to go.
  UpdateFieldIndex(Require(GetLibraryRootOf(*this)), *this, record, kNewEntry);
}

void HDBField::UpdateIndexFrom(HDBRecord& record, const HValue& old_value) {
  UpdateFieldIndex(Require(GetLibraryRootOf(*this)), *this, record, old_value);
}

void HDBField::RemoveFromIndex(HDBRecord& record) {
  // Looks the entry up by the value that the record has now, so call this before that value is
  // changed or removed.
  Require(FindIndex()).Remove(record.GetValueAt(GetOID()), record.GetOID());
}

void HDBField::CheckNotDuplicate(HDBRecord& record) {
  const HValue value = record.GetValueAt(GetOID());
  // The record's own entry is in the index already, so only several entries are a conflict. The
  // index is required last: a field without the rule, or an empty value, raises nothing when there
  // is no index.
  if (!IsNotDuplicate() || value.IsEmpty() || !Require(FindIndex()).HasSeveral(value)) return;
  NameDuplicateField(*this);
  throw HQXException(kErrorDuplicateValue);
}

void HDBField::CheckIndexDuplicates(Report report) {
  if (!IsNotDuplicate() || !Require(FindIndex()).HasDuplicates()) return;
  if (report == Report::kNameField) {
    NameDuplicateField(*this);
    throw HQXException(kErrorDuplicateValue);
  }
  const bool is_numbering = GetTypeCode() == HDBFieldType::kNumbering;
  throw HQXException(is_numbering ? kErrorDuplicateRunningNumbers : kErrorExistingDuplicates);
}

HDBField* FindLibraryField(HTarget& root, uint32_t field) {
  return FindMember<HDBField>(root.GetObject(kFieldsKey), field);
}

void CheckFieldsIndexDuplicates(uint32_t library, std::span<const uint32_t> fields) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  for (const uint32_t id : fields) {
    HDBField* field = FindLibraryField(root, id);
    // Ids without a field are passed over, and the first field with duplicates ends the loop by
    // its exception.
    if (field) field->CheckIndexDuplicates(HDBField::Report::kNameField);
  }
}

bool FieldUsersContain(HDBField& field, HTarget& user) {
  const std::vector<uint32_t> offered = ListIds(field.GetObject(HDBField::kUsers));
  HCollection* groups = AsCollection(user.GetRelation("Groups"));
  return std::ranges::any_of(offered, [&](uint32_t id) {
    // A user without groups can still match by his own id.
    return id == user.GetOID() || (groups && groups->ContainsOID(id));
  });
}

bool FieldUsersContainName(HDBField& field, const HString& name) {
  return std::ranges::any_of(
      ListUsersOf(ListIds(field.GetObject(HDBField::kUsers))),
      [&](HTarget* user) { return IsSameName(user->GetProperty("Name").GetString(), name); });
}

int32_t DateFieldStartYear(const HValue& setting) {
  // Only a value of the type long counts, so a year kept as text gives 2000 as well.
  return setting.GetType() == HValue::kLong ? setting.GetLong() : kFirstYear;
}

int32_t DateFieldEndYear(const HValue& setting) {
  if (setting.GetType() == HValue::kLong) return setting.GetLong();
  // A request in 2024 gives 2031. The lower bound keeps the default end from falling before the
  // default start if the clock is far behind.
  return std::max(GetCurrentSystem().GetRequestDate().year + kYearsAhead, kFirstYear);
}

uint32_t ParseFieldKey(std::string_view key) {
  // The "F" must be a capital: "F12" gives 12, "f12" gives 0.
  return key.starts_with('F') ? HValue(key.substr(1)).GetDWord() : 0;
}

const char* GetMaskText(std::string_view text) {
  // The mask follows the parity of the first byte: "A" is 65 and gives asterisks, "B" is 66 and
  // gives dashes. The comparison is with 0 because an odd negative char leaves -1.
  return text.empty() || text[0] % 2 != 0 ? "***************" : "---------------";
}

HDBFields& dbapp::GetOrCreateFields(HTarget& root) {
  return GetOrCreateChild<HDBFields>(root, kFieldsKey);
}

HDBField& dbapp::GetField(HTarget& root, uint32_t field) {
  return Require(FindLibraryField(root, field));
}

std::vector<HDBField*> dbapp::ListFields(HTarget& root) {
  return ListMembers<HDBField>(root.GetObject(kFieldsKey));
}

std::vector<HDBField*> dbapp::ListFields(HTarget& root, FieldTypes types) {
  std::vector<HDBField*> fields = ListFields(root);
  // Erasing keeps the order of the remaining fields, which calculations and forms go by.
  std::erase_if(fields, [types](HDBField* field) { return !types.Has(field->GetTypeCode()); });
  return fields;
}

std::vector<uint32_t> dbapp::ListFieldIds(HTarget& root, FieldTypes types) {
  std::vector<uint32_t> ids;
  for (HDBField* field : ListFields(root, types)) ids.push_back(field->GetOID());
  return ids;
}
