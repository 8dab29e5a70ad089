#include "dbapp/core/created_objects.h"

#include "foundation/page_state.h"

HDBObjectCreator::HDBObjectList& HDBObjectCreator::HDBObjectList::GetInstance() {
  return GetPageState<HDBObjectList>();
}

void HDBObjectCreator::HDBObjectList::Remove(HDBObjectCreator* object) {
  // Its destructor may release others, so it runs when the list is in order again.
  std::unique_ptr<HDBObjectCreator> removed;
  for (auto& owned : objects_) {
    if (owned.get() == object) removed = std::move(owned);
  }
  std::erase(objects_, nullptr);
}

void ReleaseCreatedObject(HDBObjectCreator* object) {
  HDBObjectCreator::HDBObjectList::GetInstance().Remove(object);
}
