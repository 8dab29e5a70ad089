#include "dbapp/schema/folders/library_iterator.h"

#include "foundation/error_codes.h"
#include "foundation/exception.h"

bool HDBLibraryIterator::HasNext() {
  while (position_ == libraries_.size() && folders_.HasNext()) {
    libraries_.clear();
    position_ = 0;
    for (const HDBDatabase* entry : folders_.Next()->ListLibraries()) {
      libraries_.push_back(entry->GetOID());
    }
  }
  return position_ < libraries_.size();
}

HDBDatabase* HDBLibraryIterator::Next() {
  if (!HasNext()) throw HServerException(kErrorObjectMissing);
  return &GetLibrary(libraries_[position_++]);
}

HDBLibraryIterator& NewLibraryIterator(HDBFolder& start) {
  return HDBObjectCreator::Make<HDBLibraryIterator>(start);
}
