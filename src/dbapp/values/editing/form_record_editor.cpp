/*
 * Lets the general record editor work from a request's arguments, which supply the value editors,
 * the form view and the session text. PressCountButton takes the same path: it writes the press
 * into the arguments and then edits that single field.
 */
#include "dbapp/values/editing/form_record_editor.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/forms/form_view.h"
#include "dbapp/values/editing/form_editors.h"
#include "dbapp/values/editing/number_editors.h"
#include "server/arguments.h"

HDBRecordValueEditor& HDBZeltoRecordEditor::CreateValueEditor(HDBField& field) {
  // The reference outlives growth of the vector, which moves the pointers but not the editors they
  // own.
  return *editors_.emplace_back(dbapp::MakeFormValueEditor(field));
}

HDBFormView* HDBZeltoRecordEditor::GetFormView() {
  const uint32_t id = HCGIArgs::GetInstance().GetValue("FVID2").GetDWord();
  return id != 0 ? &GetLibraryFormView(GetRoot(), id) : nullptr;
}

HString HDBZeltoRecordEditor::GetSessionId() {
  return HCGIArgs::GetInstance().GetValue("SSID").GetString();
}

void PressCountButton(uint32_t library, uint32_t record, uint32_t field, ButtonAction action) {
  using Button = HDBRecordCountButtonValueEditor;
  HDBField* button = FindLibraryField(GetLibraryRoot(library), field);
  if (!button || button->GetTypeCode() != HDBFieldType::kCountButton) return;
  const char* input = action == ButtonAction::kPress ? Button::kPress : Button::kRelease;
  // Must precede the edit, whose editor looks for the input under the field's id, such as "12"
  // with the value "on".
  HCGIArgs::GetInstance().SetValue(HValue(field).GetString(), input);
  HDBZeltoRecordEditor(library).EditRecord(
      record, {.fields = std::vector{field}, .lock = RecordEdit::Lock::kLeftAlone});
}
