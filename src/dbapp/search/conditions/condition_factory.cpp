/*
 * Builds search trees and keeps hold of them. The Create methods open a scope on the library, fill
 * condition sets with leaves, and pass the finished root to Keep, which stores it in roots_ and
 * returns a bare pointer. That pointer stays good until Release gets it back or the page state
 * goes away, so callers must not delete it themselves.
 */
#include "dbapp/search/conditions/condition_factory.h"

#include "dbapp/core/library.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/search/conditions/any_field_conditions.h"
#include "dbapp/search/conditions/condition_sets.h"
#include "dbapp/search/conditions/query_conditions.h"
#include "foundation/page_state.h"

using namespace dbapp;

namespace {

SearchScope OpenScope(uint32_t library, FieldRights rights, uint32_t user = 0) {
  return {GetLibraryRoot(library, LibraryMode::kRead), rights, user};
}

std::unique_ptr<HDBSearchConditionSet> CreateConditionSet(bool one_is_enough) {
  if (one_is_enough) return std::make_unique<HDBOrSearchConditionSet>();
  return std::make_unique<HDBAndSearchConditionSet>();
}

// Null tells CreateFromQuery that the group has no conditions, which ends its loop.
Condition CreateGroup(const SearchScope& scope, HObject& query, int32_t group) {
  const auto conditions = ListMembers<HObject>(query.GetObject(HDBQuery::GetConditionsKey(group)));
  if (conditions.empty()) return nullptr;
  const TextMatching matching =
      HasFlag(query, HDBQuery::GetFuzzyKey(group)) ? TextMatching::kFuzzy : TextMatching::kExact;
  auto set = CreateConditionSet(HasFlag(query, HDBQuery::GetOrKey(group)));
  for (HObject* condition : conditions) {
    // AddCondition keeps a leaf that came back null as one that never holds. In an "and" group it
    // fails the whole group, in an "or" group the other members still decide. Add would drop it
    // and so widen an "and" group.
    set->AddCondition(CreateQueryCondition(scope, *condition, matching));
  }
  return set;
}

}  // namespace

HDBSearchConditionFactory& HDBSearchConditionFactory::GetInstance() {
  return GetPageState<HDBSearchConditionFactory>();
}

HDBSearchCondition* HDBSearchConditionFactory::CreateFromQuery(uint32_t library, HObject& query,
                                                               FieldRights rights, uint32_t user) {
  const SearchScope scope = OpenScope(library, rights, user);
  auto all = std::make_unique<HDBAndSearchConditionSet>();
  for (int32_t group = 1; group <= HDBQuery::kGroupCount; ++group) {
    Condition conditions = CreateGroup(scope, query, group);
    // With conditions in groups 1 and 3 but none in 2, group 3 is not looked at.
    if (!conditions) break;
    all->Add(std::move(conditions));
  }
  // An "and" set without members is true for every record, so a query without conditions has to
  // give null instead.
  return all->GetCount() > 0 ? Keep(std::move(all)) : nullptr;
}

HDBSearchCondition* HDBSearchConditionFactory::CreateFromText(uint32_t library, const HString& text,
                                                              FieldRights rights) {
  if (text.IsEmpty()) return nullptr;
  return Keep(CreateSimpleTextCondition(OpenScope(library, rights), text));
}

HDBSearchCondition* HDBSearchConditionFactory::CreateFromTextList(uint32_t library,
                                                                  std::span<const HString> words,
                                                                  FieldRights rights) {
  if (words.empty()) return nullptr;
  const SearchScope scope = OpenScope(library, rights);
  auto all = std::make_unique<HDBAndSearchConditionSet>();
  for (const HString& word : words) all->Add(CreateSimpleTextCondition(scope, word));
  return Keep(std::move(all));
}

void HDBSearchConditionFactory::Release(const HDBSearchCondition* root) {
  // Erasing shifts the owning pointers within the vector, but the trees themselves stay where they
  // are, so other roots handed out earlier remain good.
  std::erase_if(roots_, [root](const Condition& own) { return own.get() == root; });
}

HDBSearchCondition* HDBSearchConditionFactory::Keep(Condition root) {
  // The address returned is that of the condition, not of its slot in roots_, and so survives when
  // the vector grows.
  return roots_.emplace_back(std::move(root)).get();
}
