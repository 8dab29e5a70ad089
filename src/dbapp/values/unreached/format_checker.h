#pragma once

#include <cstdint>

class HValue;

// Tells which settings of a format mean something for a column.
class HDBFormatFieldChecker {
 public:
  virtual ~HDBFormatFieldChecker() = default;

  // The key is the id of a field of that library, or a word of HDBRecordInfo.
  virtual void Check(uint32_t library, const HValue& key) = 0;
};

// The same for the columns of a view.
class HDBViewFormatFieldChecker final : public HDBFormatFieldChecker {
 public:
  struct Settings {
    bool chop = false;
    bool wrap = false;
    bool font_size = false;
    bool font_color = false;
    bool bold = false;
    bool italic = false;
    bool underline = false;
    bool date_format = false;  // of a record's own times; a field keeps its format itself
    bool file_or_image = false;
    bool rich_text = false;
  };

  HDBViewFormatFieldChecker(uint32_t library, const HValue& key) { Check(library, key); }

  // kErrorObjectMissing for an unknown field, kErrorInternal for a key that is neither a number nor
  // a text. kErrorUnknownFieldType for a field of an unknown type.
  void Check(uint32_t library, const HValue& key) override;
  const Settings& GetApplicable() const { return applicable_; }

 private:
  Settings applicable_;
};
