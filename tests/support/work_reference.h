#pragma once

#include <memory>

// Work that is done while the function runs that is given it. Nearly every test brings work of its
// own, and a std::function for each would take a ninth of the time in which the tests are compiled.
class WorkReference {
 public:
  template <class Callable>
  WorkReference(const Callable& callable)
      : callable_(std::addressof(callable)), call_(Call<Callable>) {}

  void operator()() const { call_(callable_); }

 private:
  template <class Callable>
  static void Call(const void* callable) {
    (*static_cast<const Callable*>(callable))();
  }

  const void* callable_;
  void (*call_)(const void*);
};
