#pragma once

#include <vector>

#include "foundation/text/string.h"

// The names under which a user sorts his to-dos. A to-do may have any other name as its category.

// Replaces them by the lines of the text that are not empty. kErrorNobodyLoggedIn when nobody is
// logged in.
void ToDoSetUserCategories(const HString& text);

namespace todos {

// In the user's order; none for nobody.
std::vector<HString> ListCategories();

}  // namespace todos
