/*
 * Reads a field of a source record, converts it to the type of the destination field and stores it
 * in the new record. A table by field type chooses the editor: Create uses it for a field with a
 * source, CreateWithoutSource for one without. Each copying editor stays bound to its pair of
 * fields, while the source record is set anew for each copy. The classes differ in what they
 * accept and in what they copy beside the value.
 */
#include "dbapp/values/unreached/copier_value_editors.h"

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/records/attachments.h"
#include "dbapp/core/records/record.h"
#include "dbapp/core/text/number_text.h"
#include "dbapp/schema/exchange/record_copier.h"
#include "dbapp/values/editing/calculated_editors.h"
#include "system/system_logic.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

constexpr int32_t kErrorNoEditor = 2;

// Stores the converted value as text. The file and URL editors build on it.
class HDBCopierRecordStringValueEditor : public HDBCopierRecordValueEditor {
 public:
  using HDBCopierRecordValueEditor::HDBCopierRecordValueEditor;

 protected:
  void ApplyRequestValue(HDBRecord& record) override {
    const HString text = GetSourceValue().GetString();
    // An empty text is stored as no value at all, so a blank source leaves the field as if it was
    // never filled in.
    SetValue(record, text.IsEmpty() ? HValue() : HValue(text));
    // The hidden value of any other source is no markup, and must not be shown as such.
    if (GetField().GetTypeCode() == kText && HasFlag(GetField(), "RichEdit") &&
        GetSourceField().GetTypeCode() == kText) {
      CopyHiddenValue(record);
    }
  }

  void CopyHiddenValue(HDBRecord& record) const {
    const HValue hidden = GetSourceHiddenValue();
    // The hidden value is passed on as it is, without the converter, and an empty one writes
    // nothing.
    if (!hidden.IsEmpty()) SetHiddenFieldValue(record, GetFieldId(), hidden);
  }
};

class HDBCopierRecordFileValueEditor : public HDBCopierRecordStringValueEditor {
 public:
  using HDBCopierRecordStringValueEditor::HDBCopierRecordStringValueEditor;

 protected:
  void ApplyRequestValue(HDBRecord& record) override {
    HDBCopierRecordStringValueEditor::ApplyRequestValue(record);
    // The base class copes without a source record, but the copying of files dereferences it.
    if (!GetSourceRecord()) return;
    for (const int64_t size :
         CopyRecordFiles(record, GetFieldId(), *GetSourceRecord(), GetSourceField().GetOID())) {
      // Each copied file counts separately: two files of 300 and 500 add 800 to the copier's
      // total.
      GetCopier().AddToTotal(size);
    }
  }
};

class HDBCopierRecordURLValueEditor : public HDBCopierRecordStringValueEditor {
 public:
  using HDBCopierRecordStringValueEditor::HDBCopierRecordStringValueEditor;

 protected:
  void ApplyRequestValue(HDBRecord& record) override {
    if (HSystemLogic::IsAllowedURLScheme(GetSourceValue().GetString(), /*use_extra_list=*/true)) {
      HDBCopierRecordStringValueEditor::ApplyRequestValue(record);
    }
    // The base class copies a hidden value only between Text fields, so a URL field needs this
    // call of its own.
    CopyHiddenValue(record);
  }
};

class HDBCopierRecordNumberValueEditor : public HDBCopierRecordValueEditor {
 public:
  using HDBCopierRecordValueEditor::HDBCopierRecordValueEditor;

 protected:
  void ApplyRequestValue(HDBRecord& record) override {
    // The converter would make a number of any text.
    const HValue value = GetUnconvertedValue();
    // An empty source leaves the field unset. It must not reach the check below, which raises an
    // error for whatever is no number.
    if (value.IsEmpty()) return;
    const std::optional<double> number = DBValueToDouble(value, GetField().GetDecimals());
    if (!number) throw HQXException(kErrorInvalidNumber);
    SetValue(record, *number);
  }
};

// For the types that need to know nothing but the value. `Accept` answers what is stored of a value
// that is not empty.
template <HValue (*Accept)(const HValue& value)>
class PlainValueEditor : public HDBCopierRecordValueEditor {
 public:
  using HDBCopierRecordValueEditor::HDBCopierRecordValueEditor;

 protected:
  // An empty source never reaches `Accept`, and nothing is stored for it.
  void ApplyRequestValue(HDBRecord& record) override {
    const HValue value = GetSourceValue();
    if (!value.IsEmpty()) SetValue(record, Accept(value));
  }
};

// The value itself is not looked at: whatever is not empty becomes 1. A box that is not checked
// must therefore arrive as an empty value, which PlainValueEditor skips.
HValue AcceptBoolean(const HValue&) { return 1; }

HValue AcceptTimeSpan(const HValue& value) { return value.GetLong(); }

// The type is tested first, so that GetDate is only called on a date. A value of another type or
// an invalid date is stored as an empty value, and raises no error. AcceptTime and AcceptDateTime
// work the same way.
HValue AcceptDate(const HValue& value) {
  return value.GetType() == HValue::kDate && value.GetDate().IsValid() ? value : HValue();
}

HValue AcceptTime(const HValue& value) {
  return value.GetType() == HValue::kTime && value.GetTime().IsValid() ? value : HValue();
}

HValue AcceptDateTime(const HValue& value) {
  return value.GetType() == HValue::kDateTime && value.GetDateTime().IsValid() ? value : HValue();
}

using HDBCopierRecordBooleanValueEditor = PlainValueEditor<AcceptBoolean>;
using HDBCopierRecordTimeSpanValueEditor = PlainValueEditor<AcceptTimeSpan>;
using HDBCopierRecordDateValueEditor = PlainValueEditor<AcceptDate>;
using HDBCopierRecordTimeValueEditor = PlainValueEditor<AcceptTime>;
using HDBCopierRecordDateTimeValueEditor = PlainValueEditor<AcceptDateTime>;

// The editor of a type with a source, null for a type into which nothing is copied, and that of a
// field without one.
struct EditorMakers {
  // Both are plain function pointers with the signatures of the two static methods, so only
  // functions and lambdas without captures fit.
  decltype(&HDBCopierRecordValueEditor::Create) with_source;
  decltype(&HDBCopierRecordValueEditor::CreateWithoutSource) without_source;
};

// Returns the base type whatever the Editor is, so that each instance fits `without_source`.
template <class Editor>
std::unique_ptr<HDBRecordValueEditor> MakeOwn(HDBField& field) {
  return std::make_unique<Editor>(field);
}

// For the types that take a value from the source. Without a source such a field gets the null
// editor.
template <class Editor>
constexpr EditorMakers kCopied = {
    [](HDBRecordCopier& copier, HDBField& field,
       HDBField& source) -> std::unique_ptr<HDBCopierRecordValueEditor> {
      // The lambda names its return type because a unique_ptr to the Editor itself would not match
      // the pointer in EditorMakers.
      return std::make_unique<Editor>(copier, field, source);
    },
    MakeOwn<HDBRecordNullValueEditor>,
};

// For the types whose value is made by the new record itself. The null makes Create raise
// HToolsException 2 when a copier names such a field as a destination.
template <class Editor>
constexpr EditorMakers kMadeAnew = {nullptr, MakeOwn<Editor>};

// A new field type needs a line here. Without one, Create raises an exception for it, and
// CreateWithoutSource quietly falls back to the null editor. An Image field takes only its text
// from the source, while a File field takes the files too.
constexpr ByFieldType<EditorMakers> kEditors({
    {kString, kCopied<HDBCopierRecordStringValueEditor>},
    {kText, kCopied<HDBCopierRecordStringValueEditor>},
    {kNumber, kCopied<HDBCopierRecordNumberValueEditor>},
    {kURL, kCopied<HDBCopierRecordURLValueEditor>},
    {kBoolean, kCopied<HDBCopierRecordBooleanValueEditor>},
    {kRadio, kCopied<HDBCopierRecordStringValueEditor>},
    {kSelect, kCopied<HDBCopierRecordStringValueEditor>},
    {kUser, kCopied<HDBCopierRecordStringValueEditor>},
    {kDate, kCopied<HDBCopierRecordDateValueEditor>},
    {kTime, kCopied<HDBCopierRecordTimeValueEditor>},
    {kDateTime, kCopied<HDBCopierRecordDateTimeValueEditor>},
    {kFile, kCopied<HDBCopierRecordFileValueEditor>},
    {kImage, kCopied<HDBCopierRecordStringValueEditor>},
    {kCalc, kMadeAnew<HDBRecordNumberCalcValueEditor>},
    {kNumbering, kMadeAnew<HDBRecordNumberingValueEditor>},
    {kTimeSpan, kCopied<HDBCopierRecordTimeSpanValueEditor>},
    {kTimeCalc, kMadeAnew<HDBRecordTimeCalcValueEditor>},
    {kRelation, kMadeAnew<HDBRecordNullValueEditor>},
    {kAppAddress, kMadeAnew<HDBRecordNullValueEditor>},
    {kAppFile, kMadeAnew<HDBRecordNullValueEditor>},
    {kCountButton, kMadeAnew<HDBRecordNullValueEditor>},
    {kCurTimeCalc, kMadeAnew<HDBRecordTimeCalcValueEditor>},
    {kCheckBoxList, kCopied<HDBCopierRecordStringValueEditor>},
});

}  // namespace

// The converter is chosen once for the pair of fields and serves every source record. The copier
// and both fields are held by reference and must outlive the editor.
HDBCopierRecordValueEditor::HDBCopierRecordValueEditor(HDBRecordCopier& copier, HDBField& field,
                                                       HDBField& source_field)
    : HDBRecordValueEditor(field),
      copier_(copier),
      source_field_(source_field),
      converter_(HDBValueConverterFactory::CreateConverter(source_field, field)) {}

std::unique_ptr<HDBCopierRecordValueEditor> HDBCopierRecordValueEditor::Create(
    HDBRecordCopier& copier, HDBField& field, HDBField& source_field) {
  const EditorMakers* makers = kEditors.Find(field.GetTypeCode());
  if (!makers || !makers->with_source) throw HToolsException(kErrorNoEditor);
  return makers->with_source(copier, field, source_field);
}

std::unique_ptr<HDBRecordValueEditor> HDBCopierRecordValueEditor::CreateWithoutSource(
    HDBField& field) {
  const EditorMakers* makers = kEditors.Find(field.GetTypeCode());
  return makers ? makers->without_source(field) : MakeOwn<HDBRecordNullValueEditor>(field);
}

// The part is ignored: the value is applied in the same way for whichever one is asked for.
void HDBCopierRecordValueEditor::AddValue(HDBRecord& record, FieldPart) { ApplyOnAdd(record); }

HValue HDBCopierRecordValueEditor::GetUnconvertedValue() const {
  if (!source_record_) return {};
  // A CurTimeCalc source is worked out from its formula at the moment of copying, not read from
  // the record. If the field has no formula, the result is empty.
  if (source_field_.GetTypeCode() != kCurTimeCalc) {
    return source_record_->GetValueAt(source_field_.GetOID());
  }
  HDBTimeCalculator* formula = GetFieldTimeCalculator(source_field_);
  return formula ? formula->Calculate(source_field_, *source_record_) : HValue();
}

HValue HDBCopierRecordValueEditor::GetSourceHiddenValue() const {
  return source_record_ ? GetHiddenFieldValue(*source_record_, source_field_.GetOID()) : HValue();
}
