/*
 * Keeps a user's choice of list columns and remembered page arguments, and turns the numbered
 * fields of a form into stored search conditions. The present search and the saved queries both
 * pass through SetSearchConditions, which empties the old list and has AddCondition build one
 * condition for each place. ToOperand then gives the sent text the type that its field and
 * operator call for, or raises kErrorBadCondition. Columns and arguments lie in the user's
 * personal store, saved queries under the common root. The last two functions prepare the
 * HDetailedSearchQuery instance instead of a stored object.
 */
#include "apps/reports/searches.h"

#include <algorithm>

#include "apps/reports/form.h"
#include "apps/reports/row_sets.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"
#include "foundation/values/search_condition.h"
#include "objectdb/search/detailed_search.h"
#include "server/input.h"
#include "system/data_system.h"

using namespace reports;

namespace {

constexpr char kQueries[] = "Queries";
constexpr const char* kColumns[] = {"Company", "Partner", "SetDate",  "Time",  "Member",
                                    "Creator", "CTime",   "Modifier", "MTime", "Comment"};

// Turns an absent choice into a real 0, which overwrites the value of a column that was chosen
// earlier.
HValue OrZero(const HValue& choice) { return choice.IsEmpty() ? HValue(0) : choice; }

HValue ToDate(const HString& text) {
  HDate date;
  if (!ParseSlashDate(text, date)) throw HQXException(kErrorBadCondition);
  return date;
}

HValue ToTimeStampOrDate(const HString& text) {
  HDateTime moment;
  int32_t seconds = 0;
  // A text with date and time becomes a time stamp. One that does not parse as such is tried as a
  // plain date, and ToDate raises the error if that fails as well.
  if (!ParseDateTimeText(text, moment)) return ToDate(text);
  // A moment can parse and still not be expressible in these seconds; it is refused, not cut off.
  if (!HTimeStamp::SetDateTime(seconds, moment)) throw HQXException(kErrorBadCondition);
  return HValue::TimeStamp(seconds);
}

HValue ToNumber(const HString& text) {
  const HValue number = ParseNumericValue(text);
  // A result that is still a string, or is empty, means that the text was no number.
  if (number.GetType() == HValue::kString || number.IsEmpty()) {
    throw HQXException(kErrorBadCondition);
  }
  return number;
}

// What the operator compares the field with.
HValue ToOperand(const HString& field, int32_t operation, const HValue& sent) {
  constexpr Named<HValue (*)(const HString&)> kMoments[] = {
      {kDate, ToDate}, {kCreation.time, ToTimeStampOrDate}, {kLastChange.time, ToTimeStampOrDate}};
  // The tests rely on the order of the operators in the enum. Outside kContains to kAtMost the
  // value stays as it was sent, and from kGreater on it must be a number, whatever the field.
  // Below that, a field in kMoments is converted from kEquals on: kDate with kEquals goes through
  // ToDate, while kDate with kContains keeps its text.
  if (operation < HSearchCondition::kContains || operation > HSearchCondition::kAtMost) return sent;
  if (operation >= HSearchCondition::kGreater) return ToNumber(sent.GetString());
  const auto* convert = FindNamed(kMoments, field.GetText());
  const bool is_moment = convert && operation >= HSearchCondition::kEquals;
  return is_moment ? (*convert)(sent.GetString()) : sent.GetString();
}

void AddCondition(HObject& search, int32_t place, const HProperties& form) {
  // Builds the numbered name, so place 2 reads "IID2", "Expr2" and "Text2".
  const auto sent = [&](const char* name) {
    return form.GetValue(HString::Formatted("%s%ld", name, place));
  };
  HObject& condition = AddMember(GetOrCreateList(search, kConditions));
  condition.SetProperty(kConditionField, sent(kConditionField));
  condition.SetProperty(kConditionOperator, sent(kConditionOperator));
  condition.SetProperty(kConditionOperand,
                        ToOperand(sent(kConditionField).GetString(),
                                  sent(kConditionOperator).GetLong(), sent(kConditionOperand)));
}

}  // namespace

namespace HReportLogic {

HRecord& GetPersonalView() { return GetOrCreateChild<HRecord>(GetPersonalReport(), "View"); }

void SetPersonalView(const HProperties& form) {
  HRecord& view = GetPersonalView();
  for (const char* column : kColumns) SetViewValue(view, column, form);
  for (const FormItem& item : ListAllItems()) {
    // The view keeps a form item under its id, and the form is asked for the same number, so
    // renaming an item does not disturb the choice.
    view.SetValueAt(item.id, OrZero(form.GetValueByNumber(item.id)));
  }
}

void SetViewValue(HObject& view, const char* name, const HProperties& form) {
  view.SetProperty(name, OrZero(form.GetValue(name)));
}

HTarget& GetPersonalArguments() { return GetOrCreateChild(GetPersonalReport(), "Argument"); }

HValue GetPersonalArg(const HString& name) {
  return GetPersonalArguments().GetProperty(name.GetText());
}

void SetPersonalArg(const HString& name, const HValue& value) {
  if (!IsBlankText(name)) GetPersonalArguments().SetProperty(name.GetText(), value);
}

void ClearPersonalArgs() { GetPersonalArguments().RemoveAllProperties(); }

void SetSearchConditions(HObject& search, const SearchRule& rule, const HProperties& form) {
  search.SetPropertyLong(kAnySuffices, rule.any_suffices);
  // Places start at 0 for each form, so conditions left from an earlier search would otherwise
  // join the new ones.
  GetOrCreateChild<HContainerList>(search, kConditions).RemoveAll();
  // The count comes from outside, and each condition is a stored object.
  const int32_t count = std::min(rule.count, form.GetCount());
  // With a rule.count of 1000000 and a form that counts 12 values the loop runs 12 times. A count
  // of zero or less adds nothing and leaves the search without conditions.
  for (int32_t place = 0; place < count; ++place) AddCondition(search, place, form);
}

HTarget& GetSearchObject(const HProperties& form) {
  HTarget* draft =
      form.GetValue("SSID").IsEmpty() ? nullptr : HQXDataSystem::GetInstance().GetRequestDraft();
  // Even with "SSID" the search lies in the personal store when the request has no draft.
  return GetOrCreateChild(draft ? *draft : GetPersonalReport(), "Search");
}

void SetSearchCondition(const SearchRule& rule, const HProperties& form) {
  SetSearchConditions(GetSearchObject(form), rule, form);
}

HContainerList& GetQueries() { return GetOrCreateChild<HContainerList>(GetRoot(), kQueries); }

void SetQuery(HObject& query, const SavedSearch& search, const HProperties& form) {
  // Checked first, so that a blank name leaves the query's name, conditions and users untouched.
  RequireNonBlankText(search.name);
  query.SetProperty(kName, search.name);
  SetSearchConditions(query, search.rule, form);
  // An unlimited query gets an empty list, so that users of an earlier limit do not linger.
  IdList(query, "Users")
      .Assign(search.is_limited ? ListFormIds(form, "Member") : std::vector<uint32_t>());
  query.SetProperty("Limited", TrueOrEmpty(search.is_limited));
}

uint32_t AddQuery(const SavedSearch& search, const HProperties& form) {
  HObject& query = AddMember(GetOrCreateList(GetRoot(), kQueries));
  Stamp::Now().Write(query, kCreation);
  // Filling goes through ModifyQuery, so a new query has a stamp of its last change from the
  // start.
  ModifyQuery(query.GetOID(), search, form);
  return query.GetOID();
}

void ModifyQuery(uint32_t query_id, const SavedSearch& search, const HProperties& form) {
  // Throws for an unknown id before anything is stamped or changed.
  HObject& query = Require(GetQueries().GetByOID(query_id));
  Stamp::Now().Write(query, kLastChange);
  SetQuery(query, search, form);
}

void RemoveQuery(uint32_t query_id) { GetQueries().RemoveByOID(query_id); }

HDetailedSearchQuery& GetReportSearchQuery() {
  HDetailedSearchQuery& query = HDetailedSearchQuery::GetInstance();
  // The instance is shared, so conditions of an earlier search must go. A reference from an
  // earlier call names the same query and loses its conditions too.
  AsCollection(query.GetObject(kConditions))->RemoveAll();
  return query;
}

HDetailedSearchQuery& MakeUserSearch(uint32_t user_id) {
  HDetailedSearchCondition condition;
  condition.SetProperty(kConditionField, kUserId);
  condition.SetPropertyLong(kConditionOperator, HSearchCondition::kEquals);
  condition.SetProperty(kConditionOperand, user_id);
  // Fetched through GetReportSearchQuery, which empties the list, so the author is the only
  // condition.
  HDetailedSearchQuery& query = GetReportSearchQuery();
  AsCollection(query.GetObject(kConditions))->Add(&condition);
  return query;
}

}  // namespace HReportLogic
