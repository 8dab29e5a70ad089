/*
 * Builds a small tree of folders, with a, b and c in a chain below the root and d beside a, and
 * checks what walks, paths and ranks make of it. A walk sets the rank of the folders it passes and
 * looks at whether they are open, so state left by one walk is seen by later questions. The last
 * test turns to the elements of a folder and how they are paged.
 */
#include <gtest/gtest.h>

#include "apps/objects/my_folder.h"
#include "objectdb/stores/database.h"
#include "server/arguments.h"
#include "server/named_objects.h"
#include "visited_system.h"

namespace {

class Folders : public testing::Test {
 protected:
  template <class T>
  T& Make() {
    T* object = system.store.NewObject<T>();
    object->MakePersistent();
    return *object;
  }
  HFolder& Add(const char* name, HFolder* parent) {
    HFolder& folder = Make<HMyFolder>();
    folder.SetProperty("Name", name);
    if (parent) folder.SetParent(*parent);
    return folder;
  }
  // Each folder with its rank. It closes the one of that name when it comes to it.
  static HString Walk(HFolder& top, const char* closed = "") {
    HString seen;
    for (HIterator* walk = top.GetIterator(); walk->HasNext();) {
      HObject& folder = *walk->Next();
      const HString name = folder.GetProperty("Name").GetString();
      // Set after the folder was handed out and before the iterator moves on, which is when it
      // decides whether to go down into it.
      folder.SetProperty("IsOpen", name != closed);
      seen += name + folder.GetProperty("Rank").GetString();
    }
    return seen;
  }

  VisitedSystem system;
  // Members are initialized in the order of declaration: the system must come first, and each
  // parent before its children.
  HFolder& root = Add("root", nullptr);
  HFolder& a = Add("a", &root);
  HFolder& b = Add("b", &a);
  HFolder& c = Add("c", &b);
  HFolder& d = Add("d", &root);
};

TEST_F(Folders, TheWalkListsEachFolderBeforeItsOpenSubtree) {
  EXPECT_EQ(Walk(root), "a1b2c3d1");
  EXPECT_EQ(Walk(root, "b"), "a1b2d1");
  EXPECT_EQ(Walk(d), "");
  c.SetProperty("IndentBase", 1);
  // The first walk gave c the rank 3; the second stopped at b and left it unchanged.
  EXPECT_EQ(c.GetProperty("Indent"), HValue("\u00A0\u00A0"));
  c.SetProperty("Rank", -4);
  EXPECT_EQ(c.GetProperty("Rank"), HValue(0));
  // Only the name is stored. Rank, opening and indent base were set too, but don't count as
  // properties.
  EXPECT_EQ(c.GetProperties().GetCount(), 1);
}

TEST_F(Folders, TheRootIsNoPartOfAPathAndHasNoTopLevel) {
  EXPECT_EQ(c.GetPath(), "a > b > c");
  EXPECT_EQ(root.GetPath(), "root");
  EXPECT_EQ(c.GetObject("TopLevel"), &a);
  EXPECT_EQ(a.GetTopLevel(), &a);
  EXPECT_EQ(root.GetTopLevel(), nullptr);
  // The answer is the top-level folder, not b, which directly holds c. The root has none and gives
  // its own name.
  EXPECT_EQ(c.GetProperty("GetParentname"), HValue("a"));
  EXPECT_EQ(root.GetProperty("GetParentname"), HValue("root"));
}

TEST_F(Folders, WalksEndInALoopAndInAVeryDeepTree) {
  // Now a, b and c are each other's ancestors, cut off from the root. A path or walk stops before
  // it would repeat a folder.
  a.SetParent(c);
  EXPECT_EQ(b.GetPath(), "c > a > b");
  EXPECT_EQ(Walk(a), "b1c2");

  std::vector<HFolder*> chain{&d};
  while (chain.size() < 60) chain.push_back(&Add("", chain.back()));
  // The climb from the last folder, at index 59, ends after 51 steps at index 8.
  EXPECT_EQ(chain.back()->GetTopLevel(), chain[59 - 51]);
  // The added folders have empty names, and the default argument would close them, so another name
  // is passed. Only ranks are left in the text, the deepest being 50 and 51.
  EXPECT_TRUE(Walk(root, "none").View().ends_with("5051"));
}

TEST_F(Folders, AnOffsetTellsWhereAPageOfElementsBegins) {
  HMyFolderRelation* elements = system.store.NewObject<HMyFolderRelation>();
  ASSERT_TRUE(a.CreateRelation("Elements", elements, "Folder", kKeyed));
  HObject& rows = *elements->GetObject("RowSet");
  EXPECT_TRUE(rows.CallMethod("GetOffsetItem", {0}).IsEmpty());

  auto& older = Make<HMyFolderElement>();
  elements->Add(HValue::TimeStamp(100), &older);
  elements->Add(HValue::TimeStamp(200), &Make<HMyFolderElement>());
  HCGIArgs& request = HCGIArgs::GetInstance();
  // Offsets count from the newest, so 1 is the older element. Its ID goes into the named argument,
  // which a negative offset leaves alone and one past the end clears.
  EXPECT_EQ(rows.CallMethod("GetOffsetItem", {1, "Found"}), HValue(100));
  EXPECT_TRUE(rows.CallMethod("GetOffsetItem", {-1, "Found"}).IsEmpty());
  EXPECT_EQ(request.GetValue("Found"), HValue(older.GetOID()));
  EXPECT_EQ(rows.CallMethod("GetOffsetItem", {2, "Found"}), HValue(0));
  EXPECT_TRUE(request.GetValue("Found").IsEmpty());
  // The arguments are shared by the whole process and would reach other tests.
  request.Remove("Found");

  EXPECT_TRUE(older.GetProperty("SizeKB").IsEmpty());
  // Sizes are rounded up to whole kilobytes, with 1 as the least: 1025 bytes give 2.
  for (const auto& [size, kilobytes] : {std::pair{0, 1}, {1024, 1}, {1025, 2}}) {
    older.SetProperty("Size", size);
    EXPECT_EQ(older.GetProperty("SizeKB"), HValue(kilobytes));
  }
}

}  // namespace
