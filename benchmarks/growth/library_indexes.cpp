/*
 * Measures a page of twenty records read from a field's index, starting at the middle of the
 * library. Prepare enters the records in batches, stores the template page and returns three
 * figures: distinct keys, the same keys through the index of one creator, and keys shared by a
 * third of the records. The start of each page is looked up beforehand, so that only the page
 * itself is timed.
 */
#include "dbapp/schema/test_library.h"
#include "growth.h"

using namespace test_library;

namespace {

// Twenty records from a given one on, straight from an index or from the visitor's copy of it.
constexpr char kPage[] = R"(% System.Access("Read")
% set Root = DB.Databases[DID].InnerRead
% if Own
%   set List = Root.CreatorIndex[Own][FID].Index.RowSet
% else
%   set List = Root.Fields[FID].Index.RowSet
% end
% set List.DID = DID
% set List.Rows = 20
% set List.Head = Key
% set List.HID = HID
% for Row in List
<p>No. {{ Row.RNumber }}</p>
% end
{{ List.Prev }} {{ List.Next }}
)";

// Hanako has made all records and reads only her own; taro edits the library.
std::vector<Figure> Prepare(Installation& site, int32_t count) {
  constexpr int32_t kPerRequest = 5000;
  uint32_t library = 0, code = 0, kind = 0;
  site.Post("taro", [&] {
    library = MakeLibrary();
    code = CreateField(library, Form("Type=String&Name=Code&Sort=1"));
    kind = CreateField(library, Form("Type=String&Name=Kind&Sort=1"));
    SetLibraryAccessEntry(library, "All", 0);
    SetLibraryAccessEntry(library, "Creator", HDBRights::kRead);
  });
  // The inner loop moves done on through the reference: 100,000 records take 20 requests of 5,000.
  for (int32_t done = 0; done < count;) {
    site.Post("hanako", [&] {
      for (const int32_t end = std::min(done + kPerRequest, count); done < end; ++done) {
        // Zero padding makes the order of the texts that of the numbers, c000009 before c000010.
        // The kinds are only k0, k1 and k2.
        AddRecord(library, {{code, HString::Formatted("c%06ld", done)},
                            {kind, HString::Formatted("k%ld", done % 3)}});
      }
    });
  }
  site.WritePage("index_page", kPage);

  const uint32_t middle = static_cast<uint32_t>(count / 2);
  const auto from_middle = [&](const char* account, const char* name, uint32_t field,
                               uint32_t own) {
    const HString query = site.Get("taro", [&] {
      // Many records share a kind, so the key alone would not tell where to start; the record's
      // OID goes along as HID.
      HDBRecord& record = dbapp::GetRecord(GetLibraryRoot(library), middle);
      return HString::Formatted("p=index_page&DID=%lu&FID=%lu&Own=%lu&Key=%s&HID=%lu", library,
                                field, own, record.GetValueAt(field).GetString(), record.GetOID());
    });
    // The "<" ends the number: "No. 100" alone would also be found in "No. 1000".
    return GetPage(site, account, name, query.GetText(), "No. " + std::to_string(middle) + "<");
  };
  // An Own of 0 takes the template's branch for the whole field index, a user id the one for that
  // creator.
  std::vector<Figure> figures{
      from_middle("taro", "a page by distinct values", code, 0),
      from_middle("hanako", "the same of one's own records", code, site.GetUserId("hanako")),
      from_middle("taro", "a page among equal values", kind, 0)};
  figures.back().is_linear = true;
  return figures;
}

const bool kAdded = AddGrowth({"library_indexes", 200, 100000, Prepare});

}  // namespace
