// The last step of a conversion: Zelto 8 becomes a part of the groupware, where everybody logs in.
// What guests were granted goes, and what all users were granted is everybody's. What becomes of
// users, ids and the older product's settings depends on the connection mode.
#pragma once

#include "dbapp/search/conversion/step.h"

namespace dbapp {

inline constexpr double kGroupwareVersion = 9;
inline constexpr char kGroupwareVersionText[] = "9.0";

extern const ConversionStep kToGroupware;

}  // namespace dbapp
