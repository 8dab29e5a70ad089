/*
 * Writes the cell of a count button: a figure, a link to the people behind it and a button, whose
 * scripts get the ids of library, record and field. The constructor settles once whether the field
 * makes the categories of the requested view, and WriteValue then picks between the bare count and
 * the parts from WriteCount and WriteButton. Element ids are built from field and record, which
 * keeps the cells of a page apart.
 */
#include "dbapp/values/unreached/viewers/count_button_viewer.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record.h"
#include "dbapp/schema/reactions/count_buttons.h"
#include "dbapp/schema/views/view.h"
#include "dbapp/values/unreached/viewers/markup.h"
#include "server/html/html_writer.h"
#include "server/sent_arguments.h"

using namespace dbapp;
using namespace dbapp::markup;

namespace {

constexpr char kPeople[] = "名";
constexpr char kPressLabel[] = "CountButtonOn";
constexpr char kCancelLabel[] = "CountButtonOff";

// A VID that did not arrive as a number gives 0, and that 0 also goes into the script of the
// button.
uint32_t GetViewId() {
  const HValue view = GetSent("VID");
  return view.GetType() == HValue::kLong ? view.GetDWord() : 0;
}

bool IsPreview() { return IsSameName(GetSent("page").GetString(), "DBViewPreview"); }

// Library root, views and view may each be null. The answer is then false, so a view that is not
// found leaves the full cell in place.
bool MakesCategories(HDBField& field) {
  HTarget* root = GetLibraryRootOf(field);
  HDBViews* views = root ? GetLibraryViewsOf(*root) : nullptr;
  HDBView* view = views ? views->FindView(GetViewId()) : nullptr;
  return view && view->GetKind() == HDBView::Kind::kCategory &&
         view->GetCategoryFID().GetDWord() == field.GetOID();
}

void WriteFigure(uint32_t count, const HString& id) {
  WriteElement("span", {{"id", id}}, HString::Formatted("%lu", count));
  WriteElement("span", {}, kPeople);
}

}  // namespace

HDBCountButtonValueViewer::HDBCountButtonValueViewer(HDBValueGetter& getter, HDBField& field)
    : HDBRecordValueViewer(getter),
      field_(field),
      library_(GetLibraryIdOf(field)),
      is_category_(MakesCategories(field)) {}

void HDBCountButtonValueViewer::WriteValue(HRecord& record) {
  const uint32_t count = GetValue(record).GetDWord();
  // Returning here keeps element ids, scripts and the button out of print and out of the category
  // view.
  if (IsForPrint() || is_category_)
    return WriteHtmlEscaped(HString::Formatted("%lu%s", count, kPeople));
  WriteCount(count, GetRecordNumber(record));
  if (IsPartWritable(field_)) WriteButton(record);
}

// While nobody has pressed, the link is there but hidden, for the script to show after a press.
void HDBCountButtonValueViewer::WriteCount(uint32_t count, uint32_t number) const {
  const HString figure_id = GetElementId("countbutton-count", number);
  WriteStartTag("span", {{"class", "zl_countButtonCount"}});
  WriteHtmlTagStart("a");
  if (count == 0) WriteHtmlAttribute("style", "display: none;");
  WriteHtmlAttribute("id", GetElementId("countbutton-anchor", number));
  WriteHtmlAttribute("href", "#");
  if (!IsPreview()) {
    // The label stands between single quotes in the script, so an unescaped quote in it would end
    // the text early.
    const HString label = QuoteForScript(field_.GetProperty(kPressLabel).GetString());
    WriteHtmlAttribute(
        "onclick", HString::Formatted("zl_showCountButtonUsers(%lu, %lu, %lu, '%s');return false;",
                                      library_, number, field_.GetOID(), label));
  }
  WriteHtmlTagEnd();
  // One id must not occur twice in the page. For field 12 and record 5, a count of 0 puts
  // "countbutton-count-12-5__" in the hidden link and "countbutton-count-12-5" on the visible
  // figure after it. A count of 3 writes the plain id once, inside the link.
  WriteFigure(count, count == 0 ? figure_id + "__" : figure_id);
  WriteHtmlEndTag("a");
  if (count == 0) WriteFigure(count, figure_id);
  WriteHtmlEndTag("span");
}

void HDBCountButtonValueViewer::WriteButton(HRecord& record) const {
  const uint32_t number = GetRecordNumber(record);
  // This one answer chooses the label and also fills "xn-countbutton-cancel" below, so the text
  // and the state that the page reads cannot disagree.
  const bool is_pressed = GetCountButtonUsers(record, field_.GetOID()).Contains(GetVisitorId());
  const HString label = field_.GetProperty(is_pressed ? kCancelLabel : kPressLabel).GetString();
  BeginStartTag("input", {{"id", GetElementId("countbutton", number)},
                          {"type", "button"},
                          {"class", "vr_stdButton"},
                          {"value", label}});
  if (!IsPreview()) {
    WriteHtmlAttribute(
        "onclick", HString::Formatted("zl_countButton(this, %lu, %lu, %lu, %lu, false)", library_,
                                      number, field_.GetOID(), GetViewId()));
  }
  WriteHtmlAttribute("xn-countbutton-cancel", is_pressed ? "true" : "false");
  WriteHtmlTagEnd();
}

HString HDBCountButtonValueViewer::GetElementId(const char* prefix, uint32_t number) const {
  return HString::Formatted("%s-%lu-%lu", prefix, field_.GetOID(), number);
}
