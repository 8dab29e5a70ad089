#pragma once

class HTarget;

namespace dbapp {

// What changed from one release to the next. A missing function has nothing to do.
struct ConversionStep {
  using Work = void (*)(HTarget&);

  // The version of the release that it leads to.
  double version;
  // What the earlier steps need done on a library's root before they can work on it.
  Work before_earlier_steps = nullptr;
  Work library_root = nullptr;
  Work catalogue_root = nullptr;
  Work catalogue_entry = nullptr;
};

}  // namespace dbapp
