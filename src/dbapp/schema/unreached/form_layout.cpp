/*
 * Splits the items of a form view into table rows and answers questions about them: how wide the
 * table is and whether a field ends its row. Both questions choose the form view in the same way
 * and have a separate answer when there is none.
 */
#include "dbapp/schema/unreached/form_layout.h"

#include <algorithm>

#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/forms/form_view.h"

using namespace dbapp;

namespace {

constexpr int32_t kCellsPerItem = 2;

using Row = std::vector<uint32_t>;

HDBFormView* ChooseFormView(HTarget& root, uint32_t id) {
  if (id == 0) id = root.GetProperty(kDefaultFormViewKey).GetDWord();
  return id != 0 ? &GetLibraryFormView(root, id) : nullptr;
}

// An item opens a row unless the view lists it among its appose fields; then it joins the row
// before it. Items 11, 12 and 13 with 12 listed give {11, 12} and {13}. The first item opens a row
// even when it is listed, so there is a last row to add to.
std::vector<Row> ListRows(HTarget& root, HDBFormView& view, FieldChoice choice) {
  std::vector<Row> rows;
  HDBViewFieldIterator& items = NewViewFieldIterator(root, view.GetOID(), choice);
  while (items.HasNext()) {
    const uint32_t id = items.Next()->GetOID();
    if (rows.empty() || !view.GetApposeFieldIDs().Contains(id)) rows.emplace_back();
    rows.back().push_back(id);
  }
  ReleaseViewFieldIterator(items);
  return rows;
}

}  // namespace

int32_t GetFormViewColumnCount(uint32_t library, uint32_t form_view) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  HDBFormView* view = ChooseFormView(root, form_view);
  if (!view) return ListFields(root).empty() ? 0 : kCellsPerItem;
  size_t widest = 0;
  for (const Row& row : ListRows(root, *view, FieldChoice::kReadable)) {
    widest = std::max(widest, row.size());
  }
  // A widest row of three items gives 6 cells; a view without readable items gives 0.
  return static_cast<int32_t>(widest) * kCellsPerItem;
}

bool IsFormViewRowEnd(uint32_t library, uint32_t field, uint32_t form_view, FieldChoice choice) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  HDBFormView* view = ChooseFormView(root, form_view);
  if (!view) {
    return std::ranges::any_of(ListFields(root),
                               [field](const HDBField* other) { return other->GetOID() != field; });
  }
  for (const Row& row : ListRows(root, *view, choice)) {
    // In the row {11, 12} the answer is false for 11 and true for 12.
    if (std::ranges::count(row, field) > 0) return row.back() == field;
  }
  throw HServerException(kErrorObjectMissing);
}
