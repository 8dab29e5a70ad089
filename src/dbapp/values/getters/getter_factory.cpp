#include "dbapp/values/getters/getter_factory.h"

#include "foundation/page_state.h"

template <class Getter, class Source>
Getter& HDBValueGetterFactory::Make(Source& source) {
  return static_cast<Getter&>(*getters_.emplace_back(std::make_unique<Getter>(source)));
}

HDBValueGetterFactory& HDBValueGetterFactory::GetInstance() {
  return GetPageState<HDBValueGetterFactory>();
}

HDBRecordInfoGetter& HDBValueGetterFactory::CreateRecordInfoGetter(HDBRecordInfo::Code kind) {
  return Make<HDBRecordInfoGetter>(kind);
}

HDBFieldValueGetter& HDBValueGetterFactory::CreateFieldGetter(HDBField& field) {
  return Make<HDBFieldValueGetter>(field);
}

HDBURLValueGetter& HDBValueGetterFactory::CreateURLGetter(HDBField& field) {
  return Make<HDBURLValueGetter>(field);
}

HDBNumberingValueGetter& HDBValueGetterFactory::CreateNumberingGetter(HDBField& field) {
  return Make<HDBNumberingValueGetter>(field);
}

HDBCalculateValueGetter& HDBValueGetterFactory::CreateCalculateGetter(HDBField& field) {
  return Make<HDBCalculateValueGetter>(field);
}

HDBApplicationValueGetter& HDBValueGetterFactory::CreateApplicationGetter(HDBField& field) {
  return Make<HDBApplicationValueGetter>(field);
}

bool HDBValueGetterFactory::ReleaseGetter(const HDBValueGetter* getter) {
  return std::erase_if(getters_, [getter](const auto& own) { return own.get() == getter; }) != 0;
}

HDBPreviewValueGetterFactory& HDBPreviewValueGetterFactory::GetInstance() {
  return GetPageState<HDBPreviewValueGetterFactory>();
}

HDBFieldValueGetter& HDBPreviewValueGetterFactory::CreateFieldGetter(HDBField& field) {
  return Make<HDBPreviewFieldValueGetter>(field);
}

HDBURLValueGetter& HDBPreviewValueGetterFactory::CreateURLGetter(HDBField& field) {
  return Make<HDBPreviewURLValueGetter>(field);
}

HDBCalculateValueGetter& HDBPreviewValueGetterFactory::CreateCalculateGetter(HDBField& field) {
  return Make<HDBPreviewCalculateValueGetter>(field);
}
