/*
 * Supplies the format code of a date column, from the field or from a view's format for the
 * records' own times. The code is looked up at each call, not when the object is made. The factory
 * belongs to the page and owns these objects, so viewers may keep plain references.
 */
#include "dbapp/values/unreached/viewers/time_formats.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/schema/views/view.h"
#include "foundation/page_state.h"

HString HDBRecordDateTimeValueFormat::GetFormatCode() const {
  return field_.GetProperty("ViewFormat").GetString();
}

HString HDBRecordInfoDateTimeValueFormat::GetFormatCode() const {
  return format_ ? format_->GetProperty("Type").GetString() : HString();
}

HDBDateTimeValueFormatFactory& HDBDateTimeValueFormatFactory::GetInstance() {
  return GetPageState<HDBDateTimeValueFormatFactory>();
}

HDBDateTimeValueFormat& HDBDateTimeValueFormatFactory::CreateFieldDateFormat(HDBField& field) {
  // Growing the vector moves only the owning pointers, so references handed out earlier stay
  // valid.
  return *formats_.emplace_back(std::make_unique<HDBRecordDateTimeValueFormat>(field));
}

HDBDateTimeValueFormat& HDBDateTimeValueFormatFactory::CreateRecordInfoDateFormat(
    HDBView* view, HDBRecordInfo::Code kind) {
  HObject* format = view ? view->GetRecordInfoFormat(kind) : nullptr;
  return *formats_.emplace_back(std::make_unique<HDBRecordInfoDateTimeValueFormat>(format));
}
