#include "script/page_value.h"

#include "objectdb/model/persist.h"
#include "objectdb/stores/database.h"

void Origin::Follow(HObject* object) {
  const HPersist* const persist = AsPersist(object);
  if (!persist || !persist->GetDatabase()) return;
  is_known_ = true;
  lifetime_ = persist->GetDatabase()->GetLifetime();
}

KeptValue::KeptValue(PageValue value) {
  HObject* const object = value.GetObject();
  if (!object) {
    value_ = std::move(value.value);
    return;
  }
  object_ = std::make_unique<Object>();
  object_->origin = std::move(value.origin);
  object_->origin.Follow(object);
  // What shows a stored object may answer for it, but is another object.
  HPersist* const persist = AsPersist(object);
  if (persist == object && persist->GetOID() != 0 && persist->GetDatabase()) {
    object_->store = persist->GetDatabase();
    object_->oid = persist->GetOID();
  } else {
    object_->pointer.Set(object);
  }
}

PageValue KeptValue::Get() const {
  if (!object_) return value_;
  if (!object_->origin.IsAlive()) return {};
  PageValue value(object_->store ? object_->store->GetObject(object_->oid)
                                 : object_->pointer.Get());
  value.origin = object_->origin;
  return value;
}
