#include "dbapp/values/relations/lookup.h"

#include <algorithm>
#include <functional>
#include <set>

#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/fields/value_converter.h"
#include "dbapp/core/indexes/creator_index.h"
#include "dbapp/core/indexes/field_index.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/core/text/number_text.h"
#include "dbapp/core/text/value_text.h"
#include "foundation/page_state.h"
#include "server/stored.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

// What a visitor who is limited to stored queries may see of a related library. Those queries may
// follow relations themselves; one that leads back into a library that is being judged finds
// nothing there, or two libraries would ask each other for ever.
class QueryLimit {
 public:
  explicit QueryLimit(HTarget& root) {
    if (!IsLimitedToQueries(root)) return;
    library_ = GetLibraryIdOf(root);
    is_circular_ = GetPageState<Judged>().libraries.contains(library_);
    if (is_circular_) return;
    filter_.SetLibrary(library_);
    GetPageState<Judged>().libraries.insert(library_);
  }
  ~QueryLimit() {
    if (library_ != 0 && !is_circular_) GetPageState<Judged>().libraries.erase(library_);
  }
  QueryLimit(const QueryLimit&) = delete;
  QueryLimit& operator=(const QueryLimit&) = delete;

  bool Admits(HDBRecord& record) const { return !is_circular_ && filter_.MaySee(&record); }

 private:
  struct Judged {
    std::set<uint32_t> libraries;
  };

  HDBRecordFilter filter_;
  uint32_t library_ = 0;
  bool is_circular_ = false;
};

// A record that was loaded for the test alone leaves memory again.
HDBRecord* LoadIfWanted(HDatabase& store, uint32_t id,
                        const std::function<bool(HDBRecord&)>& is_wanted) {
  bool newly_loaded = false;
  auto* record = dynamic_cast<HDBRecord*>(store.GetObject(id, &newly_loaded));
  if (!record || is_wanted(*record)) return record;
  if (newly_loaded) record->Unload();
  return nullptr;
}

// Among equal keys the latest record counts, whichever way an earlier list has turned the map.
HDBRecord* SeekRelatedRecordInIndex(HDBIndexMap& index, const HValue& key,
                                    const QueryLimit& limit) {
  const auto is_admitted = [&](HDBRecord& record) { return limit.Admits(record); };
  const std::optional<HDBIndexItem> first = index.FindFirst(key);
  if (!first) return nullptr;
  if (HDBRecord* record = LoadIfWanted(*index.GetDatabase(), first->oid, is_admitted))
    return record;
  std::vector<HDBIndexItem> entries = index.ListKey(key);
  if (!index.IsReverse()) std::ranges::reverse(entries);
  for (const HDBIndexItem& entry : entries) {
    HDBRecord* record = LoadIfWanted(*index.GetDatabase(), entry.oid, is_admitted);
    if (record) return record;
  }
  return nullptr;
}

HDBRecord* WalkToRelatedRecord(HDBRecords& records, HDBField& related_field, const HValue& key,
                               HDBField& key_field, const QueryLimit& limit) {
  const auto is_related = [&](HDBRecord& record) {
    const HValue value = record.GetValueAt(related_field.GetOID());
    return DBCompareFieldValues(key, key_field, value, related_field) == 0 && limit.Admits(record);
  };
  HBTreeCursor<HDWordItem> cursor(records);
  for (cursor.SeekStart(/*backward=*/true); cursor.Get(); cursor.Move(/*backward=*/true)) {
    HDBRecord* record = LoadIfWanted(*records.GetDatabase(), cursor.Get()->oid, is_related);
    if (record) return record;
  }
  return nullptr;
}

HValue ReadRelatedValue(HRecord& related, HDBField& related_field) {
  if (related_field.GetTypeCode() != kCurTimeCalc)
    return related.GetValueAt(related_field.GetOID());
  HDBTimeCalculator* calculator = GetFieldTimeCalculator(related_field);
  return calculator ? calculator->Calculate(related_field, related) : HValue();
}

HValue ConvertRelatedValue(const HValue& value, HDBField& related_field, HDBField& field) {
  if (field.GetTypeCode() == kNumber &&
      HasTrait(related_field.GetTypeCode(), FieldTrait::kIsNumber)) {
    return DBRoundFieldNumber(value.GetDouble(), related_field);
  }
  return HDBValueConverterFactory::CreateConverter(related_field, field)->Convert(value);
}

void CopyHiddenValue(HRecord& record, HDBField& field, HRecord& related, HDBField& related_field) {
  const HValue hidden = GetHiddenFieldValue(related, related_field.GetOID());
  if (hidden.IsEmpty()) return RemoveHiddenFieldValue(record, field.GetOID());
  SetHiddenFieldValue(record, field.GetOID(), hidden);
}

void CopyLookupRichText(HRecord& record, HDBField& field, HRecord& related,
                        HDBField& related_field) {
  if (related_field.GetTypeCode() == kText && HasFlag(field, "RichEdit") &&
      HasFlag(related_field, "RichEdit")) {
    return CopyHiddenValue(record, field, related, related_field);
  }
  RemoveHiddenFieldValue(record, field.GetOID());
}

void CopyLookupAlias(HRecord& record, HDBField& field, HRecord& related, HDBField& related_field) {
  if (related_field.GetTypeCode() == kURL && HasFlag(related_field, "Alias")) {
    CopyHiddenValue(record, field, related, related_field);
  }
}

}  // namespace

HDBRecord* FindRelatedRecord(HTarget& related_root, HDBField& related_field, const HValue& key,
                             HDBField& key_field) {
  const QueryLimit limit(related_root);
  if (!CanReadPart(GetLibraryIdOf(related_root), related_root, CreatorRights::kIgnore)) {
    if (!IsCreatorReadable(related_root)) return nullptr;
    auto* own = dynamic_cast<HDBIndexMap*>(
        FindVisitorCopy(related_root, GetCopyKey(related_field.GetOID())));
    return own ? SeekRelatedRecordInIndex(*own, key, limit) : nullptr;
  }
  if (DBGetSortIndex(related_field)) {
    return SeekRelatedRecordInIndex(Require(related_field.FindIndex()), key, limit);
  }
  HDBRecords* records = FindRecords(related_root);
  return records ? WalkToRelatedRecord(*records, related_field, key, key_field, limit) : nullptr;
}

HDBRecord* FindRelatedRecords(HTarget& root, HDBFieldRelation& relation, HRecord& record) {
  HTarget* related_root = relation.GetRelatedRoot();
  if (!related_root || related_root == &root) return nullptr;
  HDBField* key_field = relation.GetSourceField();
  HDBField* related_field = relation.GetRelatedField();
  if (!key_field || !related_field) return nullptr;
  return FindRelatedRecord(*related_root, *related_field, record.GetValueAt(key_field->GetOID()),
                           *key_field);
}

void CopyLookupValue(HRecord& record, HDBField& field, HRecord* related, HDBField& related_field) {
  const HValue value = related ? ReadRelatedValue(*related, related_field) : HValue();
  if (value.IsEmpty()) return ClearLookupValue(record, field, &related_field);
  record.SetValueAt(field.GetOID(), ConvertRelatedValue(value, related_field, field));
  const HDBFieldType type = field.GetTypeCode();
  if (type == kText) CopyLookupRichText(record, field, *related, related_field);
  if (type == kURL) CopyLookupAlias(record, field, *related, related_field);
}

void dbapp::ClearLookupValue(HRecord& record, HDBField& field, HDBField* related_field) {
  record.RemoveValueAt(field.GetOID());
  const HDBFieldType type = field.GetTypeCode();
  if (type == kText || (type == kURL && related_field && HasFlag(*related_field, "Alias"))) {
    RemoveHiddenFieldValue(record, field.GetOID());
  }
}
