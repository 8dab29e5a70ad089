/*
 * Copies records from one library to another through a record copier and checks what arrives. The
 * fixture adds one copier that leads to the archive; Pair creates a source and a destination field
 * and links them in it, Source stores a record, and Copy runs an editor on it and returns the new
 * record. The tests cover converted and refused values, hidden texts, and what a copy takes from
 * its original or gets anew.
 */
#include "dbapp/core/records/attachments.h"
#include "dbapp/schema/exchange/record_copier.h"
#include "dbapp/schema/library_design.h"
#include "dbapp/values/unreached/copier_record_editor.h"

using namespace dbapp;
using namespace test_library;

namespace {

class CopiedRecords : public LibraryDesign {
 protected:
  CopiedRecords() {
    Edit([&] {
      archive_ = MakeLibrary("Archive");
      GetOrCreateRecordCopiers(Root()).AddNew().SetDestination(archive_);
    });
  }

  HDBRecordCopier& Copier() { return *GetRecordCopiers(Root())->ListParts().at(0); }
  // The type comes last in the form, so that further settings can follow it in the same text, as
  // in "Number&Decimal=2". The counter keeps the names distinct.
  uint32_t Create(uint32_t library, const HString& settings) {
    return CreateField(library, Form("Name=%d&Type=%s", ++field_count_, settings));
  }
  // Pairs add up in the one copier. Within a loop the earlier pairs stay active, but a later
  // record has no value in their source fields.
  HDBRecordCopier::FieldPair Pair(const char* source, const char* destination) {
    const HDBRecordCopier::FieldPair pair = {Create(library_, source),
                                             Create(archive_, destination)};
    Copier().AddFieldPair(pair.source, pair.destination);
    return pair;
  }
  HDBRecord& Source(const Values& values) { return GetRecord(Root(), AddRecord(library_, values)); }
  HDBRecord& Copy(HDBRecord& source) {
    const uint32_t number = HDBCopierRecordEditor(archive_, Copier()).CopyFrom(source);
    return GetRecord(GetLibraryRoot(archive_), number);
  }

  uint32_t archive_ = 0;
  int32_t field_count_ = 0;
};

// A value that does not fit is left empty without an error: the 29th of February in 2023, which is
// no leap year, a text in a Date field, a DateTime without a time, or a link that runs a script.
// Numbers become text with the decimals of their source, so 2.0 gives "2.0".
TEST_F(CopiedRecords, TakeWhatFitsTheirFields) {
  const struct {
    const char* source;
    const char* destination;
    HValue value;
    HValue expected;
  } kCases[] = {
      {"String", "Number&Decimal=2", "12.34", 12.34},
      {"String", "Number", {}, {}},
      {"Number&Decimal=1", "String", 2.0, "2.0"},
      {"Boolean", "Boolean", 1, 1},
      {"TimeSpan&Unit=d", "TimeSpan&Unit=d", 86400, 86400},
      {"Date", "Date", HDate(2024, 2, 29), HDate(2024, 2, 29)},
      {"Date", "Date", HDate(2023, 2, 29), {}},
      {"Date", "Date", "2024/2/1", {}},
      {"Time", "Time", HTime(9, 5), HTime(9, 5)},
      {"DateTime", "DateTime", HDateTime(2024, 2, 1, 9, 5), HDateTime(2024, 2, 1, 9, 5)},
      {"DateTime", "DateTime", HDateTime(HDate(2024, 2, 1), HTime()), {}},
      {"String", "URL", "https://example.com/", "https://example.com/"},
      {"String", "URL", "javascript:alert(1)", {}},
  };
  Edit([&] {
    for (const auto& [source, destination, value, expected] : kCases) {
      const auto pair = Pair(source, destination);
      EXPECT_EQ(Copy(Source({{pair.source, value}})).GetValueAt(pair.destination), expected)
          << source << " to " << destination;
    }
  });
}

TEST_F(CopiedRecords, RefuseATextThatIsNoFittingNumberAndAValueThatMustBeUnique) {
  const auto pair = Edit([&] { return Pair("String", "Number&Decimal=2&NotDuplicate=1"); });
  // The sequence matters. "12.345" has one decimal too many and "abc" is no number; "7" is stored
  // by its own Edit, and "7.0" then fails because it is the same number, though not the same text.
  for (const auto& [text, error] :
       {std::pair{"12.345", 13715}, {"abc", 13715}, {"7", 0}, {"7.0", 13952}}) {
    EXPECT_EQ(ErrorOf([&] { Edit([&] { Copy(Source({{pair.source, text}})); }); }), error) << text;
  }
}

TEST_F(CopiedRecords, TakeMarkupAndLinkTextsOnlyAsWhatTheyAre) {
  Edit([&] {
    for (const auto& [source, destination, is_copied] :
         {std::tuple{"Text&RichEdit=1", "Text&RichEdit=1", true},
          {"Text&RichEdit=1", "Text", false},
          {"URL&Alias=1", "URL&Alias=1", true},
          {"URL&Alias=1", "Text&RichEdit=1", false}}) {
      const auto pair = Pair(source, destination);
      HDBRecord& record = Source({{pair.source, "javascript:x"}});
      SetHiddenFieldValue(record, pair.source, "<b>x</b>");
      // The hidden text is copied if both fields are of the same kind. Just this text is compared
      // here, not the visible value.
      EXPECT_EQ(GetHiddenFieldValue(Copy(record), pair.destination).GetString(),
                is_copied ? "<b>x</b>" : "")
          << source << " to " << destination;
    }
  });
}

TEST_F(CopiedRecords, KeepTheirCreatorAndAreCalculatedAndIndexedLikeNewOnes) {
  const auto price = Edit([&] { return Pair("Number", "Number&Sort=1"); });
  for (const double value : {5.0, 3.0}) {
    site_.Post("taro", [&] { Source({{price.source, value}}); });
  }
  // The pause separates the time of the copies from that of their originals, so the check of CTime
  // can tell them apart.
  site_.PassTime(60);
  Edit([&] {
    const uint32_t doubled =
        Create(archive_,
               HString::Formatted("Calc&CalcType=Operation&Operand1=%lu&Operator=Multi&Number2=2",
                                  price.destination));
    const uint32_t serial = Create(archive_, "Numbering&Start=100");
    const uint32_t note = Create(archive_, "String&Default=unasked&Sort=1");
    HDBCopierRecordEditor editor(archive_, Copier());
    editor.CopyFrom(GetRecord(Root(), 1));
    HDBRecord& copy = GetRecord(GetLibraryRoot(archive_), editor.CopyFrom(GetRecord(Root(), 2)));

    // This is the second copy, with the price 3: doubled it gives 6, and its serial number follows
    // the 100 of the first. The default of the note is not filled in.
    EXPECT_EQ(copy.GetValueAt(doubled), HValue(6.0));
    EXPECT_EQ(copy.GetValueAt(serial), HValue("101"));
    EXPECT_EQ(copy.GetValueAt(note), HValue());
    EXPECT_EQ(copy.GetCreatorId(), taro_);
    EXPECT_EQ(copy.GetProperty("Creater"), HValue("taro"));
    EXPECT_EQ(copy.GetProperty("MID"), HValue(boss_));
    EXPECT_EQ(copy.GetProperty("CTime"), GetRequestStamp());
    // Ascending by price, copy 2 with 3 comes before copy 1 with 5.
    EXPECT_EQ(ListPage(BuildRecordRowSet(archive_, {.order = {price.destination, true}})),
              (Numbers{2, 1}));
    EXPECT_EQ(ListPage(BuildRecordRowSet(archive_, {.order = {note}})).size(), 2u);

    // A calculated field cannot receive a copied value, and the editor refuses such a pair when it
    // is constructed, before any record is copied.
    Copier().GetFieldMap()->GetHead()->SetProperty("DestFID", doubled);
    EXPECT_THROW(HDBCopierRecordEditor(archive_, Copier()), HToolsException);
  });
}

}  // namespace
