#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "foundation/values/value.h"
#include "objectdb/model/object.h"

class HDatabase;

// The store that an object was reached through. An object that is not stored itself may look into
// that store at every use, so it ends with it.
class Origin {
 public:
  // Goes on to the store of a stored object; any other object leaves the origin as it is.
  void Follow(HObject* object);
  bool IsAlive() const { return !is_known_ || !lifetime_.expired(); }

 private:
  bool is_known_ = false;
  std::weak_ptr<const void> lifetime_;
};

// What a page has in hand.
struct PageValue {
  PageValue() = default;
  // A null object counts as nothing.
  PageValue(HValue v) {
    if (v.GetType() != HValue::kObject || v.GetObject()) value = std::move(v);
  }
  explicit PageValue(HObject* object) : PageValue(HValue(object)) {}

  HObject* GetObject() const { return value.GetObject(); }
  bool IsNothing() const { return value.GetType() == HValue::kNone; }

  HValue value;
  Origin origin;
};

// A value that waits while other code runs, which may remove its object, unload it or close its
// store. A stored object is held by its id and does not stay in memory for this.
class KeptValue {
 public:
  KeptValue() = default;
  explicit KeptValue(PageValue value);

  // Nothing when it was an object that is gone.
  PageValue Get() const;

 private:
  struct Object {
    Origin origin;
    HDatabase* store = nullptr;  // of a stored object
    uint32_t oid = 0;
    HObjectPointer pointer;  // to any other
  };

  HValue value_;
  std::unique_ptr<Object> object_;
};
