// The stored ways to present a library's records: which columns a list has, how they look, and for
// calendars and categories which field places a record.
#pragma once

#include <cstdint>

#include "dbapp/core/design_part.h"
#include "dbapp/core/text/keywords.h"

class HDBConditionFormats;
class HDBField;
class HDBRowConditionFormats;
class HDBViews;

// Its columns are the fields of "FIDs" and the records' own information that "RIs" names; their
// formats are told in formats/view_format.h. Pages also find "Count", "ViewIcon" and "InlineEdit".
class HDBView : public dbapp::DesignPart {
 public:
  static constexpr char kClassName[] = "DBView";
  static constexpr char kType[] = "Type";
  static constexpr char kFormView[] = "FVID";  // empty or "all" for the library's own layout
  static constexpr char kInfoColumns[] = "RIs";

  // The numbers are stored.
  enum class Kind : int32_t { kPlain = 0, kForm = 1, kCalendar = 2, kCategory = 3 };

  using DesignPart::DesignPart;
  const char* GetClassName() const override { return kClassName; }
  // Pages also read "EnableAccess" and "UseFVID".
  HValue GetProperty(const char* name) override;

  Kind GetKind() { return static_cast<Kind>(ReadNumber(kType)); }
  void SetKind(Kind kind) { SetPropertyLong(kType, static_cast<int32_t>(kind)); }
  HValues& GetFieldColumns() { return GetValueList(dbapp::kFieldIdsKey); }
  HValues& GetInfoColumns() { return GetValueList(kInfoColumns); }

  // Unless its list grants the visitor all four rights and he may use the form view, date field or
  // category field that it stands on. One that is gone denies it too, or raises
  // kErrorObjectMissing; for a category that is kErrorCategoryMissing, and
  // kErrorCategoryNotSortable for one that cannot be sorted by.
  bool IsDenied(OnMissingPart on_missing = OnMissingPart::kAnswerNo);
  // The form view that shows its records, 0 for the library's own layout. kErrorFormViewDenied when
  // the visitor may not use that, kErrorObjectMissing when it is gone.
  uint32_t GetUsableFormViewID();

  // A calendar places records by a field, or by the time that a name tells. Neither is a column
  // then, nor is the field the title.
  HValue GetDateFID() { return Read(kDateField); }
  void SetDateFID(uint32_t field);
  void SetDateColumnName(const HString& name);
  int32_t GetDateUnit() { return ReadNumber(kDateUnit); }
  void SetDateUnit(int32_t unit) { SetPropertyLong(kDateUnit, unit); }
  uint32_t GetTitleFID() { return ReadId(kTitleField); }
  void SetTitleFID(uint32_t field) { SetPropertyDWord(kTitleField, field); }
  uint32_t GetTitleFID2() { return ReadId(kSecondTitleField); }
  void SetTitleFID2(uint32_t field) { SetPropertyDWord(kSecondTitleField, field); }
  HString GetDefaultCalendar() { return ReadText(kDefaultCalendar); }
  void SetDefaultCalendar(const HString& text) { SetPropertyString(kDefaultCalendar, text); }
  // The month shown first. "pos" means that of the position, which is therefore set after it.
  HString GetStartMonth() { return ReadText(kStartMonth); }
  void SetStartMonth(const HString& text);
  HDate GetStartPos() { return Read(kStartPos).GetDate(); }
  void SetStartPos(int32_t year, int32_t month) { SetPropertyDate(kStartPos, {year, month, 1}); }

  // The field that groups the records, which is no column then.
  HValue GetCategoryFID() { return Read(kCategoryField); }
  void SetCategoryFID(uint32_t field);

  // The formats of the five columns from the record's number to its modifier. For another code
  // there is none, and making one is kErrorCannotMakeObject.
  HTarget* GetRecordInfoFormat(HDBRecordInfo::Code column);
  HTarget& GetOrCreateRecordInfoFormat(HDBRecordInfo::Code column);
  HTarget& GetOrCreateRecordInfoFormatByName(const HString& name);
  HDBConditionFormats* GetRecordInfoFormatConditions(HDBRecordInfo::Code column);

  HTarget* FindFieldFormat(HDBField& field);
  HTarget& GetOrCreateFieldFormat(HDBField& field);
  HDBConditionFormats* GetFieldFormatConditions(HDBField& field);

  HDBRowConditionFormats* GetRowConditionFormats();

  // Fill a new view. The second gives it a name that no member of the list has.
  void CopyTo(HDBView& target);
  void CopyAs(HDBView& target, HDBViews& views);

 private:
  static constexpr char kDateField[] = "DateFID";
  static constexpr char kDateUnit[] = "DateUnit";
  static constexpr char kTitleField[] = "TitleFID";
  static constexpr char kSecondTitleField[] = "TitleFID2";
  static constexpr char kDefaultCalendar[] = "DefaultCalendar";
  static constexpr char kStartMonth[] = "StartMonth";
  static constexpr char kStartPos[] = "StartPos";
  static constexpr char kCategoryField[] = "CategoryFID";

  bool UsesOwnLayout();
  bool IsFormUsable(OnMissingPart on_missing);
  bool IsDateReadable(OnMissingPart on_missing);
  bool IsCategoryReadable(OnMissingPart on_missing);
  void CopyFormatTo(HDBView& target, const HValue& column);
  void CopyCalendarTo(HDBView& target);
};

class HDBViews : public dbapp::PartList<HDBView> {
 public:
  static constexpr char kClassName[] = "DBViews";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }
  HDBView* FindView(uint32_t id) { return FindPart(id); }
};

namespace dbapp {

// Of the root: the list, the view of all records, and the id of the default view.
inline constexpr char kViewsKey[] = "Views";
inline constexpr char kAllViewKey[] = "AllView";
inline constexpr char kDefaultViewKey[] = "VID";

}  // namespace dbapp

HDBViews* GetLibraryViewsOf(HTarget& root);
HDBViews* GetLibraryViews(uint32_t library);
// 0 stands for the root's default view. kErrorObjectMissing when there is no such view.
HDBView& GetLibraryView(HTarget& root, uint32_t view);

// Whether the view exists and is not denied to the visitor.
bool IsViewUsable(uint32_t library, uint32_t view, OnMissingPart on_missing);
