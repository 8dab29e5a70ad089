#include "dbapp/schema/records/index_search.h"

#include <algorithm>
#include <iterator>
#include <set>

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/indexes/creator_index.h"
#include "dbapp/core/indexes/field_index.h"
#include "dbapp/core/library.h"
#include "dbapp/core/text/date_text.h"
#include "dbapp/core/text/keywords.h"
#include "dbapp/core/text/number_text.h"
#include "dbapp/core/text/span_text.h"
#include "dbapp/schema/queries/query.h"
#include "foundation/text/string_search.h"
#include "server/stored.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

// How the index of a type is asked for the one value that a typed text names.
struct KeyRules {
  // Whether the text names one value of the field and no more. A walk takes a date for its whole
  // day and a time for its whole minute, and knows relative dates.
  bool (*names_one)(const HString& text, HDBField& field);
  HValue (*read)(const HValue& text);
  // The stored value is the text, in whatever case.
  bool ignores_case = false;
};

bool NamesNone(const HString&, HDBField&) { return false; }

bool IsFilled(const HString& text, HDBField&) { return !text.IsEmpty(); }

bool IsNumber(const HString& text, HDBField&) {
  return DBParseNumberText(text, kMaxDecimals).has_value();
}

// A button that nobody has pressed has no value.
bool IsCount(const HString& text, HDBField&) { return ParseDigits(text).value_or(0) != 0; }

bool IsDate(const HString& text, HDBField&) { return DBParseDateText(text).has_value(); }

bool IsWholeTime(const HString& text, HDBField& field) {
  bool has_seconds = false;
  return DBParseTimeText(text, &has_seconds) && has_seconds && HasFlag(field, "Second");
}

bool IsWholeDateTime(const HString& text, HDBField& field) {
  bool has_seconds = false;
  return DBParseDateTimeText(text, TimeOfDay::kRequired, &has_seconds) && has_seconds &&
         HasFlag(field, "Second");
}

bool IsWholeSpan(const HString& text, HDBField& field) {
  return DBParseTimeSpanText(text) && TimeSpanUnits::Of(field).second;
}

// A walk also looks at the text of the link,
bool IsLink(const HString& text, HDBField& field) {
  return !text.IsEmpty() && field.GetProperty("Alias").IsEmpty();
}

// and takes the choices in any order.
bool IsOneChoice(const HString& text, HDBField&) {
  return !text.IsEmpty() && text.FindChar(',') < 0;
}

// Also "12", which a request hands in as a number.
HValue ReadText(const HValue& text) { return text.GetString(); }

HValue ReadNumber(const HValue& text) { return text.GetDouble(); }

HValue ReadCount(const HValue& text) { return text.GetLong(); }

template <HDBFieldType kType>
HValue ReadMoment(const HValue& text) {
  return DBValueFromText(text.GetString(), kType, OnBadText::kAnswerNothing).value_or(HValue());
}

HValue ReadSpan(const HValue& text) {
  HValue span;
  DBTimeSpanValueFromText(text.GetString(), span);
  return span;
}

constexpr KeyRules kTexts = {IsFilled, ReadText, /*ignores_case=*/true};
constexpr KeyRules kNeverAsked = {NamesNone, ReadText};

constexpr ByFieldType<KeyRules> kKeyRules({
    {kString, kTexts},
    {kText, kTexts},
    {kNumber, {IsNumber, ReadNumber}},
    {kURL, {IsLink, ReadText, /*ignores_case=*/true}},
    {kBoolean, kNeverAsked},
    {kRadio, kTexts},
    {kSelect, kTexts},
    {kUser, kTexts},
    {kDate, {IsDate, ReadMoment<kDate>}},
    {kTime, {IsWholeTime, ReadMoment<kTime>}},
    {kDateTime, {IsWholeDateTime, ReadMoment<kDateTime>}},
    {kFile, kNeverAsked},
    {kImage, kTexts},
    {kCalc, {IsNumber, ReadNumber}},
    {kNumbering, kNeverAsked},  // but for NumberingSearch::kUseIndex
    {kTimeSpan, {IsWholeSpan, ReadSpan}},
    {kTimeCalc, kNeverAsked},  // its index is that of what it calculates
    {kRelation, kNeverAsked},
    {kAppAddress, kNeverAsked},
    {kAppFile, kNeverAsked},
    {kCountButton, {IsCount, ReadCount}},
    {kCurTimeCalc, kNeverAsked},
    {kCheckBoxList, {IsOneChoice, ReadText}},
});

const KeyRules& GetKeyRules(HDBFieldType type) {
  const KeyRules* rules = kKeyRules.Find(type);
  return rules ? *rules : kNeverAsked;
}

// The records of some entries, each out of memory again when the next one is asked for.
class EntryRecords : public HIterator {
 public:
  EntryRecords(HDatabase& store, std::vector<HDBIndexItem> entries)
      : store_(store), entries_(std::move(entries)) {}

  bool HasNext() override { return position_ < entries_.size(); }
  HObject* Next() override {
    if (loaded_) loaded_->Unload();
    bool newly_loaded = false;
    HPersist* record = store_.GetObject(entries_[position_++].oid, &newly_loaded);
    loaded_ = newly_loaded ? record : nullptr;
    return record;
  }

 private:
  HDatabase& store_;
  std::vector<HDBIndexItem> entries_;
  size_t position_ = 0;
  HPersist* loaded_ = nullptr;
};

// How the texts of the index spell this one, in capitals or small letters. They are found byte by
// byte: a beginning that no text has leads no further.
std::vector<HString> ListSpellings(HDBIndexMap& index, const HString& text) {
  std::vector<HString> spellings{HString()};
  HDBIndexMap::Cursor cursor(index);
  for (const char byte : text) {
    std::vector<HString> longer;
    for (const HString& beginning : spellings) {
      for (const char letter : std::set{StrToLower(byte), StrToUpper(byte)}) {
        HDBIndexItem wanted;
        wanted.key = beginning + letter;
        const bool is_known =
            cursor.Seek(wanted, 0, true) && cursor.Get()->key.View().starts_with(wanted.key.View());
        if (is_known) longer.push_back(wanted.key.GetString());
      }
    }
    spellings = std::move(longer);
  }
  return spellings;
}

std::vector<HDBIndexItem> ListEntries(HDBIndexMap& index, HDBField& field, const HValue& key) {
  if (!GetKeyRules(field.GetTypeCode()).ignores_case) return index.ListKey(key);
  std::vector<HDBIndexItem> entries;
  for (const HString& spelling : ListSpellings(index, key.GetString())) {
    std::ranges::copy(index.ListKey(spelling), std::back_inserter(entries));
  }
  return entries;
}

std::vector<HObject*> ListConditions(HObject& query, int32_t group) {
  return ListMembers<HObject>(query.GetObject(HDBQuery::GetConditionsKey(group)));
}

HDBFieldType GetKeyType(HTarget& root, HDBField& field) {
  return field.GetTypeCode() == kTimeCalc ? GetTimeCalcValueKind(root, field) : field.GetTypeCode();
}

}  // namespace

bool IsIndexSearchableQuery(uint32_t library, HObject& query, NumberingSearch numbering,
                            int32_t rights) {
  const std::vector<HObject*> conditions = ListConditions(query, 1);
  if (conditions.size() != 1 || HasFlag(query, HDBQuery::GetFuzzyKey(1)) ||
      !ListConditions(query, 2).empty() || !ListConditions(query, 3).empty()) {
    return false;
  }
  HObject& condition = *conditions.front();
  if (GetSearchOperatorCode(condition.GetProperty(HDBQuery::kOperator).GetString()) !=
          HDBSearchOperator::kEquals ||
      !condition.GetProperty(HDBQuery::kLogin).IsEmpty()) {
    return false;
  }
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  HDBField* field = FindLibraryField(root, condition.GetProperty(HDBQuery::kField).GetDWord());
  if (!field || IsLimitedToQueries(root)) return false;
  if (rights == HDBRights::kWrite && !IsPartWritable(*field)) return false;
  if (field->GetTypeCode() == kNumbering) return numbering == NumberingSearch::kUseIndex;
  return DBGetSortIndex(*field) &&
         GetKeyRules(GetKeyType(root, *field))
             .names_one(condition.GetProperty(HDBQuery::kText).GetString(), *field);
}

HDBIndexMap* GetSearchIndex(HTarget& root, HDBField& field, int32_t rights) {
  if (!DBGetSortIndex(field)) return nullptr;
  // Also deleting by a value tells which records have it.
  if (rights != HDBRights::kFull && !IsPartReadable(field)) return nullptr;
  if (rights == HDBRights::kWrite && !IsPartWritable(field)) return nullptr;
  switch (GetRecordScope(root, rights)) {
    case RecordScope::kAll:
      return field.FindIndex();
    case RecordScope::kOwn:
      return dynamic_cast<HDBIndexMap*>(FindVisitorCopy(root, GetCopyKey(field.GetOID())));
    default:
      return nullptr;
  }
}

HValue ConvertSearchValue(HDBFieldType type, const HValue& value) {
  return GetKeyRules(type).read(value);
}

HValue ConvertFieldSearchValue(HTarget& root, HDBField& field, const HValue& text) {
  return ConvertSearchValue(GetKeyType(root, field), text);
}

HDBSearchResultCollection& IndexSearch(HTarget& root, HDBField& field, const HValue& text,
                                       const RecordOrder& order, int32_t rights) {
  HDBSearchResultCollection& result = HDBSearchResultCollection::Create(root, order);
  HDBIndexMap* index = GetSearchIndex(root, field, rights);
  const HValue key = ConvertFieldSearchValue(root, field, text);
  if (index && !key.IsEmpty()) {
    EntryRecords records(*root.GetDatabase(), ListEntries(*index, field, key));
    result.AddRecords(records);
  }
  return result;
}

HDBSearchResultCollection& IndexSearchByField(HTarget& root, uint32_t field, const HValue& text,
                                              const RecordOrder& order, int32_t rights) {
  return IndexSearch(root, GetField(root, field), text, order, rights);
}

HDBSearchResultCollection& IndexSearchByConditions(HTarget& root, HObject& query,
                                                   const RecordOrder& order, int32_t rights) {
  const std::vector<HObject*> conditions = ListConditions(query, 1);
  HObject& condition = Require(conditions.empty() ? nullptr : conditions.front());
  return IndexSearchByField(root, condition.GetProperty(HDBQuery::kField).GetDWord(),
                            condition.GetProperty(HDBQuery::kText), order, rights);
}
