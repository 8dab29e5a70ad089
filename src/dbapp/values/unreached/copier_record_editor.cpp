/*
 * Sets up one value editor per destination field and adds records through the base class. Fields
 * with a source get their editor in the constructor, the others when they are first asked for.
 * CopyFrom points the copying editors to the source before it adds the record.
 */
#include "dbapp/values/unreached/copier_record_editor.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/records/record.h"
#include "dbapp/schema/exchange/record_copier.h"
#include "dbapp/values/unreached/copier_value_editors.h"

using namespace dbapp;

HDBCopierRecordEditor::HDBCopierRecordEditor(uint32_t destination, HDBRecordCopier& copier)
    : HDBRecordEditor(destination) {
  for (HDBField* field : ListFields(GetRoot())) {
    HDBField* source_field = copier.GetSourceFieldOf(field->GetOID());
    if (!source_field) continue;
    auto editor = HDBCopierRecordValueEditor::Create(copier, *field, *source_field);
    // The plain pointer is taken before the move. The map owns the editor and is never cleared, so
    // the pointer stays good.
    copying_editors_.push_back(editor.get());
    editors_[field->GetOID()] = std::move(editor);
  }
}

uint32_t HDBCopierRecordEditor::CopyFrom(HDBRecord& source) {
  source_ = &source;
  for (HDBCopierRecordValueEditor* editor : copying_editors_) editor->SetSourceRecord(source_);
  return AddCopy();
}

HDBRecordValueEditor& HDBCopierRecordEditor::CreateValueEditor(HDBField& field) {
  // The lookup inserts a null for a new id, which the next line fills. Later copies reuse that
  // editor.
  std::unique_ptr<HDBRecordValueEditor>& editor = editors_[field.GetOID()];
  if (!editor) editor = HDBCopierRecordValueEditor::CreateWithoutSource(field);
  return *editor;
}

void HDBCopierRecordEditor::SetCreator(HDBRecord& record) {
  if (source_) CopyProperties(record, *source_, {HDBRecord::kCreatorId, HDBRecord::kCreatorName});
}
