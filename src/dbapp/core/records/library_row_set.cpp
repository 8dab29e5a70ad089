#include "dbapp/core/records/library_row_set.h"

#include <algorithm>

namespace {

HDBLibraryRules* registered_rules = nullptr;

}  // namespace

HDBLibraryRules* HDBLibraryRules::Get() { return registered_rules; }
void HDBLibraryRules::Register(HDBLibraryRules* rules) { registered_rules = rules; }

void HDBRecordFilter::SetLibrary(uint32_t library) {
  HDBLibraryRules* rules = HDBLibraryRules::Get();
  if (!rules) return;
  library_ = library;
  condition_.reset();
  permitted_.clear();
  has_edit_access_ = rules->HasEditAccess(library);
  if (has_edit_access_) return;
  is_query_denied_ = rules->IsQueryDenied(library, 0).value_or(is_query_denied_);
  if (is_query_denied_) permitted_ = rules->CreatePermittedQueries(library, 0);
}

bool HDBRecordFilter::Matches(HObject* record, const HSearch& search, HObject* query) {
  HDBLibraryRules* rules = HDBLibraryRules::Get();
  if (!condition_ && rules) {
    if (!search.GetWords().empty()) {
      condition_ = rules->CreateFromTextList(library_, search.GetWords(), check_rights_);
    } else if (query) {
      condition_ = rules->CreateFromQuery(library_, query, check_rights_);
    } else if (!search.GetSearchText().IsEmpty()) {
      condition_ = rules->CreateFromText(library_, search.GetSearchText(), check_rights_);
    }
  }
  return condition_ && condition_->Evaluate(record);
}

bool HDBRecordFilter::MaySee(HObject* record) const {
  return !IsRestricted() || std::ranges::any_of(permitted_, [record](const auto& condition) {
    return condition && condition->Evaluate(record);
  });
}
