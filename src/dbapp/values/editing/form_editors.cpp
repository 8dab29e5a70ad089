/*
 * Ties the input rules of each field type to the arguments of the current request. The classes
 * here override the methods by which the base editors ask for input, while checking and storing
 * stay with the bases. MakeFormValueEditor chooses the class from kEditors by the field's type.
 * Most editors read an argument when they are asked for it, but the one for strings reads in its
 * constructor, so the arguments must be complete before it is made.
 */
#include "dbapp/values/editing/form_editors.h"

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/text/date_text.h"
#include "dbapp/values/editing/calculated_editors.h"
#include "dbapp/values/editing/file_editor.h"
#include "dbapp/values/editing/number_editors.h"
#include "dbapp/values/editing/text_editors.h"
#include "dbapp/values/editing/time_editors.h"
#include "server/arguments.h"
#include "server/html/html_sanitizer.h"
#include "server/html/html_text.h"
#include "server/stored.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

// The argument whose name the format spells; null when it was not sent.
template <class... Parts>
const HProperty* FindArgument(const char* format, const Parts&... parts) {
  return HCGIArgs::GetInstance().Find(HString::Formatted(format, parts...));
}

template <class... Parts>
HValue GetArgument(const char* format, const Parts&... parts) {
  // An argument that was not sent gives an empty value, just as a blank one does. Code that has to
  // tell the two apart calls FindArgument.
  const HProperty* argument = FindArgument(format, parts...);
  return argument ? argument->value : HValue();
}

// The rules of a type, with the argument "ID" as their input.
template <class Rules>
class FromArgument : public Rules {
 public:
  using Rules::Rules;

 protected:
  // The base depends on the template parameter, so its members are found only through "this".
  HValue GetRequestValue() override { return GetArgument("%lu", this->GetFieldId()); }
};

// The same with a date or time that is typed, or chosen part by part.
template <class Rules>
class FromMomentArguments : public Rules {
 public:
  using Rules::Rules;

 protected:
  HValue GetRequestDateTime() override {
    HDBField& field = this->GetField();
    const HDBFieldType type = field.GetTypeCode();
    const HProperty* typed = FindArgument("Text%lu", field.GetOID());
    // A time is never typed by hand: it comes in the form of a value, "tm.9.30.0".
    if (typed && type == kTime) return typed->value;

    const HValue moment = ReadMomentArgument(field, HCGIArgs::GetInstance());
    // A moment that is chosen part by part must bring its seconds if the field shows them. For
    // field 12 with "Second" set, hour and minute without "12.Second" are an error, not a silent
    // zero. Typed text is exempt, and so is an empty moment, which is no input at all.
    const bool needs_second = !typed && type != kDate && HasFlag(field, "Second");
    if (needs_second && !moment.IsEmpty() && !FindArgument("%lu.Second", field.GetOID())) {
      throw HServerException(type == kTime ? kErrorBadTime : kErrorInvalidDateTime);
    }
    return moment;
  }

  // What the form has only shown does not come here, so a year that a record has from before stays.
  void ApplyRequestValue(HDBRecord& record) override {
    HDBField& field = this->GetField();
    // Only typed dates are held against kLeastYear, and before the base rules store anything.
    // Parts that were chosen, and times, which have no year, go straight to the base.
    if (FindArgument("Text%lu", field.GetOID()) && field.GetTypeCode() != kTime) {
      const HValue moment = GetRequestDateTime();
      if (!moment.IsEmpty() && moment.GetDate().year < kLeastYear)
        throw HServerException(kErrorBadDate);
    }
    Rules::ApplyRequestValue(record);
  }
};

using HDBZeltoRecordImageValueEditor = FromArgument<HDBRecordImageValueEditor>;
using HDBZeltoRecordUserValueEditor = FromArgument<HDBRecordUserValueEditor>;
using HDBZeltoRecordNumberValueEditor = FromArgument<HDBRecordNumberValueEditor>;
using HDBZeltoRecordBooleanValueEditor = FromArgument<HDBRecordBooleanValueEditor>;
using HDBZeltoRecordCountButtonValueEditor = FromArgument<HDBRecordCountButtonValueEditor>;
using HDBZeltoRecordDateValueEditor = FromMomentArguments<HDBRecordDateValueEditor>;
using HDBZeltoRecordTimeValueEditor = FromMomentArguments<HDBRecordTimeValueEditor>;
using HDBZeltoRecordDateTimeValueEditor = FromMomentArguments<HDBRecordDateTimeValueEditor>;

// Reads and prepares its input once, in the constructor; the getters only hand out the results. A
// change of the arguments after that has no effect on this editor.
class HDBZeltoRecordStringValueEditor : public HDBRecordStringValueEditor {
 public:
  explicit HDBZeltoRecordStringValueEditor(HDBField& field)
      : HDBRecordStringValueEditor(field),
        is_rich_text_(GetArgument("EditMode%lu", GetFieldId()).GetLong() != 0),
        text_(GetArgument("%lu", GetFieldId()).GetString()) {
    // For plain text the argument is kept exactly as it came, and html_ stays empty.
    if (!is_rich_text_) return;
    HHtmlSanitizer sanitizer;
    // The plain text is made from html_ and not from what was sent, so both forms hold the same
    // content. If the sanitizer gives no result, html_ stays empty and the raw markup does not
    // slip through as text.
    if (sanitizer.Sanitize(text_)) html_ = sanitizer.GetResult();
    text_ = HtmlToPlainText(html_);
  }

 protected:
  HValue GetRequestValue() override { return text_; }
  bool IsRichTextRequest() override { return is_rich_text_; }
  HString GetRequestHtml() override { return html_; }

 private:
  bool is_rich_text_;
  HString text_;
  HString html_;
};

class HDBZeltoRecordURLValueEditor : public FromArgument<HDBRecordURLValueEditor> {
 public:
  using FromArgument::FromArgument;

 protected:
  // For field 12 the address comes as "12" and its text as "12_Alias".
  HString GetRequestAlias() override { return GetArgument("%lu_Alias", GetFieldId()).GetString(); }
};

class HDBZeltoRecordCheckBoxListValueEditor : public HDBRecordStringValueEditor {
 public:
  using HDBRecordStringValueEditor::HDBRecordStringValueEditor;

 protected:
  HValue GetRequestValue() override {
    // The choices arrive as several arguments and not under the bare id, so FromArgument would not
    // find them.
    return ReadCheckBoxArguments(GetField(), HCGIArgs::GetInstance(), GetOldValue());
  }
};

class HDBZeltoRecordTimeSpanValueEditor : public HDBRecordTimeSpanValueEditor {
 public:
  using HDBRecordTimeSpanValueEditor::HDBRecordTimeSpanValueEditor;

 protected:
  bool HasRequestUnit(const char* unit) override {
    // A unit that is sent blank counts as not sent: "12_Day" without a value is the same as no
    // "12_Day".
    return !GetArgument("%lu_%s", GetFieldId(), unit).IsEmpty();
  }
  HValue GetRequestValue() override {
    return ReadTimeSpanArguments(GetField(), HCGIArgs::GetInstance());
  }
};

class HDBZeltoRecordFileValueEditor : public HDBRecordFileValueEditor {
 public:
  using HDBRecordFileValueEditor::HDBRecordFileValueEditor;

 protected:
  // The ids may be handed on with repeats, as AttachDraftFiles skips those.
  std::vector<uint32_t> CollectRequestFileIds() override {
    HDWordArray ids;
    const HString name = HString::Formatted("File%lu", GetFieldId());
    CollectArgIDs(name, HCGIArgs::GetInstance(), ids);
    return {ids.begin(), ids.end()};
  }
  bool IsMarkedForDeletion(uint32_t item) override {
    // Only the presence of a value counts, not what it says. For field 12 and item 3 the argument
    // is "12_Delete_3".
    return !GetArgument("%lu_Delete_%lu", GetFieldId(), item).IsEmpty();
  }
};

class HDBZeltoRecordApplicationValueEditor : public FromArgument<HDBRecordApplicationValueEditor> {
 public:
  using FromArgument::FromArgument;

 protected:
  // A phone has no input for such a link, so only an argument that is sent empty removes it.
  void ApplyOnEdit(HDBRecord& record) override {
    // An argument sent empty reaches ApplyRequestValue, where IsLinkAlive answers no for it and
    // ApplyNoInput takes over.
    if (FindArgument("%lu", GetFieldId())) ApplyRequestValue(record);
  }
};

// Gives the constructors one common function type, so that the table can hold them side by side.
template <class Editor>
std::unique_ptr<HDBRecordValueEditor> Make(HDBField& field) {
  return std::make_unique<Editor>(field);
}

// Several types share an editor: kRadio and kSelect are stored like strings, and the two link
// types are told apart later, in IsLinkAlive, by the field's type. kRelation is listed with the
// editor that stores nothing, which is also what a type without a row receives. A new type that
// takes input therefore needs a row here, or its input is dropped without an error.
constexpr ByFieldType<std::unique_ptr<HDBRecordValueEditor> (*)(HDBField& field)> kEditors({
    {kString, Make<HDBZeltoRecordStringValueEditor>},
    {kText, Make<HDBZeltoRecordStringValueEditor>},
    {kNumber, Make<HDBZeltoRecordNumberValueEditor>},
    {kURL, Make<HDBZeltoRecordURLValueEditor>},
    {kBoolean, Make<HDBZeltoRecordBooleanValueEditor>},
    {kRadio, Make<HDBZeltoRecordStringValueEditor>},
    {kSelect, Make<HDBZeltoRecordStringValueEditor>},
    {kUser, Make<HDBZeltoRecordUserValueEditor>},
    {kDate, Make<HDBZeltoRecordDateValueEditor>},
    {kTime, Make<HDBZeltoRecordTimeValueEditor>},
    {kDateTime, Make<HDBZeltoRecordDateTimeValueEditor>},
    {kFile, Make<HDBZeltoRecordFileValueEditor>},
    {kImage, Make<HDBZeltoRecordImageValueEditor>},
    {kCalc, Make<HDBRecordNumberCalcValueEditor>},
    {kNumbering, Make<HDBRecordNumberingValueEditor>},
    {kTimeSpan, Make<HDBZeltoRecordTimeSpanValueEditor>},
    {kTimeCalc, Make<HDBRecordTimeCalcValueEditor>},
    {kRelation, Make<HDBRecordNullValueEditor>},
    {kAppAddress, Make<HDBZeltoRecordApplicationValueEditor>},
    {kAppFile, Make<HDBZeltoRecordApplicationValueEditor>},
    {kCountButton, Make<HDBZeltoRecordCountButtonValueEditor>},
    {kCurTimeCalc, Make<HDBRecordTimeCalcValueEditor>},
    {kCheckBoxList, Make<HDBZeltoRecordCheckBoxListValueEditor>},
});

}  // namespace

std::unique_ptr<HDBRecordValueEditor> dbapp::MakeFormValueEditor(HDBField& field) {
  const auto* make = kEditors.Find(field.GetTypeCode());
  return make ? (*make)(field) : Make<HDBRecordNullValueEditor>(field);
}
