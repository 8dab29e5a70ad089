#pragma once

#include "dbapp/core/text/keywords.h"
#include "foundation/text/string.h"

class HObject;

// The classes that tie the cells, heads and feet of a table of records to its columns. A column is
// a field or a kind of the records' own information; kinds that make no column have no class.
class HDBCSSClassName {
 public:
  HDBCSSClassName() = delete;

  // "record-value-12", "record-value-creator"
  static HString FieldValueClass(const HObject& field);
  static HString RecordInfoValueClass(HDBRecordInfo::Code kind);
  // The same with the id of the conditional format that holds: "record-value-12-7".
  static HString FieldValueHitClass(const HObject& field, const HObject& rule);
  static HString RecordInfoValueHitClass(HDBRecordInfo::Code kind, const HObject& rule);

  // "fieldname-12", "footer-12"
  static HString FieldNameClass(const HObject& field);
  static HString RecordInfoNameClass(HDBRecordInfo::Code kind);
  static HString FooterClass(const HObject& field);
  static HString RecordInfoFooterClass(HDBRecordInfo::Code kind);

  // "comment-3", and for the conditional format of a row "record-cond-7".
  static HString CommentClass(const HObject& object);
  static HString RowConditionClass(const HObject& rule);
};
