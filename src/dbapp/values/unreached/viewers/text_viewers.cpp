/*
 * Writes texts, check marks and chosen names. The base class turns empty values into blanks and
 * calls WriteFilled for the others, so the classes here mostly differ in that one step. The viewer
 * of longer texts steps in earlier: it tries the rich form first and falls back on the base class.
 */
#include "dbapp/values/unreached/viewers/text_viewers.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/text/value_text.h"
#include "dbapp/values/unreached/viewers/markup.h"
#include "foundation/text/text_functions.h"
#include "server/html/html_writer.h"
#include "server/response.h"
#include "server/stored.h"
#include "server/unreached/html_viewer.h"

using namespace dbapp;
using namespace dbapp::markup;

void HDBStringValueViewer::WriteFilled(const HValue& value, HRecord&) {
  WriteHtmlEscaped(value.GetString());
}

void HDBBooleanValueViewer::WriteFilled(const HValue&, HRecord&) {
  BeginStartTag("img", {{"src", GetIconAddress("check16.png")}, {"alt", "チェック"}});
  WriteOutput(" /");
  WriteHtmlTagEnd();
}

void HDBBooleanValueViewer::WritePlainValue(HRecord& record) {
  // This bypasses WriteValue, so an empty value becomes 0 and not a blank.
  WriteOutput(GetValue(record).IsEmpty() ? "0<br>" : "1<br>");
}

void HDBCheckBoxListValueViewer::WriteFilled(const HValue& value, HRecord&) {
  if (HasFlag(field_, "VerticalDirection")) {
    WriteTextAsHtml(PutChoicesOnLines(value.GetString()));
  } else {
    WriteHtmlEscaped(value.GetString());
  }
}

HDBLinesValueViewer::HDBLinesValueViewer(HDBValueGetter& getter, HObject* format)
    : FilledValueViewer(getter) {
  if (!format) return;
  if (HObject* cell = format->GetObject("Cell")) chop_ = cell->GetProperty("Chop").GetLong();
  is_rich_ = HasFlag(*format, "EnableRichText") && !IsSystemSwitchOn("DisableHtmlMsg");
}

void HDBLinesValueViewer::WriteValue(HRecord& record) {
  const bool shows_rich_text = is_rich_ && !IsCompact() && !is_plain_;
  // The secondary value is fetched only when rich text may be shown; if it is empty, the ordinary
  // text is written instead.
  const HValue html = shows_rich_text ? GetGetter().GetSecondaryValue(&record) : HValue();
  if (html.GetStringLength() <= 0) return FilledValueViewer::WriteValue(record);
  HHtmlViewer().Show(html.GetString());
}

void HDBLinesValueViewer::WritePlainValue(HRecord& record) {
  is_plain_ = true;
  WriteValue(record);
}

void HDBLinesValueViewer::WriteFilled(const HValue& value, HRecord&) {
  const HString text = value.GetString();
  // A column with rich text enabled is not cut even where this record falls back on ordinary text.
  // A "Chop" of 0 or less also means no cut.
  WriteTextAsHtml(chop_ > 0 && !is_rich_ ? ShortenText(text, chop_) : text);
}
