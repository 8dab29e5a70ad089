#pragma once

#include <utility>

// What lives for one run of a page: caches, queues, the one wrapper that a list hands out. A page
// that starts again, like the next request of a test, begins with new ones. Nothing else may be
// kept in a static variable that changes.
//
//   struct HandledFiles { std::set<HString> names; };
//   GetPageState<HandledFiles>().names.insert(name);

// Ends the state of every type, the latest first. The stores may be closed by then, so a destructor
// must not use a stored object.
void ResetPageState();

// Calls `end` at the next reset.
void AtEndOfPage(void (*end)());

// The page's one object of that type, made at its first use.
template <class T>
T& GetPageState() {
  static T* state = nullptr;
  if (!state) {
    state = new T();
    AtEndOfPage([] { delete std::exchange(state, nullptr); });
  }
  return *state;
}
