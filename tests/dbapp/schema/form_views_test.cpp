/*
 * Checks the form views of a library: which fields and dividers a view lists, which of them share
 * a row, and what a duplicate takes along. A view keeps fields and dividers in one ordered list of
 * ids, and rows, required fields and styles are all worked out against that list. Each test
 * changes the view as boss through the library functions and then reads it back through FormView()
 * and ListItems().
 */
#include "dbapp/schema/formats/condition_formats.h"
#include "dbapp/schema/forms/form_view.h"
#include "dbapp/schema/forms/form_view_changes.h"
#include "dbapp/schema/unreached/form_layout.h"
#include "library_design.h"

using namespace dbapp;
using namespace test_library;

namespace {

// Five fields, of which the first is required.
class FormViews : public LibraryDesign {
 protected:
  FormViews() {
    Edit([&] {
      for (uint32_t* field : {&a_, &b_, &c_, &d_, &e_}) *field = AddField("String");
      // Has to come before the view is made, because a new view starts out with the required
      // fields.
      SetFlag(Field(a_), "Necessary", true);
      form_ = CreateFormView(library_, "Entry");
    });
  }

  // Looks the view up by form_ on each call, so a test can turn the helpers to another view by
  // changing form_.
  HDBFormView& FormView() { return GetLibraryFormView(Root(), form_); }
  Numbers ListItems() { return ListIds(&FormView().GetFieldIDs()); }
  void SetItems(const std::vector<HValue>& items) { SetFormViewItems(library_, form_, items); }

  uint32_t a_ = 0, b_ = 0, c_ = 0, d_ = 0, e_ = 0, form_ = 0;
};

TEST_F(FormViews, RequiredFieldsAreThereFromTheStartAndStay) {
  Edit([&] {
    EXPECT_EQ(ListItems(), Numbers{a_});
    // A field already listed is not added again. The list goes from a b c to b c a, then c a once
    // b_ is removed, c a d with d_ joined, and at last a d.
    AddFormViewFields(library_, form_, Numbers{b_, a_, c_});
    MoveFormViewFieldsToEnd(library_, form_, Numbers{a_});
    // An unknown id is passed over when removing, whereas adding one raises 501.
    RemoveFormViewFields(library_, form_, Numbers{b_, 9999});
    AddFieldToAllFormViews(Root(), d_, FormViewsJoined::kAll);
    // e_ is not required, so with kNone no view takes it.
    AddFieldToAllFormViews(Root(), e_, FormViewsJoined::kNone);
    RemoveFieldFromAllFormViews(library_, c_);
    EXPECT_EQ(ListItems(), (Numbers{a_, d_}));

    EXPECT_EQ(ErrorOf([&] { AddFormViewFields(library_, form_, Numbers{9999}); }), 501);
    EXPECT_EQ(ErrorOf([&] { RemoveFormViewFields(library_, form_, Numbers{a_}); }), 13851);
    // Setting the whole list is held to the same rule as removing: a_ must be in it.
    EXPECT_EQ(ErrorOf([&] { SetItems({b_}); }), 13851);
    EXPECT_EQ(ErrorOf([&] { CreateFormView(library_, "Entry"); }), 13850);
  });
}

TEST_F(FormViews, DividersLastAsLongAsTheyAreListed) {
  Edit([&] {
    // Each "d" makes a new divider with an id of its own, here at places 1 and 3.
    SetItems({a_, "d", b_, "d"});
    const Numbers first = ListItems();
    // An existing divider is kept by giving its id. The 0 is dropped, and the divider from place 1
    // is deleted because it is no longer listed.
    SetItems({a_, 0, first.at(3), b_});
    EXPECT_EQ(ListItems(), (Numbers{a_, first[3], b_}));
    EXPECT_EQ(FormView().GetDividers().GetOIDs(), Numbers{first[3]});

    // None of the four can join the item before it: a_ comes first, first[3] is a divider, b_
    // follows a divider and c_ is not in the view.
    SetFormViewAppose(library_, form_, Numbers{a_, first[3], b_, c_});
    EXPECT_TRUE(FormView().GetApposeFieldIDs().IsEmpty());
  });
}

TEST_F(FormViews, FieldsSideBySideMakeRows) {
  Edit([&] {
    EXPECT_EQ(GetFormViewColumnCount(library_, 0), 2);
    SetItems({a_, b_, c_, d_, e_});
    // A field named here goes on the row of the field before it, which gives the rows a b and c d
    // e.
    SetFormViewAppose(library_, form_, Numbers{b_, d_, e_});
    Root().SetProperty("FVID", form_);
    // With FVID set, view id 0 is answered from that view. A field takes two columns, so the
    // widest row, c d e, makes 6.
    EXPECT_EQ(GetFormViewColumnCount(library_, 0), 6);
    std::string ends;
    for (const uint32_t field : ListItems()) {
      ends += IsFormViewRowEnd(library_, field, form_, FieldChoice::kAll) ? '|' : '-';
    }
    EXPECT_EQ(ends, "-|--|");

    DeleteFormView(library_, form_);
    // Deleting a view also clears the library's reference to it.
    EXPECT_TRUE(Root().GetProperty("FVID").IsEmpty());
  });
}

TEST_F(FormViews, ADuplicateHasDividersAndStylesOfItsOwn) {
  const uint32_t copy = Edit([&] {
    SetItems({a_, "d", b_});
    SetDividerFields(*FormView().GetDividers().GetHead(), 1, "Details", {});
    FormView().SetLayout(1);
    // The value 2 is not taken, and the copy shows below that 1 stayed in force.
    FormView().SetLayout(2);
    FormView().SetFieldStyle(Field(a_), {.bold = true, .image = CellStyle::Image{.width = 120}});
    FormView().GetOrCreateBuiltinConditions(HDBRecordInfo::kCreator).AddNew().SetLogin(true);
    // Item names match whatever their case: "mtime" switches MTime off and leaves CTime on.
    HideFormViewInfoItems(library_, form_, std::vector<HString>{"mtime", "Name"});
    OpenOnlyTo(FormView(), "taro");
    return DuplicateFormViewById(library_, form_);
  });
  // With the original gone, whatever the copy still shows must belong to the copy itself.
  Edit([&] { DeleteFormView(library_, form_); });
  form_ = copy;

  EXPECT_FALSE(
      site_.Get("hanako", [&] { return IsFormViewUsable(library_, copy, OnMissingPart::kRaise); }));
  site_.Get("taro", [&] {
    HDBFormView& view = FormView();
    EXPECT_FALSE(view.IsAccessDenied());
    EXPECT_EQ(view.GetName(), "Entry - 1");
    EXPECT_EQ(view.GetLayout(), 1u);
    EXPECT_TRUE(HasFlag(view, "CTime"));
    EXPECT_FALSE(HasFlag(view, "MTime"));
    // The id comes from the copy's list and is sought among the copy's dividers, so the two have
    // to agree after duplicating.
    HTarget& divider = Require(view.GetDividers().FindPart(ListItems().at(1)));
    EXPECT_EQ(divider.GetProperty("Memo"), HValue("Details"));

    HTarget& style = Require(view.GetFieldFormat(Field(a_)));
    EXPECT_EQ(style.GetProperty("Width"), HValue("120"));
    // The image was given a width only, and the missing height is stored as no value rather than
    // as 0.
    EXPECT_EQ(style.GetProperty("Height"), HValue());
    EXPECT_TRUE(HasFlag(style, "Bold"));
    // b_ was given no style above, yet the view has a format for it.
    EXPECT_TRUE(HasFlag(GetFieldNameStyle(Require(view.GetFieldFormat(Field(b_)))), "NoWrap"));
    EXPECT_TRUE(Require(FindConditionFormats(view.GetObject("FormatCreator")))
                    .ListParts()
                    .at(0)
                    ->GetLogin());
  });
}

}  // namespace
