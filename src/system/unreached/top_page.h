#pragma once

#include <string_view>

// The names that the layout of a top page is stored with. ASCII case does not matter.

// "Top", "Left", "Middle" or "Right".
bool IsTopPageColumnName(std::string_view name);
// What a column can show, such as "Schedule".
bool IsTopPagePortletType(std::string_view name);
