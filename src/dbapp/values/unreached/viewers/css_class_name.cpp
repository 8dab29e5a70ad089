/*
 * Builds class names by joining a prefix with an object's id or with the name of an information
 * column. The public methods choose the prefix, two overloads of Join do the work, and the hit
 * classes go through Join twice.
 */
#include "dbapp/values/unreached/viewers/css_class_name.h"

#include "objectdb/model/object.h"

namespace {

constexpr char kValue[] = "record-value";
constexpr char kHead[] = "fieldname";
constexpr char kFoot[] = "footer";

// From HDBRecordInfo::kNumber on.
constexpr const char* kInfoColumns[] = {"number", "create-time", "creator", "modify-time",
                                        "modifier"};

HString Join(const HString& prefix, const HObject& object) {
  return HString::Formatted("%s-%lu", prefix, object.GetOID());
}

HString Join(const char* prefix, HDBRecordInfo::Code kind) {
  // A kind outside this run would index past the table, so it gets an empty name instead.
  if (kind < HDBRecordInfo::kNumber || kind > HDBRecordInfo::kModifier) return {};
  // The subtraction makes kNumber entry 0, so the table must follow the order of the codes:
  // kNumber with the prefix "footer" gives "footer-number".
  return HString::Formatted("%s-%s", prefix, kInfoColumns[kind - HDBRecordInfo::kNumber]);
}

}  // namespace

HString HDBCSSClassName::FieldValueClass(const HObject& field) { return Join(kValue, field); }

HString HDBCSSClassName::RecordInfoValueClass(HDBRecordInfo::Code kind) {
  return Join(kValue, kind);
}

HString HDBCSSClassName::FieldValueHitClass(const HObject& field, const HObject& rule) {
  // The finished class is the prefix of a second join, so rule 7 turns "record-value-12" into
  // "record-value-12-7".
  return Join(FieldValueClass(field), rule);
}

HString HDBCSSClassName::RecordInfoValueHitClass(HDBRecordInfo::Code kind, const HObject& rule) {
  return Join(RecordInfoValueClass(kind), rule);
}

HString HDBCSSClassName::FieldNameClass(const HObject& field) { return Join(kHead, field); }

HString HDBCSSClassName::RecordInfoNameClass(HDBRecordInfo::Code kind) { return Join(kHead, kind); }

HString HDBCSSClassName::FooterClass(const HObject& field) { return Join(kFoot, field); }

HString HDBCSSClassName::RecordInfoFooterClass(HDBRecordInfo::Code kind) {
  return Join(kFoot, kind);
}

HString HDBCSSClassName::CommentClass(const HObject& object) { return Join("comment", object); }

HString HDBCSSClassName::RowConditionClass(const HObject& rule) {
  return Join("record-cond", rule);
}
