// Finding the libraries whose name, memo or records contain a text.
#pragma once

#include <cstdint>
#include <span>

#include "objectdb/search/search.h"

class HDBDatabase;
class HDBLibrarySearchDraft;

struct LibrarySearchRequest {
  HString text;
  // Names the draft (GetLibrarySearchDraft) that takes the progress and the hits.
  HString key;

  // kErrorObjectMissing for an unknown one.
  uint32_t folder = 0;
  bool with_subfolders = false;

  // Where to look. Name and memo count wherever the visitor may read the folder, records where he
  // may read the library too.
  bool in_records = false;
  bool in_name = false;
  bool in_memo = false;
};

// Records are searched in steps of about five seconds, one step a request. Each step saves the
// draft and answers the library to continue at, or 0 when the search is complete. Deleted libraries
// are neither searched nor counted as searched.
//
// A library that the search has opened is closed again, so that a long search keeps no writer
// waiting. It belongs in a GET.
class HDBLibrarySearcher : public HSearch {
 public:
  // The page's one searcher, which keeps to the draft of its first search.
  static HDBLibrarySearcher& GetInstance();

  uint32_t Start(const LibrarySearchRequest& request);
  // It starts over when that library has left the folders meanwhile.
  uint32_t Continue(const LibrarySearchRequest& request, uint32_t library);

 private:
  HDBLibrarySearchDraft& TakeDraft(const HString& key);
  uint32_t Scan(const LibrarySearchRequest& request, std::span<const uint32_t> libraries);
  void PrepareMatch(const LibrarySearchRequest& request);
  bool MatchesEntry(HDBDatabase& entry);

  HDBLibrarySearchDraft* draft_ = nullptr;
};
