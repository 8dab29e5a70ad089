#pragma once

#include <cstdint>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/search/search.h"

class HSharedFolder;

// A search through the files and folders below a shared folder, each folder before its files and
// what lies below it. Nothing is found in a folder that the visitor may not read. Pages set "FID",
// the folder, "SearchText", and the names of properties in the child "SearchItems", and:
//
//   "SearchNum"   the most files and folders to look at; 0 for all
//   "From"        how many earlier requests have looked at, which are left out
//
// They walk the hits, and read "Rest": the "From" with which another request goes on where
// "SearchNum" has ended this one, and else 0. It runs once, at the first reading.
class HFileSearch : public HObject, public HCollection, public HIterator, public HSearch {
 public:
  HView GetInterface(HInterfaceKind kind) override;
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  HObject* GetObject(const char* name) override;

  HIterator* GetIterator() override;
  bool HasNext() override { return next_hit_ < hits_.size(); }
  // HInvalidArgumentException past the last hit.
  HObject* Next() override;

 private:
  void Run();
  void SearchFiles(HSharedFolder& folder);
  // Counts the next file or folder, and answers whether this request looks at it.
  bool LooksAtNext();

  uint32_t folder_id_ = 0;
  int32_t most_examined_ = 0;
  int32_t examined_before_ = 0;

  bool has_run_ = false;
  bool has_rest_ = false;
  int32_t place_ = 0;
  std::vector<HObjectPointer> hits_;
  size_t next_hit_ = 0;
};
