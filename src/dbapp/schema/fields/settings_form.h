#pragma once

#include <initializer_list>

#include "dbapp/core/fields/field.h"
#include "foundation/values/properties.h"

namespace dbapp {

// A field with the arguments that its settings are taken from.
struct SettingsForm {
  HTarget& root;
  HDBField& field;
  const HProperties& arguments;

  HValue Get(std::string_view name) const { return arguments.GetValue(name); }
  HString GetText(std::string_view name) const { return Get(name).GetString(); }

  // Store arguments under their own names: as they came, in the field or in another object, and as
  // texts.
  void Copy(std::initializer_list<const char*> keys) const { CopyTo(field, keys); }
  void CopyTo(HObject& target, std::initializer_list<const char*> keys) const;
  void CopyTexts(std::initializer_list<const char*> keys) const;
  // Fills the owner's list of that key with every value of the argument.
  HVector& FillList(HObject& owner, const char* key, std::string_view name) const;
  // The span in the arguments from prefix + "Day" + suffix to the same with "Second"; empty without
  // any. kErrorInvalidSpanConstant for one that is too long.
  HValue GetSpan(const char* prefix, const HString& suffix) const;
};

void RemoveProperties(HObject& object, std::initializer_list<const char*> keys);

// "Decimal" and how numbers look.
void ApplyNumberLook(const SettingsForm& form);

// The types that have a formula or units of time.
void ApplyCalcSettings(const SettingsForm& form);
void ApplyTimeSpanSettings(const SettingsForm& form);
void ApplyTimeCalcSettings(const SettingsForm& form);

}  // namespace dbapp
