#include "apps/files/search.h"

#include <gmock/gmock.h>

#include "apps/files/trash.h"
#include "file_site.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/property_text.h"

namespace {

class FileSearch : public FileSite {
 protected:
  struct Part {
    std::string found;
    HValue before, rest;
  };
  // Two files and folders at a time, told by the first letters of their names.
  Part SearchFrom(const HValue& place) const {
    return site.Get("taro", [&] {
      HFileSearch search;
      search.SetProperty("FID", top);
      search.SetProperty("SearchText", "x");
      for (const char* name : {"FileName", "Name"}) search.GetSearchItems().Add(name);
      search.SetProperty("SearchNum", 2);
      search.SetProperty("From", place);
      Part part;
      for (HListWalk hits(&search); HObject* hit = hits.Next();) {
        const HString file = GetText(*hit, "FileName");
        part.found += (file.IsEmpty() ? GetText(*hit, "Name") : file).GetText()[0];
      }
      part.before = search.GetProperty("Before");
      part.rest = search.GetProperty("Rest");
      return part;
    });
  }

  const uint32_t top = MakeFolder("top");
};

TEST_F(FileSearch, EachPartBeginsWhereTheOneBeforeHasStopped) {
  const uint32_t a = MakeFile(top, "ax");
  const uint32_t b = MakeFile(top, "bx"), c = MakeFile(top, "cx"), d = MakeFile(top, "dx");
  const uint32_t below = MakeFolder("Ex", top);
  MakeFile(below, "fx");

  const Part first = SearchFrom(HValue()), second = SearchFrom(first.rest),
             third = SearchFrom(second.rest);
  EXPECT_EQ(first.found + " " + second.found + " " + third.found, "ab cd Ef");
  EXPECT_TRUE(first.before.IsEmpty() && third.rest.IsEmpty());
  EXPECT_EQ(SearchFrom(third.before).found, "cd");

  const auto remove = [&](uint32_t id) { site.Post("taro", [&] { CabinetRemoveFile(id, {}); }); };
  remove(a);
  remove(b);
  EXPECT_EQ(SearchFrom(first.rest).found, "cd");
  remove(c);
  EXPECT_EQ(SearchFrom(first.rest).found, "dE") << "the folder comes once more";
  remove(d);
  EXPECT_EQ(SearchFrom(second.rest).found, "Ef");
}

}  // namespace
