/*
 * Manages stored queries: their groups of conditions, the fields these look at, and who may use
 * them. GetKeys turns a group number into property names, and the group methods depend on it.
 * ListFieldIds feeds both the access test and the test for deleted fields, which look the ids up
 * in the query's own library. FilteredPart keeps one query as a child and copies it by way of
 * CopyQueryConditions.
 */
#include "dbapp/schema/queries/query.h"

#include <algorithm>

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/access/access_settings.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"

using namespace dbapp;

namespace {

constexpr char kQueries[] = "Queries";
constexpr char kOwnQuery[] = "Query";

struct GroupKeys {
  const char* conditions = nullptr;
  const char* or_flag = nullptr;
  const char* fuzzy_flag = nullptr;
};

// Group 2 reads kGroups[1] and so gets "Conditions2", "OR2" and "Fuzzy2". For 0 or 4 all three
// keys are null, which callers take to mean that there is no such group.
GroupKeys GetKeys(int32_t group) {
  constexpr GroupKeys kGroups[HDBQuery::kGroupCount] = {
      {"Conditions", "OR", "Fuzzy1"},
      {"Conditions2", "OR2", "Fuzzy2"},
      {"Conditions3", "OR3", "Fuzzy3"},
  };
  return group >= 1 && group <= HDBQuery::kGroupCount ? kGroups[group - 1] : GroupKeys{};
}

constexpr Named<bool (*)(HDBQuery&)> kTests[] = {
    {"Deny", [](HDBQuery& query) { return query.IsDenied(); }},
    {"CheckAlive", [](HDBQuery& query) { return query.IsAlive(); }},
};

}  // namespace

// The computed names go first, so a stored property called "Deny" or "CheckAlive" cannot be read
// through here.
HValue HDBQuery::GetProperty(const char* name) {
  if (const auto* test = FindNamed(kTests, name)) return TrueOrEmpty((*test)(*this));
  return HTarget::GetProperty(name);
}

// A field that no longer exists counts as hidden, so a query that uses one is denied even to a
// user with full rights on it. A query without field ids depends on its own access list alone.
bool HDBQuery::IsDenied(uint32_t user) {
  const auto is_hidden = [&](uint32_t id) {
    HDBField* field = FindLibraryField(GetOwnRoot(), id);
    return !field || !IsReadPermitted(*field, user);
  };
  return !IsPermitted(*this, HDBRights::kFull, user) ||
         std::ranges::any_of(ListFieldIds(), is_hidden);
}

// True for a query without field ids, since there is nothing that could be missing.
bool HDBQuery::IsAlive() {
  return std::ranges::all_of(ListFieldIds(),
                             [&](uint32_t id) { return FindLibraryField(GetOwnRoot(), id); });
}

const char* HDBQuery::GetConditionsKey(int32_t group) { return GetKeys(group).conditions; }

const char* HDBQuery::GetOrKey(int32_t group) { return GetKeys(group).or_flag; }

const char* HDBQuery::GetFuzzyKey(int32_t group) { return GetKeys(group).fuzzy_flag; }

HContainerList* HDBQuery::GetConditionList(int32_t group) {
  const char* key = GetConditionsKey(group);
  return key ? FindChild<HContainerList>(*this, key) : nullptr;
}

// Require raises before anything is created, so a wrong number leaves the query as it was.
HContainerList& HDBQuery::GetOrCreateConditionList(int32_t group) {
  return GetOrCreateChild<HContainerList>(*this, &Require(GetConditionsKey(group)));
}

HTarget& HDBQuery::AddCondition(int32_t group) {
  return AddMember<HTarget>(GetOrCreateConditionList(group));
}

void HDBQuery::SetOrFlag(int32_t group, uint32_t flag) {
  if (const char* key = GetOrKey(group)) SetPropertyDWord(key, flag);
}

void HDBQuery::SetFuzzyFlag(int32_t group, uint32_t flag) {
  if (const char* key = GetFuzzyKey(group)) SetPropertyDWord(key, flag);
}

// The keys are all set or all null, so testing one is enough. The flags go too; otherwise a group
// later built under this number would inherit them.
void HDBQuery::RemoveGroup(int32_t group) {
  const GroupKeys keys = GetKeys(group);
  if (!keys.conditions) return;
  RemoveObject(keys.conditions);
  RemoveProperty(keys.or_flag);
  RemoveProperty(keys.fuzzy_flag);
}

// The field key may also hold a word instead of an id; such conditions are skipped, as is id 0.
// Repeated ids stay: conditions on 12, a word and 12 give {12, 12}, which does not matter to the
// callers' tests.
std::vector<uint32_t> HDBQuery::ListFieldIds() {
  std::vector<uint32_t> ids;
  for (int32_t group = 1; group <= kGroupCount; ++group) {
    for (HObject* condition : ListMembers<HObject>(GetConditionList(group))) {
      const HValue id = condition->GetProperty(kField);
      if (id.GetType() == HValue::kLong && id.GetDWord() != 0) ids.push_back(id.GetDWord());
    }
  }
  return ids;
}

HDBQueries* GetLibraryQueriesOf(HTarget& root) { return FindChild<HDBQueries>(root, kQueries); }

HDBQueries* GetLibraryQueries(uint32_t library) {
  return GetLibraryQueriesOf(GetLibraryRoot(library, LibraryMode::kAsOpen));
}

HDBQueries& GetOrCreateLibraryQueriesOf(HTarget& root) {
  return GetOrCreateChild<HDBQueries>(root, kQueries);
}

HDBQueries& GetOrCreateLibraryQueries(uint32_t library) {
  return GetOrCreateLibraryQueriesOf(GetLibraryRoot(library));
}

// The order matters: IsDenied is reached only once the query is known to be present.
bool IsUsableQuery(uint32_t library, uint32_t id, OnMissingPart on_missing) {
  auto* query = FindMember<HDBQuery>(GetLibraryQueries(library), id);
  return IsPresent(query, on_missing) && !query->IsDenied();
}

void CopyQueryConditions(HDBQuery& source, HDBQuery& target) {
  for (int32_t group = 1; group <= HDBQuery::kGroupCount; ++group) {
    const GroupKeys keys = GetKeys(group);
    CopyProperties(target, source, {keys.or_flag, keys.fuzzy_flag});
    HContainerList* conditions = source.GetConditionList(group);
    // Group 1 is exempt: if the source has no conditions there, those of the target stay.
    if (!conditions && group > 1) target.RemoveObject(keys.conditions);
    // Each condition is copied key by key into a new object, so the two queries share none. Two
    // conditions copied to a group that has three make five. A key missing from this list would be
    // lost in the copy.
    for (HObject* condition : ListMembers<HObject>(conditions)) {
      CopyProperties(target.AddCondition(group), *condition,
                     {HDBQuery::kField, HDBQuery::kText, HDBQuery::kOperator, HDBQuery::kLogin,
                      HDBQuery::kDaySpanValue, HDBQuery::kDaySpanUnit, HDBQuery::kDayValue});
    }
  }
  CopyAccessList(target, source);
}

HDBQuery* FilteredPart::GetQuery() { return FindChild<HDBQuery>(*this, kOwnQuery); }

void FilteredPart::SetQuery(HDBQuery& query) {
  if (!SetObject(kOwnQuery, &query)) throw HServerException(kErrorCannotMakeObject);
}

// The query is attached before it is returned, so the caller fills one that already belongs to
// this part.
HDBQuery& FilteredPart::CreateQuery() {
  auto& query = RequireClass<HDBQuery>(NewObjectLike(HDBQuery::kClassName, this));
  SetQuery(query);
  return query;
}

void FilteredPart::RemoveQuery() { RemoveObject(kOwnQuery); }

// Copying to itself must be skipped, because CreateQuery would replace the very query that is
// being read. Without a query here, the other part keeps its own.
void FilteredPart::CopyQueryTo(FilteredPart& other) {
  HDBQuery* query = GetQuery();
  if (query && &other != this) CopyQueryConditions(*query, other.CreateQuery());
}
