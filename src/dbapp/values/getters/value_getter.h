// A value getter tells which value one column shows for a record. Viewers and search conditions
// never read a record themselves, and so need not know whether the value is stored in it, lies in a
// related record, or is calculated on request. Whatever is missing on the way gives the empty
// value; that includes the record, which may be null.
//
// A getter points to fields and roots, so it must not be used after their library was saved.
#pragma once

#include <memory>
#include <optional>

#include "dbapp/core/text/keywords.h"
#include "foundation/values/value.h"

class HDBField;
class HRecord;

class HDBValueGetter {
 public:
  virtual ~HDBValueGetter() = default;

  virtual HValue GetValue(HRecord* record) = 0;
  // The markup of a formatted text; empty for everything else.
  virtual HValue GetSecondaryValue(HRecord* record) = 0;
};

// What a record tells about itself: its number, and who made and changed it when.
class HDBRecordInfoGetter : public HDBValueGetter {
 public:
  explicit HDBRecordInfoGetter(HDBRecordInfo::Code kind) : kind_(kind) {}

  HValue GetValue(HRecord* record) override;
  HValue GetSecondaryValue(HRecord*) override { return HValue(); }

 private:
  HDBRecordInfo::Code kind_;
};

// The value of a field. That of a Relation field is the related record's value of the field that it
// shows, and is always empty for a visitor who may not follow the relation or read that field.
class HDBFieldValueGetter : public HDBValueGetter {
 public:
  explicit HDBFieldValueGetter(HDBField& field);
  ~HDBFieldValueGetter() override;

  // A CurTimeCalc field without a stored value is calculated for the time of the request.
  HValue GetValue(HRecord* record) override;
  HValue GetSecondaryValue(HRecord* record) override;

  // The record and the field that hold the value; null where a relation leads nowhere.
  virtual HRecord* GetRecord(HRecord* record);
  virtual HDBField* GetField();

  // Whether there is such a record, but no value in it: a calculation has failed.
  bool IsValueMissing(HRecord* record);
  // What the record keeps beside the value (see GetHiddenFieldValue).
  HValue GetHiddenValue(HRecord* record);

 private:
  class RecordGetter;
  class RelationRecordGetter;
  class FieldGetter;
  class RelationFieldGetter;

  std::unique_ptr<RecordGetter> record_getter_;
  std::unique_ptr<FieldGetter> field_getter_;
};

// Of Calc, TimeCalc and CurTimeCalc fields.
class HDBCalculateValueGetter : public HDBFieldValueGetter {
 public:
  using HDBFieldValueGetter::HDBFieldValueGetter;
};

// Of running numbers. The hidden value is the number without prefix and suffix.
class HDBNumberingValueGetter : public HDBFieldValueGetter {
 public:
  using HDBFieldValueGetter::HDBFieldValueGetter;
};

// Of AppAddress and AppFile fields.
class HDBApplicationValueGetter : public HDBFieldValueGetter {
 public:
  using HDBFieldValueGetter::HDBFieldValueGetter;

  // The name of the company or of the shared file; empty when it is gone, in the trash, or closed
  // to the visitor. The id that is stored is HDBFieldValueGetter::GetValue.
  HValue GetValue(HRecord* record) override;
};

class HDBURLValueGetter : public HDBFieldValueGetter {
 public:
  using HDBFieldValueGetter::HDBFieldValueGetter;

  // The text of the link; empty without one, and for a field without "Alias".
  HString GetAliasText(HRecord* record);
  // The field's "Alias" and "OtherWindow", as they were at the first call.
  bool HasAlias();
  bool OpensNewWindow();

 private:
  bool ReadOnce(std::optional<bool>& flag, const char* key);

  std::optional<bool> has_alias_;
  std::optional<bool> opens_new_window_;
};

namespace dbapp {

// For the preview of a form, whose unsaved record holds every value itself, also those of Relation
// fields.
template <class Getter>
class PreviewGetter : public Getter {
 public:
  explicit PreviewGetter(HDBField& field) : Getter(field), field_(field) {}

  HRecord* GetRecord(HRecord* record) override { return record; }
  HDBField* GetField() override { return &field_; }

 private:
  HDBField& field_;
};

}  // namespace dbapp

using HDBPreviewFieldValueGetter = dbapp::PreviewGetter<HDBFieldValueGetter>;
using HDBPreviewCalculateValueGetter = dbapp::PreviewGetter<HDBCalculateValueGetter>;
using HDBPreviewURLValueGetter = dbapp::PreviewGetter<HDBURLValueGetter>;

// The present value of a CurTimeCalc field, or of a Relation field that shows one, in the record of
// that number; empty without the record. Nothing for any other field.
std::optional<HValue> GetCurTimeCalcValue(uint32_t library, uint32_t record, uint32_t field);

namespace dbapp {

// The field itself, or the one that a Relation field shows. Null when the visitor may not follow
// the relation or read that field.
HDBField* FindShownField(HDBField& field);

}  // namespace dbapp
