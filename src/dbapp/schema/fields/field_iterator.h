#pragma once

#include <cstdint>
#include <vector>

#include "dbapp/core/created_objects.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"

// The fields of a record's page in their order, and the dividers of a form view between them. Pages
// walk it as a collection.
class HDBViewFieldIterator : public HObject,
                             public HCollection,
                             public HIterator,
                             public HDBObjectCreator {
 public:
  // The ids are those of fields of the library, or of members of the list of dividers.
  HDBViewFieldIterator(HTarget& root, HObject* dividers, std::vector<uint32_t> ids);

  HView GetInterface(HInterfaceKind kind) override;
  HIterator* GetIterator() override;
  bool HasNext() override { return position_ < ids_.size(); }
  // kErrorObjectMissing past the end.
  HObject* Next() override;

 private:
  HObjectPointer root_;
  HObjectPointer dividers_;
  std::vector<uint32_t> ids_;
  size_t position_ = 0;
};

enum class FieldChoice { kReadable, kAll };

// What a form view shows; kErrorObjectMissing for an unknown one. 0 stands for the library's own
// "FVID", and without that for all fields. Iterators live until the page ends or they are released.
HDBViewFieldIterator& NewViewFieldIterator(HTarget& root, uint32_t form_view, FieldChoice choice);
HDBViewFieldIterator& NewAllFieldIterator(HTarget& root, FieldChoice choice);
inline void ReleaseViewFieldIterator(HDBViewFieldIterator& iterator) {
  ReleaseCreatedObject(&iterator);
}
