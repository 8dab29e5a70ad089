/*
 * Writes the cells of one column: the opening tags with class and id, the value through its
 * viewer, what follows it, and the closing tags. Pages call by method name, and a table leads from
 * the name to a handler that unpacks the arguments. The base class fixes the order of the steps;
 * the subclass for a field answers which class and conditional formats apply, whether the cell may
 * wrap, and which links follow. Both ends of a cell ask UsesTeletype, so its answer must not
 * change in between.
 */
#include "dbapp/values/unreached/viewers/tag_viewer.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record.h"
#include "dbapp/schema/formats/condition_formats.h"
#include "dbapp/schema/views/view.h"
#include "dbapp/values/relations/relation_links.h"
#include "dbapp/values/unreached/viewers/css_class_name.h"
#include "dbapp/values/unreached/viewers/markup.h"
#include "dbapp/values/unreached/viewers/value_viewer.h"
#include "script/script.h"
#include "server/html/html_writer.h"
#include "server/response.h"
#include "server/stored.h"
#include "server/user_agent.h"

using namespace dbapp;
using namespace dbapp::markup;
using enum HDBFieldType;

namespace {

// The result may be null, and the handlers then write nothing and return an empty value.
HRecord* GetRecordArgument(const HArgs& args) { return AsRecord(args[0].GetObject()); }

bool PageWantsLinks() {
  // Empty and "0" both mean no; any other text means yes.
  const HString setting = HScript::GetValue("LookupLinkPage").GetString();
  return !setting.IsEmpty() && setting != "0";
}

// A relation is judged by the field it looks up, and is kUnknown when there is none.
HDBFieldType GetShownType(HDBField& field) {
  HDBField* shown = field.GetTypeCode() == kRelation ? field.GetLookupSourceField() : &field;
  return shown ? GetTypeOfValues(*shown) : kUnknown;
}

}  // namespace

constexpr Named<HDBRecordTagViewer::Method> HDBRecordTagViewer::kMethods[] = {
    {"View", &HDBRecordTagViewer::View},
    {"ViewValue", &HDBRecordTagViewer::ViewValue},
    {"HitConditionFormat", &HDBRecordTagViewer::GetHitConditionValue},
    {"FieldID", &HDBRecordTagViewer::FieldID},
    {"SetOpt", &HDBRecordTagViewer::SetOpt},
};

// An unknown name gives an empty value and is not passed on to the base class.
HValue HDBRecordTagViewer::CallMethod(const char* name, const HArgs& args) {
  auto* method = FindNamed(kMethods, name);
  return method ? (this->**method)(args) : HValue();
}

HValue HDBRecordTagViewer::View(const HArgs& args) {
  // Set anew by each View, so a class given for one cell does not carry over to a later call that
  // leaves it out. A direct WriteCell uses the class of the last View.
  extra_class_ = args[3].GetString();
  HRecord* record = GetRecordArgument(args);
  if (!record) return {};
  // A call that leaves this argument out keeps the compact state set before; when it is given,
  // only 1 turns that on.
  if (args.GetCount() > 2) viewer_.SetCompact(args[2].GetLong() == 1);
  if (args[1].GetLong() != 0) {
    WritePlainCell(*record);
  } else {
    WriteCell(*record);
  }
  return {};
}

HValue HDBRecordTagViewer::ViewValue(const HArgs& args) {
  if (HRecord* record = GetRecordArgument(args)) viewer_.WriteValue(*record);
  return {};
}

HValue HDBRecordTagViewer::GetHitConditionValue(const HArgs& args) {
  HRecord* record = GetRecordArgument(args);
  return record ? HValue(FindHitConditionFormat(*record)) : HValue();
}

HValue HDBRecordTagViewer::SetOpt(const HArgs& args) { return viewer_.SetOption(args); }

void HDBRecordTagViewer::WriteCell(HRecord& record) {
  WriteCellStart(record, extra_class_);
  viewer_.WriteValue(record);
  WriteCellExtras(record);
  WriteCellEnd();
}

void HDBRecordTagViewer::WritePlainCell(HRecord& record) {
  WriteCellStart(record, {});
  viewer_.WritePlainValue(record);
  WriteCellEnd();
}

HDBConditionFormat* HDBRecordTagViewer::FindHitConditionFormat(HRecord& record) {
  HDBConditionFormats* rules = GetConditionFormats();
  return rules ? rules->FindFirstMatch(record) : nullptr;
}

HString HDBRecordTagViewer::GetCellClass(HRecord& record) {
  HDBConditionFormat* rule = FindHitConditionFormat(record);
  return rule ? GetHitClass(*rule) : GetBaseClass();
}

// The id rests on the base class even when a conditional format holds, so such a format changes a
// cell's class but not its id. With a base class "f5", record 12 gets "f5-12".
HString HDBRecordTagViewer::GetCellId(HRecord& record) {
  return HString::Formatted("%s-%lu", GetBaseClass(), GetRecordNumber(record));
}

void HDBRecordTagViewer::WriteCellStart(HRecord& record, const HString& extra_class) {
  HString classes = GetCellClass(record);
  if (!extra_class.IsEmpty()) classes += " " + extra_class;
  // The tag is left open so that the bare "nowrap" can still join the attributes before it is
  // closed.
  BeginStartTag("td", {{"class", classes}, {"id", GetCellId(record)}});
  if (IsNoWrap()) WriteOutput(" nowrap");
  WriteHtmlTagEnd();
  if (UsesTeletype()) WriteStartTag("tt");
}

void HDBRecordTagViewer::WriteCellEnd() {
  if (UsesTeletype()) WriteHtmlEndTag("tt");
  WriteHtmlEndTag("td");
  WriteOutput("\n");
}

// The shown type and the links depend on the field and not on a record, so they are worked out
// once here and serve every cell.
HDBRecordValueTagViewer::HDBRecordValueTagViewer(HDBRecordValueViewer& viewer, HDBView* view,
                                                 HDBField& field)
    : HDBRecordTagViewer(viewer, view),
      field_(field),
      shown_type_(GetShownType(field)),
      library_(GetLibraryIdOf(field)) {
  // The field of a template has no library, and no records that could be linked.
  if (FindLibrary(library_))
    links_ = CollectLinkRelations(library_, field, RelationLinkPlace::kList);
}

HValue HDBRecordValueTagViewer::GetFieldID() const { return field_.GetOID(); }

HString HDBRecordValueTagViewer::GetBaseClass() const {
  return HDBCSSClassName::FieldValueClass(field_);
}

HString HDBRecordValueTagViewer::GetHitClass(HDBConditionFormat& rule) const {
  return HDBCSSClassName::FieldValueHitClass(field_, rule);
}

HDBConditionFormats* HDBRecordValueTagViewer::GetConditionFormats() const {
  return GetView() ? GetView()->GetFieldFormatConditions(field_) : nullptr;
}

bool HDBRecordValueTagViewer::IsNoWrap() const {
  if (!UserAgentIsNetscape4(/*or_later=*/true) && !UserAgentIsMSIE5(/*or_later=*/true))
    return false;
  // The type decides first. Other types wrap unless the view's format for the field has a "Cell"
  // with "NoWrap", and the view, the format and the cell may each be absent.
  if (HasTrait(shown_type_, FieldTrait::kStaysOnOneLine)) return true;
  HObject* format = GetView() ? GetView()->FindFieldFormat(field_) : nullptr;
  HObject* cell = format ? format->GetObject("Cell") : nullptr;
  return cell && HasFlag(*cell, "NoWrap");
}

bool HDBRecordValueTagViewer::UsesTeletype() const {
  return HasTrait(shown_type_, FieldTrait::kMayBeCut) && UserAgentIsMac() &&
         UserAgentIsNetscape4(/*or_later=*/true);
}

void HDBRecordValueTagViewer::WriteCellExtras(HRecord& record) {
  // The record's own value is tested here, not what the viewer wrote: an empty one is no key for a
  // relation. It is read last, only when there are links and the page wants them.
  if (links_.empty() || !PageWantsLinks() || record.GetValueAt(field_.GetOID()).IsEmpty()) return;
  WriteOutput("<br>\n");
  for (HDBFieldRelation* relation : links_) {
    WriteRelationLink(library_, GetRecordNumber(record), *relation);
    WriteOutput("&nbsp;");
  }
}
