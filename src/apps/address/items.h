#pragma once

#include <cstdint>
#include <vector>

#include "foundation/values/value.h"

class HCollection;
class HRecord;
class HTarget;

// How administrators shape cards and user profiles: standard fields can be disabled or required,
// and custom items added. The id of an item's definition names its value in every card, and its
// field in every form.
namespace AddressLogic {

// Any other number is kErrorBadValue.
enum class ItemKind : int32_t { kCompany = 0, kPerson = 1, kUserProfile = 2 };

// The object that holds the settings of that kind, and its list of definitions.
HTarget& GetItemOwner(ItemKind kind);
HCollection& GetItemDefinitions(ItemKind kind);

// Stores a standard field, unless the owner has it disabled. kErrorBlankText for a blank value of a
// required one.
void SetCardField(HObject& card, const char* field, const HValue& value, HObject& owner);
// Stores the value of a custom item. kErrorBlankText for an empty value of a required one.
void SetCardItemValue(HRecord& card, HObject& definition, const HValue& value);

struct ItemDefinition {
  HString name;
  // "Select", "File" or any other word. It cannot be changed later.
  HString type = {};
  bool necessary = false;
  // The choices of a "Select", a line each.
  HString menu = {};
};

// kErrorBlankText for a blank name and for a "Select" without choices. The first answers the item's
// id; the second raises kErrorObjectMissing for an unknown one.
uint32_t AddItemDefinition(ItemKind kind, const ItemDefinition& definition);
void EditItemDefinition(ItemKind kind, uint32_t item_id, const ItemDefinition& definition);
// The files of a "File" item go with it. Values stay in the cards, where nothing reads them.
void RemoveItemDefinition(ItemKind kind, uint32_t item_id);

struct FieldSetting {
  bool disabled = false;
  bool necessary = false;
  // For the company's "Sign": codes are numbered, with that many digits (0: five), or typed.
  bool numbered = false;
  int32_t digits = 0;
};

// kErrorBadValue for a blank field and for user profiles, which have no such settings.
void SetFieldSetting(ItemKind kind, const HString& field, const FieldSetting& setting);

// The setting of the company code: "Manual", "Necessary", "Order" and "Max", the last number given.
HTarget& GetCodeSetting();

}  // namespace AddressLogic

// These only read, and take what is missing for a setting that was never made.
namespace address {

HObject* FindItemOwner(AddressLogic::ItemKind kind);
bool IsFieldDisabled(HObject* owner, const char* field);
bool IsFieldDisabled(AddressLogic::ItemKind kind, const char* field);

// The definitions in their order: those of files, and all others.
std::vector<HTarget*> ListFileItems(AddressLogic::ItemKind kind);
std::vector<HTarget*> ListValueItems(AddressLogic::ItemKind kind);

}  // namespace address
