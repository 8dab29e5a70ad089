#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "dbapp/core/fields/field_type.h"
#include "dbapp/core/text/keywords.h"
#include "dbapp/values/unreached/viewers/value_viewer.h"

class HDBField;
class HDBView;

// Whether a viewer reads stored records, or the unsaved one of a form's preview.
enum class ViewedRecords { kStored, kPreview };

// Chooses the viewer of a column, and owns it until it is released or the page ends. A view gives
// the formats of its columns; where it is a pointer it may be null.
class HDBRecordValueViewerFactory {
 public:
  // For a field of any type. A Relation field looks like the field that it shows, and is empty when
  // the visitor may not read that. kErrorInternal for a field of an unknown type.
  HDBRecordValueViewer& CreateViewerForField(HDBField& field, HDBView* view,
                                             ViewedRecords records = ViewedRecords::kStored);
  // The same, but empty also when he may not read the field itself.
  HDBRecordValueViewer& CreateReadableFieldViewer(HDBField& field, HDBView* view,
                                                  ViewedRecords records = ViewedRecords::kStored);
  // Shows the values of `field` as that type, with the settings of the other field. kErrorInternal
  // for kRelation and for what is no type of a field.
  HDBRecordValueViewer& CreateFieldViewer(HDBFieldType type, HDBField& field, HDBField& settings,
                                          HDBView* view, ViewedRecords records);

  // For a column from the record's number to its modifier; kErrorInternal for another kind.
  HDBRecordValueViewer& CreateRecordInfoViewer(HDBRecordInfo::Code kind, HDBView* view);
  // For the days of a calendar view. Empty when its "DateFID" names no field and no time.
  HDBRecordValueViewer& CreateCalendarKeyViewer(HDBView& view);

  // Ends a viewer of this factory, and its getter.
  void ReleaseViewer(HDBRecordValueViewer& viewer);

 private:
  HDBRecordValueViewer& Keep(std::unique_ptr<HDBRecordValueViewer> viewer);

  std::vector<std::unique_ptr<HDBRecordValueViewer>> viewers_;
};

// The one of this page.
HDBRecordValueViewerFactory& GetRecordValueViewerFactory();

// The markup with which a view shows one value of the record of that number, without a cell. It is
// empty for an unknown record; there is none when the field or the view is unknown. A field that
// the visitor may not read looks empty; his right to the record is the caller's question.
std::optional<HString> FormatRecordFieldValue(uint32_t library, uint32_t record, uint32_t field,
                                              uint32_t view);
