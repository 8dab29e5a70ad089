#include "dbapp/values/getters/value_getter.h"

#include "apps/files/shared_file.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/records/record_links.h"
#include "dbapp/values/relations/lookup.h"
#include "server/stored.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

// By HDBRecordInfo::Code.
constexpr const char* kRecordInfoKeys[] = {
    nullptr,
    HDBRecord::kNumber,
    HDBRecord::kCreationTime,
    HDBRecord::kCreatorName,
    HDBRecord::kChangeTime,
    HDBRecord::kModifierName,
    HDBRecord::kCommentTime,
};

}  // namespace

HValue HDBRecordInfoGetter::GetValue(HRecord* record) {
  if (!record || kind_ <= HDBRecordInfo::kNone || kind_ >= std::ssize(kRecordInfoKeys)) {
    return HValue();
  }
  return record->GetProperty(kRecordInfoKeys[kind_]);
}

class HDBFieldValueGetter::RecordGetter {
 public:
  virtual ~RecordGetter() = default;
  virtual HRecord* Get(HRecord& record) { return &record; }
};

class HDBFieldValueGetter::RelationRecordGetter : public RecordGetter {
 public:
  RelationRecordGetter(HTarget& root, HDBFieldRelation& relation)
      : root_(root), relation_(relation) {}
  HRecord* Get(HRecord& record) override { return FindRelatedRecords(root_, relation_, record); }

 private:
  HTarget& root_;
  HDBFieldRelation& relation_;
};

class HDBFieldValueGetter::FieldGetter {
 public:
  explicit FieldGetter(HDBField& field) : field_(field) {}
  virtual ~FieldGetter() = default;
  virtual HDBField* Get() { return &field_; }

 private:
  HDBField& field_;
};

// It keeps no object of the related library, which may be saved or closed in the meantime.
class HDBFieldValueGetter::RelationFieldGetter : public FieldGetter {
 public:
  RelationFieldGetter(HDBField& field, HDBFieldRelation& relation)
      : FieldGetter(field), relation_(relation) {}
  HDBField* Get() override {
    const uint32_t shown = FieldGetter::Get()->GetProperty(HDBField::kRelatedField).GetDWord();
    HTarget* root = relation_.GetRelatedRoot();
    return root ? FindLibraryField(*root, shown) : nullptr;
  }

 private:
  HDBFieldRelation& relation_;
};

HDBFieldValueGetter::HDBFieldValueGetter(HDBField& field) {
  if (field.GetTypeCode() != kRelation) {
    record_getter_ = std::make_unique<RecordGetter>();
    field_getter_ = std::make_unique<FieldGetter>(field);
  } else if (HTarget* root = GetLibraryRootOf(field); root && FindShownField(field)) {
    HDBFieldRelation& relation = *field.GetLookupRelation();
    record_getter_ = std::make_unique<RelationRecordGetter>(*root, relation);
    field_getter_ = std::make_unique<RelationFieldGetter>(field, relation);
  }
}

HDBFieldValueGetter::~HDBFieldValueGetter() = default;

HRecord* HDBFieldValueGetter::GetRecord(HRecord* record) {
  return record && record_getter_ ? record_getter_->Get(*record) : nullptr;
}

HDBField* HDBFieldValueGetter::GetField() { return field_getter_ ? field_getter_->Get() : nullptr; }

HValue HDBFieldValueGetter::GetValue(HRecord* record) {
  HRecord* holder = GetRecord(record);
  HDBField* field = GetField();
  if (!holder || !field) return HValue();
  HValue stored = holder->GetValueAt(field->GetOID());
  if (field->GetTypeCode() != kCurTimeCalc || !stored.IsEmpty()) return stored;
  HDBTimeCalculator* calculator = GetFieldTimeCalculator(*field);
  return calculator ? calculator->Calculate(*field, *holder) : stored;
}

HValue HDBFieldValueGetter::GetSecondaryValue(HRecord* record) {
  HDBField* field = GetField();
  const bool is_formatted =
      field && field->GetTypeCode() == kText && !field->GetProperty("RichEdit").IsEmpty();
  return is_formatted ? GetHiddenValue(record) : HValue();
}

bool HDBFieldValueGetter::IsValueMissing(HRecord* record) {
  return GetRecord(record) && GetValue(record).IsEmpty();
}

HValue HDBFieldValueGetter::GetHiddenValue(HRecord* record) {
  HRecord* holder = GetRecord(record);
  HDBField* field = GetField();
  return holder && field ? GetHiddenFieldValue(*holder, field->GetOID()) : HValue();
}

HValue HDBApplicationValueGetter::GetValue(HRecord* record) {
  const uint32_t id = HDBFieldValueGetter::GetValue(record).GetDWord();
  if (id == 0) return HValue();
  const HDBFieldType type = GetField()->GetTypeCode();
  const AppLinkTarget target = GetAppLinkTarget(type, id);
  if (!target.object || !target.is_readable) return HValue();
  if (type == kAppAddress) return target.object->GetProperty("Name");
  return cabinet::GetDisplayName(*target.object);
}

HString HDBURLValueGetter::GetAliasText(HRecord* record) {
  return HasAlias() ? GetHiddenValue(record).GetString() : HString();
}

bool HDBURLValueGetter::HasAlias() { return ReadOnce(has_alias_, "Alias"); }

bool HDBURLValueGetter::OpensNewWindow() { return ReadOnce(opens_new_window_, "OtherWindow"); }

bool HDBURLValueGetter::ReadOnce(std::optional<bool>& flag, const char* key) {
  if (!flag) {
    HDBField* field = GetField();
    flag = field && HasFlag(*field, key);
  }
  return *flag;
}

std::optional<HValue> GetCurTimeCalcValue(uint32_t library, uint32_t record, uint32_t field_id) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  HDBField* field = FindLibraryField(root, field_id);
  HDBField* shown = field ? FindShownField(*field) : nullptr;
  if (!shown || shown->GetTypeCode() != kCurTimeCalc) return std::nullopt;
  return HDBFieldValueGetter(*field).GetValue(FindLibraryRecord(root, record));
}

HDBField* dbapp::FindShownField(HDBField& field) {
  if (field.GetTypeCode() != kRelation) return &field;
  HDBField* shown = field.GetLookupSourceField();
  return shown && IsPartReadable(*shown) ? shown : nullptr;
}
