#include "dbapp/search/unreached/relookup.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/fields/formula.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record_rewrites.h"
#include "dbapp/core/records/record_update.h"
#include "dbapp/core/records/record_walk.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/records/record_list.h"
#include "dbapp/search/drafts/search_draft.h"
#include "dbapp/search/logs/log_writers.h"
#include "dbapp/search/notices/events.h"
#include "dbapp/values/relations/lookup.h"
#include "dbapp/values/relations/relation_changes.h"

using namespace dbapp;
using Kind = ReLookupScope::Kind;

namespace {

// The lookups of one relation that the visitor can follow. It ends when the library is saved.
class Lookups {
 public:
  Lookups(HTarget& root, HDBFieldRelation& relation);

  std::vector<uint32_t> ListFieldIds() const;
  void Refresh(HDBRecord& record) const;

 private:
  struct Lookup {
    HDBField& field;
    HDBField* related_field;
    std::vector<uint32_t> dependents;
  };

  HTarget& root_;
  HDBFieldRelation& relation_;
  bool sees_all_related_;
  std::vector<Lookup> lookups_;
};

Lookups::Lookups(HTarget& root, HDBFieldRelation& relation) : root_(root), relation_(relation) {
  HTarget& related_root = Require(relation.GetRelatedRoot());
  sees_all_related_ = GetRecordScope(related_root, HDBRights::kRead) == RecordScope::kAll &&
                      !IsLimitedToQueries(related_root);
  for (auto* field : ListMembers<HDBField>(relation.GetRelation(HDBFieldRelation::kLookupFields))) {
    if (!IsPartWritable(*field) || field->GetTypeCode() == HDBFieldType::kRelation) continue;
    const uint32_t related_id = field->GetProperty(HDBField::kRelatedField).GetDWord();
    lookups_.push_back({*field, FindLibraryField(related_root, related_id),
                        CollectDependentCalcFields(root, field->GetOID())});
  }
}

std::vector<uint32_t> Lookups::ListFieldIds() const {
  std::vector<uint32_t> ids;
  for (const Lookup& lookup : lookups_) ids.push_back(lookup.field.GetOID());
  return ids;
}

void Lookups::Refresh(HDBRecord& record) const {
  HDBRecord* related = FindRelatedRecords(root_, relation_, record);
  // The values may come from a record that the visitor does not see, and everybody reads them.
  if (!related && !sees_all_related_) return;
  const RecordUpdate update(root_, record);
  for (const Lookup& lookup : lookups_) {
    if (related && !(lookup.related_field && IsPartReadable(*lookup.related_field))) continue;
    if (related) {
      CopyLookupValue(record, lookup.field, related, *lookup.related_field);
    } else {
      ClearLookupValue(record, lookup.field, lookup.related_field);
    }
    RecalculateValues(root_, record, lookup.dependents);
  }
  TouchRecordModified(root_, record);
}

// What is carried from one batch to the next, which is no stored object.
class ReLookupRun {
 public:
  ReLookupRun(uint32_t library, uint32_t relation, const ReLookupScope& scope)
      : library_(library), relation_(relation), scope_(scope) {
    if (scope.kind == Kind::kDraft) draft_.LoadFromKey(scope.text);
  }

  // True while records remain.
  bool ReLookupBatch();
  bool HasMetRecords() const { return has_met_records_; }
  const std::vector<uint32_t>& GetChangedFields() const { return changed_fields_; }

 private:
  HObject* ListRecords(HTarget& root);

  uint32_t library_;
  uint32_t relation_;
  const ReLookupScope& scope_;
  HDBSearchDraft draft_;

  uint32_t position_ = 0;
  bool has_met_records_ = false;
  std::vector<uint32_t> changed_fields_;
};

bool ReLookupRun::ReLookupBatch() {
  HTarget& root = GetLibraryRoot(library_);
  HDBFieldRelation& relation = Require(FindFieldRelation(root, relation_));
  const bool fills_fields =
      !ListMembers<HDBField>(relation.GetRelation(HDBFieldRelation::kLookupFields)).empty();
  HObject* list = fills_fields && relation.IsUsable() ? ListRecords(root) : nullptr;
  if (!list) return false;
  list->SetProperty("Rows", kRewriteBatchSize);
  position_ = list->GetProperty("Next").GetDWord();

  const Lookups lookups(root, relation);
  changed_fields_ = lookups.ListFieldIds();
  for (HDBRecord* record : ListMembers<HDBRecord>(list)) {
    lookups.Refresh(*record);
    has_met_records_ = true;
  }
  CommitDatabaseAndClearTemplate(library_);
  return position_ != 0;
}

HObject* ReLookupRun::ListRecords(HTarget& root) {
  RecordListRequest request{.head = position_, .rights = HDBRights::kWrite};
  if (scope_.kind == Kind::kQuickSearch) request.search_text = scope_.text;
  if (scope_.kind == Kind::kDraft) request.query = &draft_;
  if (scope_.kind == Kind::kQuery) {
    request.query = FindMember<HObject>(GetLibraryQueriesOf(root), scope_.query);
  }
  return BuildRecordRowSet(library_, request);
}

void PrepareIndex(uint32_t library, uint32_t relation_id) {
  HDBFieldRelation& relation = Require(FindFieldRelation(GetLibraryRoot(library), relation_id));
  PrepareRelatedKeyIndex(relation.GetRelatedLibraryId(),
                         relation.GetProperty(HDBFieldRelation::kRelatedKeyField).GetDWord(),
                         WhichCreator::kVisitor);
}

}  // namespace

void ReLookup(uint32_t library, uint32_t relation, const ReLookupScope& scope) {
  PrepareIndex(library, relation);
  ReLookupRun run(library, relation, scope);
  while (run.ReLookupBatch()) {
  }
  if (!run.HasMetRecords()) return;
  CheckFieldsIndexDuplicates(library, run.GetChangedFields());

  SetDBTimeStamp(GetLibraryRoot(library));
  NotifyRelookup(library, relation);
  HDBReLookupLogWriter log(library, relation);
  log.query = scope.query;
  log.quick_search = scope.text;
  log.Write();
}
