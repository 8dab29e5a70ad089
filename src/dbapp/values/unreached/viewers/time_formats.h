// Where a column finds the code of the form in which it shows dates and times. The codes are told
// in foundation/values/date_format.h.
#pragma once

#include <memory>
#include <vector>

#include "dbapp/core/text/keywords.h"
#include "foundation/text/string.h"

class HDBField;
class HDBView;
class HObject;

class HDBDateTimeValueFormat {
 public:
  virtual ~HDBDateTimeValueFormat() = default;
  // Empty for the plain form.
  virtual HString GetFormatCode() const = 0;
};

// The "ViewFormat" of a field.
class HDBRecordDateTimeValueFormat : public HDBDateTimeValueFormat {
 public:
  explicit HDBRecordDateTimeValueFormat(HDBField& field) : field_(field) {}
  HString GetFormatCode() const override;

 private:
  HDBField& field_;
};

// The "Type" of a view's format for one of the records' own times. That format may be null.
class HDBRecordInfoDateTimeValueFormat : public HDBDateTimeValueFormat {
 public:
  explicit HDBRecordInfoDateTimeValueFormat(HObject* format) : format_(format) {}
  HString GetFormatCode() const override;

 private:
  HObject* format_;
};

// Owns what it makes, to the end of the page.
class HDBDateTimeValueFormatFactory {
 public:
  static HDBDateTimeValueFormatFactory& GetInstance();

  HDBDateTimeValueFormat& CreateFieldDateFormat(HDBField& field);
  // The view may be null.
  HDBDateTimeValueFormat& CreateRecordInfoDateFormat(HDBView* view, HDBRecordInfo::Code kind);

 private:
  std::vector<std::unique_ptr<HDBDateTimeValueFormat>> formats_;
};
