/*
 * Makes the viewers that turn the values of records into markup, and owns them for the length of a
 * page. The public methods settle three things first: which field gives the type, whether the
 * visitor may read, and whether stored or preview values are meant. MakeFieldViewer then switches
 * on the type, MakeInfoViewer does the same for record information, and CreateCalendarKeyGetter
 * finds the date of a calendar view. Keep puts each result into viewers_. FormatRecordFieldValue
 * runs the whole course for one value: make a viewer, capture what it writes, release it.
 */
#include "dbapp/values/viewers/viewer_factory.h"

#include "dbapp/schema/access/rights.h"
#include "dbapp/schema/fields/field.h"
#include "dbapp/schema/fields/time_calculator.h"
#include "dbapp/schema/library.h"
#include "dbapp/schema/records/records.h"
#include "dbapp/schema/views/view.h"
#include "dbapp/values/getters/getter_factory.h"
#include "dbapp/values/viewers/count_button_viewer.h"
#include "dbapp/values/viewers/file_viewer.h"
#include "dbapp/values/viewers/link_viewers.h"
#include "dbapp/values/viewers/number_viewers.h"
#include "dbapp/values/viewers/text_viewers.h"
#include "dbapp/values/viewers/time_viewers.h"
#include "foundation/page_state.h"
#include "server/response.h"
#include "server/stored.h"

using namespace dbapp;
using enum HDBFieldType;
using std::make_unique;

namespace {

using Viewer = std::unique_ptr<HDBRecordValueViewer>;

// Null for a kind of value that is neither a date, nor a time, nor a span.
Viewer MakeTimeViewer(HDBFieldType kind, HDBValueGetter& getter, HDBField& settings) {
  // A lambda, so that the date format is created only for the three kinds that use it and not for
  // spans or unknown kinds.
  const auto format = [&]() -> HDBDateTimeValueFormat& {
    return HDBDateTimeValueFormatFactory::GetInstance().CreateFieldDateFormat(settings);
  };
  const Seconds seconds = HasFlag(settings, "Second") ? Seconds::kShown : Seconds::kHidden;
  switch (kind) {
    case kDate:
      return make_unique<HDBDateValueViewer>(getter, format());
    case kTime:
      return make_unique<HDBTimeValueViewer>(getter, format(), seconds);
    case kDateTime:
      return make_unique<HDBDateTimeValueViewer>(getter, format(), seconds);
    case kTimeSpan:
      return make_unique<HDBTimeSpanValueViewer>(getter, settings);
    case kDateSpan:
      return make_unique<HDBDateSpanValueViewer>(getter, settings);
    default:
      return nullptr;
  }
}

// Works in two layers: the inner viewer knows the kind of the result, the outer one wraps it. Both
// read through the same getter, so releasing that one is enough. The inner one is null when the
// result is no date, time or span.
Viewer MakeTimeCalcViewer(HDBCalculateValueGetter& getter, HDBField& settings) {
  return make_unique<HDBTimeCalcValueViewer>(
      getter, MakeTimeViewer(GetTimeCalcValueKindOf(settings), getter, settings));
}

// `field` is where the values are read and `settings` is the field that has the type. They differ
// for a Relation: one that shows a number reads through the Relation but takes the NumberFormat of
// the number field.
Viewer MakeFieldViewer(HDBFieldType type, HDBField& field, HDBField& settings, HObject* format,
                       HDBValueGetterFactory& getters) {
  using NumberFormat = HDBNumberValueViewer::HDBRecordNumberValueFormat;
  // Called in the cases that need the plain getter. Calculations and web addresses ask the factory
  // for getters of their own instead, so creating this one up front would leave an unused getter
  // in the factory.
  const auto getter = [&]() -> HDBFieldValueGetter& { return getters.CreateFieldGetter(field); };
  switch (type) {
    case kString:
    case kText:
      return make_unique<HDBLinesValueViewer>(getter(), format);
    case kRadio:
    case kSelect:
    case kUser:
    case kNumbering:
      return make_unique<HDBStringValueViewer>(getter());
    case kBoolean:
      return make_unique<HDBBooleanValueViewer>(getter());
    case kCheckBoxList:
      return make_unique<HDBCheckBoxListValueViewer>(getter(), settings);
    case kNumber:
      return make_unique<HDBNumberValueViewer>(getter(), NumberFormat(settings));
    case kCalc:
      return make_unique<HDBCalculateValueViewer>(getters.CreateCalculateGetter(field),
                                                  NumberFormat(settings));
    case kDate:
    case kTime:
    case kDateTime:
    case kTimeSpan:
      return MakeTimeViewer(type, getter(), settings);
    case kTimeCalc:
    case kCurTimeCalc:
      return MakeTimeCalcViewer(getters.CreateCalculateGetter(field), settings);
    case kURL:
      return make_unique<HDBURLValueViewer>(getters.CreateURLGetter(field));
    case kImage:
      return make_unique<HDBImageValueViewer>(getter(), field, settings, format);
    case kFile:
      return make_unique<HDBFileValueViewer>(getter(), field, settings, format);
    case kAppAddress:
    case kAppFile:
      return make_unique<HDBApplicationValueViewer>(getter(), field);
    case kCountButton:
      return make_unique<HDBCountButtonValueViewer>(getter(), field);
    // Reached by kRelation too, which has to be resolved to the field behind it before this call,
    // and by kDateSpan, which is a result of calculations only.
    default:
      throw HServerException(kErrorInternal);
  }
}

HDBValueGetter& CreateInfoGetter(HDBRecordInfo::Code kind) {
  return HDBValueGetterFactory::GetInstance().CreateRecordInfoGetter(kind);
}

Viewer MakeInfoViewer(HDBRecordInfo::Code kind, HDBView* view) {
  switch (kind) {
    case HDBRecordInfo::kNumber:
      return make_unique<HDBNumberValueViewer>(
          CreateInfoGetter(kind), HDBNumberValueViewer::HDBRecordInfoNumberValueFormat());
    // Without a view there is no format to ask for, and the viewer gets null.
    case HDBRecordInfo::kCreator:
    case HDBRecordInfo::kModifier:
      return make_unique<HDBLinesValueViewer>(CreateInfoGetter(kind),
                                              view ? view->GetRecordInfoFormat(kind) : nullptr);
    case HDBRecordInfo::kCreationTime:
    case HDBRecordInfo::kChangeTime:
      return make_unique<HDBDateTimeValueViewer>(
          CreateInfoGetter(kind),
          HDBDateTimeValueFormatFactory::GetInstance().CreateRecordInfoDateFormat(view, kind));
    // Other kinds of information have no viewer. The exception leaves before Keep runs, so nothing
    // is stored.
    default:
      throw HServerException(kErrorInternal);
  }
}

// Null when the view's key is no date.
HDBValueGetter* CreateCalendarKeyGetter(HDBView& view) {
  const HValue key = view.GetDateFID();
  // A view that names no key sorts its records into days by their creation.
  if (key.IsEmpty()) return &CreateInfoGetter(HDBRecordInfo::kCreationTime);
  // A string names record information, and only the two times of a record can serve as a day; a
  // creator or modifier gives null.
  if (key.GetType() == HValue::kString) {
    const HDBRecordInfo::Code kind = HDBRecordInfo::GetInfoCode(key.GetString());
    const bool is_time = kind == HDBRecordInfo::kCreationTime || kind == HDBRecordInfo::kChangeTime;
    return is_time ? &CreateInfoGetter(kind) : nullptr;
  }
  // Any other type of key is read as a field number. A missing library root or an unknown field
  // gives null as well.
  HTarget* root = GetLibraryRootOf(view);
  HDBField* field = root ? FindLibraryField(*root, key.GetDWord()) : nullptr;
  return field ? &HDBValueGetterFactory::GetInstance().CreateFieldGetter(*field) : nullptr;
}

}  // namespace

HDBRecordValueViewer& HDBRecordValueViewerFactory::CreateViewerForField(HDBField& field,
                                                                        HDBView* view,
                                                                        ViewedRecords records) {
  HDBField* shown = FindShownField(field);
  // The caller gets a viewer in this case too, one that stands for nothing, and so needs no check
  // for null.
  if (!shown) return Keep(make_unique<HDBEmptyValueViewer>());
  return CreateFieldViewer(shown->GetTypeCode(), field, *shown, view, records);
}

HDBRecordValueViewer& HDBRecordValueViewerFactory::CreateReadableFieldViewer(
    HDBField& field, HDBView* view, ViewedRecords records) {
  // This asks about the column itself; for a Relation, CreateViewerForField then looks at the
  // field behind it as well.
  if (!IsReadPermitted(field)) return Keep(make_unique<HDBEmptyValueViewer>());
  return CreateViewerForField(field, view, records);
}

HDBRecordValueViewer& HDBRecordValueViewerFactory::CreateFieldViewer(
    HDBFieldType type, HDBField& field, HDBField& settings, HDBView* view, ViewedRecords records) {
  HDBValueGetterFactory& getters = records == ViewedRecords::kPreview
                                       ? HDBPreviewValueGetterFactory::GetInstance()
                                       : HDBValueGetterFactory::GetInstance();
  // Looked up by `field`, not `settings`, because the view keeps its formats by its own columns.
  HObject* format = view ? view->FindFieldFormat(field) : nullptr;
  return Keep(MakeFieldViewer(type, field, settings, format, getters));
}

HDBRecordValueViewer& HDBRecordValueViewerFactory::CreateRecordInfoViewer(HDBRecordInfo::Code kind,
                                                                          HDBView* view) {
  return Keep(MakeInfoViewer(kind, view));
}

HDBRecordValueViewer& HDBRecordValueViewerFactory::CreateCalendarKeyViewer(HDBView& view) {
  HDBValueGetter* getter = CreateCalendarKeyGetter(view);
  // A calendar without a usable date still gets a viewer, so callers treat both cases alike.
  if (!getter) return Keep(make_unique<HDBEmptyValueViewer>());
  return Keep(make_unique<HDBCalendarKeyValueViewer>(*getter));
}

// `viewer` is dead once the erasure has matched it; from there on only the saved address of the
// getter may be used. A viewer that is not in viewers_ changes nothing.
void HDBRecordValueViewerFactory::ReleaseViewer(HDBRecordValueViewer& viewer) {
  const HDBValueGetter* getter = &viewer.GetGetter();
  if (std::erase_if(viewers_, [&](const Viewer& kept) { return kept.get() == &viewer; }) == 0)
    return;
  // The preview factory is asked only if the stored one answers that the getter is not its own.
  if (!HDBValueGetterFactory::GetInstance().ReleaseGetter(getter))
    HDBPreviewValueGetterFactory::GetInstance().ReleaseGetter(getter);
}

HDBRecordValueViewer& HDBRecordValueViewerFactory::Keep(Viewer viewer) {
  // The reference points at the viewer on the heap, not into the vector, so later additions do not
  // disturb it.
  return *viewers_.emplace_back(std::move(viewer));
}

HDBRecordValueViewerFactory& GetRecordValueViewerFactory() {
  return GetPageState<HDBRecordValueViewerFactory>();
}

std::optional<HString> FormatRecordFieldValue(uint32_t library, uint32_t record, uint32_t field,
                                              uint32_t view) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  HDBField* column = FindLibraryField(root, field);
  HDBViews* views = GetLibraryViewsOf(root);
  // A library without views counts like an unknown view and gives nullopt below.
  HDBView* shown_in = views ? views->FindView(view) : nullptr;
  if (!column || !shown_in) return std::nullopt;
  HDBRecord* row = FindLibraryRecord(root, record);
  // An empty text, unlike nullopt, tells the caller that field and view exist but the record does
  // not.
  if (!row) return HString();

  HDBRecordValueViewerFactory& factory = GetRecordValueViewerFactory();
  HDBRecordValueViewer& viewer = factory.CreateReadableFieldViewer(*column, shown_in);
  const OutputCapture output;
  viewer.WriteValue(*row);
  // Releasing here keeps a page that formats many values from piling up viewers and getters until
  // its end.
  factory.ReleaseViewer(viewer);
  return HString(output.GetText());
}
