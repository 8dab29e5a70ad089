/*
 * Picks the object that writes a column's values as markup, and keeps it for the page. A field
 * goes through CreateViewerForField, which finds the field whose type counts, to
 * CreateFieldViewer, which looks that type up in kViewers and calls the maker found there with a
 * ViewerParts. Record information and calendar keys have paths of their own, which take no row of
 * that table. All paths end in Keep, which stores the viewer in viewers_ and hands out a
 * reference. ReleaseViewer ends a viewer early together with its getter, and the reference must
 * not be used after that.
 */
#include "dbapp/values/unreached/viewers/viewer_factory.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/views/view.h"
#include "dbapp/values/getters/getter_factory.h"
#include "dbapp/values/unreached/viewers/count_button_viewer.h"
#include "dbapp/values/unreached/viewers/file_viewer.h"
#include "dbapp/values/unreached/viewers/link_viewers.h"
#include "dbapp/values/unreached/viewers/number_viewers.h"
#include "dbapp/values/unreached/viewers/text_viewers.h"
#include "dbapp/values/unreached/viewers/time_viewers.h"
#include "foundation/page_state.h"
#include "server/response.h"
#include "server/stored.h"

using namespace dbapp;
using enum HDBFieldType;
using std::make_unique;

namespace {

using Viewer = std::unique_ptr<HDBRecordValueViewer>;

// What a viewer of a field is made of. `settings` is the field that has the type.
struct ViewerParts {
  // Reads through `field`, not `settings`: for a Relation the values come by way of the Relation
  // itself, while type and settings come from the field that it shows.
  HDBFieldValueGetter& GetGetter() const { return getters.CreateFieldGetter(field); }
  HDBDateTimeValueFormat& GetDateFormat() const {
    return HDBDateTimeValueFormatFactory::GetInstance().CreateFieldDateFormat(settings);
  }
  Seconds GetSeconds() const {
    return HasFlag(settings, "Second") ? Seconds::kShown : Seconds::kHidden;
  }

  HDBField& field;
  HDBField& settings;
  // Null without a view; the makers pass it on as it is.
  HObject* format;
  // The stored or the preview factory, chosen once in CreateFieldViewer, so that no maker has to
  // ask which records are read.
  HDBValueGetterFactory& getters;
};

using NumberFormat = HDBNumberValueViewer::HDBRecordNumberValueFormat;

// Each instance has the signature that kViewers holds, so a viewer class that needs only a getter
// takes a row in the table and no function of its own.
template <class ValueViewer>
Viewer MakePlain(const ViewerParts& parts) {
  return make_unique<ValueViewer>(parts.GetGetter());
}

template <class ValueViewer>
Viewer MakeFormatted(const ViewerParts& parts) {
  return make_unique<ValueViewer>(parts.GetGetter(), parts.field, parts.settings, parts.format);
}

Viewer MakeLinesViewer(const ViewerParts& parts) {
  return make_unique<HDBLinesValueViewer>(parts.GetGetter(), parts.format);
}

Viewer MakeNumberViewer(const ViewerParts& parts) {
  return make_unique<HDBNumberValueViewer>(parts.GetGetter(), NumberFormat(parts.settings));
}

// The getter has to be the calculating one of `field`, while the number's format is that of
// `settings`; for a Relation these are two different fields.
Viewer MakeCalcViewer(const ViewerParts& parts) {
  return make_unique<HDBCalculateValueViewer>(parts.getters.CreateCalculateGetter(parts.field),
                                              NumberFormat(parts.settings));
}

Viewer MakeURLViewer(const ViewerParts& parts) {
  return make_unique<HDBURLValueViewer>(parts.getters.CreateURLGetter(parts.field));
}

template <class ValueViewer>
Viewer MakeWithSettings(const ViewerParts& parts) {
  return make_unique<ValueViewer>(parts.GetGetter(), parts.settings);
}

template <class ValueViewer>
Viewer MakeWithField(const ViewerParts& parts) {
  return make_unique<ValueViewer>(parts.GetGetter(), parts.field);
}

// The kinds of value that a calculation with times can have, with the getter that both share.
Viewer MakeTimeViewer(HDBFieldType kind, HDBValueGetter& getter, const ViewerParts& parts) {
  // The date format is asked for only in the branches that use it, so a span never makes one.
  if (kind == kDate) return make_unique<HDBDateValueViewer>(getter, parts.GetDateFormat());
  if (kind == kTime) {
    return make_unique<HDBTimeValueViewer>(getter, parts.GetDateFormat(), parts.GetSeconds());
  }
  if (kind == kDateTime) {
    return make_unique<HDBDateTimeValueViewer>(getter, parts.GetDateFormat(), parts.GetSeconds());
  }
  if (kind == kTimeSpan) return make_unique<HDBTimeSpanValueViewer>(getter, parts.settings);
  if (kind == kDateSpan) return make_unique<HDBDateSpanValueViewer>(getter, parts.settings);
  // MakeTimeCalcViewer hands this null on to HDBTimeCalcValueViewer, for a calculation whose
  // result is none of the kinds above.
  return nullptr;
}

// The type is a template argument because a function in kViewers receives only the parts.
// MakeMomentViewer<kDate>, for example, calls MakeTimeViewer with kDate and the plain getter of
// the field.
template <HDBFieldType kType>
Viewer MakeMomentViewer(const ViewerParts& parts) {
  return MakeTimeViewer(kType, parts.GetGetter(), parts);
}

// The outer viewer and the inner one that formats the result share one getter. ReleaseViewer gives
// back a single getter for each viewer, so a second one made here would stay behind.
Viewer MakeTimeCalcViewer(const ViewerParts& parts) {
  HDBCalculateValueGetter& getter = parts.getters.CreateCalculateGetter(parts.field);
  return make_unique<HDBTimeCalcValueViewer>(
      getter, MakeTimeViewer(GetTimeCalcValueKindOf(parts.settings), getter, parts));
}

// Whoever shows a Relation field asks for the type of the field behind it.
Viewer RefuseRelation(const ViewerParts&) { throw HServerException(kErrorInternal); }

// One row for each type that can be shown; a type without a row makes CreateFieldViewer throw.
// kDateSpan has none, since it occurs here only as the result of a time calculation. A new type
// needs a row, and a maker if none of the templates fits its viewer's constructor.
constexpr ByFieldType<Viewer (*)(const ViewerParts& parts)> kViewers({
    {kString, MakeLinesViewer},
    {kText, MakeLinesViewer},
    {kNumber, MakeNumberViewer},
    {kURL, MakeURLViewer},
    {kBoolean, MakePlain<HDBBooleanValueViewer>},
    {kRadio, MakePlain<HDBStringValueViewer>},
    {kSelect, MakePlain<HDBStringValueViewer>},
    {kUser, MakePlain<HDBStringValueViewer>},
    {kDate, MakeMomentViewer<kDate>},
    {kTime, MakeMomentViewer<kTime>},
    {kDateTime, MakeMomentViewer<kDateTime>},
    {kFile, MakeFormatted<HDBFileValueViewer>},
    {kImage, MakeFormatted<HDBImageValueViewer>},
    {kCalc, MakeCalcViewer},
    {kNumbering, MakePlain<HDBStringValueViewer>},
    {kTimeSpan, MakeMomentViewer<kTimeSpan>},
    {kTimeCalc, MakeTimeCalcViewer},
    {kRelation, RefuseRelation},
    {kAppAddress, MakeWithField<HDBApplicationValueViewer>},
    {kAppFile, MakeWithField<HDBApplicationValueViewer>},
    {kCountButton, MakeWithField<HDBCountButtonValueViewer>},
    {kCurTimeCalc, MakeTimeCalcViewer},
    {kCheckBoxList, MakeWithSettings<HDBCheckBoxListValueViewer>},
});

HDBValueGetter& CreateInfoGetter(HDBRecordInfo::Code kind) {
  return HDBValueGetterFactory::GetInstance().CreateRecordInfoGetter(kind);
}

Viewer MakeInfoViewer(HDBRecordInfo::Code kind, HDBView* view) {
  switch (kind) {
    case HDBRecordInfo::kNumber:
      return make_unique<HDBNumberValueViewer>(
          CreateInfoGetter(kind), HDBNumberValueViewer::HDBRecordInfoNumberValueFormat());
    case HDBRecordInfo::kCreator:
    case HDBRecordInfo::kModifier:
      return make_unique<HDBLinesValueViewer>(CreateInfoGetter(kind),
                                              view ? view->GetRecordInfoFormat(kind) : nullptr);
    // The view goes on unchecked here, null included, while the case above asks it for a format
    // only when there is one.
    case HDBRecordInfo::kCreationTime:
    case HDBRecordInfo::kChangeTime:
      return make_unique<HDBDateTimeValueViewer>(
          CreateInfoGetter(kind),
          HDBDateTimeValueFormatFactory::GetInstance().CreateRecordInfoDateFormat(view, kind));
    default:
      throw HServerException(kErrorInternal);
  }
}

// Null when the view's key is no date.
HDBValueGetter* CreateCalendarKeyGetter(HDBView& view) {
  // The key has three forms: empty means the creation time, a string names a kind of record
  // information, and anything else is taken as the number of a field.
  const HValue key = view.GetDateFID();
  if (key.IsEmpty()) return &CreateInfoGetter(HDBRecordInfo::kCreationTime);
  if (key.GetType() == HValue::kString) {
    const HDBRecordInfo::Code kind = HDBRecordInfo::GetInfoCode(key.GetString());
    // A string that names the modifier, for example, is no time and gives null, which
    // CreateCalendarKeyViewer turns into an empty viewer.
    const bool is_time = kind == HDBRecordInfo::kCreationTime || kind == HDBRecordInfo::kChangeTime;
    return is_time ? &CreateInfoGetter(kind) : nullptr;
  }
  HTarget* root = GetLibraryRootOf(view);
  HDBField* field = root ? FindLibraryField(*root, key.GetDWord()) : nullptr;
  return field ? &HDBValueGetterFactory::GetInstance().CreateFieldGetter(*field) : nullptr;
}

}  // namespace

HDBRecordValueViewer& HDBRecordValueViewerFactory::CreateViewerForField(HDBField& field,
                                                                        HDBView* view,
                                                                        ViewedRecords records) {
  // `field` stays the source of the values and `shown` gives type and settings. This is also why
  // kRelation does not reach the table from here: the type asked for is that of the field behind
  // it.
  HDBField* shown = FindShownField(field);
  if (!shown) return Keep(make_unique<HDBEmptyValueViewer>());
  return CreateFieldViewer(shown->GetTypeCode(), field, *shown, view, records);
}

HDBRecordValueViewer& HDBRecordValueViewerFactory::CreateReadableFieldViewer(
    HDBField& field, HDBView* view, ViewedRecords records) {
  // Checked before anything is looked up, so a refused field gets neither a getter nor a format.
  if (!IsReadPermitted(field)) return Keep(make_unique<HDBEmptyValueViewer>());
  return CreateViewerForField(field, view, records);
}

HDBRecordValueViewer& HDBRecordValueViewerFactory::CreateFieldViewer(
    HDBFieldType type, HDBField& field, HDBField& settings, HDBView* view, ViewedRecords records) {
  HDBValueGetterFactory& getters = records == ViewedRecords::kPreview
                                       ? HDBPreviewValueGetterFactory::GetInstance()
                                       : HDBValueGetterFactory::GetInstance();
  // An unknown type throws before a viewer is stored, so viewers_ stays as it was.
  const auto* make = kViewers.Find(type);
  if (!make) throw HServerException(kErrorInternal);
  // The parts live only until the maker returns. A viewer may hold on to the fields and the
  // getter, but not to the parts themselves.
  return Keep((*make)({.field = field,
                       .settings = settings,
                       .format = view ? view->FindFieldFormat(field) : nullptr,
                       .getters = getters}));
}

HDBRecordValueViewer& HDBRecordValueViewerFactory::CreateRecordInfoViewer(HDBRecordInfo::Code kind,
                                                                          HDBView* view) {
  return Keep(MakeInfoViewer(kind, view));
}

HDBRecordValueViewer& HDBRecordValueViewerFactory::CreateCalendarKeyViewer(HDBView& view) {
  HDBValueGetter* getter = CreateCalendarKeyGetter(view);
  if (!getter) return Keep(make_unique<HDBEmptyValueViewer>());
  return Keep(make_unique<HDBCalendarKeyValueViewer>(*getter));
}

void HDBRecordValueViewerFactory::ReleaseViewer(HDBRecordValueViewer& viewer) {
  // Taken before the erasure, because the viewer cannot be asked for its getter once it is gone.
  const HDBValueGetter* getter = &viewer.GetGetter();
  // A viewer that this factory does not keep, such as one made by another, is left alone, and so
  // is its getter. Otherwise the viewer ends first, so it never outlives the getter that it refers
  // to.
  if (std::erase_if(viewers_, [&](const Viewer& kept) { return kept.get() == &viewer; }) == 0)
    return;
  // The viewer does not tell which factory made its getter, so the stored one is tried first and
  // the preview one only when that does not know it.
  if (!HDBValueGetterFactory::GetInstance().ReleaseGetter(getter))
    HDBPreviewValueGetterFactory::GetInstance().ReleaseGetter(getter);
}

// The vector owns pointers, not viewers, so references handed out earlier stay valid when it grows
// or when another viewer is erased.
HDBRecordValueViewer& HDBRecordValueViewerFactory::Keep(Viewer viewer) {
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
  HDBView* shown_in = views ? views->FindView(view) : nullptr;
  // Decided before the record is looked up: with both the view and the record unknown the answer
  // is nullopt, not an empty text.
  if (!column || !shown_in) return std::nullopt;
  HDBRecord* row = FindLibraryRecord(root, record);
  if (!row) return HString();

  HDBRecordValueViewerFactory& factory = GetRecordValueViewerFactory();
  HDBRecordValueViewer& viewer = factory.CreateReadableFieldViewer(*column, shown_in);
  // Collects what WriteValue sends to the output. It starts only after the viewer is made and
  // lasts until the function returns, so the text is copied out while it still exists.
  const OutputCapture output;
  viewer.WriteValue(*row);
  factory.ReleaseViewer(viewer);
  return HString(output.GetText());
}
