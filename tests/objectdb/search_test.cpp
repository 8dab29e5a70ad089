/*
 * Splits a search text into words and matches them against chosen fields of a record.
 * ParseSearchText has to follow each SetSearchText, as it prepares what GetWords and Match work
 * with and may rewrite the text. A record matches when each word is found in some field, not
 * necessarily the same one, and an empty text matches nothing.
 */
#include "objectdb/search/search.h"

#include <gtest/gtest.h>

#include "memory_database.h"
#include "objectdb/model/record.h"
#include "objectdb/model/value_list.h"

TEST(Search, SplitsItsTextIntoWords) {
  struct Case {
    const char* text;
    std::vector<HString> words;
    const char* rest;
  };
  // If one distinct word remains, the list stays empty and the text becomes that word without
  // blanks or quotes: "a a" gives "a". Otherwise the list holds each word once and the text stays
  // as typed. Quotes count only at the edges of a word, so x"y is kept whole. A quote that is
  // never closed adds no word, and U+3000 separates like a blank.
  for (const auto& [text, words, rest] : {
           Case{"\"red car\" blue", {"red car", "blue"}, "\"red car\" blue"},
           {"  one ", {}, "one"},
           {"\"one two\"", {}, "one two"},
           {"a\u3000b \"c", {"a", "b"}, "a\u3000b \"c"},
           {"a \"b\"c\" d", {"a", "b\"c", "d"}, "a \"b\"c\" d"},
           {"x\"y z", {"x\"y", "z"}, "x\"y z"},
           {"a b a \"b\"", {"a", "b"}, "a b a \"b\""},
           {"a a", {}, "a"},
           {"", {}, ""},
       }) {
    HSearch search;
    search.SetSearchText(text);
    search.ParseSearchText();
    EXPECT_EQ(search.GetWords(), words) << text;
    EXPECT_EQ(search.GetSearchText(), rest) << text;
  }
}

TEST(Search, LooksForNoMoreThanAHundredWords) {
  HString text;
  // The numbers 0 to 199 are all different, so the limit and not the removal of repeats cuts the
  // list; 99 is the hundredth word.
  for (int i = 0; i < 200; ++i) text.AppendFormat("%d ", i);
  HSearch search;
  search.SetSearchText(text);
  search.ParseSearchText();
  ASSERT_EQ(search.GetWords().size(), 100u);
  EXPECT_EQ(search.GetWords().back(), "99");
}

TEST(Search, FindsEveryWordInAnyField) {
  MemoryDatabase database;
  HRecord* object = database.NewObject<HRecord>();
  database.SetNamedObject(object, "Object");
  object->SetProperty("Title", "A Red Car");
  object->SetProperty("Text", "ÄPFEL");
  object->SetValueAt(7, "blue");
  HValues* tags = database.NewObject<HValues>();
  object->SetObject("Tags", tags);
  tags->Add("fast");

  HSearch search;
  // The places are added once and stay in force for each text set below.
  for (const HValue& place : {HValue("Title"), HValue("Text"), HValue("Tags"), HValue(7)}) {
    search.GetSearchItems().Add(place);
  }
  // "CAR Blue" takes one word from the title and one from index 7. A quoted phrase must occur in
  // its own order, so "car red" fails. Case is ignored for ASCII letters only: "Äpf" finds
  // "ÄPFEL", but "äpf" does not.
  for (const auto& [text, matches] : {std::pair{"car", true},
                                      {"CAR Blue", true},
                                      {"car FAST", true},
                                      {"\"red car\" green", false},
                                      {"\"car red\"", false},
                                      {"Äpf", true},
                                      {"äpf", false},
                                      {"", false}}) {
    search.SetSearchText(text);
    search.ParseSearchText();
    EXPECT_EQ(search.Match(object), matches) << text;
  }
}
