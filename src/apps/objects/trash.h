#pragma once

#include <cstdint>
#include <functional>
#include <vector>

class HObject;
class HTimeStampMap;

// How a user's trash is set and cleaned, alike for his mails and his messages. The settings are
// properties of an object that each application has for itself; without it they are as at first.
namespace trash {

inline constexpr char kUse[] = "UseTrash";
inline constexpr char kDays[] = "Dusts";
inline constexpr char kThrownAway[] = "DTime";  // of an element that lies there

// Unless he has switched it off.
bool IsUsed(HObject* settings);
// For how many days it keeps an element: 1 to 10, at first 5.
int32_t GetDays(HObject* settings);
// kErrorBadValue for other days than those.
void SetDays(HObject& settings, int32_t days);

// The elements whose days are over, 100 at most, and none within five minutes after it has last
// answered any, or while MayDeleteByAge refuses. Those that `stays` names are passed over.
std::vector<uint32_t> TakeExpired(HObject& settings, HTimeStampMap& elements,
                                  const std::function<bool(HObject& element)>& stays = {});

}  // namespace trash
