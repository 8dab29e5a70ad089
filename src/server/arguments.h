#pragma once

#include <cstdint>

#include "foundation/values/arrays.h"
#include "foundation/values/properties.h"

// The arguments of the request, in the order of their arrival. A name may come several times;
// names ignore the case of ASCII letters. Code adds arguments of its own for the page to read.
class HCGIArgs : public HProperties {
 public:
  // The arguments of this process's request.
  static HCGIArgs& GetInstance();

  // Whether the name was sent, with or without a value.
  bool Has(const char* name) const { return Find(name) != nullptr; }
  // Adds a further value of the name.
  void AddValue(const char* name, const HValue& value) { Add(name)->value = value; }
  // Removes every value of the name.
  void Remove(const char* name);

  // Has exactly these from now on.
  void Assign(const HProperties& arguments);

  // Walks the values of one name: BeginFind, then GetNext as long as FindNext answers 1.
  // GetNext past the end raises HInvalidArgumentException.
  void BeginFind(const char* name);
  int32_t FindNext();
  HValue GetNext();

 private:
  HString find_name_;
  Position find_next_ = nullptr;
};

// Appends every value of the name that is a number; answers the size of the list.
int32_t CollectArgIDs(const char* name, HCGIArgs& arguments, HDWordArray& ids);

// The value that a text of the request stands for: a number, a date and the like only when they
// print back as the same text, so that "007" and a telephone number stay as they were typed.
HValue ParseArgument(const HString& text);
