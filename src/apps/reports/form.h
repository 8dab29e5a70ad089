#pragma once

#include <cstdint>
#include <vector>

#include "apps/reports/store.h"

// The form that all reports have. Its two built-in items can be disabled or made necessary; a
// missing one is enabled and optional. Any other item tells its "Name", its "Type" and "Disable":
//
//   String   "Default", "Necessary"
//   Text     "Default", "Necessary", "Cols", "Rows"
//   Select   "Necessary", and the list "Menu"
//   Check    "Default"
//   File     its answer is the id of an entry of the report's "Files"
namespace reports {

inline constexpr char kPartnerItem[] = "Partner";
inline constexpr char kTimeItem[] = "Time";

enum class ItemUse { kDisabled, kOptional, kNecessary };
ItemUse GetBuiltInUse(const char* name);
inline bool IsBuiltInEnabled(const char* name) { return GetBuiltInUse(name) != ItemUse::kDisabled; }

struct FormItem {
  uint32_t id = 0;
  bool is_file = false;
  bool is_enabled = true;
  bool is_necessary = false;
  HValue default_answer{};
};
using FormItems = std::vector<FormItem>;

// In the order of the form.
FormItems ListAllItems();
FormItems ListEnabledItems();
// The enabled ones, and those that were answered there before they were disabled.
FormItems ListItemsOf(HRecord& report);

// Copies "Partner" and the two times, as far as their items are enabled.
void CopyBuiltInAnswers(HObject& from, HObject& to);

}  // namespace reports

namespace HReportLogic {

HTarget& GetReportForm();
HContainerList& GetFormItems();

void SetFormBuiltInItem(const char* name, reports::ItemUse use);

// Stores the fields that the type has; "Menu" has a choice on each line. kErrorBlankText without a
// name or a choice, kErrorBadValue for a size that is not above 0; kErrorUnknownItemType for an
// unknown type.
void SetFormItem(HObject& item, const HString& type, const HProperties& fields);
// Appends an item of the "Type" in the fields, and answers its id.
uint32_t AddFormItem(const HProperties& fields);
// The type stays. kErrorObjectMissing for an unknown item.
void ModifyFormItem(uint32_t item_id, const HProperties& fields);
// The files of a "File" item go with it; other answers stay in the reports, unseen.
void RemoveFormItem(uint32_t item_id);

}  // namespace HReportLogic
