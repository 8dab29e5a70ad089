// Where the conditional formats of views and form views lie. By ids, an unknown view, form view or
// field is kErrorObjectMissing; null means that the column or item has no rules.
#pragma once

#include <cstdint>

#include "dbapp/schema/formats/condition_formats.h"

class HDBField;
class HDBView;

HDBConditionFormats& GetOrCreateViewFieldConditionFormats(HDBView& view, HDBField& field);
HDBConditionFormats* GetViewFieldConditionFormats(uint32_t library, uint32_t view, uint32_t field);
HDBConditionFormats& GetOrCreateViewFieldConditionFormatsById(uint32_t library, uint32_t view,
                                                              uint32_t field);

HDBConditionFormats& GetOrCreateViewInfoConditionFormats(HDBView& view, HDBRecordInfo::Code column);
HDBConditionFormats* GetViewInfoConditionFormats(uint32_t library, uint32_t view,
                                                 HDBRecordInfo::Code column);
HDBConditionFormats& GetOrCreateViewInfoConditionFormatsById(uint32_t library, uint32_t view,
                                                             HDBRecordInfo::Code column);

HDBConditionFormats* GetFormViewFieldConditionFormats(uint32_t library, uint32_t form_view,
                                                      uint32_t field);
HDBConditionFormats& GetOrCreateFormViewFieldConditionFormatsById(uint32_t library,
                                                                  uint32_t form_view,
                                                                  uint32_t field);

HDBConditionFormats* GetFormViewItemConditionFormats(uint32_t library, uint32_t form_view,
                                                     HDBRecordInfo::Code item);
HDBConditionFormats& GetOrCreateFormViewItemConditionFormatsById(uint32_t library,
                                                                 uint32_t form_view,
                                                                 HDBRecordInfo::Code item);

// This makes the list when it is missing.
HDBRowConditionFormats& GetViewRowConditionFormatsById(uint32_t library, uint32_t view);
// This makes nothing, and answers null for an unknown view too.
HDBRowConditionFormats* GetViewRowConditionFormats(uint32_t library, uint32_t view);
