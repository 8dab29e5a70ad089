// The settings of a field, as the form of a library's designer sends them. Unless something else is
// said, an argument is stored under its own name, and one that is absent removes the setting.
//
//   every type    Name, Comment; where they make sense Necessary, NotReuse, NotDuplicate;
//                 for a lookup LU with RLID and RFID
//   String        Size, MaxLength, Default
//   Text          Cols, Rows, Default, RichEdit
//   Number        Decimal, Min, Max, Default, Unit or UnitText, UnitPos, Comma, Minus
//   URL           as String; Alias, DefaultAlias, OtherWindow
//   Boolean       Default
//   Radio, Select Options (one on each line), Default
//   User          UID (many), Default
//   Date          Current, Text, StartYear, EndYear, ViewFormat; DateTime also Second
//   Time          Second, Current, ViewFormat
//   File          Ext, Inline; Thumbnail with Width and Height
//   Image         as String; Ext; Thumbnail with Width and Height
//   Calc          the look of a Number; RoundDown; CalcType "Operation" with Operand1 (the id of a
//                 field) or Number1, Operator ("Plus", "Minus", "Multi" or "Div"), Operand2 or
//                 Number2; or CalcType "Sum" with OFID (many)
//   Numbering     Prefix, Suffix, ZeroSuppress; Start, or NextNumber once numbering has begun
//   TimeSpan      Unit (of the letters "dhms"), DefaultDay to DefaultSecond, ViewFormat
//   TimeCalc      CalcType, operands and OFID as Calc; Const1, or ConstDay1 to ConstSecond1, and so
//                 for 2, also with ConstYear2 and ConstMonth2; Second or Unit; ViewFormat
//   CurTimeCalc   CalcType, Operator, OperandItem1, CurPattern (1: it comes first, 2: now does);
//                 Unit (also "y" and "M"), RoundUp, ViewFormat or ViewFormatYear
//   Relation      RLID, RFID
//   CountButton   ButtonType ("Vote", "Confirm", "Like", or "Direct" with DirectOn)
//   CheckBoxList  Options, DefaultCheckAll, VerticalDirection
#pragma once

#include "server/form_table.h"

class HDBField;
class HProperties;
class HTarget;

// Takes all settings of the field's present type. It leaves records and indexes alone. What is
// refused raises its code of errors.h, with the settings before it stored.
void ApplyFieldSettings(HTarget& root, HDBField& field, const HProperties& arguments);

// The names above, and what belongs to a new or a changed field beside them ("Type", "Sort",
// "SetExist" and "ResetExist").
FormFields GetFieldSettings();

// For a library from elsewhere: its User fields offer nobody, and links that are not allowed here
// are no defaults.
void ClearUserFieldUIDs(HTarget& root);
void DropDisallowedURLDefaults(HTarget& root);
