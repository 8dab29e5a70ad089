#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"
#include "objectdb/search/search.h"

// What a search has found. Pages read three children, and "ElementType":
//
//                          "HitElement"   "HitParent"   "HitFollow"   "ElementType"
//   an element             the element                                its own
//   a comment              the comment    the element                 "Follow"
//   an element by one      the element                  the comment   its own
class HFolderHit : public HObject {
 public:
  explicit HFolderHit(HObject* element, HObject* parent = nullptr, HObject* follow = nullptr)
      : element_(element), parent_(parent), follow_(follow) {}

  // kErrorBlankText for the type of a hit without an element.
  HValue GetProperty(const char* name) override;
  HObject* GetObject(const char* name) override;

 private:
  HObjectPointer element_;
  HObjectPointer parent_;
  HObjectPointer follow_;
};

// A search through somebody's folders, one after the other, a page of hits at a time. An
// application says which folders those are, and what an element has of the "SearchText". Pages set:
//
//   "Rows"           how many hits the page has; 0 for all
//   "SearchNum"      how many elements it looks at, 1000 at the start; 0 for all
//   "HFID", "Head"   where the page begins, as another has told it; "Head" -1 is the start
//
// and read "Size", the number of hits, and where other pages begin: the one before as "PFID" and
// "Prev", the next as "NFID" and "Next", and where "SearchNum" has ended this one, the rest as
// "RFID" and "Rest". That is the id of the folder, 0 in a list of all, and the place of an element
// there; 0 and -1 for none. A place holds when the element is gone, or others before it are.
//
// It runs at the first reading, and again after RemoveAll or when one of the four was set.
class HFolderSearch : public HObject, public HCollection, public HIterator, public HSearch {
 public:
  HView GetInterface(HInterfaceKind kind) override;
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  HObject* GetObject(const char* name) override;

  // kErrorInternal.
  bool Add(HObject* object) override;
  bool AddTail(HObject* object) override { return Add(object); }
  // Forgets the result.
  void RemoveAll() override;

  HIterator* GetIterator() override;
  bool HasNext() override { return next_hit_ < hits_.size(); }
  // HInvalidArgumentException past the last hit.
  HObject* Next() override;

 protected:
  // The entries are a map by time stamps or by numbers; a missing one has none.
  struct Folder {
    uint32_t id = 0;
    HObject* entries = nullptr;
  };
  // `part` tells the hits of one element apart: the id of the comment, or 0 for the element itself.
  struct Hit {
    uint32_t part = 0;
    HObject* element = nullptr;
    HObject* parent = nullptr;
    HObject* follow = nullptr;
  };

  virtual std::vector<Folder> ListFolders() = 0;
  // The hits of one element: itself, then its comments, by their ids in the order of the search.
  virtual std::vector<Hit> FindHits(HObject& element) = 0;

  // Runs the search unless its result is there.
  void Run();
  bool IsOldestFirst() const { return oldest_first_; }

 private:
  class Walk;
  // Where a hit stands, or an element that was not looked at.
  struct Place {
    uint32_t folder = 0;
    int64_t key = 0;
    uint32_t oid = 0;
    uint32_t part = 0;

    HValue ToValue() const;
  };
  using Mark = std::optional<Place>;

  std::optional<Place> ReadHead() const;
  bool IsLimitReached(int32_t examined) const {
    return most_examined_ > 0 && examined >= most_examined_;
  }
  // Whether a hit of one element comes before another of the same.
  bool IsBefore(uint32_t part, uint32_t other) const;
  void FillPage(Walk& walk, const Mark& head);
  // The beginning of the page that ends before the head.
  Mark FindPrevious(Walk& walk, const Place& head);

  bool oldest_first_ = false;
  int32_t rows_ = 0;
  int32_t most_examined_ = 1000;
  uint32_t head_folder_ = 0;
  HValue head_ = -1;

  bool has_run_ = false;
  Mark previous_;
  Mark next_;
  Mark rest_;
  std::deque<HFolderHit> hits_;
  size_t next_hit_ = 0;
};
