#pragma once

#include "objectdb/search/search.h"

// The text search that a page applies to the messages of a list that it walks itself. It sets
// "SearchText", adds the names of properties to "SearchItems" and asks "HitTest"(message), which
// answers 1 or nothing.
class HMessageSearch : public HObject, public HSearch {
 public:
  void SetProperty(const char* name, const HValue& value) override;
  HObject* GetObject(const char* name) override;
  HValue CallMethod(const char* name, const HArgs& arguments) override;
};
