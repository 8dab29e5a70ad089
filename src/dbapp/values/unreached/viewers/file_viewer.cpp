/*
 * Writes the files behind a value as a row of links, one block for each file. WriteFilled asks the
 * getter for the record that owns the files, walks that record's list and hands a LinkedRecordFile
 * for each item to WriteFile, which chooses between a name and an inline image. An address set
 * through SetOption goes into the links written after it, so it must be set before the value is
 * written.
 */
#include "dbapp/values/unreached/viewers/file_viewer.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/attachments.h"
#include "dbapp/core/records/record.h"
#include "server/html/html_writer.h"
#include "server/stored.h"

using namespace dbapp;
using namespace dbapp::markup;

HDBFileValueViewer::HDBFileValueViewer(HDBFieldValueGetter& getter, HDBField& field,
                                       HDBField& settings, HObject* format)
    : FilledValueViewer(getter),
      field_getter_(getter),
      field_(field),
      settings_(settings),
      size_(ThumbnailSize::Of(settings, format)) {}

void HDBFileValueViewer::WritePlainValue(HRecord& record) {
  const HValue names = GetValue(record);
  if (names.IsEmpty()) return WriteBlank();
  WriteHtmlEscaped(names.GetString());
}

HValue HDBFileValueViewer::SetOption(const HArgs& args) {
  if (args.GetCount() >= 2 && IsSameName(args[0].GetString(), "RServer"))
    server_ = args[1].GetString();
  return {};
}

void HDBFileValueViewer::WriteFilled(const HValue& value, HRecord& record) {
  // The owner can be another record than the one shown, as when a Relation field shows the files
  // of a related record.
  HRecord* owner = field_getter_.GetRecord(&record);
  HContainerList* items = owner ? GetRecordFileItems(*owner, settings_.GetOID()) : nullptr;
  if (!items) return WriteName(value.GetString());

  for (HTarget* item : ListMembers<HTarget>(items)) {
    // Library, record and field say where the file is stored, so they come from the owner and the
    // settings. The element id uses the field and record on display instead: file 9 shown in field
    // 12 of records 5 and 6 gets "12_5_9" and "12_6_9", which stay distinct.
    WriteFile({.library = GetLibraryIdOf(settings_),
               .record = GetRecordNumber(*owner),
               .field = settings_.GetOID(),
               .file = item->GetOID(),
               .name = item->GetProperty("FileName").GetString(),
               .element_id = HString::Formatted("%lu_%lu_%lu", field_.GetOID(),
                                                GetRecordNumber(record), item->GetOID()),
               .orientation = item->GetProperty("ExifOrientation"),
               .server = server_});
  }
}

void HDBFileValueViewer::WriteFile(const LinkedRecordFile& file) const {
  WriteStartTag("div");
  // This is the field's own switch. WriteInlineFileLink also asks for the installation's, so an
  // image appears in place when both are on.
  if (HasFlag(settings_, "Inline")) {
    WriteInlineFileLink(file, IsCompact() ? ImagePlacement::kMiddle : ImagePlacement::kBaseline,
                        size_);
  } else {
    WriteFileLink(file);
  }
  WriteHtmlEndTag("div");
}
