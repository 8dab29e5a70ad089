#pragma once

#include <memory>
#include <vector>

#include "dbapp/values/getters/value_getter.h"

// Makes value getters and owns them until they are released, or it ends.
class HDBValueGetterFactory {
 public:
  virtual ~HDBValueGetterFactory() = default;

  // The one of this page.
  static HDBValueGetterFactory& GetInstance();

  HDBRecordInfoGetter& CreateRecordInfoGetter(HDBRecordInfo::Code kind);
  virtual HDBFieldValueGetter& CreateFieldGetter(HDBField& field);
  virtual HDBURLValueGetter& CreateURLGetter(HDBField& field);
  HDBNumberingValueGetter& CreateNumberingGetter(HDBField& field);
  virtual HDBCalculateValueGetter& CreateCalculateGetter(HDBField& field);
  HDBApplicationValueGetter& CreateApplicationGetter(HDBField& field);

  // Ends a getter of this factory. False, and nothing happens, for any other.
  bool ReleaseGetter(const HDBValueGetter* getter);

 protected:
  template <class Getter, class Source>
  Getter& Make(Source& source);

 private:
  std::vector<std::unique_ptr<HDBValueGetter>> getters_;
};

// Its getters read the unsaved record of a form's preview as it is.
class HDBPreviewValueGetterFactory : public HDBValueGetterFactory {
 public:
  static HDBPreviewValueGetterFactory& GetInstance();

  HDBFieldValueGetter& CreateFieldGetter(HDBField& field) override;
  HDBURLValueGetter& CreateURLGetter(HDBField& field) override;
  HDBCalculateValueGetter& CreateCalculateGetter(HDBField& field) override;
};
