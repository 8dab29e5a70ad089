/*
 * Settles what happens to empty values: the value is read once, an empty one becomes a blank, and
 * any other goes to the subclass's WriteFilled.
 */
#include "dbapp/values/unreached/viewers/value_viewer.h"

#include "dbapp/values/unreached/viewers/markup.h"
#include "foundation/page_state.h"

void dbapp::FilledValueViewer::WriteValue(HRecord& record) {
  const HValue value = GetValue(record);
  if (value.IsEmpty()) return markup::WriteBlank();
  WriteFilled(value, record);
}

// The base class keeps only a reference to its getter, so the getter comes from the page's state
// and not from this viewer.
HDBEmptyValueViewer::HDBEmptyValueViewer()
    : HDBRecordValueViewer(GetPageState<HDBEmptyValueGetter>()) {}

void HDBEmptyValueViewer::WriteValue(HRecord&) { dbapp::markup::WriteBlank(); }
