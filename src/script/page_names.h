#pragma once

#include <string_view>

#include "foundation/values/properties.h"
#include "objectdb/model/named_members.h"
#include "script/page_value.h"

using PageVariables = HNamedMembers<KeptValue>;

// What the names of a page stand for: what the language reserves, then the variables of the running
// sub and of the page, then the request, then the system object.
class PageNames {
 public:
  // Forgets the variables of the page before and begins with these.
  void Begin(const HProperties& variables);
  void SetVariable(const char* name, PageValue value);

  // What a name alone stands for.
  PageValue Find(const char* name);
  // The same before a "." or "[", where only objects count: a request can never replace one.
  PageValue FindObject(const char* name);
  // "SetDate.Year": a member of an object, else the request's field of the whole name.
  PageValue FindSplit(const char* name, const char* member);
  // The value for code that a page calls: see HScript::GetValue.
  HValue GetValue(std::string_view name);

  // While it lives, a sub runs with variables of its own. It sees those of the page beside them,
  // but none of the sub that called it.
  class SubScope {
   public:
    SubScope(PageNames& names, PageVariables& variables)
        : names_(names), outer_(names.sub_variables_) {
      names_.sub_variables_ = &variables;
    }
    ~SubScope() { names_.sub_variables_ = outer_; }
    SubScope(const SubScope&) = delete;
    SubScope& operator=(const SubScope&) = delete;

   private:
    PageNames& names_;
    PageVariables* outer_;
  };

 private:
  const KeptValue* FindVariable(std::string_view name) const;
  HValue GetPathValue(std::string_view path);

  PageVariables page_variables_;
  PageVariables* sub_variables_ = nullptr;
};

// Whether a page may give a value to a variable or a member of that name; PageError kErrorInternal
// if not.
void CheckVariableName(std::string_view name);
void CheckMemberName(std::string_view name);
