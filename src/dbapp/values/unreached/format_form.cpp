/*
 * Writes the values of a form into the formats of a view's columns. SetViewFormat treats one
 * column as if every setting applied to it, while SetViewFormatsFromRequest asks the checker for
 * each column and lets WriteFormat drop what does not apply. Both get the view through
 * GetViewToChange, which stamps the library.
 */
#include "dbapp/values/unreached/format_form.h"

#include "dbapp/core/library.h"
#include "dbapp/schema/formats/view_format.h"
#include "dbapp/schema/views/view.h"
#include "dbapp/values/unreached/format_checker.h"
#include "foundation/values/properties.h"
#include "server/stored.h"

namespace {

using Applicable = HDBViewFormatFieldChecker::Settings;

// Stands in for a checker's answer where one column is written without a check of its type.
constexpr Applicable kEverything = {.chop = true,
                                    .wrap = true,
                                    .font_size = true,
                                    .font_color = true,
                                    .bold = true,
                                    .italic = true,
                                    .underline = true,
                                    .date_format = true,
                                    .file_or_image = true,
                                    .rich_text = true};

// A value that does not apply reads as its default.
struct FormatForm {
  // Only a reference, so the properties must outlive the form.
  const HProperties& values;

  // Tells an absent value from one that is sent as 0 or blank, which Number and Text do not.
  bool Has(const char* name) const { return values.Find(name) != nullptr; }
  int32_t Number(const char* name, bool applies = true) const {
    return applies ? values.GetValue(name).GetLong() : 0;
  }
  uint32_t Unsigned(const char* name) const { return values.GetValue(name).GetDWord(); }
  HString Text(const char* name, bool applies = true) const {
    return applies ? values.GetValue(name).GetString() : HString();
  }
};

// Each group is written as a whole, so a form that leaves out a name resets that setting. The
// groups behind a Has test are left alone unless their marker was sent.
void WriteFormat(HTarget& format, const FormatForm& form, const Applicable& applies) {
  // Wrap is stored in reverse. Wrap=1 gives no_wrap false, and a missing Wrap reads as 0 and gives
  // true. Where wrapping does not apply, no_wrap is false whatever the form says.
  SetCellFormat(format, {.width = form.Number("Width"),
                         .background = form.Text("BgColor"),
                         .align = form.Text("Align"),
                         .vertical_align = form.Text("VAlign"),
                         .no_wrap = applies.wrap && !form.Number("Wrap"),
                         .chop = form.Number("Chop", applies.chop)});
  SetFontFormat(format, {.size = form.Number("Size", applies.font_size),
                         .color = form.Text("Color", applies.font_color)});
  SetStyleFormat(format, {.bold = form.Number("Bold", applies.bold),
                          .italic = form.Number("Italic", applies.italic),
                          .underline = form.Number("Underline", applies.underline)});
  SetFieldNameFormat(format, {.background = form.Text("FieldNameBgColor"),
                              .size = form.Unsigned("FieldNameSize"),
                              .color = form.Text("FieldNameColor"),
                              .no_wrap = !form.Number("FieldNameWrap")});
  if (form.Has("FormatThumbnail")) {
    SetThumbnailFormat(format, {.is_on = form.Unsigned("Thumbnail"),
                                .width = form.Number("ThumbWidth"),
                                .height = form.Number("ThumbHeight")});
  }
  // Any text that is not empty turns this on, even "0", unlike Wrap and Bold, which are read as
  // numbers. For a column without markup the flag keeps its old state.
  if (applies.rich_text) SetFlag(format, "EnableRichText", !form.Text("EnableRichText").IsEmpty());
  if (applies.date_format && form.Has("FormatType"))
    format.SetPropertyString("Type", form.Text("Type"));
}

// Both operations call this once, so the library is stamped once however many columns follow.
HDBView& GetViewToChange(uint32_t library, uint32_t view) {
  HTarget& root = GetLibraryRoot(library);
  SetDBTimeStamp(root);
  return GetLibraryView(root, view);
}

}  // namespace

void SetViewFormat(uint32_t library, uint32_t view, const HValue& key, const HProperties& values) {
  HTarget& format = GetFormatOf(GetViewToChange(library, view), key);
  const FormatForm form{values};
  WriteFormat(format, form, kEverything);
  if (form.Has("FormatFile")) format.SetPropertyLong("Inline", form.Number("Inline"));
}

void SetViewFormatsFromRequest(uint32_t library, uint32_t view, const HProperties& request) {
  HDBView& changed = GetViewToChange(library, view);
  // "FIDS" may occur many times, and each occurrence names one column. With three of them, the
  // same form values are written three times, each time cut down to what suits that column.
  for (const HProperty& argument : request) {
    if (!IsSameName(argument.name, "FIDS")) continue;
    // The check comes before GetFormatOf, so a key that it rejects gets no format. Its exception
    // ends the loop when the columns before it have already been written.
    const HDBViewFormatFieldChecker checker(library, argument.value);
    WriteFormat(GetFormatOf(changed, argument.value), {request}, checker.GetApplicable());
  }
}
