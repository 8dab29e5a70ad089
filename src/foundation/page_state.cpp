/*
 * Runs registered endings latest first, popping each before its call so endings may add more.
 */
#include "foundation/page_state.h"

#include <vector>

namespace {

std::vector<void (*)()> endings;

}  // namespace

void AtEndOfPage(void (*end)()) { endings.push_back(end); }

void ResetPageState() {
  while (!endings.empty()) {
    const auto end = endings.back();
    endings.pop_back();
    end();
  }
}
