/*
 * Checks how a field of one library shows a value from the record of another that has an equal
 * key, and that this lookup follows the same rights as lists, searches and access checks. The
 * fixture sets up orders, products and the relation between them, and the tests share their ids. A
 * test changes the design or the records in an Edit and then reads as a certain user through
 * site_.Post or site_.Get, since the result depends on whose request runs. The later tests call
 * the functions for copied values, ages, previews, settings and links directly.
 */
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/schema/formats/condition_formats.h"
#include "dbapp/schema/library_design.h"
#include "dbapp/values/getters/getter_factory.h"
#include "dbapp/values/relations/lookup.h"
#include "dbapp/values/relations/relation_changes.h"
#include "dbapp/values/relations/relation_links.h"
#include "system/data_system.h"

using namespace dbapp;
using namespace test_library;
using testing::IsEmpty;

namespace {

// The orders 1 to 4 have the codes "a", "b", none and "z". The field "Shown" gives the name of the
// product with that code: taro's "Apple" for "a", hanako's "Bean" for "b" and "Blank" for none.
class Relations : public LibraryDesign {
 protected:
  // The relation is added after the products, so it has to find records that were there before it.
  // Its id must be known before AddShowing writes it into RLID.
  Relations() {
    Edit([&] {
      products_ = MakeLibrary("Products");
      product_code_ = CreateField(products_, Form("Type=String&Name=Code"));
      name_ = CreateField(products_, Form("Type=String&Name=Name"));
      code_ = CreateField(library_, Form("Type=String&Name=Code"));
      for (const HValue& code : {HValue("a"), HValue("b"), HValue(), HValue("z")}) {
        AddRecord(library_, {{code_, code}});
      }
    });
    // Separate requests give the products different creators, on which the "Creator" right in the
    // first test depends. Taro's product is number 1, hanako's are 2 and 3.
    site_.Post("taro", [&] { AddRecord(products_, {{product_code_, "a"}, {name_, "Apple"}}); });
    site_.Post("hanako", [&] {
      AddRecord(products_, {{product_code_, "b"}, {name_, "Bean"}});
      AddRecord(products_, {{name_, "Blank"}});
    });
    Edit([&] {
      relation_ = AddFieldRelation(library_, Settings());
      shown_ = AddShowing(name_, "Shown");
    });
  }

  FieldRelationSettings Settings(const char* name = "Product") const {
    return {.name = name,
            .key_field = code_,
            .related_library = products_,
            .related_key_field = product_code_,
            .links_in_lists = true};
  }
  uint32_t AddShowing(uint32_t field, const char* name) const {
    return CreateField(library_,
                       Form("Type=Relation&Name=%s&RLID=%lu&RFID=%lu", name, relation_, field));
  }
  HTarget& Products() const { return GetLibraryRoot(products_, LibraryMode::kAsOpen); }

  // The user's lists, his access check and his lookups must all admit the same products.
  void ExpectProducts(const char* user, const std::vector<std::string>& names) {
    SCOPED_TRACE(user);
    site_.Post(user, [&] {
      GetLibraryRoot(library_);
      GetLibraryRoot(products_);
      const Numbers listed = ListPage(BuildRecordRowSet(products_, {}));
      EXPECT_THAT(ListPage(BuildRecordRowSet(products_, {.order = {product_code_}})),
                  testing::UnorderedElementsAreArray(listed));
      EXPECT_EQ(ListPage(BuildRecordRowSet(products_, {.search_text = "2024/5/10"})), listed);
      // The sizes can be compared because each product's code belongs to exactly one order. Order
      // 4 with "z" has no product and adds no name.
      EXPECT_EQ(listed.size(), names.size());
      for (uint32_t number = 1; number <= 3; ++number) {
        EXPECT_EQ(GetDBDataSystem().HasDatabaseAccess(kMayRead, products_, number, 0),
                  std::ranges::count(listed, number) == 1);
      }
      EXPECT_EQ(ListShown(), names);
    });
  }

  // Also proves that a search finds an order by no other name than the one that it shows.
  std::vector<std::string> ListShown() const {
    // A product or field that the current user may not see yields an empty text, which is left out
    // of the names.
    HDBFieldValueGetter getter(Field(shown_));
    std::vector<std::string> names;
    for (uint32_t number = 1; number <= 4; ++number) {
      const HString name = getter.GetValue(&GetRecord(Root(), number)).GetString();
      if (!name.IsEmpty()) names.emplace_back(name.View());
    }
    // A name must be found as often as it is shown: twice if two orders show "Bean", not at all if
    // it is hidden.
    for (const char* name : {"Apple", "Bean", "Blank"}) {
      const auto count = static_cast<size_t>(std::ranges::count(names, name));
      EXPECT_EQ(ListPage(BuildRecordRowSet(library_, {.search_text = name})).size(), count) << name;
    }
    return names;
  }

  // Ties the general access to a new query with a single condition. The tests then expect ordinary
  // users to see just the records that meet it, while boss still sees them all.
  static void LimitToQuery(uint32_t library, uint32_t field, const char* search_operator,
                           const char* text) {
    GetOrCreateLibraryAllAccess(library).GetOrCreateQueryAccess();
    HTarget& condition = GetOrCreateLibraryQueries(library).AddNew().AddCondition(1);
    condition.SetProperty(HDBQuery::kField, field);
    condition.SetProperty(HDBQuery::kOperator, search_operator);
    condition.SetProperty(HDBQuery::kText, text);
  }

  const std::vector<std::string> all_ = {"Apple", "Bean", "Blank"};
  uint32_t products_ = 0, product_code_ = 0, name_ = 0, code_ = 0, relation_ = 0, shown_ = 0;
};

TEST_F(Relations, ALookupAdmitsWhatTheListsAndTheAccessCheckDo) {
  ExpectProducts("taro", all_);
  Edit([&] {
    SetLibraryAccessEntry(products_, "All", 0);
    SetLibraryAccessEntry(products_, jiro_, HDBRights::kRead);
  });
  ExpectProducts("taro", {});
  ExpectProducts("jiro", all_);

  Edit([&] { SetLibraryAccessEntry(products_, "Creator", HDBRights::kRead); });
  ExpectProducts("taro", {"Apple"});
  ExpectProducts("hanako", {"Bean", "Blank"});

  // "Apple" and "Bean" contain an "e", "Blank" does not. The query narrows the other rights
  // instead of adding to them, so hanako, who created Bean and Blank, is left with Bean.
  Edit([&] { LimitToQuery(products_, name_, "CO", "e"); });
  ExpectProducts("boss", all_);
  ExpectProducts("jiro", {"Apple", "Bean"});
  ExpectProducts("hanako", {"Bean"});

  // With the query open to hanako alone, jiro has none left that would admit a record, and his
  // read entry gives him nothing.
  Edit([&] { OpenOnlyTo(*GetLibraryQueries(products_)->ListParts().front(), "hanako"); });
  ExpectProducts("jiro", {});
  ExpectProducts("hanako", {"Bean"});
}

TEST_F(Relations, AHiddenFieldIsNeitherShownNorSearchedThroughARelation) {
  Edit([&] { OpenOnlyTo(GetField(Products(), name_), "hanako"); });
  site_.Get("hanako", [&] { EXPECT_EQ(ListShown(), all_); });
  site_.Get("taro", [&] {
    EXPECT_THAT(ListShown(), IsEmpty());
    // The name in order 1's product is filled in and merely hidden from taro, which does not count
    // as missing.
    EXPECT_FALSE(HDBFieldValueGetter(Field(shown_)).IsValueMissing(&GetRecord(Root(), 1)));
  });
}

TEST_F(Relations, ALibraryThatIsAwayTakesOnlyItsOwnValuesWithIt) {
  const std::string path = Edit([&] {
                             return std::string(GetLibraryFilePath(products_).View());
                           }).substr(site_.GetPath().size());
  const std::string whole = site_.Read(path);
  // The products cannot be read until the saved text is written back. Meanwhile the names are
  // empty, and order 4 can still be given the code "b", which shows "Bean" afterwards.
  site_.Write(path, std::string(whole.size(), 'Z'));
  site_.Post("taro", [&] {
    EXPECT_THAT(ListShown(), IsEmpty());
    EditRecord(library_, 4, {{code_, "b"}});
  });
  site_.Write(path, whole);
  EXPECT_THAT(site_.Get("taro", [&] { return ListShown(); }),
              ElementsAre("Apple", "Bean", "Blank", "Bean"));
}

// An order is visible if its product's name is, and that product is visible if the order's code
// is, so the check comes back to where it began. It has to end, and the circle admits no record.
TEST_F(Relations, QueryLimitsThatLeadToEachOtherEnd) {
  Edit([&] {
    const uint32_t back = AddFieldRelation(products_, {.name = "Order",
                                                       .key_field = product_code_,
                                                       .related_library = library_,
                                                       .related_key_field = code_});
    const uint32_t ordered =
        CreateField(products_, Form("Type=Relation&Name=Ordered&RLID=%lu&RFID=%lu", back, code_));
    LimitToQuery(products_, ordered, "NE", "");
    LimitToQuery(library_, shown_, "NE", "");
  });
  site_.Get("taro", [&] { EXPECT_THAT(ListPage(BuildRecordRowSet(library_, {})), IsEmpty()); });
}

TEST_F(Relations, AmongEqualKeysTheFirstVisibleRecordCountsWithOrWithoutAnIndex) {
  Edit([&] {
    // These become the products 4 and 5. Case counts in keys, so the "a" of order 1 matches the
    // products 1 and 4 but not the "A" of 5.
    AddRecord(products_, {{product_code_, "a"}, {name_, "Apricot"}});
    AddRecord(products_, {{product_code_, "A"}, {name_, "Capital"}});
    LimitToQuery(products_, name_, "EQ", "Apple");
    HDBField& name = GetField(Products(), name_);
    EXPECT_EQ(Require(FindRelatedRecord(Products(), name, "Bean", Field(code_))).GetNumber(), 2u);
    EXPECT_EQ(FindRelatedRecord(Products(), name, "bean", Field(code_)), nullptr);
  });
  const auto show = [&] {
    return HDBFieldValueGetter(Field(shown_)).GetValue(&GetRecord(Root(), 1));
  };
  // The higher number comes first, so boss gets product 4. The query hides that one from taro,
  // whose lookup goes on to product 1.
  EXPECT_EQ(site_.Get("boss", show), HValue("Apricot"));
  EXPECT_EQ(site_.Get("taro", show), HValue("Apple"));
}

TEST_F(Relations, AnEarlierListDoesNotDecideAmongEqualKeys) {
  Edit([&] {
    // The products 4 and 5 are alike; 6 has the same key, but the query keeps it from taro. That
    // leaves 5 as the highest number he may see.
    for (const char* name : {"Twin", "Twin", "Hidden"}) {
      AddRecord(products_, {{product_code_, "twin"}, {name_, name}});
    }
    LimitToQuery(products_, name_, "EQ", "Twin");
  });
  site_.Get("taro", [&] {
    for (const bool ascending : {false, true}) {
      for (const uint32_t field : {product_code_, name_}) {  // the first has an index
        // The row sets themselves are not used. They are built because a list sorted either way
        // just before must not influence the lookup.
        BuildRecordRowSet(products_, {.order = {.ascending = ascending}});
        BuildRecordRowSet(products_, {.order = {product_code_, ascending}});
        HDBRecord* found = FindRelatedRecord(Products(), GetField(Products(), field),
                                             field == name_ ? "Twin" : "twin", Field(code_));
        EXPECT_EQ(Require(found).GetNumber(), 5u) << ascending;
      }
    }
  });
}

// The source field's format and the target's type decide the result. With one decimal 1.26 becomes
// 1.3 even in a plain Number, a time has seconds if its field asks for them, and ticked options
// get a line each in a Text but keep their commas in a String.
TEST_F(Relations, ValuesAreConvertedToTheTypeOfTheirNewField) {
  const struct {
    const char* related;
    HValue value;
    const char* type;
    HValue copy;
  } cases[] = {
      {"String", "12.5", "Number", 12.5},
      {"Number&Decimal=2", 1.5, "String", "1.50"},
      {"Number&Decimal=1", 1.26, "Number", 1.3},
      {"Date", HDate(2024, 5, 1), "String", "2024/5/1"},
      {"Date", HDate(2024, 5, 1), "Date", HDate(2024, 5, 1)},
      {"Time&Second=1", HTime(9, 5, 7), "Text", "9:05:07"},
      {"DateTime", HDateTime(2024, 5, 1, 9, 5, 7), "String", "2024/5/1 9:05"},
      {"CheckBoxList&Options=A\nB", "A,B", "Text", "A\r\nB"},
      {"CheckBoxList&Options=A\nB", "A,B", "String", "A,B"},
      {"Number", HValue(), "String", HValue()},
  };
  Edit([&] {
    int count = 0;
    for (const auto& [related, value, type, copy] : cases) {
      const uint32_t source = CreateField(products_, Form("Name=F%d&Type=%s", ++count, related));
      const uint32_t target = AddField(type);
      HDBRecord& product = GetRecord(Products(), 1);
      HDBRecord& order = GetRecord(Root(), 1);
      product.SetValueAt(source, value);
      // The old value must be replaced in each case, also by an empty one.
      order.SetValueAt(target, "old");
      CopyLookupValue(order, Field(target), &product, GetField(Products(), source));
      EXPECT_EQ(order.GetValueAt(target), copy) << related << " to " << type;
    }
  });
}

TEST_F(Relations, MarkupAndLinkTextsComeAndGoWithTheirValue) {
  Edit([&] {
    for (const char* type : {"Text&RichEdit=1", "URL&Alias=1"}) {
      const uint32_t source = CreateField(products_, Form("Type=%s&Name=%s", type, type));
      const uint32_t target = CreateField(library_, Form("Type=%s&Name=%s", type, type));
      HDBRecord& product = GetRecord(Products(), 1);
      HDBRecord& order = GetRecord(Root(), 1);
      product.SetValueAt(source, "plain");
      SetHiddenFieldValue(product, source, "second");
      CopyLookupValue(order, Field(target), &product, GetField(Products(), source));
      HDBURLValueGetter getter(Field(target));
      // Depending on the type the second text comes back as the alias or as the secondary value.
      // Joining them lets one check serve both types.
      EXPECT_EQ(getter.GetAliasText(&order) + getter.GetSecondaryValue(&order).GetString(),
                "second");
      // Without a product the copy must clear the hidden text along with the value.
      CopyLookupValue(order, Field(target), nullptr, GetField(Products(), source));
      EXPECT_TRUE(getter.GetValue(&order).IsEmpty() && getter.GetHiddenValue(&order).IsEmpty());
    }
  });
}

TEST_F(Relations, ADistanceFromNowIsCalculatedAlsoThroughARelation) {
  Edit([&] {
    const uint32_t date = CreateField(products_, Form("Type=Date&Name=Since"));
    const uint32_t age =
        CreateField(products_, Form("Type=CurTimeCalc&Name=Age&CalcType=Operation&CurPattern=2&"
                                    "OperandItem1=%lu&Operator=Minus&Unit=yM",
                                    date));
    const uint32_t shown_age = AddShowing(age, "Age");
    // The distance is two years and two months, which appears as 20200 here and as "2,2" when it
    // is copied to a String below.
    EditRecord(products_, 1, {{date, HDate(2022, 2, 20)}});
    EXPECT_EQ(GetCurTimeCalcValue(products_, 1, age), HValue(20200));
    EXPECT_EQ(GetCurTimeCalcValue(library_, 1, shown_age), HValue(20200));
    EXPECT_EQ(GetCurTimeCalcValue(library_, 99, shown_age), HValue());
    EXPECT_FALSE(GetCurTimeCalcValue(library_, 1, shown_));

    HDBFieldValueGetter getter(Field(shown_age));
    // Missing means that the product is there but lacks the date, as for order 2. Order 4 has no
    // product at all.
    EXPECT_TRUE(getter.IsValueMissing(&GetRecord(Root(), 2)));
    EXPECT_FALSE(getter.IsValueMissing(&GetRecord(Root(), 4)));

    HDBConditionFormat& format = GetOrCreateConditionFormats(Root()).AddNew();
    format.CopyFrom({.field = shown_age, .value = "2,0,0", .operator_name = "GR"});
    EXPECT_TRUE(format.Matches(GetRecord(Root(), 1)));
    EXPECT_FALSE(format.Matches(GetRecord(Root(), 2)));

    HDBRecord& order = GetRecord(Root(), 1);
    const uint32_t copy = AddField("String");
    CopyLookupValue(order, Field(copy), &GetRecord(Products(), 1), GetField(Products(), age));
    EXPECT_EQ(order.GetValueAt(copy), HValue("2,2"));
  });
}

TEST_F(Relations, APreviewReadsTheRecordAsItIs) {
  Edit([&] {
    HDBRecord& order = GetRecord(Root(), 1);
    // Following the relation would give "Apple"; the preview has to return the text stored in the
    // order itself.
    order.SetValueAt(shown_, "typed");
    auto& previews = HDBPreviewValueGetterFactory::GetInstance();
    HDBFieldValueGetter& getter = previews.CreateFieldGetter(Field(shown_));
    // A getter goes back to the factory that made it, so the ordinary one must refuse it.
    EXPECT_FALSE(HDBValueGetterFactory::GetInstance().ReleaseGetter(&getter));
    EXPECT_EQ(getter.GetValue(&order), HValue("typed"));
    EXPECT_TRUE(previews.ReleaseGetter(&getter));
  });
}

TEST_F(Relations, SettingsAreChecked) {
  const auto add = [&](const FieldRelationSettings& settings) {
    return ErrorOf([&] { Edit([&] { AddFieldRelation(library_, settings); }); });
  };
  EXPECT_EQ(add(Settings()), 13830);
  EXPECT_EQ(add(Settings("\xff")), 10204);
  FieldRelationSettings other = Settings("Other");
  // A name of its own takes the settings past the check for duplicates, so the Number key against
  // a String is what fails. The unknown field 99999 is reported as 501 before the types are
  // compared.
  other.key_field = Edit([&] { return AddField("Number"); });
  EXPECT_EQ(add(other), 13831);
  other.related_key_field = 99999;
  EXPECT_EQ(add(other), 501);

  Edit([&] {
    FieldRelationSettings settings = Settings();
    settings.related_key_field = name_;
    settings.is_fuzzy = true;
    ChangeFieldRelation(library_, relation_, settings);
    EXPECT_TRUE(GetField(Products(), name_).HasSortIndex());
    EXPECT_FALSE(IsFuzzyRelation(Root(), relation_));
  });
}

TEST_F(Relations, LinksAreOfferedWhereTheyAreAskedForAndLeadSomewhere) {
  Edit([&] {
    const auto count = [&](uint32_t field, RelationLinkPlace place) {
      return CollectLinkRelations(library_, Field(field), place).size();
    };
    EXPECT_EQ(count(code_, RelationLinkPlace::kList), 1u);
    // Links belong to the key field, not to the field that shows a value, and the settings ask for
    // them in lists only.
    EXPECT_EQ(count(code_, RelationLinkPlace::kForm) + count(shown_, RelationLinkPlace::kList), 0u);
    EXPECT_EQ(FindRelationInRequest(library_, Form("RL1=1&RL%lu=", relation_)), relation_);

    // Old and new ids correspond by position. The relation now points at library_, which lacks the
    // products' key field, so it leads nowhere and no link may be offered.
    RemapFieldRelations(library_, Numbers{products_}, Numbers{library_});
    EXPECT_EQ(count(code_, RelationLinkPlace::kList), 0u);
    EXPECT_EQ(FindRelatedRecords(Root(), Require(FindFieldRelation(Root(), relation_)),
                                 GetRecord(Root(), 1)),
              nullptr);
    // With empty lists the related library has no counterpart, so the relation itself is dropped.
    RemapFieldRelations(library_, {}, {});
    EXPECT_EQ(FindFieldRelation(Root(), relation_), nullptr);
    EXPECT_THAT(ListShown(), IsEmpty());
  });
}

}  // namespace
