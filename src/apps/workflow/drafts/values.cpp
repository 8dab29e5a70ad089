/*
 * Reads the values of a work's items from the request, checks them, and carries them from one work
 * to another. ReadValue chooses the fields by the item's type and stores what they hold, and
 * CheckValue then judges the stored value, so a value that it refuses is already in the item. A
 * refused field is named before the exception is thrown. While a work is composed the fields bear
 * the definition's id, but reading again and checking later use the item's own.
 */
#include "apps/workflow/drafts/values.h"

#include <algorithm>

#include "apps/workflow/drafts/attachments.h"
#include "apps/workflow/errors.h"
#include "apps/workflow/forms/items.h"
#include "apps/workflow/rights.h"
#include "apps/workflow/store.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "script/script.h"
#include "server/arguments.h"
#include "server/refused_field.h"
#include "server/sent_arguments.h"
#include "server/stored.h"
#include "server/uploads.h"
#include "system/login_user.h"

using namespace workflow;

namespace {

// The pattern takes the number once: "Path_%lu" with 12 reads "Path_12".
HValue GetField(const char* pattern, uint32_t field) {
  return GetSent(HString::Formatted(pattern, field).GetText());
}

HDate ReadDate(uint32_t field) {
  // Three blank parts are no error here but an empty date, which CheckValue refuses if it is
  // necessary. A date given in part is an error: with only a month the year is no number, which
  // gives kErrorNotANumber.
  const HValue year = GetField("%lu.year", field);
  if (year.IsEmpty() && GetField("%lu.month", field).IsEmpty() &&
      GetField("%lu.day", field).IsEmpty()) {
    return HDate();
  }
  const HString name = HString::Formatted("%lu", field);
  const HDate date = HScript::GetValue(name.GetText()).GetDate();
  if (year.GetType() == HValue::kLong && date.IsValid()) return date;
  NameRefusedField(name);
  if (year.GetType() != HValue::kLong) throw HWorkFlowException(kErrorNotANumber);
  throw HServerException(kErrorBadDate);
}

// Answers the new record's id; nothing when the form brings no file.
HValue AddSentFile(HObject& work, uint32_t field) {
  // An upload wins over draft files. Of these the highest id is the latest.
  if (HFileItem* upload = HMultiPart::GetInstance().GetFileItemByNumber(field)) {
    return WorkFlowAddAttachment(work, *upload).GetOID();
  }
  const std::vector<uint32_t> drafts = GetSentIds(HString::Formatted("Draft%lu", field).GetText());
  if (drafts.empty()) return HValue();
  return WorkFlowAddDraftFile(work, std::ranges::max(drafts)).GetOID();
}

void ReadFile(HObject& work, HObject& item, uint32_t field) {
  const HValue sent = AddSentFile(work, field);
  // Without a new file and without "FC" the item keeps the file that it has. "FC" alone empties
  // it, and a new file wins over "FC". The new record is made before the old one is removed, so a
  // failure in making it leaves the old file in place.
  if (sent.IsEmpty() && GetField("FC%lu", field).IsEmpty()) return;
  WorkFlowRemoveAttachment(work, item.GetProperty(kValue).GetDWord());
  item.SetProperty(kValue, sent);
}

void ReadValue(HObject& work, HObject& item, uint32_t field) {
  // A way has its own two values, each read only if the item records it; its kValue is left alone.
  switch (RequireType(item)) {
    case ItemType::kCalculation:
      return;
    case ItemType::kDate:
      return item.SetPropertyDate(kValue, ReadDate(field));
    case ItemType::kFile:
      return ReadFile(work, item, field);
    case ItemType::kNumber:
      return item.SetProperty(kValue, ToNumberIfOne(GetField("%lu", field)));
    case ItemType::kRouteSearch:
      if (RecordsPath(item)) item.SetProperty(kPathValue, GetField("Path_%lu", field));
      if (RecordsFare(item))
        item.SetProperty(kFareValue, ToNumberIfOne(GetField("Fare_%lu", field)));
      return;
    default:
      return item.SetProperty(kValue, GetField("%lu", field));
  }
}

// kNumbers refuses only what is no number; kAll also refuses necessary values that are missing. A
// necessary number left blank thus passes with kNumbers and gives kErrorBlankText with kAll, while
// "abc" gives kErrorNotANumber with both.
void CheckValue(HObject& item, uint32_t field, Checks checks) {
  const ItemType type = RequireType(item);
  if (checks == Checks::kNone || type == ItemType::kCalculation) return;
  const auto check = [&](const char* key, const char* field_format, bool is_number) {
    const HValue value = item.GetProperty(key);
    // A date is missing when it is not valid, as ReadDate stores an empty date for blank fields.
    const bool is_missing = type == ItemType::kDate ? !value.GetDate().IsValid() : value.IsEmpty();
    const bool is_refused_as_missing =
        is_missing && checks == Checks::kAll && HasFlag(item, "Necessary");
    const bool is_no_number = !is_missing && is_number && !IsNumber(value);
    if (!is_refused_as_missing && !is_no_number) return;
    NameRefusedField(HString::Formatted(field_format, field));
    if (is_refused_as_missing) throw HServerException(kErrorBlankText);
    throw HWorkFlowException(kErrorNotANumber);
  };
  // A way is checked under the names of its own fields, the path before the fare, so the refused
  // one of the two is named.
  if (type != ItemType::kRouteSearch) return check(kValue, "%lu", type == ItemType::kNumber);
  if (RecordsPath(item)) check(kPathValue, "Path_%lu", false);
  if (RecordsFare(item)) check(kFareValue, "Fare_%lu", true);
}

HValue GetValueIn(HObject& work, uint32_t definition_id) {
  HObject* item = WorkFlowFindByValue(AsCollection(work.GetObject(kItems)), "IID", definition_id);
  if (!item) return HValue();
  if (GetType(*item) == ItemType::kRouteSearch) {
    // The request is changed only for a way. After an item of another type, or none, both
    // arguments still hold what they held before.
    for (const char* key : {kPathValue, kFareValue}) {
      HCGIArgs::GetInstance().SetValue(key, item->GetProperty(key));
    }
  }
  return item->GetProperty(kValue);
}

}  // namespace

namespace workflow {

void ComposeItem(HObject& work, HObject& definition, Checks checks, HObject* earlier) {
  const uint32_t field = definition.GetOID();
  HObject& item = AddMember(GetOrCreateList(work, kItems));
  const ItemType type = WorkFlowCopyItem(item, definition);
  item.SetPropertyDWord("IID", field);
  if (type == ItemType::kSelect) item.SetProperty("Default", GetSent("Default"));
  ReadValue(work, item, field);

  const HValue carried = GetField("File%lu", field);
  // The earlier file is carried over only if no new one came and the user did not clear it. It is
  // copied, not moved, because the earlier work keeps its own.
  if (type == ItemType::kFile && earlier && !carried.IsEmpty() && !HasValue(item, kValue) &&
      GetField("FC%lu", field).IsEmpty()) {
    item.SetProperty(kValue, WorkFlowCopyAttachment(work, *earlier, carried.GetDWord()).GetOID());
  }
  // Comes after the carrying over, so that a carried file satisfies a necessary item.
  CheckValue(item, field, checks);
}

void CheckItemValues(HObject& work) {
  for (HObject* item : ListMembers(work.GetObject(kItems))) {
    CheckValue(*item, item->GetOID(), Checks::kAll);
  }
}

}  // namespace workflow

void WorkFlowReadItemValues(HObject& work, Checks checks) {
  for (HObject* item : ListMembers(work.GetObject(kItems))) {
    // The first refusal ends the loop: the items before it have their new values, those after it
    // still the old ones.
    ReadValue(work, *item, item->GetOID());
    CheckValue(*item, item->GetOID(), checks);
  }
}

void WorkFlowCopyWorkItem(HObject& copy, HObject& item, HObject& target, HObject& source) {
  const ItemType type = WorkFlowCopyItem(copy, item);
  CopyProperties(copy, item, {"IID"});
  if (type != ItemType::kFile) return CopyProperties(copy, item, {kValue, kPathValue, kFareValue});
  const uint32_t record_id = item.GetProperty(kValue).GetDWord();
  // The value of a file item is the id of a record in the source, so the copy needs the id that
  // the record has after the move. If the source does not hold the record, the copy stays without
  // a file.
  if (GetOrCreateList(source, kFiles).ContainsOID(record_id)) {
    copy.SetProperty(kValue, WorkFlowMoveAttachment(target, source, record_id).GetOID());
  }
}

HValue WorkFlowGetItemValue(uint32_t definition_id, uint32_t work_id) {
  RequireLoginUser();
  return GetValueIn(GetReadableWork(work_id), definition_id);
}

HValue WorkFlowGetDraftItemValue(uint32_t definition_id, uint32_t saved_id) {
  return GetValueIn(Require(FindMember(&WorkFlowGetDraftWorks(), saved_id)), definition_id);
}

bool WorkFlowIsBlank(std::string_view text) {
  constexpr std::string_view kBlanks[] = {" ", "\x81\x40"};
  if (text.empty()) return false;
  while (!text.empty()) {
    // Each blank is taken off whole, one byte or two. A space followed by the two-byte blank
    // leaves nothing and answers true; a space followed by "a" stops at the letter and answers
    // false.
    const auto blank =
        std::ranges::find_if(kBlanks, [text](auto each) { return text.starts_with(each); });
    if (blank == std::end(kBlanks)) return false;
    text.remove_prefix(blank->size());
  }
  return true;
}

int32_t WorkFlowCompareText(const HString& a, const HString& b) {
  // Empty texts come first: an empty a before a filled b gives 0 - 1 = -1, the reverse gives 1,
  // and two empty ones give 0.
  if (a.IsEmpty() || b.IsEmpty()) return b.IsEmpty() - a.IsEmpty();
  return a.CompareNoCase(b);
}
