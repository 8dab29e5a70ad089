/*
 * Turns stored look rules into tests on a record, and copies and looks up lists of such rules. A
 * cell rule builds its condition from its own settings, a row rule from its query; both ask
 * HDBLibraryRules at the first test and reuse the result. Where no condition can be made, one that
 * is false for every record takes its place, so the tests need no null check.
 */
#include "dbapp/schema/formats/condition_formats.h"

#include "dbapp/core/library.h"
#include "dbapp/schema/formats/view_format.h"

using namespace dbapp;

namespace {

constexpr char kConditions[] = "Conditions";

// The result is not null, which both Matches methods rely on when they follow condition_
// unchecked.
std::unique_ptr<HDBSearchCondition> OrNever(std::unique_ptr<HDBSearchCondition> condition) {
  return condition ? std::move(condition) : NewFalseSearchCondition();
}

}  // namespace

std::unique_ptr<HDBSearchCondition> NewFalseSearchCondition() {
  return std::make_unique<HDBFalseSearchCondition>();
}

// Only stored settings move. The built condition stays behind, so a target fresh from AddNew makes
// its own at its first test.
void HDBConditionFormat::CopyTo(HDBConditionFormat& other) {
  CopyTestTo(other);
  CopyProperties(
      other, *this,
      {kPartName, HDBQuery::kLogin, kBackground, kColor, kSize, kBold, kItalic, kUnderline});
}

void HDBConditionFormat::CopyFrom(const ConditionFormatSettings& settings) {
  SetName(settings.name);
  // The value's type decides how the field is stored: a string goes in as a word, anything else is
  // read as an id.
  if (settings.field.GetType() == HValue::kString) {
    SetFieldIdText(settings.field.GetString());
  } else {
    SetFieldId(settings.field.GetDWord());
  }
  SetValue(settings.value);
  SetLogin(settings.login);
  SetOperator(settings.operator_name);
  SetBgColor(settings.background);
  SetColor(settings.color);
  SetSize(settings.size);
  SetBold(settings.bold);
  SetItalic(settings.italic);
  SetUnderline(settings.underline);
  SetDaySpanValue(settings.day_span);
  SetDaySpanExpr(settings.day_span_unit);
  SetDayValue(settings.day);
}

bool HDBConditionFormat::Matches(HObject& record) {
  if (!condition_) PrepareSearchCondition();
  return condition_->Evaluate(&record);
}

// Replaces a condition that was kept, so calling this after a change of settings makes the next
// test follow them.
void HDBConditionFormat::PrepareSearchCondition() {
  HDBLibraryRules* rules = HDBLibraryRules::Get();
  condition_ =
      OrNever(rules ? rules->CreateFromConditionFormat(GetLibraryIdOf(*this), *this) : nullptr);
}

HDBConditionFormat* HDBConditionFormats::FindFirstMatch(HObject& record) {
  for (HDBConditionFormat* format : ListParts()) {
    if (format->Matches(record)) return format;
  }
  return nullptr;
}

void HDBConditionFormats::CopyTo(HDBConditionFormats& other) {
  // Copying a list onto itself would empty it before it is read.
  if (&other == this) return;
  other.RemoveAll();
  for (HDBConditionFormat* format : ListParts()) format->CopyTo(other.AddNew());
}

HValue HDBRowConditionFormat::GetProperty(const char* name) {
  if (name && IsSameName(name, "CheckAlive")) return TrueOrEmpty(CheckAlive());
  return HTarget::GetProperty(name);
}

bool HDBRowConditionFormat::CheckAlive() {
  HDBQuery* query = GetQuery();
  // A rule without a query counts as alive here, although its condition never holds.
  return !query || query->IsAlive();
}

bool HDBRowConditionFormat::Matches(HObject& record) {
  // The library of the first record tested goes into the condition, which then serves later
  // records too.
  if (!condition_) PrepareSearchCondition(GetLibraryIdOf(record));
  return condition_->Evaluate(&record);
}

void HDBRowConditionFormat::PrepareSearchCondition(uint32_t library) {
  HDBLibraryRules* rules = HDBLibraryRules::Get();
  HDBQuery* query = GetQuery();
  condition_ = OrNever(
      rules && query ? rules->CreateFromQuery(library, query, /*check_rights=*/true) : nullptr);
}

void HDBRowConditionFormat::CopyTo(HDBRowConditionFormat& other) {
  CopyProperties(other, *this, {kPartName});
  // The background lies on the rule itself, outside "Font" and "Style", so it is copied apart from
  // them. An empty one removes the target's.
  SetFormatText(other, nullptr, "BgColor", ReadText("BgColor"));
  CopyFontAndStyle(other, *this);
  CopyQueryTo(other);
}

HDBConditionFormats* dbapp::FindConditionFormats(HObject* format) {
  return format ? FindChild<HDBConditionFormats>(*format, kConditions) : nullptr;
}

HDBConditionFormats& dbapp::GetOrCreateConditionFormats(HObject& format) {
  return GetOrCreateChild<HDBConditionFormats>(format, kConditions);
}

void dbapp::CopyConditionFormats(HObject& target, HObject& source) {
  // A source list with no rules still empties the target's list; a missing one leaves it as it is.
  if (HDBConditionFormats* rules = FindConditionFormats(&source)) {
    rules->CopyTo(GetOrCreateConditionFormats(target));
  }
}

HDBRowConditionFormats& GetOrCreateRowConditionFormats(HObject& view) {
  return GetOrCreateChild<HDBRowConditionFormats>(view, kRowFormatsKey);
}
