#pragma once

#include <cstdint>

#include "foundation/values/arrays.h"

class HInternalAlertData;
class HObject;

namespace notify {

// The parts of an item key, such as "r-12-3" (alerts/mention_alerts.h tells the forms). Part 0 is
// the application's letter.
class ItemKey {
 public:
  explicit ItemKey(const HValue& key) { parts_.AddSplit(key.GetString(), '-'); }

  int32_t GetCount() const { return parts_.GetCount(); }
  char GetLetter() const { return GetText(0).GetFirstChar(); }
  // Empty, or 0, for a part that is not there.
  HString GetText(int32_t part) const { return part < GetCount() ? parts_[part] : HString(); }
  uint32_t GetNumber(int32_t part) const { return HValue(GetText(part)).GetDWord(); }

 private:
  HStringArray parts_;
};

// Sets what notifications and simple replies both keep of their latest alert: "Modifier",
// "ModifierID", "MTime", "DBType", "Key", "Subject", "Data", "URL", and the key's letter as "Type".
void CopyLatestAlert(const HInternalAlertData& alert, HObject& entry);

}  // namespace notify
