#pragma once

#include <cstdint>
#include <vector>

#include "dbapp/core/created_objects.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/folders/folder.h"

// The libraries of a folder and of all readable ones below it, folder by folder, deleted ones too.
class HDBLibraryIterator : public HIterator, public HDBObjectCreator {
 public:
  explicit HDBLibraryIterator(HDBFolder& start) : folders_(start) {}

  bool HasNext() override;
  // kErrorObjectMissing past the end.
  HDBDatabase* Next() override;

 private:
  HDBFolderIterator folders_;
  // Those of the present folder.
  std::vector<uint32_t> libraries_;
  size_t position_ = 0;
};

// One that lives until the page ends.
HDBLibraryIterator& NewLibraryIterator(HDBFolder& start);
