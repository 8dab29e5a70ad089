#include "apps/address/items.h"

#include <array>

#include "apps/address/card_records.h"
#include "apps/address/editing/card_files.h"
#include "apps/address/errors.h"
#include "apps/address/members.h"
#include "foundation/exception.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"
#include "foundation/values/vector.h"
#include "objectdb/model/collection.h"
#include "server/input.h"
#include "server/stored.h"
#include "server/system.h"

using namespace address;
using AddressLogic::ItemKind;

namespace {

constexpr char kItems[] = "Items";
constexpr char kDisable[] = "Disable";
constexpr char kNecessary[] = "Necessary";

// The child of the system object, and its child.
std::array<const char*, 2> GetOwnerPath(ItemKind kind) {
  switch (kind) {
    case ItemKind::kCompany:
      return {"Address", "Company"};
    case ItemKind::kPerson:
      return {"Address", "Person"};
    case ItemKind::kUserProfile:
      return {"Config", "UserList"};
  }
  throw HServerException(kErrorBadValue);
}

bool HasType(HObject& definition, const char* type) {
  return IsSameName(GetText(definition, "Type"), type);
}

std::vector<HTarget*> ListItems(ItemKind kind, bool of_files) {
  HObject* owner = FindItemOwner(kind);
  std::vector<HTarget*> items =
      ListMembers<HTarget>(owner ? AsCollection(owner->GetObject(kItems)) : nullptr);
  std::erase_if(items, [of_files](HTarget* item) { return HasType(*item, "File") != of_files; });
  return items;
}

// Lists that keep a layout of the cards see by this that it is stale.
void NoteChange(ItemKind kind) {
  if (kind != ItemKind::kUserProfile) StampNow(AddressLogic::GetItemOwner(kind), "ItemsVersion");
}

void StoreDefinition(ItemKind kind, HObject& item, const AddressLogic::ItemDefinition& definition) {
  RequireNonBlankText(definition.name);
  item.SetProperty("Name", definition.name);
  if (HasType(item, "Select")) {
    HVector& menu = GetOrCreateValues(item, "Menu");
    SetListFromLines(menu, definition.menu);
    if (menu.IsEmpty()) throw HServerException(kErrorBlankText);
  }
  if (!HasType(item, "File")) item.SetProperty(kNecessary, TrueOrEmpty(definition.necessary));
  NoteChange(kind);
}

}  // namespace

namespace AddressLogic {

HTarget& GetItemOwner(ItemKind kind) {
  const auto [root, name] = GetOwnerPath(kind);
  return GetOrCreateChild(GetOrCreateChild(GetCurrentSystem(), root), name);
}

HCollection& GetItemDefinitions(ItemKind kind) {
  return GetOrCreateList(GetItemOwner(kind), kItems);
}

void SetCardField(HObject& card, const char* field, const HValue& value, HObject& owner) {
  if (IsFieldDisabled(&owner, field)) return;
  HObject* setting = owner.GetObject(field);
  if (setting && HasFlag(*setting, kNecessary)) RequireNonBlankText(value.GetString());
  card.SetProperty(field, value);
}

void SetCardItemValue(HRecord& card, HObject& definition, const HValue& value) {
  if (value.IsEmpty() && HasFlag(definition, kNecessary)) throw HServerException(kErrorBlankText);
  card.SetValueAt(definition.GetOID(), value);
}

uint32_t AddItemDefinition(ItemKind kind, const ItemDefinition& definition) {
  HTarget& item = AddMember(GetOrCreateList(GetItemOwner(kind), kItems));
  item.SetProperty("Type", definition.type);
  StoreDefinition(kind, item, definition);
  return item.GetOID();
}

void EditItemDefinition(ItemKind kind, uint32_t item_id, const ItemDefinition& definition) {
  HObject* items = GetItemOwner(kind).GetObject(kItems);
  StoreDefinition(kind, *GetCollectionOf(items, item_id, kAnyView), definition);
}

void RemoveItemDefinition(ItemKind kind, uint32_t item_id) {
  HCollection& items = GetItemDefinitions(kind);
  HObject* item = items.GetByOID(item_id);
  if (!item) return;
  if (HasType(*item, "File")) RemoveFilesOfItem(kind, item_id);
  NoteChange(kind);
  items.RemoveByOID(item_id);
}

void SetFieldSetting(ItemKind kind, const HString& field, const FieldSetting& setting) {
  if (kind == ItemKind::kUserProfile || IsBlankText(field)) throw HServerException(kErrorBadValue);
  NoteChange(kind);
  HTarget& stored = GetOrCreateChild(GetItemOwner(kind), field);
  stored.SetProperty(kDisable, TrueOrEmpty(setting.disabled));
  stored.SetProperty(kNecessary, TrueOrEmpty(setting.necessary));
  if (!IsSameName(field, kSign)) return;
  stored.SetProperty("Manual", TrueOrEmpty(!setting.numbered));
  stored.SetProperty("Order", setting.digits);
}

HTarget& GetCodeSetting() { return GetOrCreateChild(GetItemOwner(ItemKind::kCompany), kSign); }

}  // namespace AddressLogic

namespace address {

HObject* FindItemOwner(ItemKind kind) {
  const auto [root_name, name] = GetOwnerPath(kind);
  HObject* root = GetCurrentSystem().GetObject(root_name);
  return root ? root->GetObject(name) : nullptr;
}

bool IsFieldDisabled(HObject* owner, const char* field) {
  HObject* setting = owner ? owner->GetObject(field) : nullptr;
  return setting && HasFlag(*setting, kDisable);
}

bool IsFieldDisabled(ItemKind kind, const char* field) {
  return IsFieldDisabled(FindItemOwner(kind), field);
}

std::vector<HTarget*> ListFileItems(ItemKind kind) { return ListItems(kind, true); }

std::vector<HTarget*> ListValueItems(ItemKind kind) { return ListItems(kind, false); }

}  // namespace address
