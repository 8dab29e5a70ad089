#pragma once

#include <cstdint>

#include "apps/reports/store.h"

class HDetailedSearchQuery;

// What a user chooses about his lists, and the conditions by which reports are searched. A search
// tells "OR" and has the list "Conditions", each with "IID" (the id of an item of the form, or the
// name of a field), "Expr" (an HSearchCondition::Operator; 0 leaves it out) and "Text".
namespace HReportLogic {

// The columns of his lists: fields by name, and the form's items by id. One that the form does not
// send is stored as 0.
HRecord& GetPersonalView();
void SetPersonalView(const HProperties& form);
void SetViewValue(HObject& view, const char* name, const HProperties& form);

// Values that pages keep for the next time. A blank name is ignored.
HTarget& GetPersonalArguments();
HValue GetPersonalArg(const HString& name);
void SetPersonalArg(const HString& name, const HValue& value);
void ClearPersonalArgs();

// A form sends `count` conditions as "IID0", "Expr0", "Text0" and so on.
struct SearchRule {
  bool any_suffices = false;
  int32_t count = 0;
};
// Replaces the conditions of a search. kErrorBadCondition for a text that is not the date or the
// number that its condition compares.
void SetSearchConditions(HObject& search, const SearchRule& rule, const HProperties& form);
// His present search. It lies in the request's draft when the form has "SSID".
HTarget& GetSearchObject(const HProperties& form);
void SetSearchCondition(const SearchRule& rule, const HProperties& form);

// Saved searches. A limited one is for its "Users" only: every "Member" of the form.
struct SavedSearch {
  HString name{};
  SearchRule rule{};
  bool is_limited = false;
};
HContainerList& GetQueries();
// kErrorBlankText for a blank name.
void SetQuery(HObject& query, const SavedSearch& search, const HProperties& form);
uint32_t AddQuery(const SavedSearch& search, const HProperties& form);
// kErrorObjectMissing for an unknown id.
void ModifyQuery(uint32_t query_id, const SavedSearch& search, const HProperties& form);
void RemoveQuery(uint32_t query_id);

// The page's own query, without conditions; and the same with one for that author.
HDetailedSearchQuery& GetReportSearchQuery();
HDetailedSearchQuery& MakeUserSearch(uint32_t user_id);

}  // namespace HReportLogic
