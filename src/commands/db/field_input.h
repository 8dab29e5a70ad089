// The input of one field on a record's form, in markup that feature phones accept. Its names are
// those that the value editors read: the field's id, with something behind it where it has parts.
#pragma once

#include "foundation/values/value.h"

class HDBField;
class HRecord;

namespace dbapp {

// What a form is for. Pages name the last three "Add", "Reuse" and "Pre".
enum class InputPurpose { kEdit, kAdd, kReuse, kPrefilled };

struct InputRequest {
  HDBField& field;
  // The record that is edited, or that a new one is made from.
  HRecord* record = nullptr;
  InputPurpose purpose = InputPurpose::kEdit;
  // Unless it is empty it takes the place of the record's value, or of the field's default.
  HValue value = {};
};

// Writes it into the page. A field that takes no input is written as text. With the argument "DR"
// the value is that of the "Record" in the form's draft.
void WriteFieldInput(const InputRequest& request);
// What the request sent for it, so that a form that is refused comes back as it was typed. It
// raises what the editor of the field would for a date, time or span that is none. `stored` is the
// value of the record that is edited.
HValue ReadSentInput(HDBField& field, const HValue& stored);

// What the inputs share that are written in modules of their own.
struct FieldInput {
  HDBField& field;
  InputPurpose purpose;
  HRecord* stored_record;  // the one that was given
  HRecord* record;         // the one that the value is taken from: that one, or a draft
  bool is_from_draft;
  HValue value;

  uint32_t GetId() const;
  HValue GetSetting(const char* key) const;
  bool HasSwitch(const char* key) const { return GetSetting(key).GetLong() != 0; }
  // Whether a new record is made from one that does not pass this field's value on.
  bool StartsAfresh() const;
};

// An entry of a list that sends the text which it shows.
void WriteOption(const HString& text);

}  // namespace dbapp
