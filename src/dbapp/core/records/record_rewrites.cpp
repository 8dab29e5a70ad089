/*
 * Carries the stored values along when the fields of a library change. Functions that take a
 * library's id work in batches with a save between them, so what they use in a later batch must
 * not be an object of the library from an earlier one. Those that take the root go through the
 * records once without a save. Where the indexes must keep in step, the change of a value is
 * enclosed in a RecordUpdate, and records that need no change get none.
 */
#include "dbapp/core/records/record_rewrites.h"

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/calculator.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/fields/value_converter.h"
#include "dbapp/core/indexes/field_index.h"
#include "dbapp/core/indexes/sort_definitions.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record.h"
#include "dbapp/core/records/record_update.h"
#include "dbapp/core/records/record_walk.h"
#include "dbapp/core/text/number_text.h"
#include "dbapp/core/text/value_text.h"
#include "script/page_error.h"
#include "server/stored.h"
#include "system/system_logic.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

// The class of the formula decides how the value is calculated. A field that is gone, has no
// formula or is a kCurTimeCalc keeps what the record holds.
void Recalculate(HTarget& root, HDBRecord& record, uint32_t id) {
  HDBField* field = FindLibraryField(root, id);
  Formula* formula = field && field->GetTypeCode() != kCurTimeCalc ? FindFormula(*field) : nullptr;
  if (auto* numbers = dynamic_cast<HDBCalculator*>(formula)) {
    record.SetValueAt(id, numbers->Calculate(root, record, id));
  } else if (auto* times = dynamic_cast<HDBTimeCalculator*>(formula)) {
    record.SetValueAt(id, times->CalculateValue(root, record, id));
  }
}

// Whatever nobody could type into a field for numbers would be lost without a word.
void RequireNumbers(HTarget& root, uint32_t id) {
  constexpr int32_t kMostNamed = 20;
  HString records;
  int32_t count = 0;
  // The walk goes on after the twentieth name, because the message also gives the number of the
  // others.
  VisitAllRecords(root, [&](HDBRecord& record) {
    const HString text = ToPlainNumber(record.GetValueAt(id).GetString());
    // Empty values pass, as there is nothing to lose in them.
    if (text.IsEmpty() || DBParseNumberText(text.View(), kMaxDecimals)) return;
    if (++count > kMostNamed) return;
    records.AppendFormat(count == 1 ? "%lu" : ", %lu", record.GetNumber());
  });
  if (count == 0) return;
  // With 23 such records the first 20 are named, and " and 3 more" follows.
  if (count > kMostNamed) records.AppendFormat(" and %d more", count - kMostNamed);
  throw PageError(kErrorTextIsNoNumber, "no number in the records " + records);
}

void PurgeValues(HTarget& root, FieldTypes types, bool (*may_stay)(const HValue& value)) {
  // The field objects can be kept for the whole walk, since VisitAllRecords does not save in
  // between.
  const std::vector<HDBField*> fields = ListFields(root, types);
  if (fields.empty()) return;
  VisitAllRecords(root, [&](HDBRecord& record) {
    for (HDBField* field : fields) {
      const HValue value = record.GetValueAt(field->GetOID());
      if (value.IsEmpty() || may_stay(value)) continue;
      // Must exist before the value goes, as it notes the old one. It ends with this round of the
      // loop, so a record that loses two values has two updates.
      const RecordUpdate update(root, record);
      record.RemoveValueAt(field->GetOID());
    }
  });
}

}  // namespace

// Each result is stored before the next formula runs, so a field that builds on another has to
// come after it in the list.
void dbapp::RecalculateValues(HTarget& root, HDBRecord& record, std::span<const uint32_t> fields) {
  for (const uint32_t field : fields) Recalculate(root, record, field);
}

void ConvertFieldValues(uint32_t library, uint32_t id, HDBFieldType old_type) {
  HTarget& root = GetLibraryRoot(library);
  HDBField& field = GetField(root, id);
  // Comes before the first batch: earlier batches are already saved when a later one fails, which
  // would leave the field half converted.
  if (old_type == kString && field.GetTypeCode() == kNumber) RequireNumbers(root, id);
  const auto converter = HDBValueConverterFactory::CreateForNewType(field, old_type);
  RewriteAllRecords(library, [&](HTarget&, HDBRecord& record) {
    const HValue value = record.GetValueAt(id);
    if (value.IsEmpty()) return;
    // The address stays as the value, and only the text kept beside it goes.
    if (old_type == kURL) return RemoveHiddenFieldValue(record, id);
    record.SetValueAt(id, old_type == kUnknown ? "" : converter->Convert(value));
  });
}

void RecalculateFields(uint32_t library, std::span<const uint32_t> fields) {
  if (fields.empty()) return;
  // The ids must stay alive until the last batch is done, as the span does not own them.
  RewriteAllRecords(library, [fields](HTarget& root, HDBRecord& record) {
    RecalculateValues(root, record, fields);
  });
}

void ResortCheckBoxListValues(uint32_t library, uint32_t field) {
  // The step moves the position on by itself, so the body is empty.
  for (uint32_t position = 0; ResortCheckBoxListStep(library, field, position);) {
  }
}

bool ResortCheckBoxListStep(uint32_t library, uint32_t id, uint32_t& position) {
  HTarget& root = GetLibraryRoot(library);
  HDBField* field = FindLibraryField(root, id);
  // A field that no longer exists answers false and so ends the loop, just as the last batch does.
  return field && VisitRecordBatch(library, position, kRewriteBatchSize, [&](HDBRecord& record) {
           const HString chosen = record.GetValueAt(id).GetString();
           const HString ordered =
               DBFormatFieldCheckBoxListText(chosen, *field, RepeatedChoices::kKeep);
           if (ordered == chosen) return;
           const RecordUpdate update(root, record);
           record.SetValueAt(id, ordered);
         });
}

void PurgeDisallowedURLValues(HTarget& root) {
  PurgeValues(root, {kURL}, [](const HValue& address) {
    return HSystemLogic::IsAllowedURLScheme(address.GetString(), true);
  });
}

void PurgeAppLinkValues(HTarget& root) {
  // Nothing may stay, so every value of these fields that is not empty is removed.
  PurgeValues(root, {kAppAddress, kAppFile}, [](const HValue&) { return false; });
}

void PurgeSimpleReplies(HTarget& root) {
  // No RecordUpdate is needed, since no field value, time or creator of the record changes.
  VisitAllRecords(root, [](HDBRecord& record) {
    for (HObject* comment : ListMembers<HObject>(record.GetObject(HDBRecord::kComments))) {
      comment->RemoveObject("SimpleReplyUsers");
      comment->RemoveObject("SimpleReplyValues");
    }
  });
}
