/*
 * Tests copying records to another library in batches, one request for each, where every batch
 * returns the place at which the next goes on. The fixture makes an archive library and a copier
 * with one pair of text fields; Pair adds further ones. Run repeats a batch until it returns no
 * place and gives the running total after each, so a result such as 1000, 1200 shows both the size
 * of the batches and their number. A batch may copy all records or those found by a text, a draft
 * or conditions.
 */
#include "dbapp/search/unreached/copy_run.h"

#include "dbapp/core/records/attachments.h"
#include "dbapp/schema/catalogue/trash.h"
#include "dbapp/schema/exchange/record_copier.h"
#include "dbapp/schema/records/record_removal.h"
#include "dbapp/search/bulk_library.h"

using namespace dbapp;
using namespace test_library;
using testing::ElementsAre;

namespace {

class CopyRuns : public BulkLibrary {
 protected:
  using Batch = std::function<RecordCopyRun::Progress(RecordCopyRun&, const RecordCopyPlace&)>;

  CopyRuns() {
    Edit([&] {
      archive_ = MakeLibrary("Archive");
      Watch(archive_);
      GetOrCreateRecordCopiers(Root()).AddNew().SetDestination(archive_);
      name_ = Pair("String");
    });
  }

  HDBRecordCopier& Copier() { return *GetRecordCopiers(Root())->ListParts().at(0); }
  // The field is made in both libraries with the same type and name, and the two are joined in the
  // copier, which copies just the fields that are paired.
  HDBRecordCopier::FieldPair Pair(const char* type) {
    const HProperties form = Form("Type=%s&Name=%s", type, type);
    const HDBRecordCopier::FieldPair pair = {CreateField(library_, form),
                                             CreateField(archive_, form)};
    Copier().AddFieldPair(pair.source, pair.destination);
    return pair;
  }

  // Runs one request for each batch, and answers how many records were copied after each.
  std::vector<int32_t> Run(const Batch& batch = &RecordCopyRun::CopyAllRecords) {
    std::vector<int32_t> counts;
    int32_t count = 0;
    // The empty place at the start means the beginning of the library. A batch that returns no
    // place ends the loop after its count has been added.
    for (RecordCopyRun::Progress place = RecordCopyPlace(); place; counts.push_back(count)) {
      if (counts.size() == 4) break;  // no copy here takes that many
      place = Edit([&] {
        RecordCopyRun run(Copier());
        // The run is made anew in each request, but the counter lies outside, so the total goes on
        // from batch to batch.
        run.SetCounter(&count);
        return batch(run, *place);
      });
    }
    return counts;
  }

  uint32_t archive_ = 0;
  HDBRecordCopier::FieldPair name_ = {};
};

TEST_F(CopyRuns, TakeAThousandRecordsARequestAndAreToldOnceAtTheEnd) {
  Edit([&] {
    for (int32_t i = 0; i < 1200; ++i) AddRecord(library_, {{name_.source, HValue(i).GetString()}});
  });
  EXPECT_THAT(Run(), ElementsAre(1000, 1200));
  EXPECT_EQ(ListFieldValues(archive_, name_.destination), ListFieldValues(library_, name_.source));
  // The alert belongs to the whole copy, so two batches still make one.
  EXPECT_EQ(CountAlerts(), 1u);
  EXPECT_EQ(CountLogLines(archive_), 0);
}

TEST_F(CopyRuns, WithinOneLibraryLeaveTheirOwnCopiesAlone) {
  Edit([&] {
    ChangeField(library_, name_.source, Form("Name=String&Sort=1"));
    Copier().ClearFieldMap();
    // Source and destination are now the same library, so the copies are added behind the records
    // still to be read.
    Copier().SetDestination(library_);
    Copier().AddFieldPair(name_.source, name_.source);
    for (int32_t i = 0; i < 1001; ++i) AddRecord(library_, {{name_.source, "tea"}});
  });
  // After 1000 copies, one original is left, followed by the copies themselves. If these were
  // taken too, the copy would feed itself and go on past 1001.
  EXPECT_THAT(Run(), ElementsAre(1000, 1001));

  // An index answers this one.
  SaveDraft(name_.source, "tea");
  // The 1001 originals and their copies are all "tea", so 2002 records are found and doubled to
  // 4004. The new copies enter the index while it is being read, and must not be found.
  EXPECT_THAT(
      Run([](auto& run, auto& from) { return run.CopyRecordsBySearchFile(kDraftKey, from); }),
      ElementsAre(1000, 2000, 2002));
  EXPECT_EQ(ListFieldValues(library_, name_.source).size(), 4004u);
}

TEST_F(CopyRuns, TakeWhatATextOrADraftFinds) {
  Edit([&] {
    for (const char* name : {"tea", "green tea", "coffee"}) {
      AddRecord(library_, {{name_.source, name}});
    }
  });
  SaveDraft(name_.source, "coffee");
  const auto by_file = [](const char* key) {
    return [=](auto& run, auto& from) { return run.CopyRecordsBySearchFile(key, from); };
  };
  // This key leads to no file, which is a search without results and not an error. Below, "no key"
  // is not a key at all and fails with 101.
  Run(by_file("2-0-0-g1"));
  EXPECT_EQ(CountAlerts(), 0u);  // it found nothing
  Run(by_file(kDraftKey));
  // A text is also found inside a value, so "tea" brings "green tea" along. The order in the
  // archive is that of the runs, with coffee first.
  Run([](auto& run, auto& from) { return run.CopyRecordsByText("tea", from); });
  EXPECT_THAT(ListFieldValues(archive_, name_.destination),
              ElementsAre("coffee", "tea", "green tea"));

  EXPECT_EQ(ErrorOf([&] { Run(by_file("no key")); }), 101);
  Edit([&] { MarkLibraryDeleted(archive_); });
  EXPECT_EQ(ErrorOf([&] { Run(); }), 13944);
}

TEST_F(CopyRuns, NeverStartOverWhenTheirPlaceHasGoneOrIsNoLongerFound) {
  Edit([&] {
    ChangeField(library_, name_.source, Form("Name=String&Sort=1"));
    for (const char* name : {"tea", "tea", "tea", "tea", "coffee"}) {
      AddRecord(library_, {{name_.source, name}});
    }
    // Records 1, 2 and 4 are left to be found. Number 3 is gone, 5 exists but is coffee, and 6 was
    // never given.
    RemoveRecord(Root(), GetRecord(Root(), 3));
  });
  const struct {
    const char* search_operator;  // the first is answered by the index, the second by a walk
    uint32_t place;
    int32_t copied;
  } kCases[] = {{"EQ", 3, 1}, {"EQ", 5, 0}, {"EQ", 6, 0}, {"CO", 3, 1}, {"CO", 5, 0}, {"CO", 6, 0}};
  // Going on from 3 leaves record 4, so one is copied; from 5 or 6 nothing is left. Starting over
  // would copy three. The index and the walk find their place in different ways, so both are
  // tried.
  for (const auto& test : kCases) {
    const auto go_on = [&](RecordCopyRun& run, const RecordCopyPlace&) {
      HDBSearchDraft draft;
      draft.AddTextCondition(1, name_.source, "tea", test.search_operator);
      return run.CopyRecordsByConditions(draft, {test.place, 9999});
    };
    EXPECT_THAT(Run(go_on), ElementsAre(test.copied)) << test.search_operator << test.place;
  }
}

TEST_F(CopyRuns, PauseAfterTenFilesAndKeepTheNameOfOneThatIsGone) {
  const auto files = Edit([&] { return Pair("File"); });
  Edit([&] {
    for (int32_t i = 0; i < 5; ++i) {
      HDBRecord& record = GetRecord(Root(), AddRecord(library_, {}));
      // This item gets a name but no stored file, unlike the three that follow.
      AddFileItem(record, files.source, "gone.txt");
      for (const char* name : {"a.txt", "b.txt", "c.txt"}) {
        HTarget& item = AddFileItem(record, files.source, name);
        // A stored file is named after the record's number and the item's id, in a folder for its
        // field. Its content is its own name, so that mixed-up files would show.
        site_.Write(HString::Formatted("xn5/file/DB/%lu/%lu/%lu-%lu", library_, files.source,
                                       record.GetNumber(), item.GetOID())
                        .GetText(),
                    name);
      }
    }
  });
  // Each record has three real files. After three records that makes 9, after four 12, so the
  // pause comes behind the fourth: a record is copied whole, and the missing file is not counted.
  // If it were, three records would already make 12.
  EXPECT_THAT(Run(), ElementsAre(4, 5));

  site_.Get("boss", [&] {
    HDBRecord& copy = GetRecord(GetLibraryRoot(archive_), 5);
    std::vector<HString> contents;
    for (HObject* item : ListMembers<HObject>(GetRecordFileItems(copy, files.destination))) {
      const HString path = HString::Formatted("xn5/file/DB/%lu/%lu/5-%lu", archive_,
                                              files.destination, item->GetOID());
      contents.push_back(item->GetProperty("FileName").GetString() + "=" +
                         site_.Read(path.GetText()));
    }
    EXPECT_THAT(contents, ElementsAre("gone.txt=", "a.txt=a.txt", "b.txt=b.txt", "c.txt=c.txt"));
  });
}

}  // namespace
