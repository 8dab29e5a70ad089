// A tag viewer writes the cells of one column of a table of records: the "td" with its class and
// id, around what a value viewer writes. Whoever makes the table owns it; it owns nothing itself.
#pragma once

#include <vector>

#include "dbapp/core/fields/field_type.h"
#include "foundation/values/named_table.h"
#include "objectdb/model/object.h"

class HDBConditionFormat;
class HDBConditionFormats;
class HDBField;
class HDBFieldRelation;
class HDBRecordValueViewer;
class HDBView;
class HRecord;

// Pages call:
//
//   View(record, plain, compact, class)   the cell; all but the record may be left out
//   ViewValue(record)                     the value without a cell
//   HitConditionFormat(record)            the conditional format that holds for the record
//   FieldID()
//   SetOpt(…)                             see HDBRecordValueViewer::SetOption
class HDBRecordTagViewer : public HObject {
 public:
  // The view, whose formats apply, may be null.
  HDBRecordTagViewer(HDBRecordValueViewer& viewer, HDBView* view) : viewer_(viewer), view_(view) {}

  HValue CallMethod(const char* name, const HArgs& args) override;

  void WriteCell(HRecord& record);
  // With the value's plain form, and without links or the class that the page has added.
  void WritePlainCell(HRecord& record);

  // The first of the column's conditional formats that holds, or null.
  HDBConditionFormat* FindHitConditionFormat(HRecord& record);
  // That format's class, else the column's.
  HString GetCellClass(HRecord& record);
  // The column's class and the record's number.
  HString GetCellId(HRecord& record);
  virtual HValue GetFieldID() const = 0;

 protected:
  HDBView* GetView() const { return view_; }

  virtual HString GetBaseClass() const = 0;
  virtual HString GetHitClass(HDBConditionFormat& rule) const = 0;
  virtual HDBConditionFormats* GetConditionFormats() const = 0;
  virtual bool IsNoWrap() const = 0;
  virtual bool UsesTeletype() const = 0;
  // What follows the value within the cell.
  virtual void WriteCellExtras(HRecord&) {}

 private:
  using Method = HValue (HDBRecordTagViewer::*)(const HArgs&);
  static const Named<Method> kMethods[];

  HValue View(const HArgs& args);
  HValue ViewValue(const HArgs& args);
  HValue GetHitConditionValue(const HArgs& args);
  HValue FieldID(const HArgs&) { return GetFieldID(); }
  HValue SetOpt(const HArgs& args);

  void WriteCellStart(HRecord& record, const HString& extra_class);
  void WriteCellEnd();

  HDBRecordValueViewer& viewer_;
  HDBView* view_;
  HString extra_class_;
};

// The column of a field. On a page that sets "LookupLinkPage", a value that is the key of relations
// is followed by the links to what they find.
class HDBRecordValueTagViewer : public HDBRecordTagViewer {
 public:
  HDBRecordValueTagViewer(HDBRecordValueViewer& viewer, HDBView* view, HDBField& field);

  HValue GetFieldID() const override;

 protected:
  HString GetBaseClass() const override;
  HString GetHitClass(HDBConditionFormat& rule) const override;
  HDBConditionFormats* GetConditionFormats() const override;
  // These two do for old browsers what a style sheet does for the others.
  bool IsNoWrap() const override;
  bool UsesTeletype() const override;
  void WriteCellExtras(HRecord& record) override;

 private:
  HDBField& field_;
  HDBFieldType shown_type_;  // behind relations and calculations
  uint32_t library_;
  std::vector<HDBFieldRelation*> links_;
};
