#include "apps/notify/application_table.h"

#include <cstddef>

namespace notify {

Row& GetRow(Application application) {
  static Row rows[static_cast<size_t>(Application::kApplicationCount)];
  return rows[static_cast<size_t>(application)];
}

}  // namespace notify
