#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/text/string.h"
#include "foundation/values/vector.h"
#include "objectdb/model/object.h"

// Where a search looks: properties by name, and values of records by number. Pages add to it
// through the search's child "SearchItems"; a number means a record's value, anything else a
// property.
class HSearchItems final : public HObject, public HVector {
 public:
  HView GetInterface(HInterfaceKind kind) override;

  // The number of properties.
  int32_t GetCount() const override { return static_cast<int32_t>(names.size()); }
  bool Add(const HValue& value) override;
  // Takes out the first equal one.
  void Remove(const HValue& value) override;
  // There is nothing to read here.
  std::unique_ptr<HVectorIterator> GetIterator() const override;

  bool HasNone() const { return names.empty() && indexes.empty(); }

  std::vector<HString> names;
  std::vector<uint32_t> indexes;
};

// A search for text: an object matches when every word occurs in one of the places that the search
// looks at (ContainsWord). Collections that can be searched contain one and may look at values or
// judge objects in their own way.
class HSearch {
 public:
  virtual ~HSearch() = default;

  // Splits the text into words at blanks, ideographic ones too; a phrase in double quotes is one
  // word. Only the first 100 different ones count. A single one takes the place of the text.
  virtual void ParseSearchText();

  // Whether the object has every word or, without words, the text. An empty text matches nothing.
  virtual bool Match(HObject* object);

  const HString& GetSearchText() const { return text_; }
  void SetSearchText(const HString& text) { text_ = text; }
  const std::vector<HString>& GetWords() const { return words_; }
  HSearchItems& GetSearchItems() { return items_; }

 protected:
  // Whether the record's value of that number contains the word.
  virtual bool MatchItem(HObject* object, uint32_t index, const HString& word);
  // The same for a property or, when that is empty, for the values of the list that is the child of
  // that name.
  virtual bool MatchProperty(HObject* object, const HString& name, const HString& word);
  virtual HValue GetItemValue(HObject* object, uint32_t index);
  virtual HValue GetPropertyValue(HObject* object, const HString& name);
  // Whether the word occurs in a value that was found there.
  virtual bool HasWord(const HValue& value, const HString& word) const;

  HString text_;
  std::vector<HString> words_;
  HSearchItems items_;

 private:
  bool FindWord(HObject* object, const HString& word);
};
