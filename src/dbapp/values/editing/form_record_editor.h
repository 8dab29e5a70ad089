#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "dbapp/values/editing/record_editor.h"

// The record editor of the phone's pages. It takes the values from the request's arguments
// (form_editors.h tells their names), the form view from "FVID2", which is kErrorObjectMissing when
// it does not exist, and a guest's session text from "SSID". Make one for each change.
class HDBZeltoRecordEditor : public HDBRecordEditor {
 public:
  using HDBRecordEditor::HDBRecordEditor;

 protected:
  HDBRecordValueEditor& CreateValueEditor(HDBField& field) override;
  HDBFormView* GetFormView() override;
  HString GetSessionId() override;

 private:
  std::vector<std::unique_ptr<HDBRecordValueEditor>> editors_;
};

// Counts the visitor in or out, as an edit of that one field, whoever holds the record's lock.
// Nothing for a field that is no count button.
enum class ButtonAction { kPress, kRelease };
void PressCountButton(uint32_t library, uint32_t record, uint32_t field, ButtonAction action);
