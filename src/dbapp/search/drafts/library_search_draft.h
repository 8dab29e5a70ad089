// How far a search through many libraries has come, and what it has found.
#pragma once

#include <cstdint>
#include <vector>

#include "dbapp/core/created_objects.h"
#include "foundation/values/vector.h"
#include "objectdb/model/object.h"

// Ids of libraries, each once, in the order in which they were added. Pages only read it.
class HDBLibrarySearchIDs : public HObject, public HVector {
 public:
  void AddId(uint32_t library);
  void Clear() { ids_.clear(); }
  const std::vector<uint32_t>& GetIds() const { return ids_; }

  HView GetInterface(HInterfaceKind kind) override;
  int32_t GetCount() const override { return static_cast<int32_t>(ids_.size()); }
  bool Contains(const HValue& library) const override;
  // Past the end it answers the empty value.
  std::unique_ptr<HVectorIterator> GetIterator() const override;

 private:
  std::vector<uint32_t> ids_;
};

// Between two requests it lies in the file of its key (HDBTempFileKey): the two counts, then the
// hits, one number a line. A library whose store was away has a "?" before its number.
class HDBLibrarySearchDraft : public HObject, public HDBObjectCreator {
 public:
  // An empty one with a new key.
  HDBLibrarySearchDraft();
  // What the file of that key holds; empty when it is missing or lacks the counts.
  explicit HDBLibrarySearchDraft(const HString& key);

  // "LibCount" tells how many libraries the search covers, "Count" how many it has been through.
  HValue GetProperty(const char* name) override;
  // "dids" are the hits, "missed" the libraries that could not be searched.
  HObject* GetObject(const char* name) override;

  const HString& GetKey() const { return key_; }
  const std::vector<uint32_t>& GetHits() const { return hits_.GetIds(); }

  // Forgets the progress and the hits.
  void Restart(int32_t library_count);
  void CountSearched() { ++searched_count_; }
  void AddId(uint32_t library) { hits_.AddId(library); }
  void AddMissed(uint32_t library) { missed_.AddId(library); }

  // See WriteDraftFileOfKey.
  void Save() const;

 private:
  HString key_;
  int32_t library_count_ = 0;
  int32_t searched_count_ = 0;
  HDBLibrarySearchIDs hits_;
  HDBLibrarySearchIDs missed_;
};

// The page's one draft of that key, read from its file at the first call.
HDBLibrarySearchDraft& GetLibrarySearchDraft(const HString& key);
