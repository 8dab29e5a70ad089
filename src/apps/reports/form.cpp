/*
 * Stores the settings of the one form that reports share, and lists its items for the code that
 * copies answers. SetFormItem looks the type up in kItemTypes and stores the settings which that
 * type has; AddFormItem and ModifyFormItem both go through it. The lists are copies made from the
 * stored form, so a later change does not show in a list already taken. An item's id is the key of
 * its answer in a report.
 */
#include "apps/reports/form.h"

#include "apps/reports/answers.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"

using namespace reports;

namespace {

constexpr char kItems[] = "Items";
constexpr char kType[] = "Type";
constexpr char kDisable[] = "Disable";
constexpr char kNecessary[] = "Necessary";
constexpr char kDefault[] = "Default";
constexpr char kMenu[] = "Menu";
constexpr char kFileType[] = "File";

// The settings that an item of one type has.
struct ItemType {
  bool has_default = false;
  bool may_be_necessary = false;
  bool has_size = false;
  bool has_menu = false;
};

// A setting left out here is neither checked nor stored: "Necessary" sent for a "Check" item is
// dropped without an error.
constexpr Named<ItemType> kItemTypes[] = {
    {"String", {.has_default = true, .may_be_necessary = true}},
    {"Text", {.has_default = true, .may_be_necessary = true, .has_size = true}},
    {"Select", {.may_be_necessary = true, .has_menu = true}},
    {"Check", {.has_default = true}},
    {kFileType, {}},
};

bool IsFileItem(HObject& item) {
  const HString type = item.GetProperty(kType).GetString();
  return IsSameName(type.View(), kFileType);
}

void SetSize(HObject& item, const HProperties& fields) {
  for (const char* key : {"Cols", "Rows"}) {
    if (fields.GetValue(key).GetLong() <= 0) throw HServerException(kErrorBadValue);
    item.SetProperty(key, fields.GetValue(key));
  }
}

void SetMenu(HObject& item, const HValue& lines) {
  HValues& menu = GetOrCreateChild<HValues>(item, kMenu);
  SetListFromLinesValue(menu, lines);
  if (menu.IsEmpty()) throw HServerException(kErrorBlankText);
}

}  // namespace

namespace reports {

ItemUse GetBuiltInUse(const char* name) {
  HObject* item = HReportLogic::GetReportForm().GetObject(name);
  if (!item) return ItemUse::kOptional;
  // Tested before "Necessary", so a disabled item is not demanded even if both flags are stored.
  if (HasFlag(*item, kDisable)) return ItemUse::kDisabled;
  return HasFlag(*item, kNecessary) ? ItemUse::kNecessary : ItemUse::kOptional;
}

// "Disable" is read as a number here, since SetFormItem stores a plain 0 for an enabled item.
FormItems ListAllItems() {
  FormItems items;
  for (HObject* item : ListMembers(HReportLogic::GetReportForm().GetObject(kItems))) {
    items.push_back({.id = item->GetOID(),
                     .is_file = IsFileItem(*item),
                     .is_enabled = item->GetProperty(kDisable).GetLong() == 0,
                     .is_necessary = HasFlag(*item, kNecessary),
                     .default_answer = item->GetProperty(kDefault)});
  }
  return items;
}

FormItems ListEnabledItems() {
  FormItems items = ListAllItems();
  std::erase_if(items, [](const FormItem& item) { return !item.is_enabled; });
  return items;
}

FormItems ListItemsOf(HRecord& report) {
  FormItems items = ListAllItems();
  // With items 3 and 4 disabled and an answer to 4 alone, 4 stays in the list and 3 goes.
  std::erase_if(items, [&](const FormItem& item) {
    return !item.is_enabled && report.GetValueAt(item.id).IsEmpty();
  });
  return items;
}

// For a disabled item nothing is copied, so what the target already holds stays: editing an old
// report keeps its partner after that item was disabled.
void CopyBuiltInAnswers(HObject& from, HObject& to) {
  if (IsBuiltInEnabled(kPartnerItem)) CopyProperties(to, from, {kPartner});
  if (IsBuiltInEnabled(kTimeItem)) CopyProperties(to, from, {kStartTime, kEndTime});
}

}  // namespace reports

namespace HReportLogic {

HTarget& GetReportForm() { return GetOrCreateChild(GetRoot(), "Form"); }

HContainerList& GetFormItems() { return GetOrCreateChild<HContainerList>(GetReportForm(), kItems); }

void SetFormBuiltInItem(const char* name, ItemUse use) {
  HTarget& item = GetOrCreateChild(GetReportForm(), name);
  // Both flags are written each time, so that a change from necessary to disabled leaves no old
  // flag behind.
  item.SetProperty(kDisable, TrueOrEmpty(use == ItemUse::kDisabled));
  item.SetProperty(kNecessary, TrueOrEmpty(use == ItemUse::kNecessary));
}

// The type is a parameter of its own because an edit passes the stored one, whatever the fields
// say. Name and type are checked before the first write.
void SetFormItem(HObject& item, const HString& type, const HProperties& fields) {
  if (fields.GetValue(kName).IsEmpty()) throw HServerException(kErrorBlankText);
  const ItemType* settings = FindNamed(kItemTypes, type.GetText());
  if (!settings) throw HQXException(kErrorUnknownItemType);
  item.SetProperty(kName, fields.GetValue(kName));
  if (settings->has_default) item.SetProperty(kDefault, fields.GetValue(kDefault));
  if (settings->may_be_necessary) item.SetProperty(kNecessary, fields.GetValue(kNecessary));
  if (settings->has_size) SetSize(item, fields);
  if (settings->has_menu) SetMenu(item, fields.GetValue(kMenu));
  item.SetProperty(kType, type);
  // Any number but 0 becomes 1.
  item.SetPropertyLong(kDisable, fields.GetValue(kDisable).GetLong() != 0);
}

uint32_t AddFormItem(const HProperties& fields) {
  HObject& item = AddMember(GetOrCreateList(GetReportForm(), kItems));
  SetFormItem(item, fields.GetValue(kType).GetString(), fields);
  return item.GetOID();
}

void ModifyFormItem(uint32_t item_id, const HProperties& fields) {
  HObject& item = Require(GetFormItems().GetByOID(item_id));
  SetFormItem(item, item.GetProperty(kType).GetString(), fields);
}

void RemoveFormItem(uint32_t item_id) {
  HObject* item = GetFormItems().GetByOID(item_id);
  if (!item) return;
  // Done before the item goes, as its type tells whether there are files to remove from the
  // reports.
  if (IsFileItem(*item)) {
    VisitReports([=](HReport& report) { Answers::OfReport(report).Remove(item_id); });
  }
  GetFormItems().Remove(item);
}

}  // namespace HReportLogic
