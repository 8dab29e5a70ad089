// The values of records as plain text, for mails, logs and the titles of notices.
#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HDBField;
class HDBNotificationCondition;
class HRecord;
class HTarget;
class HValue;

// Writes a value in the form of its field's type, without markup and without the settings of any
// view. What lies in another library or application is shown as far as the reader may read it, and
// of a library also the visitor; whether he may read the record and the field themselves is the
// caller's question. Whatever is missing gives the empty text, or for a calculation a request to
// check its settings.
class HDBMailRecordValueGenerator {
 public:
  // The root of the library whose records are written, and the user who reads the text; 0 is the
  // visitor.
  explicit HDBMailRecordValueGenerator(HTarget& root, uint32_t reader = 0)
      : root_(root), reader_(reader) {}
  virtual ~HDBMailRecordValueGenerator() = default;

  HString FormatFieldValue(HRecord& record, HDBField& field) const;
  // A value that belongs to no record, such as the operand of a condition. An address comes without
  // its alias, and Relation and CurTimeCalc fields give the empty text.
  HString FormatValue(const HValue& value, HDBField& field) const;

 protected:
  // "今日" for "Today", and so on to "NextYear"; empty for any other value.
  virtual HString RelativeDateText(const HValue& value) const;

 private:
  struct TypeText;

  HString DateText(const HValue& value) const;
  HString DateTimeText(const HValue& value, HDBField& field) const;
  HString TimeCalcText(const HValue& value, HDBField& field) const;
  HString CurTimeCalcText(HDBField& field, HRecord& record) const;
  HString RelationText(HDBField& field, HRecord& record) const;

  HTarget& root_;
  uint32_t reader_;
};

// For the value of a notification's condition: it also writes that condition's "DaySpan", as
// "3日後".
class HDBNotificationMailRecordValueGenerator : public HDBMailRecordValueGenerator {
 public:
  HDBNotificationMailRecordValueGenerator(HTarget& root, HDBNotificationCondition& condition)
      : HDBMailRecordValueGenerator(root), condition_(condition) {}

 protected:
  HString RelativeDateText(const HValue& value) const override;

 private:
  HDBNotificationCondition& condition_;
};
