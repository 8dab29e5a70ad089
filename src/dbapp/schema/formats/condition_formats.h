// Rules by which a cell or a row changes its look with the record. Their conditions are built by
// HDBLibraryRules at the first test and kept while the rule stays in memory; a rule of which none
// can be made never holds.
#pragma once

#include <cstdint>
#include <memory>

#include "dbapp/core/records/library_row_set.h"
#include "dbapp/schema/queries/value_test.h"

class HDBFalseSearchCondition : public HDBSearchCondition {
 public:
  bool Evaluate(HObject*) override { return false; }
};
std::unique_ptr<HDBSearchCondition> NewFalseSearchCondition();

// What a form says about a conditional format.
struct ConditionFormatSettings {
  HString name = {};
  HValue field = {};  // an id, or a word of HDBRecordInfo
  HValue value = {};
  bool login = false;
  HString operator_name = {};
  HString background = {};
  HString color = {};
  uint32_t size = 0;
  bool bold = false;
  bool italic = false;
  bool underline = false;
  uint32_t day_span = 0;
  HString day_span_unit = {};
  int32_t day = 0;
};

// A rule for a column of a view or an item of a form view.
class HDBConditionFormat : public dbapp::ValueTest<dbapp::DesignPart> {
 public:
  static constexpr char kClassName[] = "DBConditionFormat";

  using ValueTest::ValueTest;
  const char* GetClassName() const override { return kClassName; }

  void SetName(const HString& name) { SetPropertyString(dbapp::kPartName, name); }
  // What is tested: a field by its id, or what a word of HDBRecordInfo names.
  HValue GetFieldIdValue() { return Read(HDBQuery::kField); }
  void SetFieldId(uint32_t field) { SetPropertyDWord(HDBQuery::kField, field); }
  void SetFieldIdText(const HString& word) { SetPropertyString(HDBQuery::kField, word); }
  // Whether the visitor's name takes the place of the value.
  bool GetLogin() { return ReadFlag(HDBQuery::kLogin); }
  void SetLogin(bool on) { WriteFlag(HDBQuery::kLogin, on); }

  HString GetBgColor() { return ReadText(kBackground); }
  void SetBgColor(const HString& color) { SetPropertyString(kBackground, color); }
  HString GetColor() { return ReadText(kColor); }
  void SetColor(const HString& color) { SetPropertyString(kColor, color); }
  uint32_t GetSize() { return ReadId(kSize); }
  void SetSize(uint32_t size) { SetPropertyDWord(kSize, size); }
  bool GetBold() { return ReadFlag(kBold); }
  void SetBold(bool on) { WriteFlag(kBold, on); }
  bool GetItalic() { return ReadFlag(kItalic); }
  void SetItalic(bool on) { WriteFlag(kItalic, on); }
  bool GetUnderline() { return ReadFlag(kUnderline); }
  void SetUnderline(bool on) { WriteFlag(kUnderline, on); }

  void CopyTo(HDBConditionFormat& other);
  void CopyFrom(const ConditionFormatSettings& settings);

  bool Matches(HObject& record);
  void PrepareSearchCondition();

 private:
  static constexpr char kBackground[] = "BgColor";
  static constexpr char kColor[] = "Color";
  static constexpr char kSize[] = "Size";
  static constexpr char kBold[] = "Bold";
  static constexpr char kItalic[] = "Italic";
  static constexpr char kUnderline[] = "Underline";

  std::unique_ptr<HDBSearchCondition> condition_;
};

// The rules of one column or item, as the child "Conditions" of its format.
class HDBConditionFormats : public dbapp::PartList<HDBConditionFormat> {
 public:
  static constexpr char kClassName[] = "DBConditionFormats";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }

  HDBConditionFormat* FindFormat(uint32_t id) { return FindPart(id); }
  // The first rule that holds gives the look; null when none does.
  HDBConditionFormat* FindFirstMatch(HObject& record);
  // Replaces the other's rules.
  void CopyTo(HDBConditionFormats& other);
};

// A rule for the rows of a view, which holds where its query finds the record. The look is
// "BgColor" and the children "Font" and "Style", as in formats/view_format.h.
class HDBRowConditionFormat : public dbapp::FilteredPart {
 public:
  static constexpr char kClassName[] = "DBRowConditionFormat";

  using FilteredPart::FilteredPart;
  const char* GetClassName() const override { return kClassName; }
  // Pages also read "CheckAlive".
  HValue GetProperty(const char* name) override;

  // Whether the fields of its query still exist.
  bool CheckAlive();
  // Fields that the visitor may not read are not looked at.
  bool Matches(HObject& record);
  void PrepareSearchCondition(uint32_t library);
  void CopyTo(HDBRowConditionFormat& other);

 private:
  std::unique_ptr<HDBSearchCondition> condition_;
};

class HDBRowConditionFormats : public dbapp::PartList<HDBRowConditionFormat> {
 public:
  static constexpr char kClassName[] = "DBRowConditionFormats";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }
  HDBRowConditionFormat* FindFormat(uint32_t id) { return FindPart(id); }
};

namespace dbapp {

// The rules of a format; null without them, and without the format.
HDBConditionFormats* FindConditionFormats(HObject* format);
HDBConditionFormats& GetOrCreateConditionFormats(HObject& format);
// The rules of the source, if it has such a list, replace those of the target.
void CopyConditionFormats(HObject& target, HObject& source);

inline constexpr char kRowFormatsKey[] = "RowConditionFormats";  // of a view

}  // namespace dbapp

HDBRowConditionFormats& GetOrCreateRowConditionFormats(HObject& view);
