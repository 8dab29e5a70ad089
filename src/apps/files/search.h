#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/search/search.h"

class HSharedFolder;

// A search through the files and folders below a shared folder, each folder before its files and
// what lies below it. Nothing is found in a folder that the visitor may not read. Pages set "FID",
// the folder, "SearchText", and the names of properties in the child "SearchItems", and:
//
//   "SearchNum"   the most files and folders to look at; 0 for all
//   "From"        the file or folder at which this part begins, as another has told it
//
// They walk the hits, and read "Before" and "Rest": the "From" of the part before this one, and of
// the next where "SearchNum" has ended it; empty without one. It runs once, at the first reading.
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
  // A file in its folder, or with the id 0 the folder itself.
  struct Place {
    uint32_t folder = 0;
    uint32_t file = 0;

    bool operator==(const Place&) const = default;
    HValue ToValue() const;
  };

  void Run();
  void SearchTree();
  void SearchFiles(HSharedFolder& folder);
  // Whether this part of the search looks at it. The walk tells it all places in their order.
  bool LooksAt(const Place& place);

  uint32_t folder_id_ = 0;
  int32_t most_examined_ = 0;
  // While the walk has not come to it.
  std::optional<Place> start_;

  bool has_run_ = false;
  int32_t examined_ = 0;
  // The last places before the start, as many as one part looks at.
  std::deque<Place> passed_;
  std::optional<Place> rest_;
  std::vector<HObjectPointer> hits_;
  size_t next_hit_ = 0;
};
